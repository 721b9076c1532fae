/*
 * Finds out where a saved item is to be opened, and keeps the state of the dialogs that ask for
 * it. `onOpenItem` looks for the namespace of the item in the active connections and asks only if
 * the answer isn't clear, whereas `onOpenItemForDiffTarget` asks without looking. In the dialog,
 * `selectConnection` and `selectDatabase` load the lists to choose from, and `runQuery` takes the
 * finished choice. Both the direct way and the dialog end in `openSavedItem`.
 */
import { type ConnectionInfo, getConnectionTitle } from '@gannet/connection-info';
import { fetchItems, findItem, type SavedItem, updateItem } from './saved-items';
import type { MyQueriesAction, MyQueriesThunk } from './store';

interface ConnectionOption {
	id: string;
	name: string;
	color?: string;
}

/**
 * Tells an empty list that is 'ready' from one that wasn't asked for yet, is on its way or has
 * failed.
 */
type ListStatus = 'initial' | 'fetching' | 'ready' | 'error';

/** Where an item is to be opened, as far as the user has chosen it. */
interface Target {
	/**
	 * The choices depend on each other from top to bottom: another connection clears databases and
	 * collections, another database only the collections.
	 */
	selectedConnection: string | null;
	databases: readonly string[];
	selectedDatabase: string | null;
	databasesStatus: ListStatus;
	collections: readonly string[];
	selectedCollection: string | null;
	collectionsStatus: ListStatus;
}

export interface OpenItemState extends Target {
	isOpen: boolean;
	/** The dialog that is open or was so last: it keeps showing all this while it closes. */
	openedModal:
		| 'no-active-connections-modal'
		| 'namespace-not-found-modal'
		| 'select-connection-modal'
		| 'select-connection-and-namespace-modal'
		| null;
	/**
	 * Null in 'no-active-connections-modal', which opens before the item is looked up.
	 */
	selectedItem: SavedItem | null;
	/** Those that the dialog offers. */
	connections: readonly ConnectionOption[];
	/** Whether the item is to belong to the chosen namespace from now on. */
	updateItemNamespace: boolean;
	/** Why the item couldn't be moved there. */
	error: string | null;
}

type Prefix = 'gannet-saved-aggregations-queries';

/**
 * What `openModal` leaves out gets its initial value, not the one of the dialog before.
 */
export type OpenItemAction =
	| ({ type: `${Prefix}/openModal`; modal: NonNullable<OpenItemState['openedModal']> } & Partial<
			Pick<
				OpenItemState,
				'connections' | 'selectedItem' | 'selectedConnection' | 'selectedDatabase' | 'selectedCollection'
			>
	  >)
	| { type: `${Prefix}/closeModal` }
	| { type: `${Prefix}/connectionSelected`; selectedConnection: string }
	| { type: `${Prefix}/connectionSelectedForPreSelectedNamespace`; selectedConnection: string }
	| { type: `${Prefix}/DatabaseSelected`; database: string }
	| { type: `${Prefix}/loadDatabases` }
	| { type: `${Prefix}/loadDatabasesSuccess`; databases: readonly string[] }
	| { type: `${Prefix}/loadDatabasesError` }
	| { type: `${Prefix}/collectionSelected`; collection: string }
	| { type: `${Prefix}/loadCollections` }
	| { type: `${Prefix}/loadCollectionsSuccess`; collections: readonly string[] }
	| { type: `${Prefix}/loadCollectionsError` }
	| { type: `${Prefix}/updateNamespaceChecked`; updateItemNamespace: boolean }
	| { type: `${Prefix}/updateNamespaceFailed`; error: string };

/**
 * Shared by the initial state and the change of connection, so that both start from the same empty
 * choice.
 */
const noTarget: Target = {
	selectedConnection: null,
	databases: [],
	selectedDatabase: null,
	databasesStatus: 'initial',
	collections: [],
	selectedCollection: null,
	collectionsStatus: 'initial',
};

export const initialOpenItem: OpenItemState = {
	isOpen: false,
	openedModal: null,
	selectedItem: null,
	connections: [],
	...noTarget,
	updateItemNamespace: false,
	error: null,
};

export function reduceOpenItem(state: OpenItemState, action: MyQueriesAction): OpenItemState {
	switch (action.type) {
		case 'gannet-saved-aggregations-queries/openModal': {
			// Without `type` and `modal`, the rest consists of fields of the state and can be
			// spread into it.
			const { type: _, modal, ...choices } = action;
			// The order counts: first everything is reset, then the given choices are set. For an
			// item of `shop.orders` found in two connections, database and collection are filled
			// in here and just the connection is open.
			return { ...initialOpenItem, isOpen: true, openedModal: modal, ...choices };
		}
		case 'gannet-saved-aggregations-queries/closeModal':
			return { ...state, isOpen: false };
		case 'gannet-saved-aggregations-queries/connectionSelected':
			// Lists and choices of the former connection mean nothing in the new one.
			return { ...state, ...noTarget, selectedConnection: action.selectedConnection };
		case 'gannet-saved-aggregations-queries/connectionSelectedForPreSelectedNamespace':
			// Keeps database and collection, unlike the case above: `openModal` has already set
			// them to the namespace of the item.
			return { ...state, selectedConnection: action.selectedConnection };
		case 'gannet-saved-aggregations-queries/DatabaseSelected':
			return {
				...state,
				selectedDatabase: action.database,
				collections: [],
				selectedCollection: null,
				collectionsStatus: 'initial',
			};
		case 'gannet-saved-aggregations-queries/loadDatabases':
			return { ...state, databasesStatus: 'fetching' };
		case 'gannet-saved-aggregations-queries/loadDatabasesSuccess':
			return { ...state, databases: action.databases, databasesStatus: 'ready' };
		case 'gannet-saved-aggregations-queries/loadDatabasesError':
			return { ...state, databasesStatus: 'error' };
		case 'gannet-saved-aggregations-queries/collectionSelected':
			return { ...state, selectedCollection: action.collection };
		case 'gannet-saved-aggregations-queries/loadCollections':
			return { ...state, collectionsStatus: 'fetching' };
		case 'gannet-saved-aggregations-queries/loadCollectionsSuccess':
			return { ...state, collections: action.collections, collectionsStatus: 'ready' };
		case 'gannet-saved-aggregations-queries/loadCollectionsError':
			return { ...state, collectionsStatus: 'error' };
		case 'gannet-saved-aggregations-queries/updateNamespaceChecked':
			return { ...state, updateItemNamespace: action.updateItemNamespace };
		case 'gannet-saved-aggregations-queries/updateNamespaceFailed':
			// Leaves `isOpen` alone, so the dialog stays and can show the reason.
			return { ...state, error: action.error };
		default:
			return state;
	}
}

const toOption = (info: ConnectionInfo): ConnectionOption => ({
	id: info.id,
	name: getConnectionTitle(info),
	color: info.favorite?.color,
});

/**
 * Those of the connections that have the item's namespace; with `force` also where it has been created by others since the
 * lists were loaded. One that can't be asked doesn't count.
 */
const findConnections =
	(
		{ database, collection }: SavedItem,
		connectionInfos: readonly ConnectionInfo[],
		{ force = false } = {},
	): MyQueriesThunk<Promise<ConnectionInfo[]>> =>
	async (_dispatch, _getState, { connections, instancesManager, logger: { log, veltoLogId } }) => {
		// Filled by all lookups, so that a single log entry tells of every connection that failed.
		const failures: { connectionId: string; error: string }[] = [];
		// Catches its own errors. Otherwise a single failing connection would reject the
		// `Promise.all` below, and the matches in the others would be lost.
		const hasNamespace = async ({ id }: ConnectionInfo): Promise<boolean> => {
			try {
				const dataService = connections.getDataServiceForConnection(id);
				const instance = instancesManager.getVeltoDBInstanceForConnection(id);
				// A server that doesn't answer isn't asked: it would keep the user waiting for half a minute.
				const model = instance.isLost
					? instance.databases.get(database)?.collections.get(`${database}.${collection}`)
					: await instance.getNamespace({ dataService, database, collection, force });
				return Boolean(model);
			} catch (error) {
				failures.push({ connectionId: id, error: (error as Error).message });
				return false;
			}
		};
		// The connections are asked side by side. The answers keep the order of the connections,
		// which the filter at the end relies on: true, false, true keeps the first and the third.
		const answers = await Promise.all(connectionInfos.map(hasNamespace));
		if (failures.length > 0) {
			const message = 'Failed to lookup namespace in some connections';
			log.info(veltoLogId(1_001_000_316), 'Saved Aggregations Queries', message, failures);
		}
		return connectionInfos.filter((_, index) => answers[index]);
	};

/** Asks for a namespace in one of the connections. Of a single one, the databases are offered at once. */
const askForNamespace =
	(
		modal: 'namespace-not-found-modal' | 'select-connection-and-namespace-modal',
		selectedItem: SavedItem,
		connectionInfos: readonly ConnectionInfo[],
	): MyQueriesThunk =>
	dispatch => {
		const connections = connectionInfos.map(toOption);
		// Has to come before `selectConnection`: opening resets the choice, so the other way round
		// the selected connection would be lost, and its databases would be dropped on arrival as
		// no longer wanted.
		dispatch({ type: 'gannet-saved-aggregations-queries/openModal', modal, selectedItem, connections });
		// Not awaited, as the dialog shows the progress; `selectConnection` turns its failures
		// into a status.
		if (connections.length === 1) dispatch(selectConnection(connections[0].id));
	};

/** Opens an item where its namespace is. The user is asked when that could be in several connections, or in none. */
export const onOpenItem =
	(id: string, activeConnections: readonly ConnectionInfo[]): MyQueriesThunk<Promise<void>> =>
	async (dispatch, getState) => {
		if (activeConnections.length === 0) {
			dispatch({ type: 'gannet-saved-aggregations-queries/openModal', modal: 'no-active-connections-modal' });
			return;
		}
		const item = findItem(getState(), id);
		if (!item) return;
		const { database, collection } = item;
		// The first round can do with the lists already loaded. Only when no connection has the
		// namespace is the lookup repeated with `force`, so the usual case stays quick.
		let matches = await dispatch(findConnections(item, activeConnections));
		if (matches.length === 0) matches = await dispatch(findConnections(item, activeConnections, { force: true }));
		// With no match all active connections are offered, since the user may choose any other
		// namespace in them.
		if (matches.length === 0) dispatch(askForNamespace('namespace-not-found-modal', item, activeConnections));
		else if (matches.length === 1) await dispatch(openSavedItem(item, matches[0].id, database, collection));
		else {
			// Only the connections with the namespace are offered, say two of three. Database and
			// collection are known, so the connection is all that is missing for `runQuery`.
			dispatch({
				type: 'gannet-saved-aggregations-queries/openModal',
				modal: 'select-connection-modal',
				selectedItem: item,
				connections: matches.map(toOption),
				selectedDatabase: database,
				selectedCollection: collection,
			});
		}
	};

/** Opens an item wherever the user says. */
export const onOpenItemForDiffTarget =
	(id: string, activeConnections: readonly ConnectionInfo[]): MyQueriesThunk =>
	(dispatch, getState) => {
		if (activeConnections.length === 0) {
			dispatch({ type: 'gannet-saved-aggregations-queries/openModal', modal: 'no-active-connections-modal' });
			return;
		}
		const item = findItem(getState(), id);
		// Starts without database and collection, even if the namespace of the item exists: the
		// user is to name another place.
		if (item) dispatch(askForNamespace('select-connection-and-namespace-modal', item, activeConnections));
	};

export const selectConnection =
	(connectionId: string): MyQueriesThunk<Promise<void>> =>
	async (dispatch, getState, { connections, instancesManager }) => {
		// Reads the state anew at each call. If the user picks one connection and then another,
		// the late answer of the first finds the second one selected and is dropped, instead of
		// filling the list with the wrong databases.
		const isWanted = () => getState().openItem.selectedConnection === connectionId;
		// Must precede `loadDatabases`: it sets the status back to 'initial' and would wipe out
		// 'fetching'.
		dispatch({ type: 'gannet-saved-aggregations-queries/connectionSelected', selectedConnection: connectionId });
		dispatch({ type: 'gannet-saved-aggregations-queries/loadDatabases' });
		try {
			const instance = instancesManager.getVeltoDBInstanceForConnection(connectionId);
			const dataService = connections.getDataServiceForConnection(connectionId);
			// A fresh list is demanded only from a connection that isn't lost.
			await instance.fetchDatabases({ dataService, force: !instance.isLost });
			const databases = [...instance.databases].map(({ name }) => name);
			if (isWanted()) dispatch({ type: 'gannet-saved-aggregations-queries/loadDatabasesSuccess', databases });
		} catch {
			// Checked here too, so that the failure of an abandoned connection doesn't mark the
			// list of the current one as failed.
			if (isWanted()) dispatch({ type: 'gannet-saved-aggregations-queries/loadDatabasesError' });
		}
	};

export const selectDatabase =
	(name: string): MyQueriesThunk<Promise<void>> =>
	async (dispatch, getState, { connections, instancesManager }) => {
		const { selectedConnection, selectedDatabase } = getState().openItem;
		// Going on would clear the chosen collection and load the same list again.
		if (name === selectedDatabase) return;
		const isWanted = () => {
			const { openItem } = getState();
			// The name alone isn't enough: two connections can both have a database `shop`, with
			// different collections.
			return openItem.selectedConnection === selectedConnection && openItem.selectedDatabase === name;
		};
		dispatch({ type: 'gannet-saved-aggregations-queries/DatabaseSelected', database: name });
		dispatch({ type: 'gannet-saved-aggregations-queries/loadCollections' });
		try {
			// Thrown inside the `try`, like the error below, so that the status ends as 'error'
			// and doesn't stay at 'fetching'.
			if (!selectedConnection) throw new Error('Select a connection first');
			const instance = instancesManager.getVeltoDBInstanceForConnection(selectedConnection);
			const database = instance.databases.get(name);
			if (!database) throw new Error('Database not found');
			const dataService = connections.getDataServiceForConnection(selectedConnection);
			await database.fetchCollections({ dataService, force: !instance.isLost });
			const collections = [...database.collections].map(collection => collection.name);
			if (isWanted()) dispatch({ type: 'gannet-saved-aggregations-queries/loadCollectionsSuccess', collections });
		} catch {
			if (isWanted()) dispatch({ type: 'gannet-saved-aggregations-queries/loadCollectionsError' });
		}
	};

/** Opens the item at the chosen place, and moves it there if that is wanted. */
export const runQuery = (): MyQueriesThunk<Promise<void>> => async (dispatch, getState) => {
	// Read once, before anything is awaited: a choice changed while the item is being saved
	// doesn't alter where it opens.
	const { selectedItem, selectedConnection, selectedDatabase, selectedCollection, updateItemNamespace } =
		getState().openItem;
	// An incomplete choice does nothing, and the dialog stays as it is.
	if (!selectedItem || !selectedConnection || !selectedDatabase || !selectedCollection) return;
	if (updateItemNamespace) {
		const namespace = `${selectedDatabase}.${selectedCollection}`;
		// Moving comes before opening. If it fails, nothing is opened and the dialog stays with
		// the reason.
		const error = await dispatch(updateItem(selectedItem, 'namespace', namespace));
		if (error) {
			dispatch({ type: 'gannet-saved-aggregations-queries/updateNamespaceFailed', error });
			return;
		}
		if (!getState().openItem.isOpen) return; // The user has closed the dialog meanwhile, or pressed twice.
	}
	// Closes before the item is loaded again, so the dialog doesn't linger. A second call that is
	// still saving finds it closed and stops at the check above.
	dispatch({ type: 'gannet-saved-aggregations-queries/closeModal' });
	await dispatch(openSavedItem(selectedItem, selectedConnection, selectedDatabase, selectedCollection));
};

/** Opens the item as it is stored by now: another window may have saved it since the list was loaded. */
const openSavedItem =
	(listed: SavedItem, connectionId: string, database: string, collection: string): MyQueriesThunk<Promise<void>> =>
	async (dispatch, getState, { connections, track, workspaces }) => {
		await dispatch(fetchItems());
		// Falls back to the item from the list if it can't be found after loading, for instance
		// because it was deleted meanwhile.
		const item = findItem(getState(), listed.id) ?? listed;
		const isAggregation = item.type === 'aggregation';
		track(
			isAggregation ? 'Aggregation Opened' : 'Query History Favorite Used',
			{ id: item.id, screen: 'my_queries' },
			connections.getConnectionById(connectionId)?.info,
		);
		// Takes the namespace from the parameters, not from the item: the two differ when the user
		// chose another place without moving the item there.
		workspaces.openCollectionWorkspace(connectionId, `${database}.${collection}`, {
			...(isAggregation ? { initialAggregation: item.aggregation } : { initialQuery: item.query }),
			newTab: true,
		});
	};
