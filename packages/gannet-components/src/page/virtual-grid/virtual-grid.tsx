import { css, cx, useMergeRefs } from '@gannet/kit/page';
import { type ComponentPropsWithRef, type Key, memo, type ReactNode, useRef, useState } from 'react';
import { useDOMRect } from '../interaction/use-dom-rect';
import { useOverscan } from '../virtual-list/text-search';
import { useGridNavigation } from './use-grid-navigation';

/** What a cell's outermost element needs. */
export interface VirtualGridCellProps {
	role: 'gridcell';
	className: string;
	tabIndex: number;
	'data-vlist-item-idx': number;
	index: number;
}

interface CellSettings {
	itemsCount: number;
	renderItem: (props: VirtualGridCellProps) => ReactNode;
	itemKey?: (index: number) => Key;
}

export interface VirtualGridProps extends CellSettings, Omit<ComponentPropsWithRef<'div'>, 'children'> {
	/** Pixels; settles how many columns there are. */
	itemMinWidth: number;
	/** Pixels. */
	itemHeight: number;
	/** A fixed number of columns; 1 makes a list. */
	colCount?: number;
	/** Pixels. The header scrolls with the rows. */
	headerHeight?: number;
	renderHeader?: () => ReactNode;
	renderEmptyList?: () => ReactNode;
	/** How many rows are drawn beyond the visible ones. */
	overscanCount?: number;
	/** Whether the keyboard begins at the first cell again when it comes back. */
	resetActiveItemOnBlur?: boolean;
	classNames?: { container?: string; grid?: string; header?: string; row?: string; cell?: string };
}

/** So many cells beyond the view are drawn for a text search. Lists draw more, as cards take longer than rows of text. */
const searchedItems = 300;

const containerStyle = css({
	flex: '1 1 auto',
	width: '100%',
	height: '100%',
	minHeight: 0,
	overflow: 'hidden',
	outline: 'none',
});
const scrollerStyle = css({ height: '100%', overflow: 'auto' });
const gridStyle = css({ position: 'relative' });
const rowStyle = css({ position: 'absolute', left: 0, width: '100%', display: 'grid' });
const cellStyle = css({ width: '100%', minWidth: 0 });

/** Lets a function draw as a component of its own, which stays mounted when the next render brings another function. */
const Draw = <Props extends object>({ render, ...props }: Props & { render: (props: Props) => ReactNode }) =>
	render(props as unknown as Props);

interface RowProps extends CellSettings {
	row: number;
	colCount: number;
	height: number;
	tabbableItem: number;
	className: string;
	cellClassName: string;
}

const Row = memo(function Row({
	row,
	colCount,
	height,
	tabbableItem,
	className,
	cellClassName,
	itemsCount,
	renderItem,
	itemKey,
}: RowProps) {
	const cells = Array.from({ length: colCount }, (_, column) => {
		const index = row * colCount + column;
		if (index >= itemsCount) return <div key={`filler ${column}`} className={cellClassName} />;
		return (
			<Draw
				key={itemKey ? itemKey(index) : index}
				render={renderItem}
				role="gridcell"
				className={cellClassName}
				tabIndex={index === tabbableItem ? 0 : -1}
				data-vlist-item-idx={index}
				index={index}
			/>
		);
	});
	return (
		// biome-ignore lint/a11y/useFocusableInteractive: the cells take the focus.
		// biome-ignore lint/a11y/useSemanticElements: a table can't be laid out like this.
		<div
			role="row"
			aria-rowindex={row + 1}
			className={className}
			style={{ top: row * height, height, gridTemplateColumns: `repeat(${colCount}, 1fr)` }}
		>
			{cells}
		</div>
	);
});

/** Cells of one size in as many columns as fit, of which only those near the view are drawn. */
export function VirtualGrid({
	itemMinWidth,
	itemHeight,
	itemsCount,
	colCount: fixedColCount,
	renderItem,
	itemKey,
	headerHeight = 0,
	renderHeader,
	renderEmptyList,
	overscanCount: usualOverscan = 3,
	resetActiveItemOnBlur = true,
	classNames,
	className,
	ref,
	'aria-label': ariaLabel,
	...rest
}: VirtualGridProps) {
	const [sizer, container] = useDOMRect();
	const width = Math.max(container.width, itemMinWidth);
	const colCount = fixedColCount ?? Math.max(1, Math.floor(width / itemMinWidth));
	const rowCount = Math.ceil(itemsCount / colCount);

	const grid = useRef<HTMLDivElement>(null);
	const { gridProps, tabbableItem } = useGridNavigation({
		grid,
		itemsCount,
		rowCount,
		colCount,
		resetActiveItemOnBlur,
	});

	const overscanCount = useOverscan(usualOverscan, Math.ceil(searchedItems / colCount));
	const [rowAtTop, setRowAtTop] = useState(0);
	const firstRow = Math.max(0, Math.min(rowAtTop, rowCount - 1) - overscanCount);
	const lastRow = Math.min(rowCount - 1, rowAtTop + Math.ceil(container.height / itemHeight) + overscanCount);
	const rows = Array.from({ length: Math.max(0, lastRow - firstRow + 1) }, (_, index) => firstRow + index);
	// The focus stays in the grid, also when its cell is scrolled away.
	const activeRow = Math.floor(tabbableItem / colCount);
	if (tabbableItem >= 0 && !rows.includes(activeRow)) rows.push(activeRow);

	const isEmpty = itemsCount === 0 && renderEmptyList !== undefined;
	return (
		<div
			{...rest}
			className={cx(containerStyle, classNames?.container, className)}
			ref={useMergeRefs([sizer.ref, ref])}
		>
			<div
				className={scrollerStyle}
				style={{ width }}
				onScroll={({ currentTarget }) =>
					setRowAtTop(Math.max(0, Math.floor((currentTarget.scrollTop - headerHeight) / itemHeight)))
				}
			>
				<div className={classNames?.header} style={{ height: headerHeight }}>
					{renderHeader && <Draw render={renderHeader} />}
				</div>
				{isEmpty ? (
					<Draw render={renderEmptyList} />
				) : (
					// biome-ignore lint/a11y/useSemanticElements: a table can't be laid out like this.
					<div
						{...gridProps}
						ref={grid}
						role="grid"
						aria-label={ariaLabel}
						aria-rowcount={rowCount}
						className={cx(gridStyle, classNames?.grid)}
						style={{ height: rowCount * itemHeight }}
					>
						{rows.map(row => (
							<Row
								key={row}
								row={row}
								colCount={colCount}
								height={itemHeight}
								className={cx(rowStyle, classNames?.row)}
								cellClassName={cx(cellStyle, css({ scrollMarginTop: headerHeight }), classNames?.cell)}
								tabbableItem={row === activeRow ? tabbableItem : -1}
								itemsCount={itemsCount}
								renderItem={renderItem}
								itemKey={itemKey}
							/>
						))}
					</div>
				)}
			</div>
		</div>
	);
}
