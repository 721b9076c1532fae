import { createServiceLocator } from '@gannet/gannet-app-registry';

type EventProperties = Record<string, unknown>;

/** Records a usage event. A function that gives the properties runs only when the event is sent. */
export type TrackFunction = (
	event: string,
	properties?: EventProperties | (() => EventProperties | Promise<EventProperties>),
	connectionInfo?: { id: string },
) => void;

/** This edition collects no usage statistics: every event ends here. */
export const track: TrackFunction = () => {};

export const useTelemetry = (): TrackFunction => track;

/** Hands a plugin its `track`. */
export const telemetryLocator = createServiceLocator(useTelemetry, 'telemetryLocator');

/** Records an event when a component appears and whenever one of the dependencies changes. */
export const useTrackOnChange: (
	callback: (track: TrackFunction) => void,
	dependencies: unknown[],
	options?: { skipOnMount: boolean },
) => void = () => {};
