import type { IndexDefinition } from '@gannet/data-service-types';
import isEqual from 'lodash/isEqual';
import { type FetchedList, type FetchReason, failFetch, isInFlight, notFetched, startFetch } from './fetching';
import type { RollingIndex } from './rolling-indexes';
import type { IndexesAction, IndexesThunk } from './store';

/** An index that the user has asked for, until the server lists it. */
export interface InProgressIndex {
	readonly id: string;
	readonly name: string;
	readonly fields: readonly { readonly field: string; readonly value: unknown }[];
	readonly status: 'inprogress' | 'failed';
	readonly error?: string;
}

export interface RegularIndexes extends FetchedList<IndexDefinition> {
	readonly inProgressIndexes: readonly InProgressIndex[];
	readonly rollingIndexes: readonly RollingIndex[];
}

export const noRegularIndexes: RegularIndexes = { ...notFetched, inProgressIndexes: [], rollingIndexes: [] };

export type RegularIndexesAction =
	| { type: 'gannet-indexes/regular-indexes/fetch-indexes-started'; reason: FetchReason }
	| {
			type: 'gannet-indexes/regular-indexes/fetch-indexes-succeeded';
			indexes: readonly IndexDefinition[];
			rollingIndexes?: readonly RollingIndex[];
	  }
	| { type: 'gannet-indexes/regular-indexes/fetch-indexes-failed'; error: string }
	| { type: 'gannet-indexes/regular-indexes/failed-index-removed'; inProgressIndexId: string }
	| { type: 'gannet-indexes/create-index/index-creation-started'; inProgressIndex: InProgressIndex }
	| { type: 'gannet-indexes/create-index/index-creation-failed'; inProgressIndex: InProgressIndex }
	| { type: 'gannet-indexes/create-index/rolling-index-timeout-check'; indexId: string };

const without = (indexes: readonly InProgressIndex[], id: string) => indexes.filter(index => index.id !== id);

export function reduceRegularIndexes(state: RegularIndexes, action: IndexesAction): RegularIndexes {
	switch (action.type) {
		case 'gannet-indexes/regular-indexes/fetch-indexes-started':
			return startFetch(state, action.reason);
		case 'gannet-indexes/regular-indexes/fetch-indexes-succeeded': {
			const { indexes, rollingIndexes = [] } = action;
			const listed = new Set([...indexes.map(({ name }) => name), ...rollingIndexes.map(index => index.indexName)]);
			const inProgressIndexes = state.inProgressIndexes.filter(
				({ name, status }) => status === 'failed' || !listed.has(name),
			);
			return { status: 'READY', error: null, indexes, rollingIndexes, inProgressIndexes };
		}
		case 'gannet-indexes/regular-indexes/fetch-indexes-failed':
			return failFetch(state, readableError(action.error));
		case 'gannet-indexes/regular-indexes/failed-index-removed':
			return { ...state, inProgressIndexes: without(state.inProgressIndexes, action.inProgressIndexId) };
		case 'gannet-indexes/create-index/rolling-index-timeout-check':
			return { ...state, inProgressIndexes: without(state.inProgressIndexes, action.indexId) };
		case 'gannet-indexes/create-index/index-creation-started':
		case 'gannet-indexes/create-index/index-creation-failed': {
			// Some servers list an index while they still build it, so the entry may have gone before the failure comes.
			const { inProgressIndex } = action;
			const others = without(state.inProgressIndexes, inProgressIndex.id);
			return { ...state, inProgressIndexes: [...others, inProgressIndex] };
		}
		default:
			return state;
	}
}

/** Messages of the cloud service with codes in them are of no use to anybody. */
const readableError = (message: string) =>
	/[A-Z_]+:|\b[45]\d\d\b/.test(message) ? "We're sorry, an unexpected error has occurred. Please try again." : message;

const sizesOf = (indexes: readonly IndexDefinition[]) => indexes.map(({ name, size }) => ({ name, size }));

/** Does nothing while an earlier fetch is under way. */
export const fetchIndexes =
	(reason: FetchReason): IndexesThunk<Promise<void>> =>
	async (dispatch, getState, { dataService, collection, rollingIndexesService }) => {
		const { isReadonlyView, namespace, regularIndexes } = getState();
		if (isReadonlyView) {
			dispatch({ type: 'gannet-indexes/regular-indexes/fetch-indexes-succeeded', indexes: [] });
			return;
		}
		if (isInFlight(regularIndexes)) return;
		dispatch({ type: 'gannet-indexes/regular-indexes/fetch-indexes-started', reason });
		try {
			const [indexes, rollingIndexes] = await Promise.all([
				dataService.indexes(namespace),
				rollingIndexesService?.listRollingIndexes(namespace),
			]);
			const before = sizesOf(getState().regularIndexes.indexes);
			dispatch({ type: 'gannet-indexes/regular-indexes/fetch-indexes-succeeded', indexes, rollingIndexes });
			if (reason === 'INITIAL_FETCH' || isEqual(before, sizesOf(indexes))) return;
			collection.fetch({ dataService, force: true }).catch(() => {}); // its figures are only a help
		} catch (error) {
			const { message } = error as Error;
			dispatch({ type: 'gannet-indexes/regular-indexes/fetch-indexes-failed', error: message });
		}
	};

/** Forgets an index that couldn't be built. The server has never known it. */
export const removeFailedIndex =
	(id: string): IndexesThunk =>
	dispatch =>
		dispatch({ type: 'gannet-indexes/regular-indexes/failed-index-removed', inProgressIndexId: id });
