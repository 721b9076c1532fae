/*
 * Shows the search indexes of a namespace as a table with expandable rows, or a substitute when
 * there is nothing to list. While the list is mounted it keeps polling switched on, and the
 * indexes arrive through the store. Each index is turned into a row that carries its displayed
 * status and a function for drawing its details. The buttons in a row open an aggregation in a new
 * tab, open the update dialog or drop the index, the last two by dispatching to the store.
 */
import type { SearchIndex } from '@gannet/data-service-types';
import { useCanWrite } from '@gannet/gannet-app-stores/page';
import {
	Badge,
	BadgeVariant,
	Button,
	css,
	EmptyContent,
	Icon,
	InlineInfoLink,
	ItemActionMenu,
	Link,
	spacing,
	Tooltip,
} from '@gannet/gannet-components/page';
import { useConnectionInfo } from '@gannet/gannet-connections/page';
import { useOpenWorkspace } from '@gannet/gannet-workspaces/page';
import type { ColumnDef } from '@tanstack/react-table';
import { type ReactNode, useEffect, useMemo } from 'react';
import { hasContent } from '../state/fetching';
import { startPolling, stopPolling } from '../state/polling';
import { dropSearchIndex } from '../state/search-indexes';
import { indexesStore } from '../state/store';
import { indexDocs } from './index-docs';
import { actionsColumn, greaterFirst, IndexTable, MissingIndexes, sortable } from './index-table';
import { getVectorSearchPipeline } from './vector-search-pipeline';

/**
 * A row brings its own way of drawing the expanded part, so the shared table needs no knowledge of
 * search indexes.
 */
type ListedIndex = SearchIndex & { renderExpandedContent: () => ReactNode };

const rowStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[100] });
const detailsStyle = css({
	display: 'flex',
	flexWrap: 'wrap',
	gap: spacing[100],
	padding: `${spacing[200]}px ${spacing[1600]}px`,
});
const fieldStyle = css({ textTransform: 'none', whiteSpace: 'pre' });
const definitionStyle = css({ margin: 0, whiteSpace: 'pre-wrap' });
const hiddenStyle = css({ visibility: 'hidden' });

/**
 * An index without a `type` counts as a text search index.
 */
const isVectorSearch = ({ type }: SearchIndex) => type === 'vectorSearch';

/**
 * Partial on purpose of the type: a status that isn't listed gives undefined, so its badge gets no
 * variant but still shows the text. DELETING is also what `SearchIndexList` puts in for an index
 * that is in `pending`.
 */
const statusVariants: { readonly [Status in string]?: BadgeVariant } = {
	BUILDING: BadgeVariant.Blue,
	FAILED: BadgeVariant.Red,
	PENDING: BadgeVariant.Yellow,
	READY: BadgeVariant.Green,
	STALE: BadgeVariant.LightGray,
	DELETING: BadgeVariant.Red,
};

/**
 * The index is spread into the props, so the props object can be used as the index itself.
 * `ActionsCell` and `Definition` take theirs in the same way.
 */
function TypeCell(index: SearchIndex) {
	const [text, page] = isVectorSearch(index)
		? ['Vector Search', indexDocs.createVectorSearchIndex]
		: ['Search', indexDocs.createSearchIndex];
	return (
		<div className={rowStyle}>
			<Badge variant={BadgeVariant.DarkGray}>{text}</Badge>
			<InlineInfoLink aria-label={`About ${text} indexes`} href={page} />
		</div>
	);
}

function ActionsCell(index: SearchIndex) {
	const { name, queryable } = index;
	const dispatch = indexesStore.useDispatch();
	const namespace = indexesStore.useSelector(state => state.namespace);
	const { id } = useConnectionInfo();
	const { openCollectionWorkspace } = useOpenWorkspace();
	// The vector pipeline is passed as text because it contains comments, which would be lost in
	// an object. The text search pipeline has none and is passed as a value.
	const aggregate = () =>
		openCollectionWorkspace(id, namespace, {
			newTab: true,
			...(isVectorSearch(index)
				? { initialPipelineText: getVectorSearchPipeline(name) }
				: { initialPipeline: [{ $search: { index: name, text: { query: 'string', path: 'string' } } }] }),
		});
	// For an index that can't be queried the button is hidden by `visibility`, not left out. It
	// keeps its space, so the menus of all rows stay in line, and it can be neither clicked nor
	// focused.
	return (
		<div className={rowStyle}>
			<Button size="xsmall" className={queryable ? undefined : hiddenStyle} onClick={aggregate}>
				Aggregate
			</Button>
			<ItemActionMenu
				actions={[
					{ action: 'edit', label: `Edit Index ${name}`, icon: 'Edit' },
					{ action: 'drop', label: `Drop Index ${name}`, icon: 'Trash' },
				]}
				onAction={action => {
					// Whatever isn't 'drop' opens the update dialog, so a third action in the menu
					// needs a branch of its own here.
					if (action === 'drop') void dispatch(dropSearchIndex(name));
					else dispatch({ type: 'gannet-indexes/search-indexes/update-search-index-opened', indexName: name });
				}}
				data-testid="search-index-actions"
			/>
		</div>
	);
}

/** What an index consists of, in short. */
function Definition(index: SearchIndex) {
	// An index without a latest definition ends up with no mappings and an empty list of fields,
	// and so with one of the two messages below.
	const { mappings, fields = [] } = index.latestDefinition ?? {};
	if (isVectorSearch(index)) {
		// Vector indexes list their fields in an array, text indexes in an object keyed by name,
		// hence the two ways of counting and drawing them.
		if (fields.length === 0) return 'No fields in the index definition.';
		return fields.map((field: { path: string }, place: number) => (
			<Tooltip key={place} trigger={<Badge className={fieldStyle}>{field.path}</Badge>}>
				<pre className={definitionStyle}>{JSON.stringify(field, null, 2)}</pre>
			</Tooltip>
		));
	}
	// These are the top-level names; fields nested inside a mapping don't get a badge.
	const names = Object.keys(mappings?.fields ?? {});
	// Past this line `mappings` is certain to exist, as it is either dynamic or has names. With
	// `dynamic: false` and a field `title` there is one badge, `title`; with `dynamic: true` and
	// no fields there is just the one for dynamic mappings.
	if (!mappings?.dynamic && names.length === 0) return 'No mappings in the index definition.';
	return (
		<>
			{mappings.dynamic && <Badge className={fieldStyle}>Dynamic Mappings</Badge>}
			{names.map(name => (
				<Badge key={name} className={fieldStyle}>
					{name}
				</Badge>
			))}
		</>
	);
}

const byValue = { ...sortable, sortingFn: greaterFirst<ListedIndex> };

/**
 * Both column lists are built once, outside the component, because the table library expects the
 * same array from render to render.
 */
const columns: ColumnDef<ListedIndex>[] = [
	{ ...sortable, id: 'name', header: 'Name and Fields', accessorKey: 'name' },
	{ ...byValue, id: 'type', header: 'Type', accessorKey: 'type', cell: ({ row }) => <TypeCell {...row.original} /> },
	{
		...byValue,
		id: 'status',
		header: 'Status',
		accessorKey: 'status',
		// Reads the row's status, which may already have been replaced by DELETING, so badge and
		// sorting agree.
		cell: ({ row: { original } }) => <Badge variant={statusVariants[original.status]}>{original.status}</Badge>,
	},
];
const columnsWithActions: ColumnDef<ListedIndex>[] = [
	...columns,
	{ ...actionsColumn, size: 150, cell: ({ row }) => <ActionsCell {...row.original} /> },
];

/** The indexes for searching texts and vectors. */
export function SearchIndexList() {
	const dispatch = indexesStore.useDispatch();
	const searchIndexes = indexesStore.useSelector(state => state.searchIndexes);
	const { indexes, pending } = searchIndexes;
	const canChange = useCanWrite();
	// Polling is tied to mounting: the cleanup stops it when the user leaves the list, and without
	// it requests would go on for a list nobody sees.
	useEffect(() => {
		dispatch(startPolling('search-indexes'));
		return () => dispatch(stopPolling('search-indexes'));
	}, [dispatch]);
	const data = useMemo(
		() =>
			indexes.map(
				(index): ListedIndex => ({
					...index,
					status: pending.some(({ name }) => name === index.name) ? 'DELETING' : index.status,
					// Closes over the index as it came from the store, so the details don't depend
					// on the replaced status.
					renderExpandedContent: () => (
						<div className={detailsStyle}>
							<Definition {...index} />
						</div>
					),
				}),
			),
		// A row is drawn anew only when it is new, and its buttons come and go with the right to change it.
		[indexes, pending, canChange],
	);
	// This has to come before the check for an empty list, or a list that hasn't been fetched
	// would be announced as having no indexes. Both returns come after the hooks, which must run
	// in the same order at each render.
	if (!hasContent(searchIndexes)) return <MissingIndexes subject="search indexes" list={searchIndexes} />;
	if (indexes.length === 0) return <NoSearchIndexes canCreate={canChange} />;
	return (
		<IndexTable
			aria-label="Search Indexes"
			data={data}
			columns={canChange ? columnsWithActions : columns}
			getRowId={({ name }) => name}
			sortingStateId="search-indexes-sorting-state"
		/>
	);
}

/**
 * Without the right to write, the button is left out and the link to the docs remains.
 */
function NoSearchIndexes({ canCreate }: { canCreate: boolean }) {
	const dispatch = indexesStore.useDispatch();
	return (
		<EmptyContent
			icon={SearchPicture}
			title="No search indexes yet"
			subTitle="Skyloft Search is an embedded full-text search in VeltoDB Skyloft that gives you a seamless, scalable experience for building relevance-based app features."
			callToAction={
				canCreate && (
					<Button
						variant="primary"
						onClick={() => dispatch({ type: 'gannet-indexes/search-indexes/create-search-index-opened' })}
					>
						Create Skyloft Search Index
					</Button>
				)
			}
			callToActionLink={
				<>
					Not sure where to start?&nbsp;
					<Link href={indexDocs.search} target="_blank">
						Visit our Docs
					</Link>
				</>
			}
		/>
	);
}

/**
 * Can be declared below its user, because `NoSearchIndexes` reads it when rendering, after the
 * module has been evaluated.
 */
const SearchPicture = () => <Icon glyph="SearchIndex" size={72} role="presentation" />;
