import { type RefObject, useLayoutEffect, useRef } from 'react';

/**
 * For an element whose children are rows that go at the press of a button of their own. When the focus went with a
 * row, it goes on in the row that took its place. Call the function with the row's index before the row goes.
 */
export function useFocusAfterRemoval<List extends HTMLElement>(): [RefObject<List | null>, (index: number) => void] {
	const list = useRef<List>(null);
	const removed = useRef<number>(undefined);
	useLayoutEffect(() => {
		if (removed.current === undefined) return;
		const rows = Array.from(list.current?.children ?? []);
		const row = rows[removed.current] ?? rows.at(-1);
		removed.current = undefined;
		if (list.current?.contains(document.activeElement)) return;
		row?.querySelector<HTMLElement>(':is(input, textarea, select, button):enabled')?.focus();
	});
	return [list, index => (removed.current = index)];
}
