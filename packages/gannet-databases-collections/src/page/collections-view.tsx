/*
 * Renders the collections of one database as a grid of cards, along with the title of the
 * workspace tab they stand in. The records and their loading status are read from
 * `collectionsStore`, and the view holds no state of its own. A refresh is dispatched to that
 * store, while creating and dropping are merely announced on the global app registry, together
 * with the connection they concern. Two plain functions further down turn a record into the rows
 * and badges of its card.
 */
import { useGlobalAppRegistry } from '@gannet/gannet-app-registry/page';
import { useCanWrite } from '@gannet/gannet-app-stores/page';
import { WorkspaceTab } from '@gannet/gannet-components/page';
import { useConnectionInfo } from '@gannet/gannet-connections/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { useTrackOnChange } from '@gannet/gannet-telemetry/page';
import { formatBytes } from '@gannet/gannet-utils';
import { useOpenWorkspace, type WorkspaceTabHeaderProps } from '@gannet/gannet-workspaces/page';
import type { CollectionProperty } from '@gannet/instance-model';
import { Namespace } from '@gannet/veltodb-ns';
import { type CollectionRecord, collectionsStore, refreshCollections } from './collections-store';
import { formatCompactNumber } from './format-compact-number';
import { type NamespaceItemBadge, NamespaceItemCard, type NamespaceParam } from './namespace-item-card';
import { NamespaceItemsGrid } from './namespace-items-grid';

/**
 * Spreads the props of the tab strip first, so that the values set here win over props of the same
 * name.
 */
export function CollectionsTabTitle({ namespace, ...stripProps }: { namespace: string } & WorkspaceTabHeaderProps) {
	const { title } = useConnectionInfo();
	return (
		<WorkspaceTab
			{...stripProps}
			connectionName={title}
			type="Collections"
			title={namespace}
			tooltip={[
				['Connection', title],
				['Database', namespace],
			]}
			iconGlyph={stripProps.isNonExistent ? 'EmptyDatabase' : 'Database'}
			data-namespace={namespace}
		/>
	);
}

/**
 * Card heights, chosen first by the statistics preference and then by layout: a grid card takes
 * 238 with statistics and 88 without. They don't follow from the content, so look here again when
 * `describeCollection` gains or loses rows.
 */
const heights = { withStats: { grid: 238, list: 118 }, plain: { grid: 88, list: 68 } };

export function CollectionsView({ namespace }: { namespace: string }) {
	const collections = collectionsStore.useSelector(state => state.collections);
	const loading = collectionsStore.useSelector(state => state.collectionsLoadingStatus);
	const dispatch = collectionsStore.useDispatch();
	const globalAppRegistry = useGlobalAppRegistry();
	const connection = useConnectionInfo();
	const { openCollectionWorkspace } = useOpenWorkspace();
	const enableDbAndCollStats = usePreference('enableDbAndCollStats');
	useTrackOnChange(track => track('Screen', { name: 'collections' }, connection), [connection]);

	// Without write access the grid and its cards get undefined instead of the create and drop
	// handlers.
	const canChange = useCanWrite();
	// Goes out with both events, because a namespace such as "shop.orders" doesn't tell its
	// connection. The dialog for new collections throws when the id is missing.
	const about = { connectionId: connection.id };
	const refresh = () => dispatch(refreshCollections());
	// The namespace consists of the database alone, which is the one part the create dialog takes
	// from it.
	const create = () => globalAppRegistry.emit('open-create-collection', new Namespace(namespace), about);
	// `id` is the `_id` of the record, the same value that opens the collection on a click, so the
	// database isn't put in front of it here.
	const drop = (id: string) => globalAppRegistry.emit('open-drop-collection', new Namespace(id), about);
	return (
		<NamespaceItemsGrid
			itemType="collection"
			namespace={namespace}
			items={collections}
			loading={loading}
			sortBy={[
				{ name: 'name', label: 'Collection Name' },
				{ name: 'document_count', label: 'Documents' },
				{ name: 'avg_document_size', label: 'Avg. document size' },
				{ name: 'calculated_storage_size', label: 'Storage size' },
				{ name: 'index_count', label: 'Indexes' },
				{ name: 'index_size', label: 'Total index size' },
			]}
			itemHeights={heights[enableDbAndCollStats ? 'withStats' : 'plain']}
			renderItem={(collection, cell) => (
				<NamespaceItemCard
					{...cell}
					type="collection"
					id={collection._id}
					name={collection.name}
					// What a card tells of a view is known from the list. Views have no statistics, which some users may not ask for.
					status={collection.type === 'view' ? 'ready' : collection.status}
					isNonExistent={collection.is_non_existent}
					data={describeCollection(collection)}
					badges={collection.properties.map(describeProperty)}
					onItemClick={id => openCollectionWorkspace(connection.id, id)}
					onItemDeleteClick={canChange ? drop : undefined}
				/>
			)}
			onRefreshClick={refresh}
			onCreateItemClick={canChange ? create : undefined}
		/>
	);
}

/**
 * Only undefined counts as missing: an index count of 0 still goes through `write` and is shown as
 * a number, not as "N/A".
 */
const format = (value: number | undefined, write: (value: number) => string) =>
	value === undefined ? 'N/A' : write(value);

/**
 * The kind of collection decides the rows: a view gets one that names its source, a time series
 * the storage size alone, anything else all five. If `document_size` is unknown, the hint is false
 * and not a text with a gap.
 */
function describeCollection(collection: CollectionRecord): NamespaceParam[] {
	const { type, view_on, calculated_storage_size, document_size } = collection;
	if (type === 'view') return [{ label: 'View on', value: view_on ?? 'N/A' }];
	const storageSize: NamespaceParam = {
		label: 'Storage size',
		value: format(calculated_storage_size, formatBytes),
		hint: document_size !== undefined && `Uncompressed data size: ${formatBytes(document_size)}`,
	};
	if (type === 'timeseries') return [storageSize];
	return [
		storageSize,
		{ label: 'Documents', value: format(collection.document_count, formatCompactNumber) },
		{ label: 'Avg. document size', value: format(collection.avg_document_size, formatBytes) },
		{ label: 'Indexes', value: format(collection.index_count, formatCompactNumber) },
		{ label: 'Total index size', value: format(collection.index_size, formatBytes) },
	];
}

/**
 * The Record type demands an entry for each property id, so an id added to the instance model
 * stops this from compiling until it has a badge.
 */
const badges: Record<CollectionProperty['id'], Omit<NamespaceItemBadge, 'id'>> = {
	collation: { name: 'collation', variant: 'darkgray' },
	view: { name: 'view', icon: 'Visibility', variant: 'darkgray' },
	capped: { name: 'capped', variant: 'darkgray' },
	clustered: { name: 'clustered', variant: 'darkgray' },
	timeseries: { name: 'timeseries', icon: 'TimeSeries', variant: 'darkgray' },
	fle2: { name: 'Queryable Encryption', icon: 'Key', variant: 'darkgray' },
	'read-only': { name: 'read-only' },
};

/**
 * Only a collation gets a hint, with a line for each option that is set to something truthy: {
 * locale: 'de', strength: 3, caseLevel: false } lists locale and strength. The default for
 * `options` keeps Object.entries from throwing on a collation without any.
 */
const describeProperty = ({ id, options = {} }: CollectionProperty): NamespaceItemBadge => ({
	id,
	...badges[id],
	hint:
		id === 'collation' &&
		Object.entries(options)
			.filter(([, value]) => value)
			.map(([option, value]) => (
				<div key={option}>
					<b>{option}:</b> {String(value)}
				</div>
			)),
});
