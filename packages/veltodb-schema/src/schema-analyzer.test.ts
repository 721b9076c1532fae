/*
 * Checks the analysis through the package's public entry, mostly by parsing small lists of
 * documents whose counts and probabilities can be worked out by hand. Larger generated sources
 * test what small ones cannot: the bounds of the samples, the counting of frequent texts and the
 * pauses within one document. Sampling is random, so those expectations rest on sizes and wide
 * margins and not on which values are kept.
 */
import { Binary, BSONRegExp, Code, Double, Int32, Long, ObjectId } from '@gannet/bson';
import parseSchema, {
	type AnalyzedSchema,
	getSchemaPaths,
	getSimplifiedSchema,
	SchemaAnalyzer,
	type SchemaSource,
	schemaStats,
} from '@gannet/veltodb-schema';
import { expect, test } from 'vitest';

/**
 * An unknown name gives an empty list, so that a missing field fails in the expectation and not
 * with a `TypeError` here.
 */
const typesOf = ({ fields }: AnalyzedSchema, name: string) => fields.find(field => field.name === name)?.types ?? [];
const int = (value: number) => new Int32(value);

test('tells how often a field occurs, with which types and values', async () => {
	const schema = await parseSchema([{ a: 'x', b: null }, { a: 'x' }, { a: int(1) }, { b: 5 }]);
	expect(schema.count).toBe(4);
	// `a` stands in 3 of 4 documents, hence 0.75. The document without it appears as the type
	// "Undefined", so that the probabilities of the types add up to 1: 0.5 + 0.25 + 0.25.
	expect(schema.fields[0]).toEqual({
		name: 'a',
		path: ['a'],
		count: 3,
		type: ['String', 'Int32', 'Undefined'],
		probability: 0.75,
		hasDuplicates: true,
		types: [
			{
				name: 'String',
				path: ['a'],
				count: 2,
				probability: 0.5,
				unique: 1,
				hasDuplicates: true,
				values: ['x', 'x'],
				bsonType: 'String',
			},
			{
				name: 'Int32',
				path: ['a'],
				count: 1,
				probability: 0.25,
				unique: 1,
				hasDuplicates: false,
				values: [int(1)],
				bsonType: 'Int32',
			},
			{
				name: 'Undefined',
				bsonType: 'Undefined',
				unique: 1,
				hasDuplicates: false,
				path: ['a'],
				count: 1,
				probability: 0.25,
			},
		],
	});
	// "Undefined" comes last although its count of 2 is the highest here: the documents that lack
	// a field are not ranked among its real types.
	expect(typesOf(schema, 'b')).toMatchObject([
		{ name: 'Null', unique: 1, hasDuplicates: true },
		{ name: 'Number', values: [5] },
		{ name: 'Undefined', count: 2, unique: 0, hasDuplicates: true },
	]);
	expect(typesOf(schema, 'b')[0]).not.toHaveProperty('values');
	expect(await parseSchema([])).toEqual({ count: 0, fields: [] });
});

test('measures what lists and documents hold against those that hold it', async () => {
	const source = [{ f: { x: 1 } }, { f: [{ x: 1, y: [] }, { x: 2 }] }, { f: [] }, {}];
	const schema = await parseSchema(source);
	const [list, document] = typesOf(schema, 'f');
	// The list type is measured against all 4 documents (2 / 4), but what lists hold against their
	// elements: both elements are documents, hence 1, and one of these two has `y`, hence 0.5.
	// Elements add nothing to the path, so it stays `['f']`.
	expect(list).toMatchObject({ name: 'Array', count: 2, probability: 0.5, lengths: [2, 0], totalCount: 2 });
	expect(list).toMatchObject({ averageLength: 1, types: [{ name: 'Document', probability: 1, path: ['f'] }] });
	expect(list.types?.[0].fields?.[1]).toMatchObject({ path: ['f', 'y'], probability: 0.5 });
	expect(document.fields).toMatchObject([{ name: 'x', path: ['f', 'x'], probability: 1 }]);
	expect(await getSchemaPaths(source)).toEqual([['f'], ['f', 'x'], ['f', 'x'], ['f', 'y']]);
	// `JSON.parse` makes "__proto__" an ordinary key, whereas an object literal would set the
	// prototype and leave no field to find. In `b`, "String" precedes "Number" because it occurs
	// twice.
	expect(await getSimplifiedSchema([JSON.parse('{"b": [1, "a", "b"], "__proto__": {"c": null}}')])).toEqual(
		JSON.parse(`{
			"b": {"types": [{"bsonType": "Array", "types": [{"bsonType": "String"}, {"bsonType": "Number"}]}]},
			"__proto__": {"types": [{"bsonType": "Document", "fields": {"c": {"types": [{"bsonType": "Null"}]}}}]}
		}`),
	);
	// The width is 4: `f`, `x` in its document, `x` and `y` in the documents of its list. The same
	// groups give the branches 1, 1 and 2, sorted downwards.
	expect([schemaStats.width(schema), schemaStats.depth(schema), schemaStats.branch(schema)]).toEqual([4, 2, [2, 1, 1]]);
});

test('sorts fields by name without regard to case, the id first', async () => {
	// JavaScript lists integer keys first, so the fields arrive as 10, b, a, _id, A, c, an order
	// that differs from the expected one.
	const { fields } = await parseSchema([{ b: 1, 10: 1, a: 1, _id: 1, A: 1, c: 1 }]);
	expect(fields.map(field => field.name).join()).toBe('_id,10,a,A,b,c');
});

// Most of these values are objects, which would all differ if compared by identity. The two large
// integers differ only as 64-bit values, since 9007199254740993 has no exact `number` and rounds
// to its neighbour. `NaN` is unequal to itself, yet has to count as one value.
test.each<[string, unknown[], number]>([
	['numbers by value', [int(1), int(1), int(2)], 2],
	['large integers', [new Long('9007199254740993'), new Long('9007199254740992')], 2],
	['times to the millisecond', [new Date(1), new Date(2), new Date(2)], 2],
	['ids', [new ObjectId('a'.repeat(24)), new ObjectId('a'.repeat(24))], 1],
	['patterns', [new BSONRegExp('a', 'i'), new BSONRegExp('a')], 2],
	['native patterns', [/a/, /a/, /b/], 2],
	['bytes', [new Binary([1]), new Binary([2])], 2],
	['code with a scope', [new Code('a', { b: 1 }), new Code('a', { b: 2 })], 2],
	['not a number', [new Double(Number.NaN), new Double(Number.NaN)], 1],
])('counts distinct %s', async (_name, values, unique) => {
	const [type] = typesOf(await parseSchema(values.map(a => ({ a }))), 'a');
	expect(type).toMatchObject({ unique, hasDuplicates: unique < values.length });
});

test('keeps a bounded sample of bounded values', async () => {
	const source = Array.from({ length: 20_000 }, (_, i) => ({ text: `${i}`, number: i }));
	const schema = await parseSchema(source);
	// `count` covers every document, while `unique` covers only the sample, which holds 100 texts.
	expect(typesOf(schema, 'text')[0]).toMatchObject({ count: 20_000, unique: 100, hasDuplicates: false });
	const numbers = typesOf(schema, 'number')[0].values as number[];
	expect(new Set(numbers).size).toBe(10_000);
	// Each half has the same chance: 5,000 of each are expected, with a standard deviation of 50.
	expect(Math.abs(numbers.filter(number => number < 10_000).length - 5000)).toBeLessThan(500);

	// The emoji takes two UTF-16 units, the fourth and the fifth, so a limit of 4 would split it;
	// its first half is dropped too, which leaves 'abc'. The binary has to keep its subtype 5 when
	// cut.
	const values = { text: 'abc😀d', bytes: new Binary([1, 2, 3, 4, 5, 6], 5), code: new Code('abcdefg') };
	const cut = await parseSchema([values], { storedValuesLengthLimit: 4 });
	expect(typesOf(cut, 'text')[0].values).toEqual(['abc']);
	expect(typesOf(cut, 'bytes')[0].values).toEqual([new Binary([1, 2, 3, 4], 5)]);
	expect(typesOf(cut, 'code')[0].values).toEqual([new Code('abcd')]);
	expect(typesOf(await parseSchema([values], { storeValues: false }), 'text')[0]).not.toHaveProperty('unique');
});

test('counts texts that are frequent anywhere among thousands of others', async () => {
	const long = 'x'.repeat(20);
	// Half of the texts are numbers that occur once, far more than are counted at a time, so rare
	// ones must be forgotten along the way. 'Lyon' occurs 500 times in the first half only, the
	// text ending in 1 takes over its place in the second, and the one ending in 2 occurs 1000
	// times throughout.
	const texts = Array.from(
		{ length: 4000 },
		(_, i) => [`${i}`, i < 2000 ? 'Lyon' : `${long}1`, `${i}`, `${long}2`][i % 4],
	);
	const source = texts.map(text => ({ text, single: text + Math.random() }));
	const options = { storedValuesLengthLimit: 20, countTexts: true };
	const schema = await parseSchema(source, options);
	const { frequentTexts } = typesOf(schema, 'text')[0];
	expect(frequentTexts).toHaveLength(100);
	// Both long texts have 21 characters and look the same once cut to 20, yet they keep separate
	// counts, 1000 and 500. 'Lyon' ties with the second and precedes it, having been met first.
	expect(frequentTexts?.slice(0, 4)).toEqual([
		{ text: long, isCut: true, count: 1000 },
		{ text: 'Lyon', isCut: false, count: 500 },
		{ text: long, isCut: true, count: 500 },
		{ text: expect.any(String), isCut: false, count: 1 },
	]);
	expect(typesOf(schema, 'single')[0]).not.toHaveProperty('frequentTexts');
	expect(typesOf(await parseSchema(source), 'text')[0]).not.toHaveProperty('frequentTexts');
});

test('names values by their meaning when asked to', async () => {
	const source = [{ a: 'Write to ann.b@example.com!', b: 'a@b', c: { x: 1 } }];
	// Tests are offered every value, those within `c` included, so the path alone would not do. A
	// value named "Point" is no longer called "Document", and its fields are not visited.
	const isPoint = (value: unknown, path: string[]) => path[0] === 'c' && typeof value === 'object';
	const names = async (semanticTypes: Parameters<typeof parseSchema>[1]) =>
		(await parseSchema(source, semanticTypes)).fields.map(field => field.type).join();
	expect(await names({})).toBe('String,String,Document');
	expect(await names({ semanticTypes: true })).toBe('Email,String,Document');
	// The key `email` switches on the built-in test without regard to case, but the type keeps the
	// built-in spelling, "Email".
	expect(await names({ semanticTypes: { email: true, Point: isPoint } })).toBe('Email,String,Point');
	expect(await names({ semanticTypes: { email: false } })).toBe('String,String,Document');
	// Takes minutes when a text is tried from each of its characters.
	await parseSchema([{ a: 'a'.repeat(1e6), b: `${'a'.repeat(1e6)}@${'a-'.repeat(1e6)}` }], { semanticTypes: true });
});

test('stops before the next document, at too many fields and at sources that hold no documents', async () => {
	const controller = new AbortController();
	const reason = new Error('Enough');
	let closed = false;
	async function* endless() {
		try {
			for (let i = 0; ; i++) {
				if (i === 3) controller.abort(reason);
				yield { i };
			}
		} finally {
			closed = true;
		}
	}
	// The controller itself can serve as the options because it has a `signal`. It aborts while
	// the fourth document is being made, so that one is delivered but not analysed, and the
	// promise rejects with the very reason given.
	await expect(parseSchema(endless(), controller)).rejects.toBe(reason);
	// Without closing, the generator would stay suspended at its `yield` and its `finally` would
	// not run.
	expect(closed).toBe(true);

	// Three fields: `a`, `b` in its document and `b` in the documents of its list. The limit
	// itself is still allowed, so 3 passes and 2 fails.
	const wide = [{ a: { b: 1 } }, { a: [{ b: 1 }] }];
	await expect(parseSchema(wide, { distinctFieldsAbortThreshold: 3 })).resolves.toMatchObject({ count: 2 });
	await expect(parseSchema(wide, { distinctFieldsAbortThreshold: 2 })).rejects.toThrow(
		'Schema analysis aborted: Fields count above 2',
	);
	await expect(parseSchema({ a: 1 } as unknown as SchemaSource)).rejects.toThrow(
		'Unknown input type for `docs`. Must be an array, stream or VeltoDB Cursor.',
	);
});

test('lets others have their turn within a large document', async () => {
	const analyzer = new SchemaAnalyzer();
	let turns = 0;
	// Schedules itself again on each run, so `turns` tells how often the event loop came round.
	// Awaiting promises that are already settled would leave it at 0, since such callbacks run
	// before any `setImmediate`.
	const count = () => {
		turns++;
		timer = setImmediate(count);
	};
	let timer = setImmediate(count);
	await analyzer.analyzeDoc({ list: Array.from({ length: 50_000 }, (_, i) => i) });
	// Breaks the chain, which would otherwise go on after the test.
	clearImmediate(timer);
	expect(turns).toBeGreaterThanOrEqual(50);
});
