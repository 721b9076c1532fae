/*
 * Exports run through createExporter into a fresh temporary folder, while a fake cursor supplies
 * the documents. Functions among the items run when the exporter reads ahead, which is how a test
 * times a failure or an abort against the writing. A controller aborted without a reason counts as
 * a stop and gives a result; one aborted with an ordinary error makes the export reject. The
 * helper reads the file only after a success, so tests of failures read it themselves through the
 * shared path.
 */
import { chmod, link, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import {
	Binary,
	BSONRegExp,
	BSONSymbol,
	Code,
	DBRef,
	Decimal128,
	type Document,
	Double,
	Int32,
	Long,
	MaxKey,
	MinKey,
	ObjectId,
	serialize,
	Timestamp,
	UUID,
} from '@gannet/bson';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import type { ExportFormat, ExportRequest } from '../exporter';
import { toCell } from './export-csv';
import { createExporter } from './exporter';

let folder: string;
let filePath: string;
// The folder is new for each test, so a listing of it also shows temporary files that an export
// has left behind.
beforeEach(async () => {
	folder = await mkdtemp(join(tmpdir(), 'gannet-test-export-'));
	filePath = join(folder, 'file');
});
afterEach(() => rm(folder, { recursive: true }));

const json: ExportFormat = { fileType: 'json', jsonFormatVariant: 'relaxed' };
const csv: ExportFormat = { fileType: 'csv' };

/** Exports what the cursor gives: documents, and functions that are called in between, while the last one is written. */
async function exportAll(
	items: Iterable<Document | (() => unknown)>,
	format: ExportFormat,
	request: Partial<ExportRequest> = {},
	controller = new AbortController(),
	client = { options: {} },
) {
	const calls: unknown[][] = [];
	async function* read() {
		for (const item of items) {
			if (typeof item === 'function') await item();
			else yield item instanceof Uint8Array ? item : serialize(item);
		}
	}
	const open = (...args: unknown[]) => {
		calls.push(args);
		const documents = read();
		const next = async () => (await documents.next()).value ?? null;
		// With nothing buffered, each batch is a single document. The exporter asks for the next
		// batch before it hands out the current one, so a function in the list runs before the
		// document ahead of it is written.
		return { next, bufferedCount: () => 0, close: async () => {} };
	};
	// Both kinds of cursor share one function, so `calls` holds the arguments whichever of them
	// was opened.
	const exporter = createExporter({ get: () => ({ client, findCursor: open, aggregateCursor: open }) as never });
	const result = await exporter.exportDocuments(
		{ dataServiceId: 0, ns: 'shop.orders', query: {}, filePath, format, ...request },
		{ signal: controller.signal, onStart() {}, onProgress() {} },
	);
	// This reads the shared path, even if the request names another one.
	return { ...result, calls, text: await readFile(filePath, 'utf8') };
}

const fail = () => {
	throw new Error('not authorised');
};

describe('JSON', () => {
	test('holds documents of every size, in their order', async () => {
		// The third fills what is written at once, so that the comma behind it has to wait.
		const sizes = [100_000, 700_000, 262_116, 0, 300_000, ...Array.from({ length: 900 }, (_, index) => index)];
		const documents = sizes.map((size, a) => ({ a, text: 'x'.repeat(size) }));
		expect(JSON.parse((await exportAll(documents, json)).text)).toEqual(documents);
	});

	test('is one list, closed in every case', async () => {
		expect((await exportAll([], json)).text).toBe('[]');
		expect((await exportAll([{ a: 1 }, { a: 2 }], json)).text).toBe('[{\n  "a": 1\n},\n{\n  "a": 2\n}]');
		const controller = new AbortController();
		// The abort runs when the exporter reads ahead, just before it takes up the second
		// document. The check of the signal then refuses that one, so only the first is counted
		// and the list is closed behind it.
		const stopped = await exportAll([{ a: 1 }, { a: 2 }, () => controller.abort(), { a: 3 }], json, {}, controller);
		expect(stopped).toMatchObject({ docsWritten: 1, aborted: true, text: '[{\n  "a": 1\n}]' });
	});

	test('reads what the request says, as bytes', async () => {
		const query = {
			filter: { a: 1 },
			projection: { b: 1 },
			sort: { a: -1 },
			limit: 5,
			skip: 2,
			collation: { locale: 'de' },
			hint: { a: 1 },
		};
		// The filter is an argument of its own; what is left of the query becomes the cursor's
		// options, joined by `raw` and the signal.
		const { filter, ...options } = query;
		const found = await exportAll([], json, { query });
		expect(found.calls).toEqual([['shop.orders', filter, { ...options, raw: true, signal: expect.anything() }]]);
		const stages = [{ $match: {} }];
		const aggregated = await exportAll([], json, { aggregation: { stages, options: { maxTimeMS: 5 } } });
		expect(aggregated.calls).toEqual([['shop.orders', stages, { maxTimeMS: 5, raw: true, signal: expect.anything() }]]);
	});
});

describe('CSV', () => {
	// The header needs the columns of all documents before the first row: in the first case, the
	// row of `{ a: 1 }` already has an empty cell for `b`. Another element of a known list gets
	// its column beside the earlier ones, as `a[1].x` before `b`, but a new name such as `a[1].y`
	// goes to the end. The Map keeps `b` before `1`, where a plain object would put keys like
	// integers first, and its empty record gets no column.
	test.each<[documents: Document[], text: string]>([
		[[{ a: 1 }, { b: 2 }], 'a,b\n1,\n,2\n'],
		[[{ a: [1, 2] }, { a: [1, 2, 3] }], 'a[0],a[1],a[2]\n1,2,\n1,2,3\n'],
		[[{ a: { b: 1 } }, { a: 5 }], 'a.b,a\n1,\n,5\n'],
		[[{ a: [{ x: 1 }], b: 1 }, { a: [{ x: 1 }, { x: 2, y: 3 }] }], 'a[0].x,a[1].x,b,a[1].y\n1,,1,\n1,2,,3\n'],
		[
			[
				new Map<string, unknown>([
					['b', 1],
					['7', {}],
					['1', 2],
				]),
			],
			'b,1\n1,2\n',
		],
		[[{ 'x,y': 'a"b', 'two\nlines': 'a\nb' }], '"x,y","two\nlines"\n"a""b","a\nb"\n'],
		[[], '\n'],
	])('%j', async (documents, text) => {
		expect((await exportAll(documents, csv)).text).toBe(text);
	});

	// Values must not lose digits: the Long is 2^53 + 1, which no JavaScript number can hold, and
	// the Decimal128 keeps its last zero. A Timestamp is one 64-bit number, here 1 * 2^32 + 2 =
	// 4294967298. Code, symbols and references become Extended JSON, whose quotes are doubled
	// within a quoted cell.
	test.each<[value: unknown, cell: string]>([
		[null, ''],
		[true, 'true'],
		[new Date('2024-01-02T03:04:05.006Z'), '2024-01-02T03:04:05.006Z'],
		[new Int32(-5), '-5'],
		[new Long(9007199254740993n), '9007199254740993'],
		[new Double(1e21), '1e+21'],
		[new Decimal128('1.50'), '1.50'],
		[new ObjectId('5f0c1e2d3a4b5c6d7e8f9a0b'), '5f0c1e2d3a4b5c6d7e8f9a0b'],
		[new UUID('0f0e0d0c-0b0a-4908-8706-050403020100'), '0f0e0d0c-0b0a-4908-8706-050403020100'],
		[new Binary(Uint8Array.of(1, 2)), 'AQI='],
		[new BSONRegExp('a,b', 'i'), '"/a,b/i"'],
		[new BSONRegExp('a\nb'), '"/a\nb/"'],
		[new Timestamp({ t: 1, i: 2 }), '4294967298'],
		[new MinKey(), '$MinKey'],
		[new MaxKey(), '$MaxKey'],
		[new Code('f', { x: 1 }), '"{""$code"":""f"",""$scope"":{""x"":{""$numberInt"":""1""}}}"'],
		[new BSONSymbol('s'), '"{""$symbol"":""s""}"'],
		[new DBRef('c', new Int32(1)), '"{""$ref"":""c"",""$id"":{""$numberInt"":""1""}}"'],
	])('%j has the cell %s', (value, cell) => expect(toCell(value)).toBe(cell));

	test('a stop or a failure while the columns are sought leaves nothing behind, and the file as it was', async () => {
		await writeFile(filePath, 'older');
		const controller = new AbortController();
		const stopped = await exportAll([{ a: 1 }, () => controller.abort(), { a: 2 }], csv, {}, controller);
		expect(stopped).toMatchObject({ docsWritten: 0, aborted: true, text: 'older' });
		await expect(exportAll([{ a: 1 }, fail], csv)).rejects.toThrow('not authorised');
		// A listing with this one name proves that no temporary file has stayed.
		expect(await readdir(folder)).toEqual(['file']);
	});
});

describe('text that is no UTF-8', () => {
	const broken = serialize({ _id: 7, a: 'x\u00ff' });
	broken[broken.length - 4] = 0xff;

	// JSON begins its file before it converts the first document, so a part remains and the
	// message says so. For CSV, nothing is added to the message.
	test.each([
		[json, '[{\n  "_id": 7,\n  "a": "x\ufffd\ufffd"\n}]', '. The file is incomplete.'],
		[csv, '_id,a\n7,x\ufffd\ufffd\n', ''],
	])('%j', async (format, text, remark) => {
		const message = `The document with the _id 7 can't be exported: Text is not valid UTF-8 (at byte 20)${remark}`;
		// There was no file that could be "as it was".
		await expect(exportAll([broken], format)).rejects.toMatchObject({ message });
		const client = { options: { enableUtf8Validation: false } };
		expect((await exportAll([broken], format, {}, undefined, client)).text).toBe(text);
	});
});

describe('the file', () => {
	test.each([json, csv])('keeps an older export until there is a new one: %j', async format => {
		await writeFile(filePath, 'older and longer', { mode: 0o640 });
		const documents = Array.from({ length: 10_000 }, (_, index) => ({ index, text: 'x'.repeat(100) }));
		await expect(exportAll([...documents, fail], format)).rejects.toThrow('not authorised');
		expect(await readFile(filePath, 'utf8')).toBe('older and longer');
		const { text } = await exportAll([{ a: 1 }], format);
		// The lengths are those of `[{\n  "a": 1\n}]` and `a\n1\n`. Both are shorter than the
		// older text, so any rest of it would show.
		expect(text).toHaveLength(format === json ? 14 : 4);
		expect([(await stat(filePath)).mode & 0o777, await readdir(folder)]).toEqual([0o640, ['file']]);
	});

	test.each([json, csv])('keeps an older export when its window or connection goes: %j', async format => {
		await writeFile(filePath, 'older');
		const controller = new AbortController();
		// An ordinary error as the reason is no cancellation by the user, so the exporter throws
		// it instead of returning a partial result. Its message has no full stop, and gets one
		// before the remark on the file is added.
		const close = () => controller.abort(new Error('The connection was closed'));
		const large = { text: 'x'.repeat(1_000_000) };
		const documents = [large, large, close, large];
		const message = 'The connection was closed. The file is as it was.';
		await expect(exportAll(documents, format, {}, controller)).rejects.toThrow(message);
		expect([await readFile(filePath, 'utf8'), await readdir(folder)]).toEqual(['older', ['file']]);
	});

	test('holds what was written until the export failed, unless its window or connection has gone', async () => {
		const controller = new AbortController();
		const close = () => controller.abort(new Error('The connection was closed'));
		// After such an abort no part is kept, so the message gets no remark and the folder stays
		// empty.
		await expect(exportAll([{ a: 1 }, { a: 2 }, close, { a: 3 }], json, {}, controller)).rejects.toThrow(/closed$/);
		expect(await readdir(folder)).toEqual([]);
		const message = 'not authorised. The file is incomplete.';
		await expect(exportAll([{ a: 1 }, { a: 2 }, fail], json)).rejects.toMatchObject({ message });
		expect(await readdir(folder)).toEqual(['file']);
		// Both documents are there, unlike after an abort: an error in reading ahead is only
		// thrown once the batch before it has been written.
		expect(await readFile(filePath, 'utf8')).toBe('[{\n  "a": 1\n},\n{\n  "a": 2\n}]');
	});

	test('is left to another export that has finished it before this one fails', async () => {
		const finishOther = () => writeFile(filePath, 'complete');
		// The other file appears before the failure. The exporter finds it at the path, leaves it
		// alone and adds no remark about its own part.
		await expect(exportAll([{ a: 1 }, { a: 2 }, finishOther, fail], json)).rejects.toThrow(/^not authorised$/);
		expect([await readFile(filePath, 'utf8'), await readdir(folder)]).toEqual(['complete', ['file']]);
	});

	test('is told as incomplete where it had to be written in place, whatever ends the export', async () => {
		await writeFile(filePath, 'older');
		// With a second hard link, putting a new file in place of this name would leave the other
		// name with the old content.
		await link(filePath, join(folder, 'other name'));
		const controller = new AbortController();
		const close = () => controller.abort(new Error('The connection was closed'));
		// `fail` has to come first: both rounds share the controller, which stays aborted after
		// `close`.
		for (const end of [fail, close]) {
			const exporting = exportAll([{ a: 1 }, { a: 2 }, end, { a: 3 }], json, {}, controller);
			await expect(exporting).rejects.toThrow(/\. The file is incomplete\.$/);
			// Only the first document is certain in both rounds, since the abort comes before the
			// second is written.
			expect(await readFile(filePath, 'utf8')).toMatch(/^\[{\n {2}"a": 1\n}/);
		}
	});

	test("that can't be written is refused before anything starts", async () => {
		await expect(exportAll([], json, { filePath: join(folder, 'none', 'file') })).rejects.toThrow('ENOENT');
		await writeFile(filePath, '');
		await chmod(filePath, 0o400);
		// Root may write the file whatever its mode says, so nothing would be refused there.
		if (process.getuid?.() !== 0) await expect(exportAll([], json)).rejects.toThrow('EACCES');
	});

	test.runIf(process.platform === 'linux').each([json, csv])('on a full disk fails: %j', async format => {
		// Linux answers each write to this device with ENOSPC. One small document is enough, so
		// the error must not get lost even when little is written.
		await expect(exportAll([{ a: 1 }], format, { filePath: '/dev/full' })).rejects.toThrow('ENOSPC');
	});
});
