import type { IndexDefinition } from '@gannet/data-service-types';
import { readSettled } from '@gannet/gannet-utils';
import isEqual from 'lodash/isEqual';
import partition from 'lodash/partition';
import {
	countChange,
	endFetch,
	type FetchedList,
	type FetchReason,
	failFetch,
	type IndexChange,
	isInFlight,
	notFetched,
	startChange,
	startFetch,
} from './fetching';
import type { RollingIndex } from './rolling-indexes';
import type { IndexesAction, IndexesThunk } from './store';

/**
 * An index that the user has asked for. It stays until it has been built and the server lists it: some servers list an
 * index from the moment they begin to build it.
 */
export interface InProgressIndex {
	readonly id: string;
	readonly name: string;
	readonly fields: readonly { readonly field: string; readonly value: unknown }[];
	readonly status: 'inprogress' | 'failed';
	readonly error?: string;
	/** Whether the lists have the last word: the request for it has succeeded, or failed without an answer. */
	readonly isLeftToLists?: boolean;
}

export interface RegularIndexes extends FetchedList<IndexDefinition> {
	readonly inProgressIndexes: readonly InProgressIndex[];
	readonly rollingIndexes: readonly RollingIndex[];
	/** The name of the index that was created last. */
	readonly created?: string;
}

export const noRegularIndexes: RegularIndexes = {
	...notFetched,
	inProgressIndexes: [],
	rollingIndexes: [],
};

export type RegularIndexesAction =
	| { type: 'gannet-indexes/regular-indexes/fetch-indexes-started'; reason: FetchReason }
	| {
			type: 'gannet-indexes/regular-indexes/fetch-indexes-succeeded';
			indexes: readonly IndexDefinition[];
			rollingIndexes?: readonly RollingIndex[];
	  }
	| { type: 'gannet-indexes/regular-indexes/fetch-indexes-failed'; error: string }
	| { type: 'gannet-indexes/regular-indexes/index-change-started'; change: IndexChange }
	| { type: 'gannet-indexes/regular-indexes/index-changed'; name?: string }
	| { type: 'gannet-indexes/regular-indexes/failed-index-removed'; inProgressIndexId: string }
	| { type: 'gannet-indexes/create-index/index-creation-started'; inProgressIndex: InProgressIndex }
	| {
			type: 'gannet-indexes/create-index/index-creation-failed';
			indexId: string;
			error: string;
			/** The server may have built it all the same. */
			isUnsure: boolean;
	  }
	| { type: 'gannet-indexes/create-index/index-creation-succeeded'; indexId: string }
	| { type: 'gannet-indexes/create-index/rolling-index-timeout-check'; indexId: string };

const without = (indexes: readonly InProgressIndex[], id: string) => indexes.filter(index => index.id !== id);

const changeInProgress = (state: RegularIndexes, id: string, changes: Partial<InProgressIndex>): RegularIndexes => ({
	...state,
	inProgressIndexes: state.inProgressIndexes.map(index => (index.id === id ? { ...index, ...changes } : index)),
});

/** Leaves to the lists what is in them, unless it is still being built or was refused. */
function withoutListed(state: RegularIndexes): RegularIndexes {
	const indexes = new Set(state.indexes.map(({ name }) => name));
	const rollingIndexes = new Set(state.rollingIndexes.map(({ indexName }) => indexName));
	const [listed, inProgressIndexes] = partition(
		state.inProgressIndexes,
		({ name, isLeftToLists }) => isLeftToLists && (indexes.has(name) || rollingIndexes.has(name)),
	);
	const created = listed.findLast(({ name }) => !rollingIndexes.has(name))?.name ?? state.created;
	return { ...state, inProgressIndexes, created };
}

export function reduceRegularIndexes(state: RegularIndexes, action: IndexesAction): RegularIndexes {
	switch (action.type) {
		case 'gannet-indexes/regular-indexes/fetch-indexes-started':
			return startFetch(state, action.reason);
		case 'gannet-indexes/regular-indexes/fetch-indexes-succeeded': {
			const { indexes, rollingIndexes = [] } = action;
			return withoutListed({ ...endFetch(state, indexes), rollingIndexes });
		}
		case 'gannet-indexes/regular-indexes/fetch-indexes-failed':
			return failFetch(state, readableError(action.error));
		case 'gannet-indexes/regular-indexes/index-change-started':
			return startChange(state, action.change);
		case 'gannet-indexes/regular-indexes/index-changed':
			return countChange(state, action.name);
		case 'gannet-indexes/regular-indexes/failed-index-removed':
			return { ...state, inProgressIndexes: without(state.inProgressIndexes, action.inProgressIndexId) };
		case 'gannet-indexes/create-index/rolling-index-timeout-check':
			return { ...state, inProgressIndexes: without(state.inProgressIndexes, action.indexId) };
		case 'gannet-indexes/create-index/index-creation-started': {
			const { inProgressIndex } = action;
			// A new attempt takes the place of one that has failed: the list would show the index as ready and as failed.
			const others = state.inProgressIndexes.filter(
				({ name, status }) => name !== inProgressIndex.name || status !== 'failed',
			);
			return { ...state, inProgressIndexes: [...others, inProgressIndex], created: undefined };
		}
		case 'gannet-indexes/create-index/index-creation-succeeded':
			return withoutListed(changeInProgress(state, action.indexId, { isLeftToLists: true }));
		case 'gannet-indexes/create-index/index-creation-failed':
			return changeInProgress(state, action.indexId, {
				status: 'failed',
				error: action.error,
				isLeftToLists: action.isUnsure,
			});
		default:
			return state;
	}
}

/** Replaces messages of the cloud service with codes in them, which are of no use to anybody. */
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
			const [indexes, rollingIndexes] = await readSettled(
				() => getState().regularIndexes.changes,
				() => Promise.all([dataService.indexes(namespace), rollingIndexesService?.listRollingIndexes(namespace)]),
			);
			const { regularIndexes: before, collectionStats } = getState();
			dispatch({ type: 'gannet-indexes/regular-indexes/fetch-indexes-succeeded', indexes, rollingIndexes });
			const isCounted =
				reason === 'INITIAL_FETCH'
					? indexes.length === (collectionStats.index_count ?? indexes.length)
					: isEqual(sizesOf(before.indexes), sizesOf(indexes));
			if (isCounted) return;
			collection.fetch({ dataService, force: true }).catch(() => {}); // its figures are only a help
		} catch (error) {
			const { message } = error as Error;
			dispatch({ type: 'gannet-indexes/regular-indexes/fetch-indexes-failed', error: message });
		}
	};

/** Shows what the user has done to an index, also when the list is just being fetched. */
export const fetchChangedIndexes =
	(name?: string): IndexesThunk<Promise<void>> =>
	dispatch => {
		dispatch({ type: 'gannet-indexes/regular-indexes/index-changed', name });
		return dispatch(fetchIndexes('REFRESH'));
	};

/** Forgets an index that couldn't be built. The server has never known it. */
export const removeFailedIndex =
	(id: string): IndexesThunk =>
	dispatch =>
		dispatch({ type: 'gannet-indexes/regular-indexes/failed-index-removed', inProgressIndexId: id });
