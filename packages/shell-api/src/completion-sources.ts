/*
 * Gives completion what it needs to know about the running shell, in two forms: one that follows
 * the current database, and one that is told which connection and database to look at. Both are
 * plain objects of functions around the same shell state, and they read it when they are called,
 * so a change of database or connection shows at the next call. Names pass through one filter that
 * turns a missing connection or missing rights into an empty list and lets other errors through.
 */
import { ShellApiErrors } from '@gannet/shell-errors';
import type { ConnectExtraInfo, TopologyDescription } from '@gannet/shell-service-provider';
import type { JSONSchema } from '@gannet/veltodb-schema';
import type { Topology } from './framework/metadata';
import { isPrintableName, startsWithIgnoringCase } from './helpers/names';
import type { ShellInstanceState } from './instance-state';

export interface ApiVersionInfo {
	version: string;
	strict: boolean;
	deprecationErrors: boolean;
}

/** What completion from fixed lists asks of a shell. Everything follows the current database. */
export interface AutocompleteParameters {
	/** Undefined as long as the driver hasn't seen the deployment. */
	topology(): Topology | undefined;
	apiVersionInfo(): ApiVersionInfo | undefined;
	connectionInfo(): ConnectExtraInfo | undefined;
	/** Names that begin with the prefix, whatever the case. */
	getCollectionCompletionsForCurrentDb(prefix: string): Promise<string[]>;
	getDatabaseCompletions(prefix: string): Promise<string[]>;
}

/** What completion by types asks of a shell. */
export interface AutocompletionContext {
	/** Undefined without a connection. */
	currentDatabaseAndConnection(): { connectionId: string; databaseName: string } | undefined;
	databasesForConnection(connectionId: string): Promise<string[]>;
	collectionsForDatabase(connectionId: string, databaseName: string): Promise<string[]>;
	/** Made of a few documents of the collection. */
	schemaInformationForCollection(
		connectionId: string,
		databaseName: string,
		collectionName: string,
	): Promise<JSONSchema>;
}

/**
 * Types that are missing here, such as that of a directly connected server, are left to
 * topologyOf.
 */
const topologies: Readonly<Record<string, Topology>> = {
	ReplicaSetNoPrimary: 'ReplSet',
	ReplicaSetWithPrimary: 'ReplSet',
	Sharded: 'Sharded',
	LoadBalanced: 'LoadBalanced',
};

/** The kind of a deployment, also of one that the driver has been told to see as a single server. */
function topologyOf({ type, servers }: TopologyDescription): Topology {
	const [server, ...others] = servers.values();
	const known = topologies[type];
	// A type from the table wins, whatever the servers are. With an unknown type, only a single
	// server can tell more: none, or two and more, give `Standalone`.
	if (known || !server || others.length) return known ?? 'Standalone';
	if (server.type === 'Veltos') return 'Sharded';
	// A lone member of a replica set counts as the set, so a server type such as `RSSecondary`
	// gives `ReplSet`.
	return server.type === 'PossiblePrimary' || server.type.startsWith('RS') ? 'ReplSet' : 'Standalone';
}

/** Nothing without a connection or the right to see it. */
async function unlessRefused<T>(find: () => Promise<T[]>): Promise<T[]> {
	try {
		// The `await` is needed: without it, a rejected promise would leave the function before
		// `catch` could see it.
		return await find();
	} catch (error) {
		const { code, codeName } = error as { code?: unknown; codeName?: unknown };
		if (code === ShellApiErrors.NotConnected || codeName === 'Unauthorized') return [];
		throw error;
	}
}

const findNames = async (find: () => Promise<string[]>) => (await unlessRefused(find)).filter(isPrintableName);

export const makeAutocompleteParameters = (state: ShellInstanceState): AutocompleteParameters => ({
	topology() {
		const description = state.currentServiceProvider.getTopology()?.description;
		return description && topologyOf(description);
	},
	apiVersionInfo: () => state.apiVersionInfo(),
	connectionInfo: () => state.cachedConnectionInfo()?.extraInfo,
	async getCollectionCompletionsForCurrentDb(prefix) {
		// The async function around the access makes an error thrown by `currentDb` itself part of
		// what unlessRefused handles.
		const names = await findNames(async () => state.currentDb._getCollectionNamesForCompletion());
		return names.filter(name => startsWithIgnoringCase(name, prefix));
	},
	async getDatabaseCompletions(prefix) {
		const names = await findNames(async () => state.currentDb._velto._getDatabaseNamesForCompletion());
		return names.filter(name => startsWithIgnoringCase(name, prefix));
	},
});

export const makeAutocompletionContext = (state: ShellInstanceState): AutocompletionContext => ({
	currentDatabaseAndConnection() {
		try {
			const { _velto: velto, _name: databaseName } = state.currentDb;
			return { connectionId: velto._getConnectionId(), databaseName };
		} catch (error) {
			// This one error counts as having no connection. Anything else is passed on.
			if ((error as Error).name === 'VeltoshInvalidInputError') return undefined;
			throw error;
		}
	},
	databasesForConnection(connectionId) {
		const velto = state.getVeltoByConnectionId(connectionId);
		return findNames(() => velto._getDatabaseNamesForCompletion());
	},
	collectionsForDatabase(connectionId, databaseName) {
		const velto = state.getVeltoByConnectionId(connectionId);
		return findNames(async () => velto._getDb(databaseName)._getCollectionNamesForCompletion());
	},
	async schemaInformationForCollection(connectionId, databaseName, collectionName) {
		const collection = state.getVeltoByConnectionId(connectionId)._getDb(databaseName)._getCollection(collectionName);
		// Without the right to read, the list is empty, and the schema is made from no documents
		// instead of completion failing.
		const documents = await unlessRefused(() => collection._getSampleDocsForCompletion());
		// Loaded at the first call, so that a shell that never completes field names doesn't pay
		// for the package. The import at the top is of a type and loads nothing.
		const { analyzeDocuments } = await import('@gannet/veltodb-schema');
		return (await analyzeDocuments(documents)).getVeltoDBJsonSchema();
	},
});
