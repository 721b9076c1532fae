/*
 * Picks at most one performance hint for a stage from its operator, its text and the kind of
 * deployment, and shows it only if the preference for insights is on.
 */
import { type InsightSignal, PerformanceSignals, SignalPopover } from '@gannet/gannet-components/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { ON_PREM } from '@gannet/query-vocabulary';
import type { StageItem } from '../state/cards';
import { type AggregationsState, aggregationsStore } from '../state/store';

/** A hint at what makes a stage slow, which its text alone tells. */
function getStageInsight(
	{ stageOperator, value }: StageItem,
	{ env, isSearchIndexesSupported }: AggregationsState,
): InsightSignal | undefined {
	if (stageOperator === '$lookup') return PerformanceSignals.get('lookup-in-stage');
	// The word boundary lets `$regex` match but not `$regexMatch`, where a letter follows. The
	// text is searched as it stands, without parsing, so the operator is found at any depth and in
	// a body that is still incomplete.
	if (stageOperator !== '$match' || !/\$(text|regex)\b/.test(value)) return;
	if (env === ON_PREM) return PerformanceSignals.get('non-skyloft-text-regex-usage-in-stage');
	return PerformanceSignals.get(
		isSearchIndexesSupported
			? 'skyloft-with-search-text-regex-usage-in-stage'
			: 'skyloft-without-search-text-regex-usage-in-stage',
	);
}

export function StageInsight({ card }: { card: StageItem }) {
	const isShown = usePreference('showInsights');
	const signal = aggregationsStore.useSelector(state => getStageInsight(card, state));
	return isShown && signal && <SignalPopover signals={signal} />;
}
