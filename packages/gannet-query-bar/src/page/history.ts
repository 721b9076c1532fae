import { EJSON } from '@gannet/bson';
import type { AppliedQuery } from '@gannet/collection-tab-contracts';
import {
	type FavoriteQuery,
	printQuery,
	type QueryProperties,
	type RecentQuery,
} from '@gannet/my-queries-storage/page';
import parseQuery from '@gannet/veltodb-query-parser';
import isEmpty from 'lodash/isEmpty';
import pick from 'lodash/pick';
import uniqBy from 'lodash/uniqBy';
import { createFields, isQueryEqual, type QueryOption } from './query-options';
import { applyQuery, type QueryBarThunk } from './store';

const historyProperties = ['filter', 'collation', 'sort', 'project', 'limit', 'skip', 'update', 'hint'] as const;

/** The text knows the types of its numbers. */
function readUpdate({ update, updateText }: QueryProperties): unknown {
	try {
		return updateText ? parseQuery(updateText) : update;
	} catch {
		return update;
	}
}

/** What the history shows of a query: the options that were set. */
export function toHistoryQuery(query: QueryProperties | AppliedQuery): QueryProperties {
	const properties: QueryProperties = { ...query, update: readUpdate(query) };
	return Object.fromEntries(
		historyProperties
			.map(name => [name, properties[name]] as const)
			.filter(([, value]) => (typeof value === 'object' ? !isEmpty(value) : value)),
	);
}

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

/** As the files have it, where small numbers are of no special type. */
const toStoredQuery = (query: AppliedQuery): QueryProperties => EJSON.parse(printQuery(toHistoryQuery(query)));

/** Brings an applied query to the top of the history. */
export const recordQuery = (applied: AppliedQuery) =>
	attempt('Failed to save recent query', async (dispatch, getState, services) => {
		const { favoriteQueries, recentQueries, recordedQueries, namespace: _ns, host } = getState();
		const query = toStoredQuery(applied);
		if (isEmpty(query)) return;
		// With `new Date()` in its text it was another one when it ran before.
		const before = recordedQueries.filter(recorded => isQueryEqual(recorded, applied)).map(toStoredQuery);
		const isSame = (stored: RecentQuery) => [query, ...before].some(one => isQueryEqual(toHistoryQuery(stored), one));
		dispatch({ type: 'gannet-query-bar/QueryRecorded', query: applied });

		const favorite = favoriteQueries.find(isSame);
		if (favorite) {
			await dispatch(touchFavoriteQuery(favorite));
			return;
		}
		const recent = recentQueries.find(isSame);
		if (recent) await services.recentQueryStorage?.updateAttributes(recent._id, { ...touched(recent, host), ...query });
		else await services.recentQueryStorage?.saveQuery({ ...query, _ns, _host: host });
		await dispatch(fetchRecentQueries());
	});

const touchFavoriteQuery = (favorite: FavoriteQuery) =>
	attempt('Failed to update favorite query', async (dispatch, getState, { favoriteQueryStorage }) => {
		await favoriteQueryStorage?.updateAttributes(favorite._id, touched(favorite, getState().host));
		await dispatch(fetchFavoriteQueries());
	});

/** With all attributes, because another window may have deleted the query since. */
const touched = <Query extends RecentQuery>(query: Query, host: string): Query => ({
	...query,
	_host: query._host || host,
	_lastExecuted: new Date(),
});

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

/** Moves a query to the favourites, where it keeps its identity. */
export const saveRecentAsFavorite = (recent: RecentQuery, name: string) =>
	attempt('Failed to save recent query as favorite', async (dispatch, getState, { favoriteQueryStorage }) => {
		const now = new Date();
		const stored = await favoriteQueryStorage?.updateAttributes(recent._id, {
			...recent,
			_host: recent._host || getState().host,
			_name: name.trim(),
			_dateSaved: now,
			_dateModified: now,
		});
		if (!stored) throw new Error('The query could not be saved');
		void dispatch(fetchFavoriteQueries());
		void dispatch(deleteRecentQuery(recent._id));
	});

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
			const queryProperties = toHistoryQuery(query);
			return {
				type,
				lastExecuted: query._lastExecuted,
				queryProperties: option === 'filter' ? queryProperties : pick(queryProperties, option),
			};
		})
		.filter(({ queryProperties }) => !isEmpty(queryProperties));
	return uniqBy(items, ({ queryProperties }) => EJSON.stringify(queryProperties)).reverse();
}
