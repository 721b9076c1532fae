/*
 * Measures the analysis of a CSV file, the import and the export of JSON, each against a plain
 * yardstick. For import and export the file forks itself: the child runs a deployment with
 * prepared answers, so that the server's work takes little time and none of it in the measuring
 * process. Parent and child talk by messages: first comes the connection string, and then each
 * "again" is answered with "ready" once the next export can be served. Files live in a temporary
 * folder that is removed even if a run fails.
 */
import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { createReadStream } from 'node:fs';
import { mkdtemp, open, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { fileURLToPath } from 'node:url';
import { type Document, ObjectId, serialize } from '@gannet/bson';
import { VeltoClient } from '@gannet/driver/host';
import { type Benchmark, type Comparison, compare } from '@gannet/gannet-bench';
import { CursorBatch, startDeployment } from '@gannet/test-deployment/host';
import type { HostDataService } from '@gannet/veltodb-data-service/host';
import { analyzeCSVFields } from './csv-fields';
import { createExporter } from './exporter';
import { createImporter } from './importer';

const megabytes = 40;

/** Rows as a shop exports them, with every kind of value. */
const row = (index: number) =>
	`${index},2026-01-${String(1 + (index % 28)).padStart(2, '0')},"Doe, ${index}",${index / 7},true,,Lisbon,/a/,5f0c1e2d3a4b5c6d7e8f9a0b\n`;

async function inFolder<Result>(run: (folder: string) => Promise<Result>): Promise<Result> {
	const folder = await mkdtemp(join(tmpdir(), 'gannet-bench-'));
	try {
		return await run(folder);
	} finally {
		await rm(folder, { recursive: true });
	}
}

const findTypes = () =>
	inFolder(async folder => {
		const path = join(folder, 'orders.csv');
		const rows = Array.from({ length: 10_000 }, (_, index) => row(index)).join('');
		// The rows are plain ASCII, so their length in characters is their size in bytes. Rounding
		// up makes the file at least as big as the name of the benchmark says.
		const repetitions = Math.ceil((megabytes * 1e6) / rows.length);
		await writeFile(path, `number,date,customer,price,paid,note,city,pattern,_id\n${rows.repeat(repetitions)}`);
		const options = { signal: new AbortController().signal, onProgress() {} };
		const start = performance.now();
		await analyzeCSVFields(path, { delimiter: ',' }, options);
		// Nothing is run for comparison here: the other time is what 20 MB a second would take,
		// which is 2000 ms for 40 MB.
		return { ours: performance.now() - start, beside: (megabytes / 20) * 1000 };
	});

const batchSize = 10_000;
const batches = 10;
/**
 * This is 100,000 documents, and the plain loops below rely on it being a multiple of 1000.
 */
const count = batchSize * batches;

const createDocument = (index: number) => ({
	_id: new ObjectId(index),
	number: index,
	customer: { name: `Customer ${index}`, city: 'Lisbon' },
	total: index + 0.99,
	tags: ['new', 'gift'],
	note: 'Please leave the parcel with the neighbours.',
});

/** Runs in a process of its own: has the same documents again and again, and forgets what is written to it. */
async function serveDocuments() {
	const deployment = await startDeployment({ topology: 'standalone' });
	const documents = Array.from({ length: batchSize }, (_, index) => serialize(createDocument(index)));
	const answer = (name: 'firstBatch' | 'nextBatch', id: bigint) => ({
		answer: { ok: 1, cursor: new CursorBatch(name, documents, 'shop.orders', id) },
	});
	// Every insert is told that 1000 documents were written, whatever it holds. This answer never
	// runs out, so it is set only once.
	deployment.disturb('insert', { times: Number.POSITIVE_INFINITY, answer: { ok: 1, n: 1000 } });
	process.on('message', () => {
		deployment.disturb('find', answer('firstBatch', 1n));
		// One find, eight getMore with a cursor that goes on and one with id 0, which tells the
		// driver that the cursor is finished: 10 batches of 10,000 documents, as many as count
		// says. One export uses them up.
		deployment.disturb('getMore', { ...answer('nextBatch', 1n), times: batches - 2 });
		deployment.disturb('getMore', answer('nextBatch', 0n));
		process.send?.('ready');
	});
	// Sent only after the listener above is in place, so no "again" can be missed.
	process.send?.(deployment.connectionString);
}

interface Bench {
	child: ChildProcess;
	folder: string;
	orders: ReturnType<ReturnType<VeltoClient['db']>['collection']>;
	dataServices: { get(): HostDataService };
}

/** Measures beside a deployment that costs next to nothing. */
const withDeployment = (measure: (bench: Bench) => Promise<Comparison>) =>
	inFolder(async folder => {
		// The argument becomes process.argv[2] in the child, which makes the end of this module
		// serve documents there.
		const child = fork(fileURLToPath(import.meta.url), ['deployment']);
		const [connectionString] = await once(child, 'message');
		const client = await new VeltoClient(connectionString).connect();
		try {
			const orders = client.db('shop').collection('orders');
			const dataService = {
				client,
				// The namespace is ignored, as there is only the one collection. These few members
				// are all that the data service has here, so an importer or exporter that needs
				// another one fails until it is added.
				bulkWrite: (_ns: string, operations: never[], options: object) => orders.bulkWrite(operations, options),
				findCursor: (_ns: string, filter: Document, options: object) => orders.find(filter, options),
			};
			return await measure({ child, folder, orders, dataServices: { get: () => dataService as never } });
		} finally {
			// The client goes first, while its server is still there to close the connections
			// with. The folder is removed after both.
			await client.close();
			child.kill();
		}
	});

const { signal } = new AbortController();

const importFile = () =>
	withDeployment(async ({ folder, orders, dataServices }) => {
		const fileName = join(folder, 'orders.json');
		// The number replaces the ObjectId, so the lines are plain JSON that JSON.parse reads as
		// well as the importer does.
		const lines = Array.from(
			{ length: count },
			(_, index) => `${JSON.stringify({ ...createDocument(index), _id: index })}\n`,
		);
		await writeFile(fileName, lines.join(''));
		const importer = createImporter(dataServices);
		const request = {
			dataServiceId: 0,
			ns: 'shop.orders',
			fileName,
			modifiedAt: 0,
			format: { fileType: 'json', isMultiline: true },
			stopOnErrors: false,
			ignoreEmptyStrings: true,
			headers: [],
			fieldTypes: new Map(),
			dayFirstFields: new Set<string>(),
			codeFields: new Set<string>(),
		} as const;
		return compare(
			() => importer.importFile(request, { signal, onStart() {}, onProgress() {} }),
			async () => {
				let batch: Document[] = [];
				for await (const line of createInterface(createReadStream(fileName))) {
					batch.push(JSON.parse(line));
					// Whatever is left when the lines end would not be inserted, but 100,000
					// documents fill 100 batches exactly.
					if (batch.length < 1000) continue;
					await orders.insertMany(batch);
					batch = [];
				}
			},
			5,
		);
	});

const exportFile = () =>
	withDeployment(async ({ child, folder, orders, dataServices }) => {
		const exporter = createExporter(dataServices);
		// Has to run before each export, ours or the other, because the previous one has used up
		// the answers. Without waiting for "ready", the find could reach the deployment before
		// they are set. Its time counts on both sides alike.
		const prepare = async () => {
			child.send('again');
			await once(child, 'message');
		};
		const request = {
			dataServiceId: 0,
			ns: 'shop.orders',
			query: {},
			filePath: join(folder, 'ours.json'),
			format: { fileType: 'json', jsonFormatVariant: 'relaxed' },
		} as const;
		return compare(
			async () => {
				await prepare();
				await exporter.exportDocuments(request, { signal, onStart() {}, onProgress() {} });
			},
			async () => {
				await prepare();
				const file = await open(join(folder, 'beside.json'), 'w');
				let texts: string[] = [];
				for await (const document of orders.find()) {
					texts.push(JSON.stringify(document));
					// As with the import, the documents fill whole batches, so no texts are left
					// over when the loop ends.
					if (texts.length < 1000) continue;
					await file.write(texts.join(',\n'));
					texts = [];
				}
				await file.close();
			},
			5,
		);
	});

// True only in the forked child. Whoever loads the module for its benchmarks passes over this
// line.
if (process.argv[2] === 'deployment') await serveDocuments();

export default [
	{ name: `types of a CSV file of ${megabytes} MB (ms)`, against: '20 MB a second', aim: 1, run: findTypes },
	{ name: `import of ${count} documents`, against: 'JSON.parse and a bare insert', aim: 1.8, run: importFile },
	{ name: `export of ${count} documents`, against: 'a bare find and JSON.stringify', aim: 1.4, run: exportFile },
] satisfies Benchmark[];
