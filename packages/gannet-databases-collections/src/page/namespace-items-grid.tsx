import {
	Banner,
	css,
	LoadingState,
	type SortState,
	useDOMRect,
	useSortControls,
	useSortedItems,
	VirtualGrid,
	type VirtualGridCellProps,
	WorkspaceContainer,
} from '@gannet/gannet-components/page';
import { useConnectionInfo } from '@gannet/gannet-connections/page';
import { useTelemetry } from '@gannet/gannet-telemetry';
import { useTabState } from '@gannet/gannet-workspaces/page';
import type { LoadStatus } from '@gannet/instance-model';
import { type ReactNode, useId } from 'react';
import { NamespaceItemsToolbar, ViewControl } from './namespace-items-toolbar';
import { useViewType, type ViewType } from './view-type';

/** What a card's outermost element needs. */
interface NamespaceCellProps extends Omit<VirtualGridCellProps, 'index'> {
	viewType: ViewType;
}

export interface NamespaceGridHandlers {
	onRefreshClick: () => void;
	/** Undefined where nothing can be created. */
	onCreateItemClick?: () => void;
	/** Undefined where nothing can be dropped. */
	onDeleteItemClick?: (id: string) => void;
}

/** How the load of a list stands. An error stays until the next load has ended. */
export interface Loading {
	status: LoadStatus;
	error: string | null;
}

/** Whether the server has told what there is, if only some time ago. */
export const isListed = ({ status, error }: Loading): boolean =>
	status === 'ready' || (status === 'refreshing' && error === null);

interface NamespaceItemsGridProps<Item extends { _id: string }>
	extends Pick<NamespaceGridHandlers, 'onRefreshClick' | 'onCreateItemClick'> {
	itemType: 'database' | 'collection';
	/** The database whose collections are shown. */
	namespace?: string;
	items: readonly Item[];
	sortBy: { name: keyof Item & string; label: string }[];
	/** How high a card is, in pixels. */
	itemHeights: Record<ViewType, number>;
	renderItem: (item: Item, cell: NamespaceCellProps) => ReactNode;
	loading: Loading;
	banner?: ReactNode;
}

const gap = 8;
/** Pixels */
const narrowWidth = 600;
const rowStyle = css({ columnGap: gap, padding: `0 16px ${gap}px`, boxSizing: 'border-box' });

/** Databases or collections as cards, one below the other or in columns. */
export function NamespaceItemsGrid<Item extends { _id: string }>({
	itemType,
	namespace,
	items,
	sortBy,
	itemHeights,
	renderItem,
	loading,
	banner,
	...handlers
}: NamespaceItemsGridProps<Item>) {
	const connection = useConnectionInfo();
	const track = useTelemetry();
	const [sortControls, sortState] = useSortControls(sortBy, {
		choice: useTabState<SortState | undefined>('sort', undefined),
	});
	const sortedItems = useSortedItems(items, sortState);
	const [viewType, setViewType] = useViewType();
	const changeViewType = (viewType: ViewType) => {
		setViewType(viewType);
		track('Switch View Type', { view_type: viewType, item_type: itemType }, connection);
	};

	// The statistics of a list stand side by side, for which a narrow window has no room.
	const [sizer, isNarrow] = useDOMRect(({ width }) => width > 0 && width < narrowWidth);
	const shownViewType = isNarrow ? 'grid' : viewType;
	const gridId = useId();
	const toolbar = (
		<>
			<NamespaceItemsToolbar
				itemType={itemType}
				namespace={namespace}
				isRefreshing={loading.status === 'refreshing'}
				{...handlers}
			>
				{items.length > 0 && (
					<>
						{sortControls}
						<ViewControl viewType={viewType} onChange={changeViewType} aria-controls={gridId} />
					</>
				)}
			</NamespaceItemsToolbar>
			{loading.error && items.length > 0 && (
				<Banner variant="danger">
					This list may be outdated. An error occurred while loading {itemType}s: {loading.error}
				</Banner>
			)}
			{banner}
			<div {...sizer} />
		</>
	);
	if (items.length === 0 && !isListed(loading)) {
		const error = loading.status === 'error' ? loading.error : null;
		return (
			<WorkspaceContainer toolbar={toolbar}>
				<LoadingState subject={`${itemType}s`} error={error} onRetry={handlers.onRefreshClick} />
			</WorkspaceContainer>
		);
	}
	return (
		<WorkspaceContainer toolbar={toolbar}>
			{topRef => (
				<VirtualGrid
					// A new view starts at its top.
					key={viewType}
					id={gridId}
					itemMinWidth={256}
					itemHeight={itemHeights[shownViewType] + gap}
					itemsCount={items.length}
					colCount={viewType === 'list' ? 1 : undefined}
					renderHeader={() => <div ref={topRef} />}
					renderItem={({ index, ...cell }) => renderItem(sortedItems[index], { ...cell, viewType: shownViewType })}
					itemKey={index => sortedItems[index]._id}
					classNames={{ row: rowStyle }}
					resetActiveItemOnBlur={false}
					data-testid={`${itemType}-grid`}
				/>
			)}
		</WorkspaceContainer>
	);
}
