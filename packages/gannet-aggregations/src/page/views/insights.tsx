/*
 * Chooses at most one performance hint for the pipeline or for a stage and shows it in a popover.
 * The pipeline's hint rests on what the store knows of a collection scan, a stage's on its
 * operator and text. Both pass through one component, which applies the user's preference and adds
 * a button action where a dialog can help.
 */
import { useCanCreateIndex } from '@gannet/gannet-collection/page';
import { type InsightSignal, PerformanceSignals, SignalPopover } from '@gannet/gannet-components/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { ON_PREM } from '@gannet/query-vocabulary';
import type { StageItem } from '../state/cards';
import { type IndexDialog, openIndexDialog } from '../state/insights';
import { type AggregationsState, aggregationsStore } from '../state/store';

const { useDispatch, useSelector } = aggregationsStore;

/** The dialogs that help with a hint. */
const dialogs: { readonly [id: string]: IndexDialog } = {
	'aggregation-executed-without-index': 'open-create-index-modal',
	'skyloft-with-search-text-regex-usage-in-stage': 'open-create-search-index-modal',
};

function Insight({ signal }: { signal: InsightSignal | undefined }) {
	const dispatch = useDispatch();
	const isShown = usePreference('showInsights');
	const canCreate = useCanCreateIndex();
	if (!isShown || !signal) return;
	// This is false without the right to create an index, and undefined for hints outside the
	// table, such as the one for $lookup. Either way the popover gets no action.
	const dialog = canCreate && dialogs[signal.id];
	const onPrimaryActionButtonClick = dialog ? () => dispatch(openIndexDialog(dialog)) : undefined;
	return <SignalPopover signals={{ ...signal, onPrimaryActionButtonClick }} />;
}

/** A hint that the server has to read the whole collection. */
export function PipelineInsight() {
	const isCollectionScan = useSelector(state => state.insights.isCollectionScan);
	return (
		<Insight signal={isCollectionScan ? PerformanceSignals.get('aggregation-executed-without-index') : undefined} />
	);
}

function getStageInsight(
	{ stageOperator, value }: StageItem,
	{ env, isSearchIndexesSupported }: AggregationsState,
): InsightSignal | undefined {
	if (stageOperator === '$lookup') return PerformanceSignals.get('lookup-in-stage');
	// The raw text is searched, so a mention inside a string counts too. The word boundary lets
	// "$regex" match but not "$regexMatch".
	if (stageOperator !== '$match' || !/\$(text|regex)\b/.test(value)) return;
	// Search indexes matter only beyond this point: on-premises servers get their own hint whether
	// or not such indexes are supported.
	if (env === ON_PREM) return PerformanceSignals.get('non-skyloft-text-regex-usage-in-stage');
	return PerformanceSignals.get(
		isSearchIndexesSupported
			? 'skyloft-with-search-text-regex-usage-in-stage'
			: 'skyloft-without-search-text-regex-usage-in-stage',
	);
}

/** A hint at what makes a stage slow, which its text alone tells. */
export function StageInsight({ card }: { card: StageItem }) {
	return <Insight signal={useSelector(state => getStageInsight(card, state))} />;
}
