import type { ConnectionInfo } from '@gannet/connection-info';
import type { DataService } from '@gannet/data-service-types';
import { rememberUse } from './saved-connections';
import type { ConnectionsThunk } from './store';

/** Heartbeats that fail with these codes will go on failing. */
const nonRetryableErrorCodes: Record<string, string> = {
	3000: 'Unauthorized',
	3003: 'Forbidden',
	4004: 'Not Found',
	1008: 'Violated policy',
};

/** Gives the reason for which there is no use in trying again, or nothing when there may be. */
function findNonRetryableReason(message: string): string | undefined {
	const [, code = ''] = /code: (\d+),/.exec(message) ?? [];
	if (!Object.hasOwn(nonRetryableErrorCodes, code)) return undefined;
	const [, reason] = /code: \d+, reason: (.*?)\.?$/.exec(message) ?? [];
	return reason || nonRetryableErrorCodes[code];
}

/** Follows what a connection tells of itself, as long as it lasts. */
export const watchDataService =
	(info: ConnectionInfo, dataService: DataService): ConnectionsThunk =>
	(dispatch, _getState, { logger, notifications, preferences, updatedSecrets }) => {
		let isGivenUp = false;
		dataService.on('serverHeartbeatFailed', ({ failure }) => {
			const reason = findNonRetryableReason(failure.message);
			if (!reason || isGivenUp || !dataService.isConnected()) return;
			isGivenUp = true;
			notifications.openNonRetryableErrorToast(info, reason);
			dataService.disconnect();
		});

		dataService.on('writeUnconfirmed', reason => notifications.openUnconfirmedToast(info, reason));

		dataService.on('oidcAuthFailed', error => notifications.openSignInFailedToast(info, error));

		dataService.on('connectionInfoSecretsChanged', async () => {
			const secrets = await dataService.getUpdatedSecrets().catch(() => undefined);
			if (!secrets) return;
			updatedSecrets.set(info.id, secrets);
			if (!preferences.getPreferences().persistOIDCTokens) return;
			await dispatch(rememberUse(info.id, { secrets })).catch(error => logger.debug('failed to save tokens', error));
		});

		dataService.addReauthenticationHandler(async () => {
			if (!(await notifications.confirmReauthentication(info))) throw new Error('Reauthentication declined by user');
		});
	};
