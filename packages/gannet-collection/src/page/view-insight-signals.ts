import type { Document } from '@gannet/bson';

/** What could be done better in the pipeline of a view, by the ids of the hints. */
export function getViewInsightSignals(pipeline: readonly Document[], isSkyloft: boolean): Set<string> {
	const signals = new Set<string>();
	for (const stage of pipeline) {
		if ('$match' in stage && /\$(text|regex)\b/.test(JSON.stringify(stage))) {
			signals.add(isSkyloft ? 'skyloft-text-regex-usage-in-view' : 'non-skyloft-text-regex-usage-in-view');
		}
		if ('$lookup' in stage) signals.add('lookup-in-view');
	}
	return signals;
}
