/*
 * These tests send documents through the importer and the exporter against a demo deployment that
 * is started anew for each test. Both services are called as a window calls them, by name and over
 * its two ends, while the expected values are read from the deployment directly. Files go into a
 * temporary folder, and imports go into the collection "examples.copies". Tests that need a
 * certain moment or failure set it up with the deployment's disturbances and recordings, which
 * have to be in place before the command they concern is sent.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { remote, serve } from '@gannet/ferrule-ipc';
import { exporterName, importerName } from '@gannet/gannet-import-export';
import { setApplicationFacts } from '@gannet/gannet-utils';
import { type Deployment, startDemoDeployment } from '@gannet/test-deployment/host';
import { createTestWindow } from '@gannet/veltodb-data-service/host';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { FileFormat } from '../importer';
import { createExporter, createImporter } from '.';

let deployment: Deployment;
let folder: string;
// The folder holds the files of the tests and is the application's storage path too, so removing
// it afterwards clears both.
beforeEach(async () => {
	deployment = await startDemoDeployment();
	folder = await mkdtemp(join(tmpdir(), 'gannet-round-trip-'));
	setApplicationFacts({ name: 'Gannet', storagePath: folder });
});
// The application facts are shared by the whole process, so they are emptied again before the
// folder they point to is gone.
afterEach(async () => {
	setApplicationFacts({});
	await deployment.close();
	await rm(folder, { recursive: true });
});

/**
 * Each call makes a window with a connection of its own, so a test can connect with other options
 * to the same deployment. The services are served on one end and called from the other. Unless a
 * test passes a signal, it gets one that nobody can abort.
 */
async function open(connectionString = deployment.connectionString) {
	const { page, host, dataServices, connectTo } = createTestWindow();
	serve(page, importerName, createImporter(dataServices));
	serve(page, exporterName, createExporter(dataServices));
	const { id: dataServiceId } = await connectTo(connectionString);
	const importer = remote(host, importerName);
	const importFile = (fileName: string, format: FileFormat, signal = new AbortController().signal) =>
		importer.importFile(
			{
				dataServiceId,
				ns: 'examples.copies',
				fileName,
				modifiedAt: 0,
				format,
				stopOnErrors: false,
				ignoreEmptyStrings: true,
				headers: [],
				fieldTypes: new Map(),
				dayFirstFields: new Set(),
				codeFields: new Set(),
			},
			{ signal, onStart() {}, onProgress() {} },
		);
	return { dataServiceId, importFile, exporter: remote(host, exporterName) };
}

/**
 * Takes only the first batch and never asks for more, so it is right for collections of up to 1000
 * documents.
 */
const read = async (find: string) =>
	(await deployment.run('examples', { find, batchSize: 1000 })).cursor.firstBatch as unknown[];

// Canonical Extended JSON names the type of each number, whereas relaxed JSON would write an Int32
// and a Double alike. The comparison is with what the server holds, so a type that is added to the
// demo data is covered without a change here. It also needs the copies in the same order.
test('canonical JSON keeps every value of every type', async () => {
	const { dataServiceId, importFile, exporter } = await open();
	const filePath = join(folder, 'types.json');
	const result = await exporter.exportDocuments(
		{
			dataServiceId,
			ns: 'examples.types',
			query: {},
			filePath,
			format: { fileType: 'json', jsonFormatVariant: 'canonical' },
		},
		{ signal: new AbortController().signal, onStart() {}, onProgress() {} },
	);
	const documents = await read('types');
	expect(result).toEqual({ docsWritten: documents.length, aborted: false });
	const outcome = await importFile(filePath, { fileType: 'json', isMultiline: false });
	expect(outcome).toMatchObject({ docsWritten: documents.length, errorCount: 0 });
	expect(await read('copies')).toEqual(documents);
});

test('an exported query and an exported pipeline reach the server with all their options', async () => {
	const { dataServiceId, exporter } = await open();
	const received = deployment.record();
	const options = { collation: { locale: 'en', strength: 2 }, hint: '_id_', maxTimeMS: 5000 };
	const request = {
		dataServiceId,
		ns: 'examples.types',
		filePath: join(folder, 'file'),
		format: { fileType: 'csv' },
	} as const;
	const execution = { signal: new AbortController().signal, onStart() {}, onProgress() {} };
	await exporter.exportDocuments({ ...request, query: { filter: {}, ...options } }, execution);
	await exporter.exportDocuments({ ...request, query: {}, aggregation: { stages: [], options } }, execution);
	const sent = received.filter(({ name }) => name === 'find' || name === 'aggregate').map(({ command }) => command);
	// Going through JSON leaves plain data without undefined fields. The commands may have further
	// fields, but the list has to match in length, so a third find or aggregate would fail the
	// test.
	expect(JSON.parse(JSON.stringify(sent))).toMatchObject([
		{ find: 'types', ...options },
		{ aggregate: 'types', ...options },
	]);
});

test('an import tells what the server has refused or not answered, and can be stopped while it writes', async () => {
	const { importFile } = await open();
	const fileName = join(folder, 'lines.json');
	const lines = Array.from({ length: 2500 }, (_, index) => `{"_id":${index % 1200}}`);
	await writeFile(fileName, lines.join('\n'));
	const format: FileFormat = { fileType: 'json', isMultiline: true };
	const outcome = await importFile(fileName, format);
	expect(outcome).toMatchObject({ docsProcessed: 2500, docsWritten: 1200, errorCount: 1300 });
	expect(outcome.firstErrors[0]).toMatchObject({ name: 'WriteError', message: expect.stringContaining('E11000') });

	const controller = new AbortController();
	const arrived = deployment.record();
	let goOn = () => {};
	// Holds back the answer to the insert until the test calls goOn, so that the abort surely
	// comes while a batch is being written.
	deployment.disturb('insert', {
		delay: new Promise<void>(resolve => {
			goOn = resolve;
		}),
	});
	const stopped = importFile(fileName, format, controller.signal);
	// Aborting before the insert has arrived would test an import that has sent nothing.
	await expect.poll(() => arrived.some(({ name }) => name === 'insert')).toBe(true);
	controller.abort();
	goOn();
	// The batch that was out is still counted. Its 1000 ids are all stored since the first import,
	// so each is refused, and the other 1500 lines are never sent.
	expect(await stopped).toMatchObject({ aborted: true, docsWritten: 0, errorCount: 1000 });
});

test('an import outlives broken connections, and tells where no answer says what is stored', async () => {
	const fileName = join(folder, 'lines.json');
	const format: FileFormat = { fileType: 'json', isMultiline: true };
	const importOver = async (connectionString?: string) => {
		deployment.disturb('insert', { close: 'after', times: 3 });
		return (await open(connectionString)).importFile(fileName, format);
	};
	await writeFile(fileName, Array.from({ length: 1500 }, (_, a) => `{"a":${a}}`).join('\n'));
	expect(await importOver()).toMatchObject({ docsWritten: 1500, docsUnconfirmed: 0, error: undefined });
	// The outcome alone wouldn't show documents that were stored twice by a repeated insert, but
	// this count would.
	expect((await deployment.run('examples', { count: 'copies' })).n).toBe(1500);

	// Values need no lines of their own: two documents on one line are two documents.
	await writeFile(fileName, '{"a":1} {"a":2}');
	const { connectionString } = deployment;
	// Adds to the options if there are some, and otherwise begins them: "host" becomes
	// "host/?w=0", and "host/?a=b" becomes "host/?a=b&w=0".
	const withOption = (option: string) => `${connectionString}${connectionString.includes('?') ? '&' : '/?'}${option}`;
	const unknown = { docsWritten: 0, docsUnconfirmed: 2 };
	// Without retries nobody can tell whether the insert was carried out before the connection
	// broke, so both documents are unconfirmed rather than failed. With w=0 no answer is asked
	// for, and having sent them counts as written.
	expect(await importOver(withOption('retryWrites=false'))).toMatchObject({ ...unknown, error: expect.any(Error) });
	expect(await importOver(withOption('w=0'))).toMatchObject({ docsWritten: 2, docsUnconfirmed: 0, error: undefined });
});

test('an import tells that its collection was dropped meanwhile, by whomever', async () => {
	const { importFile } = await open();
	const fileName = join(folder, 'lines.json');
	await writeFile(fileName, Array.from({ length: 2500 }, (_, a) => `{"a":${a}}`).join('\n'));
	const format: FileFormat = { fileType: 'json', isMultiline: true };
	expect(await importFile(fileName, format)).toMatchObject({ docsWritten: 2500, wasDropped: false });
	// The lines have no ids, so a second import of the same file collides with nothing. That the
	// collection already exists must not be taken for a drop.
	expect(await importFile(fileName, format)).toMatchObject({ docsWritten: 2500, wasDropped: false });
	let goOn = () => {};
	const delay = new Promise<void>(resolve => {
		goOn = resolve;
	});
	deployment.disturb('insert', { delay });
	const arrived = deployment.record();
	const outcome = importFile(fileName, format);
	// The drop must come after the import has looked at the collections and while its first insert
	// is held back. Any earlier, and the import would just find no collection.
	for (const command of ['listCollections', 'insert']) {
		await expect.poll(() => arrived.some(({ name }) => name === command)).toBe(true);
	}
	await deployment.run('examples', { drop: 'copies' });
	goOn();
	expect(await outcome).toMatchObject({ docsWritten: 2500, wasDropped: true });
});

test('the fields of a query are those of its first documents, if they can be asked for', async () => {
	const { dataServiceId, exporter } = await open();
	const gather = (ns: string, query: object) =>
		exporter.gatherFields(dataServiceId, ns, query, { signal: new AbortController().signal });
	expect(await gather('shop.orders', { limit: 0, projection: { status: 1, items: 1 } })).toEqual([
		...[['_id'], ['items'], ['items', 'price'], ['items', 'product'], ['items', 'quantity'], ['status']],
	]);
	// A path such as "a.b" means the field b within a, so names with a dot and empty names can't
	// be asked for. Of this document that leaves _id, c and c.f, as "d.e" is dropped without
	// taking its parent along.
	await deployment.run('examples', { insert: 'dots', documents: [{ _id: 1, 'a.b': 1, '': 1, c: { 'd.e': 1, f: 1 } }] });
	expect(await gather('examples.dots', {})).toEqual([['_id'], ['c'], ['c', 'f']]);
});
