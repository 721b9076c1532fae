/*
 * Exercises VeltoClient from the outside, against deployments that are started for the tests. A
 * test usually lets a deployment record what it receives, sets with disturb how coming commands of
 * one name are answered, runs an operation, and then compares its outcome with the recorded
 * commands. A disturbance has to be in place before the command that it concerns, so many tests
 * first poll the recorded names until an earlier command has arrived. The tests under 'a client'
 * share one deployment, one client and one recording; the others start their own deployment and
 * use it up.
 */
import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';
import { inspect } from 'node:util';
import { Binary, type Document, ObjectId } from '@gannet/bson';
import { type Deployment, startDeployment } from '@gannet/test-deployment/host';
import { afterAll, beforeAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { CancellationToken } from './cancellation-token';
import { VeltoClient } from './client';

/**
 * Drops the commands of handshakes, monitoring and sign-in, which come at times of their own. What
 * is left can be compared with an exact list of what the operations have sent.
 */
const names = (commands: { name: string }[]) =>
	commands.map(({ name }) => name).filter(name => !['hello', 'ismaster', 'saslStart', 'saslContinue'].includes(name));

// The same steps and results hold for each topology; only the type in the client's description
// differs.
describe.each(['standalone', 'replicaSet', 'router'] as const)('a %s', topology => {
	test('is found, signed in to, read from and left', async () => {
		// The name and password contain characters that separate the parts of an address (: @ /),
		// a space and letters outside ASCII. Signing in works only if they arrive unchanged from
		// the auth option.
		const users = [{ name: 'mé:@/', password: 'pä ss/word' }];
		const deployment = await startDeployment({ topology, users });
		await deployment.run('shop', { insert: 'orders', documents: [1, 2, 3].map(_id => ({ _id })) });
		const received = deployment.record();
		const client = new VeltoClient(deployment.connectionString, {
			auth: { username: 'mé:@/', password: 'pä ss/word' },
		});
		// Nobody calls connect here: the first find opens the connection. The listeners are
		// therefore added before any operation, or serverOpening would be missed.
		const events: string[] = [];
		for (const name of ['serverOpening', 'serverClosed', 'close'] as const) client.on(name, () => events.push(name));

		const orders = client.db('shop').collection('orders');
		// Two documents match and a batch holds one, so the reader has to go on past the first
		// batch to get both.
		expect(await orders.find({ _id: { $gt: 1 } }, { batchSize: 1 }).toArray()).toEqual([{ _id: 2 }, { _id: 3 }]);
		expect(await orders.aggregate([{ $match: { _id: 1 } }]).toArray()).toEqual([{ _id: 1 }]);
		expect(await orders.countDocuments({ _id: { $lt: 3 } })).toBe(2);
		expect(await client.db('shop').listCollections({}, { nameOnly: true }).toArray()).toEqual([
			{ name: 'orders', type: 'collection' },
		]);
		expect(client.topology?.description.type).toBe(
			{ standalone: 'Single', replicaSet: 'ReplicaSetWithPrimary', router: 'Sharded' }[topology],
		);
		await client.close();
		// Closing tells the server which sessions are over, and that has to be the last command,
		// while there is still a connection to send it on.
		expect(names(received).at(-1)).toBe('endSessions');
		expect(events).toEqual(['serverOpening', 'serverClosed', 'close']);
		// After close an operation is refused instead of quietly connecting again, also on a
		// collection object that was made before.
		await expect(orders.findOne()).rejects.toMatchObject({ name: 'VeltoNotConnectedError' });
		await deployment.close();
	});
});

describe('a client', () => {
	// Shared by all tests of this block. A test that disturbs a command many times or adds a
	// listener has to undo that with onTestFinished, or the next tests would meet it.
	let deployment: Deployment;
	let client: VeltoClient;
	let received: ReturnType<Deployment['record']>;

	beforeAll(async () => {
		deployment = await startDeployment();
		client = await new VeltoClient(deployment.connectionString, { heartbeatFrequencyMS: 500 }).connect();
		received = deployment.record();
	});
	afterAll(async () => {
		await client.close();
		await deployment.close();
	});
	beforeEach(async () => {
		// A limit of 0 deletes every match. Each test thus starts with exactly the documents 0 to
		// 9, whatever the one before has left behind.
		await deployment.run('db', { delete: 'c', deletes: [{ q: {}, limit: 0 }] });
		await deployment.run('db', { insert: 'c', documents: Array.from({ length: 10 }, (_, _id) => ({ _id })) });
		// Emptied in place, because the deployment goes on adding to this same array; a new array
		// would stay empty. It comes last so that the two commands above don't count in any case.
		received.length = 0;
	});
	// A function, since the client is set only in beforeAll, after this line has run.
	const collection = () => client.db('db').collection('c');

	test('waits for a server also where the limit is longer than a timer can be', async () => {
		// Node's timers take at most 2,147,483,647 ms and turn anything longer into 1 ms. Passed
		// on as it is, this limit would end the wait almost at once instead of after months.
		const patient = new VeltoClient(deployment.connectionString, { serverSelectionTimeoutMS: 9_999_999_999 });
		await patient.connect();
		await patient.close();
	});

	test('repeats a failed write once, with the same transaction number', async () => {
		const update = () => collection().updateOne({ _id: 1 }, { $inc: { n: 1 } });
		// The server carries out the update and then closes the connection, so the client can't
		// know whether it was done. The same session and transaction number let the server
		// recognise the repeat: n ends at 1, where a second execution would give 2.
		deployment.disturb('update', { close: 'after' });
		expect(await update()).toMatchObject({ matchedCount: 1, modifiedCount: 1 });
		const [first, second, ...others] = received.filter(({ name }) => name === 'update').map(({ command }) => command);
		expect(others).toEqual([]);
		expect(second).toMatchObject({ lsid: first?.lsid, txnNumber: first?.txnNumber });
		expect(await collection().findOne({ _id: 1 })).toEqual({ _id: 1, n: 1 });

		// Now the repeat fails too. The error has to reach the caller after exactly two tries,
		// with no third.
		deployment.disturb('update', { times: 2, close: 'before' });
		received.length = 0;
		await expect(update()).rejects.toMatchObject({ name: 'VeltoNetworkError' });
		expect(names(received)).toEqual(['update', 'update']);
	});

	test('repeats a failed read once, and what can’t be repeated never', async () => {
		const error = { code: 11600, codeName: 'InterruptedAtShutdown', errmsg: 'going down' };
		deployment.disturb('find', { error });
		expect(await collection().find().toArray()).toHaveLength(10);
		deployment.disturb('find', { error: { code: 2, codeName: 'BadValue', errmsg: 'bad value' } });
		await expect(collection().find().toArray()).rejects.toMatchObject({
			name: 'VeltoServerError',
			code: 2,
			codeName: 'BadValue',
			message: 'bad value',
		});
		deployment.disturb('update', { close: 'before' });
		await expect(collection().updateMany({}, { $set: { m: 1 } })).rejects.toMatchObject({ name: 'VeltoNetworkError' });
		// The two first finds are the one that failed at shutdown and its repeat. The third met a
		// bad value, which would fail again in the same way. The single update is the updateMany,
		// which isn't repeated even after a network error.
		expect(names(received)).toEqual(['find', 'find', 'find', 'update']);
	});

	test('a command that only waited for a connection outlives the one that broke', async () => {
		const limited = new VeltoClient(deployment.connectionString, { maxPoolSize: 2 });
		const update = () =>
			limited
				.db('db')
				.collection('c')
				.updateMany({ _id: 1 }, { $set: { m: 1 } });
		// Leaves one connection open and ready before the disturbance is set, so that the broken
		// connection is one that the pool already had.
		await update();
		deployment.disturb('update', { close: 'before' });
		const results = await Promise.allSettled(Array.from({ length: 50 }, update));
		// An updateMany isn't repeated, so each one that was on its way over a broken connection
		// is rejected. With two connections that can be two commands at most; the other 48 were
		// only queued and have to go through on a connection opened later.
		expect(results.filter(({ status }) => status === 'rejected').length).toBeLessThanOrEqual(2);
		await limited.close();
	});

	test('a server that keeps failing is asked again less and less often', async () => {
		const error = { code: 11600, codeName: 'InterruptedAtShutdown', errmsg: 'going down' };
		// What disturb returns ends the disturbance. Without it the many failures left over would
		// hit the finds of the next tests.
		onTestFinished(deployment.disturb('find', { times: 9999, error }));
		const find = (timeoutMS: number) => collection().find({}, { timeoutMS }).toArray();
		await expect(find(300)).rejects.toMatchObject({ name: 'VeltoOperationTimeoutError' });
		// The server answers with its error immediately, so repeats without growing pauses would
		// come to far more than 15 within 300 ms.
		expect(names(received).length).toBeLessThan(15);
		// With a limit of 0 the server's own error comes out instead of a timeout. The disturbance
		// would last for 9999 finds, so it is the client that stops repeating.
		await expect(find(0)).rejects.toThrow('going down');
	});

	test('only a refusal of transaction numbers leads to advice about retries', async () => {
		const update = () => collection().updateOne({ _id: 1 }, { $set: { m: 1 } });
		// Both refusals have the same code and the same codeName. Only the text tells them apart,
		// so the advice has to depend on it and must not cover up the message about the view.
		const refuse = (errmsg: string) =>
			deployment.disturb('update', { error: { code: 20, codeName: 'IllegalOperation', errmsg } });
		refuse('Transaction numbers are only allowed on a replica set member or router');
		await expect(update()).rejects.toThrow('Please add retryWrites=false to your connection string.');
		refuse('Cannot write to a view');
		await expect(update()).rejects.toThrow('Cannot write to a view');
	});

	test('tells of a write that didn’t spread as far as it should', async () => {
		const writeConcernError = { code: 64, codeName: 'WriteConcernFailed', errmsg: 'waited too long' };
		// With reply the server does its work and the given fields are added to its own reply: the
		// result still says n: 1, and the document has to be deleted below. With answer the given
		// object stands in for the whole reply.
		deployment.disturb('insert', { reply: { writeConcernError } });
		await expect(collection().insertOne({ _id: 'w' })).rejects.toMatchObject({
			name: 'VeltoWriteConcernError',
			code: 64,
			result: { n: 1 },
		});
		await collection().deleteOne({ _id: 'w' });

		const writeErrors = [{ index: 0, code: 11000, errmsg: 'there already' }];
		deployment.disturb('insert', { answer: { ok: 1, n: 0, writeErrors, writeConcernError } });
		// When a reply holds both kinds of error, the write error wins: the code is 11000 and not
		// 64, because a document that wasn't written matters more than how far it has spread.
		await expect(collection().insertOne({ _id: 'w' })).rejects.toMatchObject({ code: 11000, message: 'there already' });
	});

	test('gives a listener what isn’t confirmed once it can’t be tried again', async () => {
		const writeConcernError = { code: 91, errmsg: 'shutting down' };
		const unconfirmed: string[] = [];
		const listener = ({ error }: { error: Error }) => unconfirmed.push(error.message);
		client.on('writeUnconfirmed', listener);
		onTestFinished(() => void client.off('writeUnconfirmed', listener));
		// The label marks the error as one that a repeat may cure. Unlike the error of the test
		// before, it doesn't reject the write: the operation gives its result, and the listener
		// hears of the doubt.
		const reply = { writeConcernError, errorLabels: ['RetryableWriteError'] };
		deployment.disturb('insert', { reply });
		await collection().insertOne({ _id: 'w' });
		// One disturbed reply: the repeat succeeds, so the listener hears nothing. With two
		// disturbed replies below, the repeat fails as well and the listener is told once, not
		// once per try.
		expect([names(received), unconfirmed]).toEqual([['insert', 'insert'], []]);
		deployment.disturb('delete', { times: 2, reply });
		expect(await collection().deleteOne({ _id: 'w' })).toMatchObject({ deletedCount: 1 });
		expect(unconfirmed).toEqual(['shutting down']);
	});

	test('ends a cursor on the server that holds it', async () => {
		const cursor = collection().find({}, { batchSize: 2 });
		expect(await cursor.next()).toEqual({ _id: 0 });
		// The first batch brought the documents 0 and 1, and next has taken 0.
		expect(cursor.bufferedCount()).toBe(1);
		const { id } = cursor;
		await cursor.close();
		expect(cursor.closed).toBe(true);
		// Closing also drops the document 1 that was still in the buffer; a closed cursor answers
		// null, as at its end.
		expect(await cursor.next()).toBe(null);
		expect(names(received)).toEqual(['find', 'killCursors']);
		expect(received.at(-1)?.command.cursors).toEqual([id]);

		received.length = 0;
		// Leaving the loop early calls the iterator's return, which has to close the cursor. The
		// find brings 0 and 1, one getMore brings 2 and 3, and the break at 3 leads to killCursors
		// instead of another getMore.
		for await (const { _id } of collection().find({}, { batchSize: 2 })) if (_id === 3) break;
		expect(names(received)).toEqual(['find', 'getMore', 'killCursors']);
	});

	test('ends a cursor whose reader fails or gives up between two batches', async () => {
		const fail = () => {
			throw new Error('no good');
		};
		// The mapping fails on the first document, with eight more still on the server. toArray
		// has to close the cursor before it passes the error on, since the caller has no cursor
		// object to close.
		await expect(collection().find({}, { batchSize: 2 }).map(fail).toArray()).rejects.toThrow('no good');
		expect(names(received)).toEqual(['find', 'killCursors']);

		received.length = 0;
		const controller = new AbortController();
		const cursor = collection().find({}, { batchSize: 1, signal: controller.signal });
		// Takes the only document of the batch, so the abort comes while no command is running and
		// the cursor is open only on the server.
		await cursor.next();
		controller.abort();
		await expect(cursor.next()).rejects.toMatchObject({ name: 'AbortError' });
		// The rejection doesn't wait for killCursors to arrive, hence the poll. The session of the
		// cursor must be given back too, or the client's set of sessions would keep growing.
		await expect.poll(() => names(received)).toEqual(['find', 'killCursors']);
		expect(client.sessions.size).toBe(0);
	});

	test('loses no documents when some are made into null', async () => {
		const cursor = collection().find({ _id: { $lt: 5 } }, { batchSize: 3 });
		// A null from next means the end of a cursor, so a null made by the mapping could be taken
		// for it. The documents 0 to 4 come as batches of three and two, and the very first
		// becomes null; a reader that stopped there would give an empty array.
		expect(await cursor.map(({ _id }) => (_id % 2 ? _id : null)).toArray()).toEqual([null, 1, null, 3, null]);
	});

	test('counts by the same rules as it finds', async () => {
		await collection()
			.find({}, { collation: { locale: 'de' } })
			.count();
		// What was set on the find has to go along with the count, since another collation can
		// match other documents.
		expect(received.at(-1)?.command).toMatchObject({ count: 'c', collation: { locale: 'de' } });
	});

	test('gives documents as the server sent them when asked for bytes', async () => {
		const [bytes] = await collection().find({ _id: 5 }, { raw: true }).toArray();
		expect(bytes).toBeInstanceOf(Uint8Array);
		// The BSON of { _id: 5 }: 4 bytes for the length, 1 for the type, 4 for the name with its
		// closing zero, 4 for the number and 1 for the end, which makes 14.
		expect(bytes).toHaveLength(14);
	});

	test('an abort ends the wait at once and leaves connections and sessions in order', async () => {
		const controller = new AbortController();
		const reason = new Error('no longer wanted');
		// This answer never comes, so only the abort can end the read. The poll below makes sure
		// that the find is really on its way by then.
		deployment.disturb('find', { delay: new Promise(() => {}) });
		const reading = collection().find({}, { signal: controller.signal }).toArray();
		await expect.poll(() => names(received)).toEqual(['find']);
		controller.abort(reason);
		// Compared with toBe: the caller gets the very object passed to abort, not a wrapper or a
		// copy.
		await expect(reading).rejects.toBe(reason);
		expect(client.sessions.size).toBe(0);
		const limited = new VeltoClient(deployment.connectionString, { maxPoolSize: 1 });
		const { signal } = new AbortController();
		// The signal is never aborted here. The pool has a single connection, so the count after
		// it gets through only if a read with a signal gives its connection back.
		expect(await limited.db('db').collection('c').find({}, { signal }).toArray()).toHaveLength(10);
		expect(await limited.db('db').collection('c').countDocuments()).toBe(10);
		await limited.close();
		expect(received.find(({ name }) => name === 'find')?.command.lsid).not.toEqual(received.at(-2)?.command.lsid);
	});

	test('finds its way back after the servers were away', async () => {
		deployment.refuseConnections();
		const reading = collection().findOne({ _id: 5 });
		// The servers may come back only after the client has noticed that they were gone.
		// Otherwise the read could succeed without ever having waited.
		await expect.poll(() => client.topology?.description.hasKnownServers).toBe(false);
		deployment.refuseConnections(false);
		expect(await reading).toMatchObject({ _id: 5 });
	});

	test('keeps to the time that a call is given', async () => {
		onTestFinished(deployment.disturb('find', { times: 5, delay: new Promise(() => {}) }));
		const start = performance.now();
		await expect(collection().find({}, { timeoutMS: 100 }).toArray()).rejects.toMatchObject({
			name: 'VeltoOperationTimeoutError',
		});
		// A loose upper bound for slow machines; the point is that the call doesn't wait for an
		// answer that never comes.
		expect(performance.now() - start).toBeLessThan(2000);
		const sent = received.find(({ name }) => name === 'find')?.command;
		// The server is told a limit as well, no longer than the caller's. If the field were
		// absent, Number would give NaN, and the comparison would fail too.
		expect(Number(sent?.maxTimeMS)).toBeLessThanOrEqual(100);
		// Here the limit is the server's: its error with code 50 is passed on as it is, not turned
		// into the client's own timeout error.
		await expect(collection().find({}, { maxTimeMS: 20 }).toArray()).rejects.toMatchObject({ code: 50 });
	});

	test('shares its connections and opens no more than it may', async () => {
		const limited = new VeltoClient(deployment.connectionString, { maxPoolSize: 2 });
		const answers = Array.from({ length: 20 }, (_, index) =>
			limited
				.db('db')
				.collection('c')
				.findOne({ _id: index % 10 }),
		);
		// Each answer has to match its own question: the index 13 asked for the document 3.
		// Replies that got mixed up on the shared connections would show here.
		expect((await Promise.all(answers)).map(document => document?._id)).toEqual(
			Array.from({ length: 20 }, (_, index) => index % 10),
		);
		// Exactly two: both connections are put to use for the 20 reads, and no third is opened.
		expect(new Set(received.filter(({ name }) => name === 'find').map(({ connectionId }) => connectionId)).size).toBe(
			2,
		);
		await limited.close();
	});

	test('tells listeners of commands, but not what is secret in them', async () => {
		const watched = new VeltoClient(deployment.connectionString, { monitorCommands: true });
		const events: Document[] = [];
		watched.on('commandStarted', ({ command }) => events.push(command));
		watched.on('commandSucceeded', ({ reply }) => events.push(reply as Document));
		watched.on('commandFailed', ({ failure, commandName }) => events.push({ commandName, failure: failure.message }));
		const db = watched.db('db');
		await db.collection('c').findOne({ _id: 5 });
		// Whether the server accepts these commands doesn't matter, only what the listeners are
		// told, so a rejection is swallowed.
		await db.command({ createUser: 'a', pwd: 'secret', roles: [] }).catch(() => {});
		await db.command({ nonsense: 1 }).catch(() => {});
		await watched.close();
		const find = events.find(event => event.find);
		expect(find).toMatchObject({ find: 'c', filter: { _id: 5 }, $db: 'db' });
		expect(events.find(event => event.cursor)?.cursor.firstBatch).toMatchObject([{ _id: 5 }]);
		// JSON.stringify throws on a bigint, so these are turned into text first. Searching the
		// text of all events at once finds the password wherever it might turn up: in a command, a
		// reply or a failure.
		expect(JSON.stringify(events, (_, value) => (typeof value === 'bigint' ? String(value) : value))).not.toContain(
			'secret',
		);
		expect(events.some(({ commandName }) => commandName === 'nonsense')).toBe(true);
	});
});

test('a refused connection is known within milliseconds, and told when the time is up', async () => {
	// Port 0 lets the system pick a free port. Once the listener is closed again, nobody answers
	// there and a connection to it is refused.
	const listener = createServer().listen(0, '127.0.0.1');
	await new Promise(resolve => listener.once('listening', resolve));
	const { port } = listener.address() as { port: number };
	await new Promise(resolve => listener.close(resolve));
	const client = new VeltoClient(`veltodb://127.0.0.1:${port}/`, { serverSelectionTimeoutMS: 300 });
	const failed = new Promise<Document>(resolve => client.once('serverHeartbeatFailed', resolve));
	// The expectation is attached right away and awaited later. The test waits for another event
	// in between, and a rejection without a handler in that time would count as unhandled.
	const connecting = expect(client.connect()).rejects.toMatchObject({
		name: 'VeltoServerSelectionError',
		cause: { name: 'VeltoNetworkError', cause: { code: 'ECONNREFUSED' } },
	});
	const { failure, connectionId } = await failed;
	expect(failure.message).toContain('ECONNREFUSED');
	// The description still exists while connect is trying. After it has failed, the topology is
	// gone, and a later command starts a new attempt that ends in the same kind of error.
	expect(client.topology?.description.servers.has(connectionId)).toBe(true);
	await connecting;
	expect(client.topology).toBe(undefined);
	await expect(client.db().command({ ping: 1 })).rejects.toMatchObject({ name: 'VeltoServerSelectionError' });
	await client.close();
});

test('a wrong name of the replica set is told at once', async () => {
	const deployment = await startDeployment();
	// The host answers but belongs to another set, so the reason is known without running into the
	// time limit. The message names the set that was asked for.
	const client = new VeltoClient(deployment.connectionString, { replicaSet: 'other' });
	await expect(client.connect()).rejects.toMatchObject({
		name: 'VeltoServerSelectionError',
		message: 'None of the hosts belongs to the replica set other',
	});
	await deployment.close();
});

test('of several hosts in one address, those that each stand alone are refused', async () => {
	const [first, second, set] = await Promise.all([
		startDeployment({ topology: 'standalone' }),
		startDeployment({ topology: 'standalone' }),
		startDeployment(),
	]);
	const addressOf = ({ servers }: Deployment) => servers[0]?.address as string;
	const connect = async (...hosts: string[]) => {
		// An array in a template string is joined with commas, which is how an address lists
		// several hosts.
		const client = await new VeltoClient(`veltodb://${hosts}/`).connect();
		const { type } = client.topology?.description ?? {};
		await client.close();
		return type;
	};
	const alone = addressOf(first);
	await expect(connect(alone, addressOf(second))).rejects.toMatchObject({
		name: 'VeltoServerSelectionError',
		message: 'Each host stands alone: connect to one of them.',
	});
	// The same address twice is one host. With localhost in the next check the two texts differ,
	// but the same server answers both, so this isn't refused either.
	expect(await connect(alone, alone)).toBe('Single');
	expect(await connect(alone, alone.replace('127.0.0.1', 'localhost'))).toBe('Single');
	// A replica set among the hosts settles the matter: the two that stand alone are left out
	// instead of causing an error.
	expect(await connect(alone, addressOf(second), addressOf(set))).toBe('ReplicaSetWithPrimary');
	await Promise.all([first, second, set].map(deployment => deployment.close()));
});

test('a host that belonged to no replica set for a while is asked again', async () => {
	const alone = await startDeployment({ topology: 'standalone' });
	const client = new VeltoClient(alone.connectionString, { replicaSet: 'rs0' });
	const ping = () => client.db().command({ ping: 1 });
	// Twice, because the first failure must not leave the client in a state where the next command
	// fails in another way or hangs.
	for (let i = 0; i < 2; i++) await expect(ping()).rejects.toThrow('None of the hosts belongs to the replica set rs0');
	await alone.close();
	// The new deployment takes over the port of the old one, so the client, whose address never
	// changes, finds the set rs0 there.
	const deployment = await startDeployment({ port: Number(alone.servers[0]?.address.split(':')[1]) });
	expect(await ping()).toMatchObject({ ok: 1 });
	await client.close();
	await deployment.close();
});

test('the first operations each wait for the server that they need, and end nothing if there is none', async () => {
	const deployment = await startDeployment({ members: 2 });
	// Without a primary the insert finds no server, while a read from a secondary can go ahead at
	// the same time.
	deployment.elect(undefined);
	const client = new VeltoClient(deployment.connectionString, { serverSelectionTimeoutMS: 200 });
	const collection = client.db('db').collection('c');
	let answer = () => {};
	// The promise runs its function at once, so answer is the real resolve from here on. The read
	// stays open until the test calls it.
	deployment.disturb('find', { delay: new Promise<void>(resolve => (answer = resolve)) });
	const writing = collection.insertOne({ _id: 1 });
	const reading = collection.findOne({}, { readPreference: 'secondary' });
	await expect(writing).rejects.toMatchObject({ name: 'VeltoServerSelectionError' });
	// Only now, after the insert has failed, does the read get its answer. Had the failed write
	// closed the connections or the topology, the read would have been lost with it.
	answer();
	expect(await reading).toBe(null);
	deployment.elect(0);
	await collection.insertOne({ _id: 1 });
	await client.close();
	await deployment.close();
});

test('whether the servers are too old for something is seen once they are known', async () => {
	const deployment = await startDeployment({ members: 2, version: '4.4.29' });
	for (const readPreference of ['primary', 'secondary'] as const) {
		const client = new VeltoClient(deployment.connectionString, { readPreference });
		const collection = client.db('db').collection('c');
		const session = client.startSession({ snapshot: true });
		// The client isn't connected yet when the read starts, so it can't be refused on the spot.
		// The refusal comes once the version is known, and must not spoil the aggregation that
		// starts alongside.
		const reading = expect(collection.findOne({}, { session })).rejects.toThrow('require VeltoDB 5.0 or later');
		await collection.aggregate([{ $out: 'copy' }]).toArray();
		await reading;
		await client.close();
	}
	await deployment.close();
});

test('a client goes on with a deployment that was set up anew at its address', async () => {
	const first = await startDeployment();
	// These elections put the first deployment further on than the one that replaces it later. The
	// client must not reject the new primary because it has already seen a later state.
	for (let i = 0; i < 3; i++) first.elect(0);
	const port = Number(first.servers[0]?.address.split(':')[1]);
	const options = { serverSelectionTimeoutMS: 700, heartbeatFrequencyMS: 50, minHeartbeatFrequencyMS: 50 };
	const client = new VeltoClient(first.connectionString, options);
	const read = () => client.db('db').collection('c').findOne();
	await read();
	await first.close();

	// A server begins on its own, before somebody makes it the first member of its set.
	const alone = await startDeployment({ topology: 'standalone', port });
	// The server at the address now stands alone, so the client finds nothing that it may read
	// from, and the error names the set that it came from. Yet it must keep asking: the read below
	// succeeds on the same client.
	await expect(read()).rejects.toThrow('no longer belongs to the replica set rs0. Disconnect and connect again.');
	await alone.close();

	const second = await startDeployment({ port });
	expect(await read()).toBe(null);
	await client.close();
	await second.close();
});

test.each(['replicaSet', 'router'] as const)(
	'a client forgets the time of a %s that was set up anew: the new servers lack the keys that have signed it',
	async topology => {
		const users = [{ name: 'me', password: 'sesame' }];
		const first = await startDeployment({ topology, users });
		// Puts the time of the first deployment ahead, so that what the client and the session
		// remember lies in the future for the second one.
		first.advance(3_600_000);
		const port = Number(first.servers[0]?.address.split(':')[1]);
		const auth = { username: 'me', password: 'sesame' };
		const client = new VeltoClient(first.connectionString, {
			auth,
			heartbeatFrequencyMS: 50,
			minHeartbeatFrequencyMS: 50,
		});
		const collection = client.db('db').collection('c');
		const session = client.startSession();
		// Gives the session a point in time that its next read has to come after.
		await collection.insertOne({ _id: 1 }, { session });
		await first.close();

		const second = await startDeployment({ topology, users, port });
		const received = second.record();
		expect(await collection.find({}, { session }).toArray()).toEqual([]);
		await collection.insertOne({ _id: 1 });
		// One command may still ask for the old time, since the client learns only from the new
		// servers that it is void. Afterwards neither the read in the session nor the insert may
		// carry it.
		expect(received.filter(({ command }) => command.readConcern?.afterClusterTime)).toHaveLength(1);
		await client.close();
		await second.close();
	},
);

test('a client and its objects can be printed without the password', async () => {
	const auth = { username: 'me', password: 'sesame' };
	const deployment = await startDeployment({ users: [{ name: 'me', password: 'sesame' }] });
	const client = new VeltoClient(deployment.connectionString, { auth });
	Object.defineProperty(client, 'options', { enumerable: false }); // as callers do
	const cursor = client.db('db').collection('c').find();
	await cursor.next();
	// The default depth of inspect is 2, which would hide a password held further down. The cursor
	// has already run, so it also shows what it holds once it is in use.
	for (const shown of [client, cursor, client.startSession()]) {
		expect(inspect(shown, { depth: 9 })).not.toContain('sesame');
	}
	await client.close();
	await deployment.close();
});

test('a server that falls silent while a client signs in blocks no other try and ends no command', async () => {
	const auth = { username: 'me', password: 'sesame' };
	const deployment = await startDeployment({ users: [{ name: 'me', password: 'sesame' }] });
	// Only one connection may be set up at a time, so a sign-in that hangs takes up the only place
	// until its 300 ms are over.
	const client = new VeltoClient(deployment.connectionString, { auth, maxConnecting: 1, connectTimeoutMS: 300 });
	const collection = client.db('db').collection('c');
	const received = deployment.record();
	let finish = () => {};
	deployment.disturb('update', { delay: new Promise<void>(resolve => (finish = resolve)) });
	const updating = collection.updateMany({}, { $set: { a: 1 } });
	// The update must have its connection before the sign-in is disturbed, or its own sign-in
	// would be the one to hang.
	await expect.poll(() => names(received)).toContain('update');
	deployment.disturb('saslContinue', { delay: new Promise(() => {}) });
	// The update occupies the first connection, so this read needs a new one. The first try meets
	// the silence and is given up, the next one succeeds, and the running update must not be ended
	// along the way.
	expect(await collection.findOne()).toBe(null);
	finish();
	expect(await updating).toMatchObject({ acknowledged: true });
	await client.close();
	await deployment.close();
});

test('what a write has done, or may have done, is not done again', async () => {
	const auth = { username: 'me', password: 'sesame' };
	const deployment = await startDeployment({ users: [{ name: 'me', password: 'sesame' }] });
	const client = new VeltoClient(deployment.connectionString, { auth, serverSelectionTimeoutMS: 300 });
	const collection = client.db('db').collection('c');
	await collection.insertOne({ _id: 1, n: 0 });
	const updateOne = { filter: { _id: 1 }, update: { $inc: { n: 1 } } };
	// The error of the first try. When the repeat can't even be sent, this is what the caller has
	// to see, because it tells that the write may have been done.
	const lost = { name: 'VeltoNetworkError', message: expect.stringContaining('was closed') };

	// The update is done, its answer is lost, and the repeat fails while signing in on a new
	// connection. The value of n goes from 0 to 1 and no further.
	deployment.disturb('update', { close: 'after' });
	deployment.disturb('saslContinue', { close: 'before' });
	await expect(collection.bulkWrite([{ updateOne }])).rejects.toMatchObject(lost);
	expect(await collection.findOne()).toEqual({ _id: 1, n: 1 });

	deployment.disturb('insert', { close: 'after' });
	deployment.disturb('saslContinue', { error: { code: 18, errmsg: 'Authentication failed.' } });
	// The refused sign-in alone would look as if nothing had been written, so the error is marked
	// as unsure. The deletion below proves that the insert had in fact taken place.
	await expect(collection.insertOne({ _id: 2 })).rejects.toMatchObject({ code: 18, effect: 'unsure' });
	expect(await collection.deleteOne({ _id: 2 })).toMatchObject({ deletedCount: 1 });

	let loseAnswer = () => {};
	// The update is carried out, but its answer is held back and then lost. Meanwhile the primary
	// is taken away, so there is no server for the repeat; the lost connection must still be what
	// is reported, not the failed search for a server.
	deployment.disturb('update', { answerAfter: new Promise<void>(resolve => (loseAnswer = resolve)), close: 'after' });
	const received = deployment.record();
	const updating = expect(collection.bulkWrite([{ updateOne }])).rejects.toMatchObject(lost);
	await expect.poll(() => names(received)).toContain('update');
	deployment.elect(undefined);
	loseAnswer();
	await updating;
	deployment.elect(0);
	expect(await collection.findOne()).toEqual({ _id: 1, n: 2 });

	let answer = () => {};
	// This answer is only late and does arrive. The first operation therefore counts as done, and
	// only the insert after it is to fail.
	deployment.disturb('update', { answerAfter: new Promise<void>(resolve => (answer = resolve)) });
	received.length = 0;
	const writing = expect(collection.bulkWrite([{ updateOne }, { insertOne: { document: {} } }])).rejects.toMatchObject({
		name: 'VeltoNetworkError',
		result: { modifiedCount: 1 },
	});
	await expect.poll(() => names(received)).toContain('update');
	deployment.disturb('ping', { close: 'before' }); // no connection is used again after that
	await expect(client.db().command({ ping: 1 })).rejects.toThrow();
	// Two failures: one for the first try of the insert to get a connection, one for the repeat.
	// The error carries the result so far, and the end shows n: 3 and no inserted document.
	deployment.disturb('saslContinue', { times: 2, close: 'before' });
	answer();
	await writing;
	expect(await collection.find().toArray()).toEqual([{ _id: 1, n: 3 }]);
	await client.close();
	await deployment.close();
});

test('a machine that has slept waits for the answers of its servers', async () => {
	const deployment = await startDeployment();
	const client = new VeltoClient(deployment.connectionString, { socketTimeoutMS: 100 });
	await client.connect();
	deployment.disturb('find', { delay: 50 });
	const received = deployment.record();
	const finding = client.db('db').collection('c').find().toArray();
	// Polls every 5 ms to notice the find well within the 50 ms before its answer.
	await expect.poll(() => names(received), { interval: 5 }).toContain('find');
	// Blocks the process for 400 ms, as a sleep would. Afterwards the limit of 100 ms has run out
	// and the answer is waiting unread. Node runs timers that are due before it reads sockets, so
	// a client that trusted the timer alone would give up on an answer that is already there.
	for (const end = performance.now() + 400; performance.now() < end; );
	expect(await finding).toEqual([]);
	expect(names(received)).toEqual(['find']);
	await client.close();
	await deployment.close();
});

describe('on a network that breaks', () => {
	/** A client whose connections pass on everything, until `network.passes` says which ones still do. */
	async function connectThroughNetwork(connectTimeoutMS: number) {
		const deployment = await startDeployment({ topology: 'standalone' });
		const [host, port] = (deployment.servers[0]?.address ?? '').split(':');
		const network: { passes?: (isNew: boolean) => boolean } = {};
		const relay = createServer(client => {
			// Decided once, when the connection is made: connections from before passes was set
			// count as old for good, those after it as new.
			const isNew = network.passes !== undefined;
			const server = connect(Number(port), host);
			// Chunks that may not pass are dropped without closing anything, so neither side gets
			// an error, just silence. While passes is unset, the call gives undefined, which isn't
			// false, and everything goes through. The empty error handler keeps a reset connection
			// from ending the process; the close that follows takes the other side down.
			const pass = (from: Socket, to: Socket) =>
				from
					.on('data', chunk => void (network.passes?.(isNew) !== false && to.write(chunk)))
					.on('error', () => {})
					.on('close', () => to.destroy());
			pass(client, server);
			pass(server, client);
		});
		await once(relay.listen(0, '127.0.0.1'), 'listening');
		// Uses the client declared below, which is fine because this runs only when the test is
		// over. The client is closed with true, as the network may no longer carry anything by
		// then.
		onTestFinished(async () => {
			await client.close(true);
			await deployment.close();
			relay.close();
		});
		const client = new VeltoClient(`veltodb://127.0.0.1:${(relay.address() as AddressInfo).port}`, {
			connectTimeoutMS,
			heartbeatFrequencyMS: 500,
			serverSelectionTimeoutMS: 1000,
		});
		const received = deployment.record();
		const collection = client.db('db').collection('c');
		/** Gives an update that runs until it may finish. */
		const update = async () => {
			let finish = () => {};
			deployment.disturb('update', { delay: new Promise<void>(resolve => (finish = resolve)) });
			// Emptied first, so that the poll below waits for this update and isn't satisfied by
			// an earlier one.
			received.length = 0;
			// Turns either outcome into a word. The promise can then lie around unawaited without
			// ever being an unhandled rejection.
			const updating = collection.updateMany({}, { $set: { a: 1 } }).then(
				() => 'done',
				(error: Error) => error.name,
			);
			await expect.poll(() => names(received)).toContain('update');
			return { updating, finish };
		};
		return { deployment, network, received, collection, update };
	}

	test.each<[what: string, passes: (isNew: boolean) => boolean, end: string]>([
		['nothing gets through any more', () => false, 'VeltoNetworkError'],
		['only new connections do', isNew => isNew, 'VeltoNetworkError'],
		['only old connections do', isNew => !isNew, 'done'],
	])('a running command comes to its end if %s', async (_, passes, end) => {
		const { network, collection, update } = await connectThroughNetwork(200);
		const { updating, finish } = await update();
		network.passes = passes;
		// Gives the client a reason to use the network and to notice what has become of it.
		// Whether this read succeeds depends on the case, so its error is ignored.
		await collection.findOne().catch(() => {});
		// The server answers now, but the relay lets the answer through only if old connections
		// pass. In the other two cases the client itself has to end the command.
		finish();
		expect(await updating).toBe(end);
	});

	/** Like a sleep: timers stand still meanwhile. */
	function jump() {
		// Only Date is faked: the clock leaps ahead by a minute while setTimeout and
		// performance.now go on as before. A second jump starts from the faked time and so adds
		// another minute.
		vi.useFakeTimers({ now: Date.now() + 60_000, toFake: ['Date'] });
		onTestFinished(() => void vi.useRealTimers());
	}

	test('new connections are opened after a sleep, and what runs on old ones keeps its time', async () => {
		const { network, received, collection, update } = await connectThroughNetwork(3000);
		const old = await update();
		// The held update occupies its connection, so this read leaves a second, idle one behind,
		// which will be just as dead after the network changes.
		await collection.findOne();
		let hasEnded = false;
		old.updating.then(() => (hasEnded = true));
		network.passes = isNew => isNew;
		jump();
		// Can succeed only over a new connection, so the client must have given up the idle one
		// after the leap.
		await collection.findOne();
		// Waits until the server holds a monitoring request again, so that the next leap meets a
		// client whose monitoring is back in order.
		await expect.poll(() => received.at(-1)?.command.maxAwaitTimeMS).toBeDefined();
		jump(); // this time the old connections are good, and the answer comes
		await collection.findOne();
		// Two leaps of the clock haven't ended the old command. It fails later, as a network
		// error, and without harming the update that was started in between.
		expect(hasEnded).toBe(false);
		const next = await update();
		expect(await old.updating).toBe('VeltoNetworkError');
		next.finish();
		expect(await next.updating).toBe('done');
	});

	test('the old connections stay if the server’s answer has only not been read yet', async () => {
		const { deployment, received, collection } = await connectThroughNetwork(3000);
		await collection.findOne();
		await expect.poll(() => received.some(({ command }) => command.maxAwaitTimeMS)).toBe(true);
		jump();
		// An election makes the server answer the monitoring request that it holds. After the leap
		// this answer is there to be read, which proves that the old connection is alive.
		deployment.elect(0);
		await collection.findOne();
		const finds = received.filter(({ name }) => name === 'find');
		// The same connection serves both finds: the leap of the clock alone didn't empty the
		// pool.
		expect(finds[1]?.connectionId).toBe(finds[0]?.connectionId);
	});
});

test('a server that wants TLS is known by its silence', async () => {
	const deployment = await startDeployment({ tls: true });
	// Without tls=true the client speaks plainly to a server that waits for a TLS handshake. It
	// gets no answer it could quote, so the message can only offer a guess.
	const client = new VeltoClient(deployment.connectionString.replace('tls=true', ''), {
		serverSelectionTimeoutMS: 100,
	});
	await expect(client.connect()).rejects.toThrow('It may want TLS');
	await deployment.close();
});

test('a certificate of another time lets the user look at the clock', async () => {
	// The clock stands at the start of 2020 while the deployment makes its certificate, which has
	// therefore expired by now. The finally puts the real clock back even if the start fails.
	vi.useFakeTimers({ now: Date.UTC(2020, 0), toFake: ['Date'] });
	const deployment = await startDeployment({ tls: true }).finally(() => vi.useRealTimers());
	const client = new VeltoClient(deployment.connectionString, {
		ca: deployment.authority,
		serverSelectionTimeoutMS: 500,
	});
	await expect(client.connect()).rejects.toThrow(/certificate has expired \(for this computer it is .+ GMT\)/);
	await deployment.close();
});

test('a token ends what was started with its signal', async () => {
	const deployment = await startDeployment();
	const client = await new VeltoClient(deployment.connectionString).connect();
	deployment.disturb('find', { delay: new Promise(() => {}) });
	const token = new CancellationToken();
	const finding = client.db('db').collection('c').find({}, { signal: token.signal }).toArray();
	// Follows in the same turn as the find, perhaps before anything was sent. The error given to
	// cancel has to come out either way.
	token.cancel(new Error('enough'));
	await expect(finding).rejects.toThrow('enough');
	await client.close();
	await deployment.close();
});

test('a wrong password is told as such', async () => {
	const deployment = await startDeployment({ users: [{ name: 'me', password: 'right' }] });
	const client = new VeltoClient(deployment.connectionString, { auth: { username: 'me', password: 'wrong' } });
	// The server's own error comes out, not a server selection error, so the caller can tell a
	// wrong password from a server that can't be reached.
	await expect(client.connect()).rejects.toMatchObject({ name: 'VeltoServerError', codeName: 'AuthenticationFailed' });
	await deployment.close();
});

test('a server that doesn’t know the password isn’t accepted', async () => {
	const deployment = await startDeployment({ users: [{ name: 'me', password: 'right' }] });
	const client = new VeltoClient(deployment.connectionString, { auth: { username: 'me', password: 'right' } });
	// Has the form of the last server message in SCRAM, but isn't derived from the password. The
	// reply also says done, so only a client that checks the signature itself will refuse it.
	const signature = Buffer.from(`v=${Buffer.alloc(32).toString('base64')}`);
	deployment.disturb('saslContinue', { answer: { conversationId: 1, done: true, payload: new Binary(signature) } });
	await expect(client.connect()).rejects.toThrow('couldn’t show that it knows the password');
	await deployment.close();
});

test('hears of a change as soon as the server tells it', async () => {
	const deployment = await startDeployment();
	const received = deployment.record();
	const client = await new VeltoClient(deployment.connectionString).connect();
	// The server holds a request with maxAwaitTimeMS until something changes. Once it has arrived,
	// the election can be told as its answer instead of at the next regular heartbeat.
	await expect.poll(() => received.some(({ command }) => command.maxAwaitTimeMS)).toBe(true);
	deployment.elect(undefined);
	await expect.poll(() => client.topology?.description.type).toBe('ReplicaSetNoPrimary');
	await client.close();
	await deployment.close();
});

test('behind a load balancer a cursor and a transaction stay with their connection', async () => {
	const deployment = await startDeployment({ topology: 'router' });
	await deployment.run('db', { insert: 'c', documents: Array.from({ length: 5 }, (_, _id) => ({ _id })) });
	// The serviceId in the handshake is how the client recognises a server behind a load balancer.
	// It is repeated often enough for every connection opened here.
	deployment.disturb('hello', { times: 100, reply: { serviceId: new ObjectId() } });
	const client = new VeltoClient(deployment.connectionString, { loadBalanced: true });
	const collection = client.db('db').collection('c');
	const received = deployment.record();
	const connections = (name: string) =>
		new Set(received.filter(command => command.name === name).map(({ connectionId }) => connectionId));

	const cursor = collection.find({}, { batchSize: 2 });
	expect(await cursor.next()).toEqual({ _id: 0 });
	// The cursor is still open after one of five documents. These counts would get its connection
	// if it had gone back to the pool, so they have to run on others.
	await Promise.all([collection.countDocuments(), collection.countDocuments()]);
	expect(await cursor.toArray()).toHaveLength(4);
	expect(connections('getMore')).toEqual(connections('find'));
	expect(connections('aggregate')).not.toContain([...connections('find')][0]);

	const session = client.startSession();
	await session.withTransaction(async () => {
		await collection.insertOne({ _id: 9 }, { session });
		// Runs without the session in the middle of the transaction, to give the client a chance
		// to hand out the connection that the transaction needs.
		await collection.estimatedDocumentCount();
		await collection.updateOne({ _id: 9 }, { $set: { a: 1 } }, { session });
	});
	await session.endSession();
	expect(connections('update')).toEqual(connections('insert'));
	expect(connections('commitTransaction')).toEqual(connections('insert'));
	expect(client.topology?.description.type).toBe('LoadBalanced');

	const failing = client.startSession();
	failing.startTransaction();
	// This label ends the tie between the transaction and its connection as soon as the delete
	// fails. Ending the session afterwards must not give the same connection back a second time.
	const error = { code: 112, errmsg: 'conflict', errorLabels: ['TransientTransactionError'] };
	deployment.disturb('delete', { error });
	await expect(collection.deleteOne({ _id: 9 }, { session: failing })).rejects.toThrow('conflict');
	await failing.endSession();
	// the connection has come back once, so no two commands get it
	expect(await Promise.all([1, 2, 3, 4].map(() => collection.countDocuments()))).toEqual([6, 6, 6, 6]);
	await client.close();
	await deployment.close();
});

test.each(['commitTransaction', 'abortTransaction'] as const)(
	'%s goes to another router when that of the transaction is gone',
	async end => {
		const deployment = await startDeployment({ topology: 'router', members: 2 });
		const client = new VeltoClient(deployment.connectionString);
		const session = client.startSession();
		session.startTransaction();
		await client.db('db').collection('c').insertOne({ _id: 1 }, { session });
		const router = deployment.servers.find(({ address }) => address === session.pinnedAddress);
		// Closing the listener only stops new connections; the open ones have to be destroyed one
		// by one for the router to be really gone.
		router?.listener.close();
		for (const socket of router?.sockets ?? []) socket.destroy();
		const type = () => client.topology?.description.servers.get(router?.address as string)?.type;
		// The client has to know of the loss first. Otherwise the command could still be sent to
		// the dead router.
		await expect.poll(type).toBe('Unknown');
		const received = deployment.record();
		await session[end]();
		expect(names(received)).toEqual([end]);
		await client.close();
		await deployment.close();
	},
);

test('finds its way back when a load balancer refused a connection', async () => {
	const deployment = await startDeployment({ topology: 'router' });
	deployment.disturb('hello', { times: 100, reply: { serviceId: new ObjectId() } });
	const client = new VeltoClient(deployment.connectionString, { loadBalanced: true });
	deployment.refuseConnections();
	// The refused connection itself is reported, not a failed search for a server. The failure
	// must not stick either: the next ping has to open a connection again.
	await expect(client.db().command({ ping: 1 })).rejects.toMatchObject({ name: 'VeltoNetworkError' });
	deployment.refuseConnections(false);
	expect(await client.db().command({ ping: 1 })).toMatchObject({ ok: 1 });
	await client.close();
	await deployment.close();
});

test('a client that was closed while it connected connects again', async () => {
	const deployment = await startDeployment();
	const client = new VeltoClient(deployment.connectionString);
	const first = client.connect();
	await client.close(true);
	// Two at once, started before anyone has looked at how the first ended. Closing may only fail
	// the attempt that was under way, not those begun after it.
	const others = [client.connect(), client.connect()];
	await expect(first).rejects.toThrow('closed');
	await Promise.all(others);
	expect(await client.db('shop').command({ ping: 1 })).toMatchObject({ ok: 1 });
	await client.close();
	await deployment.close();
});

test('nothing of a closed client keeps the process alive', async () => {
	const deployment = await startDeployment({ members: 3 });
	const count = () => process.getActiveResourcesInfo().filter(name => /TCP|Timeout/.test(name)).length;
	// Counted after the deployment has started, so that its own sockets and timers are part of the
	// baseline.
	const before = count();
	const client = new VeltoClient(deployment.connectionString, { minPoolSize: 2, maxIdleTimeMS: 5000 });
	await Promise.all([client.db('db').collection('c').findOne(), client.db('db').command({ ping: 1 })]);
	// Three members with two ready connections each make 6. Without proof that the client held
	// that many resources, the check after closing would show nothing.
	expect(count()).toBeGreaterThan(before + 6);
	await client.close();
	await expect.poll(count).toBeLessThanOrEqual(before);
	await deployment.close();
});

test('a connection string can’t have millions of connections kept ready', async () => {
	const deployment = await startDeployment();
	const options = { minPoolSize: 1000, maxPoolSize: 0, maxConnecting: 1000 };
	const client = new VeltoClient(deployment.connectionString, options);
	let opened = 0;
	// Added before connect, so that the count includes the very first connection.
	client.on('connectionCreated', () => opened++);
	await client.connect();
	await client.db('db').command({ ping: 1 });
	// The options ask for 1000 ready connections and allow as many to be opened at once, but the
	// client stops at 100.
	expect(opened).toBe(100);
	await client.close();
	await deployment.close();
});

test('a router that is spoken to directly hears which members shall answer', async () => {
	const deployment = await startDeployment({ topology: 'router' });
	const options = { directConnection: true, readPreference: 'secondary' } as const;
	const client = new VeltoClient(deployment.connectionString, options);
	const received = deployment.record();
	await client.db('db').collection('c').findOne();
	// Being connected directly doesn't make the preference pointless: a router passes the read on,
	// and can respect the wish for a secondary only if the command carries it.
	expect(received.find(({ name }) => name === 'find')?.command.$readPreference).toEqual({ mode: 'secondary' });
	await client.close();
	await deployment.close();
});
