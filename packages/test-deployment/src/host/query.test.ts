/*
 * Checks the query language of a deployment by running commands against it: sorting, filters,
 * projections, updates, expressions and pipelines. One deployment serves the whole file, and its
 * test database is dropped before each test, so tests insert what they need and can use the same
 * ids again. The helpers insert, find and aggregate all work on the collection 'c', and evaluate
 * sends a single expression through aggregate. Most tests are tables in which a row pairs an input
 * with its exact result or its error.
 */
import {
	Binary,
	BSONRegExp,
	DBRef,
	Decimal128,
	type Document,
	Double,
	Int32,
	Long,
	MaxKey,
	MinKey,
	ObjectId,
	Timestamp,
} from '@gannet/bson';
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { type Deployment, startDeployment } from './index';

let deployment: Deployment;
// Started once because the tests need only a fresh database, not a fresh deployment; they share it
// and so must not run concurrently.
beforeAll(async () => {
	deployment = await startDeployment();
});
afterAll(() => deployment.close());
beforeEach(() => deployment.run('test', { dropDatabase: 1 }));

const insert = (...documents: Document[]) => deployment.run('test', { insert: 'c', documents });
/**
 * Reads the first batch alone and never asks for more, so a result must fit into it. The largest
 * collection here has twenty documents.
 */
const find = async (filter: Document, options: Document = {}) =>
	(await deployment.run('test', { find: 'c', filter, ...options })).cursor.firstBatch;
const aggregate = async (...pipeline: Document[]) =>
	(await deployment.run('test', { aggregate: 'c', pipeline, cursor: {} })).cursor.firstBatch;
/** The value of an expression, without any document. */
const evaluate = async (expression: unknown) => (await aggregate({ $documents: [{ v: expression }] }))[0].v;

test('sorts values of all types in the order of the types', async () => {
	// The position in this list becomes the _id, so the expected order is simply 0, 1, 2 and so
	// on. The long 9007199254740993 is 2 ** 53 + 1, which a double cannot hold: it would be
	// rounded to ...992. Together with the decimal that is greater by a half, it shows whether
	// numbers of different types are compared without loss.
	const ordered = [
		new MinKey(),
		null,
		new Double(Number.NaN),
		new Decimal128('-1.5'),
		0,
		new Long(9007199254740993n),
		new Decimal128('9007199254740993.5'),
		'Z',
		'a',
		{ a: 1 },
		{ a: 2 },
		new Binary([1]),
		new ObjectId('000000000000000000000000'),
		false,
		true,
		new Date(0),
		new Timestamp({ t: 1, i: 1 }),
		new BSONRegExp('a'),
		new MaxKey(),
	];
	// Inserted backwards, so that the order of insertion cannot pass for a sorted one.
	await insert(...ordered.map((v, _id) => ({ _id, v })).reverse());
	expect((await find({}, { sort: { v: 1 } })).map(({ _id }: Document) => _id)).toEqual([...ordered.keys()]);
	// An array sorts by its smallest element upwards and by its greatest one downwards.
	await insert({ _id: 'array', v: [new MinKey(), new MaxKey()] });
	// Upwards the array ties with the document of MinKey, downwards with that of MaxKey. The limit
	// of 2 has room for both partners of a tie, so the array has to be among the two found in
	// either direction.
	const ends = await Promise.all([1, -1].map(v => find({}, { sort: { v, _id: 1 }, limit: 2 })));
	expect(ends.map(found => found.some(({ _id }: Document) => _id === 'array'))).toEqual([true, true]);
});

test('the first field of a sort order counts most, also before one whose name is a number', async () => {
	const places = [
		{ country: 'a', 2021: 1 },
		{ country: 'a', 2021: 2 },
		{ country: 'b', 2021: 3 },
	];
	// A Map keeps the order in which its keys were added. A plain object would list the key 2021
	// first, because JavaScript puts integer-like keys before all others, and the sort would then
	// begin with the wrong field.
	const order = new Map([
		['country', 1],
		['2021', -1],
	]);
	// Within country 'a' the year field goes downwards, 2 before 1, and 'b' follows. If 2021
	// counted first, the place with 3 would lead.
	const sorted = [places[1], places[0], places[2]];
	await insert(...places);
	// The same order is tried in three places that read it separately: the sort of find, the $sort
	// stage and the sortBy of $topN.
	const first = { $topN: { n: 3, sortBy: order, output: { country: '$country', 2021: '$2021' } } };
	const [{ all }] = await aggregate({ $group: { _id: null, all: first } });
	// Leaves out the _id, which the expected places do not name.
	const projection = { _id: 0 };
	const stages = [{ $sort: order }, { $project: projection }];
	expect([await find({}, { sort: order, projection }), await aggregate(...stages), all]).toEqual([
		sorted,
		sorted,
		sorted,
	]);
});

describe('filters', () => {
	// The documents differ in just the points the filters ask about. 1 and 2 hold the same number
	// as different types, the same text in different case and the same sub-document with its
	// fields in another order. 3 has a null and an empty list, 4 has a number as text and arrays
	// within arrays, and 5 lacks most fields but has names with a dot and a dollar sign.
	const documents = [
		{ _id: 1, n: 5, s: 'Apple', list: [1, 2, 3], sub: { a: 1, b: 2 } },
		{
			_id: 2,
			n: new Long(5n),
			s: 'apple',
			list: [
				{ a: 1, b: 2 },
				{ a: 3, b: 1 },
			],
			sub: { b: 2, a: 1 },
		},
		{ _id: 3, n: 5.5, s: null, list: [] },
		{ _id: 4, n: '5', list: [[1, 2]], sub: [{ a: 1 }, { c: 1 }] },
		{ _id: 5, 'a.b': 1, $x: 2, ref: new DBRef('c', 7) },
	];
	// Null also matches a missing field, so { s: null } finds 3, 4 and 5. Conditions on 'list.a'
	// and 'list.b' may be met by different elements: document 2 has a: 1 in its first and b: 1 in
	// its second, but no single element for $elemMatch. [1, 2] must equal the whole list or one
	// element, hence 4. $mod cuts 5.5 down to 5, so 3 is found, while bits 0 and 2 (1 + 4 = 5) are
	// tested on whole numbers only. The schema's 'int' excludes the long of document 2.
	test.each<[filter: Document, ids: number[]]>([
		[{ n: 5 }, [1, 2]],
		[{ n: { $gt: 4 } }, [1, 2, 3]],
		[{ n: { $gt: 5, $lt: 6 } }, [3]],
		[{ n: { $ne: 5 } }, [3, 4, 5]],
		[{ n: { $in: [5, '5'] } }, [1, 2, 4]],
		[{ n: { $type: 'long' } }, [2]],
		[{ n: { $type: 'number' } }, [1, 2, 3]],
		[{ n: { $mod: [5, 0] } }, [1, 2, 3]],
		[{ n: { $not: { $gte: 5 } } }, [4, 5]],
		[{ s: null }, [3, 4, 5]],
		[{ s: { $exists: false } }, [4, 5]],
		[{ s: /^app/i }, [1, 2]],
		[{ s: { $regex: '^app', $options: '' } }, [2]],
		[{ s: { $in: [/le$/, null] } }, [1, 2, 3, 4, 5]],
		[{ sub: { a: 1, b: 2 } }, [1]],
		[{ 'sub.a': 1 }, [1, 2, 4]],
		[{ 'sub.a': null }, [3, 4, 5]],
		[{ list: 2 }, [1]],
		[{ list: [1, 2, 3] }, [1]],
		[{ list: [1, 2] }, [4]],
		[{ list: { $size: 2 } }, [2]],
		[{ list: { $all: [1, 3] } }, [1]],
		[{ 'list.1': 2 }, [1]],
		[{ 'list.0.a': 1 }, [2]],
		[{ 'list.a': 1, 'list.b': 1 }, [2]],
		[{ list: { $elemMatch: { a: 1, b: 1 } } }, []],
		[{ list: { $elemMatch: { $gt: 2, $lt: 4 } } }, [1]],
		[{ 'ref.$id': 7 }, [5]],
		[{ ref: new DBRef('c', 7) }, [5]],
		[{ $or: [{ _id: 1 }, { n: '5' }] }, [1, 4]],
		[{ $nor: [{ n: 5 }, { n: '5' }] }, [3, 5]],
		[{ _id: { $in: [3, 1, 1, 9] }, n: { $exists: true } }, [1, 3]],
		[{ n: { $bitsAllSet: [0, 2] } }, [1, 2]],
		[{ $expr: { $eq: ['$sub.a', '$sub.b'] } }, [3, 5]],
		[{ $expr: { $eq: [{ $getField: { field: { $literal: 'a.b' }, input: '$$ROOT' } }, 1] } }, [5]],
		[{ $expr: { $eq: [{ $type: { $getField: { $literal: '$x' } } }, 'missing'] } }, [1, 2, 3, 4]],
		[
			{ $jsonSchema: { required: ['s'], properties: { n: { bsonType: 'int' }, s: { type: 'string', minLength: 2 } } } },
			[1],
		],
	])('%j', async (filter, ids) => {
		await insert(...documents);
		// Sorted because the filters promise no order. This sort compares as text, which suits ids
		// of one digit.
		expect((await find(filter)).map(({ _id }: Document) => _id).sort()).toEqual(ids);
	});

	// The first polygon has a hole from 1 to 3: [0.5, 0.5] lies outside the hole, [1.6, 1.6] in
	// it. The second spans the 180th meridian and is 4 degrees wide, not 356, so it holds only
	// -179. The radius of $centerSphere is in radians: 300 km / 6378.1 km is about 0.047, or 2.7
	// degrees, which reaches [1.6, 1.6] at some 2.3 degrees but not the line from [5, 5]. The box
	// holds that line because both its ends are inside.
	test.each([
		[
			{
				$geometry: {
					type: 'Polygon',
					coordinates: [
						[
							[0, 0],
							[4, 0],
							[4, 4],
							[0, 4],
							[0, 0],
						],
						[
							[1, 1],
							[3, 1],
							[3, 3],
							[1, 3],
							[1, 1],
						],
					],
				},
			},
			[1],
		],
		[
			{
				$geometry: {
					type: 'Polygon',
					coordinates: [
						[
							[178, 0],
							[-178, 0],
							[-178, 9],
							[178, 9],
							[178, 0],
						],
					],
				},
			},
			[5],
		],
		[{ $centerSphere: [[0, 0], 300 / 6378.1] }, [1, 2]],
		[
			{
				$box: [
					[1.5, 1.5],
					[9, 9],
				],
			},
			[2, 3],
		],
	])('find places within %j', async (area, ids) => {
		// Places come as GeoJSON and as plain pairs of longitude and latitude. Document 4 has no
		// place and must not be found by any area.
		await insert(
			{ _id: 1, at: { type: 'Point', coordinates: [0.5, 0.5] } },
			{ _id: 2, at: [1.6, 1.6] },
			{
				_id: 3,
				at: {
					type: 'LineString',
					coordinates: [
						[5, 5],
						[6, 6],
					],
				},
			},
			{ _id: 4 },
			{ _id: 5, at: [-179, 5] },
		);
		expect((await find({ at: { $geoWithin: area } })).map(({ _id }: Document) => _id)).toEqual(ids);
	});

	test('compare texts by the collation', async () => {
		// Three texts that differ in case or accent only, and two whose order depends on how
		// digits are read.
		await insert({ _id: 'é' }, { _id: 'E' }, { _id: 'e' }, { _id: 'e10' }, { _id: 'e9' });
		const ids = async (filter: Document, collation: Document) =>
			(await find(filter, { collation: { locale: 'en', ...collation }, sort: { _id: 1 } })).map(
				({ _id }: Document) => _id,
			);
		// Strength 1 ignores case and accents, so all three are equal and may come in any order;
		// the second sort, by code units, makes it definite. Strength 2 still tells accents apart,
		// which leaves out 'é' below.
		expect((await ids({ _id: 'e' }, { strength: 1 })).sort()).toEqual(['E', 'e', 'é']);
		expect((await ids({ _id: { $in: ['E'] } }, { strength: 2 })).sort()).toEqual(['E', 'e']);
		// Read as numbers, 9 comes before 10. Compared digit by digit, 'e10' would come first, as
		// '1' is less than '9'.
		expect(await ids({ _id: /\d/ }, { numericOrdering: true })).toEqual(['e9', 'e10']);
	});

	test.each([
		[{ $foo: 1 }, 'unknown top level operator: $foo'],
		[{ a: { $foo: 1 } }, 'unknown operator: $foo'],
		[{ $expr: { $foo: 1 } }, "Unrecognized expression '$foo'"],
		[{ at: { $geoWithin: { $centerSphere: [[200, 0], 1] } } }, 'Longitude/latitude is out of bounds'],
	])('refuse %j', async (filter, message) => {
		// Nothing has been inserted, so the filter must be refused for its form, before any
		// document is tested against it.
		await expect(find(filter)).rejects.toThrow(message);
	});
});

// The positional 'list.$' shows the element that the filter matched, here the one with k: 1, while
// $elemMatch picks by its own condition. The size of 19 is that of { x: 1, y: 2 } in BSON: 4 bytes
// of length, two fields of 7 bytes (type, name with its end, 32-bit number) and a closing byte.
test.each<[projection: Document, result: Document]>([
	[{ a: 1 }, { _id: 1, a: 1 }],
	[{ _id: 0, 'sub.x': 1 }, { sub: { x: 1 } }],
	[{ _id: 0, sub: 0, list: 0 }, { a: 1 }],
	[{ _id: 0, 'list.k': 1 }, { list: [{ k: 1 }, { k: 2 }] }],
	[
		{ list: { $slice: -1 }, sub: 0 },
		{ _id: 1, a: 1, list: [{ k: 2, v: 2 }] },
	],
	[{ list: { $elemMatch: { k: 2 } } }, { _id: 1, list: [{ k: 2, v: 2 }] }],
	[{ 'list.$': 1 }, { _id: 1, list: [{ k: 1, v: 1 }] }],
	[
		{ _id: 0, __doc: '$$ROOT.a', __size: { $bsonSize: '$sub' } },
		{ __doc: 1, __size: 19 },
	],
])('projects %j', async (projection, result) => {
	await insert({
		_id: 1,
		a: 1,
		sub: { x: 1, y: 2 },
		list: [
			{ k: 1, v: 1 },
			{ k: 2, v: 2 },
		],
	});
	// The filter on 'list.k' is what gives 'list.$' its position; the other projections would do
	// without it.
	const [found] = await find({ 'list.k': 1 }, { projection });
	expect(found).toEqual(result);
	// toEqual ignores the order of fields, so the names are compared once more as a list.
	expect(Object.keys(found)).toEqual(Object.keys(result));
});

describe('updates', () => {
	const start = { _id: 1, n: 1, list: [1, 2, 3], subs: [{ k: 1 }, { k: 2 }], sub: { a: 1 } };
	// A row gives the update, the fields that then differ from start, with undefined for a removed
	// one, and other parts of the update statement. Setting 'list.4' on three elements fills index
	// 3 with null, and unsetting 'list.0' leaves null instead of moving the rest up. The first
	// $push makes [9, 0, 1, 2, 3], sorts it to [9, 3, 2, 1, 0] and only then cuts it to four. $mul
	// takes a missing field as 0, and $bit makes 1 | 6 = 7.
	test.each<[update: unknown, change: Document, options?: Document]>([
		[{ $set: { 'sub.b.c': 2, 'list.4': 5 } }, { sub: { a: 1, b: { c: 2 } }, list: [1, 2, 3, null, 5] }],
		[{ $unset: { n: '', 'list.0': 1, 'no.where': 1 } }, { n: undefined, list: [null, 2, 3] }],
		[{ $inc: { n: 1.5, m: 2 } }, { n: 2.5, m: 2 }],
		[{ $mul: { n: 3, m: 2 } }, { n: 3, m: 0 }],
		[
			{ $min: { n: 0 }, $max: { 'sub.a': 9 } },
			{ n: 0, sub: { a: 9 } },
		],
		[{ $rename: { n: 'sub.n', nothing: 'new.name' } }, { n: undefined, sub: { a: 1, n: 1 } }],
		[{ $push: { list: { $each: [9, 0], $position: 0, $slice: 4, $sort: -1 } } }, { list: [9, 3, 2, 1] }],
		[{ $push: { subs: { $each: [{ k: 0 }], $sort: { k: 1 } } } }, { subs: [{ k: 0 }, { k: 1 }, { k: 2 }] }],
		[{ $addToSet: { list: { $each: [3, 4, 4] } } }, { list: [1, 2, 3, 4] }],
		[{ $pull: { list: { $gte: 2 }, subs: { k: 1 } } }, { list: [1], subs: [{ k: 2 }] }],
		[
			{ $pullAll: { list: [1, 3] }, $pop: { subs: -1 } },
			{ list: [2], subs: [{ k: 2 }] },
		],
		[{ $set: { 'subs.$.k': 7 } }, { subs: [{ k: 1 }, { k: 7 }] }, { q: { 'subs.k': 2 } }],
		[{ $inc: { 'list.$[]': 1 } }, { list: [2, 3, 4] }],
		[{ $set: { 'subs.$[x].k': 0 } }, { subs: [{ k: 1 }, { k: 0 }] }, { arrayFilters: [{ 'x.k': { $gt: 1 } }] }],
		[{ $bit: { n: { or: 6 } } }, { n: 7 }],
		[{ $setOnInsert: { n: 9 } }, {}],
		[{ x: 1 }, { n: undefined, list: undefined, subs: undefined, sub: undefined, x: 1 }],
		[
			[
				{ $set: { total: { $sum: '$list' } } },
				{ $replaceWith: { $setField: { field: { $literal: 'a.b' }, input: '$$ROOT', value: '$total' } } },
				{ $unset: 'total' },
			],
			{ 'a.b': 6 },
		],
	])('%j', async (u, change, options) => {
		await insert(start);
		// The options come last so that a row can replace q, as 'subs.$.k' does: it needs a filter
		// on the array to know the position. n counts matches, so it is 1 even where $setOnInsert
		// changes nothing.
		expect(await deployment.run('test', { update: 'c', updates: [{ q: { _id: 1 }, u, ...options }] })).toMatchObject({
			n: 1,
		});
		const expected = Object.fromEntries(
			Object.entries({ ...start, ...change }).filter(([, value]) => value !== undefined),
		);
		// Compares the whole collection, so a field changed by mistake or a second document fails
		// too.
		expect(await find({})).toEqual([expected]);
	});

	test.each([
		[{ $set: { a: 1, 'a.b': 2 } }, 40],
		[{ $set: { _id: 2 } }, 66],
		[{ $set: { 'n.x': 2 } }, 28],
		[{ $inc: { list: 2 } }, 14],
		[{ $foo: { a: 2 } }, 9],
	])('refuse %j', async (u, code) => {
		await insert(start);
		// A refusal can arrive as writeErrors within a reply or as a rejected command. The catch
		// gives the second the shape of the first, so one check serves both.
		const { writeErrors, n } = await deployment
			.run('test', { update: 'c', updates: [{ q: {}, u }] })
			.catch(({ code }) => ({ writeErrors: [{ code }], n: 0 }));
		expect(writeErrors).toMatchObject([{ code }]);
		expect(n).toBe(0);
		// A refused update must leave no trace, not even the part that was valid, such as a: 1 in
		// the first row.
		expect(await find({})).toEqual([start]);
	});

	test('count what they match and change, and insert what is missing when asked', async () => {
		await insert({ _id: 1, a: 1 }, { _id: 2, a: 1 }, { _id: 3, a: 2 });
		// The first update matches three documents but changes two, as the third already has a: 2.
		// The second matches none and inserts one. That makes n = 3 + 1 and nModified = 2.
		const updates = [
			{ q: { a: { $gte: 1 } }, u: { $set: { a: 2 } }, multi: true },
			{ q: { 'k.x': 7, y: { $gt: 1 } }, u: { $set: { a: 4 }, $setOnInsert: { b: 5 } }, upsert: true },
		];
		const { n, nModified, upserted } = await deployment.run('test', { update: 'c', updates });
		expect({ n, nModified }).toEqual({ n: 4, nModified: 2 });
		// The inserted document takes k.x from the filter because it is an equality, as a nested
		// field. The condition y > 1 names no value, so there is no y.
		expect(await find({ a: 4 })).toEqual([{ _id: upserted[0]._id, k: { x: 7 }, a: 4, b: 5 }]);
	});
});

// $mod keeps the sign of the dividend, and $round takes 2.5 to the even 2. 2 ** 30 times 4
// outgrows 32 bits and is widened, not wrapped. A month after 31 January is the last day of
// February. $dateDiff counts the month boundaries passed, one within 40 days from 1 January. 3
// January 2021 still belongs to week 53 of the year before. '$&' in a replacement is plain text,
// unlike in JavaScript. A missing value drops a field but becomes null within an array.
test.each<[expression: unknown, value: unknown]>([
	[{ $add: [1, 2.5] }, 3.5],
	[{ $add: [new Decimal128('0.1'), new Decimal128('0.2')] }, new Decimal128('0.3')],
	[{ $add: [new Date(5), 10] }, new Date(15)],
	[{ $multiply: [new Int32(2 ** 30), 4] }, 2 ** 32],
	[{ $divide: [new Decimal128('1'), 3] }, new Decimal128('0.3333333333333333333333333333333333')],
	[{ $divide: [7, 2] }, 3.5],
	[{ $mod: [-7, 3] }, -1],
	[{ $round: [2.675, 2] }, 2.68],
	[{ $round: [2.5] }, 2],
	[{ $trunc: [-12.39, 1] }, -12.3],
	[{ $pow: [2, 10] }, 1024],
	[{ $concat: ['a', null] }, null],
	[{ $toUpper: 'é' }, 'É'],
	[{ $substrCP: ['añb', 1, 2] }, 'ñb'],
	[{ $indexOfCP: ['añb', 'b'] }, 2],
	[{ $split: ['a-b-c', '-'] }, ['a', 'b', 'c']],
	[{ $trim: { input: ' a ' } }, 'a'],
	[{ $regexFind: { input: 'ab12', regex: '(\\d)(\\d)' } }, { match: '12', idx: 2, captures: ['1', '2'] }],
	[{ $replaceAll: { input: 'aba', find: 'a', replacement: '-$&' } }, '-$&b-$&'],
	[{ $toInt: '12' }, 12],
	[{ $convert: { input: 'x', to: 'int', onError: 'no' } }, 'no'],
	[{ $toString: new ObjectId('0123456789abcdef01234567') }, '0123456789abcdef01234567'],
	[{ $dateToString: { date: new Date(0), format: '%Y-%m-%d %H:%M', timezone: 'Europe/Berlin' } }, '1970-01-01 01:00'],
	[{ $dateTrunc: { date: new Date('2024-02-29T12:00:00Z'), unit: 'month' } }, new Date('2024-02-01T00:00:00Z')],
	[
		{ $dateTrunc: { date: new Date('2024-02-29T12:00:00Z'), unit: 'week', startOfWeek: 'monday' } },
		new Date('2024-02-26T00:00:00Z'),
	],
	[
		{ $dateAdd: { startDate: new Date('2024-01-31T00:00:00Z'), unit: 'month', amount: 1 } },
		new Date('2024-02-29T00:00:00Z'),
	],
	[{ $dateDiff: { startDate: new Date(0), endDate: new Date(86_400_000 * 40), unit: 'month' } }, 1],
	[{ $isoWeek: new Date('2021-01-03T00:00:00Z') }, 53],
	[{ $dateFromString: { dateString: '2020-06-01', timezone: '+02:00' } }, new Date('2020-05-31T22:00:00Z')],
	[{ $slice: [[1, 2, 3, 4], 1, 2] }, [2, 3]],
	[{ $arrayElemAt: [[1, 2], -1] }, 2],
	[{ $map: { input: [1, 2], as: 'x', in: { $add: ['$$x', 1] } } }, [2, 3]],
	[{ $filter: { input: [1, 2, 3], cond: { $gt: ['$$this', 1] } } }, [2, 3]],
	[{ $reduce: { input: [1, 2, 3], initialValue: 0, in: { $add: ['$$value', '$$this'] } } }, 6],
	[{ $let: { vars: { a: { b: 1 } }, in: '$$a.b' } }, 1],
	[{ $objectToArray: { a: 1 } }, [{ k: 'a', v: 1 }]],
	[{ $arrayToObject: [[['a', 1]]] }, { a: 1 }],
	[{ $mergeObjects: [{ a: 1 }, null, { b: 2 }] }, { a: 1, b: 2 }],
	[{ $setDifference: [[1, 2, 2, 3], [3]] }, [1, 2]],
	[{ $sortArray: { input: [{ a: 2 }, { a: 1 }], sortBy: { a: 1 } } }, [{ a: 1 }, { a: 2 }]],
	[{ $cond: [{ $gt: ['a', 5] }, 'text after numbers', ''] }, 'text after numbers'],
	[{ $ifNull: [null, '$missing', 3] }, 3],
	[{ a: '$$REMOVE', b: [1, '$missing'] }, { b: [1, null] }],
	[{ $max: [1, 5, 3] }, 5],
	[{ $avg: [1, 2] }, 1.5],
])('evaluates %j', async (expression, value) => {
	expect(await evaluate(expression)).toEqual(value);
});

describe('pipelines', () => {
	// Decimal prices give exact sums. Order 2 has no items and order 3 no place, for the stages
	// that must cope with empty and missing values.
	const orders = [
		{ _id: 1, who: 'an', price: new Decimal128('1.10'), items: ['a', 'b'], place: 1 },
		{ _id: 2, who: 'bo', price: new Decimal128('2.20'), items: [], place: 2 },
		{ _id: 3, who: 'an', price: new Decimal128('3.30'), items: ['a'] },
	];
	// $count yields no document at all, rather than 0, when nothing arrives. Unwinding gives 'a'
	// from orders 1 and 3 and 'b' from 1; order 2 survives only when empty arrays are preserved.
	// Buckets include their lower bound and exclude the upper: 1 falls into 0 to 2, 2 into 2 to 3,
	// and 3 into the default. $bucketAuto splits three orders into two and one, and the first
	// bucket's max is the second's min. A $sample larger than the collection returns all of it.
	test.each<[pipeline: Document[], result: unknown[]]>([
		[[{ $match: { who: 'an' } }, { $count: 'n' }], [{ n: 2 }]],
		[[{ $match: { who: 'no' } }, { $count: 'n' }], []],
		[
			[
				{ $group: { _id: '$who', sum: { $sum: '$price' }, ids: { $push: '$_id' }, n: { $count: {} } } },
				{ $sort: { _id: 1 } },
			],
			[
				{ _id: 'an', sum: new Decimal128('4.40'), ids: [1, 3], n: 2 },
				{ _id: 'bo', sum: new Decimal128('2.20'), ids: [2], n: 1 },
			],
		],
		[
			[
				{
					$group: {
						_id: null,
						top: { $topN: { n: 2, sortBy: { price: -1 }, output: '$_id' } },
						least: { $min: '$price' },
					},
				},
			],
			[{ _id: null, top: [3, 2], least: new Decimal128('1.10') }],
		],
		[
			[{ $unwind: '$items' }, { $sortByCount: '$items' }],
			[
				{ _id: 'a', count: 2 },
				{ _id: 'b', count: 1 },
			],
		],
		[
			[
				{ $unwind: { path: '$items', includeArrayIndex: 'i', preserveNullAndEmptyArrays: true } },
				{ $project: { i: 1 } },
			],
			[
				{ _id: 1, i: 0 },
				{ _id: 1, i: 1 },
				{ _id: 2, i: null },
				{ _id: 3, i: 0 },
			],
		],
		[[{ $skip: 1 }, { $limit: 1 }, { $replaceRoot: { newRoot: { id: '$_id' } } }], [{ id: 2 }]],
		[
			[{ $lookup: { from: 'places', localField: 'place', foreignField: '_id', as: 'at' } }, { $project: { at: 1 } }],
			[
				{ _id: 1, at: [{ _id: 1, name: 'x' }] },
				{ _id: 2, at: [] },
				{ _id: 3, at: [] },
			],
		],
		[
			[
				{ $limit: 1 },
				{
					$lookup: {
						from: 'places',
						let: { p: '$place' },
						pipeline: [{ $match: { $expr: { $eq: ['$_id', '$$p'] } } }, { $project: { _id: 0 } }],
						as: 'at',
					},
				},
				{ $project: { at: 1 } },
			],
			[{ _id: 1, at: [{ name: 'x' }] }],
		],
		[
			[{ $facet: { n: [{ $count: 'n' }], first: [{ $limit: 1 }, { $project: { who: 1 } }] } }],
			[{ n: [{ n: 3 }], first: [{ _id: 1, who: 'an' }] }],
		],
		[
			[{ $bucket: { groupBy: '$_id', boundaries: [0, 2, 3], default: 'more' } }],
			[
				{ _id: 0, count: 1 },
				{ _id: 2, count: 1 },
				{ _id: 'more', count: 1 },
			],
		],
		[
			[{ $bucketAuto: { groupBy: '$_id', buckets: 2 } }],
			[
				{ _id: { min: 1, max: 3 }, count: 2 },
				{ _id: { min: 3, max: 3 }, count: 1 },
			],
		],
		[[{ $unionWith: 'places' }, { $project: { name: 1 } }, { $match: { name: 'x' } }], [{ _id: 1, name: 'x' }]],
		[[{ $sample: { size: 9 } }, { $group: { _id: null, n: { $sum: 1 } } }], [{ _id: null, n: 3 }]],
		[
			[{ $set: { 'new.x': { $size: '$items' } } }, { $unset: ['price', 'items', 'place'] }, { $limit: 1 }],
			[{ _id: 1, who: 'an', new: { x: 2 } }],
		],
	])('%j', async (pipeline, result) => {
		await insert(...orders);
		// The second collection, for $lookup and $unionWith. It has no place 2, so the lookup for
		// order 2 comes back empty.
		await deployment.run('test', {
			insert: 'places',
			documents: [
				{ _id: 1, name: 'x' },
				{ _id: 3, name: 'y' },
			],
		});
		expect(await aggregate(...pipeline)).toEqual(result);
	});

	test('write with $out and $merge', async () => {
		await insert(...orders);
		const read = async (name: string) => (await deployment.run('test', { find: name })).cursor.firstBatch;
		// A pipeline that ends in $out returns nothing itself; its documents are found in the
		// collection written.
		expect(await aggregate({ $project: { who: 1 } }, { $out: 'copy' })).toEqual([]);
		expect(await read('copy')).toHaveLength(3);
		// Only order 1 passes the $match. $merge finds its _id in the copy and adds x to what is
		// there, so 'who' stays and the other two are untouched.
		await aggregate({ $match: { _id: { $lt: 2 } } }, { $project: { x: 'new' } }, { $merge: { into: 'copy' } });
		expect(await read('copy')).toMatchObject([{ _id: 1, who: 'an', x: 'new' }, { _id: 2, who: 'bo' }, { _id: 3 }]);
	});

	test.each([
		[{ $search: {} }, 40324],
		[{ $match: 1 }, 15959],
		[{ $project: { a: 1, b: 0 } }, 31254],
		[{ $limit: 0 }, 15957],
	])('refuse %j', async (stage, code) => {
		// As with the filters, the collection is empty: the stage itself is refused.
		await expect(aggregate(stage)).rejects.toMatchObject({ code });
	});
});
