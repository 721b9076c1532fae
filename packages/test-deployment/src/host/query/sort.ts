/*
 * Orders documents by a sort specification, and the elements of a list by a bare direction or by
 * such a specification. The specification is parsed into keys first, which also validates it, and
 * then the documents are compared key by key until one differs. The given array keeps its order;
 * the result is a new one.
 */
import type { Document } from '@gannet/bson';
import { CommandError } from '../errors';
import type { Collation } from './collation';
import { compare } from './compare';
import { fieldsInOrder } from './encode';
import { toNumber } from './numbers';
import { valuesAt } from './paths';
import { isDocument, isNumeric } from './values';

interface SortKey {
	path: string[];
	direction: 1 | -1;
}

export function parseSort(specification: Document): SortKey[] {
	return fieldsInOrder(specification).map(([name, value]) => {
		if (name.startsWith('$')) throw new CommandError(16410, "FieldPath field names may not start with '$'.");
		// What isn't numeric becomes 0, and so meets the same refusal as a number other than 1 or
		// -1.
		const direction = isNumeric(value) ? toNumber(value) : 0;
		if (direction !== 1 && direction !== -1)
			throw new CommandError(15975, '$sort key ordering must be 1 (for ascending) or -1 (for descending)');
		return { path: name.split('.'), direction };
	});
}

/** An array sorts by its smallest element, or by its greatest one when the order is descending. */
function sortValue(document: Document, { path, direction }: SortKey, collation?: Collation): unknown {
	const [first, ...others] = valuesAt(document, path);
	// With direction -1, a 5 against a best of 3 compares as positive, turns negative and wins. A
	// path without values leaves `first` undefined, which then sorts as null.
	return (
		others.reduce((best, value) => (compare(value, best, collation) * direction < 0 ? value : best), first) ?? null
	);
}

/** Finds each document's values once instead of once a comparison. */
export function sortDocuments(documents: Document[], specification: Document, collation?: Collation): Document[] {
	const keys = parseSort(specification);
	const entries = documents.map(document => ({
		document,
		values: keys.map(key => sortValue(document, key, collation)),
	}));
	entries.sort((a, b) => {
		for (const [index, { direction }] of keys.entries()) {
			const difference = compare(a.values[index], b.values[index], collation);
			if (difference) return difference * direction;
		}
		// Documents equal in all keys keep their given order, since the sort is stable.
		return 0;
	});
	return entries.map(({ document }) => document);
}

/** Sorts the elements themselves by `1` or `-1`, and documents by their fields. */
export function sortList(list: unknown[], by: unknown): unknown[] {
	if (isDocument(by)) return sortDocuments(list as Document[], by);
	const [key] = parseSort({ element: by }) as [SortKey];
	return list.toSorted((a, b) => compare(a, b) * key.direction);
}
