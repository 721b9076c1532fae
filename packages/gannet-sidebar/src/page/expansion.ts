/*
 * Keeps which connections and databases stand open in the tree, as a reducer that leaves its input
 * unchanged. What the filter opens is marked 'tempExpanded', apart from what is opened by a
 * toggle, so that it can be undone. Each new filter result first undoes the marks of the one
 * before.
 */
import type { FilteredConnection } from './filter';

/** The filter opens things for as long as it is there. */
type DatabaseExpansion = 'expanded' | 'tempExpanded';

interface ExpansionState {
	/** Undefined is expanded. */
	state?: 'collapsed' | 'tempExpanded';
	/** The open databases by name. */
	databases: ReadonlyMap<string, DatabaseExpansion>;
}

/** By connection, for those that are connected. */
type Expansions = Readonly<Record<string, ExpansionState>>;

type ExpansionAction =
	| { type: 'sidebar/active-connections/CONNECTIONS_CHANGED'; connectionIds: readonly string[] }
	| { type: 'sidebar/active-connections/CONNECTION_TOGGLE'; connectionId: string; expand: boolean }
	| { type: 'sidebar/active-connections/DATABASE_TOGGLE'; connectionId: string; databaseId: string; expand: boolean }
	| { type: 'sidebar/active-connections/COLLAPSE_ALL' }
	| { type: 'sidebar/active-connections/FILTER_CONNECTIONS'; filtered: readonly FilteredConnection[] }
	| { type: 'sidebar/active-connections/CLEAR_FILTER' };

const closedDatabases: ExpansionState['databases'] = new Map();

const mapValues = (expansions: Expansions, change: (expansion: ExpansionState) => ExpansionState): Expansions =>
	Object.fromEntries(Object.entries(expansions).map(([id, expansion]) => [id, change(expansion)]));

/**
 * Both 'collapsed' and 'tempExpanded' become 'collapsed', while undefined stays expanded.
 */
const revertTemporaryExpansion = ({ state, databases }: ExpansionState): ExpansionState => ({
	state: state && 'collapsed',
	databases: new Map([...databases].filter(([, expansion]) => expansion !== 'tempExpanded')),
});

function applyTemporaryExpansion(expansion: ExpansionState, matches: readonly string[]): ExpansionState {
	const databases = new Map(expansion.databases);
	for (const name of matches) databases.set(name, 'tempExpanded');
	return { state: expansion.state && 'tempExpanded', databases };
}

export function reduceExpansions(expansions: Expansions, action: ExpansionAction): Expansions {
	// A connection without an entry counts as expanded, with its databases closed.
	const get = (connectionId: string): ExpansionState => expansions[connectionId] ?? { databases: closedDatabases };
	switch (action.type) {
		case 'sidebar/active-connections/CONNECTIONS_CHANGED':
			// Drops the entries of connections no longer listed, so one that comes back later
			// starts from the default.
			return Object.fromEntries(action.connectionIds.map(id => [id, get(id)]));
		case 'sidebar/active-connections/CONNECTION_TOGGLE': {
			const { state: before, databases } = get(action.connectionId);
			const state = action.expand ? undefined : 'collapsed';
			// Expanding a connection that is 'tempExpanded' gets past this check and sets
			// undefined, so it stays open once the filter is cleared.
			if (before === state) return expansions;
			return { ...expansions, [action.connectionId]: { state, databases } };
		}
		case 'sidebar/active-connections/DATABASE_TOGGLE': {
			const { state, databases } = get(action.connectionId);
			// Likewise, a 'tempExpanded' database that is toggled open becomes 'expanded' and
			// outlives the filter.
			if (databases.get(action.databaseId) === (action.expand ? 'expanded' : undefined)) return expansions;
			const changed = new Map(databases);
			if (action.expand) changed.set(action.databaseId, 'expanded');
			else changed.delete(action.databaseId);
			return { ...expansions, [action.connectionId]: { state, databases: changed } };
		}
		case 'sidebar/active-connections/COLLAPSE_ALL':
			return mapValues(expansions, () => ({ state: 'collapsed', databases: closedDatabases }));
		case 'sidebar/active-connections/CLEAR_FILTER':
			return mapValues(expansions, revertTemporaryExpansion);
		case 'sidebar/active-connections/FILTER_CONNECTIONS': {
			// If one search opened database x and the next matches only y, x has to close before y
			// opens.
			const next = { ...mapValues(expansions, revertTemporaryExpansion) };
			for (const { connection, matches } of action.filtered) {
				const { id } = connection.connectionInfo;
				// Without matches the connection's own name passed, and it stays as it stands. An
				// empty list still opens a collapsed connection, because a database name passed.
				if (matches && next[id]) next[id] = applyTemporaryExpansion(next[id], matches);
			}
			return next;
		}
	}
}
