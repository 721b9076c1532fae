import { formatFieldPath, generalizeFieldPath, type PathSegment } from '../field-path';

interface Column {
	header: string;
	/** Known when all columns are. */
	index: number;
}

/** A place where documents can hold something. */
class Place {
	readonly #members = new Map<string | number, Place>();
	/** Exists where some document has a value that is neither a document nor a list. */
	column?: Column;

	constructor(readonly path: readonly PathSegment[] = []) {}

	member(key: string | number): Place {
		let member = this.#members.get(key);
		if (!member) {
			const segment = typeof key === 'string' ? { type: 'field', name: key } : { type: 'index', index: key };
			member = new Place([...this.path, segment as PathSegment]);
			this.#members.set(key, member);
		}
		return member;
	}
}

/** Visits all values in a document that are neither documents nor lists. */
function visit(value: unknown, place: Place, onValue: (place: Place, value: unknown) => void) {
	const isContainer = Array.isArray(value) || value instanceof Map;
	if (!isContainer) onValue(place, value);
	else for (const [key, member] of value.entries()) visit(member, place.member(key), onValue);
}

/** Finds out which columns documents need. Those of one list stand together, all others in the order of their discovery. */
export class ColumnRecorder {
	readonly #root = new Place();
	readonly #groups = new Map<string, Column[]>();

	addToColumns(document: ReadonlyMap<string, unknown>): void {
		visit(document, this.#root, place => {
			if (place.column) return;
			const header = formatFieldPath(place.path);
			place.column = { header, index: -1 };
			const path = generalizeFieldPath(header);
			const group = this.#groups.get(path);
			if (group) group.push(place.column);
			else this.#groups.set(path, [place.column]);
		});
	}

	/** The headers, in the order in which `getCells` gives what belongs to them. */
	getHeaders(): string[] {
		const columns = [...this.#groups.values()].flat();
		for (const [index, column] of columns.entries()) column.index = index;
		return columns.map(({ header }) => header);
	}

	getCells(document: ReadonlyMap<string, unknown>, count: number, print: (value: unknown) => string): string[] {
		const cells = new Array<string>(count).fill('');
		visit(document, this.#root, ({ column }, value) => {
			if (column) cells[column.index] = print(value);
		});
		return cells;
	}
}
