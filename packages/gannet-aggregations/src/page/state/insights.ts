import { ExplainPlan } from '@gannet/gannet-explain-plan';
import { abortableWait } from '@gannet/gannet-utils';
import { isOutputStage, stageOperatorOf } from '../pipeline/stage-table';
import { pipelineForMode } from './pipeline-mode';
import type { AggregationsAction, AggregationsThunk } from './store';

export interface Insights {
	/** The server has to read the whole collection for the pipeline. */
	readonly isCollectionScan: boolean;
}

export interface InsightsAction {
	type: 'gannet-aggregations/FETCH_EXPLAIN_PLAN_SUCCESS';
	explainPlan: ExplainPlan;
}

export const noInsights: Insights = { isCollectionScan: false };

export function reduceInsights(state: Insights, action: AggregationsAction): Insights {
	switch (action.type) {
		case 'gannet-aggregations/FETCH_EXPLAIN_PLAN_SUCCESS':
			return { isCollectionScan: action.explainPlan.isCollectionScan };
		case 'gannet-aggregations/is-new-pipeline-confirm/newPipelineConfirmed':
		case 'gannet-aggregations/pipeline-builder/pipeline-ai/LoadGeneratedPipeline':
		case 'aggregations/saved-pipeline/RESTORE_PIPELINE':
			return noInsights;
		default:
			return state;
	}
}

/** Milliseconds in which further edits may follow. */
const pause = 300;

/** Asks the server how it would run the pipeline. */
export const fetchExplainForPipeline =
	(): AggregationsThunk<Promise<void>> =>
	async (dispatch, getState, { calls, dataService, pipelineBuilder }) => {
		const signal = calls.start('explain');
		try {
			await abortableWait(pause, signal);
			const { namespace, options } = getState();
			const { maxTimeMS, collationString } = options;
			const collation = collationString.value;
			const pipeline = pipelineForMode(getState(), pipelineBuilder);
			const plan = await dataService.explainAggregate(
				namespace,
				pipeline.filter(stage => !isOutputStage(stageOperatorOf(stage))),
				// The collation counts, too: an index serves only whoever compares as it does.
				{ ...(maxTimeMS ? { maxTimeMS } : {}), ...(collation && { collation }) },
				{ explainVerbosity: 'queryPlanner', abortSignal: signal },
			);
			signal.throwIfAborted();
			dispatch({ type: 'gannet-aggregations/FETCH_EXPLAIN_PLAN_SUCCESS', explainPlan: new ExplainPlan(plan) });
		} catch {
			// The insight is only a hint.
		}
	};

/** The events that open a dialog of the Indexes tab. */
export type IndexDialog = 'open-create-index-modal' | 'open-create-search-index-modal';

export const openIndexDialog =
	(dialog: IndexDialog): AggregationsThunk =>
	(_dispatch, _getState, { localAppRegistry }) =>
		localAppRegistry.emit(dialog);
