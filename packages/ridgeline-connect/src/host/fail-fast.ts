import type { EventEmitter } from 'node:events';
import { ConnectionString } from '@gannet/connection-string';
import { VeltoNetworkError } from '@gannet/driver';
import type {
	ServerHeartbeatFailedEvent,
	ServerHeartbeatSucceededEvent,
	TopologyDescription,
	VeltoClient,
} from '@gannet/driver/host';
import { cloudDomain } from '@gannet/veduziv-urezu-dave';
import { isFastFailureConnectionError, isInternalTLSAlert, isTLSError } from './connection-errors';

const ridgelineConnectVersion = '1.0.0';

const accessListHint =
	'. It looks like this is a VeltoDB Skyloft cluster. Please ensure that your Network Access List allows connections from your IP.';
const secondariesHint =
	'. No primary can be reached. With the read preference "Primary Preferred" the other members can be read.';

/** Connects the client, but gives up as soon as every server has failed in a way that waiting won't mend. */
export async function connectWithFailFast(uri: string, client: VeltoClient, logger: EventEmitter): Promise<void> {
	const { metadata, srvHost, hosts } = client.options;
	logger.emit('ridgeline-connect:connect-attempt-initialized', {
		uri,
		driver: metadata.driver,
		ridgelineConnectVersion,
		host: srvHost ?? hosts.join(','),
	});

	const [typedHost] = hosts.length === 1 && !uri.startsWith('veltodb+srv:') ? hosts.map(String) : [];
	/** How the typed host calls itself, until it has been reached under that name, too. */
	let ownName: string | undefined;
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
	const onSucceeded = ({ connectionId, reply }: ServerHeartbeatSucceededEvent) => {
		logger.emit('ridgeline-connect:connect-heartbeat-succeeded', { connectionId });
		if (connectionId === typedHost) ownName = reply.me?.toLowerCase();
		if (connectionId === ownName) ownName = undefined;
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
		const { reason } = error as { reason?: TopologyDescription };
		const isTriedByOwnName = ownName && (closing ? failures : reason?.servers)?.has(ownName);
		if (isTriedByOwnName && !isTLSError(error)) {
			throw new VeltoNetworkError(
				`The server calls itself ${ownName}, which can't be reached from here. Turn on 'Direct Connection' to use ${typedHost} alone.`,
				{ cause: error },
			);
		}
		const isLockedOut = error.name === 'VeltoServerSelectionError' || isInternalTLSAlert(error);
		if (reason?.hasDataBearingServers) {
			const { mode = 'primary' } = client.options.readPreference ?? {};
			if (mode === 'primary') error.message = error.message.replace(/\.?$/, secondariesHint);
		} else if (isLockedOut && leadsToCloud(uri)) error.message = error.message.trimEnd() + accessListHint;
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
