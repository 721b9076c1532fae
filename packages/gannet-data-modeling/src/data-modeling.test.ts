/*
 * Checks how a collection's schema becomes the rows of its node, how a diagram goes to a file and
 * back, and how a name in use gets a count. One schema with nested documents, lists and
 * alternatives feeds both the row tests and the edit that is written to a file. Expected rows are
 * compared as short drawn lines, so that depth, type, key and mark show in a single string.
 */
import type { CollectionSchema, DiagramEdit } from '@gannet/data-model-log';
import { expect, test } from 'vitest';
import { readDiagramFile, uniqueDiagramName, writeDiagramFile, writeModelJson } from './diagram-file';
import { getFieldPaths, nodeFieldsFromSchema } from './node-fields';

const string = { bsonType: 'string' };
/**
 * The same name stands at the top and inside address, a list mixes strings with documents, and one
 * key contains a dot. These are the cases in which rows and paths could be mixed up.
 */
const jsonSchema: CollectionSchema = {
	bsonType: 'object',
	properties: {
		_id: { bsonType: 'objectId' },
		city: string,
		address: { bsonType: 'object', properties: { city: string, zip: { bsonType: ['string', 'int'] } } },
		lines: { bsonType: 'array', items: { bsonType: 'object', properties: { sku: string } } },
		parts: {
			bsonType: 'array',
			items: { anyOf: [string, { bsonType: 'object', properties: { id: { bsonType: 'objectId' } } }] },
		},
		value: {
			anyOf: [
				{ bsonType: 'array', items: string },
				{ bsonType: 'object', properties: { 'a.b': {} } },
			],
		},
	},
};

// The path address, city marks only the nested city: the first part matches address and the rest
// goes down one level, while the city at the top doesn't match address.
test('a collection has a row for each field, with its types and what is marked', () => {
	const rows = nodeFieldsFromSchema(jsonSchema, ['address', 'city']);
	// One dot stands for one level of depth, so the line ".a.b unknown" is a field called a.b at
	// depth 1.
	const draw = ({ name, type, depth, glyphs, variant }: (typeof rows)[number]) =>
		`${'.'.repeat(depth)}${name} ${typeof type === 'string' ? type : type.label} ${glyphs}${variant ?? ''}`.trim();
	expect(rows.map(draw)).toEqual([
		'_id objectId key',
		'city string',
		'address object',
		'.city string preview',
		'.zip (mixed)',
		'lines []',
		'.sku string',
		'parts []',
		'.id objectId key',
		'value (mixed)',
		'.a.b unknown',
	]);
	// Row 9 is value, which has no type of its own: its definition lists those of its
	// alternatives, with array shown as [].
	expect(rows[9]?.type).toMatchObject({ definition: 'Multiple types found in sample: [], object' });
	// Paths go neither into lists nor into alternatives, so sku, the id in parts and a.b have rows
	// but no path.
	expect(getFieldPaths(jsonSchema).map(path => path.join('/'))).toEqual([
		...['_id', 'city', 'address', 'address/city', 'address/zip', 'lines', 'parts', 'value'],
	]);
	// What isn't an object is skipped instead of thrown on: a is dropped, and b stays without a
	// readable type or children.
	const damaged = { bsonType: 5, properties: { a: null, b: { properties: [1], items: 'x', anyOf: {} } } } as never;
	expect(nodeFieldsFromSchema(damaged).map(draw)).toEqual(['b unknown']);
	expect(getFieldPaths(damaged)).toEqual([['b']]);
});

/**
 * The letters ö and ß take two bytes each in UTF-8, so the round trip fails if text and bytes are
 * confused.
 */
const start: DiagramEdit = {
	id: '00000000-0000-4000-8000-000000000001',
	timestamp: '2027-01-01T10:00:00.000Z',
	type: 'SetModel',
	model: { collections: [{ ns: 'shop.größe', jsonSchema, indexes: [], displayPosition: [1, 2] }], relationships: [] },
};

test('a diagram travels in a file, and what is none is told apart', () => {
	const text = writeDiagramFile({ name: 'Orders', edits: [start] });
	expect(text).toMatch(
		/^{\n {2}"type": "Gannet Data Modeling Diagram",\n {2}"version": 1,\n {2}"name": "Orders",\n {2}"edits": "/,
	);
	expect(readDiagramFile(text)).toEqual({ name: 'Orders', edits: [start] });
	const change = (fields: object) => JSON.stringify({ ...JSON.parse(text), ...fields });
	// Ordered by how far reading gets: the kind of content, the JSON, type and version, the
	// required fields, then the decoded edits. The version as a string fails because it is
	// compared strictly.
	const failures: [unknown, string][] = [
		[new Uint8Array(3), 'Invalid file contents'],
		['{', 'JSON'],
		['null', 'Unsupported diagram file format'],
		[change({ version: '1' }), 'Unsupported diagram file format'],
		[change({ name: '' }), 'Diagram file is missing required fields'],
		[change({ edits: [start] }), 'Diagram file is missing required fields'],
		[change({ edits: btoa('[') }), 'JSON'],
		[change({ edits: btoa('[]') }), 'Invalid diagram data.'],
	];
	for (const [content, message] of failures) {
		// The prefix shows that the error was wrapped, the next check that its reason is still in
		// the message.
		expect(() => readDiagramFile(content), message).toThrow(/^Failed to parse diagram file: /);
		expect(() => readDiagramFile(content)).toThrow(message);
	}
	// Narrows the union so that the model can be read; the edit above is a SetModel.
	if (start.type !== 'SetModel') return;
	expect(JSON.parse(writeModelJson(start.model))).toEqual({
		collections: { 'shop.größe': { ns: 'shop.größe', jsonSchema } },
		relationships: [],
	});
});

// The count goes past the highest one with the same base instead of filling gaps: with Orders (5)
// and Orders in use, Orders becomes Orders (6). A lone " (1)" has nothing before the space, so it
// is a base itself.
test.each([
	[['Items'], 'Orders', 'Orders'],
	[['Orders'], 'Orders', 'Orders (1)'],
	[['Orders', 'Orders (1)'], 'Orders', 'Orders (2)'],
	[['Orders (3)'], 'Orders (3)', 'Orders (4)'],
	[['Orders (5)', 'Orders'], 'Orders', 'Orders (6)'],
	[[' (1)'], ' (1)', ' (1) (1)'],
])('beside %j, %j becomes %j', (used, name, unique) => expect(uniqueDiagramName(used, name)).toBe(unique));
