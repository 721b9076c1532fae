/*
 * Puts the connections of a window behind one object for plugins. Its actions dispatch thunks to
 * the store, while its lookups read the store's state and the services that the thunks share.
 * Nothing is copied when the service is made, so a lookup sees what later connects and disconnects
 * have changed.
 */
import { type ConnectionInfo, getConnectionTitle } from '@gannet/connection-info';
import { autoConnectionId, type ConnectionStorage } from '@gannet/connection-storage';
import type { DataService } from '@gannet/data-service-types';
import type { Emitter } from '@gannet/gannet-utils';
import { connect, showNonGenuineVeltoDBWarningModal } from './connect';
import { type ConnectionItem, getShownInfo } from './connections-list';
import { disconnect } from './disconnect';
import {
	cancelEditConnection,
	confirmOverwriting,
	createNewConnection,
	duplicateConnection,
	editConnection,
	importConnections,
	refreshConnections,
	removeAllRecentConnections,
	removeConnection,
	saveEditedConnection,
	toggleFavoritedConnectionStatus,
} from './saved-connections';
import type { ConnectionsEvents, ConnectionsStore, DisconnectGuard } from './store';

export type TitledConnectionItem = ConnectionItem & { title: string };

/**
 * Puts what is shown in place of what is saved, so `info` may differ from the record in the store.
 * If A is saved and B was attempted, the item has B's record and title while it is connecting or
 * connected, and A's again after a failure.
 */
export function addTitle(item: ConnectionItem): TitledConnectionItem {
	const info = getShownInfo(item);
	return { ...item, info, title: getConnectionTitle(info) };
}

export type ConnectionActions = ReturnType<typeof createConnectionActions>;

/** What the rest of the window can do with connections. */
const createConnectionActions = ({ dispatch }: ConnectionsStore) => ({
	// Leaves out the options, so `forceSave` is false and a record that is already saved isn't
	// overwritten by what is tried here.
	connect: (info: ConnectionInfo) => dispatch(connect(info)),
	// If the user declines to overwrite, nothing is saved or opened, and the promise still
	// fulfils. It also fulfils when the connect fails, so callers have to look at the connection's
	// status.
	async saveAndConnect(info: ConnectionInfo) {
		if (await dispatch(confirmOverwriting(info))) await dispatch(connect(info, { forceSave: true }));
	},
	connectInNewWindow: ({ id }: ConnectionInfo) =>
		dispatch((_dispatch, getState, { globalAppRegistry }) => {
			// What is saved nowhere goes by an id of its own: only the program can give it to another window.
			const { isAutoconnectInfo } = getState().connections.byId[id] ?? {};
			// An id that the list doesn't know is passed on as it is.
			globalAppRegistry.emit('connect-in-new-window', isAutoconnectInfo ? autoConnectionId : id);
		}),
	disconnect: (id: string) => dispatch(disconnect(id)),
	openSettings: (tab: string) =>
		dispatch((_dispatch, _getState, { globalAppRegistry }) => globalAppRegistry.emit('open-gannet-settings', tab)),
	createNewConnection: () => dispatch(createNewConnection()),
	editConnection: (id: string) => dispatch(editConnection(id)),
	duplicateConnection: (id: string, options?: { autoDuplicate: boolean }) => dispatch(duplicateConnection(id, options)),
	saveEditedConnection: (info: ConnectionInfo) => dispatch(saveEditedConnection(info)),
	cancelEditConnection: (id: string) => void dispatch(cancelEditConnection(id)),
	toggleFavoritedConnectionStatus: (id: string) => dispatch(toggleFavoritedConnectionStatus(id)),
	removeConnection: (id: string) => dispatch(removeConnection(id)),
	removeAllRecentConnections: () => dispatch(removeAllRecentConnections()),
	showNonGenuineVeltoDBWarningModal: (id: string) => dispatch(showNonGenuineVeltoDBWarningModal(id)),
	importConnections: (file: Parameters<ConnectionStorage['importConnections']>[0]) => dispatch(importConnections(file)),
	refreshConnections: () => dispatch(refreshConnections()),
});

/** The connections of a window as its plugins have them. */
export interface ConnectionsService
	extends ConnectionActions,
		Pick<Emitter<ConnectionsEvents>, 'events' | 'on' | 'removeListener'> {
	getConnectionById(id: string): TitledConnectionItem | undefined;
	/** For whoever holds something that would get lost with a connection. Gives the function that removes the guard. */
	addDisconnectGuard(guard: DisconnectGuard): () => void;
	/** Fails unless the connection is open. */
	getDataServiceForConnection(id: string): DataService;
}

export function createConnectionsService(store: ConnectionsStore): ConnectionsService {
	// A thunk gets the services as its third argument, and this one just hands them out. They are
	// the same records that the connect thunk fills, not a snapshot.
	const { connectionsEvents, dataServices, disconnectGuards } = store.dispatch(
		(_dispatch, _getState, services) => services,
	);
	// No method relies on `this`, and the emitter's are bound, so callers may take single
	// functions out of the service.
	return {
		...createConnectionActions(store),
		// Makes a new object at each call, so two results for an unchanged connection are not
		// identical.
		getConnectionById(id) {
			const item = store.getState().connections.byId[id];
			return item && addTitle(item);
		},
		addDisconnectGuard(guard) {
			disconnectGuards.add(guard);
			return () => disconnectGuards.delete(guard);
		},
		// A connect enters the data service before it announces 'connected' and before the status
		// changes, so listeners of that event already find it here.
		getDataServiceForConnection(id) {
			const dataService = dataServices.get(id);
			if (!dataService) throw new Error(`Failed to locate DataService instance for connection ${id}`);
			return dataService;
		},
		on: connectionsEvents.on.bind(connectionsEvents),
		removeListener: connectionsEvents.removeListener.bind(connectionsEvents),
	};
}
