import { css } from '@gannet/kit/page';
import { useRef } from 'react';
import { useEffectOnChange } from '../interaction/use-effect-on-change';

/** Leaves what opens a section in sight above it. */
export const revealedStyle = css({ scrollMarginTop: 64 });

/** For a section that the user opens: without it, one that begins below the lower edge would open unseen. */
export function useReveal<Section extends HTMLElement>(isOpen: boolean) {
	const section = useRef<Section>(null);
	useEffectOnChange(() => {
		section.current?.scrollIntoView({ block: 'nearest' });
	}, isOpen);
	return section;
}
