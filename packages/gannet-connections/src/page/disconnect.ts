import { isActive } from './connections-list';
import { announce, type ConnectionsThunk } from './store';

const sessionKey = (id: string) => `CONNECTION_STATUS:${id}`;

/** Whether the user has closed the connection in this window. One that opens by itself stays closed after a reload. */
export function wasDisconnected(id: string): boolean {
	try {
		return sessionStorage.getItem(sessionKey(id)) === 'disconnected';
	} catch {
		return false;
	}
}

export function rememberDisconnect(id: string, isDisconnected: boolean): void {
	try {
		if (isDisconnected) sessionStorage.setItem(sessionKey(id), 'disconnected');
		else sessionStorage.removeItem(sessionKey(id));
	} catch {
		// Without that storage, the connection opens again after a reload.
	}
}

/** Ends a connection, or the attempt to make one. Its status stays as it is. */
export const closeConnection =
	(id: string): ConnectionsThunk =>
	(dispatch, getState, { dataServices, inFlightConnects, logger: { log, veltoLogId }, notifications, track }) => {
		const item = getState().connections.byId[id];
		log.info(veltoLogId(1_001_000_313), 'Connection UI', 'Initiating disconnect attempt');
		if (item && isActive(item)) {
			track('Connection Disconnected', {}, item.info);
			notifications.closeMaximumConnectionsToast();
		}
		notifications.closeConnectionToast(id);

		inFlightConnects.get(id)?.cancel();
		inFlightConnects.delete(id);
		dataServices
			.get(id)
			?.disconnect()
			.catch((error: Error) => {
				log.error(veltoLogId(1_001_000_314), 'Connection UI', 'Disconnect attempt failed', { error: error.message });
			});
		dataServices.delete(id);
		dispatch(announce('disconnected', id, item?.info));
	};

/** Ends a connection because the user wants it, and tells whether they still did when they heard what would get lost. */
export const disconnect =
	(connectionId: string): ConnectionsThunk<Promise<boolean>> =>
	async (dispatch, getState, { disconnectGuards }) => {
		if (getState().connections.byId[connectionId]?.status === 'connected') {
			for (const guard of disconnectGuards) if (!(await guard(connectionId))) return false;
		}
		rememberDisconnect(connectionId, true);
		dispatch(closeConnection(connectionId));
		dispatch({ type: 'Disconnect', connectionId });
		return true;
	};
