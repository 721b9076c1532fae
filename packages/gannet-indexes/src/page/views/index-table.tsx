import {
	css,
	cx,
	LoadingState,
	ModelTable,
	palette,
	spacing,
	useDarkMode,
	useKeptFocus,
	usePalisadeTable,
	VisuallyHidden,
} from '@gannet/gannet-components/page';
import { useTabState } from '@gannet/gannet-workspaces/page';
import type { ColumnDef, Row as EngineRow, SortingState } from '@tanstack/react-table';
import type { ReactNode } from 'react';
import type { FetchedList } from '../state/fetching';
import { refreshView } from '../state/polling';
import { indexesStore } from '../state/store';

const frameStyle = css({
	padding: `0 ${spacing[400]}px ${spacing[400]}px`,
	// Long names have several lines rather than columns out of sight.
	'& td:first-of-type': { overflowWrap: 'anywhere' },
	// Rows with one line are as high as in other tables.
	'& td:not([colspan])': {
		paddingBlock: spacing[100],
		overflow: 'visible',
		'& > div': { minHeight: 40 - 2 * spacing[100], overflow: 'visible' },
	},
	// Columns move together in a small window, so that somebody who has zoomed in sees them all, too.
	'@media (max-width: 1024px)': { '& :is(th, td):not(:first-of-type)': { paddingInline: spacing[100] } },
});
/** The buttons stay in sight beside columns that are wider than the window. */
const actionsStyle = (backgroundColor: string) =>
	css({
		'& :is(th, td):last-of-type:not(:first-of-type)': {
			position: 'sticky',
			right: 0,
			paddingRight: spacing[200],
			backgroundColor,
		},
	});
const actionsStyles = { light: actionsStyle(palette.white), dark: actionsStyle(palette.black) };

/** The greater value comes first; rows without one are equal to all others. */
export function greaterFirst<Item>(a: EngineRow<Item>, b: EngineRow<Item>, column: string): number {
	const [first, second] = [
		a.getValue<string | number | undefined>(column),
		b.getValue<string | number | undefined>(column),
	];
	if (first === undefined || second === undefined || first === second) return 0;
	return first > second ? -1 : 1;
}

/** Columns that can be sorted have this in common. */
export const sortable = { enableSorting: true, sortUndefined: false, sortDescFirst: false } as const;

/** The column of buttons needs no title that can be seen. */
export const actionsColumn = { id: 'actions', header: () => <VisuallyHidden>Actions</VisuallyHidden>, size: 90 };

/** Stands there until there is a list. */
export function MissingIndexes({ subject, list }: { subject: string; list: FetchedList<unknown> }) {
	const dispatch = indexesStore.useDispatch();
	const { status, error } = list;
	if (status === 'NOT_READY') return null;
	const isLoading = status === 'FETCHING' || status === 'REFRESHING';
	return (
		<LoadingState subject={subject} error={isLoading ? null : error} onRetry={() => void dispatch(refreshView())} />
	);
}

interface IndexTableProps<Item> {
	'aria-label': string;
	data: Item[];
	columns: ColumnDef<Item>[];
	getRowId: (item: Item) => string;
	/** The order stays when the user leaves the sub-tab and comes back. */
	sortingStateId: string;
}

/** A list of indexes, each of which opens to show what it consists of. */
export function IndexTable<Item extends { renderExpandedContent: () => ReactNode }>({
	data,
	columns,
	getRowId,
	sortingStateId,
	...rest
}: IndexTableProps<Item>) {
	const [sorting, setSorting] = useTabState<SortingState>(sortingStateId, []);
	const table = usePalisadeTable<Item>({
		data,
		columns,
		getRowId,
		state: { sorting },
		onSortingChange: setSorting,
		enableSortingRemoval: false,
	});

	const hasActions = columns.some(({ id }) => id === actionsColumn.id);
	const theme = useDarkMode() ? 'dark' : 'light';
	return (
		<div {...useKeptFocus<HTMLDivElement>()} className={cx(frameStyle, hasActions && actionsStyles[theme])}>
			<ModelTable {...rest} table={table} rowTestId="index-row" shouldTruncate={false} verticalAlignment="middle" />
		</div>
	);
}
