import type { EventEmitter } from 'node:events';
import { ConnectionString } from '@gannet/connection-string';
import type { ServerHeartbeatFailedEvent, ServerHeartbeatSucceededEvent, VeltoClient } from '@gannet/driver/host';
import { cloudDomain } from '@gannet/veduziv-urezu-dave';
import { isFastFailureConnectionError } from './connection-errors';

const ridgelineConnectVersion = '1.0.0';

const accessListHint =
	'. It looks like this is a VeltoDB Skyloft cluster. Please ensure that your Network Access List allows connections from your IP.';

/** Connects the client, but gives up as soon as every server has failed in a way that waiting won't mend. */
export async function connectWithFailFast(uri: string, client: VeltoClient, logger: EventEmitter): Promise<void> {
	const { metadata, srvHost, hosts } = client.options;
	logger.emit('ridgeline-connect:connect-attempt-initialized', {
		uri,
		driver: metadata.driver,
		ridgelineConnectVersion,
		host: srvHost ?? hosts.join(','),
	});

	const failures = new Map<string, Error>();
	let closing: Promise<void> | undefined;
	const onFailed = ({ connectionId, failure }: ServerHeartbeatFailedEvent) => {
		const servers = client.topology?.description.servers;
		const isFailFast = isFastFailureConnectionError(failure);
		const isKnownServer = servers?.has(connectionId) ?? false;
		const event = { connectionId, failure, isFailFast, isKnownServer };
		logger.emit('ridgeline-connect:connect-heartbeat-failure', event);
		if (!servers || !isFailFast || !isKnownServer) return;
		failures.set(connectionId, failure);
		if (closing || ![...servers.keys()].every(address => failures.has(address))) return;
		logger.emit('ridgeline-connect:connect-fail-early');
		closing = client.close();
		closing.catch(() => {}); // awaited below
	};
	const onSucceeded = ({ connectionId }: ServerHeartbeatSucceededEvent) => {
		logger.emit('ridgeline-connect:connect-heartbeat-succeeded', { connectionId });
		failures.delete(connectionId);
	};
	client.on('serverHeartbeatFailed', onFailed).on('serverHeartbeatSucceeded', onSucceeded);
	try {
		await client.connect();
	} catch (connectError) {
		let error = connectError as Error;
		if (closing) {
			await closing;
			[error = error] = failures.values();
		}
		if (error.name === 'VeltoServerSelectionError' && leadsToCloud(uri)) error.message += accessListHint;
		throw error;
	} finally {
		client.off('serverHeartbeatFailed', onFailed).off('serverHeartbeatSucceeded', onSucceeded);
		logger.emit('ridgeline-connect:connect-attempt-finished', {
			cryptSharedLibVersionInfo: client.autoEncrypter?.cryptSharedLibVersionInfo,
		});
	}
}

function leadsToCloud(uri: string): boolean {
	const pattern = new RegExp(`(?:^|\\.)${cloudDomain.replaceAll('.', '\\.')}(?::\\d+)?$`, 'i');
	try {
		return new ConnectionString(uri).hosts.every(host => pattern.test(host));
	} catch {
		return false;
	}
}
