import type { ConnectExtraInfo } from '@gannet/shell-service-provider';
import type { JSONSchema } from '@gannet/veltodb-schema';
import type { Topology } from './framework/metadata';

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
