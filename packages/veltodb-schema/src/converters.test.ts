/*
 * Analyses small sets of documents and checks the schemas made from them: the standard form, the
 * server's form and the expanded one, then the TypeScript text written from a schema. The first
 * tests share one analysis, `accessor`, whose two documents differ in fields, types and list
 * contents. Later tests analyse documents of their own, among them exported values that must pass
 * the very schema derived from them.
 */
import {
	Binary,
	BSONRegExp,
	BSONSymbol,
	Code,
	DBRef,
	Decimal128,
	deserialize,
	EJSON,
	Int32,
	Long,
	MaxKey,
	MinKey,
	ObjectId,
	serialize,
	Timestamp,
	UUID,
} from '@gannet/bson';
import { analyzeDocuments, type JSONSchema, toTypescriptTypeDefinition } from '@gannet/veltodb-schema';
import { expect, test } from 'vitest';
import { z } from 'zod';

/**
 * Plain numbers are analysed as doubles, even whole ones such as `y: 1` below, so a 32-bit integer
 * has to be wrapped.
 */
const int = (value: number) => new Int32(value);
const id = new ObjectId();

/**
 * What both documents hold has a probability of 1 and is required; `text` is in one of two and
 * isn't. Further down the holders count instead: `y` is in one of two parts, so 0.5, while `z` is
 * in the only element of `parts`, so 1.
 */
const accessor = await analyzeDocuments([
	{
		_id: id,
		text: 'a',
		either: 'a',
		mixed: 'b',
		size: int(1),
		list: ['a', null, 'b'],
		empty: [],
		part: { x: 1.5, y: 1 },
		parts: [{ z: 1 }],
		ref: new DBRef('c', id),
	},
	{
		_id: id,
		either: null,
		mixed: id,
		size: new Long(1),
		list: [],
		empty: [],
		part: { x: 2 },
		parts: [],
		ref: new DBRef('c', id),
	},
]);

test('describes documents for JSON Schema tools', async () => {
	const schema = await accessor.getStandardJsonSchema();
	// `toEqual` ignores the order of keys, so it is checked through the list of them.
	expect(Object.keys(schema)).toEqual(['$schema', 'type', 'required', 'properties', '$defs']);
	expect(schema.required).toEqual(['_id', 'either', 'empty', 'list', 'mixed', 'part', 'parts', 'ref', 'size']);
	// Only definitions that a field refers to are listed, in the order of the definitions' table
	// and not of the fields.
	expect(Object.keys(schema.$defs ?? {})).toEqual(['ObjectId', 'Double', 'Long', 'DBRef']);
	// Types that are told by `type` alone share one list, as in `either`. Once one of them is a
	// `$ref`, as in `mixed`, the schemas have to stand side by side in `anyOf`.
	expect(schema.properties).toEqual({
		_id: { $ref: '#/$defs/ObjectId' },
		text: { type: 'string' },
		either: { type: ['string', 'null'] },
		mixed: { anyOf: [{ type: 'string' }, { $ref: '#/$defs/ObjectId' }] },
		size: { anyOf: [{ type: 'integer' }, { $ref: '#/$defs/Long' }] },
		list: { type: 'array', items: { type: ['string', 'null'] } },
		empty: { type: 'array' },
		part: {
			type: 'object',
			required: ['x'],
			properties: { x: { $ref: '#/$defs/Double' }, y: { $ref: '#/$defs/Double' } },
		},
		parts: {
			type: 'array',
			items: { type: 'object', required: ['z'], properties: { z: { $ref: '#/$defs/Double' } } },
		},
		ref: { $ref: '#/$defs/DBRef' },
	});
});

test('describes documents for the validators of the server', async () => {
	const schema = await accessor.getVeltoDBJsonSchema();
	expect(Object.keys(schema)).toEqual(['bsonType', 'required', 'properties']);
	// Here each plain type is told by `bsonType` alone, so `mixed` and `size` become lists where
	// the standard form needs `anyOf`.
	expect(schema.properties).toEqual({
		_id: { bsonType: 'objectId' },
		text: { bsonType: 'string' },
		either: { bsonType: ['string', 'null'] },
		mixed: { bsonType: ['string', 'objectId'] },
		size: { bsonType: ['int', 'long'] },
		list: { bsonType: 'array', items: { bsonType: ['string', 'null'] } },
		empty: { bsonType: 'array' },
		part: {
			bsonType: 'object',
			properties: { x: { bsonType: 'double' }, y: { bsonType: 'double' } },
			required: ['x'],
		},
		parts: {
			bsonType: 'array',
			items: { bsonType: 'object', properties: { z: { bsonType: 'double' } }, required: ['z'] },
		},
		// To the server a reference is a document.
		ref: { bsonType: 'object', properties: {} },
	});
});

test('adds statistics and values', async () => {
	const schema = await accessor.getExpandedJSONSchema();
	expect(schema['x-bsonType']).toBe('object');
	// Compared as text to fix the order of the keys as well. The probability is 0.5 because one of
	// the two documents has the field.
	expect(JSON.stringify(schema.properties?.text)).toBe(
		'{"type":"string","x-bsonType":"string","x-metadata":{"hasDuplicates":false,"probability":0.5,"count":1},"x-sampleValues":["a"]}',
	);
	// This form has no list of type names, so several types stand in `anyOf`. A null always counts
	// as having duplicates, which makes `hasDuplicates` true for the field though each value
	// occurs once.
	expect(schema.properties?.either).toMatchObject({
		anyOf: [{ 'x-sampleValues': ['a'] }, { type: 'null', 'x-metadata': { probability: 0.5 } }],
		'x-metadata': { hasDuplicates: true, probability: 1, count: 2 },
	});
	// Nothing is known of the elements of lists that are all empty, so `items` is left out.
	expect(schema.properties?.empty).not.toHaveProperty('items');
});

/**
 * Holds the values whose relaxed Extended JSON varies within one type: `NaN` and the infinities
 * are written as objects where 1.5 is a number, and dates before 1970 or after 9999 aren't written
 * as ISO text. One schema has to accept all forms of its type.
 */
const everyType: Record<string, unknown[]> = {
	doubles: [1.5, 1e300, -0, Number.NaN, Number.NEGATIVE_INFINITY],
	integers: [int(1), new Long(1), Long.MAX_VALUE, Long.fromString('-9007199254740993')],
	decimals: [Decimal128.fromString('1.50')],
	texts: ['a', new BSONSymbol('a'), new Code('a'), new Code('a', { b: 1 })],
	expressions: [/a/g, /a/s, new BSONRegExp('a', 'ilmsux')],
	dates: [new Date(0), new Date(-1), new Date('+010000-01-01')],
	ids: [id, new UUID(), new Binary(new Uint8Array([1]))],
	references: [new DBRef('c', id), new DBRef('c', id, 'd')],
	times: [new Timestamp({ t: 1, i: 4_294_967_295 })],
	others: [null, true, new MinKey(), new MaxKey(), {}, { a: 1 }, [], [1, 'a'], [[]], [{ a: null }]],
};

test.each(Object.entries(everyType))('exported %s keep the schema for JSON Schema tools', async (_, values) => {
	// The trip through BSON gives values as a server would deliver them. `promoteValues: false`
	// keeps the wrappers of numbers, and `bsonRegExp` keeps expressions whose options JavaScript
	// doesn't know.
	const documents = values.map(value => deserialize(serialize({ value }), { promoteValues: false, bsonRegExp: true }));
	const analysis = await analyzeDocuments(documents);
	for (const schema of [await analysis.getStandardJsonSchema(), await analysis.getExpandedJSONSchema()]) {
		// Sampled values in the expanded form are still BSON objects; the trip through JSON leaves
		// plain data.
		const validator = z.fromJSONSchema(JSON.parse(JSON.stringify(schema)));
		// `parse` throws when a document doesn't fit, which fails the test without an `expect`.
		for (const document of documents) validator.parse(JSON.parse(EJSON.stringify(document, { relaxed: true })));
	}
});

test('names a type once that has two names elsewhere', async () => {
	const expressions = await analyzeDocuments([{ a: [/a/, new BSONRegExp('a')] }]);
	const { properties } = await expressions.getVeltoDBJsonSchema();
	// Both elements come out as the same schema, and equal ones are merged, so there is a single
	// name and not a list with `regex` twice.
	expect(properties).toEqual({ a: { bsonType: 'array', items: { bsonType: 'regex' } } });
});

test('describes nothing', async () => {
	const none = await analyzeDocuments([]);
	const server = await none.getVeltoDBJsonSchema();
	// Without required fields the server's form drops `required`, while the expanded form keeps an
	// empty list.
	expect(server).toEqual({ bsonType: 'object', properties: {} });
	expect(await none.getExpandedJSONSchema()).toEqual({
		type: 'object',
		'x-bsonType': 'object',
		required: [],
		properties: {},
		$defs: {},
	});
	expect(toTypescriptTypeDefinition(server)).toBe('{\n;\n}');
});

test('converts once, and again after an abort', async () => {
	const fresh = await analyzeDocuments([{ a: 1 }]);
	const reason = new Error('Enough');
	// The promise fails with the signal's own reason, not with an error wrapped around it.
	await expect(fresh.getStandardJsonSchema({ signal: AbortSignal.abort(reason) })).rejects.toBe(reason);
	const schema = await fresh.getStandardJsonSchema();
	// The finished schema is kept and handed out again, the same object, even under a signal that
	// has already aborted. The failed attempt before it was not kept.
	expect(await fresh.getStandardJsonSchema({ signal: AbortSignal.abort() })).toBe(schema);
});

test('writes the fields as a type', () => {
	const properties: Record<string, JSONSchema> = {
		_id: { bsonType: 'objectId' },
		'a b.c': { bsonType: ['int', 'string'] },
		d: { bsonType: 'array', items: { bsonType: 'string' } },
		e: { bsonType: 'array', items: { bsonType: ['long', 'null'] } },
		f: { anyOf: [] },
		g: { bsonType: ['object', 'null'] },
		h: { bsonType: 'array', items: { bsonType: 'object' } },
		i: { bsonType: 'object', properties: { j: { type: 'boolean' } } },
		k: { bsonType: [] },
		l: { bsonType: 'array' },
	};
	// None of the fields is listed as required, and each has its question mark. Names that are no
	// identifiers are quoted, unions inside of lists get parentheses, and whatever has no known
	// content becomes `any`.
	expect(toTypescriptTypeDefinition({ properties })).toBe(`{
  _id?: bson.ObjectId;
  "a b.c"?: bson.Int32 | number | string;
  d?: string[];
  e?: (bson.Long | number | null)[];
  f?: any;
  g?: any | null;
  h?: any[];
  i?: {
    j?: boolean;
  };
  k?: any;
  l?: any[];
}`);
	// Missing `properties` are an error, unlike the empty ones of an analysis without documents.
	expect(() => toTypescriptTypeDefinition({})).toThrow('schema.properties must be defined');
});
