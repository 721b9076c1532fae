import type { ConnectionInfo } from '@gannet/connection-info';
import type { ConnectionStorage } from '@gannet/connection-storage';
import isEqual from 'lodash/isEqual';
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
			const connectionInfo = await findConnection(connectionStorage);
			if (!connectionInfo) return;
			// A saved connection is still one when a window is opened for it.
			const isSaved = isEqual(await connectionStorage.load({ id: connectionInfo.id }), connectionInfo);
			dispatch({ type: 'ConnectionAutoconnectCheck', connectionInfo, isSaved });
			// The user may open it again.
			if (doNotReconnectDisconnected && wasDisconnected(connectionInfo.id)) return;
			await dispatch(connect(connectionInfo));
		} catch (error) {
			dispatch(connectionAttemptFailed(null, error as Error));
		}
	};
