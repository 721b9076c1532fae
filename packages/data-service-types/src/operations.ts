import type { DeserializeOptions, Document } from '@gannet/bson';
import type { ReadPreferenceMode } from '@gannet/driver';
import type {
	CollectionInfo,
	CollectionStats,
	DatabaseInfo,
	DatabaseStats,
	EncryptedFields,
	IndexDefinition,
	IndexKeyPair,
	InstanceInfo,
	ListedCollectionInfo,
	Privilege,
	Role,
	SearchIndex,
	ServerStatus,
	UpdatePreview,
} from './records';

/** What the driver takes with a call. What a call leaves out is inherited from the connection. */
interface CommandOptions extends Pick<DeserializeOptions, 'promoteValues' | 'promoteLongs' | 'bsonRegExp'> {
	maxTimeMS?: number;
	collation?: Document;
	comment?: unknown;
	hint?: string | Document;
	let?: Document;
	readPreference?: ReadPreferenceMode;
	writeConcern?: Document;
}

export interface CountOptions extends CommandOptions {
	skip?: number;
	limit?: number;
}

export interface FindOptions extends CountOptions {
	projection?: Document;
	sort?: Document | [string, number][];
	batchSize?: number;
	allowDiskUse?: boolean;
}

export interface AggregateOptions extends CommandOptions {
	batchSize?: number;
	allowDiskUse?: boolean;
	bypassDocumentValidation?: boolean;
}

interface InsertOptions extends CommandOptions {
	bypassDocumentValidation?: boolean;
}

interface InsertManyOptions extends InsertOptions {
	/** Stops at the first failure; true unless given. */
	ordered?: boolean;
}

export interface BulkWriteOptions extends InsertManyOptions, Cancellable {
	/** The limit for the write with all its repetitions. */
	timeoutMS?: number;
	checkKeys?: boolean;
	/** Leaves missing ids to the server. In the host, documents to insert can come as their BSON then. */
	forceServerObjectId?: boolean;
}

export interface UpdateOptions extends InsertOptions {
	upsert?: boolean;
	arrayFilters?: Document[];
}

export interface FindOneAndUpdateOptions extends UpdateOptions {
	projection?: Document;
	sort?: Document;
	returnDocument?: 'before' | 'after';
}

export interface Cancellable {
	/** Ends the call with its reason, and the work on the server too. */
	abortSignal?: AbortSignal;
}

export interface ExplainOptions extends Cancellable {
	/** "executionStats" unless given. */
	explainVerbosity?: 'queryPlanner' | 'queryPlannerExtended' | 'executionStats' | 'allPlansExecution';
}

/** With skip or limit, only the documents that a find would give in this order are sampled. */
export interface SampleQuery extends Pick<FindOptions, 'sort' | 'skip' | 'limit'> {
	query?: Document;
	/** 1000 unless given. */
	size?: number;
	fields?: Document;
}

export interface SampleOptions extends Cancellable {
	/** Applies when the connection string doesn't name a read preference. */
	fallbackReadPreference?: ReadPreferenceMode;
}

export interface InsertOneResult {
	acknowledged: boolean;
	insertedId: unknown;
}

export interface InsertManyResult {
	acknowledged: boolean;
	insertedCount: number;
	/** The `_id` of each document by its position in the caller's list. */
	insertedIds: Record<number, unknown>;
}

export interface UpdateResult {
	acknowledged: boolean;
	matchedCount: number;
	modifiedCount: number;
	upsertedCount: number;
	upsertedId: unknown;
}

export interface DeleteResult {
	acknowledged: boolean;
	deletedCount: number;
}

export interface BulkWriteResult {
	insertedCount: number;
	matchedCount: number;
	modifiedCount: number;
	deletedCount: number;
	upsertedCount: number;
}

/**
 * What can be done on a connected deployment. `ns` is a namespace, "database.collection". A server's refusal arrives as
 * the driver's error, with its `code`, `codeName` and `errInfo`.
 */
export interface Operations {
	instance(): Promise<InstanceInfo>;

	/** Given privileges and roles save a request for them. Without names only, the answer holds the databases' sizes. */
	listDatabases(options?: {
		nameOnly?: boolean;
		privileges?: Privilege[] | null;
		roles?: Role[] | null;
	}): Promise<DatabaseInfo[]>;
	databaseStats(database: string): Promise<DatabaseStats>;
	dropDatabase(database: string): Promise<boolean>;

	listCollections(
		database: string,
		filter?: Document,
		options?: { nameOnly?: boolean; privileges?: Privilege[] | null },
	): Promise<ListedCollectionInfo[]>;
	/** Null for a collection that the server doesn't list. */
	collectionInfo(database: string, collection: string): Promise<CollectionInfo | null>;
	collectionStats(database: string, collection: string): Promise<CollectionStats>;
	createCollection(ns: string, options: Document): Promise<void>;
	/** Creates the view in the database of its source. */
	createView(name: string, sourceNs: string, pipeline: Document[], options?: Document): Promise<void>;
	/** Changes options of a collection, such as its validation. */
	updateCollection(ns: string, flags?: Document): Promise<Document>;
	renameCollection(ns: string, newCollectionName: string): Promise<void>;
	dropCollection(ns: string): Promise<boolean>;

	find(ns: string, filter: Document, options?: FindOptions, execution?: Cancellable): Promise<Document[]>;
	aggregate(ns: string, pipeline: Document[], options?: AggregateOptions, execution?: Cancellable): Promise<Document[]>;
	/** Random documents. */
	sample(ns: string, query?: SampleQuery, options?: AggregateOptions, execution?: SampleOptions): Promise<Document[]>;
	count(ns: string, filter: Document, options?: CountOptions, execution?: Cancellable): Promise<number>;
	/** Takes the number from the collection's metadata, and gives up after 500 ms unless `maxTimeMS` says otherwise. */
	estimatedCount(ns: string, options?: CommandOptions, execution?: Cancellable): Promise<number>;
	explainFind(ns: string, filter: Document, options?: FindOptions, execution?: ExplainOptions): Promise<Document>;
	explainAggregate(
		ns: string,
		pipeline: Document[],
		options?: AggregateOptions,
		execution?: ExplainOptions,
	): Promise<Document>;

	insertOne(ns: string, document: Document, options?: InsertOptions): Promise<InsertOneResult>;
	insertMany(ns: string, documents: Document[], options?: InsertManyOptions): Promise<InsertManyResult>;
	updateOne(
		ns: string,
		filter: Document,
		update: Document | Document[],
		options?: UpdateOptions,
	): Promise<UpdateResult>;
	updateMany(
		ns: string,
		filter: Document,
		update: Document | Document[],
		options?: UpdateOptions,
	): Promise<UpdateResult>;
	replaceOne(ns: string, filter: Document, replacement: Document, options?: UpdateOptions): Promise<UpdateResult>;
	/** Null when nothing matched. */
	findOneAndUpdate(
		ns: string,
		filter: Document,
		update: Document | Document[],
		options?: FindOneAndUpdateOptions,
	): Promise<Document | null>;
	findOneAndReplace(
		ns: string,
		filter: Document,
		replacement: Document,
		options?: FindOneAndUpdateOptions,
	): Promise<Document | null>;
	deleteOne(ns: string, filter: Document, options?: CommandOptions): Promise<DeleteResult>;
	deleteMany(ns: string, filter: Document, options?: CommandOptions): Promise<DeleteResult>;
	bulkWrite(ns: string, operations: Document[], options?: BulkWriteOptions): Promise<BulkWriteResult>;
	/** Shows what an update would change, on a few documents and without changing anything. */
	previewUpdate(
		ns: string,
		filter: Document,
		update: Document | Document[],
		options?: Cancellable & {
			collation?: Document;
			hint?: string | Document;
			/** 10 unless given. */
			sample?: number;
			/** In milliseconds, 1000 unless given. */
			timeout?: number;
		},
	): Promise<UpdatePreview>;

	indexes(ns: string, options?: CommandOptions): Promise<IndexDefinition[]>;
	/** Takes the key as pairs, which keep their order where a record moves names that look like numbers. Gives the index's name. */
	createIndex(ns: string, spec: readonly IndexKeyPair[], options?: Document): Promise<string>;
	dropIndex(ns: string, name: string): Promise<Document>;
	isListSearchIndexesSupported(ns: string): Promise<boolean>;
	getSearchIndexes(ns: string): Promise<SearchIndex[]>;
	/** Gives the index's name. */
	createSearchIndex(ns: string, description: { name: string; type?: string; definition: Document }): Promise<string>;
	updateSearchIndex(ns: string, name: string, definition: Document): Promise<void>;
	dropSearchIndex(ns: string, name: string): Promise<void>;

	serverStatus(): Promise<ServerStatus>;
	/** How long each collection was read and written, and in a replica set by which member. */
	top(): Promise<{ totals?: Document; host?: string }>;
	currentOp(): Promise<{ inprog: Document[] }>;
	killOp(id: number | string, comment?: string): Promise<Document>;

	listStreamProcessors(filter?: Document): Promise<Document[]>;
	startStreamProcessor(name: string): Promise<void>;
	stopStreamProcessor(name: string): Promise<void>;
	dropStreamProcessor(name: string): Promise<void>;

	/** False when writing the document back would store decrypted fields in plain. */
	isUpdateAllowed(ns: string, document: Document): Promise<boolean>;
	knownSchemaForCollection(ns: string): Promise<{ hasSchema: boolean; encryptedFields: EncryptedFields }>;
	/** Gives the new key's id. */
	createDataKey(provider: string, options?: Document): Promise<unknown>;
}
