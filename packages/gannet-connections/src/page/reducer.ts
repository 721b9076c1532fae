/*
 * Computes the next state of a window's connection list and its editor from each dispatched
 * action. An item keeps two records apart: info is what the list treats as saved, attempted is
 * what is being tried or is open when that differs. An attempt runs from ConnectionAttemptStart to
 * success or error and then to Disconnect, while saves, refreshes and edits may come in between,
 * so the cases read the item's current status instead of assuming an order. Changes to the list go
 * through the helpers of connections-list, and several cases return the same state when their id
 * is no longer there.
 */
import type { ConnectionInfo } from '@gannet/connection-info';
import isEqual from 'lodash/isEqual';
import omit from 'lodash/omit';
import {
	type ConnectionItem,
	type ConnectionsListState,
	createConnectionItem,
	isActive,
	isFavorite,
	isNew,
	keepOpened,
	mergeLoadedConnections,
	openedElsewhere,
	setItems,
	upsertConnectionItem,
} from './connections-list';

export interface ConnectionsState {
	connections: ConnectionsListState;
	/** What the editor shows, or would show if it opened. */
	editingConnectionInfoId: string | null;
	isEditingConnectionInfoModalOpen: boolean;
}

export type ConnectionsAction =
	| { type: 'ConnectionsLoadStart' }
	| { type: 'ConnectionsLoadSuccess'; connections: ConnectionInfo[] }
	| { type: 'ConnectionsLoadError'; error: Error }
	| { type: 'ConnectionsRefreshStart' }
	| { type: 'ConnectionsRefreshSuccess'; connections: ConnectionInfo[] }
	| { type: 'ConnectionsRefreshError'; error: Error }
	| { type: 'ConnectionsImportFinish'; connections: ConnectionInfo[] }
	| { type: 'ConnectionAutoconnectCheck'; connectionInfo: ConnectionInfo; isSaved: boolean }
	| { type: 'ConnectionAttemptStart'; connectionInfo: ConnectionInfo; options: { forceSave: boolean } }
	| { type: 'ConnectionAttemptSuccess'; connectionId: string; opened: ConnectionInfo }
	| { type: 'ConnectionAttemptError'; connectionId: string | null; error: Error; unsaved?: ConnectionInfo }
	| { type: 'Disconnect'; connectionId: string }
	| { type: 'CreateNewConnection' }
	| { type: 'DuplicateConnection'; duplicateInfo: ConnectionInfo; isAutoDuplicate: boolean }
	| { type: 'EditConnection'; connectionId: string }
	| { type: 'ToggleFavoriteConnection'; connectionId: string }
	| { type: 'CancelEditConnection'; connectionId: string }
	| { type: 'SaveEditedConnection'; connectionId: string }
	| { type: 'SaveConnectionInfo'; connectionInfo: ConnectionInfo }
	| { type: 'UseConnection'; connectionInfo: ConnectionInfo }
	| { type: 'RemoveConnection'; connectionId: string };

/** The state of a window that knows these connections, or hasn't loaded any yet. */
export function getInitialState(infos?: ConnectionInfo[]): ConnectionsState {
	// Any array counts as a known list, even one without entries, and gives 'ready'. Without an
	// array the status stays 'initial'.
	const empty: ConnectionsListState = { ids: [], byId: {}, status: 'initial', error: null };
	return {
		connections: infos ? { ...mergeLoadedConnections(empty, infos), status: 'ready' } : empty,
		editingConnectionInfoId: null,
		isEditingConnectionInfoModalOpen: false,
	};
}

export function connectionsReducer(state: ConnectionsState, action: ConnectionsAction): ConnectionsState {
	const { connections, editingConnectionInfoId, isEditingConnectionInfoModalOpen } = state;

	switch (action.type) {
		case 'ConnectionsLoadStart':
			return { ...state, connections: { ...connections, status: 'loading' } };
		case 'ConnectionsRefreshStart':
			return { ...state, connections: { ...connections, status: 'refreshing' } };
		case 'ConnectionsLoadSuccess':
		// Loaded records are merged into the list instead of replacing it, so an open connection
		// keeps its status. Success also clears the error of an earlier failure.
		case 'ConnectionsRefreshSuccess': {
			const merged = mergeLoadedConnections(connections, action.connections);
			return { ...state, connections: { ...merged, status: 'ready', error: null } };
		}
		case 'ConnectionsLoadError':
		case 'ConnectionsRefreshError':
			// The items stay as they were, so after a failed refresh the user still sees the
			// connections known before.
			return { ...state, connections: { ...connections, status: 'error', error: action.error } };
		case 'ConnectionsImportFinish':
			// Status and error are left alone, since an import is neither a load nor a refresh.
			return { ...state, connections: mergeLoadedConnections(connections, action.connections) };

		case 'ConnectionAutoconnectCheck': {
			const { connectionInfo, isSaved } = action;
			// The flag matters beyond the list: prepareOptions gives the shared sign-in lock only
			// to items where it isn't set.
			const item = createConnectionItem(connectionInfo, { isAutoconnectInfo: !isSaved });
			return {
				...state,
				connections: upsertConnectionItem(connections, connectionInfo.id, item, { shallowMerge: true }),
			};
		}
		case 'ConnectionAttemptStart': {
			const { connectionInfo, options } = action;
			const { id } = connectionInfo;
			// Undefined for an id outside the list, which is why isNew is asked before known.info
			// is read.
			const known = connections.byId[id];
			// What was only tried out doesn't change what the list shows as saved.
			const isTriedOut = !options.forceSave && !isNew(known) && !isEqual(known.info, connectionInfo);
			// Example: a connection saved with server a is tried with server b. Without forceSave,
			// info stays a and attempted becomes b. With forceSave, info becomes b and an older
			// attempted is cleared. The same clearing happens for a new item or for unchanged
			// options.
			const record = isTriedOut ? { attempted: connectionInfo } : { info: connectionInfo, attempted: undefined };
			// The editor closes only if it shows this connection; one that is open on another id
			// stays open.
			return {
				...state,
				connections: upsertConnectionItem(
					connections,
					id,
					{ ...record, status: 'connecting', error: null },
					{ shallowMerge: true },
				),
				isEditingConnectionInfoModalOpen: isEditingConnectionInfoModalOpen && editingConnectionInfoId !== id,
			};
		}
		case 'ConnectionAttemptSuccess': {
			const { connectionId, opened } = action;
			const item = connections.byId[connectionId];
			// The item may have been removed while the attempt ran, and a late success must not
			// bring it back.
			if (!item) return state;
			// The user may have saved another address while this one was tried.
			const attempted = item.attempted ?? openedElsewhere(opened, item.info);
			// Example: 'wrong' is both saved and tried, so attempted is empty at first. If 'right'
			// is saved before the answer comes, opened ('wrong') now differs from info and is
			// recorded as attempted, so the item still tells which server is really open.
			const patch = { attempted, isBeingCreated: false, status: 'connected', error: null } as const;
			return { ...state, connections: upsertConnectionItem(connections, connectionId, patch) };
		}
		case 'ConnectionAttemptError': {
			// When no item is found for the id, a fresh auto-connect item takes its place, so that
			// the error has a record to be shown on.
			const item =
				connections.byId[action.connectionId ?? ''] ?? createConnectionItem(undefined, { isAutoconnectInfo: true });
			const { error, unsaved } = action;
			// What the attempt itself recorded wins; unsaved only fills the gap.
			const attempted = item.attempted ?? unsaved;
			const failed: ConnectionItem = { ...item, attempted, isBeingCreated: false, status: 'failed', error };
			return {
				...state,
				// The record stays the same one, or an editor that shows it would begin anew.
				connections: upsertConnectionItem(connections, item.info.id, failed, { shallowMerge: true }),
				// An open editor may hold what the user is typing for another connection.
				editingConnectionInfoId: isEditingConnectionInfoModalOpen ? editingConnectionInfoId : item.info.id,
			};
		}
		case 'Disconnect': {
			// The status before the change decides. Leaving an open connection drops attempted, so
			// the saved info shows again; leaving one that was still connecting or had failed
			// keeps it.
			const { status, attempted } = connections.byId[action.connectionId] ?? {};
			// An attempt that was given up is kept: the user may want to mend it.
			const patch = { status: 'disconnected', attempted: status === 'connected' ? undefined : attempted } as const;
			return { ...state, connections: upsertConnectionItem(connections, action.connectionId, patch) };
		}

		case 'CreateNewConnection':
			return editNewItem(state, connections.byId, true);
		case 'DuplicateConnection': {
			const { duplicateInfo, isAutoDuplicate } = action;
			// A manual copy starts as a draft with the editor open, and cancelling removes it
			// again. An automatic copy is no draft and leaves the editor closed.
			const item = createConnectionItem(duplicateInfo, { isBeingCreated: !isAutoDuplicate });
			return {
				connections: upsertConnectionItem(connections, duplicateInfo.id, item),
				editingConnectionInfoId: duplicateInfo.id,
				isEditingConnectionInfoModalOpen: !isAutoDuplicate,
			};
		}
		case 'EditConnection':
			// Opening the editor on an unknown id would leave it with nothing to show.
			if (!connections.byId[action.connectionId]) return state;
			return { ...state, editingConnectionInfoId: action.connectionId, isEditingConnectionInfoModalOpen: true };
		// Three outcomes: a draft is removed from the list, a finished attempt loses its record
		// and error, and an active one is left as it is, because attempted then describes what is
		// being tried or is open.
		case 'CancelEditConnection': {
			const { connectionId } = action;
			const item = connections.byId[connectionId];
			if (!item) return state;
			// An attempt that is over is forgotten with its error, which says nothing of what is saved.
			const isGivenUp = item.attempted && !isActive(item);
			const kept = isGivenUp
				? upsertConnectionItem(connections, connectionId, { attempted: undefined, error: null })
				: connections;
			return {
				...state,
				connections: item.isBeingCreated ? setItems(connections, omit(connections.byId, connectionId)) : kept,
				isEditingConnectionInfoModalOpen: isEditingConnectionInfoModalOpen && editingConnectionInfoId !== connectionId,
			};
		}
		case 'SaveEditedConnection': {
			// Example: 'wrong' is being tried when 'right' is saved. Clearing attempted leaves
			// just 'right' if the try fails, while a success puts 'wrong' back by comparing. A
			// connected item keeps its attempted, since no later answer would restore it.
			const { connectionId } = action;
			// The editor goes on with what was saved in it, not with what is still being tried.
			const isConnecting = connections.byId[connectionId]?.status === 'connecting';
			return {
				...state,
				connections: isConnecting
					? upsertConnectionItem(connections, connectionId, { attempted: undefined })
					: connections,
				isEditingConnectionInfoModalOpen: isEditingConnectionInfoModalOpen && editingConnectionInfoId !== connectionId,
			};
		}

		case 'ToggleFavoriteConnection': {
			const item = connections.byId[action.connectionId];
			if (!item) return state;
			// Just one field of info is given, without shallowMerge, so this relies on
			// upsertConnectionItem keeping the other fields.
			const info = { savedConnectionType: isFavorite(item) ? 'recent' : 'favorite' } as const;
			return { ...state, connections: upsertConnectionItem(connections, action.connectionId, { info }) };
		}
		case 'SaveConnectionInfo': {
			const info = action.connectionInfo;
			const item = connections.byId[info.id];
			if (!item) return state;
			// Whatever is saved now, the open connection leads to the same server as before.
			const { favorite, savedConnectionType } = info;
			// The star and colour belong to the connection and are copied onto the open record
			// too; the address stays that of the attempt.
			const tried = item.attempted && isActive(item) && { ...item.attempted, favorite, savedConnectionType };
			// The saved name is that of the other server.
			if (tried && openedElsewhere(tried, info))
				tried.favorite = { ...favorite, name: item.attempted?.favorite?.name ?? '' };
			// Without an attempted record, a connected item's old info is what is open, so it
			// moves to attempted if the new info leads elsewhere. An attempt that has failed is
			// dropped by the save.
			const attempted = tried || (item.status === 'connected' && openedElsewhere(item.info, info));
			// Clearing isBeingCreated keeps a later cancel from removing the item, and the last
			// `||` turns false into undefined.
			const patch = { info, isBeingCreated: false, isAutoconnectInfo: false, attempted: attempted || undefined };
			return { ...state, connections: upsertConnectionItem(connections, info.id, patch, { shallowMerge: true }) };
		}
		case 'UseConnection': {
			const info = action.connectionInfo;
			const item = connections.byId[info.id];
			if (!item) return state;
			// Unlike a save, this leaves isBeingCreated and isAutoconnectInfo untouched.
			const patch = { info, attempted: keepOpened(item, info) };
			return { ...state, connections: upsertConnectionItem(connections, info.id, patch, { shallowMerge: true }) };
		}
		case 'RemoveConnection': {
			const { connectionId } = action;
			if (!connections.byId[connectionId]) return state;
			const rest = omit(connections.byId, connectionId);
			// The editor always has something to show.
			if (editingConnectionInfoId === connectionId) return editNewItem(state, rest, false);
			return { ...state, connections: setItems(connections, rest) };
		}
		default:
			return state;
	}
}

/**
 * Takes byId apart from the state, so that RemoveConnection can pass a map that already lacks the
 * removed item.
 */
function editNewItem(state: ConnectionsState, byId: Record<string, ConnectionItem>, isOpen: boolean): ConnectionsState {
	const item = createConnectionItem(undefined, { isBeingCreated: true });
	return {
		connections: setItems(state.connections, { ...byId, [item.info.id]: item }),
		editingConnectionInfoId: item.info.id,
		isEditingConnectionInfoModalOpen: isOpen,
	};
}
