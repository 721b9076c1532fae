/*
 * Checks how `describeIndex` derives type, cardinality and properties from raw index descriptions.
 * The table also expects `v` to come out as `version` and the other fields to stay together in
 * `extra`.
 */
import { expect, test } from 'vitest';
import { describeIndex } from './indexes';

const text = { textIndexVersion: 3, weights: { a: 1 } };

test.each([
	[{ a: '2dsphere' }, { '2dsphereIndexVersion': 3 }, 'geospatial', 'single'],
	[{ a: '2d', b: 1 }, {}, 'geospatial', 'compound'],
	[{ a: 'hashed' }, {}, 'hashed', 'single'],
	[{ _fts: 'text', _ftsx: 1 }, text, 'text', 'single'],
	[{ _fts: 'text', _ftsx: 1 }, { ...text, weights: { a: 1, b: 1 } }, 'text', 'compound'],
	[{ '$**': 'columnstore' }, {}, 'columnstore', 'single'],
	[{ 'a.$**': 1 }, {}, 'wildcard', 'single'],
	[{ _id: 1 }, { clustered: true }, 'clustered', 'single'],
	[{ a: 1 }, {}, 'regular', 'single'],
])('an index on %o with %o is %s and %s', (key, extra, type, cardinality) => {
	// The name matters: `_id_` would count as unique, and the expected empty list of properties
	// would no longer hold.
	const description = { v: 2, name: 'x', key: new Map(Object.entries(key)), ...extra };
	expect(describeIndex('a.b', description)).toMatchObject({ version: 2, extra, type, cardinality, properties: [] });
});

test('properties stand in their order', () => {
	const description = {
		name: 'x',
		key: new Map([['a', 1]]),
		collation: {},
		partialFilterExpression: {},
		sparse: true,
		unique: true,
	};
	// The description names these in another order, so the result can't simply follow its input.
	expect(describeIndex('a.b', description).properties).toEqual(['unique', 'sparse', 'partial', 'collation']);
});
