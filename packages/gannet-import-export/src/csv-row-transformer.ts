import { findExclusiveColumns } from './exclusive-columns';
import { generalizeFieldPath, type PathSegment } from './field-path';
import { castFieldValue, detectFieldType, type FieldType, isNumber } from './field-types';
import { parseHeaderPath } from './header-path';
import type { ImportRequest } from './importer';

/** A row that can't be read stands as its error. */
export type CSVRow = string[] | Error;

interface Column {
	index: number;
	/** Without positions. */
	path: string;
	segments: PathSegment[];
	type: FieldType;
	isDayFirst: boolean;
	holdsCodes: boolean;
}

/** Makes documents of the rows of a CSV file. */
export class CSVRowTransformer {
	/** Under their headers: of those that are the same, the last column counts. */
	readonly #columns = new Map<string, Column>();
	/** A blank cell says nothing of a place that another column may fill. */
	readonly #exclusive: ReadonlyMap<string, string>;
	/** Rows that have something behind the last column. */
	rowsWithSurplus = 0;
	/** Rows with fewer cells than the header. Many programs leave out blank ones at the end. */
	#shortRows = 0;
	#isLastShort = false;

	constructor(
		private readonly request: Pick<
			ImportRequest,
			'headers' | 'fieldTypes' | 'dayFirstFields' | 'codeFields' | 'ignoreEmptyStrings'
		>,
	) {
		const { headers, fieldTypes, dayFirstFields, codeFields } = request;
		for (const [index, header] of headers.entries()) {
			const path = generalizeFieldPath(header);
			const type = fieldTypes.get(path);
			if (!type) continue;
			const isDayFirst = dayFirstFields.has(path);
			const holdsCodes = codeFields.has(path);
			this.#columns.set(header, { index, path, segments: parseHeaderPath(header), type, isDayFirst, holdsCodes });
		}
		this.#exclusive = findExclusiveColumns([...this.#columns.keys()]);
	}

	/** The document is a map, which keeps the order of the columns even where they are named after years. */
	transform(row: CSVRow): Map<string, unknown> {
		this.#isLastShort = false;
		if (row instanceof Error) throw row;
		const { length } = this.request.headers;
		this.#isLastShort = row.length < length;
		if (this.#isLastShort) this.#shortRows++;
		if (row.length > length && row.slice(length).some(cell => cell.trim())) this.rowsWithSurplus++;
		const document = new Map<string, unknown>();
		for (const [header, column] of this.#columns) {
			const text = row[column.index] ?? '';
			if (text === '' && (this.request.ignoreEmptyStrings || this.#exclusive.has(header))) continue;
			if (column.path === '_id' && text.trim() === '') continue;
			try {
				setValueAtPath(document, column.segments, this.#cast(text, column));
			} catch (error) {
				(error as Error).message += ` [Col ${column.index}]`;
				throw error;
			}
		}
		return document;
	}

	get isOnlyLastShort(): boolean {
		return this.#isLastShort && this.#shortRows === 1;
	}

	annotate(message: string, row: number): string {
		return `${message}${message.endsWith(']') ? '' : ' '}[Row ${row}]`;
	}

	#cast(text: string, { type, path, isDayFirst, holdsCodes }: Column): unknown {
		if (type !== 'mixed') return castFieldValue(text, type, isDayFirst);
		const detected = detectFieldType(text, path);
		const isText = detected === 'regex' || detected === 'blank' || (holdsCodes && isNumber(detected));
		return castFieldValue(text, isText ? 'string' : detected);
	}
}

/** Adds a value to a document, and makes the documents and lists around it that aren't there yet. */
export function setValueAtPath(document: Map<string, unknown>, path: readonly PathSegment[], value: unknown): void {
	let container: unknown = document;
	for (const [place, segment] of path.entries()) {
		const next = path[place + 1];
		const createMember = () => (!next ? value : next.type === 'field' ? new Map() : []);
		if (segment.type === 'field') {
			if (!(container instanceof Map)) refuse('parent must be an object');
			if (!container.has(segment.name)) container.set(segment.name, createMember());
			else if (!next) refuse(isTaken);
			container = container.get(segment.name);
		} else {
			if (!Array.isArray(container)) refuse('parent must be an array');
			if (segment.index >= maxListLength) refuse(`no list has a position ${segment.index}`);
			if (!(segment.index in container)) container[segment.index] = createMember();
			else if (!next) refuse(isTaken);
			container = container[segment.index];
		}
	}
}

const isTaken = 'another column has its value there';

/** No document has room for a longer list, not even for one of nulls. */
const maxListLength = 2_000_000;

function refuse(message: string): never {
	throw Object.assign(new Error(message), { name: 'AssertionError' });
}
