import { windowEndpoint } from '@gannet/ferrule-ipc';
import { createLogger, type Logger } from '@gannet/gannet-logging';

export type EventProperties = Record<string, unknown>;

export interface UsageEvent {
	event: string;
	properties: EventProperties;
}

/** The message that brings an event of a window to the main process */
export const usageEventName = 'gannet:track';

/** Records a usage event. A function that gives the properties runs only when the event is sent. */
export type TrackFunction = (
	event: string,
	properties?: EventProperties | (() => EventProperties | Promise<EventProperties>),
	connectionInfo?: { id: string },
) => void;

interface TrackOptions {
	sendTrack: (event: string, properties: EventProperties) => void;
	/** Without them, whoever gets the events decides what becomes of them. */
	preferences?: { getPreferences(): { trackUsageStatistics?: boolean } };
	logger?: Logger;
}

/** The function never fails, and costs its caller nothing. */
export function createTrack({
	sendTrack,
	preferences,
	logger = createLogger('GANNET-TELEMETRY'),
}: TrackOptions): TrackFunction {
	const { log, veltoLogId, debug } = logger;
	const record = async (...[event, properties, connectionInfo]: Parameters<TrackFunction>) => {
		if (preferences?.getPreferences().trackUsageStatistics === false) return;
		let computed: EventProperties | undefined;
		try {
			computed = typeof properties === 'function' ? await properties() : properties;
		} catch (error) {
			sendTrack('Error Fetching Attributes', { event_name: event });
			log.error(veltoLogId(1_001_000_190), 'Telemetry', 'Error computing event properties for telemetry', {
				event,
				error: (error as Error).stack,
			});
			return;
		}
		sendTrack(event, { ...computed, ...(connectionInfo && { connection_id: connectionInfo.id }) });
	};
	return (...args) => queueMicrotask(() => record(...args).catch(error => debug('track failed', error)));
}

/** Sends the events of a window's page or host to the main process. */
export const createIpcTrack = (preferences?: TrackOptions['preferences']) =>
	createTrack({
		sendTrack: (event, properties) => windowEndpoint?.callQuiet(usageEventName, { event, properties }),
		preferences,
	});

let trackHere: TrackFunction = () => {};

/** Each process states once, at its start, what becomes of its events. Until then there are none. */
export function recordUsageWith(track: TrackFunction): void {
	trackHere = track;
}

export const track: TrackFunction = (...args) => trackHere(...args);
