/*
 * Runs the analysis of the documents that the last applied query selects, and keeps what the page
 * shows of it. A run reports its start, result or failure as actions, which the reducer turns into
 * state. The abort controller and the finished analysis stand in the shared `current` object
 * instead; the controller there also marks which run is the latest, so that one that was replaced
 * ends without touching the state. Stopping aborts that controller and leaves it to the run to
 * report its end.
 */
import type { AppliedQuery } from '@gannet/collection-tab-contracts';
import { isQueryEqual, toFindOptions } from '@gannet/gannet-query-bar/page';
import type { AnalyzedSchema } from '@gannet/veltodb-schema';
import {
	type AnalysisError,
	analyzeSchema,
	maxSampleSize,
	type SchemaAnalysis,
	toAnalysisError,
} from '../analyze-schema';
import type { SchemaAction, SchemaThunk } from './store';

export interface SchemaAnalysisState {
	/** How far the analysis is. One that has failed is "initial" again. */
	readonly analysisState: 'initial' | 'analyzing' | 'complete';
	/**
	 * Null until an analysis is complete, and again from the start of the next one, even if that
	 * one fails.
	 */
	readonly schema: AnalyzedSchema | null;
	/** Another id for each result. It stands in the page, where programs that drive the window wait for the next one. */
	readonly resultId: string;
	/** Milliseconds since 1970 */
	readonly analysisStartTime?: number;
	/** The query whose documents were analysed. The user may have applied another one since. */
	readonly query?: AppliedQuery;
	readonly error?: AnalysisError;
}

const prefix = 'schema-service/schema-analysis';

export type AnalysisAction =
	| { type: `${typeof prefix}/analysisStarted`; analysisStartTime: number; query: AppliedQuery }
	| { type: `${typeof prefix}/analysisFinished`; schema: AnalyzedSchema }
	| { type: `${typeof prefix}/analysisFailed`; error: unknown }
	| { type: `${typeof prefix}/analysisErrorDismissed` };

export const getInitialAnalysis = (): SchemaAnalysisState => ({
	analysisState: 'initial',
	schema: null,
	resultId: crypto.randomUUID(),
});

export function reduceAnalysis(state: SchemaAnalysisState, action: SchemaAction): SchemaAnalysisState {
	switch (action.type) {
		case 'schema-service/schema-analysis/analysisStarted': {
			const { analysisStartTime, query } = action;
			// The result id stays the same here, so a change of it means that a run has ended,
			// well or badly.
			return { ...state, analysisStartTime, query, analysisState: 'analyzing', schema: null, error: undefined };
		}
		case 'schema-service/schema-analysis/analysisFinished':
			return { ...state, analysisState: 'complete', schema: action.schema, resultId: crypto.randomUUID() };
		case 'schema-service/schema-analysis/analysisFailed': {
			const error = toAnalysisError(action.error);
			// The query and the start time of the failed run are kept, so a query in the state
			// does not mean that there is a result.
			return { ...state, analysisState: 'initial', error, resultId: crypto.randomUUID() };
		}
		case 'schema-service/schema-analysis/analysisErrorDismissed':
			return { ...state, error: undefined };
		default:
			return state;
	}
}

const hasConditions = (filter: object) => Object.keys(filter).length > 0;

/** Analyses what the query selects that was applied last in this sub-tab, in place of what another one selects. */
export const startAnalysis = (): SchemaThunk<Promise<void>> => async (dispatch, getState, services) => {
	const { namespace, queryBar, preferences, logger, fieldStoreService, track, current } = services;
	const { log, veltoLogId, debug } = logger;
	const query = queryBar.getLastAppliedQuery('schema');
	const { schemaAnalysis } = getState();
	// The state keeps the query of runs that have ended, so the controller has to be checked too:
	// the same query may be analysed again once no run is under way.
	if (current.analyzing && schemaAnalysis.query && isQueryEqual(schemaAnalysis.query, query)) {
		debug('analysis already in progress. ignoring subsequent start');
		return;
	}
	// The older run fails with this reason. By the time its catch block runs, `current.analyzing`
	// holds the new controller, so it dispatches nothing.
	current.analyzing?.abort(new Error('Another query was applied'));
	const { filter, projection: fields, sort, skip, limit, ...options } = toFindOptions(query, preferences);
	const sample = { query: filter, sort, skip, limit, size: maxSampleSize, fields };
	const controller = new AbortController();
	const { signal } = controller;
	current.analyzing = controller;
	const analysisStartTime = Date.now();
	debug('analysis started');
	dispatch({ type: 'schema-service/schema-analysis/analysisStarted', analysisStartTime, query });
	let analysis: SchemaAnalysis | undefined;
	try {
		analysis = await analyzeSchema(services, namespace, sample, { ...options, signal, countTexts: true });
		const schema = await analysis.readSchema(signal);
		// From here to the dispatch nothing is awaited, so no other run can come between the check
		// and the change of `current`.
		signal.throwIfAborted();
		// The former analysis is kept until a new one has succeeded, and given up just before it
		// is replaced.
		current.analysis?.release();
		current.analysis = analysis;
		const analysisTime = Date.now() - analysisStartTime;
		fieldStoreService.updateFieldsFromSchema(namespace, schema);
		// The drawn shapes belong to the former result and are emptied before the page hears of
		// the new one. The Map itself stays the same object.
		current.shapes.clear();
		dispatch({ type: 'schema-service/schema-analysis/analysisFinished', schema });
		track('Schema Analyzed', () => ({
			with_filter: hasConditions(filter),
			schema_width: schema.fields.length,
			...analysis?.metadata,
			analysis_time_ms: analysisTime,
		}));
	} catch (error) {
		// An error may also come after this analysis has become the current one, for instance from
		// updating the field store. Then it is still in use and must not be released.
		if (analysis !== current.analysis) analysis?.release();
		if (current.analyzing !== controller) return;
		log.error(veltoLogId(1_001_000_188), 'Schema analysis', 'Error sampling schema', { error: (error as Error).stack });
		dispatch({ type: 'schema-service/schema-analysis/analysisFailed', error });
	} finally {
		// A run that was replaced must not remove the controller of its successor.
		if (current.analyzing === controller) current.analyzing = undefined;
	}
};

export const stopAnalysis = (): SchemaThunk => (_dispatch, getState, services) => {
	const { current, queryBar, track } = services;
	if (!current.analyzing) return;
	const { analysisStartTime } = getState().schemaAnalysis;
	track('Schema Analysis Cancelled', {
		analysis_time_ms: analysisStartTime ? Date.now() - analysisStartTime : 0,
		with_filter: hasConditions(queryBar.getLastAppliedQuery('schema').filter),
	});
	// The controller stays in place, so the run still counts as the latest and its catch block
	// reports the cancellation as a failure.
	current.analyzing.abort(new Error('Analysis cancelled'));
};
