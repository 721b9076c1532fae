import escapeRegExp from 'lodash/escapeRegExp';
import { isOpen, type SidebarConnection } from './connections';
import type { SidebarDatabase } from './databases';

export interface ConnectionsFilter {
	/** Null lets every name pass. */
	regex: RegExp | null;
	/** Leaves out what isn't connected. */
	excludeInactive: boolean;
}

/** Names match that hold the text as it is, too. One that is no regular expression, or not yet, filters nothing. */
export function makeFilterPattern(text: string): RegExp | null {
	try {
		return text ? new RegExp(`${new RegExp(text).source}|${escapeRegExp(text)}`, 'i') : null;
	} catch {
		return null;
	}
}

export interface FilteredConnection {
	connection: SidebarConnection;
	/**
	 * The databases with a collection whose name passes. Undefined when the connection's own name does: it is shown whole
	 * then, as it stands.
	 */
	matches?: readonly string[];
}

export function filterConnections(
	connections: readonly SidebarConnection[],
	{ regex, excludeInactive }: ConnectionsFilter,
): FilteredConnection[] {
	const passes = (name: string) => !regex || regex.test(name);
	return connections.flatMap((connection): FilteredConnection[] => {
		const { name, connectionStatus } = connection;
		if (excludeInactive && connectionStatus !== 'connected' && connectionStatus !== 'connecting') return [];
		if (passes(name)) return [{ connection }];
		if (!isOpen(connection)) return [];
		const matches: string[] = [];
		const databases = connection.databases.flatMap(database => {
			const filtered = filterDatabase(database, passes);
			if (filtered?.hasMatches) matches.push(database.name);
			return filtered ? [filtered.database] : [];
		});
		return databases.length > 0 ? [{ connection: { ...connection, databases }, matches }] : [];
	});
}

/** A database that passes keeps all collections; one that doesn't is there only for those that do. */
function filterDatabase(database: SidebarDatabase, passes: (name: string) => boolean) {
	if (passes(database.name)) {
		return { database, hasMatches: database.collections.some(({ name }) => passes(name)) };
	}
	const collections = database.collections.filter(({ _id, name }) => passes(name) || passes(_id));
	return collections.length > 0 ? { database: { ...database, collections }, hasMatches: true } : undefined;
}
