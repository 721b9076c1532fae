import {
	type ConnectionInfo,
	describeServer,
	findBorrowedCredentials,
	findRisks,
	getForcedAtStart,
} from '@gannet/connection-info';
import type { ConnectionsThunk } from './store';

const sessionKey = (id: string) => `CONNECTION_CONFIRMED:${id}`;

/**
 * Whether the connection may be used. The user is asked when it came from a file, and the server would get what doesn't
 * stand in it: whoever has written the file may have named a server of their own.
 */
export const confirmFirstUse =
	(info: ConnectionInfo, signal: AbortSignal): ConnectionsThunk<Promise<boolean>> =>
	async (_dispatch, getState, { notifications, preferences }) => {
		const { id, connectionOptions, isFromFile } = info;
		if (!isFromFile) return true;
		// The connection that the window was started with is saved nowhere: after each reload it comes from the file again.
		const isGiven = getState().connections.byId[id]?.isAutoconnectInfo;
		const forced = isGiven ? await getForcedAtStart(preferences) : preferences.getPreferences().forceConnectionOptions;
		const credentials = findBorrowedCredentials(connectionOptions, forced);
		if (!credentials || !findRisks(connectionOptions, forced).length) return true;
		const server = describeServer(connectionOptions);
		const question = `${server}: ${credentials}`;
		if (isGiven && preferences.getPreferences().trustedConnectionString) return true;
		if (isGiven && sessionStorage.getItem(sessionKey(id)) === question) return true;
		const isConfirmed = await notifications.confirmFirstUse(server, credentials, signal);
		if (isGiven && isConfirmed) sessionStorage.setItem(sessionKey(id), question);
		return isConfirmed;
	};
