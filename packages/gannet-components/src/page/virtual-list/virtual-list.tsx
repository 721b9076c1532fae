import { css, useMergeRefs } from '@gannet/kit/page';
import {
	type ComponentPropsWithRef,
	createContext,
	type ReactNode,
	type Ref,
	type RefCallback,
	useContext,
	useEffect,
	useLayoutEffect,
	useMemo,
	useRef,
	useState,
} from 'react';
import { flushSync } from 'react-dom';
import { type ListChildComponentProps, VariableSizeList } from 'react-window';
import { useDOMRect } from '../interaction/use-dom-rect';
import { createItemHeights, type HeightChange, type ItemHeights } from './item-heights';
import { useOverscan } from './text-search';

export type VirtualListRef = VariableSizeList;

export interface VirtualListProps<T> {
	items: readonly T[];
	/** Pixels that an item is taken to be high before it is drawn. */
	estimateItemInitialHeight: (item: T, index: number) => number;
	/** Draws an item. Its outermost element gets the ref. */
	renderItem: (item: T, ref: RefCallback<HTMLElement>, index: number) => ReactNode;
	/** Tells an item from the others, so that its row stays when others come or go before it. Several may have the same. */
	getItemKey?: (item: T) => string;
	/** How many items are drawn beyond the visible ones. */
	overScanCount?: number;
	/** Pixels between two items. */
	rowGap?: number;
	listOuterContainerClassName?: string;
	dataTestId?: string;
	itemDataTestId?: string;
	initialScrollTop?: number;
	scrollableContainerRef?: Ref<HTMLDivElement>;
	listRef?: Ref<VirtualListRef>;
	/** Makes it a list for screen readers, too. */
	'aria-label'?: string;
}

const outerStyle = css({ position: 'relative', display: 'flex', width: '100%', height: '100%', overflow: 'hidden' });
const sizerStyle = css({ flex: '1 1 auto', minWidth: 0 });

const Inner = ({ style, ...rest }: ComponentPropsWithRef<'div'>) => (
	<div
		{...useContext(ListRoleContext)}
		{...rest}
		data-testid="virtual-list-inner-container"
		style={{ ...style, position: 'relative' }}
	/>
);

/** What the element around the rows says of them. */
const ListRoleContext = createContext<{ role?: 'list'; 'aria-label'?: string }>({});

interface RowData {
	items: readonly unknown[];
	renderItem: VirtualListProps<unknown>['renderItem'];
	heights: ItemHeights;
	testId?: string;
}

function Row({ index, style, data }: ListChildComponentProps<RowData>) {
	const { items, renderItem, heights, testId } = data;
	const measure = useMemo(() => {
		let current: HTMLElement | null = null;
		return (element: HTMLElement | null) => {
			if (current) heights.unobserve(current);
			if (element) heights.observe(element, index);
			current = element;
		};
	}, [heights, index]);
	return (
		<div style={style} data-testid={testId} role={useContext(ListRoleContext).role && 'listitem'}>
			{renderItem(items[index], measure, index)}
		</div>
	);
}

type DrawnRange = [first: number, last: number, firstVisible: number, lastVisible: number];
const { _getRangeToRender: getDrawnRange } = VariableSizeList.prototype as unknown as {
	_getRangeToRender(): DrawnRange;
};

/**
 * While it scrolls, the library's list takes away what lies behind the view, and draws it again when it stands still. Here
 * that stays, with all that is marked or selected in it.
 */
class SteadyList extends VariableSizeList<RowData> {
	_getRangeToRender(): DrawnRange {
		const { itemCount, overscanCount = 0 } = this.props;
		const [, , first, last] = getDrawnRange.call(this);
		return [Math.max(0, first - overscanCount), Math.min(itemCount - 1, last + overscanCount), first, last];
	}
}

/** The second item with a key gets another one, and so on. */
function makeUnique(keys: readonly string[]): string[] {
	const counts = new Map<string, number>();
	return keys.map(key => {
		const count = counts.get(key) ?? 0;
		counts.set(key, count + 1);
		return `${count} ${key}`;
	});
}

/** A scrolling list of any length that draws only what is near the view. Items are as high as their content. */
export function VirtualList<T>({
	items,
	estimateItemInitialHeight,
	renderItem,
	getItemKey,
	overScanCount = 2,
	rowGap = 0,
	listOuterContainerClassName,
	dataTestId,
	itemDataTestId,
	initialScrollTop,
	scrollableContainerRef,
	listRef,
	'aria-label': label,
}: VirtualListProps<T>) {
	const listRole = useMemo(() => (label ? ({ role: 'list', 'aria-label': label } as const) : {}), [label]);
	const [sizer, { width, height }] = useDOMRect();
	const overscan = useOverscan(overScanCount);
	const list = useRef<VirtualListRef>(null);
	const scroller = useRef<HTMLDivElement>(null);

	const [heights] = useState<ItemHeights>(() => createItemHeights(index => latestGetHeight.current(index), moveItems));
	useEffect(() => heights.disconnect, [heights]);
	const getHeight = (index: number): number => heights.get(index) ?? estimateItemInitialHeight(items[index], index);
	const latestGetHeight = useRef(getHeight);
	useLayoutEffect(() => {
		latestGetHeight.current = getHeight;
	});

	function moveItems(firstIndex: number, changes: HeightChange[]) {
		if (!scroller.current) return;
		const { top } = scroller.current.getBoundingClientRect();
		// An item that reaches into the view grows downwards, unless it is only now coming in from above. So does the one
		// that the user writes in, whose editor has scrolled to the cursor by itself.
		const growsUpwards = ({ element, before, isNew }: HeightChange) =>
			element.getBoundingClientRect().top + (isNew ? 1 : before) <= top && !element.contains(document.activeElement);
		const growthAbove = changes.filter(growsUpwards).reduce((sum, { growth }) => sum + growth, 0);
		flushSync(() => list.current?.resetAfterIndex(firstIndex));
		// What the user looks at stays in its place.
		if (growthAbove !== 0) scroller.current.scrollTop += growthAbove;
	}

	const getItemSize = (index: number) => getHeight(index) + (index < items.length - 1 ? rowGap : 0);
	const [meanSize] = useState(() => items.reduce((sum, _, index) => sum + getItemSize(index), 0) / items.length);

	// Sizes change with the number of items: the last one has no gap below it.
	const count = useRef(items.length);
	useLayoutEffect(() => {
		const firstIndex = Math.min(count.current, items.length) - 1;
		if (count.current !== items.length && firstIndex >= 0) list.current?.resetAfterIndex(firstIndex);
		count.current = items.length;
	}, [items.length]);

	const itemData = useMemo<RowData>(
		() => ({ items, renderItem: renderItem as RowData['renderItem'], heights, testId: itemDataTestId }),
		[items, renderItem, heights, itemDataTestId],
	);
	const keys = useMemo(() => getItemKey && makeUnique(items.map(item => getItemKey(item))), [items, getItemKey]);
	const mergedListRef = useMergeRefs([list, listRef]);
	const mergedScrollerRef = useMergeRefs([scroller, scrollableContainerRef]);

	// The item with the focus is measured at once: an editor that grows scrolls to its cursor, and by its old height
	// the item would be out of view, and go.
	const measureEdited = () => heights.measureAround(document.activeElement);

	return (
		<ListRoleContext value={listRole}>
			<div className={outerStyle} data-testid={dataTestId} onScrollCapture={measureEdited}>
				<div className={sizerStyle} {...sizer}>
					{height > 0 && (
						<SteadyList
							ref={mergedListRef}
							outerRef={mergedScrollerRef}
							className={listOuterContainerClassName}
							innerElementType={Inner}
							width={width}
							height={height}
							itemCount={items.length}
							itemSize={getItemSize}
							estimatedItemSize={meanSize}
							itemData={itemData}
							itemKey={index => keys?.[index] ?? index}
							overscanCount={overscan}
							initialScrollOffset={initialScrollTop}
						>
							{Row}
						</SteadyList>
					)}
				</div>
			</div>
		</ListRoleContext>
	);
}
