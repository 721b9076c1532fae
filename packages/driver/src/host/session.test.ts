/*
 * Runs sessions and transactions against a test deployment, once as a replica set and once behind
 * a router. The tests look at the data, at the errors and at the commands that the deployment has
 * recorded. With `disturb` they make it fail, delay or drop the answer to a named command. Client,
 * collection and deployment are shared within a topology, so each test starts from one document
 * and a new record, and has to finish its transactions.
 */
import { type Deployment, type Disturbance, startDeployment } from '@gannet/test-deployment/host';
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import type { FailedWrite } from '../write-effect';
import { VeltoClient } from './client';
import type { Collection } from './collection';

describe.each(['replicaSet', 'router'] as const)('on a %s', topology => {
	let deployment: Deployment;
	let client: VeltoClient;
	let collection: Collection;
	let received: ReturnType<Deployment['record']>;

	beforeAll(async () => {
		deployment = await startDeployment({ topology });
		// Transactions have to work even though the client as a whole prefers secondaries.
		client = await new VeltoClient(deployment.connectionString, { readPreference: 'secondaryPreferred' }).connect();
		collection = client.db('db').collection('c');
	});
	afterAll(async () => {
		await client.close();
		await deployment.close();
	});
	beforeEach(async () => {
		await collection.deleteMany({});
		await collection.insertOne({ _id: 1, n: 0 });
		// Starts after the clean-up, so the record begins with the test's own commands.
		received = deployment.record();
	});
	// Leaves out the greetings, which may arrive at any time and would upset exact comparisons.
	const sent = () => received.map(({ name }) => name).filter(name => !['hello', 'ismaster'].includes(name));

	test('a transaction is committed as a whole or not at all', async () => {
		const session = client.startSession();
		session.startTransaction({ readConcern: { level: 'snapshot' } });
		await collection.updateOne({ _id: 1 }, { $inc: { n: 1 } }, { session });
		expect(await collection.findOne({ _id: 1 }, { session })).toMatchObject({ n: 1 });
		// Read without the session, so it must not see the open transaction's change.
		expect(await collection.findOne({ _id: 1 })).toMatchObject({ n: 0 });
		await session.commitTransaction();
		expect(await collection.findOne({ _id: 1 })).toMatchObject({ n: 1 });
		const [update, find] = received.map(({ command }) => command);
		expect(update).toMatchObject({ startTransaction: true, autocommit: false, readConcern: { level: 'snapshot' } });
		// The same session id and number tie the read to the transaction; the flag that starts one
		// belongs to its first command alone.
		expect(find).toMatchObject({ autocommit: false, lsid: update?.lsid, txnNumber: update?.txnNumber });
		expect(find).not.toHaveProperty('startTransaction');

		session.startTransaction();
		await collection.insertMany([{ _id: 2 }, { _id: 3 }], { session });
		await session.abortTransaction();
		expect(await collection.countDocuments()).toBe(1);
		await session.endSession();
		await expect(collection.findOne({}, { session })).rejects.toThrow('Use of expired sessions is not permitted');
		// Operations reject their promise, while `startTransaction` throws at once.
		expect(() => session.startTransaction()).toThrow(/^Cannot use a session that has ended$/);
	});

	test('transactions follow each other in one session, and read in several batches', async () => {
		await collection.insertMany([{ _id: 2 }, { _id: 3 }]);
		const session = client.startSession();
		for (const n of [1, 2]) {
			session.startTransaction();
			await collection.updateMany({}, { $set: { n } }, { session });
			// One document per batch makes the cursor ask again, and those later requests must
			// belong to the transaction too.
			const found = await collection.find({}, { session, batchSize: 1 }).toArray();
			expect(found.map(document => document.n)).toEqual([n, n, n]);
			await session.commitTransaction();
		}
		await session.endSession();
	});

	test('a commit that the server refuses fails', async () => {
		const session = client.startSession();
		session.startTransaction();
		await collection.updateOne({}, { $set: { n: 1 } }, { session });
		// Made outside the transaction, to the document it has changed. This write stands, and the
		// commit is what fails.
		await collection.updateOne({}, { $set: { n: 2 } });
		await expect(session.commitTransaction()).rejects.toMatchObject({ code: 112 });
		expect(await collection.findOne()).toEqual({ _id: 1, n: 2 });
		await session.endSession();
	});

	test('a session that reads from a snapshot sees the moment of its first read', async () => {
		const session = client.startSession({ snapshot: true });
		// This read fixes the moment, not the start of the session: the documents inserted next
		// stay unseen by the later reads.
		expect(await collection.find({}, { session }).toArray()).toHaveLength(1);
		await collection.insertMany([{ _id: 2 }, { _id: 3 }]);
		expect(await collection.find({}, { session, batchSize: 1 }).toArray()).toHaveLength(1);
		expect(await collection.distinct('_id', {}, { session })).toEqual([1]);
		await session.endSession();
	});

	test('a commit may have succeeded when its answer was lost or its time was over', async () => {
		const session = client.startSession();
		// Commits one increment while the given disturbances meet the commits in turn, and returns
		// the effect noted on the error. Without an error, or without a note on it, that is
		// undefined.
		const commit = async (...disturbances: Disturbance[]) => {
			session.startTransaction();
			await collection.updateOne({ _id: 1 }, { $inc: { n: 1 } }, { session });
			for (const disturbance of disturbances) deployment.disturb('commitTransaction', disturbance);
			const effect = await session.commitTransaction().catch((error: FailedWrite) => error.effect);
			await session.commitTransaction(); // or the transaction would keep the document from other tests
			return effect;
		};
		const lost: Disturbance = { close: 'after' };
		const aborted: Disturbance = { error: { code: 251, errmsg: 'was aborted' } };
		// The first commit lost its answer and may have worked, so the refusal of the second
		// proves nothing.
		expect(await commit(lost, { error: { code: 13, errmsg: 'not authorized' } })).toBe('unsure');
		expect(await commit({ error: { code: 50, errmsg: 'operation exceeded time limit' } })).toBe('unsure');
		// Here the server says that the transaction was aborted, which settles the matter even
		// after a lost answer.
		expect(await commit(lost, aborted)).toBe(undefined);
		expect(await commit(aborted)).toBe(undefined);
		await session.endSession();
	});

	test('withTransaction commits, unless the callback has ended the transaction itself', async () => {
		const session = client.startSession();
		const result = await session.withTransaction(async () => {
			await collection.updateOne({ _id: 1 }, { $set: { n: 5 } }, { session });
			return 'done';
		});
		expect(result).toBe('done');
		const preview = await session.withTransaction(async () => {
			await collection.updateMany({}, { $set: { n: 6 } }, { session });
			const changed = await collection.find({}, { session }).toArray();
			// With the transaction and the session ended by the callback, nothing is left to
			// commit, yet its return value must still come through.
			await session.abortTransaction();
			await session.endSession();
			return changed;
		});
		expect(preview).toEqual([{ _id: 1, n: 6 }]);
		expect(await collection.findOne()).toEqual({ _id: 1, n: 5 });
		// The single commit is that of the first call; the second call adds just its own abort.
		expect(sent().filter(name => name.endsWith('Transaction'))).toEqual(['commitTransaction', 'abortTransaction']);
	});

	test('a client whose writes ask for no answer has transactions and pipelines that write all the same', async () => {
		const hasty = new VeltoClient(deployment.connectionString, { writeConcern: { w: 0 } });
		const session = hasty.startSession();
		const own = hasty.db('db').collection('c');
		await session.withTransaction(() => own.updateOne({ _id: 1 }, { $set: { n: 7 } }, { session }));
		// The transaction is over, but its session still serves. The copy is read back to show
		// that the pipeline has really written.
		await own.aggregate([{ $out: 'copy' }], { session }).toArray();
		expect(await own.db.collection('copy').findOne()).toEqual({ _id: 1, n: 7 });
		await hasty.close();
	});

	test('withTransaction runs again what may be run again, and gives up on everything else', async () => {
		const session = client.startSession();
		const errorLabels = ['TransientTransactionError'];
		// The label marks the whole transaction as repeatable, so the callback runs a second time.
		deployment.disturb('update', { error: { code: 112, errmsg: 'write conflict', errorLabels } });
		// These two hit the commit. It is repeated alone, without another run of the callback, and
		// the third attempt succeeds.
		deployment.disturb('commitTransaction', { close: 'after' });
		deployment.disturb('commitTransaction', { error: { code: 11602, errmsg: 'the primary steps down' } });
		let runs = 0;
		await session.withTransaction(async () => {
			runs++;
			await collection.updateOne({ _id: 1 }, { $inc: { n: 1 } }, { session });
		});
		expect(runs).toBe(2);
		// Two runs but one increment, as the first run's update had failed.
		expect(await collection.findOne()).toMatchObject({ n: 1 });
		const commits = received.filter(({ name }) => name === 'commitTransaction').map(({ command }) => command);
		// The first commit names no write concern; the repeated ones ask for a majority.
		expect(commits.map(({ writeConcern }) => writeConcern?.w)).toEqual([undefined, 'majority', 'majority']);

		const failure = new Error('changed my mind');
		const failing = session.withTransaction(async () => {
			await collection.deleteMany({}, { session });
			throw failure;
		});
		// An error without a label isn't tried again. The caller gets the very same object, and
		// the deletion is undone.
		await expect(failing).rejects.toBe(failure);
		expect(await collection.countDocuments()).toBe(1);
		await session.endSession();
	});

	test('a write that comes too late for its transaction isn’t made outside of it', async () => {
		const session = client.startSession();
		session.startTransaction();
		// Not awaited, so that the abort below overtakes the update before it is sent. The
		// expectation is attached at once, or the rejection would go unhandled for a while.
		const updating = expect(collection.updateMany({}, { $set: { n: 5 } }, { session })).rejects.toThrow(
			'The transaction ended before the operation was sent',
		);
		await session.abortTransaction();
		await updating;

		let answer = () => {};
		// Holds back the insert's answer until `answer` is called. A promise runs its executor
		// immediately, so `answer` is set by then.
		deployment.disturb('insert', { delay: new Promise<void>(resolve => (answer = resolve)), answer: { n: 1 } });
		session.startTransaction();
		// Two kinds of write need two commands, and the transaction ends between them.
		const pieces = [{ insertOne: { document: { _id: 2 } } }, { deleteMany: { filter: { _id: 1 } } }];
		const writing = expect(collection.bulkWrite(pieces, { session })).rejects.toThrow('The transaction ended before');
		// Aborting earlier would stop the insert itself, not the deletion that follows it.
		await expect.poll(sent).toContain('insert');
		await session.abortTransaction();
		answer();
		await writing;

		session.startTransaction();
		await collection.updateOne({}, { $inc: { n: 1 } }, { session });
		const ending = session.endSession();
		// The session refuses new work as soon as its end has begun, not when it is done.
		await expect(collection.updateOne({}, { $inc: { n: 1 } }, { session })).rejects.toThrow('expired sessions');
		await ending;
		// Neither the deletion nor an increment has reached the document.
		expect(await collection.findOne()).toMatchObject({ n: 0 });
		expect(sent()).toContain('abortTransaction');
	});

	test('a client that is closed gives up its open transactions', async () => {
		const other = new VeltoClient(deployment.connectionString);
		const session = other.startSession();
		session.startTransaction();
		await other.db('db').collection('c').deleteMany({}, { session });
		await other.close();
		// The transaction is aborted before the session is given up.
		expect(sent()).toEqual(['delete', 'abortTransaction', 'endSessions']);
	});

	test('a read in a transaction goes to the primary and says so when it can’t', async () => {
		const session = client.startSession();
		session.startTransaction();
		const reading = collection.findOne({}, { session, readPreference: 'secondary' });
		await expect(reading).rejects.toThrow('Read preference in a transaction must be primary, not: secondary');
		// Refused by the client, with nothing sent to the server.
		expect(sent()).toEqual([]);
		await session.endSession();
	});

	test('of two writes at once in one session none is taken for the other, and none outlasts it', async () => {
		// With a single connection, one of two simultaneous writes has to wait for the other.
		const narrow = new VeltoClient(deployment.connectionString, { maxPoolSize: 1 });
		const session = narrow.startSession();
		const insert = (_id: number) => narrow.db('db').collection('c').insertOne({ _id }, { session });
		// If both carried the same number, the server could take the second for a repetition of
		// the first and skip it.
		await Promise.all([2, 3].map(insert));
		const late = expect(Promise.all([4, 5].map(insert))).rejects.toThrow('The session ended before');
		await session.endSession();
		await late;
		// Documents 1, 2 and 3: neither 4 nor 5 was written after the session's end.
		expect(await collection.countDocuments()).toBe(3);
		await narrow.close();
	});

	test('a session sees what it has written, and its id is not given away while it works', async () => {
		const session = client.startSession();
		await collection.insertOne({ _id: 2 }, { session });
		await collection.findOne({}, { session });
		// A secondary may lag behind, so the read names the time it has to have reached.
		expect(received.at(-1)?.command.readConcern).toEqual({ afterClusterTime: session.operationTime });
		const { id } = session;
		let finish = () => {};
		deployment.disturb('count', { delay: new Promise<void>(resolve => (finish = resolve)) });
		const counting = collection.estimatedDocumentCount({ session });
		await expect.poll(sent).toContain('count');
		// Ends the session while its count still waits for an answer.
		await session.endSession();
		expect(session.id).toEqual(id);
		await collection.findOne();
		// The id is still in use, so another operation must get a different one instead of this
		// one from the pool.
		expect(received.at(-1)?.command.lsid).not.toEqual(id);
		finish();
		await counting;
	});
});
