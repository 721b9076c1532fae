import { type FocusEvent, useEffect, useLayoutEffect, useRef } from 'react';

const control = ':is(input, textarea, select, button):enabled';

/**
 * For an element whose content goes at the press of a button in it, and the focus with it. Then the element itself takes the
 * focus, and Tab leads on into the new content. If its children are rows, that which took the place of the old one does.
 */
export function useKeptFocus<E extends HTMLElement>({ hasRows = false } = {}) {
	const ref = useRef<E>(null);
	const focused = useRef<Element>(null);
	const row = useRef(-1);
	const keepFocus = useRef(() => {
		if (focused.current?.isConnected !== false || document.activeElement !== document.body) return;
		const rows = ref.current?.children ?? [];
		const next = hasRows && (rows[row.current] ?? rows[rows.length - 1])?.querySelector<HTMLElement>(control);
		(next || ref.current)?.focus({ preventScroll: !next });
	});
	// Taken back at once, or a dialog around would have it. What is further down may change without this component.
	useLayoutEffect(() => keepFocus.current());
	useEffect(() => {
		const observer = new MutationObserver(() => keepFocus.current());
		if (ref.current) observer.observe(ref.current, { childList: true, subtree: true });
		return () => observer.disconnect();
	}, []);
	const onFocus = ({ target }: FocusEvent) => {
		focused.current = target;
		row.current = Array.from(ref.current?.children ?? []).findIndex(child => child.contains(target));
	};
	return { ref, tabIndex: -1, onFocus, style: { outline: 'none' } };
}
