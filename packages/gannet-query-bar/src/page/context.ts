import type { QueryBarService, QuerySource } from '@gannet/collection-tab-contracts';
import { createServiceLocator } from '@gannet/gannet-app-registry';
import { createContext, useMemo } from 'react';
import { createSelectorHook, createStoreHook, type ReactReduxContextValue } from 'react-redux';
import { isQueryEqual, queryFromFields } from './query-options';
import { changeQuery, getLastAppliedQuery, type QueryBarAction, type QueryBarState, type QueryBarStore } from './store';

/** Leads to the query bar from below the sub-tabs, which have stores of their own. */
export const QueryBarContext = createContext<ReactReduxContextValue<QueryBarState, QueryBarAction> | null>(null);

const useQueryBarStore = createStoreHook(QueryBarContext).withTypes<QueryBarStore>();
export const useQueryBarSelector = createSelectorHook(QueryBarContext).withTypes<QueryBarState>();
export const useQueryBarDispatch = () => useQueryBarStore().dispatch;

/** The query bar of the enclosing collection. Asking it draws nothing again when the query changes. */
export function useQueryBarService(): QueryBarService {
	const { dispatch, getState } = useQueryBarStore();
	return useMemo(
		() => ({
			getCurrentQuery: () => queryFromFields(getState().fields),
			getLastAppliedQuery: source => getLastAppliedQuery(getState(), source ?? undefined),
			changeQuery: (...edit) => dispatch(changeQuery(...edit)),
		}),
		[dispatch, getState],
	);
}

/** Hands a sub-tab the query bar of its collection. */
export const queryBarServiceLocator = createServiceLocator(useQueryBarService, 'queryBarServiceLocator');

/** What was applied last in a sub-tab, or in any. */
export const useLastAppliedQuery = (source?: QuerySource) =>
	useQueryBarSelector(state => getLastAppliedQuery(state, source));

/** Whether another sub-tab has applied a different query since. */
export function useIsLastAppliedQueryOutdated(source: QuerySource): boolean {
	const last = useLastAppliedQuery();
	const own = useLastAppliedQuery(source);
	return useMemo(() => !isQueryEqual(last, own), [last, own]);
}
