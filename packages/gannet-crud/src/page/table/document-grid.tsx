import type { Document, Element } from '@gannet/document-model';
import { css, palette } from '@gannet/gannet-components/page';
import {
	CellApiModule,
	type CellFocusedEvent,
	ClientSideRowModelModule,
	type ColDef,
	ColumnApiModule,
	CustomEditorModule,
	createGrid,
	type GridApi,
	type ICellEditorComp,
	type ICellEditorParams,
	type ICellRendererComp,
	type ICellRendererParams,
	type IHeaderComp,
	type IHeaderParams,
	ModuleRegistry,
	RenderApiModule,
	RowApiModule,
	ScrollApiModule,
	themeQuartz,
} from 'ag-grid-community';
import isEqual from 'lodash/isEqual';
import type { ReactNode } from 'react';
import { topOfDocuments } from '../store/crud-state';
import type { CrudStore } from '../store/crud-store';
import { type GridColumn, getContainer, readColumns, type TablePlace } from '../store/grid-store';
import { CellEdit, canHold, findElement } from './cell-edit';
import type { Portals } from './portals';
import { readCell, TableCell } from './table-cell';
import { TableCellEditor } from './table-cell-editor';
import { type CellPlace, TableFind } from './table-find';
import { TableFooter, TableRowActions } from './table-row-parts';

ModuleRegistry.registerModules([
	...[ClientSideRowModelModule, CustomEditorModule, CellApiModule, ColumnApiModule],
	...[RenderApiModule, RowApiModule, ScrollApiModule],
]);

/** A document, or the footer below one. */
export interface TableRow {
	doc: Document;
	isFooter: boolean;
	rowNumber: number;
}

type Column = ColDef<TableRow, Element>;

const { black, gray, white } = palette;
const themes = {
	light: themeQuartz.withParams({
		backgroundColor: white,
		foregroundColor: black,
		borderColor: gray.light2,
		headerBackgroundColor: gray.light3,
		fontFamily: 'inherit',
		fontSize: 12,
		cellHorizontalPadding: 0,
		browserColorScheme: 'light',
	}),
	dark: themeQuartz.withParams({
		backgroundColor: black,
		foregroundColor: gray.light2,
		borderColor: gray.dark2,
		headerBackgroundColor: gray.dark4,
		fontFamily: 'inherit',
		fontSize: 12,
		cellHorizontalPadding: 0,
		browserColorScheme: 'dark',
	}),
};

const numberStyle = css({ lineHeight: '28px', textAlign: 'center' });

/** Names of fields may look like those of the columns that the table has by itself. */
const columnId = (key: string) => `field:${key}`;
const isField = (column: { getColId(): string }) => column.getColId().startsWith(columnId(''));

const rowEvents = [
	...(['Document::EditingStarted', 'Document::EditingFinished'] as const),
	...(['Document::MarkedForDeletion', 'Document::DeletionFinished'] as const),
];

interface GridOptions {
	store: CrudStore;
	portals: Portals;
	isEditable: boolean;
	theme: 'light' | 'dark';
}

/** The grid that shows documents as rows. The documents themselves say what is edited and what has changed. */
export class DocumentGrid {
	readonly options: GridOptions;
	readonly #parent: HTMLElement;
	readonly #api: GridApi<TableRow>;
	readonly #stopListening: () => void;
	readonly #find = new TableFind();
	#docs: readonly Document[] = [];
	#place: TablePlace = { path: [], types: [] };
	#firstRow = 1;
	#columns: readonly GridColumn[] | undefined;
	/** Where the user goes on after a step into the documents. */
	#entered: Document | undefined;
	/** The column in which the user was last. */
	#usedColumn: CellFocusedEvent['column'] = null;

	constructor(parent: HTMLElement, options: GridOptions) {
		this.options = options;
		this.#parent = parent;
		this.#api = createGrid<TableRow>(parent, {
			theme: themes[options.theme],
			columnDefs: [],
			rowData: [],
			// The rows come a moment later; without any the table isn't shown.
			suppressNoRowsOverlay: true,
			defaultColDef: { sortable: false, suppressMovable: true, resizable: true, width: 200 },
			rowHeight: 28,
			headerHeight: 28,
			getRowHeight: ({ data }) => (data?.isFooter ? 38 : 28),
			getRowId: ({ data: { doc, isFooter } }) => `${doc.uuid}${isFooter ? 1 : 0}`,
			isFullWidthRow: ({ rowNode }) => Boolean(rowNode.data?.isFooter),
			fullWidthCellRenderer: this.#createRenderer(({ data }) =>
				data ? <TableFooter doc={data.doc} onDecide={() => this.#api.stopEditing()} /> : null,
			),
			// For whoever copies values. Those of several rows come in the order of the page's elements.
			enableCellTextSelection: true,
			ensureDomOrder: true,
			suppressDragLeaveHidesColumns: true,
			suppressRowTransform: true,
			// A footer that fades out would take the focus of the next one with it.
			animateRows: false,
			// Within a row Tab leads on; behind it the browser goes on to what follows the table.
			tabToNextCell: ({ nextCellPosition: next, previousCellPosition: previous }) =>
				next?.rowIndex === previous.rowIndex && next,
			// The arrows also lead from the cells of the next document into the buttons above them.
			onCellFocused: ({ rowIndex, column, isFullWidthCell }) => {
				if (!isFullWidthCell) {
					this.#usedColumn = column;
					return;
				}
				requestAnimationFrame(() => {
					const row = parent.querySelector(`[row-index="${rowIndex}"]`);
					if (row === document.activeElement) row?.querySelector('button')?.focus();
				});
			},
			onCellEditingStarted: ({ data }) => data?.doc.startEditing(),
			onCellClicked: ({ data, rowIndex, column }) => {
				if (isField(column) && rowIndex !== null && data?.doc.editing)
					this.#api.startEditingCell({ rowIndex, colKey: column });
			},
			onCellDoubleClicked: ({ data }) => {
				if (options.isEditable) data?.doc.startEditing();
			},
		});
		const stopListening = options.store.gridStore.listen(() => this.#followColumns());
		const getTypes = () => new Map(this.#columns?.map(({ key, type }) => [columnId(key), type]));
		const stopFinding = this.#find.start(parent, this.#api, getTypes);
		this.#stopListening = () => {
			stopListening();
			stopFinding();
		};
	}

	/** Rebuilds what has to be: a cell that is being edited stays open when its document stays. */
	show(docs: readonly Document[], place: TablePlace, firstRow: number) {
		this.#unfollow();
		const isOtherPlace = !isEqual(this.#place, place);
		if (isOtherPlace) this.#api.stopEditing();
		this.#docs = docs;
		this.#place = place;
		this.#firstRow = firstRow;
		for (const doc of docs) for (const event of rowEvents) doc.on(event, this.#followRows);
		this.options.store.gridStore.actions.resetColumns(docs, place);
		this.#followColumns(isOtherPlace);
		this.#followRows();
		const row = this.#entered && this.#api.getRowNode(`${this.#entered.uuid}0`);
		this.#entered = undefined;
		const first = this.#findFirstField();
		if (!first || this.#api.getEditingCells().length > 0) return;
		if (isOtherPlace) this.#api.ensureColumnVisible(first);
		if (typeof row?.rowIndex === 'number') this.#api.setFocusedCell(row.rowIndex, first);
	}

	/** The buttons of the rows come or go. What is being edited stays. */
	setEditable(isEditable: boolean) {
		if (isEditable === this.options.isEditable) return;
		this.options.isEditable = isEditable;
		this.#api.setGridOption('columnDefs', this.#createColumns());
	}

	destroy() {
		this.#stopListening();
		this.#unfollow();
		this.#api.destroy();
	}

	/** After a field of the document has come, gone or changed. */
	changed(doc: Document) {
		this.options.store.gridStore.actions.elementsChanged();
		const node = this.#api.getRowNode(`${doc.uuid}0`);
		if (node) this.#api.refreshCells({ rowNodes: [node], force: true });
	}

	drillDown(doc: Document, element: Element, added?: { doc: Document; key: string }) {
		this.#entered = doc;
		this.#api.stopEditing();
		this.options.store.actions.drillDown(element, added);
	}

	#unfollow() {
		for (const doc of this.#docs) for (const event of rowEvents) doc.removeListener(event, this.#followRows);
	}

	/** A footer stands below each document that is edited or going to be deleted. */
	#followRows = () => {
		const { gridStore } = this.options.store;
		const rows = this.#docs.flatMap((doc, index): TableRow[] => {
			const row = { doc, isFooter: false, rowNumber: this.#firstRow + index };
			return doc.editing || doc.markedForDeletion ? [row, { ...row, isFooter: true }] : [row];
		});
		this.#keepFocus();
		this.#api.setGridOption('rowData', rows);
		gridStore.actions.elementsChanged();
		this.#api.refreshCells({ force: true });
	};

	/**
	 * A user who pressed a button of a row that goes away goes on in its place, from a footer in its document. The columns stay
	 * where they are: it is the one that was used last, or the first one in sight.
	 */
	#keepFocus() {
		const focused = document.activeElement;
		const place = Number(focused?.closest('[row-index]')?.getAttribute('row-index') ?? Number.NaN);
		if (!this.#parent.contains(focused) || Number.isNaN(place)) return;
		const isFooter = this.#api.getDisplayedRowAtIndex(place)?.data?.isFooter;
		requestAnimationFrame(() => {
			if (focused?.isConnected || this.#api.isDestroyed()) return;
			// The grid itself goes on from a footer in the next document.
			const isLost =
				document.activeElement === document.body || (isFooter && this.#parent.contains(document.activeElement));
			const last = this.#api.getDisplayedRowCount() - 1;
			const fields = this.#api.getAllDisplayedVirtualColumns().filter(isField);
			const { left } = this.#api.getHorizontalPixelRange();
			const inSight = fields.find(field => (field.getLeft() ?? 0) >= left) ?? fields.at(-1);
			const column = fields.find(field => field === this.#usedColumn) ?? inSight;
			if (isLost && column && last >= 0) this.#api.setFocusedCell(Math.min(isFooter ? place - 1 : place, last), column);
		});
	}

	/** Moves the focus into a footer at once, so that the next key finds it there. */
	#enterFooter(rowIndex: number): boolean {
		const row = this.#api.getDisplayedRowAtIndex(rowIndex);
		const button = this.#parent.querySelector<HTMLElement>(`[row-index="${rowIndex}"] button`);
		if (!row?.data?.isFooter || !button) return false;
		button.focus();
		return true;
	}

	#canEdit = (doc: Document) => this.options.isEditable || doc.editing;

	#findFirstField = () => this.#api.getColumns()?.find(isField);

	#followColumns(isOtherPlace = false) {
		const { columns, editedCell } = this.options.store.gridStore.state;
		const keysOf = (columns?: readonly GridColumn[]) => columns?.map(({ key }) => key).join('\n');
		if (isOtherPlace || keysOf(columns) !== keysOf(this.#columns)) {
			this.#columns = columns;
			this.#api.setGridOption('columnDefs', this.#createColumns());
		} else if (columns !== this.#columns) {
			this.#columns = columns;
			this.#api.refreshHeader();
		}
		// On the way to another place the table may have a cell of the same name, which isn't the one to edit.
		if (this.#place !== this.options.store.state.table) return;
		const node = editedCell && this.#api.getRowNode(`${editedCell.doc.uuid}0`);
		if (!node || node.rowIndex === null || !this.#api.getColumn(columnId(editedCell.key))) return;
		const { rowIndex } = node;
		const colKey = columnId(editedCell.key);
		this.options.store.gridStore.actions.editCell(null);
		this.#api.ensureColumnVisible(colKey);
		this.#api.setFocusedCell(rowIndex, colKey);
		this.#api.startEditingCell({ rowIndex, colKey });
	}

	#createColumns(): Column[] {
		const { isEditable } = this.options;
		const isNested = this.#place.path.length > 0;
		const isEmpty = this.#columns?.length === 0;
		const placeholder = { key: this.#place.types.at(-1) === 'Array' ? '0' : '', type: 'String' };
		const columns = isEmpty && isNested ? [placeholder] : (this.#columns ?? []);
		const fixed = { resizable: false, headerName: '' };
		return [
			{
				...fixed,
				colId: '$rowNumber',
				pinned: 'left',
				width: 30 + 6 * String(this.#firstRow).length,
				headerComponent: createHeader('Row'),
				cellRenderer: this.#createRenderer(({ data }) => <div className={numberStyle}>{data?.rowNumber}</div>),
			},
			...(isNested ? [this.#createIdColumn()] : []),
			...columns.map(({ key }) => this.#createColumn(key)),
			...(isEditable
				? [
						{
							...fixed,
							colId: '$rowActions',
							pinned: 'right' as const,
							width: 104,
							headerComponent: createHeader('Actions'),
							suppressKeyboardEvent: ({ event }: { event: KeyboardEvent }) => isForButtons(event),
							cellRenderer: this.#createRenderer(
								({ data }) => data && <TableRowActions doc={data.doc} isNested={isNested} />,
							),
						},
					]
				: []),
		];
	}

	#createIdColumn(): Column {
		const getType = () => readColumns(this.#docs, topOfDocuments).find(({ key }) => key === '_id')?.type ?? '';
		return {
			colId: '$_id',
			headerName: '_id',
			pinned: 'left',
			headerComponent: createHeader('_id', getType, this.#find.getMark),
			valueFormatter: ({ data }) => (data ? readCell({ canHold: true, element: data.doc.get('_id') }) : ''),
			cellRenderer: this.#createRenderer(
				({ data }) => data && <TableCell grid={this} doc={data.doc} canHold element={data.doc.get('_id')} />,
			),
		};
	}

	#createColumn(key: string): Column {
		const find = (doc: Document) => findElement(getContainer(doc, this.#place), key);
		const hasRoom = (doc: Document) => canHold(getContainer(doc, this.#place), key);
		const getType = () => this.#columns?.find(column => column.key === key)?.type ?? 'String';
		return {
			colId: columnId(key),
			headerName: key || 'New Field',
			headerComponent: createHeader(key || 'New Field', getType, this.#find.getMark),
			valueGetter: ({ data }) => data && find(data.doc),
			valueFormatter: ({ data }) => (data ? readCell({ canHold: hasRoom(data.doc), element: find(data.doc) }) : ''),
			valueSetter: () => false,
			editable: ({ data }) => {
				if (!data || !this.#canEdit(data.doc) || data.doc.markedForDeletion) return false;
				// Edits of a field that is going to be removed would be lost, and so would those beside a half-written text.
				return hasRoom(data.doc) && !find(data.doc)?.isGoing() && data.doc.modifiedEJSONString === null;
			},
			cellRenderer: this.#createRenderer(
				({ data }) =>
					data && <TableCell grid={this} doc={data.doc} canHold={hasRoom(data.doc)} element={find(data.doc)} />,
			),
			cellEditor: this.#createEditor(key, getType),
			cellEditorPopup: true,
			suppressKeyboardEvent: ({ editing, event, data, node }) => {
				if (!editing && event.key === 'ArrowDown' && this.#enterFooter((node.rowIndex ?? 0) + 1)) {
					event.preventDefault(); // or the browser scrolls the document away
					return true;
				}
				// Where nothing can be edited Enter leads into the value.
				const element = data && !this.#canEdit(data.doc) && event.key === 'Enter' ? find(data.doc) : undefined;
				if (data && element?.elements) this.drillDown(data.doc, element);
				return editing || element?.elements !== undefined;
			},
		};
	}

	#createRenderer(draw: (params: ICellRendererParams<TableRow>) => ReactNode) {
		const { portals } = this.options;
		const getMark = this.#find.getMark;
		return class implements ICellRendererComp<TableRow> {
			readonly #element = document.createElement('div');

			init(params: ICellRendererParams<TableRow>) {
				this.#element.style.cssText = 'width: 100%; height: 100%';
				// A footer is a row of one cell, for which the grid makes none.
				if (params.fullWidth) this.#element.role = 'gridcell';
				this.refresh(params);
			}

			getGui() {
				return this.#element;
			}

			refresh(params: ICellRendererParams<TableRow>) {
				this.#element.className = getMark({ colId: params.column?.getColId() ?? '', rowId: params.node.id });
				portals.draw(this.#element, draw(params));
				return true;
			}

			destroy() {
				portals.remove(this.#element);
			}
		};
	}

	#createEditor(key: string, getType: () => string) {
		const grid = this;
		const { portals, store } = this.options;
		return class implements ICellEditorComp<TableRow, Element> {
			readonly #element = document.createElement('div');
			#edit: CellEdit | undefined;
			#doc: Document | undefined;

			init({ data: { doc }, node, column, eventKey, stopEditing }: ICellEditorParams<TableRow, Element>) {
				const edit = new CellEdit(doc, grid.#place, key, getType());
				const isBegun = eventKey?.length === 1;
				if (isBegun) edit.begin(eventKey);
				this.#edit = edit;
				this.#doc = doc;
				const { element, container } = edit;
				/** The user goes on in the new field, here or inside the value. */
				const goOnIn = (added: Element | undefined, isInside: boolean) => {
					if (!added) return;
					const cell = { doc, key: String(added.currentKey) };
					if (isInside) return grid.drillDown(doc, element, cell);
					stopEditing();
					store.gridStore.actions.editCell(cell);
				};
				// The editor's width is known before it is drawn, so that the grid finds room for it.
				this.#element.style.width = '460px';
				portals.draw(
					this.#element,
					<TableCellEditor
						edit={edit}
						isBegun={isBegun}
						onEnd={goOnIn => {
							stopEditing();
							if (!goOnIn || node.rowIndex === null) return;
							// A new field stands in a column of its own once it has a name.
							const named = grid.#api.getColumn(columnId(String(element.currentKey)));
							grid.#api.setFocusedCell(node.rowIndex, named ?? column);
							if (goOnIn === 'next') grid.#api.tabToNextCell();
							else if (goOnIn === 'previous') grid.#api.tabToPreviousCell();
						}}
						onExpand={() => grid.drillDown(doc, element)}
						onRemove={() => {
							element.remove();
							stopEditing();
						}}
						onAddChild={() => goOnIn(element.insertEnd('', ''), true)}
						onAddAfter={() => goOnIn(container.insertAfter(element, '', ''), false)}
					/>,
				);
			}

			getGui() {
				return this.#element;
			}

			getValue() {
				return this.#edit?.element;
			}

			isPopup() {
				return true;
			}

			afterGuiAttached() {
				this.#element.closest('[role=dialog]')?.setAttribute('aria-label', `Edit ${key || 'New Field'}`);
			}

			destroy() {
				portals.remove(this.#element);
				this.#edit?.finish();
				if (this.#doc) grid.changed(this.#doc);
				// The column of new fields stays in sight: until they have a name, the document can't be saved.
				if (this.#edit?.nameMistake) grid.#api.ensureColumnVisible(columnId(''));
			}
		};
	}
}

/** The buttons of a row have the keys to themselves, but Tab leads on from the last one as it does from a cell. */
function isForButtons({ key, shiftKey, target }: KeyboardEvent): boolean {
	if (key !== 'Tab') return key === 'Enter' || key === ' ';
	const cell = (target as HTMLElement).closest('[role=gridcell]');
	const buttons = Array.from<EventTarget>(cell?.querySelectorAll('button') ?? []);
	return shiftKey ? buttons.indexOf(target as HTMLElement) > 0 : buttons.length > 0 && target !== buttons.at(-1);
}

/** The name of the field and the type that it has in all documents. Some columns need a name for screen readers alone. */
function createHeader(name: string, getType?: () => string, getMark?: (cell: CellPlace) => string) {
	return class implements IHeaderComp {
		readonly #element = document.createElement('div');
		readonly #type = document.createElement('span');

		init(params: IHeaderParams) {
			const label = document.createElement('b');
			label.textContent = `${name} `;
			const hidden = getType ? '' : '; clip-path: inset(50%)';
			this.#element.style.cssText = `padding: 0 8px; overflow: hidden; text-overflow: ellipsis; white-space: pre${hidden}`;
			this.#element.append(label, this.#type);
			this.refresh(params);
		}

		getGui() {
			return this.#element;
		}

		refresh({ column }: IHeaderParams) {
			this.#element.className = getMark?.({ colId: column.getColId() }) ?? '';
			this.#type.textContent = getType?.() ?? '';
			return true;
		}
	};
}
