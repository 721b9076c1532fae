/*
 * Renders a body cell of a table, with or without a cell of the table engine behind it. What holds
 * for the whole table and for the row comes from two contexts, what holds for the column from the
 * engine's cell. In a row that can expand, the cell of the first column also gets the button that
 * opens and closes the row.
 */
import type { Cell as EngineCell, RowData } from '@tanstack/react-table';
import { type ComponentPropsWithRef, useContext } from 'react';
import { useDarkModeTheme } from '../foundation/provider';
import { cx } from '../foundation/style-instance';
import { Icon } from '../icon/icon';
import { IconButton } from '../icon-button/icon-button';
import {
	cellClassName,
	cellContentStyle,
	cellInnerStyle,
	chevronStyle,
	looks,
	truncatedStyle,
	turnedStyle,
} from './looks';
import { RowStateContext, TableOptionsContext } from './table-context';
import type { CellAlign } from './use-palisade-table';

export interface CellProps<T extends RowData> extends Omit<ComponentPropsWithRef<'td'>, 'align'> {
	/** From the table's model; plain cells do without. */
	cell?: EngineCell<T, unknown>;
	/**
	 * When it is missing the column's definition decides, and failing that 'left'.
	 */
	align?: CellAlign;
	/** Plain cells only. */
	contentClassName?: string;
}

function ExpandButton() {
	const { disabled, isExpanded, toggleExpanded } = useContext(RowStateContext);
	const look = looks[useDarkModeTheme().theme];
	// The label says what a click will do, while the chevron shows the present state: turned when
	// the row is open.
	return (
		<IconButton
			aria-label={isExpanded ? 'Collapse row' : 'Expand row'}
			data-palid="pal-table-expand_button"
			disabled={disabled}
			onClick={toggleExpanded}
		>
			<Icon
				glyph="ChevronRight"
				role="presentation"
				className={cx(chevronStyle, isExpanded && turnedStyle, disabled ? look.disabledChevron : look.chevron)}
			/>
		</IconButton>
	);
}

export function Cell<T extends RowData>({
	cell,
	align = cell?.column.columnDef.align ?? 'left',
	className,
	contentClassName,
	style,
	children,
	...rest
}: CellProps<T>) {
	const { shouldTruncate, verticalAlignment, isSelectable } = useContext(TableOptionsContext);
	const { depth, isExpandable } = useContext(RowStateContext);
	// A plain cell ignores the depth and the selection column. If it comes first in its row it
	// begins 32 in, the padding for depth 0 without a button.
	const ownClassName = cell ? cellClassName(depth, isExpandable, isSelectable) : cellClassName(0, false, false);
	// The alignment is set on both flex boxes, because the inner one is at least as wide as the
	// outer and would otherwise begin its content at the left.
	return (
		<td
			data-palid="pal-table-cell"
			{...rest}
			className={cx(ownClassName, className)}
			style={{ verticalAlign: verticalAlignment, ...style }}
		>
			<div
				className={cx(cellContentStyle, !cell && contentClassName)}
				style={{ justifyContent: align, textAlign: align }}
			>
				<div className={cellInnerStyle} style={{ justifyContent: align }}>
					{isExpandable && cell?.column.getIsFirstColumn() && <ExpandButton />}
					<div className={cx(shouldTruncate && truncatedStyle)}>{children}</div>
				</div>
			</div>
		</td>
	);
}
Cell.displayName = 'Cell';
