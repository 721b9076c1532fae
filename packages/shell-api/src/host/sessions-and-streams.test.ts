/*
 * Runs sessions, change streams and stream processor sampling through the shell against a
 * deployment that these tests start themselves. One deployment and one shell serve all tests, so
 * before each test the crew collection and the list of printed values are emptied. The deployment
 * is also used past the shell: it reads stored documents directly, records the commands it
 * receives and gives prepared answers to named commands. Such an answer has to be set before the
 * call that should meet it, and several for one command are used in the order they were set.
 */
import { inspect } from 'node:util';
import type { Document } from '@gannet/bson';
import { type Deployment, startDeployment } from '@gannet/test-deployment/host';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { startShell, type TestShell } from './test-shell';

let deployment: Deployment;
let shell: TestShell;
let crew: TestShell['context'];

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
	// The array is emptied in place, so whoever holds it goes on with the same list.
	shell.printed.length = 0;
});

test('what happens in a session is seen by others when its transaction is committed', async () => {
	const session = shell.context.db.getVelto().startSession();
	// The detour over getSiblingDB checks that the session is carried along: without it the insert
	// below would be seen by crew at once.
	const own = session.getDatabase('test').getSiblingDB('test').crew;
	session.startTransaction();
	await own.insertOne({ _id: 1 });
	// The session counts its own uncommitted insert, 1, while crew reads outside the session and
	// still counts 0.
	expect([await own.countDocuments({}), await crew.countDocuments({})]).toEqual([1, 0]);
	await session.commitTransaction();
	expect(await crew.countDocuments({})).toBe(1);

	session.startTransaction();
	// Here the session comes as an option to a collection that doesn't belong to it. Were the
	// option ignored, the abort would leave the document and the count would be 2.
	await crew.insertOne({ _id: 3 }, { session });
	await session.abortTransaction();
	expect(await crew.countDocuments({})).toBe(1);
	await expect(crew.insertOne({}, { session: session.id })).rejects.toThrow(
		'"session" must be what startSession() gives',
	);

	// An error in the callback gives up the transaction and is passed on to the caller, so
	// document 2 must not remain and the count stays 1.
	const failing = session.withTransaction(async () => {
		await own.insertOne({ _id: 2 });
		throw new Error('changed my mind');
	});
	await expect(failing).rejects.toThrow('changed my mind');
	expect(await crew.countDocuments({})).toBe(1);
	expect(await shell.show(session)).toEqual(session.id);
	// Node's inspect stops at depth 2 by default. Going to 20 lets nested objects show, so nothing
	// with 'servers' hides below the cut.
	expect(inspect(session, { depth: 20 })).not.toContain('servers');
	await session.endSession();
	await expect(own.findOne()).rejects.toThrow('session');
});

const change = { $set: { rank: 9 } };
/**
 * The findOneAnd methods and findAndModify give the document as it was before the change, so rank
 * is still 1 and not 9.
 */
const known = { _id: expect.anything(), rank: 1 };
/**
 * Run as one bulk, the insertion adds a document and the deletion takes one that was there before.
 * That makes two changed ids; deleting the new one would make none.
 */
const [insertion, deletion] = [{ insertOne: { document: {} } }, { deleteOne: { filter: {} } }];

test.each<[name: string, args: unknown[], says: Document, changes: number]>([
	['insertOne', [{}], { insertedId: expect.anything() }, 1],
	['insertMany', [[{}, {}]], { insertedIds: { 1: expect.anything() } }, 2],
	['insert', [[{}, {}]], { insertedIds: { 1: expect.anything() } }, 2],
	['updateOne', [{}, change], { modifiedCount: 1 }, 1],
	['updateMany', [{}, change], { modifiedCount: 3 }, 3],
	['update', [{}, change, { multi: true }], { modifiedCount: 3 }, 3],
	['replaceOne', [{}, { name: 'Ann' }], { modifiedCount: 1 }, 1],
	['findOneAndUpdate', [{}, change], known, 1],
	['findOneAndReplace', [{}, { name: 'Ann' }], known, 1],
	['findOneAndDelete', [{}], known, 1],
	['findAndModify', [{ query: {}, update: change }], known, 1],
	['deleteOne', [{}], { deletedCount: 1 }, 1],
	['deleteMany', [{}], { deletedCount: 3 }, 3],
	['remove', [{}], { deletedCount: 3 }, 3],
	['bulkWrite', [[insertion, deletion]], { insertedCount: 1, deletedCount: 1 }, 2],
])(
	'%s changes as many documents as it says, and none when its transaction is given up',
	async (name, args, says, changes) => {
		// Reads past the shell, so the check doesn't rest on the code under test. Each document
		// becomes a text under its id, which makes two states easy to compare.
		const stored = async (): Promise<Map<string, string>> => {
			const { cursor } = await deployment.run('test', { find: 'crew' });
			return new Map(cursor.firstBatch.map((document: Document) => [String(document._id), JSON.stringify(document)]));
		};
		// Three documents that match {} tell methods that change one document from those that
		// change all three.
		await crew.insertMany([1, 2, 3].map(_id => ({ _id, rank: 1 })));
		const before = await stored();
		const session = shell.context.db.getVelto().startSession();
		session.startTransaction();
		expect(await session.getDatabase('test').crew[name](...args)).toMatchObject(says);
		await session.abortTransaction();
		expect(await stored()).toEqual(before);

		expect(await crew[name](...args)).toMatchObject(says);
		const after = await stored();
		// The ids of both states are needed: an inserted document is missing in before, a deleted
		// one in after, and either way undefined differs from the text on the other side.
		const ids = new Set([...before.keys(), ...after.keys()]);
		expect([...ids].filter(id => before.get(id) !== after.get(id))).toHaveLength(changes);
		await session.endSession();
	},
);

// The short wait of 50 ms keeps reads that find no change from holding up the test. A database
// also takes the options in the place of the pipeline.
test.each([
	['a collection', () => crew.watch([], { maxAwaitTimeMS: 50 }), 'crew'],
	['a database', () => shell.context.db.watch({ maxAwaitTimeMS: 50 }), 'test'],
	['everything', () => shell.context.db.getVelto().watch([], { maxAwaitTimeMS: 50 }), 'veltodb://'],
])('no change of %s is missed once it is watched', async (_, watch, name) => {
	// The three inserts follow only after the stream is open, and before its first read, so all of
	// them have to turn up in it.
	const stream = await watch();
	await crew.insertMany([{ _id: 1 }, { _id: 2 }, { _id: 3 }]);
	expect(await shell.show(stream)).toContain(`ChangeStreamCursor on ${name}`);
	expect((await stream.next()).documentKey).toEqual({ _id: 1 });
	// Taken after event 1, so resuming from it below must give events 2 and 3 again, though this
	// stream reads them too.
	const token = stream.getResumeToken();
	// Watching made the stream the current cursor: it() takes the two events that are left, and
	// itcount() then finds 0.
	expect(await shell.show(shell.context.it())).toMatchObject({ cursorHasMore: false, documents: { length: 2 } });
	expect(await stream.itcount()).toBe(0);
	await stream.close();
	expect(stream.isClosed()).toBe(true);
	await expect(shell.context.it()).rejects.toThrow('ChangeStreamCursor is closed');
	await expect(stream.tryNext()).rejects.toThrow('Cannot call tryNext on closed cursor');
	// These throw at once instead of returning a rejected promise, hence the wrapping function.
	for (const method of ['map', 'forEach', 'toArray', 'objsLeftInBatch', 'isExhausted']) {
		expect(() => stream[method](), method).toThrow(method === 'isExhausted' ? 'use isClosed' : `call ${method}`);
	}

	const seen: Document[] = [];
	const later = await crew.watch([], { resumeAfter: token, maxAwaitTimeMS: 50 });
	// The loop has to end by itself once a wait brings no further change, or the test would hang
	// here.
	for await (const event of later) seen.push(event);
	expect(seen).toHaveLength(2);
	await later.close();
});

test('a change that happens while the stream opens is kept', async () => {
	// The event comes with the very answer that opens the cursor, before any further read.
	const event = { _id: { _data: '1' }, operationType: 'insert' };
	deployment.disturb('aggregate', { answer: { cursor: { id: 0, ns: 'test.crew', firstBatch: [event] } } });
	const stream = await crew.watch();
	// hasNext() must not use up the event, as next() has to return the same one.
	expect([await stream.hasNext(), await stream.next()]).toEqual([true, event]);
	expect(shell.printed).toContainEqual(expect.stringContaining('hasNext will block'));
});

test('a sample is shown until the processor ends, and an interruption drops what was made for it', async () => {
	const { sp } = shell.context;
	const received = deployment.record();
	const names = () => received.map(({ name }) => name).filter(name => name.endsWith('StreamProcessor'));
	const started = { answer: { name: 'temporary', cursorId: 5 } };
	// Ten answers are more than enough for the three drops of this test, one for each run of
	// process.
	deployment.disturb('dropStreamProcessor', { answer: {}, times: 10 });
	deployment.disturb('processStreamProcessor', started);
	// A cursorId other than 0 asks for another round, and 0 ends the sampling, so two requests
	// bring three messages.
	deployment.disturb('getMoreSampleStreamProcessor', { answer: { cursorId: 5, messages: [{ a: 1 }, { a: 2 }] } });
	deployment.disturb('getMoreSampleStreamProcessor', { answer: { cursorId: 0, messages: [{ a: 3 }] } });
	expect(await sp.process([{ $source: {} }])).toBeUndefined();
	expect(shell.printed).toEqual([{ a: 1 }, { a: 2 }, { a: 3 }]);
	const sampled = ['processStreamProcessor', 'getMoreSampleStreamProcessor', 'getMoreSampleStreamProcessor'];
	expect(names()).toEqual([...sampled, 'dropStreamProcessor']);

	// Both sample answers are used up, so the next request fails as an unknown command. process()
	// returns that failure instead of throwing it, and still drops the processor.
	deployment.disturb('processStreamProcessor', started);
	expect(await sp.process([{ $source: {} }])).toMatchObject({ ok: 0, codeName: 'CommandNotFound' });
	expect(names().at(-1)).toBe('dropStreamProcessor');

	received.length = 0;
	deployment.disturb('processStreamProcessor', started);
	// Empty rounds with a live cursorId would keep the sampling going, so only the interruption
	// can end it.
	deployment.disturb('getMoreSampleStreamProcessor', { answer: { cursorId: 5, messages: [] }, times: 10 });
	const running = sp.process([{ $source: {} }]);
	await expect.poll(names).toContain('getMoreSampleStreamProcessor');
	// The expectation is attached before the interruption, so the rejection already has a handler
	// when it comes.
	const end = expect(running).rejects.toThrow('execution was interrupted');
	await shell.state.onInterruptExecution();
	await end;
	await shell.state.onResumeExecution();
	// The drop is sent although the execution was interrupted, and no second sample request goes
	// out.
	expect(names()).toEqual(['processStreamProcessor', 'getMoreSampleStreamProcessor', 'dropStreamProcessor']);
});
