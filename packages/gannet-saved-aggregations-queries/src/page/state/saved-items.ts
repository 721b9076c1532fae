/*
 * Keeps the list of saved pipelines and favourite queries, and loads, changes, deletes and copies
 * its entries. Both kinds are turned into one item shape that still holds the stored object, so
 * other code can tell them apart by their type. The thunks find an item in the state or are handed
 * one, and use the storage that fits its type. The list is as fresh as the last fetch and no
 * fresher, which is why an update compares with a new fetch, and why a delete that reports no
 * success fetches again before it complains.
 */
import { EJSON } from '@gannet/bson';
import { writeClipboard } from '@gannet/desktop-runtime/page';
import { confirmReplacement, showConfirmation } from '@gannet/gannet-components/page';
import type { FavoriteQuery, SavedPipeline } from '@gannet/my-queries-storage/page';
import { Namespace } from '@gannet/veltodb-ns';
import pick from 'lodash/pick';
import type { MyQueriesAction, MyQueriesState, MyQueriesThunk } from './store';

interface ItemFields {
	id: string;
	name: string;
	/** Milliseconds since the epoch */
	lastModified: number;
	database: string;
	collection: string;
}

/** A saved pipeline or a favourite query. One that holds an update is of the type "updatemany". */
export type SavedItem = ItemFields &
	({ type: 'aggregation'; aggregation: SavedPipeline } | { type: 'query' | 'updatemany'; query: FavoriteQuery });

export interface SavedItemsState {
	/** Until there is a first list. */
	loading: boolean;
	/** Pipelines before queries. */
	items: readonly SavedItem[];
}

export type SavedItemsAction =
	| { type: 'gannet-saved-aggregations-queries/itemsFetched'; payload: readonly SavedItem[] }
	| { type: 'gannet-saved-aggregations-queries/deleteItemConfirm'; id: string };

export const initialSavedItems: SavedItemsState = { loading: true, items: [] };

export function reduceSavedItems(state: SavedItemsState, action: MyQueriesAction): SavedItemsState {
	switch (action.type) {
		case 'gannet-saved-aggregations-queries/itemsFetched':
			return { loading: false, items: action.payload };
		case 'gannet-saved-aggregations-queries/deleteItemConfirm':
			return { ...state, items: state.items.filter(({ id }) => id !== action.id) };
		default:
			// The store passes the actions of the other slices through here too. They must get the
			// same object back, so that this slice counts as unchanged.
			return state;
	}
}

const fromPipeline = (aggregation: SavedPipeline): SavedItem => {
	const { id, name, lastModified, namespace } = aggregation;
	const { database, collection } = new Namespace(namespace);
	return { type: 'aggregation', id, name, lastModified: lastModified.getTime(), database, collection, aggregation };
};

const fromQuery = (query: FavoriteQuery): SavedItem => {
	// A query that was never modified counts as modified when it was saved. The default stands in
	// for undefined only, not for null.
	const { _id: id, _name: name, _dateSaved, _dateModified = _dateSaved, _ns, update } = query;
	const { database, collection } = new Namespace(_ns);
	// Any update object counts, even an empty one: `{}` is truthy and gives "updatemany".
	const type = update ? 'updatemany' : 'query';
	return { type, id, name, lastModified: _dateModified.getTime(), database, collection, query };
};

export const findItem = ({ savedItems }: MyQueriesState, id: string): SavedItem | undefined =>
	savedItems.items.find(item => item.id === id);

export const fetchItems =
	(): MyQueriesThunk<Promise<void>> =>
	async (dispatch, _getState, { pipelineStorage, queryStorage }) => {
		// A storage that is absent gives an empty list. If either load rejects, nothing is
		// dispatched and the previous list stays.
		const pipelines = (await pipelineStorage?.loadAll()) ?? [];
		const queries = (await queryStorage?.loadAll()) ?? [];
		const payload = [...pipelines.map(fromPipeline), ...queries.map(fromQuery)];
		dispatch({ type: 'gannet-saved-aggregations-queries/itemsFetched', payload });
	};

/** Gives an item another name or place, and the user the reason if that fails. Asks when somebody else was faster. */
export const updateItem =
	(item: SavedItem, field: 'name' | 'namespace', wanted: string): MyQueriesThunk<Promise<string | undefined>> =>
	async (dispatch, getState, { pipelineStorage, queryStorage }) => {
		const { id, type } = item;
		// Gives the current value in the same form as `wanted`, for a namespace "shop.orders", so
		// that the two can be compared as strings.
		const read = ({ name, database, collection }: SavedItem) => (field === 'name' ? name : `${database}.${collection}`);
		const isConfirmed = await confirmReplacement({
			known: read(item),
			wanted,
			async read() {
				// The fetch also renews the list itself. Even if the user then declines, the state
				// holds what the other window stored.
				await dispatch(fetchItems());
				const stored = findItem(getState(), id);
				return stored && read(stored);
			},
			question: stored => ({
				title: `Are you sure you want to replace the ${field}?`,
				description: `It was changed to "${stored}" elsewhere since you opened the list.`,
				buttonText: 'Replace',
			}),
		});
		if (!isConfirmed) return 'The item was changed elsewhere meanwhile. Your change is not saved.';
		// The patch for either storage; the type of the item picks one below. Renaming a query
		// also sets `_dateModified`, from which `lastModified` is taken, while moving it leaves
		// that date alone.
		const attributes = {
			name: { pipeline: { name: wanted }, query: { _name: wanted, _dateModified: new Date() } },
			namespace: { pipeline: { namespace: wanted }, query: { _ns: wanted } },
		}[field];
		try {
			const update =
				type === 'aggregation'
					? pipelineStorage?.updateAttributes(id, attributes.pipeline)
					: queryStorage?.updateAttributes(id, attributes.query);
			// Awaited within the try, so that a rejection reaches the catch. A false result or an
			// absent storage goes on to the last message. After a success the list still has the
			// old value until somebody fetches.
			if (await update) return undefined;
		} catch (error) {
			// What is left of an item that another window has deleted is no valid one, which isn't the disk's fault.
			const { code, message } = error as Error & { code?: unknown };
			// An error with a code, such as ENOSPC, is reported with its own message. One without
			// a code ends in the general message below.
			if (code) return `The changes could not be saved: ${message}`;
		}
		return 'The changes could not be saved. The item may have been deleted in the meantime.';
	};

export const onDeleteItem =
	(id: string): MyQueriesThunk<Promise<void>> =>
	async (dispatch, getState, { track, openToast, closeToast, pipelineStorage, queryStorage }) => {
		const item = findItem(getState(), id);
		if (!item) return;
		const isAggregation = item.type === 'aggregation';
		const isConfirmed = await showConfirmation({
			title: `Are you sure you want to delete your ${isAggregation ? 'aggregation' : 'query'}?`,
			description: 'This action can not be undone.',
			buttonText: 'Delete',
			variant: 'danger',
		});
		if (!isConfirmed) return;
		const failureId = `my-queries-delete-failure--${id}`;
		// Takes away the message of an earlier failed attempt. The id of the item is part of the
		// toast's id, so failures of other items stay visible.
		closeToast(failureId);
		track(isAggregation ? 'Aggregation Deleted' : 'Query History Favorite Removed', { id, screen: 'my_queries' });
		// With no storage this is undefined and takes the path of a failure, where the new fetch
		// no longer finds the item and the thunk ends silently.
		const isDeleted = await (isAggregation ? pipelineStorage : queryStorage)?.delete(id);
		if (isDeleted) {
			dispatch({ type: 'gannet-saved-aggregations-queries/deleteItemConfirm', id });
			return;
		}
		// An item that is gone already counts as deleted: another window may have been faster.
		await dispatch(fetchItems());
		if (!findItem(getState(), id)) return;
		openToast(failureId, {
			title: `${item.name} could not be deleted`,
			description: 'It is still among your saved items.',
			variant: 'warning',
		});
	};

export const onCopyToClipboard =
	(id: string): MyQueriesThunk =>
	(_dispatch, getState, { track }) => {
		const item = findItem(getState(), id);
		if (!item) return;
		const isAggregation = item.type === 'aggregation';
		track(isAggregation ? 'Aggregation Copied' : 'Query History Favorite Copied', { id, screen: 'my_queries' });
		// `pick` leaves out the update, the name and the dates, and skips keys that the query
		// lacks. A query with nothing but an empty filter becomes `{ "filter": {} }`, spread over
		// lines.
		const text = isAggregation
			? item.aggregation.pipelineText
			: EJSON.stringify(pick(item.query, ['collation', 'filter', 'limit', 'project', 'skip', 'sort']), null, 2);
		writeClipboard(text).catch(() => {}); // nobody waits for the outcome
	};
