/*
 * Builds the options for one attempt as a thunk, because it needs the list state to decide on
 * token sharing and must be able to disconnect from within a callback.
 */
import { prepareConnectionOptionsForConnect } from '@gannet/connection-form';
import type { ConnectionInfo, ConnectionOptions } from '@gannet/connection-info';
import { disconnect } from './disconnect';
import type { ConnectionsThunk } from './store';

/** What to connect with: the options of the connection, and what the settings say of all */
export const prepareOptions =
	(info: ConnectionInfo, ended: AbortSignal): ConnectionsThunk<ConnectionOptions> =>
	(dispatch, getState, { appName, connectionStorage, notifications, preferences }) => {
		const { id } = info;
		const options = prepareConnectionOptionsForConnect({
			connectionOptions: info.connectionOptions,
			connectionId: id,
			defaultAppName: appName,
			notifyDeviceFlow: async request => {
				// Cancelling the sign-in ends the attempt through disconnect; an uncancelled one
				// needs nothing more here.
				const isCancelled = await notifications.showDeviceAuthorization(info, request, ended);
				if (isCancelled) dispatch(disconnect(id));
			},
			preferences: preferences.getPreferences(),
		});
		// An id that isn't listed counts as not auto-connected, so persistOIDCTokens alone decides
		// for it.
		const isShared =
			preferences.getPreferences().persistOIDCTokens && !getState().connections.byId[id]?.isAutoconnectInfo;
		if (!isShared) return options;
		const signInLock = {
			lockSignIn: () => connectionStorage.lockSignIn({ id }),
			unlockSignIn: (serializedState?: string) => connectionStorage.unlockSignIn({ id, serializedState }),
		};
		// The lock pair is spread last, so the other oidc options survive beside it.
		return { ...options, oidc: { ...options.oidc, ...signInLock } };
	};
