import Papa from 'papaparse';
import type { FileFormat } from '../importer';
import { FileText } from './file-text';

const delimiters = [',', '\t', ';', ' '];
/** So much text must hold two rows. */
const maxLength = 1_000_000;

/** Tells from the beginning of a file what it holds; undefined for none of the forms that can be imported. */
export async function guessFileType(path: string): Promise<FileFormat | undefined> {
	let text = '';
	for await (const piece of new FileText(path)) {
		text += piece;
		const [first] = text.trimStart();
		if (first === '[' || first === '{') return { fileType: 'json', isMultiline: first === '{' };
		const format = text.length <= maxLength ? guessCSV(text, false) : undefined;
		if (format || text.length > maxLength) return format;
	}
	return guessCSV(text, true);
}

function guessCSV(text: string, isEnd: boolean): FileFormat | undefined {
	const lineFeed = text.indexOf('\n');
	const newline = text[lineFeed - 1] === '\r' ? '\r\n' : '\n';
	const { meta, errors } = Papa.parse(text, { delimitersToGuess: delimiters, newline, preview: 2 });
	const isUnsure = errors.some(({ code }) => code === 'UndetectableDelimiter');
	const rows: string[][] = new Papa.Parser({ delimiter: meta.delimiter, newline, preview: 3 }).parse(
		text,
		0,
		!isEnd,
	).data;
	const [header, ...others] = rows.filter(row => row.length > 1 || row[0]?.trim());
	if (!header || !others.length) return;
	const [firstCell = ''] = header;
	const isGuessed = isUnsure || header.length < 2;
	const delimiter = isGuessed
		? ([...firstCell].find(character => delimiters.includes(character)) ?? ',')
		: meta.delimiter;
	return { fileType: 'csv', delimiter, newline };
}
