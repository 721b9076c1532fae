/*
 * Implements comparison, array, set and object operators as one table from operator name to
 * `Operator`. Comparisons, searches and set operators receive the query's collation through
 * `collated`; the others use the plain wrappers, where `strict` answers null for null arguments
 * before the function runs. Set operators first reduce each list to a map from key to value, then
 * work on the keys alone.
 */
import { Binary, type Document, Int32 } from '@gannet/bson';
import { setField } from '@gannet/gannet-utils';
import { CommandError } from '../../errors';
import type { Collation } from '../collation';
import { compare, isEqual } from '../compare';
import { encode } from '../encode';
import { keyOf } from '../key';
import { sortList } from '../sort';
import { fieldOf, isDocument, isNullish, isTruthy, typeName } from '../values';
import { asList, asText, asWhole, named, type Operator, positional, strict } from './operator';

/**
 * Means no upper limit, both for the number of arguments and for the end of a search in
 * `$indexOfArray`.
 */
const any = Number.POSITIVE_INFINITY;

/** For operators that hold texts equal by the query's collation. */
const collated = (
	least: number,
	most: number,
	apply: (values: unknown[], collation?: Collation) => unknown,
): Operator => ({ kind: 'positional', least, most, apply });

/**
 * The six comparison operators share one ordering and differ only in how they test the sign of its
 * result.
 */
const comparison = (test: (difference: number) => boolean) =>
	collated(2, 2, ([a, b], collation) => test(compare(a, b, collation)));

/** Every different value once, in the order of their first appearance. */
function distinct(values: unknown[], collation?: Collation): Map<string, unknown> {
	const found = new Map<string, unknown>();
	for (const value of values) {
		// Values with the same key under the collation count as one, and the first of them is the
		// one kept.
		const key = keyOf(value, collation);
		if (!found.has(key)) found.set(key, value);
	}
	return found;
}

/**
 * Folds the sets from left to right. The order of the result follows `combine`: the union puts the
 * second set first, so [1, 2] and [2, 3] give 2, 3, 1, with shared values taken from the first
 * set.
 */
const setOperation = (
	name: string,
	combine: (a: Map<string, unknown>, b: Map<string, unknown>) => Map<string, unknown>,
) =>
	collated(0, any, (values, collation) => {
		if (values.some(isNullish)) return null;
		const sets = values.map(value => distinct(asList(value, name), collation));
		// `reduce` without a start value throws on an empty list, hence the check. A single set
		// comes back unchanged apart from its lost duplicates.
		return sets.length ? [...sets.reduce(combine).values()] : [];
	});

const isSubset = (a: Map<string, unknown>, b: Map<string, unknown>) => [...a.keys()].every(key => b.has(key));

function slice(list: unknown, start: unknown, count?: unknown): unknown[] {
	const items = asList(list, '$slice');
	const first = asWhole(start, '$slice');
	// With two arguments the number is a count, taken from the end when negative: of [1, 2, 3], 2
	// gives [1, 2] and -2 gives [2, 3].
	if (count === undefined) return first >= 0 ? items.slice(0, first) : items.slice(first);
	const size = asWhole(count, '$slice');
	if (size <= 0) throw new CommandError(28729, `Third argument to $slice must be positive: ${size}`);
	// A negative start is turned into a real index, because `from + size` would otherwise be
	// wrong: -2 with size 2 would end at 0 and give nothing. A start before the list begins
	// becomes 0.
	const from = first < 0 ? Math.max(0, items.length + first) : first;
	return items.slice(from, from + size);
}

function range(start: unknown, end: unknown, step: unknown = new Int32(1)): Int32[] {
	const [from, to, by] = [start, end, step].map(value => asWhole(value, '$range')) as [number, number, number];
	if (by === 0) throw new CommandError(34449, '$range requires a non-zero step value');
	// The end is excluded: 0 to 10 by 3 has ceil(10 / 3) = 4 items, 0, 3, 6 and 9. A step that
	// leads away from the end gives a negative length, so the list is empty.
	const length = Math.max(0, Math.ceil((to - from) / by));
	return Array.from({ length }, (_, index) => new Int32(from + index * by));
}

function toObject(list: unknown): Document {
	const result: Document = {};
	for (const entry of asList(list, '$arrayToObject')) {
		// Takes `[name, value]` pairs and `{k, v}` documents. Any other entry leaves the name
		// undefined, which `asText` refuses.
		const [name, value] = Array.isArray(entry) ? entry : isDocument(entry) ? [entry.k, entry.v] : [];
		setField(result, asText(name, '$arrayToObject'), value);
	}
	return result;
}

function toEntries(value: unknown): Document[] {
	if (isDocument(value)) return Object.entries(value).map(([k, v]) => ({ k, v }));
	throw new CommandError(40390, `$objectToArray requires a document input, found: ${typeName(value)}`);
}

function merge(...values: unknown[]): Document {
	// A single array argument is itself the list of documents to merge.
	const documents = values.length === 1 && Array.isArray(values[0]) ? values[0] : values;
	const result: Document = {};
	for (const document of documents) {
		// Null and missing inputs add nothing, so merging only those gives an empty document.
		if (isNullish(document)) continue;
		if (!isDocument(document))
			throw new CommandError(40400, `$mergeObjects requires object inputs, but input is of type ${typeName(document)}`);
		for (const [name, value] of Object.entries(document)) setField(result, name, value);
	}
	return result;
}

function zip({ inputs, useLongestLength, defaults }: Document): unknown {
	const lists = asList(inputs, '$zip');
	// One null list makes the whole result null, whereas `inputs` itself must be an array.
	if (lists.some(isNullish)) return null;
	const lengths = lists.map(list => asList(list, '$zip').length);
	// `Math.min` of nothing is infinity, so having no lists must be handled apart.
	const length = lengths.length ? (useLongestLength ? Math.max : Math.min)(...lengths) : 0;
	// Defaults are matched by the position of the list. Zipping [1, 2] and [3] to the longest with
	// defaults [0, 9] gives [[1, 3], [2, 9]].
	return Array.from({ length }, (_, place) =>
		(lists as unknown[][]).map((list, index) => (place < list.length ? list[place] : (defaults?.[index] ?? null))),
	);
}

export const lists: Record<string, Operator> = {
	$cmp: collated(2, 2, ([a, b], collation) => new Int32(compare(a, b, collation))),
	$eq: comparison(difference => difference === 0),
	$ne: comparison(difference => difference !== 0),
	$gt: comparison(difference => difference > 0),
	$gte: comparison(difference => difference >= 0),
	$lt: comparison(difference => difference < 0),
	$lte: comparison(difference => difference <= 0),
	$not: positional(1, 1, value => !isTruthy(value)),

	$arrayElemAt: strict(2, 2, (list, place) => asList(list, '$arrayElemAt').at(asWhole(place, '$arrayElemAt'))),
	$concatArrays: strict(0, any, (...values) => values.flatMap(value => asList(value, '$concatArrays'))),
	$in: collated(2, 2, ([value, list], collation) => asList(list, '$in').some(item => isEqual(item, value, collation))),
	$indexOfArray: collated(2, 4, ([list, value, start, end], collation) => {
		if (isNullish(list)) return null;
		const from = start === undefined ? 0 : asWhole(start, '$indexOfArray');
		const to = end === undefined ? any : asWhole(end, '$indexOfArray');
		// The bounds are tested inside the search instead of cutting the list, so the place found
		// counts from the start of the whole list. The end is excluded, and no match gives -1.
		const isFound = (item: unknown, place: number) => place >= from && place < to && isEqual(item, value, collation);
		return new Int32(asList(list, '$indexOfArray').findIndex(isFound));
	}),
	$isArray: positional(1, 1, Array.isArray),
	$range: positional(2, 3, range),
	$reverseArray: strict(1, 1, list => asList(list, '$reverseArray').toReversed()),
	$size: positional(1, 1, list => new Int32(asList(list, '$size').length)),
	$slice: strict(2, 3, slice),
	$sortArray: named(['input', 'sortBy'], [], ({ input, sortBy }) =>
		isNullish(input) ? null : sortList(asList(input, '$sortArray'), sortBy),
	),
	$zip: named(['inputs'], ['useLongestLength', 'defaults'], zip),

	$allElementsTrue: positional(1, 1, list => asList(list, '$allElementsTrue').every(isTruthy)),
	$anyElementTrue: positional(1, 1, list => asList(list, '$anyElementTrue').some(isTruthy)),
	$setUnion: setOperation('$setUnion', (a, b) => new Map([...b, ...a])),
	$setIntersection: setOperation('$setIntersection', (a, b) => new Map([...a].filter(([key]) => b.has(key)))),
	$setDifference: setOperation('$setDifference', (a, b) => new Map([...a].filter(([key]) => !b.has(key)))),
	$setEquals: collated(2, any, (values, collation) => {
		// Order and repeats do not matter: [1, 1, 2] equals [2, 1]. Once the sizes agree, a subset
		// test in one direction is enough.
		const [first, ...others] = values.map(value => distinct(asList(value, '$setEquals'), collation));
		return others.every(other => first && other.size === first.size && isSubset(first, other));
	}),
	$setIsSubset: collated(2, 2, ([a, b], collation) =>
		isSubset(distinct(asList(a, '$setIsSubset'), collation), distinct(asList(b, '$setIsSubset'), collation)),
	),

	$arrayToObject: strict(1, 1, toObject),
	$objectToArray: strict(1, 1, toEntries),
	$mergeObjects: positional(0, any, merge),
	$getField: named(['field'], ['input'], ({ field, input }) => {
		// A null input gives null; a missing input or one of another type gives undefined.
		if (!isDocument(input)) return isNullish(input) && input !== undefined ? null : undefined;
		return fieldOf(input, asText(field, '$getField'));
	}),
	$setField: named(['field', 'input', 'value'], [], ({ field, input, value }) => {
		if (isNullish(input)) return null;
		if (!isDocument(input)) throw new CommandError(4161105, "$setField requires 'input' to evaluate to type Object");
		const name = asText(field, '$setField');
		// Works on a shallow copy, so the input document keeps its fields. An undefined value
		// removes the field from the copy.
		const result = { ...input, [name]: value };
		if (value === undefined) delete result[name];
		return result;
	}),
	$bsonSize: strict(1, 1, value => {
		if (isDocument(value)) return new Int32(encode(value).length);
		throw new CommandError(31393, `$bsonSize requires a document input, found: ${typeName(value)}`);
	}),
	$binarySize: strict(
		1,
		1,
		value => new Int32(value instanceof Binary ? value.bytes.length : Buffer.byteLength(asText(value, '$binarySize'))),
	),
};
