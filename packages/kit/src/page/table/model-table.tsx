/*
 * Renders a full table from one engine model: a sticky head from the flat headers, then a body
 * from the model's rows. Positions come from the table's virtualizer if it has one, otherwise from
 * the whole row list. A row marked with isExpandedContent becomes one full-width content row; the
 * others become a row with a cell per visible column.
 */
import { type Row as EngineRow, flexRender, type RowData } from '@tanstack/react-table';
import { Cell } from './cell';
import { HeaderCell } from './header-cell';
import { ExpandedContent, Row } from './row';
import { HeaderRow, Table, TableBody, TableHead, type TableProps } from './table';
import type { PalisadeTable } from './use-palisade-table';

interface ModelTableProps<T extends RowData> extends TableProps<T> {
	table: PalisadeTable<T>;
	/** Each row has its own id after it. */
	rowTestId?: string;
}

/** Draws all that a model shows, as its columns say. */
export function ModelTable<T extends RowData>({ table, rowTestId, ...rest }: ModelTableProps<T>) {
	const { rows } = table.getRowModel();
	return (
		<Table {...rest} table={table}>
			<TableHead isSticky>
				<HeaderRow>
					{table.getFlatHeaders().map(header => (
						<HeaderCell key={header.id} header={header}>
							{flexRender(header.column.columnDef.header, header.getContext())}
						</HeaderCell>
					))}
				</HeaderRow>
			</TableHead>
			<TableBody>
				{(table.virtual?.getVirtualItems() ?? rows.map(() => undefined)).map((virtualRow, position) => {
					// A virtual item's index points into the full row list, while its position
					// counts drawn rows: with a single item of index 1, position 0 still draws
					// rows[1].
					const row = rows[virtualRow?.index ?? position] as EngineRow<T>;
					return 'isExpandedContent' in row ? (
						<ExpandedContent key={row.id} row={row} virtualRow={virtualRow} />
					) : (
						<Row key={row.id} row={row} virtualRow={virtualRow} data-testid={rowTestId && `${rowTestId}-${row.id}`}>
							{row.getVisibleCells().map(cell => (
								<Cell key={cell.id} cell={cell}>
									{flexRender(cell.column.columnDef.cell, cell.getContext())}
								</Cell>
							))}
						</Row>
					);
				})}
			</TableBody>
		</Table>
	);
}
