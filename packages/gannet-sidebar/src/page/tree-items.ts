/*
 * Flattens connections, their databases and collections into the list of rows that the tree shows.
 * getTreeItems adds a row for each connection and, where it is open and expanded, lets
 * addDatabases append to the same array, which in turn calls addCollections for expanded
 * databases. Children are pushed right after their parent, so the order of the calls is the order
 * on the screen. Lists that haven't been loaded yet are represented by placeholders.
 */
import type { LoadStatus } from '@gannet/instance-model';
import { isOpen, type OpenConnection, type SidebarConnection } from './connections';
import type { SidebarCollection, SidebarDatabase } from './databases';

interface ItemFields {
	/**
	 * Made of the path to the item: connection "a", its database "a.shop", and in that the
	 * collection "a.shop.orders".
	 */
	id: string;
	/** Connections have 1. */
	level: number;
	name: string;
	/** How many items there are beside this one, and which of them it is. */
	setSize: number;
	/**
	 * Starts at 1, not 0.
	 */
	posInSet: number;
	/** Undefined on what can't be expanded now. */
	isExpanded?: boolean;
	/**
	 * Tells whether this kind of item has children at all. It stays true for a connection that
	 * isn't open, whose isExpanded is undefined.
	 */
	isExpandable: boolean;
}

export interface ConnectionTreeItem extends ItemFields {
	type: 'connection';
	connection: SidebarConnection;
	/**
	 * True also while the connection isn't open, not only when it can't write.
	 */
	hasWriteActionsDisabled: boolean;
	isShellEnabled: boolean;
	/** Whoever edits a connection or its copy can make a new one of it. */
	canCreateConnections: boolean;
}

interface DatabaseTreeItem extends ItemFields {
	type: 'database';
	connectionItem: ConnectionTreeItem;
	dbName: string;
	isNonExistent: boolean;
}

export interface CollectionTreeItem extends ItemFields {
	/**
	 * The collection's own type, so a check for a collection row has to allow for each of its
	 * values.
	 */
	type: SidebarCollection['type'];
	connectionItem: ConnectionTreeItem;
	namespace: string;
	collection: SidebarCollection;
	isNonExistent: boolean;
}

/** Stands for something that is still being loaded. */
interface PlaceholderTreeItem {
	/**
	 * Placeholders have no name or position, so code that needs those must take a NamedTreeItem.
	 */
	id: string;
	type: 'placeholder';
	level: number;
	connectionItem: ConnectionTreeItem;
}

export type NamedTreeItem = ConnectionTreeItem | DatabaseTreeItem | CollectionTreeItem;
export type SidebarTreeItem = NamedTreeItem | PlaceholderTreeItem;

/** By open connection, the open databases in it, or null when the connection itself is collapsed. */
export type ExpandedMap = ReadonlyMap<string, { has(database: string): boolean } | null>;

export const getConnectionItem = (item: SidebarTreeItem): ConnectionTreeItem =>
	item.type === 'connection' ? item : item.connectionItem;

/**
 * Shared by connections without an entry in the map: they are expanded, with their databases
 * collapsed.
 */
const noDatabases = new Set<string>();

/** Once a list has been loaded, it stays on the screen while it is loaded anew. */
const isLoaded = (status: LoadStatus | undefined) =>
	status === 'ready' || status === 'refreshing' || status === 'error';

interface Options {
	expanded: ExpandedMap;
	isShellEnabled: boolean;
	canCreateConnections: boolean;
}

/** The rows of the tree from top to bottom. */
export function getTreeItems(
	connections: readonly SidebarConnection[],
	{ expanded, isShellEnabled, canCreateConnections }: Options,
): SidebarTreeItem[] {
	const items: SidebarTreeItem[] = [];
	for (const [index, connection] of connections.entries()) {
		const { id } = connection.connectionInfo;
		// Null has to be checked first, because ?? would replace it as well and show a collapsed
		// connection as expanded.
		const openDatabases = expanded.get(id) === null ? null : (expanded.get(id) ?? noDatabases);
		const item: ConnectionTreeItem = {
			id,
			type: 'connection',
			level: 1,
			name: connection.name,
			setSize: connections.length,
			posInSet: index + 1,
			isExpandable: true,
			isExpanded: isOpen(connection) ? openDatabases !== null : undefined,
			connection,
			hasWriteActionsDisabled: !isOpen(connection) || !connection.canWrite,
			isShellEnabled,
			canCreateConnections,
		};
		items.push(item);
		// An empty set is truthy, so a connection without open databases still lists them; only
		// null hides them.
		if (isOpen(connection) && openDatabases) addDatabases(items, item, connection, openDatabases);
	}
	return items;
}

function addPlaceholders(items: SidebarTreeItem[], connectionItem: ConnectionTreeItem, parent: string, count: number) {
	// The parent is either the connection, with rows at level 2, or one of its databases, with
	// rows at level 3.
	const level = parent === connectionItem.id ? 2 : 3;
	for (let index = 0; index < count; index++) {
		items.push({ id: `${parent}.placeholder.${index}`, type: 'placeholder', level, connectionItem });
	}
}

function addDatabases(
	items: SidebarTreeItem[],
	connectionItem: ConnectionTreeItem,
	{ databases, databasesLength, databasesStatus }: OpenConnection,
	openDatabases: { has(database: string): boolean },
) {
	const { id: connectionId } = connectionItem;
	if (!isLoaded(databasesStatus)) {
		// The length may still be 0 before the list is there, so at least 5 rows are shown: 0
		// gives 5, 12 gives 12.
		addPlaceholders(items, connectionItem, connectionId, Math.max(databasesLength, 5));
		return;
	}
	for (const [index, database] of databases.entries()) {
		const { name, isNonExistent } = database;
		// Looked up by the bare name, not by the row's id.
		const isExpanded = openDatabases.has(name);
		items.push({
			id: `${connectionId}.${name}`,
			type: 'database',
			level: 2,
			name,
			setSize: databasesLength,
			posInSet: index + 1,
			isExpandable: true,
			isExpanded,
			connectionItem,
			dbName: name,
			isNonExistent,
		});
		if (isExpanded) addCollections(items, connectionItem, database);
	}
}

function addCollections(
	items: SidebarTreeItem[],
	connectionItem: ConnectionTreeItem,
	{ name: databaseName, collections, collectionsLength, collectionsStatus }: SidebarDatabase,
) {
	const { id: connectionId } = connectionItem;
	if (!isLoaded(collectionsStatus)) {
		// There is no minimum here: with a length of 0 an expanded database shows no rows until
		// its collections are loaded.
		addPlaceholders(items, connectionItem, `${connectionId}.${databaseName}`, collectionsLength);
		return;
	}
	for (const [index, collection] of collections.entries()) {
		const { _id: namespace, name, type, isNonExistent } = collection;
		// isExpanded is left out, since a collection is a leaf.
		items.push({
			id: `${connectionId}.${namespace}`,
			type,
			level: 3,
			name,
			setSize: collectionsLength,
			posInSet: index + 1,
			isExpandable: false,
			connectionItem,
			namespace,
			collection,
			isNonExistent,
		});
	}
}
