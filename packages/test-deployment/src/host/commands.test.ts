/*
 * Sends raw commands to a deployment that is started anew for each test, then checks the replies,
 * the error codes and what later reads show. Small helpers build the commands, by default for the
 * collection "c" in the database "test". Steps within a test build on each other: cursor ids,
 * session ids and transaction numbers from earlier replies or commands decide what later ones may
 * do. Tests that need other options replace the shared deployment or start a second one that they
 * close themselves.
 */
import { type Document, Int32, Long, UUID } from '@gannet/bson';
import { VeltoClient } from '@gannet/driver/host';
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { type Deployment, startDeployment } from './index';

/**
 * Some tests close this one and put another in its place; afterEach then closes whichever is here
 * last.
 */
let deployment: Deployment;
beforeEach(async () => {
	deployment = await startDeployment();
});
afterEach(() => deployment.close());

/**
 * Rejects when the command as a whole is refused. Single writes that fail don't reject: they are
 * listed in the writeErrors of a reply that resolves, so a test has to look there.
 */
const run = (command: Document, database = 'test') => deployment.run(database, command);
/**
 * Gives the first batch alone, which holds at most 101 documents unless the options set another
 * size. Tests with more documents have to follow the cursor themselves.
 */
const find = async (options: Document = {}) => (await run({ find: 'c', ...options })).cursor.firstBatch;
/**
 * The ids count up from 0 while "a" runs from 0 to 9 again and again: documents(20) has a: 1 at
 * the ids 1 and 11, and documents(50) has five documents for each value.
 */
const documents = (count: number) => Array.from({ length: count }, (_, _id) => ({ _id, a: _id % 10 }));
/**
 * Options come last, so they can replace the name "new" as well as add to the index.
 */
const index = (key: Document, options: Document = {}) => ({
	createIndexes: 'c',
	indexes: [{ key, name: 'new', ...options }],
});
const schema = (a: Document) => ({ $jsonSchema: { properties: { a } } });
const session = () => ({ id: new UUID() });

test('hands out a cursor in batches, and only until it is killed', async () => {
	await run({ insert: 'c', documents: documents(250) });
	// The 250 documents arrive as 101 by default, then 100 as asked for, then the remaining 49.
	// The last batch comes with the id 0, and from then on the old id is unknown (43).
	const first = (await run({ find: 'c' })).cursor;
	expect(first.firstBatch).toHaveLength(101);
	const second = (await run({ getMore: new Long(first.id), collection: 'c', batchSize: 100 })).cursor;
	expect(second.nextBatch[0]).toEqual({ _id: 101, a: 1 });
	const last = (await run({ getMore: new Long(first.id), collection: 'c' })).cursor;
	expect([second.id, last.nextBatch.length, last.id]).toEqual([first.id, 49, 0]);
	await expect(run({ getMore: new Long(first.id), collection: 'c' })).rejects.toMatchObject({ code: 43 });

	// A batch size of 0 opens a cursor without handing anything out, so there is surely one left
	// to kill.
	const { id } = (await run({ find: 'c', batchSize: 0 })).cursor;
	expect((await run({ killCursors: 'c', cursors: [new Long(id)] })).cursorsKilled).toEqual([id]);
	await expect(run({ getMore: new Long(id), collection: 'c' })).rejects.toMatchObject({ code: 43 });
	// With singleBatch no cursor stays open, although 245 documents haven't been handed out.
	expect((await run({ find: 'c', batchSize: 5, singleBatch: true })).cursor.id).toBe(0);
});

test('a cursor is read on by its user alone, in the session and the transaction that opened it', async () => {
	await run({ insert: 'c', documents: documents(9) });
	const [anna, bo] = [{ name: 'anna' }, { name: 'bo' }];
	const [own, other] = [{ lsid: session() }, { lsid: session() }];
	const transaction = { ...own, txnNumber: new Long(1), autocommit: false };
	const find = { find: 'c', batchSize: 1 };
	const more = { collection: 'c', batchSize: 1 };
	// Opened by anna outside any session. The next two cursors are opened without a user, one in a
	// session and one in a transaction of that same session. One document of nine per batch leaves
	// all three open.
	const plain = (await deployment.run('test', find, anna)).cursor.id;
	const inSession = (await run({ ...find, ...own })).cursor.id;
	const inTransaction = (await run({ ...find, ...transaction, startTransaction: true })).cursor.id;
	// A fourth value is the code of the expected refusal: 13 for another user, 50738 for a session
	// that differs, 50741 for a transaction that differs. The rows without one come last and show
	// that the refusals before them left both cursors usable.
	for (const [id, fields, user, refusal] of [
		[plain, {}, bo, 13],
		[plain, own, anna, 50738],
		[inSession, {}, undefined, 50738],
		[inSession, other, undefined, 50738],
		[inSession, transaction, undefined, 50741],
		[plain, {}, anna],
		[inSession, own],
	] as const) {
		const answer = deployment.run('test', { getMore: new Long(id), ...more, ...fields }, user);
		// Without an expected refusal the answer itself is awaited, so a rejection fails the test.
		await (refusal ? expect(answer).rejects.toMatchObject({ code: refusal }) : answer);
	}
	// the refusal has ended the transaction
	await expect(run({ getMore: new Long(inTransaction), ...more, ...own })).rejects.toMatchObject({ code: 50741 });
});

const pipeline = (...stages: Document[]) => ({ aggregate: 'c', pipeline: stages, cursor: {} });
/**
 * The operation names its collection by position: the 0 in { insert: 0 } points at the first entry
 * of nsInfo.
 */
const bulk = (operation: Document) => ({ bulkWrite: 1, ops: [operation], nsInfo: [{ ns: 'test.c' }] });
const join = { $lookup: { from: 'd', pipeline: [], as: 'd' } };

// After the command come the rights it needs, each as an action and a collection of "test". A
// $merge inserts what it doesn't find, so it needs "insert" besides "update" unless told to
// discard; an upsert adds "insert" in the same way. Joins count wherever they are nested, and an
// explained command needs the rights of the command inside it.
test.each<[command: Document, ...rights: string[]]>([
	[pipeline({ $collStats: {} }), 'collStats c'],
	[pipeline({ $indexStats: {} }), 'indexStats c'],
	[pipeline({ $listSearchIndexes: {} }), 'listSearchIndexes c'],
	[pipeline(join), 'find c', 'find d'],
	[pipeline({ $facet: { all: [join] } }), 'find c', 'find d'],
	[pipeline({ $unionWith: 'd' }), 'find c', 'find d'],
	[pipeline({ $unionWith: { coll: 'c', pipeline: [join] } }), 'find c', 'find d'],
	[pipeline({ $out: 'd' }), 'find c', 'insert d', 'remove d'],
	[pipeline({ $merge: { into: 'd' } }), 'find c', 'insert d', 'update d'],
	[pipeline({ $merge: { into: 'd', whenNotMatched: 'discard' } }), 'find c', 'update d'],
	[{ findAndModify: 'c', remove: true }, 'find c', 'remove c'],
	[{ findAndModify: 'c', update: { a: 1 } }, 'find c', 'update c'],
	[{ findAndModify: 'c', update: { a: 1 }, upsert: true }, 'find c', 'update c', 'insert c'],
	[{ update: 'c', updates: [{ q: { _id: 9 }, u: { a: 1 }, upsert: true }] }, 'update c', 'insert c'],
	[{ explain: { delete: 'c', deletes: [{ q: {}, limit: 1 }] } }, 'remove c'],
	[bulk({ insert: 0, document: {} }), 'insert c'],
	[bulk({ update: 0, filter: {}, updateMods: { a: 1 } }), 'update c'],
	[bulk({ delete: 0, filter: {} }), 'remove c'],
])('%j is run with all the rights that it needs, and with none missing', async (command, ...rights) => {
	// The stage that lists search indexes needs a deployment that has them; without them it would
	// fail with another code than the one for missing rights.
	await deployment.close();
	deployment = await startDeployment({ searchIndexes: true });
	await run({ insert: 'c', documents: documents(2) });
	// Turns "find d" into a privilege for that one action on "d". As the user has privileges and
	// no roles, it isn't taken for "root", not even when the list of privileges is empty.
	const runWith = (rights: string[]) => {
		const privileges = rights.map(right => {
			const [action = '', collection = ''] = right.split(' ');
			return { resource: { db: 'test', collection }, actions: [action] };
		});
		// bulkWrite is sent to "admin", yet the rights it needs are those on "test", the database
		// that its namespaces name.
		return deployment.run('bulkWrite' in command ? 'admin' : 'test', command, { name: 'me', privileges });
	};
	// Leaves out one right at a time: for "find c", "insert d" and "remove d" the command runs
	// three times, each time with the other two. A row with a single right is tried with none at
	// all.
	for (const missing of rights)
		await expect(runWith(rights.filter(right => right !== missing))).rejects.toMatchObject({ code: 13 });
	// Comes last because this run may really change the data.
	await runWith(rights);
});

test('a list is no filter, and a write that too few servers can confirm is done', async () => {
	// Five confirmations are more than this deployment can give. The write still happens and
	// counts, and the shortage is told beside the result instead of as a rejection.
	const writeConcern = { w: 5 };
	expect(await run({ insert: 'c', documents: documents(2), writeConcern })).toMatchObject({
		n: 2,
		writeConcernError: { code: 100 },
	});
	// The same mistake shows in two ways: a wrong filter refuses the whole find, while in a delete
	// it spoils just the one statement, so the command resolves with a write error.
	await expect(run({ find: 'c', filter: [] })).rejects.toMatchObject({ codeName: 'TypeMismatch' });
	expect(await run({ delete: 'c', deletes: [{ q: [], limit: 0 }] })).toMatchObject({ n: 0, writeErrors: [{}] });
});

test('help only tells about a command', async () => {
	await run({ insert: 'c', documents: documents(1) });
	// If help ran the command, the document inserted above would be gone from the find that
	// follows.
	expect(await run({ dropDatabase: 1, help: true })).toMatchObject({ help: expect.stringContaining('dropDatabase') });
	expect(await find()).toHaveLength(1);
	// Asking for help doesn't get an unknown command past the check of its name.
	await expect(run({ noCommand: 1, help: true })).rejects.toMatchObject({ code: 59 });
});

test('reports each write that fails, and goes on after it only when the order does not matter', async () => {
	await run({ createIndexes: 'c', indexes: [{ key: { a: 1 }, name: 'a', unique: true }] });
	// In order, the first document goes in, the second repeats its _id and the rest isn't tried,
	// hence n: 1 and a single error at index 1.
	const twice = [{ _id: 1, a: 1 }, { _id: 1 }, { _id: 2, a: 1 }, { _id: 3, a: 3 }];
	expect(await run({ insert: 'c', documents: twice })).toMatchObject({
		n: 1,
		writeErrors: [{ index: 1, code: 11000 }],
	});
	// Without the first document the positions move down by one. Index 0 repeats the _id, index 1
	// breaks the unique "a", and { _id: 3, a: 3 } still gets in because the order doesn't matter.
	expect(await run({ insert: 'c', documents: twice.slice(1), ordered: false })).toMatchObject({
		n: 1,
		writeErrors: [
			{ index: 0, keyPattern: { _id: 1 } },
			{
				index: 1,
				keyPattern: { a: 1 },
				keyValue: { a: 1 },
				errmsg: expect.stringContaining('index: a dup key: { a: 1 }'),
			},
		],
	});
	// Document 1 holds a: 1, so document 3 can't take it. After the delete below, the same update
	// passes, which shows that a deleted document gives its unique value back.
	expect(await run({ update: 'c', updates: [{ q: { _id: 3 }, u: { $set: { a: 1 } } }] })).toMatchObject({
		writeErrors: [{ code: 11000 }],
	});
	await run({ delete: 'c', deletes: [{ q: { _id: 1 }, limit: 1 }] });
	expect(await run({ update: 'c', updates: [{ q: { _id: 3 }, u: { $set: { a: 1 } } }] })).toMatchObject({
		nModified: 1,
	});
});

test('checks documents against the rules of their collection', async () => {
	const validator = { $jsonSchema: { required: ['a'], properties: { a: { bsonType: 'int', minimum: 1 } } } };
	// Inserted before there are rules, and breaking them, as it has no "a". The update further
	// down depends on that.
	await run({ insert: 'c', documents: [{ _id: 0 }] });
	await run({ collMod: 'c', validator, validationLevel: 'moderate' });
	// 0 lies below the minimum of 1. The details lead from the schema through the property to the
	// rule that failed, with the value it looked at. Nothing is stored, so the _id 1 is free for
	// the insert that bypasses the rules.
	expect((await run({ insert: 'c', documents: [{ _id: 1, a: 0 }] })).writeErrors).toMatchObject([
		{
			code: 121,
			errInfo: {
				failingDocumentId: 1,
				details: {
					operatorName: '$jsonSchema',
					schemaRulesNotSatisfied: [
						{
							operatorName: 'properties',
							propertiesNotSatisfied: [
								{ propertyName: 'a', details: [{ operatorName: 'minimum', consideredValue: 0 }] },
							],
						},
					],
				},
			},
		},
	]);
	// Document 0 still lacks "a" after this update. Under "moderate" that is accepted, since it
	// didn't meet the rules before either.
	expect(await run({ update: 'c', updates: [{ q: { _id: 0 }, u: { $set: { b: 1 } } }] })).toMatchObject({
		nModified: 1,
	});
	expect(await run({ insert: 'c', documents: [{ _id: 1 }], bypassDocumentValidation: true })).toMatchObject({ n: 1 });
	// A faulty validator is refused when it is set, not when the first document is checked.
	await expect(run({ collMod: 'c', validator: { $foo: 1 } })).rejects.toThrow('unknown top level operator');
	const refusesAndLogs = { validationAction: 'errorAndLog' };
	await expect(run({ collMod: 'c', ...refusesAndLogs })).rejects.toThrow('is not a valid value');
	// The same action that the default version refuses is taken by this one, and it still rejects
	// the document: {} has no a: 1.
	const newer = await startDeployment({ version: '8.1.0' });
	// Registered right after the start, so the second deployment is closed even when an
	// expectation below fails.
	onTestFinished(() => newer.close());
	await newer.run('test', { create: 'c', validator: { a: 1 }, ...refusesAndLogs });
	expect((await newer.run('test', { insert: 'c', documents: [{}] })).writeErrors).toMatchObject([{ code: 121 }]);
});

test('shows a view as the pipeline leaves it, and refuses to write to it', async () => {
	// Of the ids 0 to 19, "v" leaves 1 and 11. "w" builds on "v" and keeps the ids alone, and the
	// filter above 5 then leaves 11.
	await run({ insert: 'c', documents: documents(20) });
	await run({ create: 'v', viewOn: 'c', pipeline: [{ $match: { a: 1 } }] });
	await run({ create: 'w', viewOn: 'v', pipeline: [{ $project: { _id: 1 } }] });
	expect((await run({ find: 'w', filter: { _id: { $gt: 5 } } })).cursor.firstBatch).toEqual([{ _id: 11 }]);
	expect((await run({ count: 'v' })).n).toBe(2);
	await expect(run({ insert: 'v', documents: [{}] })).rejects.toThrow('is a view, not a collection');
	await expect(run({ aggregate: 'v', pipeline: [{ $collStats: { storageStats: {} } }], cursor: {} })).rejects.toThrow(
		'is a view, not a collection',
	);
	// The pipeline is checked when the view is created, so "x" doesn't show up in the list below.
	await expect(run({ create: 'x', viewOn: 'c', pipeline: [{ $foo: 1 }] })).rejects.toThrow(
		"Unrecognized pipeline stage name: '$foo'",
	);
	// "system.views" wasn't created by the test: it comes with the first view and is listed as a
	// collection of its own.
	const { firstBatch } = (await run({ listCollections: 1 })).cursor;
	expect(firstBatch.map(({ name, type }: Document) => [name, type])).toEqual([
		['c', 'collection'],
		['system.views', 'collection'],
		['v', 'view'],
		['w', 'view'],
	]);
});

test('lists indexes as they were made, and refuses one that contradicts another', async () => {
	const index = { key: { a: 1, b: -1 }, name: 'ab' };
	const create = (...indexes: Document[]) => run({ createIndexes: 'c', indexes });
	// The command creates the collection, too, and the index on _id already counts as there
	// before: 1 + 2 = 3.
	expect(await create(index, { key: { t: 'text' }, name: 't' })).toMatchObject({
		numIndexesBefore: 1,
		numIndexesAfter: 3,
		createdCollectionAutomatically: true,
	});
	// Repeating an index exactly is no error. What contradicts it is: the same key under another
	// name (85), the same name for another key (86), or an option that doesn't exist (197).
	expect(await create(index)).toMatchObject({ note: 'all indexes already exist' });
	await expect(create({ ...index, name: 'other' })).rejects.toMatchObject({ code: 85 });
	await expect(create({ ...index, key: { c: 1 } })).rejects.toMatchObject({ code: 86 });
	await expect(create({ ...index, foo: 1 })).rejects.toMatchObject({ code: 197 });
	const list = async () => (await run({ listIndexes: 'c' })).cursor.firstBatch;
	// In the order of their creation, with what the server adds: a version for each, and for the
	// text index a weight for its field.
	expect(await list()).toMatchObject([{ name: '_id_' }, { v: 2, ...index }, { name: 't', weights: { t: 1 } }]);
	await run({ dropIndexes: 'c', index: ['ab', 't'] });
	expect(await list()).toHaveLength(1);
	await expect(run({ dropIndexes: 'c', index: '_id_' })).rejects.toMatchObject({ code: 72 });
	await expect(run({ listIndexes: 'none' })).rejects.toMatchObject({ codeName: 'NamespaceNotFound' });
});

// Each row gives the end of the test's title, the command and a part of the message expected. The
// rows lean on the documents and indexes that the test body creates first, such as the name "x",
// which is no place on a map, and the index called "hidden".
test.each<[what: string, command: Document, refusal: string]>([
	['a negative lifetime', index({ a: 1 }, { expireAfterSeconds: -1 }), 'expireAfterSeconds'],
	['a map of texts', index({ name: '2dsphere' }, { name: 'map' }), "Can't extract geo keys"],
	['a type twice', { create: 'rules', validator: schema({ bsonType: ['regex', 'regex'] }) }, 'names a type twice'],
	['a list without types', { create: 'rules', validator: schema({ bsonType: [] }) }, 'at least one type'],
	['a unique hashed index', index({ a: 'hashed' }, { unique: true }), 'cannot guarantee uniqueness'],
	['a unique wildcard index', index({ '$**': 1 }, { unique: true }), 'does not support the unique option'],
	['a lifetime of two fields', index({ a: 1, b: 1 }, { expireAfterSeconds: 1 }), 'are single-field indexes'],
	['an index that is unique by a text', index({ a: 1 }, { unique: 'yes' }), 'is not convertible to bool'],
	['a sparse partial index', index({ a: 1 }, { sparse: true, partialFilterExpression: { a: 1 } }), 'cannot mix'],
	['a projection of plain fields', index({ a: 1 }, { wildcardProjection: { a: 1 } }), 'only allowed in a wildcard'],
	['a hidden index of ids', index({ _id: 1 }, { hidden: true }), 'is not valid for an _id index'],
	['to hide the index of ids', { collMod: 'c', index: { name: '_id_', hidden: true } }, "can't hide _id index"],
	['the hint of a hidden index', { find: 'c', hint: 'hidden' }, 'does not correspond to an existing index'],
	['an index of two lists', index({ 'tags.a': 1, at: 1 }), 'cannot index parallel arrays'],
	['to merge by a field that is not unique', pipeline({ $merge: { into: 'c', on: 'name' } }), 'will be unique'],
	['an unknown field', { update: 'c', updates: [{ q: {}, u: { a: 1 }, upsrt: true }] }, "'update.updates.upsrt'"],
	['an unknown field in bulk', bulk({ delete: 0, filter: {}, limit: 1 }), "'bulkWrite.ops.limit'"],
])('refuses %s', async (_, command, refusal) => {
	await run({ insert: 'c', documents: [{ name: 'x', at: [1, 2], tags: [{ a: 1 }] }, { at: null }] });
	// Both "tags" and "tags.a" go through the same list, and [1, 2] is a point to a 2dsphere
	// index, so this index is allowed. The row about two lists uses "at" in a plain index, where
	// it counts as a second list beside "tags".
	await run(index({ at: '2dsphere', tags: 1, 'tags.a': 1 }, { name: 'at' }));
	await run(index({ name: 1 }, { name: 'hidden', hidden: true }));
	await expect(run(command)).rejects.toThrow(refusal);
});

test('an index is listed while the reply to its creation is held back', async () => {
	let finish = () => {};
	// A promise runs its function at once, so "finish" is already the real resolver when the
	// command is sent.
	deployment.disturb('createIndexes', { answerAfter: new Promise<void>(resolve => (finish = resolve)) });
	const created = run(index({ a: 1 }));
	// Two indexes, the one on _id and the new one, although the creation hasn't been answered. Its
	// promise must not be awaited before finish() is called, or the test would hang.
	expect((await run({ listIndexes: 'c' })).cursor.firstBatch).toHaveLength(2);
	finish();
	await created;
});

test('a hint hides the documents that its index leaves out', async () => {
	// Document 1 has no "a" and is missing from the sparse index; the partial index takes values
	// above 1 and so holds document 3 alone. The counts below follow from this: 2 for the sparse
	// hint, 1 for the partial one.
	await run({ insert: 'c', documents: [{ _id: 1 }, { _id: 2, a: 1 }, { _id: 3, a: 5 }] });
	const partial = { key: { a: -1 }, name: 'partial', partialFilterExpression: { a: { $gt: 1 } } };
	await run({ createIndexes: 'c', indexes: [{ key: { a: 1 }, name: 'sparse', sparse: true }, partial] });
	const idsOf = (documents: Document[]) => documents.map(({ _id }) => _id);
	// The join has no filter, so its result shows whether the hint reaches into it. It doesn't:
	// the one document found through the partial index is joined with all three.
	const pipeline = [{ $match: {} }, { $lookup: { from: 'c', pipeline: [], as: 'all' } }];
	expect([idsOf(await find({ hint: 'sparse' })), idsOf(await find({ hint: 'partial' }))]).toEqual([[2, 3], [3]]);
	// Document 1 matches the filter but isn't in the hinted index, here named by its key, so
	// nothing is found.
	expect(await find({ filter: { _id: 1 }, hint: { a: 1 } })).toEqual([]);
	expect(await run({ count: 'c', hint: 'sparse' })).toMatchObject({ n: 2 });
	const { cursor } = await run({ aggregate: 'c', pipeline, hint: 'partial', cursor: {} });
	expect(cursor.firstBatch).toMatchObject([{ _id: 3, all: [{}, {}, {}] }]);
	const updates = [{ q: {}, u: { $set: { b: 1 } }, multi: true, hint: 'sparse' }];
	expect(await run({ update: 'c', updates })).toMatchObject({ n: 2 });
	expect(await run({ delete: 'c', deletes: [{ q: {}, limit: 0, hint: 'partial' }] })).toMatchObject({ n: 1 });
	expect(idsOf(await find())).toEqual([1, 2]);
});

describe('explain', () => {
	// Runs after the outer beforeEach, on the new deployment. Five documents for each "a" from 0
	// to 9 give the numbers in the tables below.
	beforeEach(async () => {
		await run({ insert: 'c', documents: documents(50) });
		await run({ createIndexes: 'c', indexes: [{ key: { a: 1 }, name: 'a' }] });
	});
	// From the outermost stage to the one that reads the data, which is the last in the list.
	const stagesOf = ({ stage, inputStage }: Document): string[] => [stage, ...(inputStage ? stagesOf(inputStage) : [])];

	// Examined are index keys first, then documents. Values above 7 are 8 and 9, so ten keys and
	// ten documents are read even though "b" then rules them all out. A projection covered by the
	// index reads five keys and no document. Sorting by "a" needs no SORT stage because the index
	// is in order already, and the $natural hint forces a full scan despite a fitting index.
	test.each<[command: Document, stages: string[], examined: [keys: number, documents: number]]>([
		[{ find: 'c' }, ['COLLSCAN'], [0, 50]],
		[{ find: 'c', filter: { b: 1 }, sort: { b: 1 }, limit: 5 }, ['LIMIT', 'SORT', 'COLLSCAN'], [0, 50]],
		[{ find: 'c', filter: { _id: 7 } }, ['IDHACK'], [1, 1]],
		[{ find: 'c', filter: { a: { $gt: 7 }, b: 1 } }, ['FETCH', 'IXSCAN'], [10, 10]],
		[{ find: 'c', filter: { a: 1 }, projection: { a: 1, _id: 0 } }, ['PROJECTION_COVERED', 'IXSCAN'], [5, 0]],
		[{ find: 'c', sort: { a: -1 } }, ['FETCH', 'IXSCAN'], [50, 50]],
		[{ find: 'c', filter: { a: 1 }, hint: { $natural: 1 } }, ['COLLSCAN'], [0, 50]],
		[{ aggregate: 'c', pipeline: [{ $match: { a: 1 } }], cursor: {} }, ['FETCH', 'IXSCAN'], [5, 5]],
	])('%j', async (command, stages, [totalKeysExamined, totalDocsExamined]) => {
		const { queryPlanner, executionStats } = await run({ explain: command, verbosity: 'executionStats' });
		expect(stagesOf(queryPlanner.winningPlan)).toEqual(stages);
		expect(executionStats).toMatchObject({ totalKeysExamined, totalDocsExamined });
	});

	test('tells the stages of a pipeline apart', async () => {
		// The values 0, 1 and 2 match, five documents each: 15 leave the cursor and 3 groups
		// remain. The leading $match isn't listed as a stage because the cursor's plan has taken
		// it in.
		const pipeline = [{ $match: { a: { $lt: 3 } } }, { $group: { _id: '$a' } }, { $sort: { _id: 1 } }];
		const { stages } = await run({ explain: { aggregate: 'c', pipeline, cursor: {} }, verbosity: 'executionStats' });
		expect(stages).toMatchObject([
			{ $cursor: { queryPlanner: { winningPlan: { stage: 'FETCH' } } }, nReturned: 15 },
			{ $group: { _id: '$a' }, nReturned: 3 },
			{ $sort: { _id: 1 }, nReturned: 3 },
		]);
		const wrong = { explain: { aggregate: 'c', pipeline: [{ $foo: 1 }], cursor: {} }, verbosity: 'queryPlanner' };
		await expect(run(wrong)).rejects.toMatchObject({ code: 40324 });
		await expect(run({ find: 'c', hint: 'none' })).rejects.toThrow(
			'hint provided does not correspond to an existing index',
		);
	});
});

describe('transactions', () => {
	// The first command of a transaction carries startTransaction, the later ones repeat its
	// number without it. Each test adds its own session id, since numbers count per session.
	const start = { txnNumber: new Long(1), autocommit: false, startTransaction: true };
	const go = { txnNumber: new Long(1), autocommit: false };

	test('show their writes to nobody else and take all of them back', async () => {
		await run({ insert: 'c', documents: [{ _id: 1, a: 1 }] });
		const lsid = session();
		await run({ update: 'c', updates: [{ q: {}, u: { $inc: { a: 1 } } }], lsid, ...start });
		await run({ insert: 'new', documents: [{ _id: 1 }], lsid, ...go });
		// At the same moment the transaction reads its own 2 while everybody else still reads 1.
		expect([await find({ lsid, ...go }), await find()]).toEqual([[{ _id: 1, a: 2 }], [{ _id: 1, a: 1 }]]);
		await run({ abortTransaction: 1, lsid, ...go }, 'admin');
		expect(await find()).toEqual([{ _id: 1, a: 1 }]);
		// Once aborted, the number can't be gone on with. The label tells a driver that the whole
		// transaction may be tried again.
		await expect(run({ find: 'c', lsid, ...go })).rejects.toMatchObject({
			codeName: 'NoSuchTransaction',
			errorLabels: ['TransientTransactionError'],
		});
	});

	test('are kept as a whole, unless somebody else changed the same document', async () => {
		await run({
			insert: 'c',
			documents: [
				{ _id: 1, a: 1 },
				{ _id: 2, a: 1 },
			],
		});
		const lsid = session();
		await run({ update: 'c', updates: [{ q: { _id: 1 }, u: { $set: { a: 2 } } }], lsid, ...start });
		await run({ insert: 'new', documents: [{ _id: 1 }], lsid, ...go });
		// The transaction has written document 1 and a new collection but not document 2, so this
		// delete from outside is no conflict and outlasts the commit.
		await run({ delete: 'c', deletes: [{ q: { _id: 2 }, limit: 1 }] });
		await run({ commitTransaction: 1, lsid, ...go }, 'admin');
		// Sent twice on purpose: a client that has lost the reply repeats its commit, and the
		// second must succeed without applying anything again.
		await run({ commitTransaction: 1, lsid, ...go }, 'admin');
		expect([await find(), (await run({ count: 'new' })).n]).toEqual([[{ _id: 1, a: 2 }], 1]);

		const next = { txnNumber: new Long(2), autocommit: false, lsid };
		await run({ update: 'c', updates: [{ q: {}, u: { $set: { a: 3 } } }], ...next, startTransaction: true });
		// The write from outside neither waits nor fails, though the open transaction has changed
		// the same document. The transaction pays for it at its commit (112), and the 4 stays.
		await run({ update: 'c', updates: [{ q: {}, u: { $set: { a: 4 } } }] });
		await expect(run({ commitTransaction: 1, ...next }, 'admin')).rejects.toMatchObject({ code: 112 });
		expect(await find()).toEqual([{ _id: 1, a: 4 }]);
	});

	test('fail at the write that another transaction has made before', async () => {
		await run({ insert: 'c', documents: documents(2) });
		const set = { update: 'c', updates: [{ q: { _id: 1 }, u: { $set: { a: 2 } } }] };
		const [lsid, other] = [session(), session()];
		await run({ ...set, lsid, ...start });
		// A read opens the second transaction while the first holds its change. Reading is fine;
		// its write to the same document then fails at once, not as late as the commit.
		await run({ find: 'c', lsid: other, ...start });
		await expect(run({ ...set, lsid: other, ...go })).rejects.toMatchObject({
			code: 112,
			errorLabels: ['TransientTransactionError'],
		});
		await run({ abortTransaction: 1, lsid, ...go }, 'admin');
		// With the first transaction taken back, the same write passes, now under the session's
		// next number.
		await run({ ...set, lsid: other, txnNumber: new Long(2), autocommit: false, startTransaction: true });
	});

	test('may pass a unique value on, and take none that somebody else has taken', async () => {
		await run({ createIndexes: 'c', indexes: [{ key: { a: 1 }, name: 'a', unique: true }] });
		const documents = [1, 2].map(number => ({ _id: number, a: number }));
		await run({ insert: 'c', documents });
		const set = (_id: number, a: number) => ({ update: 'c', updates: [{ q: { _id }, u: { $set: { a } } }] });
		const lsid = session();
		// The values of documents 1 and 2 go from (1, 2) to (3, 2), (3, 1) and (2, 1), with no
		// duplicate at any step. At the commit both values have changed places, so a check of each
		// document against the old state would wrongly find 2 taken.
		await run({ ...set(1, 3), lsid, ...start });
		await run({ ...set(2, 1), lsid, ...go });
		await run({ ...set(1, 2), lsid, ...go });
		await run({ create: 'empty', lsid, ...go });
		await run({ commitTransaction: 1, lsid, ...go }, 'admin');
		expect((await find()).map(({ a }: Document) => a)).toEqual([2, 1]);
		// The index must hold the values as committed: 2 now belongs to document 1, so a third
		// document can't have it.
		await expect(run({ insert: 'c', documents: [{ _id: 3, a: 2 }] })).resolves.toHaveProperty('writeErrors');
		// Dropping it proves that a collection created in a transaction exists after the commit,
		// even with nothing in it.
		expect(await run({ drop: 'empty' })).toMatchObject({ ns: 'test.empty' });

		const next = { txnNumber: new Long(2), autocommit: false, lsid };
		await run({
			insert: 'c',
			documents: [
				{ _id: 4, a: 4 },
				{ _id: 5, a: 5 },
			],
			...next,
			startTransaction: true,
		});
		// Takes the value 5 that the open transaction has given to its document 5. The commit then
		// fails as a whole, so document 4 is missing, too, and the documents 1, 2 and 6 make
		// three.
		await run({ insert: 'c', documents: [{ _id: 6, a: 5 }] });
		await expect(run({ commitTransaction: 1, ...next }, 'admin')).rejects.toMatchObject({ code: 112 });
		expect(await find()).toHaveLength(3);
	});

	test('have growing numbers, one read concern at their start, and no command that they can’t take back', async () => {
		await run({ insert: 'c', documents: documents(1) });
		const lsid = session();
		const first = { find: 'c', lsid, ...start, readConcern: { level: 'snapshot' } };
		await run(first);
		// 72 stands for options that don't belong in the middle of a transaction, 263 for commands
		// that can't be part of one, including aggregations that write.
		for (const [command, code] of [
			[{ find: 'c', readConcern: { level: 'snapshot' } }, 72],
			[{ insert: 'c', documents: [{}], writeConcern: { w: 1 } }, 72],
			[{ aggregate: 'c', pipeline: [{ $out: 'd' }], cursor: {} }, 263],
			[{ aggregate: 'c', pipeline: [{ $merge: 'd' }], cursor: {} }, 263],
			[{ count: 'c' }, 263],
			[{ serverStatus: 1 }, 263],
			[index({ a: 1 }), 263],
		] as const)
			await expect(run({ ...command, lsid, ...go })).rejects.toMatchObject({ code });
		// The number is in use, so it can't start a transaction a second time.
		await expect(run(first)).rejects.toMatchObject({ code: 50911 });
		// A plain write under number 3 moves the session on. Starting under 2 is then refused as
		// too old (225), and going on with 1 finds no transaction any more (251).
		await run({ insert: 'c', documents: [{}], lsid, txnNumber: new Long(3) });
		await expect(run({ ...first, txnNumber: new Long(2) })).rejects.toMatchObject({ code: 225 });
		await expect(run({ find: 'c', lsid, ...go })).rejects.toMatchObject({ code: 251 });
	});

	test('see the moment of their first read, and so does a session that reads from a snapshot', async () => {
		await run({ insert: 'c', documents: documents(1) });
		const [lsid, other] = [session(), session()];
		await run({ find: 'c', lsid, ...start });
		const snapshot = { lsid: other, readConcern: { level: 'snapshot' } };
		// The reply tells the time of its snapshot. Handing that back in "later" reads the same
		// moment again without a transaction.
		const { atClusterTime } = (await run({ find: 'c', ...snapshot })).cursor;
		await run({ insert: 'c', documents: [{ _id: 2 }] });
		// "d" doesn't exist yet at the time of either first read. Both must see it as empty,
		// though neither has touched it before: the moment holds for collections not read so far,
		// too.
		await run({ insert: 'd', documents: [{ _id: 1 }] });
		const later = { lsid: other, readConcern: { level: 'snapshot', atClusterTime } };
		for (const fields of [{ lsid, ...go }, later]) {
			expect(await find(fields)).toHaveLength(1);
			expect((await run({ distinct: 'd', key: '_id', ...fields })).values).toEqual([]);
		}
		// Without a time the session takes a new snapshot and sees both documents.
		expect(await find(snapshot)).toHaveLength(2);
		await expect(run({ count: 'c', ...later })).rejects.toMatchObject({ code: 72 });
	});

	test('a write that is sent twice under one number runs once', async () => {
		const write = {
			update: 'c',
			updates: [{ q: { _id: 1 }, u: { $inc: { a: 1 } }, upsert: true }],
			lsid: session(),
			txnNumber: new Long(5),
		};
		// Sent together, so the second may arrive while the first is still running. Both get the
		// same reply, and "a" is 1; a second run would have made it 2.
		const [first, second] = await Promise.all([run(write), run(write)]);
		expect(first).toEqual(second);
		expect(await find()).toEqual([{ _id: 1, a: 1 }]);
		await expect(run({ ...write, txnNumber: new Long(4) })).rejects.toMatchObject({ code: 225 });
		// An update of many documents can't be repeated under a number, so it is refused even with
		// a new one.
		const many = { ...write, updates: [{ ...write.updates[0], multi: true }], txnNumber: new Long(6) };
		await expect(run(many)).rejects.toMatchObject({ code: 72 });
	});
});

test('stops what a killed session runs', async () => {
	// The join compares each document with each other one, 3000 × 3000 = 9,000,000 pairs, which
	// leaves time to kill it halfway.
	await run({ insert: 'c', documents: documents(3000) });
	const lsid = session();
	const endless = run({
		aggregate: 'c',
		pipeline: [
			{ $lookup: { from: 'c', let: { a: '$a' }, pipeline: [{ $match: { $expr: { $lt: ['$a', '$$a'] } } }], as: 'x' } },
			{ $count: 'n' },
		],
		cursor: {},
		lsid,
	});
	// The expectation is attached before the kill; otherwise the rejection could come while nobody
	// handles it.
	const failure = expect(endless).rejects.toMatchObject({ code: 11601, codeName: 'Interrupted' });
	// Waits until the server lists the operation as running, so that the kill doesn't come before
	// there is anything to stop.
	await vi.waitFor(async () => {
		const { cursor } = await run({ aggregate: 1, pipeline: [{ $currentOp: {} }], cursor: {} }, 'admin');
		expect(cursor.firstBatch).toContainEqual(expect.objectContaining({ ns: 'test.c' }));
	});
	await run({ killSessions: [lsid] }, 'admin');
	await failure;
	// A time limit stops a long join as well, but with a code of its own: 50 instead of 11601.
	await expect(
		run({
			aggregate: 'c',
			pipeline: [{ $lookup: { from: 'c', pipeline: [], as: 'x' } }, { $count: 'n' }],
			cursor: {},
			maxTimeMS: new Int32(30),
		}),
	).rejects.toMatchObject({ code: 50 });
});

describe('change streams', () => {
	// The $match hides replacements, so tests can show that later stages work on events. A target
	// of 1 watches the whole database, or with allChangesForCluster on "admin" all databases.
	const open = async (options: Document = {}, database = 'test', target: unknown = 'c') =>
		(
			await run(
				{
					aggregate: target,
					pipeline: [{ $changeStream: options }, { $match: { operationType: { $ne: 'replace' } } }],
					cursor: {},
				},
				database,
			)
		).cursor;
	// Splits the namespace at its first dot, since a collection's name may hold dots itself:
	// "test.a.b" gives the database "test" and the collection "a.b".
	const more = async ({ id, ns }: Document, options: Document = {}) =>
		(await run({ getMore: new Long(id), collection: ns.split('.').slice(1).join('.'), ...options }, ns.split('.')[0]))
			.cursor;

	test('tell what happens, also to those who come back later', async () => {
		const cursor = await open({ fullDocument: 'updateLookup' });
		expect(cursor).toMatchObject({ firstBatch: [], postBatchResumeToken: { _data: expect.any(String) } });
		// Not awaited yet: there is nothing to tell, so the command stays open until the insert
		// below answers it.
		const waiting = more(cursor);
		await run({ insert: 'c', documents: [{ _id: 1, a: { b: 1, c: 1 } }] });
		expect((await waiting).nextBatch).toMatchObject([
			{ operationType: 'insert', fullDocument: { _id: 1 }, ns: { db: 'test', coll: 'c' } },
		]);
		// The second update replaces the document and is filtered out by the stream's $match, so
		// the update with its changed and removed fields is the event to look at.
		await run({
			update: 'c',
			updates: [
				{ q: {}, u: { $set: { 'a.b': 2 }, $unset: { 'a.c': 1 } } },
				{ q: {}, u: { z: 1 } },
			],
		});
		const [update] = (await more(cursor)).nextBatch;
		expect(update).toMatchObject({
			documentKey: { _id: 1 },
			updateDescription: { updatedFields: { 'a.b': 2 }, removedFields: ['a.c'] },
		});
		// When the time runs out, the batch is empty but the id stays the same: the stream is
		// still open.
		expect(await more(cursor, { maxTimeMS: 5 })).toMatchObject({ nextBatch: [], id: cursor.id });

		// Belongs to another collection and must not turn up in the resumed stream of "c". The
		// stream of the whole database, resumed from the same token, does count it.
		await run({ insert: 'other', documents: [{ _id: 1 }] });
		await run({ delete: 'c', deletes: [{ q: {}, limit: 0 }] });
		await run({ drop: 'c' });
		// Resuming starts right after the update. The drop ends a stream on one collection, hence
		// the "invalidate" at the end.
		const later = await open({ resumeAfter: update._id });
		expect(later.firstBatch.map(({ operationType }: Document) => operationType)).toEqual([
			'delete',
			'drop',
			'invalidate',
		]);
		// Again three events, but others: the insert into "other", the delete and the drop.
		// Dropping one collection doesn't end a stream on the database.
		expect((await open({ resumeAfter: update._id }, 'test', 1)).firstBatch).toHaveLength(3);
	});

	test('keep a transaction to themselves until it is committed', async () => {
		const cursor = await open({ allChangesForCluster: true }, 'admin', 1);
		const fields = { lsid: session(), txnNumber: new Long(1), autocommit: false };
		await run({ insert: 'c', documents: [{ _id: 1 }], ...fields, startTransaction: true });
		// The short time limit makes the server answer even though there is nothing to tell;
		// without it the command would wait for an event that the open transaction holds back.
		expect((await more(cursor, { maxTimeMS: 1 })).nextBatch).toEqual([]);
		await run({ commitTransaction: 1, ...fields }, 'admin');
		expect((await more(cursor)).nextBatch).toMatchObject([{ operationType: 'insert' }]);
	});
});

test('lets things go when their time has passed', async () => {
	const hour = 3_600_000;
	// 7200 seconds are two hours. Three hours on, document 1 is past its time, document 2 dates
	// from two hours ahead and has one more to go, and document 3 holds a text, which never
	// expires.
	await run({ createIndexes: 'c', indexes: [{ key: { at: 1 }, name: 'at', expireAfterSeconds: 7200 }] });
	await run({
		insert: 'c',
		documents: [
			{ _id: 1, at: new Date() },
			{ _id: 2, at: new Date(Date.now() + 2 * hour) },
			{ _id: 3, at: 'never' },
		],
	});
	// One document per batch keeps this cursor open. Left alone for three hours, it is gone like
	// the expired document.
	const { id } = (await run({ find: 'c', batchSize: 1 })).cursor;
	deployment.advance(3 * hour);
	expect(await find()).toMatchObject([{ _id: 2 }, { _id: 3 }]);
	await expect(run({ getMore: new Long(id), collection: 'c' })).rejects.toMatchObject({ code: 43 });
});

test('writes to several collections in one command', async () => {
	// The numbers are places in nsInfo, 0 for "test.c" and 1 for "other.d". The fourth operation
	// repeats an _id, but unordered, the last two still run: the upsert adds document 5 to "d", so
	// the delete finds two there. The upsert counts in nUpserted, not in nMatched.
	const ops = [
		{ insert: 0, document: { _id: 1, a: 1 } },
		{ insert: 1, document: { _id: 1 } },
		{ update: 0, filter: { a: 1 }, updateMods: { $set: { a: 2 } } },
		{ insert: 1, document: { _id: 1 } },
		{ update: 1, filter: { _id: 5 }, updateMods: { $set: { a: 2 } }, upsert: true },
		{ delete: 1, filter: {}, multi: true },
	];
	const command = { bulkWrite: 1, ops, nsInfo: [{ ns: 'test.c' }, { ns: 'other.d' }], ordered: false };
	expect(await run(command, 'admin')).toMatchObject({
		nErrors: 1,
		nInserted: 2,
		nMatched: 1,
		nModified: 1,
		nUpserted: 1,
		nDeleted: 2,
		cursor: {
			firstBatch: [
				{ ok: 1, idx: 0 },
				{ idx: 1 },
				{ idx: 2, nModified: 1 },
				{ ok: 0, idx: 3, code: 11000 },
				{ upserted: { _id: 5 } },
				{ idx: 5, n: 2 },
			],
		},
	});
	expect(await find()).toEqual([{ _id: 1, a: 2 }]);
});

test('answers the pipelines that add up the sizes of a collection and its indexes', async () => {
	await run({ insert: 'c', documents: documents(10) });
	await run({ createIndexes: 'c', indexes: [{ key: { a: 1 }, name: 'a' }] });
	const statistics = (...pipeline: Document[]) =>
		run({ aggregate: 'c', pipeline: [{ $collStats: { storageStats: {} } }, ...pipeline], cursor: {} });
	const total = (name: string) => ({ $sum: { $toDouble: `$storageStats.${name}` } });
	// Average times count gives back the total size, which is divided by the overall count
	// afterwards. The $cond there avoids dividing by zero for an empty collection.
	const unscaled = { $multiply: [{ $toDouble: '$storageStats.avgObjSize' }, { $toDouble: '$storageStats.count' }] };
	const [whole] = (
		await statistics(
			{
				$group: {
					_id: null,
					capped: { $first: '$storageStats.capped' },
					count: { $sum: '$storageStats.count' },
					size: total('size'),
					unscaled: { $sum: unscaled },
				},
			},
			{ $addFields: { avgObjSize: { $cond: [{ $ne: ['$count', 0] }, { $divide: ['$unscaled', '$count'] }, 0] } } },
		)
	).cursor.firstBatch;
	// Each document takes 21 bytes of BSON: 4 for the length, 9 for _id, 7 for "a" and 1 for the
	// end. Ten of them make 210.
	expect(whole).toMatchObject({ capped: false, count: 10, size: 210, avgObjSize: 21 });
	const sizes = await statistics(
		{ $project: { indexSizes: { $objectToArray: '$storageStats.indexSizes' } } },
		{ $unwind: '$indexSizes' },
		{ $group: { _id: '$indexSizes.k', size: { $sum: { $toDouble: '$indexSizes.v' } } } },
	);
	expect(sizes.cursor.firstBatch.map(({ _id }: Document) => _id)).toEqual(['_id_', 'a']);
});

test('keeps search indexes where it is to know them', async () => {
	await run({ insert: 'c', documents: [{}] });
	const list = { aggregate: 'c', pipeline: [{ $listSearchIndexes: {} }], cursor: {} };
	// A deployment without search indexes refuses even to list them, instead of giving an empty
	// list.
	await expect(run(list)).rejects.toMatchObject({ code: 6047401 });
	await deployment.close();
	deployment = await startDeployment({ searchIndexes: true });
	// The new deployment starts empty, so the collection has to be made again.
	await run({ insert: 'c', documents: [{}] });
	const create = { createSearchIndexes: 'c', indexes: [{ name: 's', definition: { mappings: { dynamic: true } } }] };
	expect((await run(create)).indexesCreated).toMatchObject([{ name: 's' }]);
	// The anchors demand the message as a whole, with nothing added before or after it.
	await expect(run(create)).rejects.toThrow(/^IndexAlreadyExists$/);
	await run({ updateSearchIndex: 'c', name: 's', definition: { mappings: { dynamic: false } } });
	expect((await run(list)).cursor.firstBatch).toMatchObject([
		{ name: 's', queryable: true, latestDefinition: { mappings: { dynamic: false } } },
	]);
	await run({ dropSearchIndex: 'c', name: 's' });
	expect((await run(list)).cursor.firstBatch).toEqual([]);
});

test('lets a test decide what becomes of a command', async () => {
	// Retries are off because a driver that repeats a failed ping would use up the planned
	// disturbances and change the number of commands received.
	const client = new VeltoClient(deployment.connectionString, { retryReads: false });
	const ping = () => client.db('admin').command({ ping: 1 });
	// Connects the client before recording starts, so this ping isn't among those counted below.
	await ping();
	const received = deployment.record();
	// The next two pings fail and the third runs normally. The name of the code isn't given here;
	// the reply gets it from the number.
	deployment.disturb('ping', { error: { code: 50, errmsg: 'too slow', errorLabels: ['Label'] }, times: 2 });
	await expect(ping()).rejects.toMatchObject({ code: 50, codeName: 'MaxTimeMSExpired', message: 'too slow' });
	await expect(ping()).rejects.toThrow();
	await ping();
	deployment.disturb('skyloftVersion', { answer: { skyloftVersion: '1' } });
	expect(await client.db('admin').command({ skyloftVersion: 1 })).toMatchObject({ skyloftVersion: '1' });
	let release = () => {};
	// Holds the ping back until release() and then closes the connection, so the client meets a
	// network error instead of a reply.
	deployment.disturb('ping', { delay: new Promise<void>(resolve => (release = resolve)), close: 'after' });
	const lost = expect(ping()).rejects.toMatchObject({ name: 'VeltoNetworkError' });
	// Two that failed, one that passed and the one still held: a command is recorded on arrival,
	// not when it is answered.
	await expect.poll(() => received.filter(({ name }) => name === 'ping').length).toBe(4);
	release();
	await lost;
	await client.close();
});

test('tells of itself as the member of a replica set, and keeps a log', async () => {
	const status = await run({ replSetGetStatus: 1 }, 'admin');
	const { config } = await run({ replSetGetConfig: 1 }, 'admin');
	// The member's name must equal the host in the configuration, as both describe the same single
	// server.
	expect(status.members).toMatchObject([{ name: config.members[0].host, stateStr: 'PRIMARY', self: true }]);
	const { log } = await run({ getLog: 'startupWarnings' }, 'admin');
	// Each entry is a text of JSON. There is exactly one, with the severity "W".
	expect(log.map((line: string) => JSON.parse(line).s)).toEqual(['W']);
	await expect(run({ getLog: 'other' }, 'admin')).rejects.toMatchObject({ code: 96 });

	// A server on its own belongs to no replica set, so it has no status to give and refuses with
	// 76.
	const single = await startDeployment({ topology: 'standalone' });
	onTestFinished(() => single.close());
	await expect(single.run('admin', { replSetGetStatus: 1 })).rejects.toMatchObject({ code: 76 });
});
