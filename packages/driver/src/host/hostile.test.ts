/*
 * Checks how the client copes with servers whose answers have wrong types, never end, carry huge
 * texts or come twice. disturb tells a deployment how to treat a command, and the function it
 * returns ends that again. Several tests share one deployment, while breakEachField starts its own
 * for each wrong value. Calls may fail where the answers are nonsense, but they have to end, and
 * elsewhere results, messages and connections have to stay within bounds.
 */
import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';
import { Binary, type Document, ObjectId } from '@gannet/bson';
import { type Deployment, startDeployment } from '@gannet/test-deployment/host';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { VeltoClient } from './client';
import type { Db } from './db';

let deployment: Deployment;
beforeAll(async () => {
	deployment = await startDeployment();
	await deployment.run('db', { insert: 'c', documents: Array.from({ length: 5 }, (_, _id) => ({ _id })) });
});
afterAll(() => deployment.close());

/** Nothing of this is what any field of an answer should be. */
const nonsense = [
	null,
	-1,
	Number.NaN,
	'nonsense',
	[],
	[null],
	{},
	{ a: { b: 1 } },
	new ObjectId(),
	new Date(Number.NaN),
];

/** Lets servers put nonsense into each of the fields, and does something with them: it may fail, but has to end. */
async function breakEachField(
	commands: string[],
	fields: ((value: unknown) => Document)[],
	use: (deployment: Deployment) => Promise<unknown>,
) {
	// Each value gets a deployment of its own, so the values can run side by side, while the
	// fields take turns on it and don't mix.
	const tryAll = async (value: unknown) => {
		const hostile = await startDeployment();
		await hostile.run('db', { insert: 'c', documents: [1, 2, 3].map(_id => ({ _id })) });
		for (const makeReply of fields) {
			const reply = makeReply(value);
			const endings = commands.map(name => hostile.disturb(name, { times: 99, reply }));
			// A rejection is as good as a result here. What would fail the test is a call that
			// never settles.
			await use(hostile).catch(() => {});
			for (const end of endings) end();
		}
		await hostile.close();
	};
	await Promise.all(nonsense.map(tryAll));
}
const field = (name: string) => (value: unknown) => ({ [name]: value });

test('no field of a greeting can harm the client that reads it', async () => {
	const greeting = await deployment.run('admin', { hello: 1 });
	const topologyVersion = { processId: new ObjectId(), counter: 1n };
	const names = [...Object.keys(greeting), 'passives', 'tags', 'compression', 'topologyVersion', '$clusterTime', 'msg'];
	// A valid topologyVersion goes along with each wrong field and is replaced when its own turn
	// comes, as the later key wins.
	const fields = names.map(name => (value: unknown) => ({ topologyVersion, [name]: value }));
	await breakEachField(['ismaster', 'hello'], fields, async ({ connectionString }) => {
		// A broken greeting may leave no usable server, so the search for one is kept short: there
		// is an attempt for each pair of value and field.
		const client = new VeltoClient(connectionString, { serverSelectionTimeoutMS: 50 });
		await client
			.db('db')
			.collection('c')
			.insertOne({})
			.catch(() => {});
		await client.close();
	});
});

/**
 * Each command with a call that leads to it. getMore needs a batchSize of 1, as the three
 * documents could otherwise fit into the first batch; insert goes to d and leaves those in c
 * alone.
 */
const answers: [name: string, use: (db: Db) => Promise<unknown>][] = [
	['find', db => db.collection('c').find().toArray()],
	['getMore', db => db.collection('c').find({}, { batchSize: 1 }).toArray()],
	['aggregate', db => db.collection('c').aggregate([]).toArray()],
	['insert', db => db.collection('d').insertMany([{ a: 1 }, { a: 2 }])],
	['update', db => db.collection('c').updateOne({ _id: 1 }, { $set: { a: 1 } })],
	['listCollections', db => db.listCollections().toArray()],
	['listDatabases', db => db.admin().listDatabases()],
];
test.each(answers)('no field of the answer to %s can either', async (name, use) => {
	const names = ['ok', 'cursor', 'n', 'nModified', 'upserted', 'writeErrors', 'writeConcernError', 'errorLabels'];
	const cursorFields = ['id', 'ns', 'firstBatch', 'nextBatch', 'postBatchResumeToken'];
	// A finished cursor with nothing wrong in it, so that each entry made from it has one wrong
	// field.
	const cursor = { id: 0n, ns: 'db.c', firstBatch: [], nextBatch: [] };
	const fields = [
		...[...names, '$clusterTime', 'operationTime', 'databases', 'code'].map(field),
		...cursorFields.map(name => (value: unknown) => ({ cursor: { ...cursor, [name]: value } })),
	];
	// One client per deployment lives through all the fields, so whatever a wrong answer leaves
	// behind in it meets the next one. The clients are closed after their deployments.
	const clients = new Map<Deployment, VeltoClient>();
	await breakEachField([name], fields, hostile => {
		const client = clients.get(hostile) ?? new VeltoClient(hostile.connectionString, { serverSelectionTimeoutMS: 500 });
		clients.set(hostile, client);
		return use(client.db('db'));
	});
	await Promise.all(Array.from(clients.values(), client => client.close(true)));
});

test('a server that goes on after the limit is stopped there', async () => {
	const client = new VeltoClient(deployment.connectionString);
	const collection = client.db('db').collection('c');
	const batch = Array.from({ length: 10 }, (_, _id) => ({ _id }));
	// An id other than 0 says that more is to come, and nextBatch repeats the same ten documents.
	// A limit of 25 is thus met by 10, 10 and 5 from the third batch.
	const endless = { cursor: { id: 5n, ns: 'db.c', firstBatch: batch, nextBatch: batch }, ok: 1 };
	const endings = ['find', 'aggregate', 'getMore'].map(name =>
		deployment.disturb(name, { times: 99, answer: endless }),
	);
	const received = deployment.record();
	expect(await collection.find({}, { limit: 25 }).toArray()).toHaveLength(25);
	expect(await collection.aggregate([{ $limit: 15 }, { $project: { a: 1 } }]).toArray()).toHaveLength(15);
	expect(await collection.aggregate([{ $sample: { size: 5 } }]).toArray()).toHaveLength(5);
	expect(await collection.countDocuments()).toBe(0);
	// One for each of the four calls: the server never reports the end of its cursor, so the
	// client has to close it.
	expect(received.filter(({ name }) => name === 'killCursors')).toHaveLength(4);
	for (const end of endings) end();
	await client.close();
});

test('an error has a message that fits into a window', async () => {
	const client = new VeltoClient(deployment.connectionString);
	const errmsg = 'x'.repeat(1e6);
	const collection = client.db('db').collection('d');
	// Takes the sum, as the long text could be cut in one of the two and stay whole in the other.
	const getLength = ({ message, errmsg }: { message: string; errmsg: string }) => message.length + errmsg.length;
	deployment.disturb('insert', { error: { code: 2, errmsg } });
	expect(await collection.insertOne({}).catch(getLength)).toBeLessThan(10_000);
	deployment.disturb('insert', { reply: { writeErrors: [{ index: 0, code: 2, errmsg }] } });
	const error = await collection.insertMany([{}]).catch(error => error);
	expect(JSON.stringify([error, error.message, error.writeErrors]).length).toBeLessThan(50_000);
	await client.close();

	for (const reply of [{ setName: errmsg }, { hosts: [errmsg] }, { me: errmsg }]) {
		const end = deployment.disturb('ismaster', { times: 9, reply });
		const misled = new VeltoClient(deployment.connectionString, { serverSelectionTimeoutMS: 100 });
		const addresses: string[] = [];
		misled.on('serverOpening', ({ address }) => addresses.push(address));
		const failure = await misled.connect().catch(({ message }) => message);
		expect(`${failure}${addresses}`.length).toBeLessThan(5000);
		await misled.close();
		end();
	}
});

test('a password is salted a million times at most', async () => {
	const auth = { username: 'me', password: 'sesame' };
	const client = new VeltoClient(deployment.connectionString, { auth });
	// The server sets how many rounds the client has to compute, so the client must refuse this
	// count before it begins: two thousand million rounds would outlast the test.
	const payload = new Binary(Buffer.from('r=x,s=c2FsdA==,i=2000000000'));
	deployment.disturb('saslStart', { answer: { ok: 1, conversationId: 1, done: false, payload } });
	await expect(client.connect()).rejects.toThrow('too many iterations of the password: 2000000000');
});

/** Stands before a deployment and may change what it answers. */
async function startMiddleman(change: (answer: Buffer) => Buffer) {
	let connectionCount = 0;
	const sockets = new Set<Socket>();
	const server = createServer(socket => {
		connectionCount++;
		const target = connect(Number(deployment.servers[0]?.address.split(':')[1]), '127.0.0.1');
		sockets.add(socket);
		// The end of either side takes the other along. The empty error handlers are needed
		// because Node throws an error event that has no listener.
		socket.on('error', () => {}).on('close', () => target.destroy());
		target.on('error', () => {}).on('close', () => socket.destroy());
		socket.pipe(target);
		// Only the answers are changed; requests pass through the pipe as they are.
		target.on('data', answer => socket.write(change(answer)));
	});
	await once(server.listen(0, '127.0.0.1'), 'listening');
	return {
		uri: `veltodb://127.0.0.1:${(server.address() as AddressInfo).port}/?directConnection=true`,
		connectionCount: () => connectionCount,
		close() {
			// server.close only stops new connections, so the open ones are destroyed here.
			for (const socket of sockets) socket.destroy();
			server.close();
		},
	};
}

test('two greetings in one piece lead to no storm of connections', async () => {
	const middleman = await startMiddleman(answer => Buffer.concat([answer, answer]));
	const client = new VeltoClient(middleman.uri, { serverSelectionTimeoutMS: 300 });
	await expect(client.db('db').command({ ping: 1 })).rejects.toThrow();
	expect(middleman.connectionCount()).toBeLessThan(5);
	await client.close();
	middleman.close();
});
