/*
 * Tests how a collection and its cursors read, write and explain, through one shell and one
 * deployment that the tests share. Each test starts from the same 50 people, and the record of
 * commands begins after they are inserted, so it holds what the test itself sends. Some tests look
 * at results and at the stored documents, others at the commands the server receives, the events
 * the shell emits or the lines it prints. Where a command's form matters more than its effect, the
 * deployment answers it by hand.
 */
import type { Document } from '@gannet/bson';
import { type Deployment, startDeployment } from '@gannet/test-deployment/host';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest';
import { signatures } from '..';
import { startShell, type TestShell } from './test-shell';

let deployment: Deployment;
let shell: TestShell;
let crew: TestShell['context'];
let received: ReturnType<Deployment['record']>;

/**
 * Each rank from 0 to 4 has ten people: rank 1, for example, has the ids 1, 6, 11 and so on up to
 * 46. The counts in the tests rest on this.
 */
const people = Array.from({ length: 50 }, (_, _id) => ({ _id, name: `sailor ${_id}`, rank: _id % 5 }));

beforeAll(async () => {
	deployment = await startDeployment();
	shell = await startShell(deployment);
	crew = shell.context.db.crew;
});
afterAll(async () => {
	await shell.close();
	await deployment.close();
});
beforeEach(async () => {
	await crew.deleteMany({});
	await crew.insertMany(people);
	shell.events.length = 0;
	shell.printed.length = 0;
	// Comes last, so that the deletion and insertion above aren't among the commands of the test.
	// Checks that nothing was written depend on it.
	received = deployment.record();
});

const sent = (name: string) => received.filter(command => command.name === name).map(({ command }) => command);
/**
 * Keeps the second part of each event that announces a call with its arguments and drops all other
 * events.
 */
const announced = () =>
	shell.events.flatMap(([name, event]) => (name === 'veltosh:api-call-with-arguments' ? [event] : []));

test('a find is shown 20 documents at a time, and "it" goes on with it', async () => {
	const { it } = shell.context;
	// Sorted downwards, the first page has the ids 49 to 30, the second 29 to 10 and the last 9 to
	// 0, which is why the third showing has 10 documents and no more to come.
	const sorted = (await crew.find({}, { name: 1 })).sort({ _id: -1 });
	const first = {
		cursorHasMore: true,
		documents: people
			.slice(30)
			.reverse()
			.map(({ _id, name }) => ({ _id, name })),
	};
	expect(await shell.result(sorted)).toMatchObject({ type: 'Cursor', printable: first });
	expect(await shell.show(sorted)).toEqual(first); // only "it" goes on
	expect((await it()).documents).toHaveLength(20);
	expect(await shell.show(it())).toMatchObject({ cursorHasMore: false, documents: { length: 10 } });

	// A page that is exactly full must not promise another one.
	expect(await shell.show(crew.find({ _id: { $lt: 20 } }))).toMatchObject({ cursorHasMore: false });
	expect(await shell.show(crew.find({ _id: -1 }))).toEqual({ cursorHasMore: false, documents: [] });
	// A closed cursor is shown as an empty page and not as an error.
	const closed = await crew.find();
	await closed.close();
	expect(await shell.show(closed)).toEqual({ cursorHasMore: false, documents: [] });
});

test('a cursor can be changed, mapped and looped over', async () => {
	const find = async (query: Document = {}) => crew.find(query);
	// Rank 3 has the ids 3, 8, 13 and so on; skipping one and taking two leaves 8 and 13. The
	// second function gets what the first one gave.
	const names = (await find({ rank: 3 }))
		.sort({ _id: 1 })
		.skip(1)
		.limit(2)
		.map(({ name }: Document) => name)
		.map((name: string) => name.toUpperCase());
	expect(await names.toArray()).toEqual(['SAILOR 8', 'SAILOR 13']);
	const seen: number[] = [];
	// `push` gives the new length, so the third document makes this false and ends the loop. The
	// function is async, so its promise has to be awaited before the result is judged.
	const visit = async ({ _id }: Document) => (seen.push(_id) === 3 ? false : undefined);
	await (await find()).forEach(visit);
	expect(seen).toEqual([0, 1, 2]);
	const isEarly = 'Warning: forEach() has ended early, since its function gave false';
	expect(shell.printed.splice(0)).toEqual([isEarly]);
	// A new command lets the warning appear again. Within one command it is printed once, although
	// both loops below end early.
	shell.state.beginCommand();
	const isYoung = ({ _id }: Document) => _id < 5;
	await (await find()).forEach(isYoung);
	await (await find()).forEach(isYoung);
	expect(shell.printed.splice(0)).toEqual([isEarly]);
	shell.state.beginCommand();
	await (await find({ _id: { $lt: 6 } })).forEach(isYoung); // only the last one ends it
	expect(shell.printed).toEqual([]);
	expect(await (await find()).sort(null).itcount()).toBe(50);
	seen.length = 0;
	// The function gives false for each document, and all ten are still counted: only in `forEach`
	// does false end anything.
	expect(await (await find({ rank: 1 })).map(({ rank }: Document) => seen.push(rank) < 0).itcount()).toBe(10);
	expect(seen).toHaveLength(10);
	expect(await (await find({ rank: 1 })).limit(3).size()).toBe(3);
	const aggregation = await crew.aggregate([]);
	// Both ways of reading a cursor are synchronous and can't wait for the server, so they throw a
	// hint instead of giving something empty.
	for (const cursor of [names, aggregation]) {
		expect(() => JSON.stringify(cursor)).toThrow('Did you mean to call .toArray() first?');
		expect(() => Array.from(cursor)).toThrow('Did you mean to call .toArray() first?');
	}
	// The promise of the first function is awaited before `String` gets its value; otherwise the
	// texts would be those of promises. Rank 0 becomes null and then 'null'.
	const ranks = (await find())
		.sort({ _id: 1 })
		.limit(3)
		.map(async ({ rank }: Document) => rank || null)
		.map(String);
	expect(await shell.show(ranks)).toEqual({ cursorHasMore: false, documents: ['null', '1', '2'] });
	// Null is also how a cursor says that it has come to its end, so mapped nulls must not cut the
	// page short.
	const missing = (await find()).limit(3).map(() => null);
	expect(await shell.show(missing)).toMatchObject({ documents: [null, null, null] });

	// The flag 16 reaches the server as `noCursorTimeout`. A number that is no flag, such as 34,
	// and the flag 4 are refused with different codes, and at once, before anything is sent.
	const flagged = (await find()).addOption(16).readPref('primary', undefined, { enabled: true }).readConcern('local');
	await flagged.next();
	expect(sent('find').at(-1)).toMatchObject({ noCursorTimeout: true, readConcern: { level: 'local' } });
	expect(() => flagged.addOption(34)).toThrow('[COMMON-10001] Unknown option flag number: 34.');
	expect(() => flagged.addOption(4)).toThrow('[COMMON-90002]');
	expect(() => flagged.maxScan()).toThrow('[COMMON-10003]');
});

test('every change of a find reaches the server', async () => {
	const answer = { cursor: { id: 0, ns: 'test.crew', firstBatch: [] } };
	// Both finds are answered by hand, since so many changes together needn't make a query that a
	// server would run.
	deployment.disturb('find', { answer, times: 2 });
	const cursor = (await crew.find())
		.allowDiskUse(true)
		.allowPartialResults()
		.collation({ locale: 'pt' })
		.comment('why')
		.hint('_id_')
		.min({ name: 'a' })
		.max({ name: 'b' })
		.noCursorTimeout()
		.oplogReplay()
		.returnKey(true)
		.showRecordId()
		.pretty();
	// The first two values are read before `tryNext` sends the query, and an empty batch gives
	// null instead of waiting.
	expect([cursor.isClosed(), cursor.objsLeftInBatch(), await cursor.tryNext()]).toEqual([false, 0, null]);
	// The reply closes the cursor with the id 0, so even a tailable one is exhausted after it.
	const tailable = (await crew.find()).maxTimeMS(50).maxAwaitTimeMS(5).tailable({ awaitData: true });
	expect([await tailable.hasNext(), await tailable.next(), tailable.isExhausted()]).toEqual([false, null, true]);
	expect(shell.printed).toEqual([expect.stringMatching(/^Warning: If this is a tailable cursor/)]);
	const isSet = Object.fromEntries(
		['allowDiskUse', 'allowPartialResults', 'noCursorTimeout', 'oplogReplay', 'returnKey', 'showRecordId'].map(name => [
			name,
			true,
		]),
	);
	expect(sent('find')).toMatchObject([
		{ ...isSet, collation: { locale: 'pt' }, comment: 'why', hint: '_id_', min: { name: 'a' }, max: { name: 'b' } },
		{ tailable: true, awaitData: true, maxTimeMS: { value: 50 } },
	]);
});

test('an explanation has what was asked for', async () => {
	const explain = async (verbosity?: unknown) => (await crew.find({ rank: 1 })).explain(verbosity);
	expect(await explain()).not.toHaveProperty('executionStats');
	expect(await explain('executionStats')).toHaveProperty('executionStats.nReturned');
	expect(await explain('executionStats')).not.toHaveProperty('executionStats.allPlansExecution');
	await expect(explain(5)).rejects.toThrow('[COMMON-10001] verbosity must be a string');
	// For `aggregate` the option's presence is enough: `explain: false` gives an explanation too,
	// unlike the writing methods tested further down.
	const { type, source } = await shell.result(crew.aggregate([{ $match: {} }], { explain: false }));
	expect({ type, source }).toEqual({
		type: 'ExplainOutput',
		source: { namespace: { db: 'test', collection: 'crew' } },
	});
});

test('writes tell what they have done', async () => {
	const own = await startShell(deployment); // it tells of each deprecation once
	onTestFinished(() => own.close());
	const { crew } = own.context.db;
	const document = { name: 'Ann' };
	// The document gets its id in the result, while the object passed in must stay without one.
	// Otherwise inserting the same object again, as below, would meet a duplicate key.
	expect(await shell.result(crew.insertOne(document))).toMatchObject({
		type: 'InsertOneResult',
		printable: { acknowledged: true, insertedId: { _bsontype: 'ObjectId' } },
	});
	expect(document).toEqual({ name: 'Ann' });
	expect(await shell.show(crew.insert(document))).toMatchObject({ insertedIds: { 0: expect.anything() } });
	expect(document).toEqual({ name: 'Ann' });

	const upserted = await shell.show(crew.updateOne({ _id: 'x' }, { $set: { a: 1 } }, { upsert: true }));
	// Compared as entries, because the order in which the fields are printed matters too.
	expect(Object.entries(upserted as Document)).toEqual([
		['acknowledged', true],
		['insertedId', 'x'],
		['matchedCount', 0],
		['modifiedCount', 0],
		['upsertedCount', 1],
	]);
	expect(await crew.updateMany({ rank: 1 }, [{ $set: { rank: 9 } }])).toMatchObject({ modifiedCount: 10 });
	expect(await crew.replaceOne({ _id: 0 }, { b: 1 })).toMatchObject({ modifiedCount: 1 });
	// Of the ten people of rank 2 one goes here and one by the next call, which leaves 8 for the
	// third.
	expect(await crew.deleteOne({ rank: 2 })).toMatchObject({ acknowledged: true, deletedCount: 1 });
	expect(await crew.remove({ rank: 2 }, true)).toMatchObject({ deletedCount: 1 });
	expect(await crew.remove({ rank: 2 })).toMatchObject({ deletedCount: 8 });
	expect(await crew.update({ rank: 3 }, { $set: { rank: 4 } }, { multi: true })).toMatchObject({ matchedCount: 10 });
	expect(
		await crew.bulkWrite([{ insertOne: { document: { _id: 'y' } } }, { deleteOne: { filter: { _id: 'x' } } }]),
	).toMatchObject({ acknowledged: true, insertedCount: 1, insertedIds: { 0: 'y' }, deletedCount: 1 });
	// One line each for `insert`, `remove` and `update`; the second `remove` added none, and
	// neither does the `insert` that follows.
	expect(own.printed).toHaveLength(3);
	await crew.insert({});
	expect(own.printed).toHaveLength(3);
});

test('a filter never loses what it can’t say', async () => {
	deployment.disturb('delete', { answer: { n: 0, ok: 1 }, times: 2 });
	await crew.deleteMany({
		$where: function isOfficer(this: Document) {
			return this.rank > 3;
		},
	});
	// If the undefined field were dropped, the filter would be empty and match the whole
	// collection. It is sent as null instead.
	await crew.deleteMany({ rank: undefined });
	const [first, second] = sent('delete').map(({ deletes }) => deletes[0].q);
	expect(first.$where.code).toContain('this.rank > 3');
	expect(second).toEqual({ rank: null });
});

const promise = Promise.resolve({ a: 1 });
// The calls are wrapped in functions because this table is built before `beforeAll` has set `crew`
// and `shell`.
test.each<[string, () => unknown, string]>([
	['insertOne', () => crew.insertOne(promise), 'got Promise instead (Collection.insertOne). Is there an "await"'],
	['insertOne', () => crew.insertOne(crew.find()), 'got Promise instead'],
	['insertOne', async () => crew.insertOne(await crew.find()), 'got Cursor instead'],
	[
		'insertOne',
		async () => crew.insertOne({ list: await crew.find() }),
		"A Cursor can't be stored in a document. Did you",
	],
	['insertMany', () => crew.insertMany([{}, [{}]]), 'The document at index 1 must be a document, got Array instead'],
	['insertMany', () => crew.insertMany([new Date()]), 'got Date instead'],
	['bulkWrite', () => crew.bulkWrite([{ insertOne: { document: 'a' } }]), 'got string instead (Collection.bulkWrite)'],
	['bulkWrite', () => crew.bulkWrite([{ deleteMany: { filter: [] } }]), 'The filter of the operation at index 0'],
	['bulkWrite', () => crew.bulkWrite({}), 'The operations of a bulk write must be a list'],
	['bulkWrite', () => crew.bulkWrite([null]), 'Operation must be an object'],
	['replaceOne', () => crew.replaceOne({}, new Error('x')), 'The replacement must be a document, got Error instead'],
	['deleteMany', () => crew.deleteMany([]), 'got Array instead (Collection.deleteMany)'],
	['deleteMany', () => crew.deleteMany(shell.context.ObjectId()), 'got ObjectId instead'],
	['remove', () => crew.remove('x'), 'got string instead (Collection.remove)'],
	['updateMany', () => crew.updateMany(shell.context.db.crew, { $set: { a: 1 } }), 'got Collection instead'],
	['countDocuments', () => crew.countDocuments([]), 'The filter must be a document, got Array instead'],
	[
		'Bulk.replaceOne',
		async () => (await crew.initializeOrderedBulkOp()).find({}).replaceOne(promise),
		'got Promise instead',
	],
])('%s refuses what is no document: %s', async (_, write, message) => {
	await expect(write).rejects.toThrow(message);
	// All 50 still have their rank, so nothing was removed or replaced, and the next line shows
	// that no write was even sent.
	expect(await crew.countDocuments({ rank: { $exists: true } })).toBe(50);
	expect(received.filter(({ name }) => /insert|update|delete/.test(name))).toEqual([]);
});

test('maps, instances and results are documents', async () => {
	class Ship {
		name = 'Anna';
	}
	const log = shell.context.db.log;
	// A map is stored by its entries. Its size is checked after the insertion, since an `_id`
	// added to the caller's map would make it 3.
	const fields = new Map([
		['b', 1],
		['1', 2],
	]);
	const { insertedId } = await log.insertOne(fields);
	// The result of a deletion is an instance of a class of the shell, yet only its own data is
	// stored, as the third document read back shows.
	await log.insertMany([new Ship(), await crew.deleteOne({ _id: 0 })]);
	expect(fields.size).toBe(2);
	expect(await log.findOne({ _id: insertedId })).toEqual({ _id: insertedId, b: 1, 1: 2 });
	expect(await log.find({}, { _id: 0 }).then((cursor: Document) => cursor.toArray())).toEqual([
		{ b: 1, 1: 2 },
		{ name: 'Anna' },
		{ acknowledged: true, deletedCount: 1 },
	]);
});

const set = { $set: { b: 1 } };
// Scripts write switches as 1 and 0, as BSON numbers or as null. A BSON zero taken as a mere
// object would count as true, so `remove` with `NumberInt(0)` must delete all 50 and
// `NumberLong('0')` must not upsert. The functions get the shell's context, which isn't there yet
// when the table is built.
test.each<[string, (bson: Document) => unknown, Document]>([
	['one is removed by 1', () => crew.remove({}, 1), { deletedCount: 1 }],
	['one is removed by a number', ({ NumberInt }) => crew.remove({}, NumberInt(1)), { deletedCount: 1 }],
	['one is removed by an option', () => crew.remove({}, { justOne: 1 }), { deletedCount: 1 }],
	['all are removed by 0', ({ NumberInt }) => crew.remove({}, NumberInt(0)), { deletedCount: 50 }],
	['upsert: 1', () => crew.updateOne({ _id: -1 }, set, { upsert: 1 }), { upsertedCount: 1 }],
	[
		'upsert: 0',
		({ NumberLong }) => crew.updateOne({ _id: -1 }, set, { upsert: NumberLong('0') }),
		{ upsertedCount: 0 },
	],
	['upsert: null', () => crew.updateOne({ _id: -1 }, set, { upsert: null }), { upsertedCount: 0 }],
	['no options', () => crew.updateOne({ _id: -1 }, set, null), { upsertedCount: 0 }],
	[
		'upsert in a bulk write',
		() => crew.bulkWrite([{ updateOne: { filter: { _id: -1 }, update: set, upsert: 1 } }]),
		{ upsertedCount: 1 },
	],
	['all are updated by the fourth value', () => crew.update({}, set, false, true), { modifiedCount: 50 }],
	['the third value inserts', () => crew.update({ _id: -1 }, set, true), { upsertedCount: 1 }],
	['a 64-bit skip', async ({ NumberLong }) => (await crew.find()).skip(NumberLong('45')).toArray(), { length: 5 }],
	[
		'a decimal limit',
		async ({ NumberDecimal }) => (await crew.find({}, {}, { limit: NumberDecimal('3') })).toArray(),
		{ length: 3 },
	],
	[
		'new: 0',
		({ NumberInt }) => crew.findAndModify({ query: { _id: 1 }, update: { $set: { rank: 7 } }, new: NumberInt(0) }),
		{ rank: 1 },
	],
])('options are understood as scripts write them: %s', async (_, call, result) =>
	expect(await call(shell.context)).toMatchObject(result),
);

test('options that mean nothing are refused by their names', async () => {
	await expect(crew.updateOne({}, set, { upsert: 'yes' })).rejects.toThrow(
		'[COMMON-10001] "upsert" must be true or false, got string',
	);
	await expect(crew.remove({}, { justOne: {} })).rejects.toThrow('"justOne" must be true or false, got object');
	await expect(crew.find({}, {}, 5)).rejects.toThrow('The options must be an object, got number');
	const cursor = await crew.find();
	expect(() => cursor.limit('5')).toThrow('"limit" must be a number, got string');
	// An `ordered` of 0 has to arrive as false: `_id` 1 is a duplicate and makes the call fail,
	// but the document after it is still inserted.
	await expect(crew.insertMany([{ _id: 1 }, { _id: 'new' }], { ordered: 0 })).rejects.toThrow();
	expect(await crew.countDocuments({ _id: 'new' })).toBe(1);
});

test('a document that is written back keeps its whole doubles', async () => {
	const { Double } = shell.context;
	// 10 and 7 are whole, so as plain numbers they would be written back as integers. The count of
	// 3 is the opposite case and must stay an integer.
	await crew.insertOne({ _id: 'x', price: Double(10), place: [Double(7), Double(1.5)], count: 3 });
	const document = await crew.findOne({ _id: 'x' });
	await crew.replaceOne({ _id: 'x' }, document);
	// A second way back, through a list and `insertMany`, must keep the types just as `replaceOne`
	// does.
	await shell.context.db.copies.insertMany(await (await crew.find({ _id: 'x' })).toArray());
	const types = { price: { $type: 'double' }, 'place.0': { $type: 'double' }, count: { $type: 'int' } };
	expect([await crew.countDocuments(types), await shell.context.db.copies.countDocuments(types)]).toEqual([1, 1]);
});

test.each([
	['replaceOne', [{ _id: 1 }, { b: 1 }]],
	['updateMany', [{}, { $set: { b: 1 } }]],
	['deleteMany', [{}]],
	['findOneAndUpdate', [{}, { $set: { b: 1 } }]],
	['findOneAndDelete', [{}]],
])('%s only writes unless it is to be explained', async (method, args) => {
	// Before the real write no document has the field `b`, so a count of 50 proves that the
	// explanation changed nothing. With `explain: false` the same arguments do write, and the
	// count falls.
	const { type } = await shell.result(crew[method](...args, { explain: 'queryPlanner' }));
	expect(type).toBe('ExplainOutput');
	expect(await crew.countDocuments({ b: { $exists: false } })).toBe(50);
	await crew[method](...args, { explain: false });
	expect(await crew.countDocuments({ b: { $exists: false } })).toBeLessThan(50);
});

test('a document is changed and given in one step', async () => {
	// The rank of the person with the id 7 is 7 % 5 = 2.
	const { type, source, printable } = await shell.result(crew.findOne({ _id: 7 }, { rank: 1 }));
	expect({ type, source, printable }).toEqual({
		type: 'Document',
		source: { namespace: { db: 'test', collection: 'crew' } },
		printable: { _id: 7, rank: 2 },
	});
	expect(await crew.findOne({ _id: -1 })).toBeNull();
	// With `new` the changed document comes back, with rank 8. The next call leaves `new` out and
	// so gives the old one, also with rank 8, while its update without operators replaces the
	// whole document, so the name is gone when it is removed.
	const spec = { query: { _id: 7 }, update: { $set: { rank: 8 } }, new: true, fields: { rank: 1 } };
	expect(await crew.findAndModify(spec)).toEqual({ _id: 7, rank: 8 });
	expect(await crew.findAndModify({ query: { _id: 7 }, update: { rank: 9 } })).toMatchObject({ rank: 8 });
	expect(await crew.findAndModify({ query: { _id: 7 }, remove: true })).toEqual({ _id: 7, rank: 9 });
	expect(await crew.findOneAndDelete({ _id: 7 })).toBeNull();
	expect(announced()).not.toContainEqual(expect.objectContaining({ arguments: { options: spec } }));
	await expect(crew.findAndModify({ query: {} })).rejects.toThrow('Must specify options.update or options.remove');
	await expect(crew.findAndModify({})).rejects.toThrow('Missing required property: "query"');
	await expect(crew.findOneAndUpdate({}, {}, { returnDocument: 5 })).rejects.toThrow("'before' or 'after'");
});

test('a pipeline runs when it is read, and at once when it writes', async () => {
	const stage = { $match: { rank: 1 } };
	const cursor = await crew.aggregate(stage, { $limit: 2 });
	// Creating the cursor sends nothing; the command goes out with the first reading.
	expect(sent('aggregate')).toEqual([]);
	expect(await cursor.toArray()).toHaveLength(2);
	// Nobody reads this cursor, so a pipeline ending in `$out` would never write if it waited for
	// that. It copies the ten people of rank 1.
	await crew.aggregate([stage, { $out: 'officers' }], {
		writeConcern: { w: 'majority' },
		readConcern: { level: 'local' },
	});
	expect(sent('aggregate').at(-1)).toMatchObject({ writeConcern: { w: 'majority' }, readConcern: { level: 'local' } });
	expect(await shell.context.db.officers.countDocuments({})).toBe(10);
	// Asked for twice, the unsupported option is still warned of once.
	await crew.aggregate([], { background: true });
	await crew.aggregate([], { background: true });
	expect(shell.printed).toEqual([expect.stringContaining('Warning: the background option is not supported')]);
});

test('counts and distinct values', async () => {
	expect(await crew.countDocuments({ rank: 1 })).toBe(10);
	expect(await crew.estimatedDocumentCount()).toBe(50);
	expect(await crew.count({ rank: 1 }, { limit: 3 })).toBe(3);
	expect(await crew.distinct('rank', { _id: { $lt: 3 } })).toEqual([0, 1, 2]);
});

test('a collection and a database are named by a text', () => {
	const { db } = shell.context;
	expect([`${db}`, String(db.crew.old)]).toEqual(['test', 'test.crew.old']);
	expect(JSON.stringify({ from: db.crew })).toBe('{"from":"test.crew"}');
});

test('missing arguments are told before anything is sent', async () => {
	// The error comes as a rejected promise and not as an exception thrown by the call itself, and
	// positions are counted from 0.
	await expect(crew.insertOne()).rejects.toThrow(
		'[COMMON-10001] Missing required argument at position 0 (Collection.insertOne)',
	);
	await expect(crew.update({})).rejects.toThrow('Missing required argument at position 1 (Collection.update)');
	await expect(crew.insertOne(null)).rejects.toThrow();
	expect(received).toEqual([]);
});

test('64-bit numbers stay what they are when a document is written back', async () => {
	const { NumberLong } = shell.context;
	// As an ordinary number, 5 would be written back as a 32-bit integer, and the query by type
	// would find nothing.
	await crew.insertOne({ _id: 'long', n: NumberLong('5') });
	const document = await crew.findOne({ _id: 'long' });
	await crew.replaceOne({ _id: 'long' }, document);
	expect(await crew.countDocuments({ n: { $type: 'long' } })).toBe(1);
});

test('a sample for completion leaves the user’s cursor alone', async () => {
	// This becomes the cursor that `it` goes on with. Completion runs while the user types, so its
	// sample may neither take that place nor announce a call.
	const cursor = await crew.find();
	shell.events.length = 0;
	expect(await crew._getSampleDocsForCompletion()).toHaveLength(10);
	expect(shell.state.currentCursor).toBe(cursor);
	expect(shell.events).toEqual([]);
});

test('the registered methods stand in the order of the help', () => {
	// The keys of an object keep the order in which they were added, so this compares the order of
	// registration and not just the names.
	expect(Object.keys(signatures.Collection.attributes).slice(0, 4)).toEqual([
		'aggregate',
		'bulkWrite',
		'count',
		'countDocuments',
	]);
});
