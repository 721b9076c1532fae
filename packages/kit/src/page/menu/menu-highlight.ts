import { useState } from 'react';
import { type DescendantEntry, descendantAtIndex, descendantById } from '../descendants/descendants';

export type Direction = 'first' | 'last' | 'next' | 'prev';

/** The next enabled row in a direction, round both ends. Without any the highlight stays where it is. */
function step(
	list: DescendantEntry[],
	current: DescendantEntry | undefined,
	direction: Direction,
): DescendantEntry | undefined {
	if (list.every(entry => entry.props?.disabled)) return current;
	const { length } = list;
	const isForward = direction === 'next' || direction === 'first';
	const advance = (index: number) => (index + (isForward ? 1 : length - 1)) % length;
	let index = { first: 0, last: length - 1, next: advance(current?.index ?? -1), prev: advance(current?.index ?? 0) }[
		direction
	];
	while (list[index]?.props?.disabled) index = advance(index);
	return list[index];
}

/** The keyboard's position in a menu. Each move is told before it is stored, so that the focus can follow. */
export function useMenuHighlight(
	getDescendants: () => DescendantEntry[],
	onChange: (highlight: DescendantEntry | undefined) => void,
) {
	const [highlight, storeHighlight] = useState<DescendantEntry>();

	const change = (next: DescendantEntry | undefined) => {
		onChange(next);
		storeHighlight(next);
	};
	const moveHighlight = (direction: Direction) => {
		const list = getDescendants();
		// Rows that came or went may have moved the highlighted one. After a reopening it is gone, and its place counts.
		const current = highlight && (descendantById(highlight.id, list) ?? highlight);
		change(step(list, current, direction));
	};
	const setHighlight = (idOrIndex: string | number) => {
		const list = getDescendants();
		change(typeof idOrIndex === 'string' ? descendantById(idOrIndex, list) : descendantAtIndex(idOrIndex, list));
	};
	return { highlight, moveHighlight, setHighlight };
}
