import { type RefObject, useEffect, useRef } from 'react';
import { useCrudState } from '../crud-context';

/** Whoever acted on the last document that was shown goes on in what is shown then, or adds another one. */
export function useFocusAfterLast(documents: RefObject<HTMLElement | null>): void {
	const isEmpty = useCrudState(state => state.docs.length === 0);
	const isFetching = useCrudState(state => state.status === 'fetching');
	const focused = useRef<Element>(null);
	useEffect(() => {
		const follow = ({ target }: FocusEvent) => {
			focused.current = documents.current?.contains(target as Element) ? (target as Element) : null;
		};
		document.addEventListener('focusin', follow);
		return () => document.removeEventListener('focusin', follow);
	}, [documents]);
	useEffect(() => {
		if (isFetching || !focused.current || focused.current.isConnected) return;
		focused.current = null;
		const frame = documents.current?.closest('[data-testid=documents-content]');
		const next = isEmpty ? '[data-testid=add-data-show-actions]' : '[data-card], [role=gridcell]';
		const goOn = () => {
			if (document.activeElement === document.body)
				frame?.querySelector<HTMLElement>(next)?.focus({ preventScroll: true });
		};
		// The focus waits two frames: a new list draws its documents one frame later, when it knows its height.
		requestAnimationFrame(() => requestAnimationFrame(goOn));
	}, [isEmpty, isFetching, documents]);
}
