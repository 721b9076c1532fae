/*
 * Checks what a data service does against a server that runs inside the test: what its calls
 * return, which commands the server gets for them and how they end when something fails or is
 * cancelled. The usual path is to fill collections, call the service and look at its result or at
 * the commands that were recorded. Faults come from disturbances set on the deployment, which
 * answer, delay or refuse a command by name, once unless told otherwise. So a disturbance has to
 * be set right before the call it is meant for. Tests that need another topology, other users or
 * connection options start a deployment or service of their own.
 */
import {
	Binary,
	Code,
	Decimal128,
	type Document,
	Double,
	EJSON,
	Int32,
	Long,
	ObjectId,
	serialize,
	Timestamp,
} from '@gannet/bson';
import type { DataService, SampleQuery } from '@gannet/data-service-types';
import { VeltoBulkWriteError, VeltoServerError } from '@gannet/driver';
import { type Deployment, startDeployment } from '@gannet/test-deployment/host';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { streamDocuments } from './pieces';
import { createTestWindow } from './test-window';

/**
 * Both are replaced before each test, so collections, recorded commands and disturbances of one
 * test don't reach the next.
 */
let deployment: Deployment;
let dataService: DataService;

beforeEach(async () => {
	deployment = await startDeployment();
	dataService = await createTestWindow().connectTo({ connectionString: deployment.connectionString });
});
// The service lets go first, while the server is still there to answer it.
afterEach(async () => {
	await dataService.disconnect();
	await deployment.close();
});

/**
 * Goes to the server directly and into the database shop, past the service under test, so a fault
 * in the service's writes can't spoil the starting data.
 */
const insert = (collection: string, documents: Document[]) => deployment.run('shop', { insert: collection, documents });
/** A command as it came in, with plain numbers. */
const plain = ({ command }: { command: Document }): Document => JSON.parse(JSON.stringify(command));
/**
 * Counts from zero: range(3) gives [0, 1, 2], and the numbers often serve as _id.
 */
const range = (count: number) => Array.from({ length: count }, (_, index) => index);

test('values of every type survive the way to the server and back', async () => {
	// JSON.parse makes __proto__ an ordinary field, and the spread copies it as one. Written
	// directly in the literal it would set the prototype and never be sent. The int, double and
	// long all hold 1, so just their types tell them apart.
	const document = {
		_id: new ObjectId(),
		...JSON.parse('{"__proto__": {"a": 1}}'),
		int: new Int32(1),
		double: new Double(1),
		long: Long.fromNumber(1),
		decimal: Decimal128.fromString('1.10'),
		bytes: new Binary(new Uint8Array([1, 2])),
		time: new Timestamp({ t: 1, i: 2 }),
		date: new Date(5),
		code: new Code('f'),
		expression: /a/i,
		list: [null, 'ä', { $: true }],
	};
	expect(await dataService.insertOne('shop.all', document)).toMatchObject({ insertedId: document._id });
	// Without promotion, numbers come back as Int32, Double and Long instead of plain numbers,
	// which would lose the difference between them.
	const options = { promoteValues: false };
	// The strict form writes the type beside the value: Int32 1 becomes {"$numberInt":"1"} and
	// Double 1 becomes {"$numberDouble":"1.0"}. Comparing strings also compares the order of the
	// fields.
	const exact = (value: unknown) => EJSON.stringify(value, { relaxed: false });
	const expected = exact(document);

	const [found] = await dataService.find('shop.all', {}, options);
	expect(exact(found)).toBe(expected);
	expect(found.int).toBeInstanceOf(Int32);
	expect(found.date).toBeInstanceOf(Date);
	// By default numbers are promoted, so the three kinds of 1 are all plain here.
	expect((await dataService.find('shop.all', {}))[0]).toMatchObject({ int: 1, double: 1, long: 1 });
	// Sets the value that is there already, so the stored document stays equal to the expected one
	// for the steps below.
	const updated = await dataService.findOneAndUpdate('shop.all', {}, { $set: { int: new Int32(1) } }, options);
	expect(exact(updated)).toBe(expected);
	const replaced = await dataService.findOneAndReplace('shop.all', {}, found, { ...options, returnDocument: 'after' });
	expect(exact(replaced)).toBe(expected);
	// No document has int 7, and that is told as null, not as an error.
	expect(await dataService.findOneAndUpdate('shop.all', { int: 7 }, { $set: { int: 8 } })).toBeNull();
	for await (const read of dataService.findCursor('shop.all', {}, options)) expect(exact(read)).toBe(expected);
});

test('what the server refuses arrives as the driver’s error with all that it says', async () => {
	await insert('orders', [{ _id: 1 }]);
	// Turns the rejection into a value, so that both its class and its fields can be looked at.
	const refusal = await dataService.insertOne('shop.orders', { _id: 1 }).catch(error => error);
	expect(refusal).toBeInstanceOf(VeltoServerError);
	expect(refusal).toMatchObject({ code: 11000, message: expect.stringContaining('E11000') });
	// The document at index 0 is new and goes in, the one at index 1 repeats an _id. So the error
	// has to report one write error and also the one insert that worked.
	const partial = await dataService.insertMany('shop.orders', [{ _id: 2 }, { _id: 1 }]).catch(error => error);
	expect(partial).toBeInstanceOf(VeltoBulkWriteError);
	expect(partial).toMatchObject({
		name: 'VeltoBulkWriteError',
		writeErrors: [{ index: 1 }],
		result: { insertedCount: 1 },
	});
});

// The steps build on each other, so their order and the counts belong together.
test('writes tell what they have done', async () => {
	const ns = 'shop.orders';
	expect(await dataService.insertMany(ns, [{ _id: 1 }, { _id: 2 }, { _id: 3 }])).toMatchObject({ insertedCount: 3 });
	expect(await dataService.updateOne(ns, { _id: 1 }, { $set: { a: 1 } })).toMatchObject({ modifiedCount: 1 });
	expect(await dataService.updateMany(ns, {}, [{ $set: { b: 1 } }])).toMatchObject({ matchedCount: 3 });
	// Nothing has _id 9, so the upsert adds it. It comes after the update that set b and therefore
	// has no b, which matters for the bulk write below.
	expect(await dataService.replaceOne(ns, { _id: 9 }, { c: 1 }, { upsert: true })).toMatchObject({ upsertedCount: 1 });
	expect(await dataService.deleteOne(ns, { _id: 1 })).toEqual({ acknowledged: true, deletedCount: 1 });
	// Documents 2, 3 and 9 are left at this point. The bulk write adds 4 and deletes those with b:
	// 1, which are 2 and 3. So 9 and 4 remain, the two that deleteMany removes afterwards.
	expect(
		await dataService.bulkWrite(ns, [{ insertOne: { document: { _id: 4 } } }, { deleteMany: { filter: { b: 1 } } }]),
	).toEqual({ insertedCount: 1, matchedCount: 0, modifiedCount: 0, deletedCount: 2, upsertedCount: 0 });
	expect(await dataService.deleteMany(ns, {})).toMatchObject({ deletedCount: 2 });
	expect(await dataService.count(ns, {})).toBe(0);
});

test('with a collation, writes change just the documents that a find shows with it', async () => {
	// Strength 2 ignores case, so 'ann' finds both 'Ann' and 'ANN'. A write that dropped the
	// collation would match neither.
	const options = { collation: { locale: 'en', strength: 2 } };
	const ns = 'shop.people';
	await insert('people', [{ name: 'Ann' }, { name: 'ANN' }, { name: 'bo' }]);
	const shown = await dataService.find(ns, { name: 'ann' }, options);
	expect(shown).toHaveLength(2);
	const update = { $set: { age: 5 } };
	expect(await dataService.updateMany(ns, { name: 'ann' }, update, options)).toMatchObject({ modifiedCount: 2 });
	expect(await dataService.deleteMany(ns, { name: 'ann' }, options)).toMatchObject({ deletedCount: 2 });
	expect(await dataService.find(ns, {}, { projection: { _id: 0 } })).toEqual([{ name: 'bo' }]);
});

test('an answer that needs several messages of the server arrives whole', async () => {
	// Eighteen documents of a million characters make about 18 MB. The order of the ids and the
	// full texts show that nothing is lost or mixed up where one message ends and the next begins.
	const text = 'x'.repeat(1_000_000);
	await insert(
		'texts',
		range(18).map(_id => ({ _id, text })),
	);
	const found = await dataService.find('shop.texts', {});
	expect(found.map(document => document._id)).toEqual(range(18));
	expect(found.every(document => document.text === text)).toBe(true);
});

// The first entry of each row is the name of the command as the server gets it, not of the method:
// estimatedCount, for example, sends count. The name is used both to hold the command back and to
// find it in the record.
test.each<[string, (dataService: DataService, abortSignal: AbortSignal) => Promise<unknown>]>([
	['find', (dataService, abortSignal) => dataService.find('shop.orders', {}, {}, { abortSignal })],
	['aggregate', (dataService, abortSignal) => dataService.aggregate('shop.orders', [], {}, { abortSignal })],
	['explain', (dataService, abortSignal) => dataService.explainFind('shop.orders', {}, {}, { abortSignal })],
	['count', (dataService, abortSignal) => dataService.estimatedCount('shop.orders', {}, { abortSignal })],
])('an abort ends %s on the server that works on it, too', async (name, run) => {
	// Hides the shared deployment. With five members and reads from secondaries, several servers
	// could take the command, so a kill sent to the wrong one would show.
	const deployment = await startDeployment({ members: 5 });
	const reader = await createTestWindow().connectTo(`${deployment.connectionString}&readPreference=secondary`);
	await deployment.run('shop', { insert: 'orders', documents: [{ _id: 1 }] });
	const commands = deployment.record();
	const received = (name: string) => commands.find(command => command.name === name);
	// A promise that never settles: the command is received but not answered, so just the abort
	// can end the call.
	deployment.disturb(name, { delay: new Promise(() => {}) });
	const controller = new AbortController();
	const running = run(reader, controller.signal);
	// The abort has to wait until the server has the command, or there would be nothing to kill
	// there.
	await vi.waitFor(() => expect(received(name)).toBeDefined());
	controller.abort();
	await expect(running).rejects.toMatchObject({ name: 'AbortError' });
	// The kill may reach the server after the caller has its error, hence the waiting. It must
	// arrive at the server that works on the command, and name the session that the command ran
	// in.
	await vi.waitFor(() => expect(received('killSessions')?.server).toBe(received(name)?.server));
	expect(received('killSessions')?.command.killSessions).toEqual([received(name)?.command.lsid]);
	// The signal is aborted before this call starts, and that has to reject as well.
	await expect(run(reader, controller.signal)).rejects.toMatchObject({ name: 'AbortError' });
	await reader.disconnect();
	await deployment.close();
});

test('a cancelled call gives its connection back though the server never answers', async () => {
	// With a pool of one, the second find can run only if the cancelled one has given up its
	// connection. The option is joined with & if the string has a query already, else with ?.
	const connectionString = `${deployment.connectionString}${deployment.connectionString.includes('?') ? '&' : '?'}maxPoolSize=1`;
	const narrow = await createTestWindow().connectTo({ connectionString });
	deployment.disturb('find', { delay: new Promise(() => {}) });
	const commands = deployment.record();
	const controller = new AbortController();
	const finding = narrow.find('shop.orders', {}, {}, { abortSignal: controller.signal });
	await vi.waitFor(() => expect(commands.map(({ name }) => name)).toContain('find'));
	controller.abort();
	await expect(finding).rejects.toMatchObject({ name: 'AbortError' });
	// The disturbance was used up by the first find, so this one is answered. The collection was
	// never filled, hence the empty list.
	expect(await narrow.find('shop.orders', {})).toEqual([]);
	await narrow.disconnect();
});

test('whoever cancels doesn’t wait for a server that has fallen silent, unless something was being written', async () => {
	// Both the aggregation and the command that should kill it stay unanswered, so waiting for
	// either would take forever.
	const silence = { delay: new Promise(() => {}) };
	await insert('orders', [{ _id: 1 }]);
	const received = deployment.record();
	const durations: number[] = [];
	// The first pipeline just reads, the second writes with $out. Their times land in durations in
	// this order.
	for (const pipeline of [[{ $match: {} }], [{ $out: 'copy' }]]) {
		// disturb returns a function that ends the disturbance, and it is handed on to be called
		// after the test.
		onTestFinished(deployment.disturb('aggregate', silence));
		onTestFinished(deployment.disturb('killSessions', silence));
		const controller = new AbortController();
		const running = dataService.aggregate('shop.orders', pipeline, {}, { abortSignal: controller.signal });
		// The record goes on through both rounds, so the first waits for one aggregate and the
		// second for two.
		await vi.waitFor(() =>
			expect(received.filter(({ name }) => name === 'aggregate')).toHaveLength(durations.length + 1),
		);
		// Taken right before the abort, so that the time for starting the aggregation doesn't
		// count.
		const start = performance.now();
		controller.abort();
		await expect(running).rejects.toMatchObject({ name: 'AbortError' });
		durations.push(performance.now() - start);
	}
	// The read is let go at once. For the write the service holds the caller back for a while,
	// since data may still be changing, but it gives up in the end even without an answer.
	expect(durations[0]).toBeLessThan(500);
	expect(durations[1]).toBeGreaterThan(900);
});

test('whoever cancels doesn’t wait for a server that is gone', async () => {
	deployment.refuseConnections();
	const controller = new AbortController();
	const finding = dataService.find('shop.orders', {}, {}, { abortSignal: controller.signal });
	// Waits until the service has noticed the loss. From then on the find has no server to go to,
	// and the abort must end it even so.
	await vi.waitFor(() => expect(dataService.isWritable()).toBe(false));
	controller.abort();
	await expect(finding).rejects.toMatchObject({ name: 'AbortError' });
	// Connections are allowed again before the shared teardown disconnects and closes.
	deployment.refuseConnections(false);
});

test('documents of a long answer are on their way while the rest is read', async () => {
	await insert(
		'large',
		range(40).map(_id => ({ _id, text: 'x'.repeat(100_000) })),
	);
	// Does nothing until the producer below reaches document 80 and puts the resolver of its
	// promise here.
	let release = () => {};
	// The producer stops at document 80 until released, so a piece that arrives before that proves
	// that the stream doesn't wait for the end. One document has about 100 KB, so a piece of over
	// 900,000 bytes holds several of them.
	const pieces = await streamDocuments(async take => {
		for (const _id of range(90)) {
			if (_id === 80) await new Promise<void>(resolve => (release = resolve));
			await take(serialize({ _id, text: 'x'.repeat(100_000) }));
		}
	});
	const iterator = (pieces as AsyncIterable<Uint8Array>)[Symbol.asyncIterator]();
	expect((await iterator.next()).value.length).toBeGreaterThan(900_000);
	release();
	// Ends the stream early, without taking the remaining pieces.
	await iterator.return?.();

	const received = deployment.record();
	// The find brings 10 documents and three getMore bring 10 each, which makes 40. A fourth one
	// just to learn that nothing is left would fail the count.
	const documents = await dataService.find('shop.large', {}, { batchSize: 10 });
	expect(documents.map(({ _id }) => _id)).toEqual(range(40));
	expect(received.filter(({ name }) => name === 'getMore')).toHaveLength(3);
	// The first 20 documents have arrived when getMore fails. The call rejects all the same
	// instead of passing them off as the whole answer.
	deployment.disturb('getMore', { error: { code: 2, errmsg: 'broken' } });
	await expect(dataService.find('shop.large', {}, { batchSize: 20 })).rejects.toThrow('broken');
});

test('a cursor reads on only while its documents are taken', async () => {
	const text = 'x'.repeat(100_000);
	await insert(
		'large',
		range(100).map(_id => ({ _id, text })),
	);
	// Sums over the servers, so it doesn't matter which of them holds the cursor.
	const openCursors = () => deployment.servers.reduce((count, { cursors }) => count + cursors.size, 0);

	const ids: number[] = [];
	// Batches have 5 documents, so the seventh is in the middle of the second batch and the cursor
	// is still open on the server. Leaving the loop calls the iterator's return, and that has to
	// close it there too.
	for await (const { _id } of dataService.findCursor('shop.large', {}, { batchSize: 5 })) {
		ids.push(_id);
		if (ids.length === 7) break;
	}
	expect(ids).toEqual(range(7));
	await vi.waitFor(() => expect(openCursors()).toBe(0));

	// Reads a cursor to its end and counts. An error of the cursor becomes the rejection of the
	// returned promise.
	const read = async (cursor: AsyncIterable<Document>) => {
		let count = 0;
		for await (const _ of cursor) count++;
		return count;
	};
	expect(await read(dataService.aggregateCursor('shop.large', [{ $limit: 50 }]))).toBe(50);
	expect(await read(dataService.sampleCursor('shop.large', { size: 20 }))).toBe(20);
	await expect(read(dataService.aggregateCursor('shop.large', [{ $no: 1 }]))).rejects.toThrow(VeltoServerError);

	// Two ways to stop a cursor that is being read: closing it ends the loop quietly with the
	// documents read so far, here none, while an abort makes the loop throw.
	deployment.disturb('find', { delay: new Promise(() => {}), times: 2 });
	const closed = dataService.findCursor('shop.large', {});
	const reading = read(closed);
	await closed.close();
	expect(await reading).toBe(0);
	const controller = new AbortController();
	const aborted = read(dataService.sampleCursor('shop.large', {}, { signal: controller.signal }));
	controller.abort();
	await expect(aborted).rejects.toMatchObject({ name: 'AbortError' });
});

test('listings have all that the server tells of collections and views', async () => {
	// The names go into a set, so one listed twice can't make up for one that is missing.
	await Promise.all(range(1100).map(index => dataService.createCollection(`many.c${index}`, {})));
	expect(new Set((await dataService.listCollections('many')).map(({ name }) => name)).size).toBe(1100);

	const validator = { a: { $gt: new Double(1) } };
	await dataService.createCollection('shop.orders', { validator, collation: { locale: 'de', strength: 2 } });
	await dataService.createView('recent', 'shop.orders', [{ $limit: 5 }]);
	expect(await dataService.collectionInfo('shop', 'orders')).toMatchObject({
		_id: 'shop.orders',
		type: 'collection',
		validation: { validator },
		collation: { locale: 'de', strength: 2 },
	});
	// The limit was given as a plain 5 and comes back as Int32: definitions keep their types
	// instead of being promoted. view_on has the bare name, without the database.
	expect(await dataService.collectionInfo('shop', 'recent')).toMatchObject({
		type: 'view',
		readonly: true,
		view_on: 'orders',
		pipeline: [{ $limit: new Int32(5) }],
		validation: null,
	});
	expect(await dataService.collectionInfo('shop', 'none')).toBeNull();
	await dataService.updateCollection('shop.orders', { validator: {} });
	// The new name goes without a database; the collection stays in shop, as the listing and the
	// drop below show.
	await dataService.renameCollection('shop.orders', 'old');
	expect((await dataService.listCollections('shop', { type: 'collection' })).map(({ name }) => name)).toContain('old');
	expect(await dataService.dropCollection('shop.old')).toBe(true);
	expect(await dataService.dropDatabase('many')).toBe(true);
	expect((await dataService.listDatabases()).map(({ name }) => name)).not.toContain('many');
});

test('a list of collections that is strange or has no end', async () => {
	// A type that the service doesn't know is listed as a collection instead of being dropped or
	// failing. Cursor id 0 means that there are no further batches.
	deployment.disturb('listCollections', {
		answer: { cursor: { id: 0n, ns: 'shop.$cmd', firstBatch: [{ name: 'new', type: 'of the future' }] } },
	});
	expect(await dataService.listCollections('shop')).toMatchObject([{ name: 'new', type: 'collection' }]);
	// Each batch carries a comment of 8 MiB and the cursor id never becomes 0, so the listing
	// would go on forever. About sixteen batches reach the limit, well within the 99 answers
	// prepared. The same answer serves both commands: listCollections reads firstBatch, getMore
	// reads nextBatch.
	const batch = [{ name: 'c', options: { comment: 'x'.repeat(2 ** 23) } }];
	const answer = { cursor: { id: 5n, ns: 'shop.$cmd', firstBatch: batch, nextBatch: batch } };
	for (const name of ['listCollections', 'getMore']) deployment.disturb(name, { times: 99, answer });
	await expect(dataService.listCollections('shop')).rejects.toThrow('longer than 128 MB');
});

test('users who may not list see what their rights name', async () => {
	// The role names the database orders, the privileges name two collections in shop. These are
	// the names the service can fall back on when the server refuses a listing.
	const users = [
		{
			name: 'anna',
			password: 'x',
			roles: [{ role: 'readWrite', db: 'orders' }],
			privileges: ['notes', 'recent'].map(collection => ({ resource: { db: 'shop', collection }, actions: ['find'] })),
		},
	];
	const guarded = await startDeployment({ users });
	await guarded.run('shop', { insert: 'notes', documents: [{}] });
	await guarded.run('shop', { create: 'recent', viewOn: 'notes', pipeline: [] });
	const connectionString = guarded.connectionString.replace('//', '//anna:x@');
	const service = await createTestWindow().connectTo({ connectionString });
	const listed = async () =>
		Object.fromEntries((await service.listDatabases()).map(({ name, is_non_existent }) => [name, is_non_existent]));
	// Refuses one listing. The first call therefore has just the names from the rights and marks
	// both databases as not existing. The second is answered and finds shop, whereas orders was
	// never created.
	guarded.disturb('listDatabases', { error: { code: 13, errmsg: 'not authorized' } });
	expect(await listed()).toEqual({ shop: true, orders: true });
	expect(await listed()).toMatchObject({ shop: false, orders: true });
	const listCollections = () => service.listCollections('shop');
	expect(await listCollections()).toMatchObject([
		{ _id: 'shop.notes', is_non_existent: false, readonly: false },
		{ _id: 'shop.recent', is_non_existent: false, readonly: true },
	]);
	// Names tell nothing of rules.
	expect(await service.collectionInfo('shop', 'notes')).toBeNull();
	const error = { code: 13, errmsg: 'not authorized' };
	guarded.disturb('listCollections', { times: 4, error });
	// With the listing refused, both names come from the privileges, and whether the collections
	// exist is unknown, so they are marked as not existing.
	expect(await listCollections()).toMatchObject([{ is_non_existent: true }, { is_non_existent: true }]);
	// No right names anything in logs, so there is nothing to fall back on and the refusal itself
	// is passed on.
	await expect(service.listCollections('logs')).rejects.toThrow('not authorized');
	// Here the server names what this user may read, which is nothing.
	await expect(service.listCollections('logs')).rejects.toThrow(
		/^not authorized on logs to execute command { listCollections: 1, … }$/,
	);
	expect(await service.instance()).toMatchObject({ host: { memory_bits: 0, cpu_frequency: 0 } });
	await service.disconnect();
	await guarded.close();
});

test('a service that knows few commands can be connected to', async () => {
	const unknown = ['connectionStatus', 'hostInfo', 'getParameter', 'listDatabases', 'listCollections'];
	// Each command is answered as unknown for as long as the test runs. That is taken as having
	// nothing to list, unlike the errors in the test of failing listings below.
	const endings = unknown.map(name =>
		deployment.disturb(name, { times: 99, error: { code: 59, errmsg: `no such command: '${name}'` } }),
	);
	expect(await dataService.instance()).toMatchObject({
		auth: { user: null, privileges: [] },
		build: { version: '7.0.14' },
	});
	expect([await dataService.listDatabases(), await dataService.listCollections('shop')]).toEqual([[], []]);
	for (const end of endings) end();
});

test('a service without sessions is read as any other, and what takes long there can be cancelled', async () => {
	const emulator = await startDeployment({ topology: 'standalone' });
	onTestFinished(() => emulator.close());
	// Has to be set before connecting, because the driver learns from this reply what the server
	// can do. Without a session timeout it uses no sessions, so a running command can't be ended
	// by killing its session. The reply is needed repeatedly, as the driver keeps checking the
	// server.
	emulator.disturb('ismaster', { times: 99, reply: { helloOk: false, logicalSessionTimeoutMinutes: undefined } });
	const service = await createTestWindow().connectTo({ connectionString: emulator.connectionString });
	onTestFinished(() => service.disconnect());
	await service.insertOne('shop.orders', { _id: 1 });
	const controller = new AbortController();
	const find = () => service.find('shop.orders', {}, {}, { abortSignal: controller.signal });
	// The same function and signal work while nothing is aborted, so the later failure comes from
	// the abort.
	expect(await find()).toEqual([{ _id: 1 }]);
	emulator.disturb('find', { delay: 60_000 });
	const finding = find();
	controller.abort();
	await expect(finding).rejects.toThrow('aborted');
});

test('a listing that fails is not an empty one', async () => {
	// None of these codes says that the command is unknown or the user lacks the right, so an
	// empty or guessed list would be misleading. Each disturbance serves one call and is set anew.
	for (const error of [
		{ code: 50, errmsg: 'operation exceeded time limit' },
		{ code: 11601, errmsg: 'operation was interrupted' },
		{ code: 18, errmsg: 'Authentication failed.' },
	]) {
		deployment.disturb('listDatabases', { error });
		await expect(dataService.listDatabases()).rejects.toThrow(error.errmsg);
		deployment.disturb('listCollections', { error });
		await expect(dataService.listCollections('shop')).rejects.toThrow(error.errmsg);
		deployment.disturb('listCollections', { error });
		await expect(dataService.collectionInfo('shop', 'orders')).rejects.toThrow(error.errmsg);
	}
	// The answer promises more under cursor id 5, which the server doesn't have. The getMore
	// fails, and the one name already received must not be returned as if it were the complete
	// list.
	const lost = { cursor: { id: 5n, ns: 'shop.$cmd', firstBatch: [{ name: 'orders', type: 'collection' }] } };
	deployment.disturb('listCollections', { answer: lost });
	await expect(dataService.listCollections('shop')).rejects.toMatchObject({ codeName: 'CursorNotFound' });
});

test('statistics of collections, and of views, which have none', async () => {
	await insert(
		'orders',
		range(10).map(_id => ({ _id })),
	);
	await dataService.createView('recent', 'shop.orders', []);
	const stats = await dataService.collectionStats('shop', 'orders');
	expect(stats).toMatchObject({ ns: 'shop.orders', document_count: 10, index_count: 1, is_capped: false });
	expect(stats.avg_document_size).toBe((stats.document_size ?? 0) / 10);
	expect(await dataService.collectionStats('shop', 'recent')).toMatchObject({ document_count: 0, index_size: 0 });
	expect(await dataService.databaseStats('shop')).toMatchObject({ name: 'shop', document_count: 10 });
	expect(await dataService.estimatedCount('shop.orders')).toBe(10);
});

test('a write that not all servers confirm ends like any other, and is told of', async () => {
	// Asks for five confirmations, more than the deployment can give. The writes are carried out
	// but the server adds a complaint about the confirmation.
	const connectionString = `${deployment.connectionString}&w=5`;
	const service = await createTestWindow().connectTo({ connectionString });
	onTestFinished(() => service.disconnect());
	const reasons: string[] = [];
	service.on('writeUnconfirmed', reason => reasons.push(reason));
	const ns = 'shop.orders';
	const ends: [result: Promise<unknown>, expected: unknown][] = [];
	// Waits for each write before the next starts, since they build on each other, and swallows a
	// rejection so that it isn't reported as unhandled. The promise is kept and judged at the end.
	const run = async (result: Promise<unknown>, expected: unknown) => {
		await result.catch(() => {});
		ends.push([result, expected]);
	};
	await run(service.insertOne(ns, { _id: 1 }), { insertedId: 1 });
	await run(service.insertMany(ns, [{ _id: 2 }]), { insertedCount: 1 });
	await run(service.bulkWrite(ns, [{ deleteOne: { filter: { _id: 2 } } }]), { deletedCount: 1 });
	// Document 2 is gone by now, so one document is updated and gets a: 1. The next step raises
	// that to 2.
	await run(service.updateMany(ns, {}, { $set: { a: 1 } }), { modifiedCount: 1 });
	await run(service.findOneAndUpdate(ns, {}, { $inc: { a: 1 } }, { returnDocument: 'after' }), { a: 2 });
	await run(service.createIndex(ns, [['a', 1]]), 'a_1');
	await run(service.aggregate(ns, [{ $out: 'copy' }]), []);
	await run(service.renameCollection('shop.copy', 'other'), undefined);
	await run(service.deleteMany(ns, {}), { deletedCount: 1 });
	await run(service.dropCollection(ns), true);
	// Objects are compared by the fields named here; the index name, true and undefined have to be
	// equal as they are.
	for (const [result, expected] of ends)
		await expect(result).resolves.toEqual(expected instanceof Object ? expect.objectContaining(expected) : expected);
	// One notice for each write, and in each the reason the server gave.
	expect(reasons).toEqual(ends.map(() => 'Not enough data-bearing nodes'));
});

test('a preview of an update changes nothing', async () => {
	// Inserted from 24 down to 0, so the ids 0 to 9 in the preview show that it sorts by _id and
	// stops at ten, rather than taking what comes first.
	await insert(
		'orders',
		range(25)
			.map(_id => ({ _id, a: new Int32(1) }))
			.reverse(),
	);
	const { changes } = await dataService.previewUpdate('shop.orders', {}, { $inc: { a: 1 } });
	expect(changes.map(({ before }) => before._id.value)).toEqual(range(10));
	expect(changes[0]).toEqual({
		before: { _id: new Int32(0), a: new Int32(1) },
		after: { _id: new Int32(0), a: new Int32(2) },
	});
	// All 25 documents still have the old value, although the preview showed a new one.
	expect(await dataService.count('shop.orders', { a: 1 })).toBe(25);
	expect(await dataService.previewUpdate('shop.orders', { a: 9 }, { $inc: { a: 1 } })).toEqual({ changes: [] });
	await insert('names', [{ name: 'ÉTÉ' }]);
	// Strength 1 ignores case and accents, so 'ete' matches 'ÉTÉ'.
	const collation = { locale: 'fr', strength: 1 };
	const named = await dataService.previewUpdate('shop.names', { name: 'ete' }, { $set: { a: 1 } }, { collation });
	expect(named.changes).toHaveLength(1);
});

test('a preview of an update changes what the update will change', async () => {
	await insert('names', [
		{ _id: 'a', items: [{ q: 1 }, { q: 5 }] },
		{ _id: 'B', items: [{ q: 9 }] },
		{ _id: 'c', items: [{ q: 2 }] },
	]);
	// In English order 'a' comes before 'B', while a comparison of bytes would put 'B' first. The
	// $ in the path stands for the first item that the filter matched, so the filter has to be
	// part of the tried update: for 'a' it is the second item, 5, and the 1 stays.
	const [collation, update] = [{ locale: 'en' }, { $set: { 'items.$.q': new Int32(0) } }];
	const preview = (options: object) =>
		dataService.previewUpdate('shop.names', { 'items.q': { $gt: 4 } }, update, { collation, ...options });
	// Cuts a document down to its id and quantities, such as ['a', [1, 5]].
	const values = (document: Document) => [document._id, document.items.map(({ q }: Document) => q.value)];
	const { changes } = await preview({});
	expect(changes.map(({ before, after }) => [values(before), values(after)])).toEqual([
		[
			['a', [1, 5]],
			['a', [1, 0]],
		],
		[
			['B', [9]],
			['B', [0]],
		],
	]);
	// The index holds just 'B', so with the hint the preview has one change although the filter
	// fits 'a' as well.
	const partialFilterExpression = { _id: 'B' };
	await dataService.createIndex('shop.names', [['items.q', 1]], { name: 'few', partialFilterExpression });
	expect((await preview({ hint: 'few' })).changes).toHaveLength(1);

	// The update takes 200 ms and the preview has 100. Running out of time or lacking transactions
	// is told as untried, with no changes and no rejection, so the caller can tell it from an
	// update that changes nothing. An invalid update rejects.
	deployment.disturb('update', { delay: 200 });
	expect(await preview({ timeout: 100 })).toEqual({ changes: [], untried: 'timeout' });
	const errmsg = 'Transaction numbers are only allowed on a replica set member or veltos';
	deployment.disturb('find', { error: { code: 20, errmsg } });
	expect(await preview({})).toEqual({ changes: [], untried: 'unsupported' });
	await expect(dataService.previewUpdate('shop.names', {}, { $foo: 1 })).rejects.toThrow('$foo');
});

test('a sample is what the server picks by chance', async () => {
	const commands = deployment.record();
	await dataService.sample('shop.orders');
	// A size of 0 is sent as it is and not replaced by the default of 1000. The filter comes
	// before the sampling and the fields after it, so the sample is drawn from matching documents.
	await dataService.sample(
		'shop.orders',
		{ query: { a: 1 }, size: 0, fields: { a: 1 } },
		{},
		{ fallbackReadPreference: 'secondaryPreferred' },
	);
	await dataService.sample('shop.orders', { limit: 200 });
	expect(commands.map(plain)).toMatchObject([
		{ pipeline: [{ $sample: { size: 1000 } }], allowDiskUse: true },
		{
			pipeline: [{ $match: { a: 1 } }, { $sample: { size: 0 } }, { $project: { a: 1 } }],
			$readPreference: { mode: 'secondaryPreferred' },
		},
		{ pipeline: [{ $sample: { size: 200 } }] },
	]);
});

test.each<[SampleQuery, ids: number[]]>([
	[{ sort: [['a', -1]], limit: 2 }, [2, 3]],
	[{ sort: { a: 'asc' } as never, skip: 1 }, [2, 3]],
	[{ sort: { $natural: -1 }, limit: 1 }, [3]],
])('of %j, only what a find gives is sampled', async (query, ids) => {
	// The ids 1, 2, 3 have a = 1, 3, 2. Descending with limit 2 gives a = 3 and 2, which are ids 2
	// and 3. Ascending with skip 1 leaves out id 1 and gives the same two. Reverse natural order
	// starts with the last insert, id 3.
	const documents = [1, 3, 2].map((a, index) => ({ _id: index + 1, a }));
	await insert('sampled', documents);
	const sample = await dataService.sample('shop.sampled', { fields: { _id: 1 }, ...query });
	// The sample comes in random order, so the ids are sorted before comparing.
	expect(sample.map(({ _id }) => Number(_id)).sort()).toEqual(ids);
});

test('an explanation ends with its time limit, too', async () => {
	// The limit has to stand beside explain in the command, where it applies to the explaining
	// itself.
	const commands = deployment.record();
	await dataService.explainFind('shop.orders', {}, { maxTimeMS: 700 });
	await dataService.explainAggregate('shop.orders', [], { maxTimeMS: 700 }, { explainVerbosity: 'queryPlanner' });
	expect(commands.map(plain)).toMatchObject([
		{ explain: { find: 'orders' }, verbosity: 'executionStats', maxTimeMS: 700 },
		{ explain: { aggregate: 'orders' }, verbosity: 'queryPlanner', maxTimeMS: 700 },
	]);
});

test('beside the time limit of the connection string the shorter one counts, and each batch of a cursor has it anew', async () => {
	await insert(
		'orders',
		range(3).map(_id => ({ _id })),
	);
	const { connectTo, dataServices } = createTestWindow();
	const service = await connectTo(`${deployment.connectionString}&timeoutMS=700`);
	onTestFinished(() => service.disconnect());
	expect(await service.explainFind('shop.orders', {}, { maxTimeMS: 10_000 })).toHaveProperty('queryPlanner');
	expect(await service.explainAggregate('shop.orders', [])).toHaveProperty('queryPlanner');
	// The delay of 400 ms is below the 700 of the connection string and above the 100 of the call,
	// so just the shorter limit can cause this error.
	deployment.disturb('find', { delay: 400 });
	await expect(service.find('shop.orders', {}, { maxTimeMS: 100 })).rejects.toThrow('Timed out after 100 ms');
	deployment.disturb('aggregate', { delay: 400 });
	await expect(service.count('shop.orders', {}, { maxTimeMS: 100 })).rejects.toThrow('Timed out after 100 ms');

	// Three batches of one document take 300 ms each, 900 in total. That is more than the 700
	// allowed, so the cursor gets through only if each batch has the limit for itself.
	for (const name of ['find', 'getMore']) deployment.disturb(name, { times: 2, delay: 300 });
	const found: Document[] = [];
	const cursor = dataServices.get(service.id).findCursor('shop.orders', {}, { batchSize: 1 });
	for await (const document of cursor) found.push(document);
	expect(found).toHaveLength(3);
});

test('indexes with their size and use', async () => {
	await insert('orders', [{ _id: 1, a: 1, b: 'x' }]);
	const ns = 'shop.orders';
	const key = [
		['a', 1],
		['b', -1],
	] as const;
	expect(await dataService.createIndex(ns, key, { unique: true, name: 'both' })).toBe('both');
	// Zero seconds is a valid expiry and must still make this a ttl index. Without a name given,
	// the index is called a_1 after its field and direction.
	await dataService.createIndex(ns, [['a', 1]], { expireAfterSeconds: 0 });
	expect(await dataService.indexes(ns)).toMatchObject([
		{ ns, name: '_id_', properties: ['unique'], usageCount: 0, usageSince: expect.any(Date) },
		{
			name: 'both',
			fields: [
				{ field: 'a', value: 1 },
				{ field: 'b', value: -1 },
			],
			cardinality: 'compound',
		},
		{ name: 'a_1', type: 'regular', cardinality: 'single', properties: ['ttl'], size: expect.any(Number) },
	]);
	// Two aggregations fail, one for lack of rights and one for an unsupported stage. The indexes
	// are listed all the same, and size and use are undefined rather than 0, which would claim
	// that an index is unused.
	deployment.disturb('aggregate', { error: { code: 13, errmsg: 'not authorized on shop' } });
	deployment.disturb('aggregate', { error: { code: 304, errmsg: 'Stage not supported: $indexStats' } });
	const [index] = await dataService.indexes(ns);
	expect(index).toMatchObject({ usageHost: '', usageSince: new Date(0) });
	expect([index.usageCount, index.size, index.relativeSize]).toEqual([undefined, undefined, undefined]);
	await dataService.dropIndex(ns, 'both');
	expect(await dataService.indexes(ns)).toHaveLength(2);
	expect(await dataService.isListSearchIndexesSupported(ns)).toBe(false);
});

test('the uses of an index on all shards count', async () => {
	const cluster = await startDeployment({ topology: 'router' });
	onTestFinished(() => cluster.close());
	const service = await createTestWindow().connectTo({ connectionString: cluster.connectionString });
	onTestFinished(() => service.disconnect());
	await cluster.run('shop', { insert: 'orders', documents: [{ a: 1 }] });
	await service.createIndex('shop.orders', [['a', 1]]);
	// Taken after the index was made and before it is used. The reported start of counting must
	// not be later, or the uses might not all be covered.
	const createdAt = new Date();
	for (const _ of range(3)) await service.find('shop.orders', { a: 1 });
	// The first entry is the index on _id, so it is skipped.
	const [, index] = await service.indexes('shop.orders');
	expect(index.usageCount).toBe(3);
	expect(index.usageSince.getTime()).toBeLessThanOrEqual(createdAt.getTime());
});

test('the fields of an index keep their order, also where their names are numbers', async () => {
	const commands = deployment.record();
	// A plain object would put '1' and '2' before 'year', because JavaScript moves integer-like
	// keys to the front. Pairs, and the Map further down, keep the order, which decides what an
	// index is good for.
	const key = [
		['year', 1],
		['2', -1],
		['1', 1],
	] as const;
	expect(await dataService.createIndex('shop.orders', key)).toBe('year_1_2_-1_1_1');
	const [{ bytes }] = commands.filter(({ name }) => name === 'createIndexes');
	// Decodes one character per byte, so positions in the text are positions in the message.
	const text = new TextDecoder('latin1').decode(bytes);
	// In BSON an int32 field is a type byte 0x10, the name, a zero byte and four bytes of value.
	// 'year' takes 1 + 4 + 1 + 4 = 10 bytes and '2' takes 7, so the others start 10 and 17 bytes
	// after it.
	const places = key.map(([field]) => text.indexOf(`\x10${field}\0`));
	expect(places).toEqual([expect.any(Number), places[0] + 10, places[0] + 17]);

	const listed = { v: 2, name: 'x', key: new Map<string, number>(key) };
	const answer = { cursor: { id: Long.fromNumber(0), ns: 'shop.orders', firstBatch: [listed] }, ok: 1 };
	deployment.disturb('listIndexes', { answer });
	const [{ fields }] = await dataService.indexes('shop.orders');
	expect(fields.map(({ field }) => field)).toEqual(['year', '2', '1']);
});

test('what the server does can be seen and stopped', async () => {
	const commands = deployment.record();
	expect(await dataService.serverStatus()).toHaveProperty('connections');
	expect(await dataService.top()).toHaveProperty('totals');
	expect(await dataService.currentOp()).toEqual({ inprog: expect.any(Array) });
	await dataService.killOp(5, 'too slow');
	expect(commands.map(plain).at(-1)).toMatchObject({ killOp: 1, op: 5, comment: 'too slow' });
});

test.each([
	['replicaSet', '&readPreference=secondary'],
	['router', ''],
] as const)('an operation is killed on the server that it was seen on (%s)', async (topology, options) => {
	// Several servers could answer here, and the option for the replica set even asks for reads
	// from secondaries, which these calls must not follow.
	const deployment = await startDeployment({ topology, members: 3 });
	const service = await createTestWindow().connectTo(`${deployment.connectionString}${options}`);
	const commands = deployment.record();
	// The calls run at the same time and in several rounds, so that a choice of server made anew
	// for each would likely show.
	for (const _ of range(3)) {
		await Promise.all([service.serverStatus(), service.top(), service.currentOp(), service.killOp(1)]);
	}
	// The driver sends hello and ismaster to the servers on its own to watch them, so they say
	// nothing about where the calls went.
	const asked = commands.filter(({ command }) => !command.hello && !command.ismaster);
	const servers = [...new Set(asked.map(({ server }) => server))];
	// In a replica set the one server has to be the primary. Behind routers it may be any, so the
	// first is compared with itself and the check is that there is no second.
	expect(servers).toEqual([topology === 'replicaSet' ? deployment.primary?.address : servers[0]]);
	expect((await service.serverStatus()).host).toBe(servers[0]);
	await service.disconnect();
	await deployment.close();
});
