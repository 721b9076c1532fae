import { type ConnectionInfo, getConnectionTitle, withLatestUse } from '@gannet/connection-info';
import type { ConnectionStorage, ConnectionUse } from '@gannet/connection-storage';
import { ConnectionString } from '@gannet/connection-string';
import { confirmReplacement, tellOfUnreadable } from '@gannet/gannet-components/page';
import merge from 'lodash/merge';
import omit from 'lodash/omit';
import { isFavorite, isNew } from './connections-list';
import { disconnect } from './disconnect';
import type { ConnectionsThunk } from './store';

export const loadConnections =
	(): ConnectionsThunk<Promise<void>> =>
	async (dispatch, getState, { connectionStorage, onFailToLoadConnections }) => {
		if (getState().connections.status !== 'initial') return;
		dispatch({ type: 'ConnectionsLoadStart' });
		try {
			dispatch({ type: 'ConnectionsLoadSuccess', connections: await connectionStorage.loadAll() });
			await tellOfUnreadable(['connection', 'connections'], () => connectionStorage.findUnreadable());
		} catch (error) {
			dispatch({ type: 'ConnectionsLoadError', error: error as Error });
			onFailToLoadConnections?.(error as Error);
		}
	};

export const refreshConnections =
	(): ConnectionsThunk<Promise<void>> =>
	async (dispatch, getState, { connectionStorage }) => {
		if (!['ready', 'error'].includes(getState().connections.status)) return;
		dispatch({ type: 'ConnectionsRefreshStart' });
		try {
			dispatch({ type: 'ConnectionsRefreshSuccess', connections: await connectionStorage.loadAll() });
		} catch (error) {
			dispatch({ type: 'ConnectionsRefreshError', error: error as Error });
		}
	};

/** Fails like the storage. What was saved before a failure is shown all the same. */
export const importConnections =
	(file: Parameters<ConnectionStorage['importConnections']>[0]): ConnectionsThunk<Promise<void>> =>
	async (dispatch, _getState, { connectionStorage }) => {
		try {
			await connectionStorage.importConnections(file);
		} finally {
			dispatch({ type: 'ConnectionsImportFinish', connections: await connectionStorage.loadAll() });
		}
	};

/**
 * Notes what a connection has brought, in its record as that is by now: another window may have changed it, or deleted it
 * for good.
 */
export const rememberUse =
	(id: string, use: ConnectionUse): ConnectionsThunk<Promise<void>> =>
	async (dispatch, getState, { connectionStorage }) => {
		const getItem = () => getState().connections.byId[id];
		// The connection that the window was started with only lasts as long as the window.
		const saved = getItem()?.isAutoconnectInfo ? undefined : await connectionStorage.update({ id, ...use });
		const item = getItem();
		if (!item) return;
		const changes = { lastUsed: use.lastUsed, connectionOptions: use.secrets };
		const { editingConnectionInfoId, isEditingConnectionInfoModalOpen } = getState();
		// The list keeps what an open editor began with, or saving that would undo the changes of others unasked.
		const isEdited = isEditingConnectionInfoModalOpen && editingConnectionInfoId === id;
		const connectionInfo = saved && !isEdited ? saved : merge({}, item.info, changes);
		dispatch({ type: 'UseConnection', connectionInfo });
	};

/** Fulfils with whether it is saved; the user is told when it isn't. */
export const saveConnectionInfo =
	(edited: ConnectionInfo): ConnectionsThunk<Promise<boolean>> =>
	async (dispatch, getState, { connectionStorage, logger, notifications, track }) => {
		const item = getState().connections.byId[edited.id];
		let info = withLatestUse(edited, item?.info);
		notifications.closeSaveFailedToast(info.id);
		try {
			new ConnectionString(info.connectionOptions.connectionString); // what can't be read can't be used either
			info = (await connectionStorage.save({ connectionInfo: info })) ?? info;
		} catch (error) {
			logger.debug(`error saving connection with id ${info.id}`, error);
			notifications.openSaveFailedToast(info, error as Error);
			return false;
		}
		if (isNew(item)) track('Connection Created', { color: info.favorite?.color }, info);
		dispatch({ type: 'SaveConnectionInfo', connectionInfo: info });
		return true;
	};

export const createNewConnection = (): ConnectionsThunk => (dispatch, getState) => {
	if (!getState().isEditingConnectionInfoModalOpen) dispatch({ type: 'CreateNewConnection' });
};

/** What was listed while the keyring was locked may have its passwords by now. */
const findMissingSecrets =
	(id: string): ConnectionsThunk<Promise<void>> =>
	async (dispatch, getState, { connectionStorage }) => {
		if (!getState().connections.byId[id]?.info.lacksSecrets) return;
		const saved = await connectionStorage.load({ id });
		if (saved) dispatch({ type: 'UseConnection', connectionInfo: saved });
	};

export const editConnection =
	(connectionId: string): ConnectionsThunk<Promise<void>> =>
	async (dispatch, getState) => {
		await dispatch(findMissingSecrets(connectionId));
		if (!getState().isEditingConnectionInfoModalOpen) dispatch({ type: 'EditConnection', connectionId });
	};

/** What the user has written, without what has come of the connection's use. In files there is no undefined. */
const getOwnFields = ({ connectionOptions: { oidc, ...options }, ...info }: ConnectionInfo): object =>
	JSON.parse(JSON.stringify({ ...omit(info, 'lastUsed', 'isFromFile'), options, oidc: omit(oidc, 'serializedState') }));

/** Whether what is saved may go. Another window may have changed it since the editor has shown it. */
export const confirmOverwriting =
	(edited: ConnectionInfo): ConnectionsThunk<Promise<boolean>> =>
	async (_dispatch, getState, { connectionStorage }) => {
		const known = getState().connections.byId[edited.id]?.info;
		// A connection without its secrets is saved unasked: nobody can tell whether it has changed.
		if (!known || known.lacksSecrets) return true;
		return confirmReplacement({
			known: getOwnFields(known),
			wanted: getOwnFields(edited),
			async read() {
				const saved = await connectionStorage.load({ id: edited.id });
				return saved && !saved.lacksSecrets ? getOwnFields(saved) : undefined;
			},
			question: {
				title: `Overwrite ${getConnectionTitle(known)}?`,
				description:
					'The connection was changed in another window since you began to edit it. That change would be lost.',
				buttonText: 'Overwrite',
			},
		});
	};

/** Closes the editor once the connection is saved. */
export const saveEditedConnection =
	(info: ConnectionInfo): ConnectionsThunk<Promise<void>> =>
	async dispatch => {
		if (!(await dispatch(confirmOverwriting(info)))) return;
		if (await dispatch(saveConnectionInfo(info))) dispatch({ type: 'SaveEditedConnection', connectionId: info.id });
	};

export const cancelEditConnection = (connectionId: string) => ({ type: 'CancelEditConnection', connectionId }) as const;

const parseName = (name: string): { base: string; count: number } => {
	const [, base = name, count = 0] = /^(.+?)(?:\s\((\d+)\))?$/s.exec(name) ?? [];
	return { base, count: Number(count) };
};

/** Opens the editor with a copy, or saves that at once. */
export const duplicateConnection =
	(id: string, { autoDuplicate = false } = {}): ConnectionsThunk<Promise<void>> =>
	async (dispatch, getState) => {
		// Missing secrets are fetched first: the copy can't get them later, as the original does.
		await dispatch(findMissingSecrets(id));
		const { connections, isEditingConnectionInfoModalOpen } = getState();
		const original = connections.byId[id]?.info;
		if (!original || isEditingConnectionInfoModalOpen) return;

		const { base, count } = parseName(original.favorite?.name || getConnectionTitle(original));
		const taken = Object.values(connections.byId)
			.map(({ info }) => parseName(info.favorite?.name ?? ''))
			.filter(name => name.base === base)
			.map(name => name.count);
		const name = `${base} (${Math.max(count, ...taken) + 1})`;
		const duplicateInfo: ConnectionInfo = {
			// Two connections with the same tokens would make the identity provider revoke them.
			...omit(original, 'lacksSecrets', 'lastUsed', 'connectionOptions.oidc.serializedState'),
			id: crypto.randomUUID(),
			favorite: { ...original.favorite, name },
		};
		dispatch({ type: 'DuplicateConnection', duplicateInfo, isAutoDuplicate: autoDuplicate });
		if (autoDuplicate) await dispatch(saveConnectionInfo(duplicateInfo));
	};

export const toggleFavoritedConnectionStatus =
	(connectionId: string): ConnectionsThunk<Promise<void>> =>
	async (dispatch, getState, { connectionStorage }) => {
		const getInfo = () => getState().connections.byId[connectionId]?.info;
		const before = getInfo();
		dispatch({ type: 'ToggleFavoriteConnection', connectionId });
		const savedConnectionType = getInfo()?.savedConnectionType;
		if (!before) return;
		// The latest record is written back: another window may have changed the rest of it.
		const latest = (await connectionStorage.load({ id: connectionId })) ?? before;
		const isSaved = await dispatch(saveConnectionInfo({ ...latest, savedConnectionType }));
		if (!isSaved) dispatch({ type: 'UseConnection', connectionInfo: latest });
	};

/** Disconnects and deletes a connection. One that can't be deleted stays in the list, and the user is told. */
const deleteConnection =
	(connectionId: string): ConnectionsThunk<Promise<void>> =>
	async (dispatch, getState, { connectionStorage, notifications, track }) => {
		const info = getState().connections.byId[connectionId]?.info;
		if (!info || !(await dispatch(disconnect(connectionId)))) return;
		notifications.closeRemoveFailedToast(connectionId);
		try {
			await connectionStorage.delete({ id: connectionId });
		} catch (error) {
			notifications.openRemoveFailedToast(info, error as Error);
			return;
		}
		dispatch({ type: 'RemoveConnection', connectionId });
		track('Connection Removed', {}, info);
	};

export const removeConnection =
	(connectionId: string): ConnectionsThunk<Promise<void>> =>
	async (dispatch, getState, { notifications }) => {
		const info = getState().connections.byId[connectionId]?.info;
		if (info && (await notifications.confirmRemoval([info]))) await dispatch(deleteConnection(connectionId));
	};

export const removeAllRecentConnections =
	(): ConnectionsThunk<Promise<void>> =>
	async (dispatch, getState, { notifications }) => {
		const items = Object.values(getState().connections.byId).filter(item => !isFavorite(item));
		const recent = items.map(({ info }) => info);
		if (!recent.length || !(await notifications.confirmRemoval(recent))) return;
		for (const { id } of recent) await dispatch(deleteConnection(id));
	};
