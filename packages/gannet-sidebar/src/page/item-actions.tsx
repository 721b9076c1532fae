/*
 * Chooses, from the kind of a row and the state and rights of its connection, what its buttons,
 * menus and clicks offer. The entries are constants that the functions below put together; nothing
 * is carried out here, callers get the name of an action and act on it. `getItemActions`,
 * `getDefaultAction` and `getContextMenuGroups` first look up the connection a row belongs to,
 * because its status and rights hold for its databases and collections too. Conditions inside a
 * list leave `false` where an entry doesn't apply, and `compact` takes these out.
 */
import { isConnectable } from '@gannet/connection-info';
import { type ItemAction, type ItemActions, RefreshIcon, splitBySeparator } from '@gannet/gannet-components/page';
import compact from 'lodash/compact';
import { ConnectButton } from './connect-button';
import { isOpen } from './connections';
import { type CollectionTreeItem, type ConnectionTreeItem, getConnectionItem, type NamedTreeItem } from './tree-items';

/**
 * A new action has to join two lists: that of `getItemActions` for the buttons of a row and the menu beside them, and that
 * of `getContextMenuGroups` for a right click.
 */
export type SidebarAction =
	| 'select-connection'
	| 'select-database'
	| 'select-collection'
	| 'open-in-new-tab'
	| 'refresh-databases'
	| 'create-database'
	| 'open-shell'
	| 'connection-performance-metrics'
	| 'open-connection-info'
	| 'connection-disconnect'
	| 'connection-connect'
	| 'connection-connect-in-new-window'
	| 'edit-connection'
	| 'copy-connection-string'
	| 'connection-toggle-favorite'
	| 'duplicate-connection'
	| 'remove-connection'
	| 'open-csfle-modal'
	| 'open-non-genuine-veltodb-modal'
	| 'create-collection'
	| 'drop-database'
	| 'rename-collection'
	| 'drop-collection'
	| 'duplicate-view'
	| 'modify-view';

type Entry = ItemAction<SidebarAction>;
type Entries = ItemActions<SidebarAction>;

/**
 * Carries no action. The menu beside a row receives it as part of the list, while
 * `getContextMenuGroups` cuts its list at it, so the groups hold entries alone.
 */
const separator = { separator: true } as const;

const refresh: Entry = { action: 'refresh-databases', label: 'Refresh databases', icon: 'Refresh' };
const createDatabase: Entry = { action: 'create-database', label: 'Create database', icon: 'Plus' };
const openShell: Entry = { action: 'open-shell', label: 'Open VeltoDB shell', icon: 'Shell' };
/**
 * One object for all rows: `getConnectionActions` spreads it into a copy to set `isDisabled`, as a
 * change made here would show on every connection.
 */
const showMetrics: Entry = {
	action: 'connection-performance-metrics',
	label: 'View performance metrics',
	icon: 'Gauge',
	disabledDescription: 'Not supported',
};
const showInfo: Entry = { action: 'open-connection-info', label: 'Show connection info', icon: 'InfoWithCircle' };
const disconnect: Entry = {
	action: 'connection-disconnect',
	label: 'Disconnect',
	icon: 'Disconnect',
	variant: 'destructive',
};
const connect: Entry = {
	action: 'connection-connect',
	label: 'Connect',
	icon: 'Connect',
	expandedAs: ConnectButton,
};
const editConnection: Entry = { action: 'edit-connection', label: 'Edit connection', icon: 'Edit' };
const duplicateConnection: Entry = { action: 'duplicate-connection', label: 'Duplicate connection', icon: 'Clone' };
const createCollection: Entry = { action: 'create-collection', label: 'Create collection', icon: 'Plus' };
const dropDatabase: Entry = { action: 'drop-database', label: 'Drop database', icon: 'Trash' };
const openInNewTab: Entry = { action: 'open-in-new-tab', label: 'Open in new tab', icon: 'OpenNewTab' };
/**
 * Shares its action with `dropCollection` and differs in the label, so a handler can tell a view
 * from a collection by the item alone.
 */
const dropView: Entry = { action: 'drop-collection', label: 'Drop view', icon: 'Trash' };
const duplicateView: Entry = { action: 'duplicate-view', label: 'Duplicate view', icon: 'Copy' };
const modifyView: Entry = { action: 'modify-view', label: 'Modify view', icon: 'Edit' };
const renameCollection: Entry = { action: 'rename-collection', label: 'Rename collection', icon: 'Edit' };
const dropCollection: Entry = { action: 'drop-collection', label: 'Drop collection', icon: 'Trash' };

/** What can be done with a saved connection, whether it is open or not. One of the cloud service isn't the user's own. */
function getManagementActions({ connection, canCreateConnections }: ConnectionTreeItem): Entry[] {
	const { connectionInfo } = connection;
	if (connectionInfo.skyloftMetadata) return [];
	// Changes the label only. The action is the same toggle both ways, so its name doesn't tell a
	// handler the direction.
	const isFavorite = connectionInfo.savedConnectionType === 'favorite';
	return compact([
		canCreateConnections && editConnection,
		{ action: 'copy-connection-string', label: 'Copy connection string', icon: 'Copy' },
		{
			action: 'connection-toggle-favorite',
			label: isFavorite ? 'Unfavorite connection' : 'Favorite connection',
			icon: 'Favorite',
		},
		canCreateConnections && duplicateConnection,
		{ action: 'remove-connection', label: 'Remove connection', icon: 'Trash', variant: 'destructive' },
	]);
}

/** While a connection opens, it can't be asked for again. */
const getClosedConnectionActions = (item: ConnectionTreeItem): Entry[] =>
	compact([item.connection.connectionStatus !== 'connecting' && connect, ...getManagementActions(item)]);

/**
 * `NamedItem` spreads this whole object into `ItemActionControls`, so the field names have to be
 * those of its props.
 */
interface Controls {
	actions: Entries;
	/** How many of the actions are buttons; the others are in a menu. */
	collapseAfter?: number;
	/** Without `collapseAfter`: with this many actions or more, all are in a menu. */
	collapseToMenuThreshold?: number;
}

/**
 * Buttons and menu are one list that `collapseAfter` cuts in two, which makes the order of the
 * entries part of the result.
 */
function getConnectionActions(item: ConnectionTreeItem): Controls {
	const { connection, hasWriteActionsDisabled, isShellEnabled } = item;
	if (connection.connectionStatus !== 'connected') {
		// Connect comes first in this list when it is offered, so the 1 makes it the button and
		// leaves the management of the connection to the menu.
		return { actions: getClosedConnectionActions(item), collapseAfter: 1 };
	}
	// Read after the check above, which narrows the type to an open connection.
	const { isRefreshing } = connection;
	// The icon is replaced in a copy for each row, so that it turns for the connection being
	// refreshed and not for the others.
	const buttons = compact([
		{ ...refresh, icon: <RefreshIcon isRefreshing={isRefreshing} size="xsmall" /> },
		!hasWriteActionsDisabled && createDatabase,
		isShellEnabled && openShell,
	]);
	const menu = compact([
		connection.isPerformanceTabAvailable && { ...showMetrics, isDisabled: !connection.isPerformanceTabSupported },
		!connection.connectionInfo.skyloftMetadata && showInfo,
		disconnect,
		separator,
		...getManagementActions(item),
	]);
	// The length has to be taken after `compact`, since two of the three buttons are conditional.
	// With write rights and a shell it is 3; without both only the refresh is left and it is 1, so
	// the menu still begins behind the last button.
	return { actions: [...buttons, ...menu], collapseAfter: buttons.length };
}

/**
 * The order of the checks matters: without write actions a view, too, can only be opened, so that
 * case comes before the one for views. A time series differs from a collection by having no entry
 * to rename it.
 */
function getCollectionActions({ type, connectionItem }: CollectionTreeItem): Entries {
	if (connectionItem.hasWriteActionsDisabled) return [openInNewTab];
	if (type === 'view') return [openInNewTab, separator, dropView, duplicateView, modifyView];
	return compact([openInNewTab, separator, type !== 'timeseries' && renameCollection, dropCollection]);
}

/** The buttons of a row and the menu beside them. */
export function getItemActions(item: NamedTreeItem): Controls {
	const connectionItem = getConnectionItem(item);
	if (!isConnectable(connectionItem.connection.connectionInfo)) return { actions: [] };
	if (item.type === 'connection') return getConnectionActions(item);
	if (item.type !== 'database') return { actions: getCollectionActions(item) };
	const actions = connectionItem.hasWriteActionsDisabled ? [] : [createCollection, dropDatabase];
	// There are at most two actions, one fewer than the threshold, so both stay buttons. A third
	// one added here would move them all into a menu.
	return { actions, collapseToMenuThreshold: 3 };
}

/** What a click on a row does, and Enter on it */
export function getDefaultAction(item: NamedTreeItem, isNewTab = false): SidebarAction | undefined {
	const { connection } = getConnectionItem(item);
	if (!isConnectable(connection.connectionInfo)) return undefined;
	// A closed connection has no default action. `NamedItem` asks this function as well, to decide
	// whether the row gets a pointer cursor.
	if (item.type === 'connection') return connection.connectionStatus === 'connected' ? 'select-connection' : undefined;
	if (item.type === 'database') return 'select-database';
	// `isNewTab` counts for collections, views and time series; connections and databases have
	// returned by now.
	return isNewTab ? 'open-in-new-tab' : 'select-collection';
}

/** The end of every menu below an open connection */
function getSharedMenuEntries({ connection, isShellEnabled }: ConnectionTreeItem): Entries {
	// These entries concern the whole connection, so they are the same on a collection as on its
	// database.
	return compact([
		isShellEnabled && openShell,
		connection.connectionStatus === 'connected' && connection.isPerformanceTabAvailable && showMetrics,
		!connection.connectionInfo.skyloftMetadata && showInfo,
		refresh,
		separator,
		disconnect,
	]);
}

/**
 * The entries for the row itself, which `getContextMenuGroups` puts above the shared ones. The
 * list is empty when a database, or a connection that can't be managed, has nothing to offer.
 */
function getOwnMenuEntries(item: NamedTreeItem): Entries {
	const { connection, hasWriteActionsDisabled } = getConnectionItem(item);
	if (item.type === 'connection') {
		// The rights in the deployment say nothing about the user's own list of connections.
		const isManageable = !hasWriteActionsDisabled || (isOpen(connection) && connection.lacksRights);
		// Write actions can be off for two reasons. If the user lacks rights in the deployment,
		// `lacksRights` keeps the list; if they are off without that, as with the `readOnly`
		// preference, the connection can't be edited or removed either.
		return isManageable ? getManagementActions(item) : [];
	}
	if (item.type === 'database') {
		return hasWriteActionsDisabled ? [] : [createCollection, separator, createDatabase, dropDatabase];
	}
	if (hasWriteActionsDisabled) return [openInNewTab];
	if (item.type === 'view') return [openInNewTab, separator, duplicateView, modifyView, dropView];
	return compact([
		openInNewTab,
		separator,
		item.type !== 'timeseries' && renameCollection,
		createCollection,
		dropCollection,
	]);
}

/** What a right click offers. */
export function getContextMenuGroups(item: NamedTreeItem): Entry[][] {
	const connectionItem = getConnectionItem(item);
	// Until the connection is open, a row below it gets the menu of the connection too. That list
	// has no separators, so it is one group as it stands.
	if (connectionItem.connection.connectionStatus !== 'connected') return [getClosedConnectionActions(connectionItem)];
	return splitBySeparator<Entry>([...getOwnMenuEntries(item), separator, ...getSharedMenuEntries(connectionItem)]);
}
