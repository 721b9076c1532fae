import type { Document } from '@gannet/bson';
import type { BSONLibrary } from './bson-library';
import type {
	BulkWriteReply,
	ClientBulkWriteReply,
	DriverAggregationCursor,
	DriverBulkOperation,
	DriverChangeStream,
	DriverClientEncryption,
	DriverCursor,
	DriverFindCursor,
	DriverSession,
	InsertManyReply,
	InsertOneReply,
} from './driver-objects';

/** The programs that a shell can run in. */
export type Platform = 'CLI' | 'Gannet' | 'Browser' | 'JavaShell';

/** What is known of a server and the way to it. */
export interface ConnectExtraInfo {
	is_localhost: boolean;
	is_do_url: boolean;
	is_skyloft_url: boolean;
	is_skyloft: boolean;
	server_version?: string;
	node_version: string;
	server_os: string | null;
	/** The connection string as it is, with its secrets. */
	uri: string;
	server_arch: string | null;
	is_enterprise: boolean;
	auth_type?: string;
	is_data_federation: boolean;
	is_stream: boolean;
	dl_version: string | null;
	skyloft_version: string | null;
	is_genuine: boolean;
	non_genuine_server_name: string;
	is_local_skyloft: boolean;
}

export interface ConnectionInfo {
	buildInfo: Document | null;
	resolvedHostname?: string;
	extraInfo: ConnectExtraInfo;
}

/** As much of the driver's knowledge of a deployment as the shell reads. */
export interface TopologyDescription {
	type: string;
	setName: string | null;
	servers: ReadonlyMap<string, { type: string; setName: string | null }>;
}

/** The driver's client, of which the shell reads options only. */
export interface RawClient {
	options: { tls?: boolean; serverApi?: { version: string; strict?: boolean; deprecationErrors?: boolean } };
}

/**
 * The shell's only way to a deployment: one for each connection. Options reach the driver as they are, and the driver's
 * errors reach the caller. A write or a `distinct` with the option `explain` gives the server's explanation instead of its
 * result.
 */
export interface ServiceProvider {
	readonly platform: Platform;
	/** The database that the connection string names; empty when it names none. */
	readonly initialDb: string;
	readonly bsonLibrary: BSONLibrary;

	// Reads. Cursors are there at once and send nothing until they are read.
	find(database: string, collection: string, filter?: Document, options?: Document): DriverFindCursor;
	/** The last argument holds `readConcern`, `$readPreference` and the fields of a write concern. */
	aggregate(
		database: string,
		collection: string,
		pipeline: Document[],
		options?: Document,
		databaseOptions?: Document,
	): DriverAggregationCursor;
	aggregateDb(
		database: string,
		pipeline: Document[],
		options?: Document,
		databaseOptions?: Document,
	): DriverAggregationCursor;
	count(database: string, collection: string, query?: Document, options?: Document): Promise<number>;
	countDocuments(database: string, collection: string, filter?: Document, options?: Document): Promise<number>;
	estimatedDocumentCount(database: string, collection: string, options?: Document): Promise<number>;
	distinct(
		database: string,
		collection: string,
		field: string,
		filter?: Document,
		options?: Document,
	): Promise<unknown[] | Document>;
	/** Watches a collection, a database when there is no collection, or everything when there is neither. */
	watch(
		pipeline: Document[],
		options: Document,
		databaseOptions?: Document,
		database?: string,
		collection?: string,
	): DriverChangeStream;

	// Writes
	insertOne(database: string, collection: string, document: Document, options?: Document): Promise<InsertOneReply>;
	insertMany(database: string, collection: string, documents: Document[], options?: Document): Promise<InsertManyReply>;
	/** Gives `acknowledged`, `matchedCount`, `modifiedCount`, `upsertedCount` and `upsertedId`, as do the next two. */
	updateOne(
		database: string,
		collection: string,
		filter: Document,
		update: Document | Document[],
		options?: Document,
	): Promise<Document>;
	updateMany(
		database: string,
		collection: string,
		filter: Document,
		update: Document | Document[],
		options?: Document,
	): Promise<Document>;
	replaceOne(
		database: string,
		collection: string,
		filter: Document,
		replacement: Document,
		options?: Document,
	): Promise<Document>;
	/** Gives `acknowledged` and `deletedCount`, as does the next. */
	deleteOne(database: string, collection: string, filter: Document, options?: Document): Promise<Document>;
	deleteMany(database: string, collection: string, filter: Document, options?: Document): Promise<Document>;
	/** Gives the document as `value`, as do the next two. */
	findOneAndDelete(database: string, collection: string, filter: Document, options?: Document): Promise<Document>;
	findOneAndReplace(
		database: string,
		collection: string,
		filter: Document,
		replacement: Document,
		options?: Document,
	): Promise<Document>;
	findOneAndUpdate(
		database: string,
		collection: string,
		filter: Document,
		update: Document | Document[],
		options?: Document,
	): Promise<Document>;
	bulkWrite(database: string, collection: string, operations: Document[], options?: Document): Promise<BulkWriteReply>;
	initializeBulkOp(
		database: string,
		collection: string,
		ordered: boolean,
		options?: Document,
	): Promise<DriverBulkOperation>;
	clientBulkWrite(models: Document[], options?: Document): Promise<ClientBulkWriteReply>;

	// Commands
	/** Gives the server's reply, whatever it says. */
	runCommand(database: string, command: Document, options?: Document): Promise<Document>;
	/** Fails unless the reply's `ok` is 1. */
	runCommandWithCheck(database: string, command: Document, options?: Document): Promise<Document>;
	runCursorCommand(database: string, command: Document, options?: Document): DriverCursor;

	// Databases, collections and indexes
	listDatabases(database: string, options?: Document): Promise<{ databases: Document[] }>;
	dropDatabase(database: string, options?: Document): Promise<Document>;
	listCollections(database: string, filter?: Document, options?: Document): Promise<Document[]>;
	createCollection(database: string, collection: string, options?: Document): Promise<{ ok: number }>;
	renameCollection(database: string, from: string, to: string, options?: Document): Promise<{ ok: number }>;
	dropCollection(database: string, collection: string, options?: Document): Promise<boolean>;
	createIndexes(database: string, collection: string, indexes: Document[], options?: Document): Promise<string[]>;
	getIndexes(database: string, collection: string, options?: Document): Promise<Document[]>;
	getSearchIndexes(database: string, collection: string, name?: string, options?: Document): Promise<Document[]>;
	createSearchIndexes(database: string, collection: string, descriptions: Document[]): Promise<string[]>;
	dropSearchIndex(database: string, collection: string, name: string): Promise<void>;
	updateSearchIndex(database: string, collection: string, name: string, definition: Document): Promise<void>;

	// The connection
	startSession(options?: Document): DriverSession;
	/** Signs in as somebody else: `user`, `pwd`, `authDb`, `mechanism`. */
	authenticate(credentials: Document): Promise<{ ok: number }>;
	/** Goes on without a user. */
	logout(): Promise<{ ok: number }>;
	/** Opens another connection. */
	getNewConnection(connectionString: string, driverOptions?: Document): Promise<ServiceProvider>;
	/** Connects anew with options that take the place of those of the same name. */
	resetConnectionOptions(options: Document): Promise<void>;
	/** Has the servers stop what they do for the connection, which goes on. */
	stopCommands(): Promise<void>;
	/** Stops everything that runs on the connection, and gives what opens it again. */
	suspend(): Promise<() => Promise<void>>;
	close(force?: boolean): Promise<void>;
	getConnectionInfo(): Promise<ConnectionInfo>;
	getTopology(): { description: TopologyDescription } | undefined;
	getRawClient(): RawClient;
	readPreferenceFromOptions(options: {
		readPreference: unknown;
		readPreferenceTags?: unknown;
		hedge?: unknown;
	}): unknown;
	getReadPreference(): { mode: string; tags?: unknown };
	getReadConcern(): { level: string } | undefined;
	getWriteConcern(): unknown;
	/** The form in which servers keep a password that the client has digested. */
	digestPassword(username: string, password: string): string;

	// What not every provider has
	getURI?(): string | undefined;
	getFleOptions?(): Document | undefined;
	createClientEncryption?(options: Document): DriverClientEncryption;
	createEncryptedCollection?(
		database: string,
		collection: string,
		options: Document,
		encryption: DriverClientEncryption,
	): Promise<{ collection: unknown; encryptedFields: Document }>;
}
