/*
 * Sends stages through BSON and back as maps, and checks which of them `toRecords` leaves as maps.
 */
import { deserializeToMap, serialize } from '@gannet/bson';
import { expect, test } from 'vitest';
import { toRecords } from './to-records';

test('only a sort order that a record would change stays a map', () => {
	// An object lists integer-like keys first, so a record would sort by `2021` before `country`.
	const mixed = new Map([
		['country', 1],
		['2021', -1],
	]);
	const stages = [{ $sort: mixed }, { $sort: { a: 1, b: 1 } }, { $facet: { a: [{ $match: mixed }] } }];
	expect(toRecords(deserializeToMap(serialize({ stages })))).toStrictEqual({
		stages: [{ $sort: mixed }, { $sort: { a: 1, b: 1 } }, { $facet: { a: [{ $match: { 2021: -1, country: 1 } }] } }],
	});
});
