import type { FileFormat } from '../importer';
import { CSVRowReader, delimiterLine } from './csv-row-reader';
import { FileText } from './file-text';

/** How much text must hold two rows. */
const maxLength = 1_000_000;
/** How many rows, if there are as many, tell what stands between their cells. */
const comparedRows = 20;

/** Tells from the beginning of a file what it holds; undefined for none of the forms that can be imported. */
export async function guessFileType(path: string): Promise<FileFormat | undefined> {
	let text = '';
	for await (const piece of new FileText(path)) {
		text += piece;
		const [first] = text.trimStart();
		if (first === '[' || first === '{') return { fileType: 'json', isMultiline: first === '{' };
		const isEnough = text.length > maxLength;
		const format = guessCSV(text, isEnough);
		if (format || isEnough) return format;
	}
	return guessCSV(text, true);
}

function guessCSV(text: string, isEnd: boolean): FileFormat | undefined {
	const [line = '', named] = delimiterLine.exec(text) ?? [];
	const rows = text.slice(line.length);
	const delimiter = named ?? guessDelimiter(rows, isEnd);
	const isEnough = readRows(rows, delimiter, isEnd).length >= (isEnd ? 2 : comparedRows);
	return isEnough ? { fileType: 'csv', delimiter } : undefined;
}

function readRows(text: string, delimiter: string, isEnd: boolean): string[][] {
	const reader = new CSVRowReader(text, delimiter, isEnd);
	const rows: string[][] = [];
	for (let row = reader.next(); row && rows.length < comparedRows; row = reader.next()) {
		if (!(row instanceof Error) && row.some(cell => cell.trim())) rows.push(row);
	}
	return rows;
}

/** Finds the delimiter with which most rows have as many cells as the header. */
function guessDelimiter(text: string, isEnd: boolean): string {
	let best = { delimiter: ',', fitting: 0, columns: 1 };
	for (const delimiter of [',', '\t', ';', ' ']) {
		const [header = [], ...others] = readRows(text, delimiter, isEnd);
		const columns = header.length;
		const fitting = others.filter(row => row.length === columns).length;
		if (columns < 2 || !others.some(row => row.length > 1)) continue;
		// Blanks have to fit every row: they also stand between the words of a name.
		if (delimiter === ' ' && (best.columns > 1 || fitting < others.length)) continue;
		if (fitting > best.fitting || (fitting === best.fitting && columns > best.columns)) {
			best = { delimiter, fitting, columns };
		}
	}
	return best.delimiter;
}
