import { addLongText, type FoundText } from '@gannet/desktop-runtime/page';
import type { GridApi } from 'ag-grid-community';
import type { TableRow } from './document-grid';

export interface CellPlace {
	colId: string;
	/** Missing for the header of the column. */
	rowId?: string;
}

interface ReadCell extends CellPlace {
	/** Where the text of the cell ends in that of the table. */
	end: number;
}

const cellId = ({ colId, rowId = '' }: CellPlace) => `${rowId} ${colId}`;

/** What "Find" finds in the table, also in cells that aren't drawn. */
export class TableFind {
	/** The cells as they were last read. */
	#readCells: ReadCell[] = [];
	/** The classes of the cells in which something was found. */
	readonly #marks = new Map<string, string>();

	readonly getMark = (cell: CellPlace): string => this.#marks.get(cellId(cell)) ?? '';

	/** Offers the table to the find bar until the given function is called. `getTypes` tells what headers say beside names. */
	start(parent: HTMLElement, grid: GridApi<TableRow>, getTypes: () => ReadonlyMap<string, string>): () => void {
		return addLongText(parent, {
			read: () => this.#read(grid, getTypes()),
			mark: (places, current) => this.#mark(grid, places, current),
		});
	}

	/** The names and types of the fields, and all values, each on a line of its own. */
	#read(grid: GridApi<TableRow>, types: ReadonlyMap<string, string>): string {
		const columns = (grid.getColumns() ?? []).filter(column => column.getColDef().valueFormatter);
		this.#readCells = [];
		let text = '';
		const add = (cell: string, colId: string, rowId?: string) => {
			this.#readCells.push({ end: text.length + cell.length, colId, rowId });
			text += `${cell}\n`;
		};
		for (const column of columns) {
			const colId = column.getColId();
			add(`${column.getColDef().headerName} ${types.get(colId) ?? ''}`, colId);
		}
		grid.forEachNode(rowNode => {
			if (rowNode.data?.isFooter) return;
			for (const colKey of columns)
				add(grid.getCellValue({ rowNode, colKey, useFormatter: true }) ?? '', colKey.getColId(), rowNode.id);
		});
		return text;
	}

	#mark(grid: GridApi<TableRow>, places: readonly FoundText[], current?: FoundText) {
		// The marks of a table that has gone are taken away later.
		if (grid.isDestroyed()) return;
		this.#marks.clear();
		let index = 0;
		for (const place of places) {
			while ((this.#readCells[index]?.end ?? Number.POSITIVE_INFINITY) < place.to) index++;
			const cell = this.#readCells[index];
			if (!cell) break;
			const id = cellId(cell);
			// Of several places in a cell the one that the user is at counts.
			if (place === current || !this.#marks.has(id)) this.#marks.set(id, place.className);
			if (place !== current) continue;
			grid.ensureColumnVisible(cell.colId);
			const row = cell.rowId && grid.getRowNode(cell.rowId);
			if (row) grid.ensureNodeVisible(row);
		}
		grid.refreshHeader();
		grid.refreshCells({ force: true });
	}
}
