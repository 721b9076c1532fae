/*
 * Exercises the importer end to end on real files in a temporary folder, with a fake data service
 * whose `bulkWrite` a test can script. Most tests go through `importText`, which saves a text,
 * inspects it, imports it and returns the outcome with the batches that were sent. The column
 * tests analyse a file first and import it with what the analysis proposes, so that both must
 * agree. `folder` and `docsToldWritten` are shared by the whole module: a hook renews the first
 * before a test, and `importText` resets the second.
 */
import { execFileSync } from 'node:child_process';
import { mkdir, mkdtemp, open, readFile, rm, stat, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { type Document, deserializeToMap, EJSON } from '@gannet/bson';
import { setApplicationFacts } from '@gannet/gannet-utils';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { type FieldAnalysis, findShortenedValue, findThousands, keepsCodes, resolveDateOrder } from '../csv-analysis';
import type { FieldType } from '../field-types';
import type { FileFormat, ImportRequest } from '../importer';
import { readCSVRows } from './csv-rows';
import { createImporter } from './importer';

let folder: string;
beforeEach(async () => {
	folder = await mkdtemp(join(tmpdir(), 'gannet-import-'));
	// The storage path is the temporary folder too, so error logs land in it and are removed with
	// it.
	setApplicationFacts({ name: 'Gannet', storagePath: folder });
});
afterEach(async () => {
	setApplicationFacts({});
	await rm(folder, { recursive: true });
});

/**
 * Gets the BSON bytes of the documents, already taken out of their `insertOne` operations. It
 * throws to play a server that refuses or a connection that fails.
 */
type BulkWrite = (documents: Uint8Array[], options: Document) => Promise<{ insertedCount: number }>;

const insertAll: BulkWrite = async documents => ({ insertedCount: documents.length });
/** What the driver throws when the server refuses some of the documents. */
const refuse = (documents: Uint8Array[], ...places: number[]) =>
	Object.assign(new Error('refused'), {
		result: { insertedCount: documents.length - places.length },
		writeErrors: places.map(index => ({ index, code: 121, errmsg: `no ${index}`, err: { op: documents[index] } })),
	});

/** An importer whose writes end as the test says. `batches` has what was written. */
function createTestImporter(bulkWrite: BulkWrite = insertAll) {
	const batches: Uint8Array[][] = [];
	const dataService = {
		bulkWrite: async (_ns: string, operations: Document[], options: Document) => {
			const documents = operations.map(({ insertOne }) => insertOne.document as Uint8Array);
			// Recorded before the scripted answer, so `batches` has what was sent, even if it was
			// refused or never answered.
			batches.push(documents);
			return bulkWrite(documents, options);
		},
	};
	// The fake service has no `client`, so looking up the collection's id fails inside an async
	// function. `watchForDrop` takes that as unknown, and no import here counts as one whose
	// collection was dropped.
	return { importer: createImporter({ get: () => dataService as never }), batches };
}

/**
 * The default name has no extension, so nothing but the content can tell the format. Another call
 * in the same test overwrites the file. The log's name, `import-file.log`, follows from it.
 */
async function save(content: string | Uint8Array, name = 'file') {
	const path = join(folder, name);
	await writeFile(path, content);
	return path;
}

/**
 * `isMultiline` means values that follow each other without an array around them, even when they
 * share a line.
 */
const jsonLines: FileFormat = { fileType: 'json', isMultiline: true };
const jsonArray: FileFormat = { fileType: 'json', isMultiline: false };

/** What the last import has told of its progress. */
let docsToldWritten: number;

/**
 * Fills in a whole request, so that a test names just what matters to it. `controller` comes from
 * outside when a test has to stop the import while it runs.
 */
async function importText(
	content: string | Uint8Array,
	request: Partial<ImportRequest> = {},
	bulkWrite?: BulkWrite,
	controller = new AbortController(),
) {
	const { importer, batches } = createTestImporter(bulkWrite);
	let log = '';
	docsToldWritten = 0;
	const fileName = await save(content);
	// The time comes from an inspection, as it does for a file that was chosen earlier. The import
	// compares it with the file's time at its end to set `hasChanged`.
	const { modifiedAt } = await importer.inspectFile(fileName);
	const outcome = await importer.importFile(
		{
			dataServiceId: 0,
			ns: 'shop.orders',
			fileName,
			modifiedAt,
			format: jsonLines,
			stopOnErrors: false,
			ignoreEmptyStrings: true,
			headers: [],
			fieldTypes: new Map(),
			dayFirstFields: new Set(),
			codeFields: new Set(),
			...request,
		},
		{
			signal: controller.signal,
			onStart: path => {
				log = path;
			},
			onProgress({ docsWritten }) {
				docsToldWritten = docsWritten;
			},
		},
	);
	// Read as maps and printed as pairs, because a plain object would move a name like "7" behind
	// "1" and hide a wrong order of fields. These are the documents that were sent, so refused
	// ones are among them.
	const documents = batches.flat().map(document => EJSON.stringify([...deserializeToMap(document)]));
	return { ...outcome, log, batches, documents };
}

describe('a file is told by its beginning', () => {
	const csv = (delimiter: string) => ({ fileType: 'csv', delimiter });
	// A header without a row below it gives no format. A space separates cells only where nothing
	// better fits: `Date Time,Value Unit` and its row also have three cells each when split at
	// spaces, yet the comma wins. A single column counts as comma-separated, and a `sep=` line
	// outranks what the rows look like.
	test.each<[content: string, format: unknown]>([
		['\ufeff \n{\n"a": 1}', jsonLines],
		[' [', jsonArray],
		['a;b\n1,5;2\n2,5;3', csv(';')],
		['a,b\r\n1,2', csv(',')],
		['\ufeffa\tb\n1\t2\n', csv('\t')],
		['name\nx\n', csv(',')],
		['Date Time,Value Unit\n2024-01-31 10:00,5 kg', csv(',')],
		['Product Name\nRed Chair\nTable', csv(',')],
		['name x y\nann 1 2\nbob 3 4', csv(' ')],
		['Name;Price, EUR;Size\nChair;12,50;3', csv(';')],
		['sep=;\r\na b,c\r\n1,2', csv(';')],
		['a;b\n"{\\"c\\":1}";2', csv(';')],
		['sep=;\na;b\n', undefined],
		['a,b\n', undefined],
		['"text"', undefined],
		['', undefined],
		[`a,b\n"${'x'.repeat(1_100_000)}",2\n`, undefined],
	])('%.20j', async (content, format) => {
		expect(await createTestImporter().importer.inspectFile(await save(content))).toMatchObject({
			size: Buffer.byteLength(content),
			format,
		});
	});

	test('unless it is missing or no UTF-8', async () => {
		const { importer } = createTestImporter();
		await expect(importer.inspectFile('/none')).rejects.toThrow('File /none not found');
		await expect(importer.inspectFile(folder)).rejects.toThrow(`${folder} is not a file`);
		const message = "The file isn't UTF-8. In a spreadsheet, save it as 'CSV UTF-8'.";
		// In Latin-1, é is one byte that can't stand before a comma in UTF-8, so decoding fails.
		// The UTF-16 text is ASCII bytes with zeros between them, which is valid UTF-8, so a check
		// of the decoding alone would let it pass.
		for (const content of [Buffer.from('é,b\n', 'latin1'), Buffer.from('a,b\n1,2\n', 'utf16le')]) {
			await expect(importer.inspectFile(await save(content))).rejects.toThrow(message);
		}
	});
});

describe('JSON', () => {
	test('documents may follow each other in any way, and keep the order and the types of their fields', async () => {
		// 9007199254740993 is 2^53 + 1, which a double can't hold, so it must arrive as a long.
		// `__proto__` must become a field and not set a prototype. The last text has braces and an
		// escaped quote within a string, which must not end the value early.
		const text =
			'\ufeff{"b":1,"7":{"2":[{}],"1":2.0},"1":9007199254740993}{"__proto__":{"$oid":"5f0c1e2d3a4b5c6d7e8f9a0b"}}\n\n{"c":"}{\\\\\\""}';
		const { documents, docsWritten, errorCount } = await importText(text);
		expect(documents).toEqual([
			'[["b",1],["7",{"1":2,"2":[{}]}],["1",{"$numberLong":"9007199254740993"}]]',
			'[["__proto__",{"$oid":"5f0c1e2d3a4b5c6d7e8f9a0b"}]]',
			'[["c","}{\\\\\\""]]',
		]);
		expect([docsWritten, errorCount]).toEqual([3, 0]);
		expect((await importText('[ ]', { format: jsonArray })).docsProcessed).toBe(0);
	});

	test('characters and values are whole, however the file comes in pieces', async () => {
		// The repeated text mixes characters of one, two, three and four bytes with escapes, so
		// the borders between pieces fall in many different places.
		const values = Array.from({ length: 3000 }, (_, index) => ({ text: '\\"é漢🐦'.repeat(index % 29), index }));
		const { documents } = await importText(JSON.stringify(values), { format: jsonArray });
		expect(documents).toEqual(values.map(value => JSON.stringify(Object.entries(value))));
		// Files are read in pieces of 64 kB.
		for (const bytesInFirst of [1, 2, 3]) {
			// `{"a":"` takes 6 bytes. With one byte wanted in the first piece, 65529 times x
			// follow, which makes 65535 bytes, and the bird's first byte is the last of the 65536.
			// Its other three come with the next piece.
			const a = `${'x'.repeat(2 ** 16 - '{"a":"'.length - bytesInFirst)}🐦`;
			expect((await importText(JSON.stringify({ a }))).documents).toEqual([JSON.stringify([['a', a]])]);
		}
	});

	// An array that is wrong between its values, or ends too early, is told by how many values
	// were complete. `{"b"}` has both its braces and fails only when it is parsed, so its own
	// index is told.
	test.each([
		['[{"a":1},]', 'has "]" after 1 complete values'],
		['[{"a":1} {"a":2}]', 'has "{" after 1 complete values'],
		['[{"a":1}] {}', 'has "{" after 1 complete values'],
		['[{"a":1}', 'ends after 1 complete values'],
		['[{"a":1},{"b"', 'ends after 1 complete values'],
		['[{"a":1},{"b"}]', '[Index 1]'],
	])('%s ends the import where it is wrong', async (text, message) => {
		const { error } = await importText(text, { format: jsonArray });
		expect(error?.message).toContain(message);
	});

	test('documents whose texts were cut within a character are counted', async () => {
		// The first text holds half of a surrogate pair, which UTF-8 can't express, so it is
		// stored as U+FFFD. The second has both halves and is a whole character, so it isn't
		// counted.
		const outcome = await importText('{"a":"\\ud83d"} {"a":"\\ud83d\\ude00"}');
		expect(outcome.documents).toEqual(['[["a","\ufffd"]]', '[["a","😀"]]']);
		expect(outcome.documentsWithHalfCharacters).toBe(1);
	});

	test('documents whose numbers or dates lose digits are counted', async () => {
		// A BSON date holds milliseconds: .123456 loses its last three digits, .123000 nothing but
		// zeros. The long number in quotes is a string and keeps all its digits.
		const text = `{"a":[0.1234567890123456789]} {"a":-0.12345678901234567,"b":"1.1234567890123456789"} {"a":12345678901234567890}
			{"a":${'123'.repeat(12)}} {"a":0.1000000000000000055511151231257827}
			{"a":{"$date":"2027-01-31T10:20:30.123456Z"}} {"a":{"$date":"2027-01-31T10:20:30.123000Z"}}`;
		expect(await importText(text)).toMatchObject({ docsWritten: 7, documentsWithLostDigits: 3 });
	});

	test('what is no document is told and left out', async () => {
		const text =
			'{"a":1} 5 "x" [1] {"$oid":"5f0c1e2d3a4b5c6d7e8f9a0b"} {"d":{"$date":"never"}} {"a":2} null {"a":1,"a":2} {"1":1,"1":2}';
		const { docsProcessed, docsWritten, firstErrors, errorCount, documentsWithRepeatedNames, log } =
			await importText(text);
		// Ten values: those at 1 to 5 and at 7 are errors, and the other four are written. The two
		// with a repeated name are among the written ones, since a repetition is counted but is no
		// error.
		expect([docsProcessed, docsWritten, errorCount, documentsWithRepeatedNames]).toEqual([10, 4, 6, 2]);
		expect(firstErrors.map(({ message }) => message)).toEqual([
			...[1, 2, 3, 4].map(index => `Value is not an object [Index ${index}]`),
			'{"$date":"never"} is not valid Extended JSON [Index 5]',
		]);
		expect(log).toBe(join(folder, 'Gannet', 'ImportErrorLogs', 'import-file.log'));
		// The sixth error, of the `null` at index 7, is beyond the five that the outcome holds, so
		// the log is the one place that has it.
		expect((await readFile(log, 'utf8')).trimEnd().split('\n')).toHaveLength(6);
		// The log can hold the contents of refused documents, so nobody but its owner may read it.
		// The mask drops the bits for the kind of file.
		expect((await stat(log)).mode & 0o777).toBe(0o600);

		const stopped = await importText(text, { stopOnErrors: true });
		expect(stopped.error?.message).toBe('Value is not an object [Index 1]');
	});

	test.skipIf(process.platform === 'win32')('a log that can’t take everything says so', async () => {
		const logs = join(folder, 'Gannet', 'ImportErrorLogs');
		await mkdir(logs, { recursive: true });
		const pipe = join(logs, 'import-file.log');
		// A named pipe waits where the log will be opened, so the test can make writing fail at a
		// moment of its choice.
		execFileSync('mkfifo', [pipe]);
		// Opened for reading and writing, because opening a pipe just for reading waits until
		// somebody writes.
		const reader = await open(pipe, 'r+');
		const { docsProcessed, firstErrors } = await importText('{"a":1}', {}, async documents => {
			// The import has opened its log by now. With the last reader gone, writing the refusal
			// fails with EPIPE, which must show up in the outcome and not end the import.
			await reader.close();
			throw refuse(documents, 0);
		});
		expect(docsProcessed).toBe(1);
		expect(firstErrors.map(({ message }) => message)).toEqual([
			'no 0',
			expect.stringContaining('is not complete: EPIPE'),
		]);
	});
});

describe('CSV', () => {
	const format: FileFormat = { fileType: 'csv', delimiter: ',' };
	const fieldTypes = new Map<string, FieldType>([
		['a', 'int'],
		['b', 'string'],
	]);

	const importCSV = (text: string, request: Partial<ImportRequest> = {}, bulkWrite?: BulkWrite) =>
		importText(text, { format, fieldTypes, headers: ['a', 'b'], ...request }, bulkWrite);

	test('rows become documents, however their lines end', async () => {
		// The blank line and the row of empty cells count for nothing: `no` is in row 3, after `1`
		// and `2`, and of six processed rows five become documents. Blanks behind a closing quote
		// are dropped, so `"34" ` is a number, while text behind it makes the quotes part of the
		// cell, as in `"7" pipe`.
		const text = '\ufeffa,b\r\n\r\n1,"x, ""y""\r\nz"\n2\r\r\n,\r\nno,x\n"34" ,"7" pipe\n5,"é\r"\r\n6,';
		const { documents, firstErrors, docsProcessed } = await importCSV(text);
		expect(documents).toEqual([
			'[["a",1],["b","x, \\"y\\"\\r\\nz"]]',
			'[["a",2]]',
			'[["a",34],["b","\\"7\\" pipe"]]',
			'[["a",5],["b","é\\r"]]',
			'[["a",6]]',
		]);
		expect(firstErrors.map(({ message }) => message)).toEqual(['"no" is not a number [Col 0][Row 3]']);
		expect(docsProcessed).toBe(6);
	});

	test('rows stay whole, however the file comes in pieces', async () => {
		// The cells hold quotes, commas, line breaks and characters of several bytes, so a border
		// between pieces can fall within any of them. Where `index % 23` is 0 the cell is empty,
		// and `b` is left out of the document.
		const rows = Array.from({ length: 5000 }, (_, index) => [`${index}`, '"é\n,"" 漢'.repeat(index % 23)]);
		const text = rows.map(([a, b = '']) => `${a},"${b.replaceAll('"', '""')}"`).join('\r\n');
		const { documents } = await importCSV(`a,b\r\n${text}`);
		const expected = rows.map(([a, b]) => [['a', Number(a)], ...(b ? [['b', b]] : [])]);
		expect(documents.map(document => JSON.parse(document))).toEqual(expected);
	});

	test('quotes in a cell may stand behind backslashes', async () => {
		// A backslash before a quote is ambiguous. `"C:\"` ends at that quote and keeps the
		// backslash, while in `"32\""` another quote follows, and the cell is `32"`. In the cell
		// that doubles its quotes, backslashes are content: `\""b` becomes `\"b`.
		const text = String.raw`a,b
1,"{\"p\": \"C:\\\", \"q\": 1}"
2,"C:\"
3,"{""p"": ""a \""b\"", c""}"
4,"x\"
5,"32\""
"6","y \"z\""`;
		const { documents, firstErrors } = await importCSV(text);
		expect(documents.map(document => JSON.parse(document)[1][1])).toEqual([
			String.raw`{"p": "C:\", "q": 1}`,
			'C:\\',
			String.raw`{"p": "a \"b\", c"}`,
			'x\\',
			'32"',
			'y "z"',
		]);
		expect(firstErrors).toEqual([]);
	});

	test('what spreadsheets put before the rows belongs to none of them', async () => {
		// There are byte order marks before the `sep=` line, before the header and before a later
		// row. If the last one stayed, `"2"` would not begin with its quote and could not be read
		// as a number.
		const text = '\ufeffsep=,\r\n\ufeffa,b\r\n1,x\r\n\ufeff"2",y';
		expect((await importCSV(text)).documents).toEqual(['[["a",1],["b","x"]]', '[["a",2],["b","y"]]']);
	});

	test("a quote without its end costs its own row, even in a file of which one can't wait for the end", async () => {
		// The quote in the second row never closes. That row alone is lost, and the 100 behind it
		// are read anew as rows of their own: with the first row, 101 documents.
		const text = `a,b\n1,x\n1,"x\n${'2,y\n'.repeat(100)}`;
		const { firstErrors, docsWritten } = await importCSV(text);
		const message = 'A quote has no end [Row 2]';
		expect([firstErrors, docsWritten]).toEqual([[{ name: 'Error', message }], 101]);
		// Between the two open quotes, `"y` is closed on the next line and so stays one cell with
		// a line break. The broken rows keep their numbers, 2 and 4.
		const twice = await importCSV(`a,b\n1,x\n1,"x\n2,"y\nz" \n3,"x\n4,z\n`);
		expect(twice.firstErrors.map(error => error.message)).toEqual([message, 'A quote has no end [Row 4]']);
		expect(twice.documents).toEqual(['[["a",1],["b","x"]]', '[["a",2],["b","y\\nz"]]', '[["a",4],["b","z"]]']);

		const long = `"${'x'.repeat(1_000_000)}"\n`;
		const texts = (function* () {
			// An open quote followed by 70 lines of a million characters. The doubled quotes in
			// the first of them don't close it, and no others come, so the reader has to give up
			// long before the end. The broken row and the 70 lines make 71.
			yield 'a\n"x\n';
			for (let count = 0; count < 70; count++) yield long.replaceAll('"', count ? '' : '""');
		})();
		let rowCount = 0;
		for await (const rows of readCSVRows(Readable.from(texts), format, () => {})) rowCount += rows.length;
		expect(rowCount).toBe(71);
	});

	// The order of the columns counts as well: with `b,a`, cells would go to the wrong fields. The
	// refusal comes before anything is sent.
	test.each(['a;b\n1;x', 'a,c\n1,x', 'b,a\nx,1'])(
		'%j has other columns than the chosen file, and is refused',
		async text => {
			const { error, documents } = await importCSV(text);
			expect([error?.message, documents]).toEqual(['The file has changed since it was chosen', []]);
		},
	);

	test('a file is told that has changed in the meantime', async () => {
		const touch: BulkWrite = async documents => {
			// Sets the file's time while the batch is being written and leaves its content alone,
			// so the time by itself must make the difference.
			await utimes(join(folder, 'file'), 1, 1);
			return insertAll(documents, {});
		};
		expect(await importCSV('a,b\n1,x')).toMatchObject({ docsWritten: 1, hasChanged: false });
		expect(await importCSV('a,b\n1,x', {}, touch)).toMatchObject({ docsWritten: 1, hasChanged: true });
	});

	test('cells behind the last column are counted', async () => {
		// The two surplus cells of the first row are empty and don't count. The `z` of the second
		// has no column and would be lost unnoticed.
		expect(await importCSV('a,b\n1,x,,\n2,y,z')).toMatchObject({ docsWritten: 2, rowsWithSurplus: 1 });
	});

	// A last row that lacks cells is suspicious only without a line end and if no other row is
	// short. In `1\n2` short rows are usual in the file, and `2,` has both its cells.
	test.each([
		['a,b\n1,x\n2', true],
		['a,b\n1,x\n2\n', false],
		['a,b\n1\n2', false],
		['a,b\n1\n2,', false],
	])('the file %j may have been cut off: %s', async (text, mayBeCutOff) => {
		expect(await importCSV(text)).toMatchObject({ docsWritten: 2, mayBeCutOff });
	});

	test('fields are listed and analysed without positions', async () => {
		const { importer } = createTestImporter();
		// Rows alternate between `0.5,a,` and `1,,b`, so `_id` has whole and broken numbers, and
		// one of the two tags is blank in each row. Joined as `tags[]`, the two columns have 25
		// blank cells, the first of them in row 0, column 2.
		const rows = Array.from({ length: 25 }, (_, index) => (index % 2 ? `${index},,b` : `${index}.5,a,`));
		const path = await save(`_id,tags[0],tags[1]\r\n${rows.join('\r\n')}\r\n`);
		const preview = await importer.listCSVFields(path, format);
		expect(preview.headers).toEqual(['_id', 'tags[0]', 'tags[1]']);
		expect(preview.rows).toEqual(rows.slice(0, 10).map(row => row.split(',')));

		const progress: number[] = [];
		const controller = new AbortController();
		const options = {
			signal: controller.signal,
			onProgress: (bytes: number) => progress.push(bytes),
		};
		const { totalRows, aborted, fields } = await importer.analyzeCSVFields(path, format, options);
		expect([totalRows, aborted, progress]).toEqual([25, false, [(await stat(path)).size]]);
		expect([...fields].map(([name, { detected, columnIndexes }]) => [name, detected, columnIndexes])).toEqual([
			['_id', 'number', [0]],
			['tags[]', 'string', [1, 2]],
		]);
		expect(fields.get('tags[]')?.types.get('blank')).toEqual({
			count: 25,
			firstRowIndex: 0,
			firstColumnIndex: 2,
			firstValue: '',
		});

		// An analysis that is stopped before it starts gives an empty result and doesn't reject.
		controller.abort();
		expect(await importer.analyzeCSVFields(path, format, options)).toMatchObject({ totalRows: 0, aborted: true });
	});
});

describe('a column', () => {
	const format = { fileType: 'csv', delimiter: ';' } as const;
	const options = { signal: new AbortController().signal, onProgress() {} };

	/** Imports it as the analysis proposes, or as the chosen type. */
	async function importColumn(cells: string[], chosen?: FieldType) {
		// Cells are separated by semicolons in this group, so a comma, as in `12,5`, stays part of
		// its cell.
		const text = `x\n${cells.join('\n')}`;
		const { fields } = await createTestImporter().importer.analyzeCSVFields(await save(text), format, options);
		const analysis = fields.get('x') as FieldAnalysis;
		const order = resolveDateOrder(analysis);
		const { documents } = await importText(text, {
			format,
			headers: ['x'],
			fieldTypes: new Map([['x', chosen ?? analysis.detected]]),
			dayFirstFields: new Set(order === 'dayFirst' ? ['x'] : []),
			codeFields: new Set(keepsCodes(analysis) ? ['x'] : []),
		});
		// Takes the value of the one field of each document. A cell that can't be converted makes
		// its row an error, so it has no value here.
		return { analysis, order, values: documents.map(document => JSON.parse(document)[0][1]) };
	}

	// One cell can decide for the column: beside `01067`, `1067` stays text too, or the two would
	// be stored as different types. Marks such as `N/A` don't do that, and `1.5` beside them
	// becomes a number.
	test.each<[detected: FieldType, cells: string[], values: unknown[]]>([
		['string', ['0E0', '00A'], ['0E0', '00A']],
		['string', ['1.234', 'f', '1.234.567'], ['1.234', 'f', '1.234.567']],
		['string', ['7', '0f0e0d0c-0b0a-4908-8706-050403020100'], ['7', '0f0e0d0c-0b0a-4908-8706-050403020100']],
		['string', ['1067', '01067'], ['1067', '01067']],
		['mixed', ['01067', '1067', 'NULL', '[1]'], ['01067', '1067', null, [1]]],
		['mixed', ['1.5', 'N/A', '#DIV/0!'], [1.5, 'N/A', '#DIV/0!']],
		['number', ['1.5', '2'], [1.5, 2]],
	])('of codes keeps them, and is %s: %j', async (detected, cells, values) => {
		const result = await importColumn(cells);
		expect([result.analysis.detected, result.values]).toEqual([detected, values]);
	});

	test('is of the type that the user chooses', async () => {
		// As a number, `0E0` is 0. That is why the analysis proposes text for such a column, but
		// the user's choice outranks it.
		expect((await importColumn(['0E0', '12'], 'number')).values).toEqual([0, 12]);
		expect((await importColumn(['5', '12,5'], 'mixed')).values).toEqual([5, '12,5']);
	});

	// `days` has month and day of the cells that could be read. 13/01 can't be a month first, so
	// it makes 02/01 the 2nd of January as well, and 31/02 doesn't exist and drops out. If the
	// order stays unclear, slashes and hyphens are read month first and points day first. Years of
	// two digits are read in `1/14/27`, but not where the day comes first.
	test.each<[order: string | undefined, dates: string[], days: string[]]>([
		['dayFirst', ['02/01/2027', ' 3/1/2027 ', '13/01/2027', '31/02/2027'], ['01-02', '01-03', '01-13']],
		['dayFirst', ['02-01-2027', '2027-01-05', '13-01-2027'], ['01-02', '01-05', '01-13']],
		['monthFirst', ['02/01/2027', '01/13/2027', '02/30/2027', '1/14/27'], ['02-01', '01-13', '01-14']],
		['unclear', ['02/01/2027', '12-11-2027', '2.1.2027'], ['02-01', '12-11', '01-02']],
		['unclear', ['02/01/2027', '13/01/2027', '01/13/2027'], ['02-01', '01-13']],
		[undefined, ['02/02/2027', '2027-01-05', '13.01.2027', '45/01/2027'], ['02-02', '01-05', '01-13']],
		['dayFirst', ['02/01/27', '13/01/27'], []],
		[undefined, ['2027/01/31', '2027-1-31', '20270131', '2027/02/31'], ['01-31', '01-31', '01-31']],
		[undefined, ['Jan 31, 2027', '31-Jan-27', 'Sunday, 31 January 2027', 'Feb 30, 2027'], ['01-31', '01-31', '01-31']],
		[undefined, ['January 2027', '2027 Feb 3'], ['01-01', '02-03']],
		[undefined, ['Jan-27', 'Room 12', '01/01', '2027-01-05 x'], []],
		[
			undefined,
			['Mo 02.01.2027', 'Пн, 3. 1. 2027', '4.\u00a01. 2027.', '5.1.2027.'],
			['01-02', '01-03', '01-04', '01-05'],
		],
		[undefined, ['2027. 01. 02.', '2027. 01. 03. (월)', '2027.01.04.'], ['01-02', '01-03', '01-04']],
		[undefined, ['ca. 02.01.2027', 'Version 2. 1. 2027', '10:20 02.01.2027', 'Mo 30.02.2027'], []],
		['dayFirst', ['lun. 02/01/2027', 'mercredi 13/01/2027', '3 / 1 / 2027'], ['01-02', '01-13', '01-03']],
		['unclear', ['Mon 02/01/2027', 'Mar 2, 2027'], ['02-01', '03-02']],
	])('of dates is in the order %s: %j', async (order, dates, days) => {
		const values = days.map(day => ({ $date: `2027-${day}T00:00:00Z` }));
		// One zone on each side of UTC. Midnight read as local time would become 05:00 UTC in New
		// York, and 23:00 of the day before in Paris.
		for (const zone of ['America/New_York', 'Europe/Paris']) {
			vi.stubEnv('TZ', zone);
			expect(await importColumn(dates, 'date')).toMatchObject({ order, values });
		}
		vi.unstubAllEnvs();
	});

	// A plain number becomes a date by its milliseconds since 1970: 2024 is two seconds after the
	// start, and 1706700000, a count of seconds, lands on 20 January 1970. 1706700000000 is in
	// 2024 and fine. 20270131 is read as year, month and day, and so is no number here.
	test.each([
		['2024', '20270131', '2024'],
		['1706700000', '1706700000'],
		[undefined, '20270131', '1706700000000', '2027-01-31'],
	])('that would be a date in 1970 is noticed: %s', async (number, ...cells) => {
		expect((await importColumn(cells as string[])).analysis.earlyNumber).toBe(number);
	});

	// `250.000` can be 250 or 250000. It is decimal if another cell can't be grouped in threes:
	// `2.5` has one digit behind the point, `1000.000` four before it, and `0.250` and `01.500`
	// begin with a zero. Columns that stay text have nothing to misread, so they aren't noticed.
	test.each<[value: string | undefined, chosen: FieldType, ...cells: string[]]>([
		['250.000', 'number', '7', '250.000', '-1.500', '1.234.567', '12,5'],
		['250.000', 'int', '250.000'],
		['250.000', 'mixed', 'N/A', '250.000'],
		[undefined, 'mixed', 'A12', '250.000', '[1]'],
		[undefined, 'string', '250.000'],
		[undefined, 'double', '250.000', '2.5', '250.000'],
		[undefined, 'double', '250.000', '0.250'],
		[undefined, 'double', '250.000', '1000.000'],
		[undefined, 'double', '250.000', '01.500'],
	])('whose points may separate thousands is noticed: %s as %s', async (value, chosen, ...cells) => {
		expect(findThousands((await importColumn(cells)).analysis, chosen)).toBe(value);
	});

	test('has decimal points in a file with commas', async () => {
		// The same cell is noticed in a file with semicolons. Here the comma separates cells, so
		// the point is taken as the decimal sign.
		const path = await save('x,y\n250.000,1');
		const { fields } = await createTestImporter().importer.analyzeCSVFields(path, { delimiter: ',' }, options);
		expect(findThousands(fields.get('x') as FieldAnalysis, 'double')).toBeUndefined();
	});

	// What counts is whether the stored value still stands for the text. 0.30000000000000004 is
	// how its double is written, and 0.1000000000000000055511151231257827 is the beginning of what
	// the double 0.1 exactly is, so neither loses anything. 9007199254740993 becomes …992 as a
	// double, but `number` keeps it whole.
	test.each<[value: string | undefined, chosen: FieldType, ...cells: string[]]>([
		['0.12345678901234567', 'mixed', 'N/A', '0.30000000000000004', '0.12345678901234567'],
		['9007199254740993', 'double', '9007199254740992', '9007199254740993'],
		[undefined, 'number', '9007199254740993', '0.1000000000000000055511151231257827', '1.50000000000000000'],
		[undefined, 'decimal', '0.12345678901234567'],
		['2027-01-31T10:20:30.123456Z', 'date', '2027-01-31T10:20:30.123000Z', '2027-01-31T10:20:30.123456Z'],
		['2027-01-31 10:20:30.123456', 'date', '2027-01-31 10:20:30', '2027-01-31 10:20:30.123456'],
		['{"a":0.1234567890123456789}', 'ejson', '{"a":"0.1234567890123456789"}', '{"a":0.1234567890123456789}'],
	])('that loses digits is noticed: %s as %s', async (value, chosen, ...cells) => {
		const { types } = (await importColumn(cells)).analysis;
		expect(findShortenedValue(types, chosen)).toBe(value);
	});

	test('that an analysis has not read to its end may go on in another way', async () => {
		// About 2.9 MB, far more than one piece of the file, so the stop at the first progress
		// call comes well before the end.
		const rows = '13/01/2027;2027-01-05;x;1067\n'.repeat(100_000);
		const controller = new AbortController();
		const { aborted, fields } = await createTestImporter().importer.analyzeCSVFields(
			await save(`paid;sent;note;postcode\n${rows}`),
			format,
			{ signal: controller.signal, onProgress: () => controller.abort() },
		);
		expect(aborted).toBe(true);
		// 13/01 settles the order whatever follows. Plain text and numbers may still be followed
		// by dates, so their order is unclear and not undefined. In the same way `1067` may be
		// followed by `01067`, so its column isn't proposed as a number.
		expect([...fields.values()].map(resolveDateOrder)).toEqual(['dayFirst', undefined, 'unclear', 'unclear']);
		expect([...fields.values()].map(({ detected }) => detected)).toEqual(['string', 'mixed', 'string', 'mixed']);
	});
});

describe('writing', () => {
	const lines = (count: number) => Array.from({ length: count }, (_, index) => `{"a":${index}}`).join('\n');
	const sizes = ({ batches }: { batches: Uint8Array[][] }) => batches.map(({ length }) => length);

	test('batches hold 1000 documents, or less when these are large', async () => {
		expect(sizes(await importText(lines(2500)))).toEqual([1000, 1000, 500]);
		const large = JSON.stringify({ a: 'x'.repeat(6_000_000) });
		// Three documents of 6 MB fill a batch, so the fourth goes alone.
		expect(sizes(await importText(large.repeat(4)))).toEqual([3, 1]);
		// The text by itself has 16777216 bytes, and the BSON around it makes the document too
		// large. The importer refuses it by its index, and `{}` behind it is still written.
		const { firstErrors, docsWritten } = await importText(`${JSON.stringify({ a: 'x'.repeat(2 ** 24) })}{}`);
		expect(firstErrors[0]?.message).toContain('a collection takes 16777216 at most [Index 0]');
		expect(docsWritten).toBe(1);
	});

	test('what a slow server has written is told before the next batch is', async () => {
		let calls = 0;
		const { docsWritten } = await importText(lines(3500), {}, async documents => {
			// The second batch is answered only after the first one's 1000 have been told.
			// Progress that waited for the end, or for the running batch, would never get there.
			if (++calls === 2) await expect.poll(() => docsToldWritten).toBe(1000);
			return { insertedCount: documents.length };
		});
		expect([docsWritten, docsToldWritten]).toEqual([3500, 3500]);
	});

	test('documents that the server refuses are logged, and the others count', async () => {
		const { docsWritten, errorCount, log } = await importText(lines(1001), {}, async (documents, { ordered }) => {
			// Unordered, so that the server goes on behind a refused document. Of the first 1000,
			// 998 are written, and the last document goes in a batch of its own, which makes 999.
			expect(ordered).toBe(false);
			if (documents.length > 1) throw refuse(documents, 3, 500);
			return { insertedCount: 1 };
		});
		expect([docsWritten, errorCount]).toEqual([999, 2]);
		const [first] = (await readFile(log, 'utf8')).split('\n');
		expect(first).toBe('{"name":"WriteError","message":"no 3","index":3,"code":121,"op":{"a":3}}');

		// The first four of 1000 are written and the rest refused. No second batch follows, and
		// the import ends with the server's refusal, although the `5` at the end of the text would
		// be an error too.
		const stopped = await importText(`${lines(1500)} 5`, { stopOnErrors: true }, async documents => {
			throw refuse(documents, ...[...documents.keys()].slice(4));
		});
		expect([stopped.docsWritten, stopped.error?.message, sizes(stopped)]).toEqual([4, 'refused', [1000]]);
	});

	test('a server that refuses batches gets one document at a time', async () => {
		const outcome = await importText(lines(1003), {}, async documents => {
			if (documents.length > 1) throw Object.assign(new Error('one at a time'), { code: 6371202 });
			return { insertedCount: 1 };
		});
		// The refused batch is repeated one by one, and the last three documents go singly as
		// well, without another try at a batch. The refusal itself doesn't count as an error.
		expect(sizes(outcome)).toEqual([1000, ...Array(1003).fill(1)]);
		expect([outcome.docsWritten, outcome.errorCount]).toEqual([1003, 0]);
	});

	test('a lost connection ends the import, with the documents that were written before', async () => {
		let calls = 0;
		const { docsWritten, error, errorCount } = await importText(lines(2500), {}, async documents => {
			// The error names no refused documents, so it ends the import instead of being
			// counted. The 20 that its result confirms are added to the 1000 of the first batch,
			// and the third batch isn't sent.
			if (++calls === 2) throw Object.assign(new Error('connection closed'), { result: { insertedCount: 20 } });
			return { insertedCount: documents.length };
		});
		expect([docsWritten, error?.message, errorCount]).toEqual([1020, 'connection closed', 0]);
	});

	// 999 documents don't fill a batch, so nothing has been sent when the cut is found, and they
	// are dropped. Of 1500, 1000 are stored by then, and the other 500 are written before the
	// import ends with the error.
	test.each<[what: string, count: number, stored: number]>([
		['nothing if nothing has been written yet', 999, 0],
		['all whole documents if some have been written', 1500, 1500],
	])('of a file that was cut off, an import keeps %s', async (_, count, stored) => {
		for (const stopOnErrors of [false, true]) {
			const { docsWritten, documents, error } = await importText(`${lines(count)}{"a":`, { stopOnErrors });
			expect([docsWritten, documents.length]).toEqual([stored, stored]);
			expect(error?.message).toContain(`ends after ${count} complete values`);
		}
	});

	test('a document that the server refuses before the cut is what ends an import that stops on errors', async () => {
		const { docsWritten, error } = await importText(`${lines(1500)}{`, { stopOnErrors: true }, async documents => {
			// Only the second batch, of 500, is refused from its fifth document on: 1000 + 4 are
			// written. The refusal is told and not the cut, though the reader found both within
			// one text.
			if (documents.length < 1000) throw refuse(documents, ...[...documents.keys()].slice(4));
			return insertAll(documents, {});
		});
		expect([docsWritten, error?.message]).toEqual([1004, 'refused']);
	});

	test('a stop keeps what is written, and nothing follows', async () => {
		const controller = new AbortController();
		const outcome = await importText(
			lines(1500),
			{},
			async documents => {
				// Stopped while the first batch is being written. Its answer still comes and is
				// counted, and the 500 that remain are not sent.
				controller.abort();
				return { insertedCount: documents.length };
			},
			controller,
		);
		expect(sizes(outcome)).toEqual([1000]);
		expect(outcome).toMatchObject({ docsWritten: 1000, aborted: true, error: undefined });
	});

	test("a stop doesn't wait for a server that hangs, and tells what isn't known", async () => {
		// Only `setTimeout` is replaced, so reading the file goes on as usual while the wait after
		// a stop can be skipped.
		vi.useFakeTimers({ toFake: ['setTimeout'] });
		const controller = new AbortController();
		const hang = vi.fn<BulkWrite>(() => new Promise(() => {}));
		const outcome = importText(lines(1500), {}, hang, controller);
		await vi.waitFor(() => expect(hang).toHaveBeenCalled());
		controller.abort();
		// Within these two seconds the import must give up on the answer. The 1000 documents may
		// or may not be stored, so they are told as unconfirmed and not as written.
		await vi.advanceTimersByTimeAsync(2000);
		vi.useRealTimers();
		expect(await outcome).toMatchObject({ aborted: true, docsWritten: 0, docsUnconfirmed: 1000 });
	});

	test("an error log that can't be written doesn't keep the import", async () => {
		const file = await open(await save(''));
		// The class of file handles isn't exported, so its prototype is taken from an open one.
		// The mock then holds for other handles too, the log's among them, until it is restored.
		const write = vi.spyOn(Object.getPrototypeOf(file), 'write').mockRejectedValue(new Error('ENOSPC'));
		const outcome = await importText('5 {"a":1}');
		expect(write).toHaveBeenCalled();
		write.mockRestore();
		await file.close();
		expect([outcome.docsWritten, outcome.errorCount]).toEqual([1, 1]);
	});

	test('documents that will make queries slow are noticed', async () => {
		const list = (length: number) => Array.from({ length }, () => 'abc');
		const isNoticed = async (document: unknown) => (await importText(JSON.stringify(document))).hasUnboundArray;
		// 250 entries are the first number that is noticed, also within a nested object. An array
		// directly inside another array isn't, however long it is.
		expect(await isNoticed({ a: { b: list(250) } })).toBe(true);
		expect(await isNoticed({ a: list(249), b: [list(300)] })).toBe(false);
		// The 13 bytes around the text are 4 for the document's size, 1 for the type, 2 for the
		// name, 4 for the text's size, and 1 each to end the text and the document.
		expect((await importText(JSON.stringify({ a: 'x'.repeat(11_000_000) }))).biggestDocSize).toBe(11_000_013);
	});
});
