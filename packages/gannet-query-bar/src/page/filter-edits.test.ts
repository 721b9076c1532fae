import { Double, Int32, ObjectId } from '@gannet/bson';
import type { FilterEdits } from '@gannet/collection-tab-contracts';
import { expect, test } from 'vitest';
import { filterEdits } from './filter-edits';

const near = { $near: [1, 2] };
const within = { $geoWithin: { $centerSphere: [[1, 2], 3] } };
const id = '5f0c1e2d3a4b5c6d7e8f9a0b';

type Case = {
	[Kind in keyof FilterEdits]: [kind: Kind, payload: FilterEdits[Kind], from: object, to: object];
}[keyof FilterEdits];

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
	['setRangeValues', { field: 'a', min: 1, isInList: true }, {}, { a: { $elemMatch: { $gte: 1 } } }],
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

test.each(cases)('%s with %o', (kind, payload, from, to) => {
	const before = JSON.stringify(from);
	expect(filterEdits[kind](from, payload as never)).toEqual(to);
	expect(JSON.stringify(from)).toBe(before);
});
