/*
 * Turns a stream of BSON documents into a CSV file in two passes. The first records which columns
 * each document needs and puts its bytes into a store on the disk; the second reads them back and
 * writes one row for each. The header needs the columns of all documents, so nothing goes to the
 * output before the first pass ends. An abort ends either pass without an error, and the result
 * tells how many rows were reached.
 */
import { Binary, BSONRegExp, BSONValue, deserializeToMap, EJSON, MaxKey, MinKey, ObjectId, UUID } from '@gannet/bson';
import { escapeCSVCell, joinCSVRow } from '../csv-cells';
import type { ExportResult } from '../exporter';
import { ColumnRecorder } from './csv-columns';
import { DocumentStore } from './export-file';
import { convertDocument, type ExportStream } from './export-stream';

const delimiter = ',';
const linebreak = '\n';

/** Writes a column for each value that some document has. The documents wait on the disk until all columns are known. */
export async function exportCSV(stream: ExportStream): Promise<ExportResult> {
	const { documents, enableUtf8Validation, target, output, signal, onProgress } = stream;
	const read = (document: Uint8Array) =>
		deserializeToMap(document, { promoteValues: false, bsonRegExp: true, enableUtf8Validation });
	const store = await DocumentStore.open(target.path);
	const columns = new ColumnRecorder();
	let docsWritten = 0;
	try {
		let count = 0;
		for await (const document of documents) {
			signal.throwIfAborted();
			columns.addToColumns(convertDocument(document, read));
			count++;
			// There is a promise only when the buffer goes to the disk. It has to be awaited
			// before the next write, and progress is told just then, not for each document.
			const writing = store.write(document);
			if (writing) {
				await writing;
				onProgress(count, 'DOWNLOAD');
			}
		}
		// The second pass reads from the file, so documents still in the buffer would be missing.
		await store.flush();

		// This also numbers the columns. Before it each index is -1, and `getCells` couldn't place
		// a value.
		const headers = columns.getHeaders();
		await target.begin();
		await output.write(joinCSVRow(headers.map(printText), delimiter, linebreak));
		for await (const document of store) {
			if (signal.aborted) break;
			docsWritten++;
			const writing = output.write(
				joinCSVRow(columns.getCells(read(document), headers.length, toCell), delimiter, linebreak),
			);
			if (writing) {
				await writing;
				onProgress(docsWritten, 'WRITE');
			}
		}
		// Also runs after the break above, so that rows already counted leave the buffer.
		await output.flush();
	} catch (error) {
		if (!signal.aborted) throw error;
	} finally {
		await store.close();
	}
	return { docsWritten, aborted: signal.aborted };
}

const printText = (text: string) => escapeCSVCell(text, delimiter);

/** What stands in a cell for a value that is neither a document nor a list. */
export function toCell(value: unknown): string {
	// A null looks like a field that the document lacks: both cells are empty.
	if (value === null || value === undefined) return '';
	if (typeof value === 'string') return printText(value);
	if (value instanceof Date) return toDateText(value);
	if (!(value instanceof BSONValue)) return String(value);
	if (value instanceof ObjectId || value instanceof UUID) return value.toHexString();
	if (value instanceof Binary) return value.toBase64();
	if (value instanceof BSONRegExp) return printText(value.toString());
	if (value instanceof MinKey) return '$MinKey';
	if (value instanceof MaxKey) return '$MaxKey';
	if (plainTypes.includes(value._bsontype)) return value.toString();
	// Such JSON has quotes and often commas, so it must be escaped.
	return printText(EJSON.stringify(value, { relaxed: false }));
}

const plainTypes = ['Int32', 'Long', 'Double', 'Decimal128', 'Timestamp'];

/** The database has dates that can't be written as such: of those there are the milliseconds. */
const toDateText = (date: Date): string =>
	Number.isNaN(date.getTime()) ? EJSON.serialize(date, { relaxed: false }).$date.$numberLong : date.toISOString();
