import { expect, test } from 'vitest';
import { analyzeNamespace, parseQuery, suggestIndex } from '.';
import { typeAt } from './bson-type';

const namespace = { database: 'shop', collection: 'orders' };

async function suggest(filters: unknown[], samples: Record<string, unknown>[] = []) {
	const schema = analyzeNamespace(namespace, samples);
	const { index } = await suggestIndex(filters.map(filter => parseQuery(filter, schema)));
	return index.map(([field]) => field).join();
}

const nulls = (count: number, field: string) => Array.from({ length: count }, () => ({ [field]: null }));

test.each<[filter: unknown, fields: string]>([
	[{}, ''],
	[{ $expr: { $gt: ['$a', 1] } }, ''],
	[{ a: { $gt: 5 }, b: 1 }, 'b,a'],
	[{ a: 1, b: { $exists: true }, c: { $gt: 2 } }, 'a,c,b'],
	[{ x: { $in: [1, 2] }, y: 1 }, 'y,x'],
	[{ x: { $lt: 1 }, a: { $gt: 1, $eq: 2 } }, 'a,x'],
	[{ b: { $lt: 4 }, a: { $max: 3 } }, 'a,b'],
	[{ a: 5, b: true }, 'b,a'],
	[{ b: { $elemMatch: { c: 1 } }, a: { $oid: '0' } }, 'a,b'],
	[{ a: { $not: { $gt: 1 } }, 'b.c': null }, 'b.c,a'],
	[{ $and: [{ a: 1 }, { $or: [{ b: 1 }, { c: 1 }] }] }, 'a,b,c'],
	[{ a: 1, $or: [{ b: 1 }] }, 'a,b'],
	[{ b: 1, 2: { $gt: 1 } }, 'b,2'],
])('the index for %j has the fields %s', async (filter, fields) => {
	expect(await suggest([filter])).toBe(fields);
});

test('a field that is null in more documents comes first, when that is known of both', async () => {
	const samples = [...nulls(30, 'a'), ...nulls(10, 'b'), ...nulls(60, 'c')];
	expect(await suggest([{ b: 1, a: 1 }], samples)).toBe('a,b');
	expect(await suggest([{ b: 1, d: 1 }], samples)).toBe('b,d');
});

test.each<[filters: unknown[], fields: string]>([
	[[{ a: 1 }, { b: 1 }], 'a'],
	[[{ a: 1 }, { a: 1, b: 1 }], 'a,b'],
	[[{ a: 1, b: 1 }, { a: 1, c: 1 }, { a: 1 }], 'a,b'],
])('one index serves those of %j of which one begins with the other', async (filters, fields) => {
	expect(await suggest(filters)).toBe(fields);
});

test('samples tell the types of fields', () => {
	const { type, nullShares } = analyzeNamespace(namespace, [
		{ x: 'text', list: [{ u: null }, 3] },
		{ x: { y: 1 }, list: [] },
	]);
	const kindAt = (path: string) => typeAt(type, path.split('.'));
	expect(kindAt('x.y')).toEqual({ kind: 'anyOf', types: [{ kind: 'null' }, { kind: 'double' }] });
	expect(kindAt('list.0')).toEqual({ kind: 'any' });
	expect(kindAt('list.u')).toEqual({ kind: 'null' });
	expect([...nullShares]).toEqual([['list.u', 50]]);
});

test('what is no query is refused', async () => {
	const schema = analyzeNamespace(namespace);
	expect(() => parseQuery({ $or: { a: 1 } }, schema)).toThrow(TypeError);
	expect(() => analyzeNamespace(namespace, [{ $oid: '0' }])).toThrow(TypeError);
	await expect(suggestIndex([])).rejects.toThrow(TypeError);
});
