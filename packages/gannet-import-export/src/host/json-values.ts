import { FileFormatError } from './file-text';

/** The longest document has 16 MB, and no text of it is eight times as long. */
const maxValueLength = 2 ** 27;

const [quote, backslash, openBracket, closeBracket, openBrace, closeBrace] = [34, 92, 91, 93, 123, 125];
const blank = /[\s\ufeff]/;
const delimiter = /[\s\ufeff,"[\]{}]/;

/** The values of a file, each as its text: the elements of its one list, or all that follow each other. */
export async function* readJSONValues(texts: AsyncIterable<string>, isList: boolean): AsyncGenerator<string[]> {
	const splitter = new JSONSplitter(isList);
	for await (const text of texts) yield splitter.split(text);
	yield splitter.end();
}

/** Only finds out where values begin and end. Whether they are right is for their reader to say. */
class JSONSplitter {
	/** What comes next. In a list that is its start, the first element or the end, and so on. */
	#expected: 'list' | 'first' | 'element' | 'separator' | 'nothing' | 'value';
	#count = 0;
	/** The beginning of a value that hasn't ended yet. */
	#parts: string[] = [];
	#length = 0;
	#depth = 0;
	#isInText = false;
	#isInWord = false;
	/** 1 when the next character belongs to a backslash. */
	#skipped = 0;

	constructor(isList: boolean) {
		this.#expected = isList ? 'list' : 'value';
	}

	split(text: string): string[] {
		const values: string[] = [];
		let start = 0;
		let at = this.#skipped;
		while (at < text.length) {
			if (this.#depth || this.#isInText) {
				at = this.#findEnd(text, at);
				if (!this.#depth && !this.#isInText) values.push(this.#take(text.slice(start, at)));
				continue;
			}
			const character = text.charAt(at);
			if (this.#isInWord && delimiter.test(character)) {
				this.#isInWord = false;
				values.push(this.#take(text.slice(start, at)));
			}
			if (!this.#isInWord && !blank.test(character) && !this.#readSeparator(character)) {
				start = at;
				this.#begin(character);
			}
			at++;
		}
		this.#skipped = at - text.length;
		if (this.#isOpen) this.#keep(text.slice(start));
		return values;
	}

	end(): string[] {
		if (this.#isInWord) {
			this.#isInWord = false;
			return [this.#take('')];
		}
		if (this.#isOpen || !['nothing', 'value'].includes(this.#expected)) this.#refuse('ends');
		return [];
	}

	get #isOpen() {
		return this.#depth > 0 || this.#isInText || this.#isInWord;
	}

	/** Goes on to the end of a text, a list or a document, or of what there is of it. */
	#findEnd(text: string, start: number): number {
		let at = start;
		let depth = this.#depth;
		let isInText = this.#isInText;
		do {
			const code = text.charCodeAt(at++);
			if (isInText) {
				if (code === quote) isInText = false;
				else if (code === backslash) at++;
			} else if (code === quote) isInText = true;
			else if (code === openBrace || code === openBracket) depth++;
			else if (code === closeBrace || code === closeBracket) depth--;
		} while ((depth || isInText) && at < text.length);
		this.#depth = depth;
		this.#isInText = isInText;
		return at;
	}

	#readSeparator(character: string): boolean {
		const expected = this.#expected;
		if (character === '[' && expected === 'list') this.#expected = 'first';
		else if (character === ',' && expected === 'separator') this.#expected = 'element';
		else if (character === ']' && (expected === 'separator' || expected === 'first')) this.#expected = 'nothing';
		else return false;
		return true;
	}

	#begin(character: string) {
		if (!['first', 'element', 'value'].includes(this.#expected) || /[,\]}]/.test(character))
			this.#refuse(`has ${JSON.stringify(character)}`);
		if (character === '"') this.#isInText = true;
		else if (character === '{' || character === '[') this.#depth = 1;
		else this.#isInWord = true;
	}

	#keep(part: string) {
		this.#parts.push(part);
		this.#length += part.length;
		if (this.#length > maxValueLength) this.#refuse('has a value that is too long');
	}

	#take(lastPart: string): string {
		const value = this.#parts.length ? [...this.#parts, lastPart].join('') : lastPart;
		this.#parts = [];
		this.#length = 0;
		this.#count++;
		if (this.#expected !== 'value') this.#expected = 'separator';
		return value;
	}

	#refuse(what: string): never {
		throw new FileFormatError(`This is not valid JSON: it ${what} after ${this.#count} complete values`);
	}
}
