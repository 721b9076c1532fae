import type { Document, Element } from '@gannet/document-model';
import { createActions, StateStore } from '@gannet/gannet-app-registry/page';
import isEqual from 'lodash/isEqual';

/** The way from the top of each document to what the table shows of it. */
export interface TablePlace {
	/** Names of fields, and positions in lists. */
	path: readonly (string | number)[];
	/** The type of each step, "Object" or "Array". */
	types: readonly string[];
}

export interface GridColumn {
	/** The name of the field, or the position of the item. */
	key: string;
	/** The type of the field where all documents that have it agree, else "Mixed". */
	type: string;
}

export interface TableCell {
	/** The key of the column. */
	key: string;
	doc: Document;
}

interface GridEvents {
	/** The table shows these documents, or another part of them. */
	resetColumns: [docs: readonly Document[], place: TablePlace];
	/** Fields of the documents have come, gone, or changed their names or types. */
	elementsChanged: [];
	/** The user is to go on in this cell. */
	editCell: [cell: TableCell | null];
}

interface GridState {
	columns: readonly GridColumn[];
	editedCell: TableCell | null;
}

/** The columns of the table. They are read from the documents, so the two can't disagree. */
export class GridStore extends StateStore<GridState> {
	readonly actions = createActions<GridEvents>(['resetColumns', 'elementsChanged', 'editCell']);

	constructor() {
		super({ columns: [], editedCell: null });
		let shown: [docs: readonly Document[], place: TablePlace] = [[], { path: [], types: [] }];
		this.actions.resetColumns.listen((...next) => {
			shown = next;
			this.#show(readColumns(...shown));
		});
		this.actions.elementsChanged.listen(() => this.#show(readColumns(...shown, this.state.columns)));
		this.actions.editCell.listen(editedCell => this.setState({ editedCell }));
	}

	#show(columns: readonly GridColumn[]) {
		if (!isEqual(columns, this.state.columns)) this.setState({ columns });
	}
}

/** What the table shows of a document: nothing where the path leads to something else. */
export function getContainer(doc: Document, { path, types }: TablePlace): Document | Element | undefined {
	if (path.length === 0) return doc;
	const element = doc.getChild([...path]);
	return element?.currentType === types.at(-1) ? element : undefined;
}

/** Names that the language puts before all others, in the order of their numbers. */
const isNumeric = (key: string) => /^(0|[1-9]\d{0,9})$/.test(key) && Number(key) < 2 ** 32 - 1;

/**
 * One column for each field that any of the documents has, in the order in which they first appear. Columns that are
 * there already stay in their places, and new ones stand after the field that they follow, or at the end.
 */
export function readColumns(
	docs: readonly Document[],
	place: TablePlace,
	before: readonly GridColumn[] = [],
): readonly GridColumn[] {
	const typesOf = new Map<string, { remaining: Set<string>; removed: string }>();
	const order = before.map(({ key }) => key);
	const positions = new Map(order.map((key, index) => [key, index]));
	for (const doc of docs) {
		let previous = -1;
		for (const element of getContainer(doc, place)?.elements ?? []) {
			const key = String(element.currentKey);
			const types = typesOf.get(key) ?? { remaining: new Set(), removed: element.currentType };
			typesOf.set(key, types);
			if (!element.isRemoved()) types.remaining.add(element.currentType);
			const position = positions.get(key);
			if (position === undefined) {
				previous = before.length === 0 || previous < 0 ? order.length : previous + 1;
				order.splice(previous, 0, key);
				for (let index = previous; index < order.length; index++) positions.set(order[index], index);
			} else previous = position;
		}
	}
	const columns = order.flatMap(key => {
		const types = typesOf.get(key);
		if (!types) return [];
		const [type = types.removed, ...others] = types.remaining;
		return [{ key, type: others.length > 0 ? 'Mixed' : type }];
	});
	const numeric = columns.filter(({ key }) => isNumeric(key)).sort((one, other) => Number(one.key) - Number(other.key));
	return [...numeric, ...columns.filter(({ key }) => !isNumeric(key))];
}
