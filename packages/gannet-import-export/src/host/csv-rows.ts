import { nextTask } from '@gannet/gannet-utils';
import type { CSVRow } from '../csv-row-transformer';
import type { CSVFormat } from '../importer';
import { CSVRowReader, delimiterLine, maxRowLength } from './csv-row-reader';
import { FileFormatError } from './file-text';

/** How much text is worked on at once. More may be waiting after a row with many lines. */
const pieceLength = 2 ** 17;

/** Spreadsheets end their files with rows of delimiters. */
const isBlank = (row: CSVRow) => !(row instanceof Error) && row.every(cell => cell === '');

/** The rows of a CSV file without blank ones. The header goes to the listener before the first of them. */
export async function* readCSVRows(
	texts: AsyncIterable<string>,
	{ delimiter }: Pick<CSVFormat, 'delimiter'>,
	onHeader: (header: string[]) => void,
): AsyncGenerator<CSVRow[]> {
	let hasHeader = false;
	let count = 0;
	let rest = '';

	async function* split(isEnd: boolean): AsyncGenerator<CSVRow[]> {
		if (!hasHeader) rest = rest.replace(delimiterLine, '');
		const reader = new CSVRowReader(rest, delimiter, isEnd);
		let rows: CSVRow[] = [];
		let pieceEnd = pieceLength;
		for (let row = reader.next(); row; row = reader.next()) {
			if (isBlank(row)) continue;
			if (hasHeader) rows.push(row);
			else readHeader(row);
			if (reader.at < pieceEnd) continue;
			count += rows.length;
			yield rows;
			await nextTask();
			rows = [];
			pieceEnd = reader.at + pieceLength;
		}
		count += rows.length;
		yield rows;
		rest = rest.slice(reader.at);
	}

	function readHeader(header: CSVRow) {
		if (header instanceof Error) throw new FileFormatError(`The header can't be read: ${header.message}`);
		hasHeader = true;
		onHeader(header);
	}

	let enough = 0;
	for await (const text of texts) {
		rest += text;
		// Pieces are gathered: a long row isn't read again with each.
		if (rest.length < enough) continue;
		yield* split(false);
		if (rest.length > maxRowLength) throw new FileFormatError(`Row ${count + 1} is too long`);
		enough = Math.min(2 * rest.length, maxRowLength + 1);
	}
	yield* split(true);
}
