/*
 * Runs the pipeline, keeps the page of documents that the run gives, and counts, explains or
 * exports it. runAggregation settles pipeline and collation and puts them into the state as a run;
 * fetchAggregationPage and countAggregationDocuments read them back from there, so they work on
 * the run in sight and not on later edits. The reducers decide what is shown while a load goes on,
 * ends, fails or is stopped. Results and count are separate calls with a signal each, and what
 * comes back after its signal was aborted is dropped without a dispatch.
 */
import type { Document as PlainDocument } from '@gannet/bson';
import { Document } from '@gannet/document-model';
import { isCancelError } from '@gannet/gannet-utils';
import { DEFAULT_MAX_TIME_MS } from '@gannet/veltodb-query-parser';
import type { PipelineBuilder } from '../pipeline/pipeline-builder';
import { isOutputStage, isWriting, stageOperatorOf } from '../pipeline/stage-table';
import { aggregatePipeline, getWriteNoticeId, writeWithPipeline } from './aggregate-pipeline';
import { fetchExplainForPipeline } from './insights';
import {
	editorViewTypeOf,
	findError,
	pipelineForMode,
	pipelineTextForMode,
	stageOperatorsForMode,
} from './pipeline-mode';
import type { AggregationsAction, AggregationsState, AggregationsThunk } from './store';
import { trackEvent } from './track-event';
import { confirmWrite } from './write-confirmation';

/** What the tab shows below its toolbar. */
export type Workspace = 'builder' | 'results';

/** What is run, settled before the user is asked about it. */
export interface Run {
	readonly pipeline: readonly PlainDocument[];
	readonly collation: PlainDocument | null;
}

interface Page {
	readonly documents: readonly Document[];
	/** Counts from 1. */
	readonly page: number;
	/**
	 * True once a page comes back with fewer documents than resultsPerPage, or with none. A full
	 * page leaves it false even if nothing follows.
	 */
	readonly isLast: boolean;
	/** Why the page couldn't be loaded. */
	readonly error: { readonly message: string; readonly info?: unknown } | null;
}

/** One page of what a run gives. */
export interface Aggregation extends Run, Page {
	readonly loading: boolean;
	readonly resultsViewType: ResultsViewType;
	/** What is shown again when the user stops the load; null while a run has shown nothing yet. */
	readonly previousPageData: Page | null;
}

export type ResultsViewType = 'document' | 'json';

export interface Count {
	readonly loading: boolean;
	/** Missing until the user has asked for it. */
	readonly count?: number;
}

/** The name of the action is spelt like this. */
const runAggregationType = 'gannet-aggeregations/runAggregation';

export type ResultsAction =
	| { type: typeof runAggregationType; run: Run }
	| { type: 'gannet-aggregations/aggregationStarted' | 'gannet-aggregations/aggregationCancelledByUser' }
	| ({ type: 'gannet-aggregations/aggregationFinished' } & Omit<Page, 'error'>)
	| { type: 'gannet-aggregations/aggregationFailed'; error: Page['error']; page: number }
	| { type: 'gannet-aggregations/lastPageReached'; page: number }
	| { type: 'gannet-aggregations/resultViewTypeChanged'; viewType: ResultsViewType }
	| { type: 'gannet-aggregations/countStarted' | 'gannet-aggregations/countFailed' }
	| { type: 'gannet-aggregations/countFinished'; count: number }
	| { type: 'gannet-aggregations/workspaceChanged'; view: Workspace };

export const resultsPerPage = 20;
const stoppedRun = 'The run was stopped.';
/** Says of a stopped write that what it has written may be only a part. */
const stoppedWrite = `${stoppedRun} What it had written until then may have stayed.`;
const noPage: Page = { documents: [], page: 1, isLast: false, error: null };

export const noAggregation: Aggregation = {
	...noPage,
	pipeline: [],
	collation: null,
	loading: false,
	resultsViewType: 'document',
	previousPageData: null,
};

export function reduceAggregation(state: Aggregation, action: AggregationsAction): Aggregation {
	switch (action.type) {
		case runAggregationType:
			// loading is true before aggregationStarted follows. That case then sees a load in
			// progress and keeps previousPageData at null, instead of saving this empty page as
			// something to go back to.
			return { ...noAggregation, ...action.run, loading: true, resultsViewType: state.resultsViewType };
		case 'gannet-aggregations/aggregationStarted': {
			const { documents, page, isLast, error } = state;
			// The page is saved only when it is on show. If page 2 is shown and page 3 is
			// requested twice, the second start finds loading true and documents already empty,
			// and so keeps page 2 for a stop.
			const previousPageData = state.loading ? state.previousPageData : { documents, page, isLast, error };
			return { ...state, loading: true, error: null, documents: [], previousPageData };
		}
		case 'gannet-aggregations/aggregationFinished': {
			const { documents, page, isLast } = action;
			return { ...state, loading: false, documents, page, isLast };
		}
		case 'gannet-aggregations/aggregationFailed':
			return { ...state, loading: false, documents: [], error: action.error, page: action.page };
		case 'gannet-aggregations/aggregationCancelledByUser':
			// A stop that comes when nothing loads, as from editPipeline after a finished run,
			// leaves the results as they are.
			if (!state.loading) return state;
			// Comes before the way back to an earlier page, since that page would hide that
			// something may have been written.
			if (isWriting(state.pipeline)) return { ...state, loading: false, error: { message: stoppedWrite } };
			return { ...state, loading: false, ...(state.previousPageData ?? { error: { message: stoppedRun } }) };
		case 'gannet-aggregations/lastPageReached':
			// documents is empty already, since aggregationStarted has cleared it. With 40
			// documents page 2 is full, so page 3 can still be asked for; it gives none and ends
			// here with page 3 and isLast true.
			return { ...state, loading: false, isLast: true, page: action.page };
		case 'gannet-aggregations/resultViewTypeChanged':
			return { ...state, resultsViewType: action.viewType };
		case 'gannet-aggregations/workspaceChanged':
			return noAggregation;
		default:
			return state;
	}
}

export function reduceCount(state: Count, action: AggregationsAction): Count {
	switch (action.type) {
		case 'gannet-aggregations/countStarted':
			return { ...state, loading: true };
		case 'gannet-aggregations/countFinished':
			return { loading: false, count: action.count };
		case 'gannet-aggregations/countFailed':
			return { ...state, loading: false };
		case runAggregationType:
		case 'gannet-aggregations/workspaceChanged':
			// A count belongs to one run and is dropped with it. loading has to be cleared here
			// too, since a stopped count dispatches neither countFinished nor countFailed.
			return { loading: false };
		default:
			return state;
	}
}

export function reduceWorkspace(workspace: Workspace, action: AggregationsAction): Workspace {
	switch (action.type) {
		case runAggregationType:
			return 'results';
		case 'gannet-aggregations/workspaceChanged':
			return action.view;
		default:
			return workspace;
	}
}

/** Why the pipeline can't be run here. */
export function findRunObstacle(state: AggregationsState, isReadOnly: boolean): string | undefined {
	const error = findError(state);
	if (error) return error;
	// Stages without an operator are passed over: '$match', '$out' and a stage that has none yet
	// still give '$out' as the last one.
	if (isReadOnly && isOutputStage(stageOperatorsForMode(state).findLast(Boolean) ?? ''))
		return 'This pipeline writes to a collection, which isn’t allowed in read-only mode.';
}

/** Runs the whole pipeline. One that writes only after the user has consented to exactly that. */
export const runAggregation =
	(): AggregationsThunk<Promise<void>> =>
	async (dispatch, getState, { calls, pipelineBuilder, preferences }) => {
		const pipeline = pipelineForMode(getState(), pipelineBuilder);
		const run: Run = { pipeline, collation: getState().options.collationString.value };
		if (isWriting(pipeline)) {
			// In read-only mode a write ends here without a question. Otherwise the answer is
			// awaited while run already holds its pipeline and collation, so a collation that is
			// edited meanwhile doesn't enter this run.
			if (preferences.getPreferences().readOnly || !(await dispatch(confirmWrite(pipeline)))) return;
		}
		void dispatch(fetchExplainForPipeline());
		calls.stop('count');
		// Must come before fetchAggregationPage, which takes pipeline and collation from the state
		// and not as arguments.
		dispatch({ type: runAggregationType, run });
		dispatch(
			trackEvent('Aggregation Executed', {
				num_stages: pipeline.length,
				editor_view_type: editorViewTypeOf(getState()),
				stage_operators: pipeline.map(stageOperatorOf),
			}),
		);
		await dispatch(fetchAggregationPage());
	};

export const fetchAggregationPage =
	(page = 1): AggregationsThunk<Promise<void>> =>
	async (dispatch, getState, { calls, logger }) => {
		const { aggregation, options } = getState();
		const { pipeline, collation } = aggregation;
		const writes = isWriting(pipeline);
		const signal = calls.start('results', { writes });
		dispatch({ type: 'gannet-aggregations/aggregationStarted' });
		try {
			// Page 1 skips 0 documents and page 3 skips 40, each with a limit of 20. A write is
			// sent without this range, so that it isn't cut down to one page.
			const range = { skip: (page - 1) * resultsPerPage, limit: resultsPerPage };
			const found = await dispatch(
				writes
					? writeWithPipeline(pipeline, { signal, collation })
					: aggregatePipeline(pipeline, { signal, collation, ...range }),
			);
			// A call may still answer after it was stopped. Throwing leads to the catch below,
			// which returns quietly, so an old answer can't replace a newer page.
			signal.throwIfAborted();
			if (found.length === 0) dispatch({ type: 'gannet-aggregations/lastPageReached', page });
			else {
				const documents = found.map(document => new Document(document));
				const isLast = found.length < resultsPerPage;
				dispatch({ type: 'gannet-aggregations/aggregationFinished', documents, page, isLast });
			}
		} catch (error) {
			if (signal.aborted || isCancelError(error)) return;
			const { message, codeName, errInfo } = error as Error & { codeName?: string; errInfo?: unknown };
			// The page that failed becomes the current one, so turnPage(0) tries that same page
			// again.
			dispatch({ type: 'gannet-aggregations/aggregationFailed', error: { message, info: errInfo }, page });
			if (codeName === 'MaxTimeMSExpired') {
				dispatch(trackEvent('Aggregation Timed Out', { max_time_ms: options.maxTimeMS }));
			}
			const { log, veltoLogId } = logger;
			log.warn(veltoLogId(1_001_000_106), 'Aggregations', 'Failed to run aggregation', { message });
		}
	};

/** Loads the page beside the one that is shown, or with 0 the same once more. */
export const turnPage =
	(step: -1 | 0 | 1): AggregationsThunk =>
	(dispatch, getState) => {
		const { page, isLast } = getState().aggregation;
		// page stays the same while a load goes on, so two quick steps forward from page 2 both
		// ask for page 3. Page 1 with step -1 gives 0 and is refused.
		if (page + step < 1 || (step > 0 && isLast)) return;
		void dispatch(fetchAggregationPage(page + step));
	};

export const cancelAggregation =
	(): AggregationsThunk =>
	(dispatch, _getState, { calls }) => {
		dispatch(trackEvent('Aggregation Canceled'));
		// Stopping alone would leave loading true, since fetchAggregationPage dispatches nothing
		// for an aborted signal. The action that follows ends the load in the state.
		calls.stop('results');
		dispatch({ type: 'gannet-aggregations/aggregationCancelledByUser' });
	};

/** Runs the pipeline once more to know how much it gives. */
export const countAggregationDocuments =
	(): AggregationsThunk<Promise<void>> =>
	async (dispatch, getState, { calls }) => {
		const { pipeline, collation } = getState().aggregation;
		const signal = calls.start('count');
		dispatch({ type: 'gannet-aggregations/countStarted' });
		try {
			// The added stage turns the output into one document that holds the number. If the
			// answer has no document, result is undefined and the count becomes 0.
			const [result] = await dispatch(aggregatePipeline([...pipeline, { $count: 'count' }], { signal, collation }));
			signal.throwIfAborted();
			dispatch({ type: 'gannet-aggregations/countFinished', count: Number(result?.count ?? 0) });
		} catch {
			if (!signal.aborted) dispatch({ type: 'gannet-aggregations/countFailed' });
		}
	};

/** The run whose results are in sight, or what would be run now. */
const getShownRun = (state: AggregationsState, builder: PipelineBuilder): Run =>
	state.workspace === 'results'
		? state.aggregation
		: { pipeline: pipelineForMode(state, builder), collation: state.options.collationString.value };

/** Shows how the server runs the pipeline. */
export const explainAggregation =
	(): AggregationsThunk =>
	(_dispatch, getState, { pipelineBuilder, localAppRegistry }) => {
		const { pipeline, collation } = getShownRun(getState(), pipelineBuilder);
		const { maxTimeMS } = getState().options;
		localAppRegistry.emit('open-explain-plan-modal', {
			aggregation: { pipeline: [...pipeline], collation, maxTimeMS, allowDiskUse: true },
		});
	};

/** Opens the dialog that writes what the pipeline gives into a file. */
export const exportAggregation =
	(): AggregationsThunk =>
	(_dispatch, getState, { pipelineBuilder, connectionScopedAppRegistry }) => {
		const { namespace, options, countDocuments } = getState();
		const { pipeline, collation } = getShownRun(getState(), pipelineBuilder);
		// The count is there only if the user has counted this run, since a new run or a change of
		// workspace clears it. A missing time limit gives way to the default here, while
		// explainAggregation passes it on as it is.
		connectionScopedAppRegistry.emit('open-export', {
			namespace,
			aggregation: {
				stages: [...pipeline],
				options: {
					maxTimeMS: options.maxTimeMS ?? DEFAULT_MAX_TIME_MS,
					allowDiskUse: true,
					collation: collation ?? undefined,
				},
			},
			origin: 'aggregations-toolbar',
			count: countDocuments.count,
		});
	};

/** Goes back to the builder. A write ends with its run: whoever leaves that no longer sees what has come of it. */
export const editPipeline =
	(): AggregationsThunk =>
	(dispatch, getState, { calls, openToast }) => {
		// Read before cancelAggregation and workspaceChanged, which clear loading and then the
		// whole run. The toast is needed because the message that the reducer puts into the
		// results goes away with them.
		const { loading, pipeline } = getState().aggregation;
		if (loading && isWriting(pipeline))
			openToast(dispatch(getWriteNoticeId(pipeline)), { title: stoppedWrite, variant: 'warning' });
		dispatch(cancelAggregation());
		calls.stop('count');
		dispatch({ type: 'gannet-aggregations/workspaceChanged', view: 'builder' });
	};

/** Shows the pipeline as code of other languages. */
export const exportToLanguage =
	(): AggregationsThunk =>
	(_dispatch, getState, { pipelineBuilder, localAppRegistry }) =>
		void localAppRegistry.emit(
			'open-aggregation-export-to-language',
			pipelineTextForMode(getState(), pipelineBuilder),
			getState().options.collationString.text,
		);
