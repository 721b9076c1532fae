import {
	type ExpandedState,
	getCoreRowModel,
	getExpandedRowModel,
	getPaginationRowModel,
	getSortedRowModel,
	type Row,
	type RowData,
	type RowModel,
	type Table,
	type TableOptions,
	useReactTable,
} from '@tanstack/react-table';
import { type ReactNode, useState } from 'react';

export type CellAlign = 'left' | 'center' | 'right' | 'start' | 'end';

declare module '@tanstack/table-core' {
	interface ColumnDefBase<TData extends RowData, TValue> {
		/** Of the header and of every cell; left without it. */
		align?: CellAlign;
	}
}

/** What a record of the data can bring for the kit. */
export interface TableRecord<T> {
	/** Shown in a full-width row below the record's own one once that is expanded. */
	renderExpandedContent?: (row: Row<T>) => ReactNode;
	/** Shown as rows below it, one level deeper. */
	subRows?: T[];
}

/** A row that shows the expanded content of the row before it. */
export type ExpandedContentRow<T> = Row<T> & { isExpandedContent: true };

/** Draws only the rows in sight; any library that measures rows can stand behind it. */
export interface TableVirtualizer {
	getVirtualItems: () => VirtualRow[];
	getTotalSize: () => number;
	measureElement: (row: Element | null) => void;
}

export interface VirtualRow {
	index: number;
	start: number;
	end: number;
}

export type PalisadeTable<T> = Table<T> & { virtual?: TableVirtualizer; hasSelectableRows?: boolean };

export interface PalisadeTableOptions<T extends RowData> extends Omit<TableOptions<T>, 'getCoreRowModel'> {
	withPagination?: boolean;
}

export const recordOf = <T>(row: Row<T>) => row.original as TableRecord<T>;

/** The engine's model of expanded rows, and after each row with content of its own one more that shows it. */
function getRowModelWithContent<T>() {
	const getPlainModel = getExpandedRowModel<T>();
	return (table: Table<T>) => {
		const getPlain = getPlainModel(table);
		let last: { plain: RowModel<T>; expanded: unknown; full: RowModel<T> } | undefined;
		return () => {
			const plain = getPlain();
			const { expanded } = table.getState();
			if (last?.plain !== plain || last.expanded !== expanded) {
				const rows = plain.rows.flatMap(row => {
					if (!recordOf(row).renderExpandedContent || !row.getIsExpanded()) return row;
					return [row, { ...row, id: `${row.id}-expandedContent`, isExpandedContent: true }];
				});
				last = { plain, expanded, full: { ...plain, rows } };
			}
			return last.full;
		};
	};
}

/** A table's model, which sorts and expands. Whatever the caller sets wins. */
export function usePalisadeTable<T extends RowData>({
	data,
	columns,
	withPagination = false,
	state,
	...rest
}: PalisadeTableOptions<T>): PalisadeTable<T> {
	const [expanded, setExpanded] = useState<ExpandedState>({});
	const table = useReactTable<T>({
		data,
		columns,
		getCoreRowModel: getCoreRowModel(),
		getRowCanExpand: row => Boolean(recordOf(row).renderExpandedContent || recordOf(row).subRows?.length),
		enableExpanding: true,
		enableSortingRemoval: columns.some(column => column.enableSorting) || undefined,
		getSubRows: record => (record as TableRecord<T>).subRows,
		getSortedRowModel: getSortedRowModel(),
		getPaginationRowModel: withPagination ? getPaginationRowModel() : undefined,
		onExpandedChange: setExpanded,
		getExpandedRowModel: getRowModelWithContent<T>(),
		...rest,
		state: { expanded, ...state },
	});
	// The object is a new one, so that whoever is handed it notices the change.
	return { ...table };
}
