import type { AggregationsThunk } from './store';

/** Records a usage event of the tab's connection. */
export const trackEvent =
	(name: string, properties: Record<string, unknown> = {}): AggregationsThunk =>
	(_dispatch, _getState, { track }) =>
		track(name, properties);
