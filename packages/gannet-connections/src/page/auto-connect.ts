import type { ConnectionInfo } from '@gannet/connection-info';
import { autoConnectionId, type ConnectionStorage } from '@gannet/connection-storage';
import { connect, connectionAttemptFailed } from './connect';
import { wasDisconnected } from './disconnect';
import type { ConnectionsThunk } from './store';

/** Finds the connection that the window is to open by itself, if any. */
export type AutoConnectSource = (storage: ConnectionStorage) => Promise<ConnectionInfo | undefined>;

export const autoConnect =
	(findConnection: AutoConnectSource, doNotReconnectDisconnected = false): ConnectionsThunk<Promise<void>> =>
	async (dispatch, _getState, { connectionStorage, logger: { log, veltoLogId } }) => {
		log.info(veltoLogId(1_001_000_160), 'Connection Store', 'Performing automatic connection attempt');
		try {
			const found = await findConnection(connectionStorage);
			if (!found) return;
			const id = found.id === autoConnectionId ? getOwnConnectionId() : found.id;
			const saved = id === found.id ? found : await connectionStorage.load({ id });
			// The editor would add `favorite`: the connection may be saved as it is.
			const connectionInfo = saved ?? { favorite: { name: '' }, ...found, id };
			dispatch({ type: 'ConnectionAutoconnectCheck', connectionInfo, isSaved: saved !== undefined });
			// What the user has closed stays closed; it can be opened again.
			if (doNotReconnectDisconnected && wasDisconnected(id)) return;
			await dispatch(connect(connectionInfo));
		} catch (error) {
			dispatch(connectionAttemptFailed(null, error as Error));
		}
	};

/** The id of a connection that only this window has. After a reload it is the same, and the user may have saved it. */
function getOwnConnectionId(): string {
	const key = 'OWN_CONNECTION_ID';
	const id = sessionStorage.getItem(key) ?? crypto.randomUUID();
	sessionStorage.setItem(key, id);
	return id;
}
