import { DBRef, Int32, Long, ObjectId } from '@gannet/bson';
import { analyzeDocuments, type JSONSchema, toTypescriptTypeDefinition } from '@gannet/veltodb-schema';
import { expect, test } from 'vitest';

const int = (value: number) => new Int32(value);
const id = new ObjectId();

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
	expect(Object.keys(schema)).toEqual(['$schema', 'type', 'required', 'properties', '$defs']);
	expect(schema.required).toEqual(['_id', 'either', 'empty', 'list', 'mixed', 'part', 'parts', 'ref', 'size']);
	expect(Object.keys(schema.$defs ?? {})).toEqual(['ObjectId', 'Double', 'DBRef']);
	expect(schema.properties).toEqual({
		_id: { $ref: '#/$defs/ObjectId' },
		text: { type: 'string' },
		either: { type: ['string', 'null'] },
		mixed: { anyOf: [{ type: 'string' }, { $ref: '#/$defs/ObjectId' }] },
		size: { type: ['integer', 'integer'] },
		list: { type: 'array', items: { type: ['string', 'null'] } },
		empty: { type: 'array', items: { type: [] } },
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
	expect(JSON.stringify(schema.properties?.text)).toBe(
		'{"type":"string","x-bsonType":"string","x-metadata":{"hasDuplicates":false,"probability":0.5,"count":1},"x-sampleValues":["a"]}',
	);
	expect(schema.properties?.either).toMatchObject({
		anyOf: [{ 'x-sampleValues': ['a'] }, { type: 'null', 'x-metadata': { probability: 0.5 } }],
		'x-metadata': { hasDuplicates: true, probability: 1, count: 2 },
	});
	expect(schema.properties?.empty.items).toEqual({ anyOf: [] });
});

test('describes nothing', async () => {
	const none = await analyzeDocuments([]);
	const server = await none.getVeltoDBJsonSchema();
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
	await expect(fresh.getStandardJsonSchema({ signal: AbortSignal.abort(reason) })).rejects.toBe(reason);
	const schema = await fresh.getStandardJsonSchema();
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
	expect(() => toTypescriptTypeDefinition({})).toThrow('schema.properties must be defined');
});
