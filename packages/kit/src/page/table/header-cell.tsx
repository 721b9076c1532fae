/*
 * Renders a column heading and, where the column allows it, a button that sorts by that column.
 * The state of the sorting stays in the engine's column: the button reads it for its glyph and
 * colour, the heading for aria-sort, and a click goes to the engine's own handler.
 */
import type { Header, RowData } from '@tanstack/react-table';
import { type ComponentPropsWithRef, useContext } from 'react';
import { useDarkModeTheme } from '../foundation/provider';
import { cx } from '../foundation/style-instance';
import { Icon } from '../icon/icon';
import { IconButton } from '../icon-button/icon-button';
import { cellClassName, headerCellStyle, headerContentStyle, looks } from './looks';
import { TableOptionsContext } from './table-context';
import type { CellAlign } from './use-palisade-table';

export interface HeaderCellProps<T extends RowData> extends Omit<ComponentPropsWithRef<'th'>, 'align'> {
	/** From the table's model. */
	header?: Header<T, unknown>;
	align?: CellAlign;
}

const sortGlyphs = { asc: 'SortAscending', desc: 'SortDescending', off: 'Unsorted' } as const;
const sortNames = { asc: 'ascending', desc: 'descending' } as const;

function SortButton<T extends RowData>({ header: { column } }: { header: Header<T, unknown> }) {
	const look = looks[useDarkModeTheme().theme];
	// The engine answers false for an unsorted column; 'off' takes its place so that sortGlyphs
	// has a key for it.
	const state = column.getIsSorted() || 'off';
	return (
		<IconButton
			aria-label={`Sort by ${column.columnDef.header}`}
			data-palid="pal-table-sort_button"
			data-testid="pal-table-sort-icon-button"
			onClick={column.getToggleSortingHandler()}
		>
			<Icon glyph={sortGlyphs[state]} role="presentation" fill={state === 'off' ? look.unsorted : look.sorted} />
		</IconButton>
	);
}

export function HeaderCell<T extends RowData>({
	header,
	align = header?.column.columnDef.align ?? 'left',
	className,
	style,
	children,
	...rest
}: HeaderCellProps<T>) {
	const { isSelectable } = useContext(TableOptionsContext);
	const sorted = header?.column.getIsSorted();
	// Without a sort direction aria-sort is left out altogether. A size of 0 sets no width, just
	// as a missing header does. The button needs enableSorting to be true on the column's
	// definition; left undefined, it gives none.
	return (
		<th
			data-palid="pal-table-header"
			scope="col"
			aria-sort={sorted ? sortNames[sorted] : undefined}
			{...rest}
			className={cx(cellClassName(0, false, isSelectable), headerCellStyle, className)}
			style={{ width: header?.getSize() || undefined, ...style }}
		>
			<div className={headerContentStyle} style={{ justifyContent: align, textAlign: align }}>
				{children}
				{header?.column.columnDef.enableSorting && <SortButton header={header} />}
			</div>
		</th>
	);
}
