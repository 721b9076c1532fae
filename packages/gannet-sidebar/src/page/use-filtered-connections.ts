/*
 * Holds which connections and databases are expanded in one reducer and joins that with the
 * filtered list. Changes of the open connections and of the filter's result reach the reducer
 * through layout effects, the user's toggles through the returned callbacks. The reducer's state
 * then becomes a map for the tree.
 */
import { useGlobalAppRegistry } from '@gannet/gannet-app-registry/page';
import { useEffect, useLayoutEffect, useMemo, useReducer } from 'react';
import { isOpen, type SidebarConnection } from './connections';
import { reduceExpansions } from './expansion';
import { type ConnectionsFilter, filterConnections } from './filter';
import type { ExpandedMap } from './tree-items';

/** Filters the connections, and keeps what of them is expanded. */
export function useFilteredConnections(connections: readonly SidebarConnection[], filter: ConnectionsFilter) {
	const registry = useGlobalAppRegistry();
	const [expansions, dispatch] = useReducer(reduceExpansions, {});
	const { regex, excludeInactive } = filter;
	const isFiltering = regex !== null || excludeInactive;

	// Joined into one string so that the effects below compare it by value: a new connections
	// array with the same open ids doesn't run them again.
	const openIds = connections
		.filter(isOpen)
		.map(({ connectionInfo }) => connectionInfo.id)
		.join();
	useLayoutEffect(() => {
		// Splitting an empty string gives a list with one empty id, so no open connections needs a
		// case of its own.
		const connectionIds = openIds ? openIds.split(',') : [];
		dispatch({ type: 'sidebar/active-connections/CONNECTIONS_CHANGED', connectionIds });
	}, [openIds]);

	const filtered = useMemo(
		() => (isFiltering ? filterConnections(connections, { regex, excludeInactive }) : undefined),
		[connections, isFiltering, regex, excludeInactive],
	);
	useLayoutEffect(() => {
		if (filtered) dispatch({ type: 'sidebar/active-connections/FILTER_CONNECTIONS', filtered });
		else dispatch({ type: 'sidebar/active-connections/CLEAR_FILTER' });
	}, [filtered]);

	// The lists are loaded for each filter, not for each of their changes: a silent server would be asked without end.
	useEffect(() => {
		if (isFiltering) registry.emit('sidebar-filter-navigation-list');
	}, [isFiltering, regex, excludeInactive, openIds, registry]);

	// A collapsed connection maps to null here, while its databases stay in the reducer's state.
	const expanded = useMemo(
		(): ExpandedMap =>
			new Map(
				Object.entries(expansions).map(([id, { state, databases }]) => [id, state === 'collapsed' ? null : databases]),
			),
		[expansions],
	);

	return {
		/** Undefined without a filter. */
		filtered: useMemo(() => filtered?.map(({ connection }) => connection), [filtered]),
		expanded,
		onCollapseAll: () => dispatch({ type: 'sidebar/active-connections/COLLAPSE_ALL' }),
		onConnectionToggle: (connectionId: string, expand: boolean) =>
			dispatch({ type: 'sidebar/active-connections/CONNECTION_TOGGLE', connectionId, expand }),
		onDatabaseToggle(connectionId: string, databaseId: string, expand: boolean) {
			// Emitted only when the database isn't in the expanded set yet, so expanding it twice
			// asks once.
			if (expand && !expansions[connectionId]?.databases.has(databaseId)) {
				registry.emit('sidebar-expand-database', databaseId, { connectionId });
			}
			dispatch({ type: 'sidebar/active-connections/DATABASE_TOGGLE', connectionId, databaseId, expand });
		},
	};
}
