/*
 * Draws a model's headers and rows through the same parts as ModelTable, but sets no test ids on
 * its rows. The virtualizer's items decide which rows appear, and without one the whole model is
 * drawn. Rows marked with isExpandedContent span the full width instead of getting cells.
 */
import { type Row as EngineRow, flexRender, type RowData } from '@tanstack/react-table';
import { Cell } from './cell';
import { HeaderCell } from './header-cell';
import { ExpandedContent, Row } from './row';
import { HeaderRow, Table, TableBody, TableHead, type TableProps } from './table';
import type { PalisadeTable } from './use-palisade-table';

/** Draws all that a model shows, as its columns say: for tests, benchmarks and the gallery. */
export function TestTable<T extends RowData>({ table, ...rest }: TableProps<T> & { table: PalisadeTable<T> }) {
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
					// The item's index counts in the full model; the position in the mapped list
					// is right only when no virtualizer leaves rows out.
					const row = rows[virtualRow?.index ?? position] as EngineRow<T>;
					return 'isExpandedContent' in row ? (
						<ExpandedContent key={row.id} row={row} virtualRow={virtualRow} />
					) : (
						<Row key={row.id} row={row} virtualRow={virtualRow}>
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
