/*
 * Checks `editFilter` and `getFieldCondition` against tables of filters. A row holds a kind of
 * edit, its payload, the filter before and the filter expected after. The payloads in `cases` name
 * a field alone, while those in `elementCases` also name the list that the field is or lies in.
 * Both tables run through the same test, which also makes sure that the old filter is left as it
 * was.
 */
import { Double, Int32, ObjectId } from '@gannet/bson';
import type { FilterEdits } from '@gannet/collection-tab-contracts';
import { expect, test } from 'vitest';
import { editFilter, getFieldCondition } from './list-conditions';

const near = { $near: [1, 2] };
/**
 * Equals what `setGeoWithinValue` builds from the centre [1, 2] and the radius 3, so rows can use
 * it on either side.
 */
const within = { $geoWithin: { $centerSphere: [[1, 2], 3] } };
const id = '5f0c1e2d3a4b5c6d7e8f9a0b';

/**
 * Looking the mapped type up by its own keys gives a union of tuples, one for a kind. That ties a
 * row's payload to its kind; two independent unions would let `setValue` stand beside a payload
 * with `min`.
 */
type Case = {
	[Kind in keyof FilterEdits]: [kind: Kind, payload: FilterEdits[Kind], from: object, to: object];
}[keyof FilterEdits];

/**
 * Several rows hold an edge. `constructor` is inherited by `{}` and must not count as set, 0 is a
 * real bound, and a Double 1 is already in a list with an Int32 1. In the first geo row `a` and
 * the `$or` emptied of its geo alternative go, `c: 1` is not taken over, and `d` stays.
 */
const cases: Case[] = [
	['clearValue', { field: 'a' }, { a: 1, b: 2 }, { b: 2 }],
	['setValue', { field: 'a', value: 2 }, { a: 1 }, { a: 2 }],
	['setValue', { field: 'a', value: new ObjectId(id), unsetIfSet: true }, { a: new ObjectId(id) }, {}],
	['setValue', { field: 'constructor', value: 1, unsetIfSet: true }, {}, { constructor: 1 }],
	['setDistinctValues', { field: 'a', value: [1, 2] }, {}, { a: { $in: [1, 2] } }],
	['setDistinctValues', { field: 'a', value: [1] }, {}, { a: 1 }],
	['setDistinctValues', { field: 'a', value: [] }, { a: 1 }, {}],
	['setRangeValues', { field: 'a', min: 10, max: 20 }, {}, { a: { $gte: 10, $lt: 20 } }],
	['setRangeValues', { field: 'a', min: 10, max: 20, unsetIfSet: true }, { a: { $gte: 10, $lt: 20 } }, {}],
	['setRangeValues', { field: 'a', min: 0, minInclusive: false }, {}, { a: { $gt: 0 } }],
	['setRangeValues', { field: 'a', max: 0, maxInclusive: true }, {}, { a: { $lte: 0 } }],
	['setRangeValues', { field: 'a' }, { a: 1 }, {}],
	['addDistinctValue', { field: 'a', value: 1 }, { a: { $gt: 5 } }, { a: 1 }],
	[
		'addDistinctValue',
		{ field: 'a', value: new Double(1) },
		{ a: { $in: [new Int32(1)] } },
		{ a: { $in: [new Int32(1)] } },
	],
	['removeDistinctValue', { field: 'a', value: 1 }, { b: 1 }, { b: 1 }],
	['removeDistinctValue', { field: 'a', value: 1 }, { a: 2 }, { a: 2 }],
	['toggleDistinctValue', { field: 'a', value: 7 }, { a: 5 }, { a: { $in: [5, 7] } }],
	['toggleDistinctValue', { field: 'a', value: 8 }, { a: { $in: [5, 7] } }, { a: { $in: [5, 7, 8] } }],
	['toggleDistinctValue', { field: 'a', value: 7 }, { a: { $in: [5, 7] } }, { a: 5 }],
	['toggleDistinctValue', { field: 'a', value: 5 }, { a: 5 }, {}],
	['mergeGeoQuery', { b: within, c: 1 }, { a: near, d: 4, $or: [{ a: near }] }, { d: 4, b: within }],
	['mergeGeoQuery', { $or: [{ b: within }] }, { $or: [{ a: 1 }, { a: near }] }, { $or: [{ a: 1 }, { b: within }] }],
	['setGeoWithinValue', { field: 'a', center: [1, 2], radius: 3 }, {}, { a: within }],
	['setGeoWithinValue', { field: 'a', center: [1, 2], radius: 0 }, { a: within }, {}],
];

/**
 * Here the field is itself the list, so its elements are plain values. In `ofElement` they are
 * documents, and the condition for `a.b.c` stands under `a.b` by the shorter name `c`.
 */
const ofList = { field: 'a', list: 'a' };
const ofElement = { field: 'a.b.c', list: 'a.b' };
const range = { $gte: 10, $lt: 20 };
/**
 * A range with two bounds needs `$elemMatch`, or different elements could meet one bound each: [5,
 * 25] would match 10 to 20 although neither value lies in it. One bound needs no wrapping.
 * Conditions beside the edited one, such as `d` or `$size`, have to survive.
 */
const elementCases: Case[] = [
	['setRangeValues', { ...ofList, min: 10, max: 20 }, { a: 1 }, { a: { $elemMatch: range } }],
	['setRangeValues', { ...ofList, min: 10, max: 20, unsetIfSet: true }, { a: { $elemMatch: range } }, {}],
	['setRangeValues', { ...ofList, min: 10 }, {}, { a: { $gte: 10 } }],
	['setValue', { ...ofList, value: 5 }, { a: { $elemMatch: range }, d: 1 }, { d: 1, a: 5 }],
	['setRangeValues', { ...ofElement, min: 10, max: 20 }, { 'a.b.c': 1 }, { 'a.b': { $elemMatch: { c: range } } }],
	[
		'setRangeValues',
		{ ...ofElement, min: 10, max: 20 },
		{ 'a.b': { $elemMatch: { d: range } } },
		{ 'a.b': { $elemMatch: { d: range, c: range } } },
	],
	[
		'setRangeValues',
		{ ...ofElement, min: 10, max: 20, unsetIfSet: true },
		{ 'a.b': { $elemMatch: { d: range, c: range } } },
		{ 'a.b': { $elemMatch: { d: range } } },
	],
	[
		'setRangeValues',
		{ ...ofElement, min: 10, max: 20 },
		{ 'a.b': { $size: 2 } },
		{ 'a.b': { $size: 2, $elemMatch: { c: range } } },
	],
	['setRangeValues', { ...ofElement, min: 10, max: 20 }, { 'a.b': [1] }, { 'a.b': [1], 'a.b.c': range }],
	['toggleDistinctValue', { ...ofElement, value: 5 }, { 'a.b': { $elemMatch: { c: range } } }, { 'a.b.c': 5 }],
	['toggleDistinctValue', { ...ofElement, value: 6 }, { 'a.b.c': 5 }, { 'a.b.c': { $in: [5, 6] } }],
	['clearValue', ofElement, { 'a.b': { $elemMatch: { c: range } } }, {}],
];

test.each([...cases, ...elementCases])('%s with %o', (kind, payload, from, to) => {
	// Taken before the edit, as a later copy would already contain a change made in place, even
	// one deep in a nested condition.
	const before = JSON.stringify(from);
	expect(editFilter(from, kind, payload)).toEqual(to);
	expect(JSON.stringify(from)).toBe(before);
});

// The third filter has an `$elemMatch` that says nothing about `c`, so the answer comes from the
// dotted key. In the last one the payload names no list, and the condition comes back with its
// `$elemMatch` unopened.
test('what is asked for in a field is found wherever it stands', () => {
	expect(getFieldCondition({ a: { $elemMatch: range } }, ofList)).toEqual(range);
	expect(getFieldCondition({ 'a.b': { $elemMatch: { c: range } } }, ofElement)).toEqual(range);
	expect(getFieldCondition({ 'a.b': { $elemMatch: { d: range } }, 'a.b.c': 5 }, ofElement)).toBe(5);
	expect(getFieldCondition({ a: { $elemMatch: range } }, { field: 'a' })).toEqual({ $elemMatch: range });
});
