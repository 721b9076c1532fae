import { useMemo } from 'react';
import type { SortState } from './sort-controls';

/** Compares two values of a field; the order is given for what must not be turned round. */
type SortComparator = (a: never, b: never, order: SortState['order']) => number;

function compareValues(a: unknown, b: unknown): number {
	if (typeof a === 'string' && typeof b === 'string') return a.localeCompare(b);
	if (a === b) return 0;
	return (a as number) < (b as number) ? -1 : 1;
}

export function sortItems<T>(
	items: readonly T[],
	{ name, order }: SortState,
	comparators: Readonly<Record<string, SortComparator>> = {},
): T[] {
	if (!name) return [...items];
	const compare = comparators[name] as ((a: unknown, b: unknown, order: number) => number) | undefined;
	const fieldOf = (item: T) => (item as Record<string, unknown>)[name] ?? undefined;
	return items.toSorted((first, second) => {
		const [a, b] = [fieldOf(first), fieldOf(second)];
		// Items without the field come last, whatever the order.
		if (a === undefined || b === undefined) return Number(a === undefined) - Number(b === undefined);
		return compare ? compare(a, b, order) : compareValues(a, b) * order;
	});
}

/** A sorted copy of the items. */
export const useSortedItems: typeof sortItems = (items, { name, order }, comparators) =>
	useMemo(() => sortItems(items, { name, order }, comparators), [items, name, order, comparators]);
