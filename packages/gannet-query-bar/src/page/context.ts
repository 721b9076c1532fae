import type { ChangeQuery, QueryBarService, QuerySource } from '@gannet/collection-tab-contracts';
import { createServiceLocator } from '@gannet/gannet-app-registry';
import { createContext, useCallback, useMemo } from 'react';
import { createSelectorHook, createStoreHook, type ReactReduxContextValue } from 'react-redux';
import { isQueryEqual, queryFromFields } from './query-options';
import { changeQuery, getLastAppliedQuery, type QueryBarState, type QueryBarStore } from './store';

/** Leads to the query bar from below the sub-tabs, which have stores of their own. */
export const QueryBarContext = createContext<ReactReduxContextValue<QueryBarState> | null>(null);

export const useQueryBarStore = createStoreHook(QueryBarContext) as unknown as () => QueryBarStore;
export const useQueryBarSelector = createSelectorHook(QueryBarContext).withTypes<QueryBarState>();
export const useQueryBarDispatch = () => useQueryBarStore().dispatch;

/** Hands a sub-tab the query bar of its collection. */
export const queryBarServiceLocator = createServiceLocator(function useQueryBarService(): QueryBarService {
	const { dispatch, getState } = useQueryBarStore();
	return useMemo(
		() => ({
			getCurrentQuery: () => queryFromFields(getState().fields),
			getLastAppliedQuery: source => getLastAppliedQuery(getState(), source ?? undefined),
			changeQuery: (...edit) => dispatch(changeQuery(...edit)),
		}),
		[dispatch, getState],
	);
}, 'queryBarServiceLocator');

/** What the query bar shows, applied or not. */
export function useQueryBarQuery() {
	const fields = useQueryBarSelector(state => state.fields);
	return useMemo(() => queryFromFields(fields), [fields]);
}

/** What was applied last in a sub-tab, or in any. */
export const useLastAppliedQuery = (source?: QuerySource) =>
	useQueryBarSelector(state => getLastAppliedQuery(state, source));

/** Whether another sub-tab has applied a different query since. */
export function useIsLastAppliedQueryOutdated(source: QuerySource): boolean {
	const last = useLastAppliedQuery();
	const own = useLastAppliedQuery(source);
	return useMemo(() => !isQueryEqual(last, own), [last, own]);
}

export function useChangeQueryBarQuery(): ChangeQuery {
	const dispatch = useQueryBarDispatch();
	return useCallback((...edit) => dispatch(changeQuery(...edit)), [dispatch]);
}
