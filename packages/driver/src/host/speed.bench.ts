/*
 * Measures what the driver costs beside simpler work: a find beside a bare socket, a long cursor
 * beside a short one, an insert beside mere encoding. Each benchmark starts a worker that replies
 * with prepared bytes, connects a client to the port it reports and returns a pair of results. The
 * client is closed before the worker is stopped.
 */
import { connect, type Socket } from 'node:net';
import { Worker } from 'node:worker_threads';
import { type Document, deserialize, Long, ObjectId, serialize } from '@gannet/bson';
import { type Benchmark, compare } from '@gannet/gannet-bench';
import { VeltoClient } from '.';

/** A server in a thread of its own that answers each command with bytes made beforehand, so that only the driver is measured. */
const serverCode = `
const { createServer } = require('node:net');
const { parentPort, workerData } = require('node:worker_threads');
const reply = (request, opCode, body) => {
	const message = Buffer.alloc(16 + body.length);
	message.writeInt32LE(message.length, 0);
	message.writeInt32LE(request.readInt32LE(4), 8);
	message.writeInt32LE(opCode, 12);
	message.set(body, 16);
	return message;
};
const server = createServer(socket => {
	socket.setNoDelay(true);
	let received = Buffer.alloc(0);
	socket.on('error', () => {});
	socket.on('data', chunk => {
		received = received.length ? Buffer.concat([received, chunk]) : chunk;
		while (received.length >= 16 && received.length >= received.readInt32LE(0)) {
			const request = received.subarray(0, received.readInt32LE(0));
			received = received.subarray(request.length);
			if (request.readInt32LE(12) === 2004) {
				socket.write(reply(request, 1, Buffer.concat([Buffer.from([...new Array(16).fill(0), 1, 0, 0, 0]), workerData.hello])));
				continue;
			}
			const name = request.toString('latin1', 26, request.indexOf(0, 26));
			const answer = workerData[name] ?? workerData.hello;
			socket.write(reply(request, 2013, Buffer.concat([Buffer.alloc(5), answer])));
		}
	});
});
server.listen(0, '127.0.0.1', () => parentPort.postMessage(server.address().port));
`;

/**
 * Answers the handshake and also each command without a reply of its own, which `ok: 1` lets pass
 * as a success.
 */
const hello = {
	ismaster: true,
	isWritablePrimary: true,
	helloOk: true,
	maxBsonObjectSize: 16_777_216,
	maxMessageSizeBytes: 48_000_000,
	maxWriteBatchSize: 100_000,
	maxWireVersion: 21,
	minWireVersion: 0,
	logicalSessionTimeoutMinutes: 30,
	ok: 1,
};

const makeDocument = (index: number) => ({
	_id: new ObjectId(),
	name: `customer ${index}`,
	city: 'Lisbon',
	orders: index % 17,
	total: index * 1.25,
	isActive: index % 2 === 0,
	since: new Date(1_600_000_000_000 + index),
});
const makeDocuments = (count: number) => Array.from({ length: count }, (_, index) => makeDocument(index));
/**
 * An id of 0 tells the driver that the server has nothing more; any other makes it ask for the
 * next batch with getMore.
 */
const cursor = (id: number, name: string, documents: Document[]) => ({
	cursor: { id: Long.fromNumber(id), ns: 'db.c', [name]: documents },
	ok: 1,
});

async function withServer<T>(replies: Record<string, Document>, use: (port: number) => Promise<T>): Promise<T> {
	// Encoded once, before the worker starts, so the cost of it stays out of the measured time.
	const workerData = Object.fromEntries(
		Object.entries({ hello, ...replies }).map(([name, reply]) => [name, serialize(reply)]),
	);
	const worker = new Worker(serverCode, { eval: true, workerData });
	// The server listens on port 0, so the system picks a free one, and the worker posts it once
	// connections are possible.
	const port = await new Promise<number>(resolve => worker.once('message', resolve));
	try {
		return await use(port);
	} finally {
		// Also after a failure, as a listening worker would keep the process alive.
		await worker.terminate();
	}
}

/** Sends a command without a driver and decodes what comes back. */
function makeExchange(socket: Socket) {
	// Holds one waiting caller only, so a command may be sent only after the reply to the one
	// before.
	let done: (reply: Document) => void;
	let received = Buffer.alloc(0);
	socket.on('data', chunk => {
		received = received.length ? Buffer.concat([received, chunk]) : chunk;
		// A reply can come in several chunks; its first four bytes tell the length of the whole.
		if (received.length < received.readInt32LE(0)) return;
		// The document follows 16 bytes of header, 4 of flags and 1 for the kind of section: 21 in
		// all.
		const body = received.subarray(21);
		received = Buffer.alloc(0);
		done(deserialize(body));
	});
	return (command: Document) => {
		const body = serialize(command);
		// The zeros left by `alloc` serve as request id, flags and section kind, so only the
		// length, the opcode and the document are written.
		const message = Buffer.alloc(21 + body.length);
		message.writeInt32LE(message.length, 0);
		message.writeInt32LE(2013, 12);
		message.set(body, 21);
		socket.write(message);
		return new Promise<Document>(resolve => {
			done = resolve;
		});
	};
}

async function times(count: number, run: () => Promise<unknown>) {
	// One after another, as `makeExchange` can't tell overlapping replies apart.
	for (let round = 0; round < count; round++) await run();
}

export default [
	{
		name: 'driver: find of 25 small documents (ms for 1000)',
		against: 'the same bytes over a bare socket, encoded and decoded',
		aim: 1.5,
		run: () =>
			withServer({ find: cursor(0, 'firstBatch', makeDocuments(25)) }, async port => {
				const client = await new VeltoClient(`veltodb://127.0.0.1:${port}/`).connect();
				const collection = client.db('db').collection('c');
				const socket = connect({ port, host: '127.0.0.1', noDelay: true });
				const exchange = makeExchange(socket);
				const lsid = { id: new ObjectId() };
				const result = await compare(
					() => times(1000, () => collection.find({ city: 'Lisbon' }).toArray()),
					() => times(1000, () => exchange({ find: 'c', filter: { city: 'Lisbon' }, lsid, $db: 'db' })),
				);
				socket.destroy();
				await client.close();
				return result;
			}),
	},
	{
		name: 'driver: memory while 100,000 documents pass a cursor (MB)',
		against: 'while 10,000 pass',
		aim: 1.2,
		run: () => {
			// The id stays 1 in each getMore reply, so this cursor never runs out and the reader
			// has to stop by itself.
			const replies = { find: cursor(1, 'firstBatch', []), getMore: cursor(1, 'nextBatch', makeDocuments(1000)) };
			return withServer(replies, async port => {
				const client = await new VeltoClient(`veltodb://127.0.0.1:${port}/`).connect();
				const highest = async (count: number) => {
					let peak = 0;
					let seen = 0;
					for await (const _document of client.db('db').collection('c').find()) {
						// Sampled every 5000 documents: twice in a run of 10,000, twenty times in
						// one of 100,000.
						if (++seen % 5000 === 0) {
							// Exists only when node exposes it; without it, garbage not yet
							// collected counts as well.
							globalThis.gc?.();
							const { heapUsed, external } = process.memoryUsage();
							// Buffers lie outside the heap, so `heapUsed` alone would miss the
							// bytes of the batches.
							peak = Math.max(peak, heapUsed + external);
						}
						if (seen === count) break;
					}
					return peak / 2 ** 20;
				};
				// A first run whose result is dropped, so that what is allocated only once doesn't
				// count for either side.
				await highest(10_000);
				const beside = await highest(10_000);
				const ours = await highest(100_000);
				await client.close();
				// If the driver held on to documents that were read, the longer run would peak far
				// above the shorter one.
				return { ours, beside };
			});
		},
	},
	{
		name: 'driver: insert of 100,000 small documents, 1000 at a time (ms)',
		against: 'encoding them',
		aim: 3,
		run: () =>
			withServer({ insert: { n: 1000, ok: 1 } }, async port => {
				const client = await new VeltoClient(`veltodb://127.0.0.1:${port}/`).connect();
				const collection = client.db('db').collection('c');
				// Made before the clock starts and used again in each round; the server stores
				// nothing, so repeated ids cause no duplicate key errors.
				const batches = Array.from({ length: 100 }, () => makeDocuments(1000));
				const result = await compare(
					async () => {
						// Each batch has 1000 documents, as many as the prepared reply reports in
						// `n`.
						for (const documents of batches) await collection.insertMany(documents);
					},
					() => {
						for (const documents of batches) for (const document of documents) serialize(document);
					},
					7,
				);
				await client.close();
				return result;
			}),
	},
] satisfies Benchmark[];
