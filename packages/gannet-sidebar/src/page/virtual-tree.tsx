import {
	css,
	useDefaultAction,
	useDOMRect,
	useFocusRing,
	useFocusState,
	useOverscan,
} from '@gannet/gannet-components/page';
import {
	type FocusEvent,
	type KeyboardEvent,
	type MouseEvent,
	memo,
	type ReactNode,
	useLayoutEffect,
	useMemo,
	useRef,
	useState,
} from 'react';
import { flushSync } from 'react-dom';
import { findKeyAction, isNamed, type NamedRow, type TreeRow } from './tree-keys';

/** How a row stands in its tree. */
export interface RowState {
	/** It shows what the active tab shows. */
	isActive: boolean;
	/** The keyboard is on it. */
	isFocused: boolean;
	/** It is the one row that Tab leads to. Controls in the others stay out of the tab order. */
	isTabbable: boolean;
}

type OnDefaultAction<Row> = (row: NamedRow<Row>, event: MouseEvent | KeyboardEvent) => void;

interface VirtualTreeProps<Row extends TreeRow> {
	items: readonly Row[];
	activeItemId: string | undefined;
	/** Has just come, and is scrolled to. */
	newItemId: string | undefined;
	/** Pixels */
	itemHeight: number;
	/** Each new function draws all rows anew. */
	renderItem: (item: Row, state: RowState) => ReactNode;
	onDefaultAction: OnDefaultAction<Row>;
	onItemExpand: (item: NamedRow<Row>, expand: boolean) => void;
	'aria-label': string;
}

const scrollerStyle = css({ flex: 1, minHeight: 0, overflow: 'hidden auto' });
const treeStyle = css({ position: 'relative', outline: 'none' });

/** A tree of any length that draws only what is near the view. Tab leads to one row, other keys from there to the rest. */
export function VirtualTree<Row extends TreeRow>({
	items,
	activeItemId,
	newItemId,
	itemHeight,
	renderItem,
	onDefaultAction,
	onItemExpand,
	...rest
}: VirtualTreeProps<Row>) {
	const [sizer, { height }] = useDOMRect();
	const [focusProps, focusState] = useFocusState();
	const hasFocus = focusState !== 'NoFocus';
	const isFocusVisible = focusState === 'FocusVisible' || focusState === 'FocusWithinVisible';

	const [rowAtTop, setRowAtTop] = useState(0);
	const readScroll = () => setRowAtTop(Math.floor((sizer.ref.current?.scrollTop ?? 0) / itemHeight));
	// The position is read again: the browser scrolls a list that has become shorter.
	useLayoutEffect(readScroll, [items.length]);
	useLayoutEffect(() => {
		const view = sizer.ref.current;
		const top = items.findIndex(({ id }) => id === newItemId) * itemHeight;
		if (!view || top < 0) return;
		const { scrollTop, clientHeight } = view;
		const isInSight = top >= scrollTop && top + itemHeight <= scrollTop + clientHeight;
		// The new row stands in the middle, with room for what opens below it.
		if (!isInSight) view.scrollTop = top - clientHeight / 2;
	}, [newItemId]);

	const startId = useMemo(
		() => (items.find(({ id }) => id === activeItemId) ?? items.find(isNamed))?.id,
		[items, activeItemId],
	);
	const [tabbableId, setTabbableId] = useState(startId);
	const [lastStartId, setLastStartId] = useState(startId);
	if (lastStartId !== startId) {
		setLastStartId(startId);
		if (!hasFocus) setTabbableId(startId);
	}
	const tabbableIndex = useMemo(() => items.findIndex(({ id }) => id === tabbableId), [items, tabbableId]);

	const tree = useRef<HTMLDivElement>(null);
	/** Of the row that has the focus, or had it until it went. */
	const focusedIndex = useRef<number>(undefined);
	const focusNext = useRef(false);
	const moveTo = (row: { id: string } | undefined) => {
		if (!row) return;
		focusNext.current = true;
		setTabbableId(row.id);
	};
	useLayoutEffect(() => {
		const hadFocus = focusedIndex.current !== undefined;
		if (tabbableIndex < 0) {
			if (hadFocus) moveTo(items.slice(0, focusedIndex.current).findLast(isNamed) ?? items.find(isNamed));
			else setTabbableId(startId);
			return;
		}
		// The focus may be lost with a control that has gone with what it was for.
		const isFocusLost = hadFocus && document.activeElement === document.body;
		if (focusNext.current || isFocusLost) {
			focusNext.current = false;
			// The row is drawn wherever it stands, and the browser scrolls to it.
			tree.current?.querySelector<HTMLElement>('[role=treeitem][tabindex="0"]')?.focus();
		} else if (hadFocus) {
			focusedIndex.current = tabbableIndex;
		}
	});

	const latestAction = useRef(onDefaultAction);
	useLayoutEffect(() => {
		latestAction.current = onDefaultAction;
	});
	const [act] = useState((): OnDefaultAction<Row> => (row, event) => latestAction.current(row, event));

	const overscan = useOverscan(5);
	const first = Math.max(0, Math.min(rowAtTop, items.length) - overscan);
	const end = Math.min(items.length, rowAtTop + Math.ceil(height / itemHeight) + 1 + overscan);
	const drawn = Array.from({ length: Math.max(0, end - first) }, (_, index) => first + index);
	if (tabbableIndex >= 0 && tabbableIndex < first) drawn.unshift(tabbableIndex);
	if (tabbableIndex >= end) drawn.push(tabbableIndex);

	const onKeyDown = (event: KeyboardEvent) => {
		const { role, dataset } = event.target as HTMLElement;
		if (role !== 'treeitem' || event.ctrlKey || event.metaKey || event.altKey) return;
		const action = findKeyAction(
			items,
			items.findIndex(({ id }) => id === dataset.id),
			event.key,
		);
		if (!action) return;
		event.preventDefault();
		event.stopPropagation();
		for (const row of action.toggled ?? []) onItemExpand(row, !row.isExpanded);
		moveTo(action.target);
	};
	const onFocus = ({ target }: FocusEvent) => {
		// The id stays when the focus is in a row's menu, which stands elsewhere in the page.
		const id = target.closest<HTMLElement>('[role=treeitem]')?.dataset.id ?? tabbableId;
		focusedIndex.current = items.findIndex(item => item.id === id);
		setTabbableId(id);
	};

	return (
		<div
			{...sizer}
			className={scrollerStyle}
			// The new rows are drawn at once, or a frame without them would be painted before.
			onScroll={() => flushSync(readScroll)}
		>
			<div {...focusProps} onFocusCapture={onFocus} onBlurCapture={() => (focusedIndex.current = undefined)}>
				<div
					{...rest}
					ref={tree}
					role="tree"
					tabIndex={-1}
					className={treeStyle}
					style={{ height: items.length * itemHeight }}
					onKeyDown={onKeyDown}
				>
					{drawn.map(index => (
						<Row
							key={items[index].id}
							item={items[index]}
							top={index * itemHeight}
							height={itemHeight}
							isActive={items[index].id === activeItemId}
							isTabbable={index === tabbableIndex}
							isFocused={isFocusVisible && index === tabbableIndex}
							renderItem={renderItem as RowProps['renderItem']}
							onDefaultAction={act as RowProps['onDefaultAction']}
						/>
					))}
				</div>
			</div>
		</div>
	);
}

interface RowProps extends RowState, Pick<VirtualTreeProps<TreeRow>, 'renderItem' | 'onDefaultAction'> {
	item: TreeRow;
	/** Pixels */
	top: number;
	height: number;
}

const rowStyle = css({ '&&': { position: 'absolute' }, left: 0, width: '100%' });

const Row = memo(function Row({ item, top, height, renderItem, onDefaultAction, ...state }: RowProps) {
	const { className } = useFocusRing({ radius: 0 });
	const defaultAction = useDefaultAction(event => isNamed(item) && onDefaultAction(item, event));
	const style = { top, height };
	const content = renderItem(item, state);
	if (!isNamed(item)) {
		return (
			<div className={rowStyle} style={style}>
				{content}
			</div>
		);
	}
	return (
		<div
			{...defaultAction}
			role="treeitem"
			tabIndex={state.isTabbable ? 0 : -1}
			aria-label={item.name}
			aria-level={item.level}
			aria-setsize={item.setSize}
			aria-posinset={item.posInSet}
			aria-expanded={item.isExpanded}
			aria-current={state.isActive || undefined}
			data-id={item.id}
			className={`${className} ${rowStyle}`}
			style={style}
		>
			{content}
		</div>
	);
});
