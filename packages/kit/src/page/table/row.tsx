/*
 * Draws body rows in three forms: plain ones, ones tied to an engine row, and the full-width row
 * with expanded content. Row picks between the first two; for engine rows it reads expansion and
 * selection during its own render and passes them as plain values through a memo. Both forms
 * publish their state in RowStateContext for the cells, and all three end in InternalRowBase,
 * which reads the disabled flag back from that context. Striping and measuring depend on the
 * settings that Table puts into TableOptionsContext.
 */
import type { Row as EngineRow, RowData } from '@tanstack/react-table';
import isEqual from 'lodash/isEqual';
import { type ComponentPropsWithRef, memo, useContext, useMemo } from 'react';
import { useDarkModeTheme } from '../foundation/provider';
import { useMergeRefs } from '../foundation/ref-hooks';
import { cx } from '../foundation/style-instance';
import { expandedCellStyle, expandedContentStyle, looks } from './looks';
import { defaultRowState, RowStateContext, TableOptionsContext } from './table-context';
import { type ExpandedContentRow, recordOf, type VirtualRow } from './use-palisade-table';

export interface RowProps<T extends RowData> extends ComponentPropsWithRef<'tr'> {
	/** From the table's model; plain rows do without. */
	row?: EngineRow<T>;
	/** From the table's virtualizer. */
	virtualRow?: VirtualRow;
	disabled?: boolean;
}

/**
 * Attributes placed before the spread, such as tabIndex, can be replaced by the caller; those
 * after it cannot. A row becomes focusable as soon as it has an onClick.
 */
function InternalRowBase({ className, onClick, ...rest }: ComponentPropsWithRef<'tr'>) {
	// Comes from the nearest row provider. ExpandedContent sets none, so outside another row it
	// falls back to defaultRowState and is not disabled.
	const { disabled } = useContext(RowStateContext);
	const look = looks[useDarkModeTheme().theme].row;
	return (
		<tr
			data-palid="pal-table-row"
			tabIndex={onClick ? 0 : undefined}
			{...rest}
			aria-disabled={disabled}
			onClick={onClick}
			className={cx(disabled && look.disabled, onClick && look.clickable, className)}
		/>
	);
}
InternalRowBase.displayName = 'InternalRowBase';

function InternalRowWithoutRT({
	disabled = false,
	className,
	...rest
}: ComponentPropsWithRef<'tr'> & { disabled?: boolean }) {
	const { shouldAlternateRowColor } = useContext(TableOptionsContext);
	const look = looks[useDarkModeTheme().theme].row;
	// Memoized on its one variable input, so cells reading the context are not redrawn for a new
	// but equal object.
	const state = useMemo(() => ({ ...defaultRowState, disabled }), [disabled]);
	return (
		<RowStateContext value={state}>
			<InternalRowBase {...rest} className={cx(shouldAlternateRowColor && look.alternating, className)} />
		</RowStateContext>
	);
}
InternalRowWithoutRT.displayName = 'InternalRowWithoutRT';

interface ModelRowProps extends ComponentPropsWithRef<'tr'> {
	row: EngineRow<unknown>;
	virtualIndex?: number;
	disabled: boolean;
	// These are properties of their own, since the engine keeps the row's object when they change.
	isExpanded: boolean;
	isParentExpanded: boolean;
	isSelected: boolean;
}

const InternalRowWithRT = ({
	row,
	virtualIndex,
	disabled,
	isExpanded,
	isParentExpanded,
	isSelected,
	className,
	ref,
	...rest
}: ModelRowProps) => {
	const { shouldAlternateRowColor, virtual } = useContext(TableOptionsContext);
	const look = looks[useDarkModeTheme().theme].row;
	const isExpandable = row.getCanExpand();
	// The wrapper around row.toggleExpanded drops arguments; otherwise a click event handed to it
	// would be taken for the wanted state instead of flipping the current one.
	const state = useMemo(
		() => ({ disabled, isExpandable, isExpanded, depth: row.depth, toggleExpanded: () => row.toggleExpanded() }),
		[disabled, isExpandable, isExpanded, row],
	);
	// With a virtualizer the place in the DOM shifts while scrolling, so the stripe follows the
	// model index: 3 % 2 is 1 and gets the secondary look, 4 % 2 is 0 and gets none. Without an
	// index the alternating class is used.
	const isOdd = virtualIndex === undefined ? look.alternating : virtualIndex % 2 === 1 && look.secondary;
	return (
		<RowStateContext value={state}>
			<InternalRowBase
				{...rest}
				ref={useMergeRefs([ref, virtual?.measureElement])}
				id={`pal-table-row-${row.id}`}
				data-selected={isSelected}
				data-expanded={isExpanded}
				data-depth={row.depth}
				data-index={virtualIndex}
				className={cx(
					!isSelected && shouldAlternateRowColor && isOdd,
					!isSelected && ((isExpanded && row.subRows.length > 0) || isParentExpanded) && look.secondary,
					isSelected && !disabled && look.selected,
					className,
				)}
			/>
		</RowStateContext>
	);
};
InternalRowWithRT.displayName = 'InternalRowWithRT';

/**
 * Tables are long: a row is drawn again only when it changes itself. Cells that depend on more than the row need
 * a property of the row that changes with it.
 */
const MemoizedRow = memo(
	InternalRowWithRT,
	({ children: _, row, ...before }, { children: __, row: nextRow, ...after }) =>
		row === nextRow && isEqual(before, after),
);

/**
 * Without an engine row nothing is memoized. With one, changed children alone do not redraw it,
 * and a callback made anew on every render does, since isEqual compares functions by identity.
 */
export function Row<T extends RowData>({ row, virtualRow, disabled = false, ...rest }: RowProps<T>) {
	if (!row) return <InternalRowWithoutRT {...rest} disabled={disabled} />;
	return (
		<MemoizedRow
			{...rest}
			row={row as EngineRow<unknown>}
			virtualIndex={virtualRow?.index}
			disabled={disabled}
			isExpanded={row.getIsExpanded()}
			isParentExpanded={row.getParentRow()?.getIsExpanded() ?? false}
			isSelected={row.getIsSelected()}
		/>
	);
}
Row.displayName = 'Row';

export interface ExpandedContentProps<T extends RowData> extends ComponentPropsWithRef<'tr'> {
	row: ExpandedContentRow<T> | EngineRow<T>;
	virtualRow?: VirtualRow;
}

/** Shows what the row before it holds, over the whole width. */
export function ExpandedContent<T extends RowData>({ row, virtualRow, ref, ...rest }: ExpandedContentProps<T>) {
	// The content row is an entry of its own in the model, so it is measured under its own index,
	// apart from the row it belongs to.
	const { virtual } = useContext(TableOptionsContext);
	const look = looks[useDarkModeTheme().theme].row;
	return (
		<InternalRowBase {...rest} ref={useMergeRefs([ref, virtual?.measureElement])} data-index={virtualRow?.index}>
			<td data-palid="pal-table-cell" colSpan={row.getVisibleCells().length} className={expandedCellStyle}>
				<div className={cx(look.secondary, expandedContentStyle)}>{recordOf(row).renderExpandedContent?.(row)}</div>
			</td>
		</InternalRowBase>
	);
}
ExpandedContent.displayName = 'ExpandedContent';
