import type { AppliedQuery, QueryBarService, QuerySource } from '@gannet/collection-tab-contracts';
import { createServiceLocator } from '@gannet/gannet-app-registry';
import { useMemo } from 'react';
import { areFieldsValid, isQueryEqual, queryFromFields } from './query-options';
import { changeQuery, getLastAppliedQuery, queryBarStore } from './store';

/** The query bar of the enclosing collection. Asking it draws nothing again when the query changes. */
export function useQueryBarService(): QueryBarService {
	const { dispatch, getState } = queryBarStore.useStore();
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

/** What the query bar shows, applied or not. Draws again when it changes. */
export function useQueryBarQuery(): AppliedQuery {
	const fields = queryBarStore.useSelector(state => state.fields);
	return useMemo(() => queryFromFields(fields), [fields]);
}

/** What was applied last in a sub-tab, or in any. */
export const useLastAppliedQuery = (source?: QuerySource) =>
	queryBarStore.useSelector(state => getLastAppliedQuery(state, source));

/** Whether the user has typed something else than what was applied last in a sub-tab. What isn't valid can't be that. */
export const useHasUnappliedText = (source: QuerySource) =>
	queryBarStore.useSelector(
		state =>
			!areFieldsValid(state.fields) || !isQueryEqual(queryFromFields(state.fields), getLastAppliedQuery(state, source)),
	);
