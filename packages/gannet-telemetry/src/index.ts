/*
 * Gathers the parts of telemetry that other packages import, and offers `track` both as a hook and
 * as a service locator.
 */
import { createServiceLocator } from '@gannet/gannet-app-registry';
import { type TrackFunction, track } from './track';

export {
	type ConnectionDescriber,
	type ConnectionDescription,
	connectionDescriberName,
} from './connection-describer';
export {
	createIpcTrack,
	createTrack,
	type EventProperties,
	recordUsageWith,
	type TrackFunction,
	track,
	type UsageEvent,
	usageEventName,
} from './track';

/**
 * It returns the same function at each render, so effects may list it as a dependency without
 * running again.
 */
export const useTelemetry = (): TrackFunction => track;

/** Hands a plugin its `track`. */
export const telemetryLocator = createServiceLocator(useTelemetry, 'telemetryLocator');
