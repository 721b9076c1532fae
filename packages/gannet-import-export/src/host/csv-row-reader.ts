import type { CSVRow } from '../csv-row-transformer';

/** A longer row would make too large a document. It is more likely that a quote never ends. */
export const maxRowLength = 2 ** 26;

/** A first line such as "sep=;", from which spreadsheets learn the delimiter. It is no row. */
export const delimiterLine = /^\ufeff*sep=(.)\r?\n/i;

/** Finds a character from a place on, and remembers where it was: the next cells mostly ask for the same one. */
function createFinder(text: string, character: string) {
	let from = 0;
	let found = -1;
	return (start: number): number => {
		if (start > found || start < from) {
			from = start;
			found = text.indexOf(character, start);
			if (found < 0) found = Number.POSITIVE_INFINITY;
		}
		return found;
	};
}

/** Reads the rows of a text one after the other. */
export class CSVRowReader {
	/** Where the next row begins. */
	at = 0;
	readonly #findLineFeed: (start: number) => number;
	readonly #findDelimiter: (start: number) => number;
	readonly #findQuote: (start: number) => number;

	constructor(
		private readonly text: string,
		private readonly delimiter: string,
		/** Otherwise more text will follow. */
		private readonly isEnd: boolean,
	) {
		this.#findLineFeed = createFinder(text, '\n');
		this.#findDelimiter = createFinder(text, delimiter);
		this.#findQuote = createFinder(text, '"');
	}

	/** Undefined when there is no further row, or not the whole of it. */
	next(): CSVRow | undefined {
		const { text } = this;
		// Files that were joined have byte order marks in their midst.
		while (text[this.at] === '\ufeff') this.at++;
		const { at } = this;
		if (at >= text.length) return undefined;
		const lineEnd = this.#findLineEnd(at);
		if (lineEnd === undefined) return undefined;
		if (this.#findQuote(at) < lineEnd) return this.#readCells();
		this.at = lineEnd + 1;
		return text.slice(at, this.#skipReturns(at, lineEnd)).split(this.delimiter);
	}

	#readCells(): CSVRow | undefined {
		const { text } = this;
		const row: string[] = [];
		let { at } = this;
		while (true) {
			const start = at;
			let quoted = '';
			if (text[at] === '"') {
				let end = this.#findQuotedEnd(at + 1);
				const hasBackslashes = end !== undefined && this.#hasTextAt(end + 1) && text.slice(at, end + 1).includes('\\"');
				if (hasBackslashes) end = this.#findUnescapedQuote(at + 1);
				if (end === undefined) return this.#waitForQuote(at);
				quoted = text.slice(at + 1, end);
				if ((hasBackslashes || quoted.includes('\n')) && this.#hasTextAt(end + 1)) return this.#giveUp(at);
				if (hasBackslashes) quoted = quoted.replace(/\\(["\\])/g, '$1');
				else if (quoted.includes('"')) quoted = quoted.replaceAll('""', '"');
				at = end + 1;
			}
			const lineEnd = this.#findLineEnd(at);
			if (lineEnd === undefined) return undefined;
			const delimiter = this.#findDelimiter(at);
			const isLast = delimiter > lineEnd;
			const cellEnd = isLast ? this.#skipReturns(at, lineEnd) : delimiter;
			// Where text follows the closing quote, as in "7" pipe, the quotes belong to the cell.
			row.push(at === start || text.slice(at, cellEnd).trim() ? text.slice(start, cellEnd) : quoted);
			if (isLast) {
				this.at = lineEnd + 1;
				return row;
			}
			at = delimiter + 1;
		}
	}

	#findLineEnd(start: number): number | undefined {
		const end = this.#findLineFeed(start);
		if (end < this.text.length) return end;
		return this.isEnd ? this.text.length : undefined;
	}

	/** Lines of one file may end in different ways. "\r" at the end of a row isn't part of it, unless it stands in quotes. */
	#skipReturns(start: number, lineEnd: number): number {
		let end = lineEnd;
		while (end > start && this.text[end - 1] === '\r') end--;
		return end;
	}

	#findQuotedEnd(start: number): number | undefined {
		let end = this.#findQuote(start);
		while (this.text[end + 1] === '"') end = this.#findQuote(end + 2);
		return end < this.text.length ? end : undefined;
	}

	/** Some programs write \" for a quote in a cell, and not "". */
	#findUnescapedQuote(start: number): number | undefined {
		const upToQuote = /[^"\\]*(?:\\.[^"\\]*)*"/sy;
		upToQuote.lastIndex = start;
		return upToQuote.test(this.text) ? upToQuote.lastIndex - 1 : undefined;
	}

	/** Behind a cell of several lines it means that the cell ends with the first quote of another one. */
	#hasTextAt(start: number): boolean {
		let at = start;
		while (this.text[at] !== this.delimiter && /[ \t]/.test(this.text.charAt(at))) at++;
		return at < this.text.length && !['\r', '\n', this.delimiter].includes(this.text.charAt(at));
	}

	#waitForQuote(quote: number): CSVRow | undefined {
		const mayEnd = !this.isEnd && this.text.length - this.at <= maxRowLength;
		return mayEnd ? undefined : this.#giveUp(quote);
	}

	/** A quote that never ends costs its own row only. */
	#giveUp(quote: number): CSVRow | undefined {
		const lineEnd = this.#findLineEnd(quote);
		if (lineEnd === undefined) return undefined;
		this.at = lineEnd + 1;
		return new Error('A quote has no end');
	}
}
