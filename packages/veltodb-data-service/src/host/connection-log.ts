/*
 * Writes the events of one client to the log, under the id of its data service.
 * createConnectionLog fixes the level and the connection, and logClientEvents maps driver events
 * to lines, with a filter that holds back heartbeats that say nothing new.
 */
import type { VeltoClient } from '@gannet/driver/host';
import { type Logger, veltoLogId } from '@gannet/gannet-logging';

type Write = (id: number, message: string, attributes?: object) => void;

/** The log of one data service. Its lines say which one they belong to. */
export type ConnectionLog = Record<'debug' | 'info' | 'warn' | 'error', Write>;

export function createConnectionLog({ log }: Logger, connectionId: number): ConnectionLog {
	const createWrite =
		(level: keyof ConnectionLog): Write =>
		(id, message, attributes) =>
			log[level](veltoLogId(id), `Connection ${connectionId}`, message, attributes);
	return {
		debug: createWrite('debug'),
		info: createWrite('info'),
		warn: createWrite('warn'),
		error: createWrite('error'),
	};
}

/** Writes down what a client tells of its servers and commands. */
export function logClientEvents(client: VeltoClient, log: ConnectionLog): void {
	// Made once per client, because the filter remembers what it has logged.
	const isNews = createHeartbeatFilter();
	client
		.on('serverDescriptionChanged', ({ address, previousDescription, newDescription }) =>
			log.info(1_001_000_018, 'Server description changed', {
				address,
				error: newDescription.error?.message ?? null,
				previousType: previousDescription.type,
				newType: newDescription.type,
			}),
		)
		.on('serverOpening', ({ address }) => log.info(1_001_000_019, 'Server opening', { address }))
		.on('serverClosed', ({ address }) => log.info(1_001_000_020, 'Server closed', { address }))
		.on('close', () => log.info(1_001_000_315, 'Client is closed'))
		.on('serverHeartbeatSucceeded', ({ connectionId, duration }) => {
			// Successes and failures go through the same filter, so a change from one to the other
			// is logged whatever the duration.
			if (!isNews(connectionId, duration, false)) return;
			log.debug(1_001_000_022, 'Server heartbeat succeeded', { connectionId, duration });
		})
		.on('serverHeartbeatFailed', ({ connectionId, duration, failure }) => {
			if (!isNews(connectionId, duration, true)) return;
			log.warn(1_001_000_023, 'Server heartbeat failed', { connectionId, duration, failure: failure.message });
		})
		.on('commandSucceeded', ({ address, connectionId: serverConnectionId, duration, commandName }) =>
			log.debug(1_001_000_029, 'Driver command succeeded', { address, serverConnectionId, duration, commandName }),
		)
		.on('commandFailed', ({ address, connectionId: serverConnectionId, duration, commandName, failure }) =>
			log.debug(1_001_000_030, 'Driver command failed', {
				address,
				serverConnectionId,
				duration,
				commandName,
				failure: failure.message,
			}),
		);
}

/** Lets a steady deployment write one line for each server, and not one for each heartbeat. */
function createHeartbeatFilter() {
	const logged = new Map<string, { duration: number; hasFailed: boolean }>();
	return (connectionId: string, duration: number, hasFailed: boolean): boolean => {
		const last = logged.get(connectionId);
		// Durations below 200 count as 200, so that 5 and 150 are alike. After a logged 200, a
		// heartbeat of 450 gives 2.25 and is news; after that, 210 gives about 0.47 and is news
		// again.
		const ratio = Math.max(duration, 200) / Math.max(last?.duration ?? 0, 200);
		// The first heartbeat of a connection is news, because undefined differs from both true
		// and false.
		const isNews = last?.hasFailed !== hasFailed || ratio >= 2 || ratio <= 0.5;
		// Stores logged heartbeats only, so a slow drift still shows: after 300, a 450 is held
		// back at 1.5, but 600 is compared with 300 and logged at 2.
		if (isNews) logged.set(connectionId, { duration, hasFailed });
		return isNews;
	};
}
