import { useRef } from 'react';
import { useEffectOnChange } from '../interaction/use-effect-on-change';

/** Scrolls to a section that the user opens: one that begins below the lower edge would open unseen. */
export function useReveal<Section extends HTMLElement>(isOpen: boolean) {
	const section = useRef<Section>(null);
	useEffectOnChange(() => {
		// Its beginning is enough: what the user has clicked stays in its place if it can.
		section.current?.firstElementChild?.scrollIntoView({ block: 'nearest' });
	}, isOpen);
	return section;
}
