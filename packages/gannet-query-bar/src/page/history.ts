import { EJSON } from '@gannet/bson';
import type { AppliedQuery } from '@gannet/collection-tab-contracts';
import {
	type FavoriteQuery,
	pickSetOptions,
	printQuery,
	type QueryProperties,
	type RecentQuery,
} from '@gannet/my-queries-storage/page';
import isEmpty from 'lodash/isEmpty';
import isEqual from 'lodash/isEqual';
import pick from 'lodash/pick';
import uniqBy from 'lodash/uniqBy';
import { createFields, getTypedTexts, isQueryEqual, type QueryOption } from './query-options';
import { applyQuery, type QueryBarThunk } from './store';

/** A failure of the history stops nobody and shows nowhere. Tells whether all went well. */
const attempt =
	(message: string, run: QueryBarThunk<Promise<void>>): QueryBarThunk<Promise<boolean>> =>
	async (dispatch, getState, services) => {
		try {
			await run(dispatch, getState, services);
			return true;
		} catch (error) {
			services.logger.debug(message, error);
			return false;
		}
	};

const fetchRecentQueries = () =>
	attempt('Failed to fetch recent queries', async (dispatch, getState, { recentQueryStorage }) => {
		const recents = (await recentQueryStorage?.loadAll(getState().namespace)) ?? [];
		dispatch({ type: 'gannet-query-bar/RecentQueriesFetched', recents });
	});

const fetchFavoriteQueries = () =>
	attempt('Failed to fetch favorite queries', async (dispatch, getState, { favoriteQueryStorage }) => {
		const favorites = (await favoriteQueryStorage?.loadAll(getState().namespace)) ?? [];
		dispatch({ type: 'gannet-query-bar/FavoriteQueriesFetched', favorites });
	});

export const fetchQueryHistory = (): QueryBarThunk => dispatch => {
	void dispatch(fetchRecentQueries());
	void dispatch(fetchFavoriteQueries());
};

/** The query as the files have it, where small numbers are of no special type. */
const toStoredQuery = (query: AppliedQuery): QueryProperties => EJSON.parse(printQuery(pickSetOptions(query)));

/** Brings an applied query to the top of the history. It waits for the one before, which may be the same. */
export const recordQuery =
	(applied: AppliedQuery): QueryBarThunk<Promise<unknown>> =>
	(dispatch, _getState, { current }) => {
		current.recording = current.recording.then(() => dispatch(record(applied)));
		return current.recording;
	};

const record = (applied: AppliedQuery) =>
	attempt('Failed to save recent query', async (dispatch, getState, services) => {
		const options = toStoredQuery(applied);
		if (isEmpty(options)) return;
		// Another tab may have recorded it since.
		await dispatch(fetchRecentQueries());
		const { favoriteQueries, recentQueries, namespace: _ns, host } = getState();
		const query = { ...options, texts: pick(getTypedTexts(applied), Object.keys(options)) };
		// The same text is the same query: with `new Date()` in it, it was another one when it ran before.
		const isSame = (stored: RecentQuery) =>
			isQueryEqual(pickSetOptions(stored), options) || (!stored.update && isEqual(stored.texts, query.texts));

		const favorite = favoriteQueries.find(isSame);
		if (favorite && (await dispatch(touchFavoriteQuery(favorite)))) return;
		const recent = recentQueries.find(isSame);
		// All attributes are written, because another window may have deleted the query since.
		const touched = recent && { ...recent, ...query, ...getUse(recent, host) };
		if (touched) await services.recentQueryStorage?.updateAttributes(touched._id, touched);
		else await services.recentQueryStorage?.saveQuery({ ...query, _ns, _host: host });
		await dispatch(fetchRecentQueries());
	});

/** Leaves everything else as it is by now. Fails when the favourite is gone. */
const touchFavoriteQuery = (favorite: FavoriteQuery) =>
	attempt('Failed to update favorite query', async (dispatch, getState, { favoriteQueryStorage }) => {
		const update = favoriteQueryStorage?.updateAttributes(favorite._id, getUse(favorite, getState().host));
		await update?.finally(() => dispatch(fetchFavoriteQueries()));
	});

const getUse = (query: RecentQuery, host: string) => ({ _host: query._host || host, _lastExecuted: new Date() });

export const deleteRecentQuery = (id: string) =>
	attempt('Failed to delete recent query', async (dispatch, _getState, { recentQueryStorage }) => {
		await recentQueryStorage?.delete(id);
		await dispatch(fetchRecentQueries());
	});

export const deleteFavoriteQuery = (id: string) =>
	attempt('Failed to delete favorite query', async (dispatch, _getState, { favoriteQueryStorage }) => {
		await favoriteQueryStorage?.delete(id);
		await dispatch(fetchFavoriteQueries());
	});

/** Moves a query to the favourites, where it keeps its identity. Fails when it can't be stored there. */
export const saveRecentAsFavorite =
	(recent: RecentQuery, name: string): QueryBarThunk<Promise<void>> =>
	async (dispatch, getState, { favoriteQueryStorage }) => {
		const now = new Date();
		await favoriteQueryStorage?.updateAttributes(recent._id, {
			...recent,
			_host: recent._host || getState().host,
			_name: name.trim(),
			_dateSaved: now,
			_dateModified: now,
		});
		void dispatch(fetchFavoriteQueries());
		void dispatch(deleteRecentQuery(recent._id));
	};

/**
 * Fills the fields with a query of the history. The options to keep stay as they are. Only an update is applied at once:
 * it is for the documents that it was saved for.
 */
export const applyFromHistory =
	(query: QueryProperties, keptOptions: readonly QueryOption[] = []): QueryBarThunk =>
	(dispatch, getState, { localAppRegistry }) => {
		const current = getState().fields;
		const kept = Object.fromEntries(keptOptions.map(option => [option, current[option]]));
		const fields = { ...createFields(query), ...kept };
		dispatch({ type: 'gannet-query-bar/ApplyFromHistory', fields });
		const { update, updateText } = query;
		if (update && dispatch(applyQuery('crud')))
			localAppRegistry.emit('favorites-open-bulk-update-favorite', { update, updateText });
	};

/** What the editor of an option offers of the history, the oldest first: whole queries for the filter, else that option. */
export function historyItemsFor(option: QueryOption, type: 'recent' | 'favorite', queries: readonly RecentQuery[]) {
	const items = queries
		.filter(({ update }) => !update)
		.map(query => {
			const queryProperties = pickSetOptions(query);
			return {
				type,
				lastExecuted: query._lastExecuted,
				queryProperties: option === 'filter' ? queryProperties : pick(queryProperties, option),
				texts: query.texts,
			};
		})
		.filter(({ queryProperties }) => !isEmpty(queryProperties));
	return uniqBy(items, ({ queryProperties }) => EJSON.stringify(queryProperties)).reverse();
}
