import { buildSampleDataUrl, type SkyloftMetadata } from '@gannet/connection-info';
import { useGlobalAppRegistry } from '@gannet/gannet-app-registry/page';
import { useCanWrite } from '@gannet/gannet-app-stores/page';
import { makerPage } from '@gannet/gannet-build-settings';
import {
	Banner,
	Button,
	css,
	EmptyContent,
	Icon,
	Link,
	PerformanceSignals,
	spacing,
	WorkspaceTab,
} from '@gannet/gannet-components/page';
import { useConnectionInfo } from '@gannet/gannet-connections/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { useTrackOnChange } from '@gannet/gannet-telemetry/page';
import { formatBytes } from '@gannet/gannet-utils';
import { useOpenWorkspace, type WorkspaceTabHeaderProps } from '@gannet/gannet-workspaces/page';
import { Namespace } from '@gannet/veltodb-ns';
import { type DatabaseRecord, databasesStore } from './databases-store';
import { formatCompactNumber } from './format-compact-number';
import { NamespaceItemCard, type NamespaceParam } from './namespace-item-card';
import { isListed, type Loading, type NamespaceGridHandlers, NamespaceItemsGrid } from './namespace-items-grid';

export function DatabasesTabTitle(props: WorkspaceTabHeaderProps) {
	const { title } = useConnectionInfo();
	return (
		<WorkspaceTab
			{...props}
			connectionName={title}
			type="Databases"
			title={title}
			tooltip={[['Connection', title]]}
			iconGlyph="Server"
		/>
	);
}

export function DatabasesView() {
	const databases = databasesStore.useSelector(state => state.databases);
	const loading = databasesStore.useSelector(state => state.databasesLoadingStatus);
	const isGenuineVeltoDB = databasesStore.useSelector(state => state.isGenuineVeltoDB);
	const canWrite = useCanWrite();
	const connection = useConnectionInfo();
	const globalAppRegistry = useGlobalAppRegistry();
	useTrackOnChange(track => track('Screen', { name: 'databases' }, connection), [connection]);

	const about = { connectionId: connection.id };
	const refresh = () => globalAppRegistry.emit('refresh-databases', about);
	const create = canWrite ? () => globalAppRegistry.emit('open-create-database', about) : undefined;
	const isEmpty = databases.length === 0 && isListed(loading);
	if (isEmpty && !isGenuineVeltoDB) return <NonGenuineWarning />;
	const { skyloftMetadata: cluster } = connection;
	if (isEmpty && cluster) return <AddDataZeroState cluster={cluster} onCreateClick={create} />;
	const drop = (name: string) => globalAppRegistry.emit('open-drop-database', name, about);
	return (
		<DatabasesGrid
			databases={databases}
			loading={loading}
			onRefreshClick={refresh}
			onCreateItemClick={create}
			onDeleteItemClick={canWrite ? drop : undefined}
		/>
	);
}

const heights = { withStats: { grid: 154, list: 118 }, plain: { grid: 69, list: 68 } };

interface DatabasesGridProps extends NamespaceGridHandlers {
	databases: readonly DatabaseRecord[];
	loading: Loading;
}

function DatabasesGrid({ databases, onDeleteItemClick, ...handlers }: DatabasesGridProps) {
	const { id: connectionId, skyloftMetadata } = useConnectionInfo();
	const { openCollectionsWorkspace } = useOpenWorkspace();
	const enableDbAndCollStats = usePreference('enableDbAndCollStats');
	const hasOwnData = databases.some(({ name }) => !new Namespace(name).specialish);
	return (
		<NamespaceItemsGrid
			itemType="database"
			items={databases}
			sortBy={[
				{ name: 'name', label: 'Database Name' },
				{ name: 'storage_size', label: 'Storage size' },
				{ name: 'collectionsLength', label: 'Collections' },
				{ name: 'index_count', label: 'Indexes' },
			]}
			itemHeights={heights[enableDbAndCollStats ? 'withStats' : 'plain']}
			renderItem={(database, cell) => (
				<NamespaceItemCard
					{...cell}
					type="database"
					id={database._id}
					name={database.name}
					status={database.status}
					isNonExistent={database.is_non_existent}
					data={describeDatabase(database)}
					onItemClick={name => openCollectionsWorkspace(connectionId, name)}
					onItemDeleteClick={onDeleteItemClick}
				/>
			)}
			{...handlers}
			banner={
				skyloftMetadata
					? !hasOwnData && <LoadSampleDataBanner cluster={skyloftMetadata} />
					: isListed(handlers.loading) && databases.length === 0 && <NothingReadable />
			}
		/>
	);
}

const describeDatabase = ({
	storage_size,
	data_size,
	collectionsLength,
	index_count,
}: DatabaseRecord): NamespaceParam[] => [
	{
		label: 'Storage size',
		value: storage_size === undefined ? 'N/A' : formatBytes(storage_size),
		hint: data_size !== undefined && `Uncompressed data size: ${formatBytes(data_size)}`,
	},
	{
		label: 'Collections',
		value: formatCompactNumber(collectionsLength),
		insight: collectionsLength >= 10_000 && PerformanceSignals.get('too-many-collections'),
	},
	{ label: 'Indexes', value: index_count === undefined ? 'N/A' : formatCompactNumber(index_count) },
];

const NonGenuineWarning = () => (
	<EmptyContent
		icon={EmptyDatabases}
		title="Unable to display databases and collections"
		subTitle="This server or service appears to be emulating VeltoDB. Some documented VeltoDB features may work differently, may be entirely missing or incomplete, or may have unexpectedly different performance characteristics than would be found when connecting to a real VeltoDB server or service."
		callToActionLink={<Link href={makerPage('/skyloft')}>Try VeltoDB Skyloft</Link>}
	/>
);

/** Every server has databases of its own, but names them only to those who may read them. */
const NothingReadable = () => <Banner>The server names no database that you may read.</Banner>;

interface AddDataZeroStateProps {
	cluster: SkyloftMetadata;
	/** Undefined for who may not create anything. */
	onCreateClick?: () => void;
}

const AddDataZeroState = ({ cluster, onCreateClick }: AddDataZeroStateProps) => (
	<EmptyContent
		icon={EmptyDatabases}
		title="Looks like your cluster is empty"
		subTitle={
			onCreateClick
				? 'Create database or load sample data to your cluster to quickly get started experimenting with data in VeltoDB.'
				: 'You can load sample data to quickly get started experimenting with data in VeltoDB.'
		}
		callToAction={onCreateClick && <Button onClick={onCreateClick}>Create database</Button>}
		callToActionLink={
			<Button variant="primary" href={buildSampleDataUrl(cluster)} target="_blank">
				Load sample data
			</Button>
		}
	/>
);

const EmptyDatabases = () => <Icon glyph="EmptyDatabase" size={72} role="presentation" />;

const sampleDataStyle = css({
	display: 'flex',
	alignItems: 'center',
	justifyContent: 'space-between',
	gap: spacing[400],
});

const LoadSampleDataBanner = ({ cluster }: { cluster: SkyloftMetadata }) => (
	<Banner>
		<div className={sampleDataStyle}>
			Working with VeltoDB is easy, but first you’ll need some data to get started. Sample data is available for
			loading.
			<Button size="small" leftGlyph={<Icon glyph="Upload" />} href={buildSampleDataUrl(cluster)} target="_blank">
				Load sample data
			</Button>
		</div>
	</Banner>
);
