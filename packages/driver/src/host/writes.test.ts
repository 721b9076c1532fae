/*
 * Runs writes through a real client against a test deployment and checks three things: what the
 * caller gets, what is stored afterwards, and which commands were sent. One deployment, client and
 * collection serve nearly all tests, and each test starts from the same three documents with a
 * fresh record of commands. Failures come from the data itself or from a disturbance, which is set
 * for a command name just before the write that shall meet it. The last tests ask whether a failed
 * write tells truly if some of it may have been stored.
 */
import type { Document } from '@gannet/bson';
import { type Deployment, type Disturbance, startDeployment } from '@gannet/test-deployment/host';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest';
import type { VeltoBulkWriteError, VeltoError } from '../errors';
import type { FailedWrite } from '../write-effect';
import type { BulkWriteResult } from './bulk/bulk-write-result';
import { VeltoClient } from './client';
import type { Collection } from './collection';
import type { ClientBulkWriteModel } from './types';

let deployment: Deployment;
let client: VeltoClient;
let collection: Collection;
/**
 * The deployment goes on adding to this array while a test runs, so a test that wants to start
 * anew empties it in place and keeps the reference.
 */
let received: ReturnType<Deployment['record']>;

beforeAll(async () => {
	deployment = await startDeployment();
	client = await new VeltoClient(deployment.connectionString).connect();
	collection = client.db('db').collection('c');
});
afterAll(async () => {
	await client.close();
	await deployment.close();
});
// Recording starts last, so the commands that prepare the collection don't turn up in it.
// Documents 1 and 2 share a: 1 and document 3 has no a; many of the counts below rest on that.
beforeEach(async () => {
	await collection.deleteMany({});
	await collection.insertMany([{ _id: 1, a: 1 }, { _id: 2, a: 1 }, { _id: 3 }]);
	received = deployment.record();
});
const sent = (name: string) => received.filter(command => command.name === name).map(({ command }) => command);
/**
 * Sorted by _id, so that whole lists can be compared whatever order the documents were written in.
 */
const all = () => collection.find({}, { sort: { _id: 1 } }).toArray();

test('inserts give documents that have none an _id', async () => {
	const document: Document = { a: 5 };
	const { acknowledged, insertedId } = await collection.insertOne(document);
	// The _id is put into the caller's own object, which is why it can be read from there after
	// the insert.
	expect([acknowledged, insertedId]).toEqual([true, document._id]);
	expect(await collection.findOne({ _id: insertedId })).toEqual({ _id: insertedId, a: 5 });
	await expect(collection.insertOne({ _id: 1 })).rejects.toMatchObject({ name: 'VeltoServerError', code: 11000 });
	// One missing element refuses the whole list; the empty document before it doesn't go ahead
	// alone.
	await expect(collection.insertMany([{}, null as never])).rejects.toThrow(
		'Collection.insertMany() cannot be called with an array that has null/undefined values',
	);
	await expect(collection.insertMany({} as never)).rejects.toThrow('Argument "docs" must be an array of documents');
});

test('updates and replacements can’t be taken for each other', async () => {
	// Two documents match, and the sort makes document 2 the one that is changed.
	expect(await collection.updateOne({ a: 1 }, { $set: { b: 1 } }, { sort: { _id: -1 } })).toEqual({
		acknowledged: true,
		matchedCount: 1,
		modifiedCount: 1,
		upsertedCount: 0,
		upsertedId: null,
	});
	// The sort is accepted but not sent, as the statements below show: with many documents to
	// change there is none to pick.
	expect(await collection.updateMany({ a: 1 }, [{ $set: { c: '$a' } }], { sort: { _id: 1 } })).toMatchObject({
		matchedCount: 2,
	});
	// Nothing matches, so the new document gets its _id from the filter. An upsert counts as
	// upserted and not as matched.
	expect(await collection.replaceOne({ _id: 9 }, { x: 1 }, { upsert: true })).toMatchObject({
		matchedCount: 0,
		upsertedCount: 1,
		upsertedId: 9,
	});
	const statements = sent('update').map(({ updates }) => updates[0]);
	expect(statements.map(statement => 'sort' in statement)).toEqual([true, false, false]);

	// From here each call has to fail before anything is sent, which the empty record at the end
	// proves. Operators decide the kind: an update needs them, a replacement mustn't have them,
	// and an empty update has none either. A missing filter is refused too, so it can't come to
	// mean every document.
	received.length = 0;
	await expect(collection.updateOne({}, { b: 1 })).rejects.toThrow('Update document requires atomic operators');
	await expect(collection.replaceOne({}, { $set: { b: 1 } })).rejects.toThrow('must not contain atomic operators');
	await expect(collection.findOneAndUpdate({}, {})).rejects.toThrow('Update document requires atomic operators');
	await expect(collection.updateOne(undefined as never, { $set: {} })).rejects.toThrow(
		'The selector must be a valid object',
	);
	await expect(collection.deleteMany(undefined as never)).rejects.toThrow('The selector must be a valid object');
	expect(received).toEqual([]);
});

test('an update changes just the elements that its filters choose', async () => {
	await collection.insertOne({ _id: 4, sizes: [1, 5, 9] });
	// The name size in the filter ties it to $[size] in the update. Of 1, 5 and 9, the last two
	// are greater than 4 and become 0.
	const arrayFilters = [{ size: { $gt: 4 } }];
	const update = { $set: { 'sizes.$[size]': 0 } };
	expect(await collection.updateOne({ _id: 4 }, update, { arrayFilters })).toMatchObject({ modifiedCount: 1 });
	expect(await collection.findOne({ _id: 4 })).toEqual({ _id: 4, sizes: [1, 0, 0] });
});

test('an explained write tells the plan and writes nothing', async () => {
	const explain = 'queryPlanner';
	const before = await all();
	expect(await collection.replaceOne({ _id: 1 }, { b: 1 }, { explain })).toHaveProperty('queryPlanner');
	expect(await collection.updateOne({ _id: 1 }, { $set: { b: 1 } }, { explain })).toHaveProperty('queryPlanner');
	expect(await collection.deleteMany({}, { explain, maxTimeMS: 700 })).toHaveProperty('queryPlanner');
	// The time limit has to stand on the explain command itself, and only the third call gave one.
	// Number() evens out the numeric type in which it arrives.
	expect(sent('explain').map(({ maxTimeMS }) => maxTimeMS && Number(maxTimeMS))).toEqual([undefined, undefined, 700]);

	received.length = 0;
	const document = { _id: 9 };
	const insertion = { name: 'insertOne', namespace: 'db.c', document } as const;
	// These kinds of write refuse to be explained and send nothing, since carrying them out
	// instead would change data for someone who asked for a plan.
	for (const write of [
		collection.insertOne(document, { explain }),
		collection.insertMany([document], { explain: true }),
		collection.bulkWrite([{ deleteMany: { filter: {} } }], { explain }),
		client.bulkWrite([insertion], { explain }),
		collection.createIndex({ a: 1 }, { explain }),
	]) {
		await expect(write).rejects.toThrow('can’t be explained');
	}
	expect(received).toEqual([]);
	// With explain: false the insert is an ordinary one. The comparison after it also shows that
	// none of the explained writes above left a trace.
	await collection.insertOne(document, { explain: false });
	expect(await all()).toEqual([...before, document]);
});

test('a cursor that failed has no end to show', async () => {
	// A batch of one document makes the second next() ask the server again, and that getMore meets
	// the disturbance.
	const cursor = collection.find({}, { batchSize: 1 });
	await cursor.next();
	deployment.disturb('getMore', { error: { code: 96, errmsg: 'no' } });
	await expect(cursor.next()).rejects.toThrow('no');
	// The failure stays with the cursor. If a later call gave null or an empty list, the caller
	// would take the documents read so far for the whole result.
	await expect(cursor.next()).rejects.toThrow('no');
	await expect(cursor.toArray()).rejects.toThrow('no');
});

test('writes go to the primary also when reads don’t', async () => {
	const members = await startDeployment({ members: 3 });
	// This client isn't connected explicitly; its first write has to do that. Its preference for
	// secondaries must not carry over to the writes, the index, the bulk writes or the drop.
	const reader = new VeltoClient(members.connectionString, { readPreference: 'secondary' });
	const db = reader.db('db');
	await db.collection('c').insertOne({ _id: 1 });
	await db.collection('c').bulkWrite([{ updateOne: { filter: { _id: 1 }, update: { $set: { a: 1 } } } }]);
	await db.collection('c').createIndex({ a: 1 });
	await reader.bulkWrite([{ name: 'deleteOne', namespace: 'db.c', filter: { _id: 1 } }]);
	expect(await db.dropCollection('c')).toBe(true);
	await reader.close();
	await members.close();
});

test('finds a document and changes it in one step', async () => {
	const update = { $set: { a: 2 } };
	// Without returnDocument the answer is the document as it was before the change.
	expect(await collection.findOneAndUpdate({ _id: 1 }, update)).toEqual({ _id: 1, a: 1 });
	expect(await collection.findOneAndUpdate({ _id: 2 }, update, { returnDocument: 'after' })).toEqual({ _id: 2, a: 2 });
	// No match and no upsert give null and store nothing. With document 3 deleted next, two
	// documents remain for the count.
	expect(await collection.findOneAndReplace({ _id: 7 }, { b: 1 })).toBe(null);
	expect(await collection.findOneAndDelete({ _id: 3 }, { includeResultMetadata: true })).toMatchObject({
		value: { _id: 3 },
		lastErrorObject: { n: 1 },
	});
	expect(await collection.countDocuments()).toBe(2);
});

test('deletions tell how many documents are gone; those of many are never repeated', async () => {
	// The connection is closed on the first try, and the deletion still succeeds because a
	// deleteOne is sent again.
	deployment.disturb('delete', { close: 'before' });
	expect(await collection.deleteOne({ a: 1 })).toEqual({ acknowledged: true, deletedCount: 1 });
	deployment.disturb('delete', { close: 'before' });
	await expect(collection.deleteMany({})).rejects.toMatchObject({ name: 'VeltoNetworkError' });
	deployment.disturb('delete', { close: 'before' });
	const once = collection.deleteOne({}, { retryWrites: false });
	await expect(once).rejects.toMatchObject({ name: 'VeltoNetworkError' });
	// The limits tell the story: 1 and 1 are the first deleteOne and its repetition, 0 is the
	// deleteMany, where it means no limit, and the last 1 is the deleteOne with retryWrites off.
	// The latter two appear once each.
	expect(sent('delete').map(({ deletes }) => Number(deletes[0].limit))).toEqual([1, 1, 0, 1]);
});

test('an unacknowledged write doesn’t wait, and takes no hint', async () => {
	const writeConcern = { w: 0 };
	// Documents 1 and 2 have the same a, so a unique index can't be built. That the error arrives
	// shows that index creation waits for its answer in spite of w: 0.
	await expect(collection.createIndex({ a: 1 }, { unique: true, writeConcern })).rejects.toMatchObject({ code: 11000 });
	// Nobody waits here, so the count is 0 whatever is deleted, and the next line has to poll
	// until the document is gone.
	expect(await collection.deleteOne({ _id: 1 }, { writeConcern })).toEqual({ acknowledged: false, deletedCount: 0 });
	await expect.poll(all).toHaveLength(2);
	expect(sent('delete')[0]).not.toHaveProperty('lsid');
	// This command exists for its answer, so the document comes back even with w: 0.
	expect(await collection.findOneAndUpdate({ _id: 2 }, { $inc: { a: 1 } }, { writeConcern })).toEqual({ _id: 2, a: 1 });
	deployment.disturb('findAndModify', { close: 'after' });
	const broken = collection.findOneAndUpdate({ _id: 2 }, { $inc: { a: 1 } }, { writeConcern });
	await expect(broken).rejects.toMatchObject({ name: 'VeltoNetworkError' });
	// Starting from 1, a was raised once by the call that succeeded and once by the one whose
	// answer was lost. The value 3 shows that the lost one was carried out, and not twice.
	expect(await collection.findOne({ _id: 2 })).toEqual({ _id: 2, a: 3 });
	await expect(collection.deleteOne({}, { writeConcern, hint: '_id_' })).rejects.toThrow(
		'hint is not supported with unacknowledged writes',
	);
});

/**
 * The second entry fails, because _id 1 is taken. The kinds alternate on purpose: without order
 * they get grouped, and the results must still refer to places in this list.
 */
const mixed = [
	{ insertOne: { document: { _id: 4 } } },
	{ insertOne: { document: { _id: 1 } } },
	{ updateOne: { filter: { _id: 2 }, update: { $inc: { a: 1 } } } },
	{ insertOne: { document: { _id: 5 } } },
	{ replaceOne: { filter: { _id: 6 }, replacement: { b: 1 }, upsert: true } },
	{ deleteMany: { filter: { _id: { $lte: 3 } } } },
];

test('a bulk write in order stops at its first failure', async () => {
	// A write that succeeds unexpectedly fails the test here, instead of passing a result on as if
	// it were the error.
	const error: VeltoBulkWriteError<BulkWriteResult> = await collection.bulkWrite(mixed).then(
		() => expect.unreachable(),
		failure => failure,
	);
	expect(error).toMatchObject({ name: 'VeltoBulkWriteError', code: 11000 });
	expect(error.writeErrors).toMatchObject([{ index: 1, code: 11000, err: { op: { _id: 1 } } }]);
	expect(error.result).toMatchObject({ insertedCount: 1, modifiedCount: 0 });
	expect(error.result.insertedIds).toEqual({ 0: 4 });
	// Document 4 came before the failure and is stored. Document 3 is still there, so the deletion
	// at the end of the list was never tried.
	expect((await all()).map(({ _id }) => _id)).toEqual([1, 2, 3, 4]);
});

test('a bulk write without order tries everything and tells of all failures', async () => {
	const error = await collection.bulkWrite(mixed, { ordered: false }).catch(failure => failure);
	expect(error.writeErrors.map(({ index }: { index: number }) => index)).toEqual([1]);
	// Inserted are 4 and 5, document 2 is changed, 6 is upserted, and the deletion takes 1, 2 and
	// 3.
	const counts = { insertedCount: 2, matchedCount: 1, modifiedCount: 1, upsertedCount: 1, deletedCount: 3 };
	expect(error.result).toMatchObject(counts);
	// Keys are places in the caller's list: 5 was the second successful insert but is found under
	// 3.
	expect([error.result.insertedIds, error.result.upsertedIds]).toEqual([{ 0: 4, 3: 5 }, { 4: 6 }]);
	// Six entries became three commands, one for each kind.
	expect(received.map(({ name }) => name)).toEqual(['insert', 'update', 'delete']);
});

test('a long list is sent in pieces within the server’s limits, and errors keep their place in it', async () => {
	const [server] = client.topology?.description.servers.values() ?? [];
	// The limits are written into the client's own description of the server, so the client splits
	// by them. The client is shared, hence the finally that puts the old values back.
	const limits = { maxWriteBatchSize: 3, maxMessageSizeBytes: 16_384 + 2000, maxBsonObjectSize: 1500 };
	const original = { ...server };
	Object.assign(server as object, limits);
	try {
		const documents = Array.from({ length: 8 }, (_, index) => ({ _id: `n${index}` }));
		// The repeated _id stands at place 8. The pieces are 0–2, 3–5 and 6–8, so the server
		// reports place 2 of the third piece and the driver has to add 6. The write is in order,
		// so the piece with "x" is not sent, and eight ids remain.
		const error = await collection.insertMany([...documents, { _id: 'n3' }, { _id: 'x' }]).catch(failure => failure);
		expect(sent('insert').map(command => command.documents.length)).toEqual([3, 3, 3]);
		expect(error.writeErrors).toMatchObject([{ index: 8 }]);
		expect(Object.keys(error.result.insertedIds)).toHaveLength(8);

		received.length = 0;
		// Each document takes 927 bytes. The limit of three documents would let them go together,
		// so it is the message size that parts them: two make 1854 bytes, a third would make 2781.
		await collection.insertMany(['a', 'b', 'c'].map(_id => ({ _id, text: 'x'.repeat(900) })));
		expect(sent('insert').map(command => command.documents.length)).toEqual([2, 1]);
		// The text alone reaches the limit of 1500, and the fields around it push the document
		// over.
		await expect(collection.insertMany([{ text: 'x'.repeat(1500) }])).rejects.toThrow('1500 bytes at most');
	} finally {
		Object.assign(server as object, original);
	}
});

test('a failure in the middle of a bulk write tells what was done before it', async () => {
	// The insert goes out first and succeeds; then the whole update command is refused. The error
	// keeps its own name and code and gets the result so far attached.
	deployment.disturb('update', { error: { code: 13, errmsg: 'not authorized' } });
	const error: VeltoError & { result: BulkWriteResult } = await collection
		.bulkWrite([{ insertOne: { document: { _id: 4 } } }, { updateOne: { filter: {}, update: { $set: { a: 1 } } } }])
		.then(
			() => expect.unreachable(),
			failure => failure,
		);
	expect(error).toMatchObject({ name: 'VeltoServerError', code: 13, result: { insertedCount: 1 } });

	const writeConcernError = { code: 64, errmsg: 'waited too long' };
	// The insert is counted although the call fails: a write concern error means that the wait for
	// confirmation failed, not the write.
	deployment.disturb('insert', { reply: { writeConcernError } });
	await expect(collection.insertMany([{ _id: 8 }])).rejects.toMatchObject({
		name: 'VeltoBulkWriteError',
		code: 64,
		result: { insertedCount: 1 },
	});
});

test('a bulk can be built step by step and is sent once', async () => {
	const bulk = collection.initializeOrderedBulkOp();
	bulk.insert({ _id: 4 }).insert({ _id: 5 });
	bulk
		.find({ _id: 6 })
		.upsert()
		.updateOne({ $set: { a: 6 } });
	bulk.find({ a: 1 }).delete();
	// Neighbours of the same kind share a batch. Each row gives the place of the batch's first
	// operation in the whole list, its kind (1 insert, 2 update, 3 delete) and its size; the two
	// inserts make the update start at 2.
	expect(
		bulk.batches.map(({ originalZeroIndex, batchType, operations }) => [
			originalZeroIndex,
			batchType,
			operations.length,
		]),
	).toEqual([
		[0, 1, 2],
		[2, 2, 1],
		[3, 3, 1],
	]);
	// The deletion takes documents 1 and 2. The upserted one has a: 6 and stays.
	expect(await bulk.execute()).toMatchObject({ ok: 1, insertedCount: 2, upsertedCount: 1, deletedCount: 2 });
	await expect(bulk.execute()).rejects.toMatchObject({ name: 'VeltoBatchReExecutionError' });
	expect(() => bulk.raw({})).toThrow('Operation must be an object with an operation key');
});

test('one bulk write may touch many collections', async () => {
	// The same _id goes into two collections, which is no conflict. The update matches documents 1
	// and 2.
	const models: ClientBulkWriteModel[] = [
		{ namespace: 'db.c', name: 'insertOne', document: { _id: 4 } },
		{ namespace: 'db.d', name: 'insertOne', document: { _id: 4 } },
		{ namespace: 'db.c', name: 'updateMany', filter: { a: 1 }, update: { $set: { b: 1 } } },
		{ namespace: 'db.d', name: 'replaceOne', filter: { _id: 5 }, replacement: { x: 1 }, upsert: true },
		{ namespace: 'db.c', name: 'deleteOne', filter: { _id: 3 } },
	];
	// Each result is filed under the place of its model in the list, in a map for its kind.
	expect(await client.bulkWrite(models, { verboseResults: true })).toEqual({
		acknowledged: true,
		insertedCount: 2,
		upsertedCount: 1,
		matchedCount: 2,
		modifiedCount: 2,
		deletedCount: 1,
		insertResults: new Map([0, 1].map(index => [index, { insertedId: 4 }])),
		updateResults: new Map([
			[2, { matchedCount: 2, modifiedCount: 2 }],
			[3, { matchedCount: 0, modifiedCount: 0, upsertedId: 5 }],
		]),
		deleteResults: new Map([[4, { deletedCount: 1 }]]),
	});
	// Each namespace is sent once, though db.c is named by three models.
	expect(sent('bulkWrite').map(({ nsInfo }) => nsInfo)).toEqual([[{ ns: 'db.c' }, { ns: 'db.d' }]]);

	const [server] = client.topology?.description.servers.values() ?? [];
	const { maxWriteBatchSize } = server ?? {};
	// Two operations for a command split the three models below into pieces of two and one.
	Object.assign(server as object, { maxWriteBatchSize: 2 });
	const failing = await client
		.bulkWrite([...models.slice(0, 2), { namespace: 'db.c', name: 'insertOne', document: { _id: 9 } }], {
			ordered: false,
		})
		.catch(error => error);
	Object.assign(server as object, { maxWriteBatchSize });
	expect(failing).toMatchObject({ name: 'VeltoClientBulkWriteError', partialResult: { insertedCount: 1 } });
	expect([...failing.writeErrors.keys()]).toEqual([0, 1]);
	expect(
		sent('bulkWrite')
			.slice(1)
			.map(({ ops }) => ops.length),
	).toEqual([2, 1]);
	// The preparation before each test empties just the collection c, so d has to be dropped here.
	await client.db('db').dropCollection('d');
});

test('indexes, collections and databases are made, listed, changed and dropped', async () => {
	const db = client.db('admin2');
	const made = await db.createCollection('people', { validator: { name: { $type: 'string' } } });
	// Without a name given, the name of the index is made from its fields and directions. The list
	// of pairs keeps their order.
	expect(
		await made.createIndex(
			[
				['name', 1],
				['age', -1],
			],
			{ unique: true, collation: { locale: 'en' } },
		),
	).toBe('name_1_age_-1');
	// The collation must not end up as a field of the command itself.
	expect(sent('createIndexes')[0]).not.toHaveProperty('collation');
	// An option that doesn't exist must not make the creation fail.
	expect(await made.createIndexes([{ key: { a: 1 }, version: 2, nonsense: 1 }])).toEqual(['a_1']);
	expect((await made.indexes()).map(({ name }) => name)).toEqual(['_id_', 'name_1_age_-1', 'a_1']);
	await made.dropIndex('a_1');
	expect(await made.options()).toMatchObject({ validator: { name: { $type: 'string' } } });
	expect(await made.isCapped()).toBe(false);
	const renamed = await made.rename('persons');
	expect(renamed.namespace).toBe('admin2.persons');
	expect((await db.collections()).map(({ collectionName }) => collectionName)).toEqual(['persons']);
	// Renaming gives a new object; the old one still points to the old name, where nothing is
	// left.
	await expect(made.options()).rejects.toThrow('collection admin2.people not found');
	const { databases } = await client.db('admin').admin().listDatabases({ nameOnly: true });
	expect(databases).toContainEqual({ name: 'admin2' });
	expect(await renamed.drop()).toBe(true);
	expect(await db.dropDatabase()).toBe(true);
});

test('a write whose answer was lost may be stored, whatever becomes of its repetition', async () => {
	const notPrimary = { code: 10107, errmsg: 'not primary' };
	// Each row has the answer to the second try and the failure that the caller shall see. If the
	// repetition was turned away as not primary, the network error of the first try is told.
	// Another error is told itself, but for 50 and 8000 the effect is "unsure": the first try may
	// have stored the documents.
	const repetitions: [Disturbance, object][] = [
		[{ error: { ...notPrimary, errorLabels: ['RetryableWriteError'] } }, { name: 'VeltoNetworkError' }],
		[
			{ error: { ...notPrimary, errorLabels: ['RetryableWriteError', 'NoWritesPerformed'] } },
			{ name: 'VeltoNetworkError' },
		],
		[{ error: { code: 11000, errmsg: 'duplicate key' } }, { code: 11000 }],
		[{ error: { code: 50, errmsg: 'operation exceeded time limit' } }, { code: 50, effect: 'unsure' }],
		[{ error: { code: 8000, errmsg: 'you are over your space quota' } }, { code: 8000, effect: 'unsure' }],
	];
	for (const [repetition, failure] of repetitions) {
		// The order matters: the first disturbance loses the answer to the first try, the second
		// one meets the repetition. The documents carry no _id, so the rounds can't collide.
		deployment.disturb('insert', { close: 'after' });
		deployment.disturb('insert', repetition);
		await expect(collection.insertMany([{}, {}])).rejects.toMatchObject(failure);
	}
});

/**
 * No index has this name.
 */
const hint = 'none';
/**
 * The pattern comes from each document's own a, so it can fail only once that document is reached.
 * For a: 1 the pattern "1" fits the input; the text "(" is no complete pattern.
 */
const whenFound = { $regexMatch: { input: '1', regex: { $toString: '$a' } } };
/**
 * Raises a in every document and fails at the one where a is a text, after others may have been
 * changed.
 */
const increments = [{ updateMany: { filter: {}, update: { $inc: { a: 1 } } } }];
const incrementAll = { namespace: 'db.c', name: 'updateMany', ...increments[0]?.updateMany } as const;
const interrupted: Disturbance = { error: { code: 11601, errmsg: 'operation was interrupted' } };
/**
 * With the disturbance in refused, the deletion is turned away while the updates before it were
 * carried out.
 */
const halves = [...increments, { deleteOne: { filter: {} } }];
const refused: Disturbance = { error: { code: 13, errmsg: 'not authorized' } };
/**
 * It applies twice, so that a repetition of the write would meet the same refusal.
 */
const refuse = (code: number): Disturbance => ({ error: { code, errmsg: 'no' }, times: 2 });
/** One shard lacks the index that another one has used. */
const ofShards = {
	n: 3,
	writeErrors: [{ index: 0, code: 2, errmsg: 'hint provided does not correspond to an index' }],
};

// Each row has a name, the write, the effect expected on its error and, if needed, a disturbance.
// "part" says that something may be stored; no effect says that nothing is. What can be judged
// from the command alone, such as an unknown operator, fails before a document is touched; what
// depends on a document's value fails on the way. An interrupted insert of two documents may be
// half done, one of a single document can't be.
test.each<[string, () => Promise<unknown>, effect?: string, disturbance?: Disturbance]>([
	['an unknown operator', () => collection.deleteMany({ a: { $gtt: 1 } })],
	['a wrong argument', () => collection.updateMany({ $or: 1 }, { $set: { b: 1 } })],
	['an unknown type', () => collection.deleteMany({ a: { $type: 'text' } })],
	['an unknown index', () => collection.deleteMany({}, { hint })],
	['an unfinished pattern', () => collection.updateMany({ a: { $regex: '(' } }, { $set: { b: 1 } })],
	['$merge by fields that aren’t unique', () => collection.aggregate([{ $merge: { into: 'd', on: 'a' } }]).toArray()],
	['a text among numbers', () => collection.updateMany({}, { $inc: { a: 1 } }), 'part'],
	['a text in an ordered list', () => collection.bulkWrite(increments), 'part'],
	['a text in a list without order', () => collection.bulkWrite(increments, { ordered: false }), 'part'],
	['a text in a list for any collections', () => client.bulkWrite([incrementAll]), 'part'],
	['an unknown operator in a list', () => collection.bulkWrite([{ deleteMany: { filter: { a: { $gtt: 1 } } } }])],
	['a pattern of a document', () => collection.updateMany({}, [{ $set: { b: whenFound } }]), 'part'],
	['a pattern of a document in a filter', () => collection.deleteMany({ $expr: whenFound }), 'part'],
	['a number of a document', () => collection.updateMany({}, [{ $set: { b: { $round: [1.5, '$a'] } } }]), 'part'],
	['a refusal of its second half', () => collection.bulkWrite(halves, { ordered: false }), 'part', refused],
	['a refusal of one shard', () => collection.deleteMany({}, { hint }), 'part', { answer: ofShards }],
	['the end of a long insert', () => collection.insertMany([{}, {}]), 'part', interrupted],
	['the end of a short insert', () => collection.insertMany([{}]), undefined, interrupted],
	['a sign-in that is refused', () => collection.insertMany([{}, {}]), undefined, refuse(18)],
	['a sign-in that has expired', () => collection.insertMany([{}, {}]), undefined, refuse(391)],
	['a limit of the cloud', () => collection.insertMany([{}, {}]), undefined, refuse(8000)],
])('a write that fails by %s tells whether a part may be done', async (_, write, effect, disturbance) => {
	// The text "(" serves twice: it is no number for $inc and $round, and no complete pattern for
	// $regexMatch. Its document is inserted last, after those that the same writes can handle.
	await collection.insertOne({ _id: 4, a: '(' });
	const before = await all();
	// Set after the insert above, which would otherwise meet it. Both names are disturbed though a
	// row may use just one, so what is left over is removed when the test ends and can't reach the
	// next one.
	if (disturbance) for (const name of ['insert', 'delete']) onTestFinished(deployment.disturb(name, disturbance));
	const error: FailedWrite = await write().then(
		() => expect.unreachable(),
		failure => failure,
	);
	// The message of the error is shown if the comparison fails, which tells what the server
	// really objected to.
	expect(error.effect, error.message).toBe(effect);
	const isChanged = JSON.stringify(await all()) !== JSON.stringify(before);
	// Without a disturbance the data can be asked: it must have changed exactly when the error
	// says "part". A disturbed answer is made up and needn't agree with what is stored, so it
	// isn't compared.
	if (!disturbance) expect(isChanged).toBe(effect === 'part');
});
