/*
 * Puts together the connections part of the sidebar: header, filter fields, tree, and the messages
 * for loading, no matches and no connections. The connection list is joined with what sidebarStore
 * knows of each deployment, then goes through useFilteredConnections, which gives back the
 * filtered list, what is expanded and the functions that change it. The tree, the header's
 * collapse action and the active tab all change the expansion through those functions. The filter
 * itself is state of the navigation component, as both the fields and the hook need it.
 */
import { useGlobalAppRegistry } from '@gannet/gannet-app-registry/page';
import {
	Body,
	Button,
	ChevronCollapse,
	css,
	Icon,
	type ItemAction,
	ItemActionControls,
	Placeholder,
	Subtitle,
	spacing,
	useContextMenuItems,
} from '@gannet/gannet-components/page';
import {
	useConnectionActions,
	useConnectionsListLoadingStatus,
	useConnectionsWithStatus,
} from '@gannet/gannet-connections/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { useActiveWorkspace, useWorkspacePlugins } from '@gannet/gannet-workspaces/page';
import { Namespace } from '@gannet/veltodb-ns';
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { getSidebarConnections, hasList } from './connections';
import { ConnectionsFilterFields } from './connections-filter';
import type { ConnectionsFilter } from './filter';
import type { OnItemAction } from './navigation-item';
import { NavigationTree } from './navigation-tree';
import { sidebarStore } from './store';
import { getConnectionItem } from './tree-items';
import { useFilteredConnections } from './use-filtered-connections';

const emptyStyle = css({ display: 'grid', justifyItems: 'start', gap: spacing[400], padding: spacing[400] });
const loadingStyle = css({ display: 'grid', gap: spacing[200], padding: `${spacing[200]}px ${spacing[400]}px` });

/** The first of those that have come last, once the saved ones were there. */
function useNewConnectionId(connections: ReturnType<typeof useConnectionsWithStatus>, isInitialLoad: boolean) {
	// Undefined until the first list after the initial load is recorded. The optional call then
	// gives undefined, which is not false, so none of the saved connections counts as new.
	const known = useRef<string[]>(undefined);
	const [newId, setNewId] = useState<string>();
	useLayoutEffect(() => {
		// Without this return, a list still incomplete would be recorded, and saved connections
		// that arrive later would look new.
		if (isInitialLoad) return;
		const ids = connections.map(({ connectionInfo }) => connectionInfo.id);
		// With 'a' and 'b' known and 'a', 'c', 'd' in the list, this finds 'c'. The search has to
		// come before the ids are recorded, or nothing would ever be new.
		const added = ids.find(id => known.current?.includes(id) === false);
		known.current = ids;
		// A change that adds nothing, such as a new status or a removal, leaves the earlier id in
		// place.
		if (added) setNewId(added);
	}, [connections, isInitialLoad]);
	return newId;
}

/** The connections of the window, to search and to walk through. */
export function ConnectionsNavigation({ onItemAction }: { onItemAction: OnItemAction }) {
	const connections = useConnectionsWithStatus();
	const { isInitialLoad } = useConnectionsListLoadingStatus();
	const { hasWorkspacePlugin } = useWorkspacePlugins();
	const isPerformanceTabAvailable = hasWorkspacePlugin('Performance');
	const instance = sidebarStore.useSelector(state => state.instance);
	const databases = sidebarStore.useSelector(state => state.databases);
	const isPerformanceTabSupported = sidebarStore.useSelector(state => state.isPerformanceTabSupported);
	// Builds new objects on each run, so the memo keeps the list the same between renders until
	// one of its inputs changes.
	const sidebarConnections = useMemo(
		() =>
			getSidebarConnections(connections, { instance, databases, isPerformanceTabSupported }, isPerformanceTabAvailable),
		[connections, instance, databases, isPerformanceTabSupported, isPerformanceTabAvailable],
	);
	const [filter, setFilter] = useState<ConnectionsFilter>({ regex: null, excludeInactive: false });
	const { filtered, expanded, onCollapseAll, onConnectionToggle, onDatabaseToggle } = useFilteredConnections(
		sidebarConnections,
		filter,
	);

	const newConnectionId = useNewConnectionId(connections, isInitialLoad);
	const activeWorkspace = useActiveWorkspace();
	// A tab opens its place in the tree once: what the user closes then stays closed.
	useEffect(() => {
		// The effect depends on the tab's id alone. The toggle functions are left out of the list,
		// so a new one doesn't open again what the user has closed.
		if (activeWorkspace?.type === 'Databases') onConnectionToggle(activeWorkspace.connectionId, true);
		if (activeWorkspace?.type === 'Collections' || activeWorkspace?.type === 'Collection') {
			// Both levels are opened, as a database can't be seen in a collapsed connection.
			// Databases are kept by name, so the name is taken from the namespace.
			const { connectionId, namespace } = activeWorkspace;
			onConnectionToggle(connectionId, true);
			onDatabaseToggle(connectionId, new Namespace(namespace).database, true);
		}
	}, [activeWorkspace?.id]);

	// Counts the unfiltered list, so a search without results neither disables the search field
	// nor brings up the text for having no connections.
	const hasConnections = connections.length > 0;
	// False also when filtered is undefined; the tree then gets the whole list.
	const findsNothing = filtered?.length === 0;
	// While a connected deployment is still loading a list for the first time, a match may yet
	// come, so placeholders stand in for the message that nothing was found.
	const isSearching = findsNothing && sidebarConnections.some(connection => hasList(connection, 'fetching'));
	return (
		<>
			<ConnectionsHeader count={connections.length} isLoading={isInitialLoad} onCollapseAll={onCollapseAll} />
			<ConnectionsFilterFields filter={filter} onChange={setFilter} disabled={isInitialLoad || !hasConnections} />
			{((isInitialLoad && !hasConnections) || isSearching) && (
				<div className={loadingStyle} data-testid="connections-loading">
					<Placeholder />
					<Placeholder />
					<Placeholder />
				</div>
			)}
			{findsNothing && !isSearching && (
				<Body role="status" className={emptyStyle}>
					{sidebarConnections.some(connection => hasList(connection, 'error'))
						? 'No results found in the lists that could be loaded.'
						: 'No results found.'}
				</Body>
			)}
			{hasConnections && (
				<NavigationTree
					connections={filtered ?? sidebarConnections}
					expanded={expanded}
					activeWorkspace={activeWorkspace}
					newConnectionId={newConnectionId}
					onItemAction={onItemAction}
					onItemExpand={(item, expand) => {
						// The connection's id is needed at either level: by itself for a
						// connection, and together with the name for a database, since two
						// connections may have databases of the same name. Items of other types
						// change nothing.
						const { id } = getConnectionItem(item);
						if (item.type === 'connection') onConnectionToggle(id, expand);
						if (item.type === 'database') onDatabaseToggle(id, item.dbName, expand);
					}}
				/>
			)}
			{!isInitialLoad && !hasConnections && <NoConnections />}
		</>
	);
}

/**
 * Shown once the initial load is over and the list is empty. The button depends on the same
 * preference as the header's add action.
 */
function NoConnections() {
	const enableCreatingNewConnections = usePreference('enableCreatingNewConnections');
	const { createNewConnection } = useConnectionActions();
	return (
		<div className={emptyStyle}>
			<Body>You have not connected to any deployments.</Body>
			{enableCreatingNewConnections && (
				<Button variant="primary" leftGlyph={<Icon glyph="Plus" />} onClick={createNewConnection}>
					Add new connection
				</Button>
			)}
		</div>
	);
}

const headerStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[100], padding: `0 ${spacing[400]}px` });
const titleStyle = css({ margin: 0, color: 'inherit', fontSize: 12, textTransform: 'uppercase' });
const dimmedStyle = css({ opacity: 0.7 });

interface ConnectionsHeaderProps {
	count: number;
	isLoading: boolean;
	onCollapseAll: () => void;
}

/**
 * Shows (…) while loading, then the count, as in 'Connections (3)'; a count of zero is left out.
 */
function ConnectionsHeader({ count, isLoading, onCollapseAll }: ConnectionsHeaderProps) {
	const registry = useGlobalAppRegistry();
	const { createNewConnection } = useConnectionActions();
	const enableCreatingNewConnections = usePreference('enableCreatingNewConnections');
	// Serves both the header's buttons and its context menu. The keys also type the list of
	// actions below, so an action without an effect doesn't compile.
	const effects = {
		'collapse-all-connections': onCollapseAll,
		'add-new-connection': createNewConnection,
		'import-saved-connections': () => registry.emit('open-import-connections', { context: 'connectionsList' }),
		'export-saved-connections': () => registry.emit('open-export-connections', { context: 'connectionsList' }),
	};
	const all: ItemAction<keyof typeof effects>[] = [
		{ action: 'collapse-all-connections', label: 'Collapse all connections', icon: <ChevronCollapse size={14} /> },
		{ action: 'add-new-connection', label: 'Add new connection', icon: 'Plus' },
		{ action: 'import-saved-connections', label: 'Import connections', icon: 'Download' },
		{ action: 'export-saved-connections', label: 'Export connections', icon: 'Export' },
	];
	// Without the preference, three of the four actions remain: import and export don't depend on
	// it.
	const actions = all.filter(({ action }) => action !== 'add-new-connection' || enableCreatingNewConnections);
	const contextMenu = useContextMenuItems(
		() => actions.map(({ action, label }) => ({ label, onAction: effects[action] })),
		[enableCreatingNewConnections, onCollapseAll],
	);
	return (
		<div ref={contextMenu} className={headerStyle}>
			<Subtitle as="h2" className={titleStyle}>
				Connections
				{isLoading && <span className={dimmedStyle}> (…)</span>}
				{!isLoading && count > 0 && ` (${count})`}
			</Subtitle>
			<ItemActionControls
				actions={actions}
				onAction={action => effects[action]()}
				iconSize="small"
				collapseAfter={2}
				collapseToMenuThreshold={3}
				data-testid="connections-list-title-actions"
			/>
		</div>
	);
}
