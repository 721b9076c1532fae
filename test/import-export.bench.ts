/*
 * Measures an export and an import of about 1 GB through the real window. The file plays two
 * parts: loaded as a benchmark it forks itself, and the child, told apart by an argument, serves
 * the documents. Parent and child take turns by messages: the connection string, "begin", then
 * "ready". A single run yields time, memory and longest task, and the four exported benchmarks
 * read their figures from it.
 */
import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { ObjectId, serialize } from '@gannet/bson';
import type { Benchmark } from '@gannet/gannet-bench';
import { CursorBatch, startDeployment } from '@gannet/test-deployment/host';
import type { Locator, Page } from 'playwright';
import { startProgram } from './program';

const batchSize = 14_000;
const batches = 72;
/**
 * 14,000 × 72 = 1,008,000 documents, just enough to pass 1 GB at 1 kB each.
 */
const count = batchSize * batches;

/** A document of 1 kB. */
const createDocument = (index: number) => ({
	_id: new ObjectId(index),
	number: 100_000 + index,
	placed: new Date(1.7e12 + index * 60_000),
	customer: { name: `Customer ${index}`, email: `customer${index}@example.com`, newsletter: index % 3 === 0 },
	items: [1, 2, 3].map(quantity => ({ sku: `SKU-${index}-${quantity}`, quantity, price: quantity + 0.99 })),
	tags: ['new', 'gift'],
	note: 'Please leave the parcel with the neighbours when nobody opens the door. '.repeat(8),
});

/** Runs in a process of its own: has the same documents again and again, and forgets what is written to it. */
async function serveDocuments() {
	const deployment = await startDeployment({ topology: 'standalone' });
	// A real document, so that the database and the collection are there to be clicked before the
	// prepared replies take over.
	await deployment.run('shop', { insert: 'orders', documents: [createDocument(0)] });
	// Registered before the connection string is sent, so the parent's "begin" can't come too
	// early.
	process.once('message', () => {
		// Encoded once, or the export would wait for the deployment.
		const documents = Array.from({ length: batchSize }, (_, index) => serialize(createDocument(index)));
		const answer = (name: 'firstBatch' | 'nextBatch', id: bigint) => ({
			answer: { ok: 1, cursor: new CursorBatch(name, documents, 'shop.orders', id) },
		});
		deployment.disturb('find', answer('firstBatch', 1n));
		// One reply to find, 70 to getMore and a last one make the 72 batches. Cursor id 1 means
		// that there is more; the last reply has id 0, which ends the cursor. A change to these
		// counts has to keep the sum equal to batches.
		deployment.disturb('getMore', { ...answer('nextBatch', 1n), times: batches - 2 });
		deployment.disturb('getMore', answer('nextBatch', 0n));
		// Says 1000 for each insert, whatever it holds, and stores nothing.
		deployment.disturb('insert', { times: Number.POSITIVE_INFINITY, answer: { ok: 1, n: 1000 } });
		process.send?.('ready');
	});
	process.send?.(deployment.connectionString);
}

/** The most memory, in MB, that a process below this one has had. */
function getPeakMemory(parent: number): number {
	const peaks = readdirSync('/proc')
		.filter(name => /^\d+$/.test(name))
		.map(pid => {
			try {
				const status = readFileSync(`/proc/${pid}/status`, 'utf8');
				const read = (name: string) => new RegExp(`^${name}:\\s*(\\w+)`, 'm').exec(status)?.[1];
				// VmHWM is the peak that Linux keeps for a process, in kB: 250,000 becomes 250 MB.
				// Only direct children named node count; all others give 0.
				return read('Name') === 'node' && Number(read('PPid')) === parent ? Number(read('VmHWM')) / 1000 : 0;
			} catch {
				return 0; // it has ended
			}
		});
	return Math.max(...peaks);
}

const chooseFile = async (window: Page, button: string, path: string) => {
	const dialog = window.getByRole('dialog').filter({ hasText: 'Hidden files' });
	const field = dialog.getByRole('textbox').last();
	await field.fill(path);
	await field.press('Enter');
	// For an export, Enter on the typed path is the last step. An import goes on to pick the file
	// from the list.
	if (button === 'Export…') return;
	await dialog.getByRole('option', { name: 'orders.json' }).waitFor();
	await dialog.getByRole('button', { name: 'Select' }).click();
};

/** The milliseconds until the end shows, and the longest task of the page in between, without what opens and closes dialogs. */
async function watch(window: Page, end: Locator) {
	// Taken from the page's clock, the one that the start times of its long tasks also refer to.
	const start = await window.evaluate<number>('performance.now()');
	await end.waitFor();
	const time = (await window.evaluate<number>('performance.now()')) - start;
	// Leaves out the first and the last second. With a start at 5000 and a time of 60,000, tasks
	// that start between 6000 and 64,000 count. Below two seconds nothing is left, and the task is
	// 0.
	const range = `startTime > ${start + 1000} && startTime < ${start + time - 1000}`;
	const task = await window.evaluate<number>(
		`Math.max(0, ...tasks.filter(({ startTime }) => ${range}).map(({ duration }) => duration))`,
	);
	return { time, task };
}

async function measure(child: ChildProcess) {
	const folder = mkdtempSync(join(tmpdir(), 'gannet-bench-'));
	// measure() runs up to this point in the same turn as the fork, so the child's first message
	// can't be missed.
	const [connectionString] = await once(child, 'message');
	const program = await startProgram({ args: [connectionString] });
	try {
		const window = await program.getWindow();
		window.setDefaultTimeout(120_000);
		await window.getByRole('treeitem', { name: new URL(connectionString).host, exact: true, expanded: true }).click();
		for (const name of ['shop', 'orders']) await window.getByRole('gridcell', { name, exact: true }).click();
		await window.getByTestId('documents-status').waitFor();
		// Sent once the collection is on screen, since from then on find returns the prepared
		// batches. The reply comes when the documents are encoded, which keeps that work out of
		// the measured time.
		child.send('begin');
		await once(child, 'message');
		await window.evaluate(`
			globalThis.tasks = [];
			new PerformanceObserver(list => tasks.push(...list.getEntries())).observe({ entryTypes: ['longtask'] });
		`);

		const path = join(folder, 'orders.json');
		await window.getByRole('button', { name: 'Export Data' }).click();
		await window.getByRole('menuitem', { name: 'Export the full collection' }).click();
		await window.getByRole('button', { name: 'Export…' }).click();
		await chooseFile(window, 'Export…', path);
		// The clock in watch() starts when it is called, so the export has to be under way by
		// then.
		await window.getByText('Starting…').waitFor();
		const exporting = await watch(window, window.getByText('Export completed.'));
		// A file that is too small means that documents are missing, and the time for each would
		// look better than it is.
		if (statSync(path).size < 1e9) throw new Error('The export is smaller than 1 GB');

		await window.getByRole('button', { name: 'Add data' }).click();
		await window.getByRole('menuitem', { name: 'Import JSON or CSV file' }).click();
		await chooseFile(window, 'Import', path);
		await window.getByRole('dialog', { name: 'Import' }).getByRole('button', { name: 'Import' }).click();
		const importing = await watch(window, window.getByText(`${count} documents imported.`));
		// The peak is read before the finally block stops the program, because its processes leave
		// /proc when they end.
		return { exporting, importing, memory: getPeakMemory(program.pid) };
	} finally {
		await program.stop();
		rmSync(folder, { recursive: true });
	}
}

/**
 * Holds the promise and not its result, so callers that come while the run is under way share it.
 * A run that fails does so for all four benchmarks.
 */
let measured: ReturnType<typeof measure> | undefined;

/** Seconds. */
const timeLimit = 600;

/** One run gives all figures. */
function run() {
	if (measured) return measured;
	const child = fork(fileURLToPath(import.meta.url), ['deployment']);
	// The child serves until it is killed, so this happens after a failure too.
	measured = measure(child).finally(() => child.kill());
	return measured;
}

// In the child, argv[2] is the argument given to fork().
if (process.argv[2] === 'deployment') await serveDocuments();

export default [
	{
		name: 'export of 1 GB, documents of 1 kB (µs for each)',
		against: '30,000 documents a second',
		aim: 1,
		timeLimit,
		// Milliseconds over documents, times 1000, gives µs for each: 33.6 s for 1,008,000
		// documents is 33.3, exactly what 30,000 a second comes to.
		run: async () => ({ ours: ((await run()).exporting.time / count) * 1000, beside: 1e6 / 30_000 }),
	},
	{
		name: 'import of 1 GB, documents of 1 kB (µs for each)',
		against: '20,000 documents a second',
		aim: 1,
		timeLimit,
		run: async () => ({ ours: ((await run()).importing.time / count) * 1000, beside: 1e6 / 20_000 }),
	},
	{
		name: 'most memory of the host that exports and imports 1 GB (MB)',
		against: 'the aim',
		aim: 1,
		timeLimit,
		run: async () => ({ ours: (await run()).memory, beside: 250 }),
	},
	{
		name: 'longest task of the page while 1 GB is exported and imported (ms)',
		against: 'the aim',
		aim: 1,
		timeLimit,
		run: async () => {
			// The longer of the two phases counts, each without its first and last second.
			const { exporting, importing } = await run();
			return { ours: Math.max(exporting.task, importing.task), beside: 50 };
		},
	},
] satisfies Benchmark[];
