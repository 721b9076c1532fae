/*
 * Holds the state of the dialog and the thunks that run an explain, close the dialog and lead on
 * to creating an index. A run goes from the loading action through the data service and
 * `ExplainPlan` to a success or error action. Runs may overlap, so each has an id and an abort
 * controller in the `run` service; a new run or closing aborts the last one, and a result that is
 * no longer current is not put into the state.
 */
import type { Document } from '@gannet/bson';
import type { CollectionTabEvents, Registry } from '@gannet/collection-tab-contracts';
import type { DataService, ExplainOptions } from '@gannet/data-service-types';
import { createFeatureStore, type FeatureThunk } from '@gannet/gannet-app-registry/page';
import type { Logger } from '@gannet/gannet-logging';
import type { TrackFunction } from '@gannet/gannet-telemetry';
import { ExplainPlan } from '..';

interface ExplainPlanState {
	readonly namespace: string;
	readonly isDataLake: boolean;
	/**
	 * Separate from `status`, since closing leaves the status and the last result as they are.
	 */
	readonly isModalOpen: boolean;
	readonly status: 'initial' | 'loading' | 'ready' | 'error';
	/** What `ExplainPlan` reads from the result. */
	readonly explainPlan: Document | null;
	/** The result as the server gave it. Also there when nobody can make sense of it. */
	readonly rawExplainPlan: Document | null;
	/**
	 * With a raw plan beside it, the answer could not be read; without one, the request brought no
	 * answer.
	 */
	readonly error: string | null;
	/** The run under way, whose result alone counts; -1 for none. */
	readonly explainPlanFetchId: number;
}

type ExplainPlanAction =
	| { type: 'gannet-explain-plan-modal/FetchExplainPlanModalLoading'; id: number }
	| { type: 'gannet-explain-plan-modal/FetchExplainPlanModalSuccess'; explainPlan: Document; rawExplainPlan: Document }
	| { type: 'gannet-explain-plan-modal/FetchExplainPlanModalError'; error: string; rawExplainPlan: Document | null }
	| { type: 'gannet-explain-plan-modal/CloseExplainPlanModal' };

interface Services {
	dataService: Pick<DataService, 'explainFind' | 'explainAggregate'>;
	logger: Pick<Logger, 'log' | 'veltoLogId'>;
	track: TrackFunction;
	localAppRegistry: Registry<CollectionTabEvents>;
	/** The last run. */
	run: { id: number; controller?: AbortController };
}

type ExplainPlanThunk<Result = void> = FeatureThunk<Result, ExplainPlanState, Services, ExplainPlanAction>;

export const explainPlanStore = createFeatureStore<ExplainPlanState, Services, ExplainPlanAction>((state, action) => {
	switch (action.type) {
		// Opens the dialog and clears the last outcome, so that an old plan or error can't show up
		// beside the new run.
		case 'gannet-explain-plan-modal/FetchExplainPlanModalLoading':
			return {
				...state,
				isModalOpen: true,
				status: 'loading',
				error: null,
				explainPlan: null,
				rawExplainPlan: null,
				explainPlanFetchId: action.id,
			};
		case 'gannet-explain-plan-modal/FetchExplainPlanModalSuccess': {
			const { explainPlan, rawExplainPlan } = action;
			return { ...state, status: 'ready', explainPlan, rawExplainPlan, explainPlanFetchId: -1 };
		}
		case 'gannet-explain-plan-modal/FetchExplainPlanModalError': {
			const { error, rawExplainPlan } = action;
			return { ...state, status: 'error', explainPlan: null, error, rawExplainPlan, explainPlanFetchId: -1 };
		}
		// Leaves `explainPlanFetchId` alone, so the id by itself doesn't reveal that a run was
		// cancelled by closing.
		case 'gannet-explain-plan-modal/CloseExplainPlanModal':
			return { ...state, isModalOpen: false };
		default:
			return state;
	}
});

export const initialState = (facts: Pick<ExplainPlanState, 'namespace' | 'isDataLake'>): ExplainPlanState => ({
	...facts,
	isModalOpen: false,
	status: 'initial',
	explainPlan: null,
	rawExplainPlan: null,
	error: null,
	explainPlanFetchId: -1,
});

type Explained = CollectionTabEvents['open-explain-plan-modal'][0];

/** Milliseconds that an explained query may take unless the user says otherwise. */
const defaultMaxTimeMS = 60_000;

/** Has the server run a query or a pipeline, and shows how it did that. */
export const explain =
	(explained: Explained): ExplainPlanThunk<Promise<void>> =>
	async (dispatch, getState, { dataService, logger, track, run }) => {
		// Stops the run before, if there is one, before its controller is replaced.
		run.controller?.abort();
		const id = ++run.id;
		run.controller = new AbortController();
		// Taken out now because `run.controller` will belong to a later run by the time this one
		// asks whether it was aborted.
		const { signal } = run.controller;
		dispatch({ type: 'gannet-explain-plan-modal/FetchExplainPlanModalLoading', id });

		const { namespace, isDataLake } = getState();
		const execution: ExplainOptions = {
			explainVerbosity: isDataLake ? 'queryPlannerExtended' : 'executionStats',
			abortSignal: signal,
		};
		// Both parts count: closing aborts the signal but keeps the id in the state, while a new
		// run or a finished one changes the id.
		const isCurrent = () => !signal.aborted && getState().explainPlanFetchId === id;
		// Declared outside the `try` so that the `catch` can pass on an answer that came but could
		// not be read.
		let rawExplainPlan: Document | null = null;
		try {
			let properties: Record<string, unknown>;
			if ('aggregation' in explained) {
				const { pipeline, ...options } = explained.aggregation;
				// Drops the writing stages: `[{ $match }, { $out }]` is explained as `[{ $match
				// }]` and counted as one stage.
				const stages = pipeline.filter(stage => !('$out' in stage || '$merge' in stage));
				const limited = withLimit(options);
				rawExplainPlan = await dataService.explainAggregate(namespace, stages, limited, execution);
				properties = { num_stages: stages.length };
			} else {
				const { filter, ...options } = explained.query;
				rawExplainPlan = await dataService.explainFind(namespace, filter, withLimit(options), execution);
				properties = { with_filter: Object.keys(filter).length > 0 };
			}
			const explainPlan = summarize(
				rawExplainPlan,
				kinds['aggregation' in explained ? 'aggregation' : 'query'],
				logger,
			);
			const event = 'aggregation' in explained ? 'Aggregation Explained' : 'Explain Plan Executed';
			// Comes before the check for being current, so a run that was overtaken is still
			// tracked if its answer arrives and can be read.
			track(event, { ...properties, index_used: explainPlan.usedIndexes.length > 0 });
			if (!isCurrent()) return;
			dispatch({ type: 'gannet-explain-plan-modal/FetchExplainPlanModalSuccess', explainPlan, rawExplainPlan });
		} catch (error) {
			// An abort usually ends up here as a rejection. It is neither logged nor shown, as the
			// user or a newer run asked for it.
			if (!isCurrent()) return;
			const { message } = error as Error;
			logger.log.error(logger.veltoLogId(1_001_000_138), 'Explain', 'Failed to run explain', { message });
			dispatch({ type: 'gannet-explain-plan-modal/FetchExplainPlanModalError', error: message, rawExplainPlan });
		}
	};

/** Options that the user has left empty are null and count as absent. */
function withLimit(options: Document): Document {
	// Keeps false, 0 and empty strings, which are choices of their own.
	const given = Object.entries(options).filter(([, value]) => value !== null && value !== undefined);
	// The order of the spread lets a given limit win: `{ sort: null, maxTimeMS: 5000 }` becomes `{
	// maxTimeMS: 5000 }`, and `{ maxTimeMS: null }` becomes `{ maxTimeMS: 60000 }`.
	return { maxTimeMS: defaultMaxTimeMS, ...Object.fromEntries(given) };
}

const kinds = {
	aggregation: { logId: 1_001_000_137, message: 'Failed to parse aggregation explain' },
	query: { logId: 1_001_000_192, message: 'Failed to parse find explain' },
};

/**
 * Reads the answer into the plain document that the state holds. A failure is logged with the id
 * for its kind and thrown again, so that `explain` can show the raw answer with the error.
 */
function summarize(result: Document, { logId, message: failure }: (typeof kinds)['query'], logger: Services['logger']) {
	try {
		return new ExplainPlan(result).serialize();
	} catch (error) {
		const { message } = error as Error;
		logger.log.warn(logger.veltoLogId(logId), 'Explain', failure, { message });
		throw error;
	}
}

export const closeExplainPlan =
	(): ExplainPlanThunk =>
	(dispatch, _getState, { run }) => {
		// There is no controller before the first run, and aborting a finished run changes nothing
		// in its result.
		run.controller?.abort();
		dispatch({ type: 'gannet-explain-plan-modal/CloseExplainPlanModal' });
	};

/** Offers an index for the query, in the sub-tab that this dialog would hide. */
export const openCreateIndex =
	(): ExplainPlanThunk =>
	(dispatch, _getState, { localAppRegistry }) => {
		// Closing comes first, so that the dialog is no longer in the way when the listeners of
		// the event respond.
		dispatch(closeExplainPlan());
		localAppRegistry.emit('open-create-index-modal');
	};
