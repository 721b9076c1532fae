import Papa from 'papaparse';
import type { CSVRow } from '../csv-row-transformer';
import type { CSVFormat } from '../importer';
import { FileFormatError } from './file-text';

/** A longer row would make too large a document. It is more likely that a quote never ends. */
const maxRowLength = 2 ** 26;

const isBlank = (row: string[]) => row.length === 1 && /^\r?$/.test(row[0] as string);

/** The rows of a CSV file without blank lines. The header goes to the listener before the first of them. */
export async function* readCSVRows(
	texts: AsyncIterable<string>,
	format: CSVFormat,
	onHeader: (header: string[]) => void,
): AsyncGenerator<CSVRow[]> {
	let count = 0;

	function parse(text: string, isEnd: boolean) {
		const { data, errors, meta } = new Papa.Parser(format as Papa.ParseConfig).parse(text, 0, !isEnd);
		const rows: CSVRow[] = data;
		for (const { code, row } of errors as Papa.ParseError[]) {
			const place = row as number;
			if (place >= rows.length) continue; // of the last row, which isn't whole yet
			rows[place] =
				code === 'MissingQuotes'
					? new FileFormatError('A quote has no end ')
					: new Error('A quote stands inside a quoted cell ');
		}
		const filled = rows.filter(row => row instanceof Error || !isBlank(row));
		if (!count && filled.length) readHeader(filled.shift() as CSVRow);
		count += filled.length;
		return { rows: filled, end: meta.cursor as number };
	}

	function readHeader(header: CSVRow) {
		if (header instanceof Error) throw new FileFormatError(`The header can't be read: ${header.message}`);
		count = 1;
		header.push((header.pop() as string).replace(/\r$/, ''));
		onHeader(header);
	}

	let rest = '';
	let enough = 0;
	for await (const text of texts) {
		rest += text;
		// A long row isn't read again with every piece.
		if (rest.length < enough) continue;
		const { rows, end } = parse(rest, false);
		rest = rest.slice(end);
		enough = 2 * rest.length;
		if (rest.length > maxRowLength) throw new FileFormatError(`Row ${count} is too long. Is a quote without its end?`);
		yield rows;
	}
	if (rest) yield parse(rest, true).rows;
}
