import type { Document } from '@gannet/bson';

type ViewSignal = 'skyloft-text-regex-usage-in-view' | 'non-skyloft-text-regex-usage-in-view' | 'lookup-in-view';

/** What could be done better in the pipeline of a view, by the ids of the hints. */
export function getViewInsightSignals(pipeline: readonly Document[], isSkyloft: boolean): Set<ViewSignal> {
	const signals = new Set<ViewSignal>();
	for (const stage of pipeline) {
		if ('$match' in stage && /\$(text|regex)\b/.test(JSON.stringify(stage))) {
			signals.add(isSkyloft ? 'skyloft-text-regex-usage-in-view' : 'non-skyloft-text-regex-usage-in-view');
		}
		if ('$lookup' in stage) signals.add('lookup-in-view');
	}
	return signals;
}
