// The driver's public classes as declared for the packages above, until each has its body.
import type { EventEmitter } from 'node:events';
import type { Readable } from 'node:stream';
import type { Binary, Document, Long, Timestamp } from '@gannet/bson';
import type { WriteError } from '../errors';
import type { ReadPreference, ReadPreferenceLike, TagSet } from '../read-preference';
import type { ClusterTime, ServerType, TopologyType } from '../topology-constants';
import type { BSONOptions } from './bson-options';
import type { ReadConcern, ReadConcernLike, WriteConcern, WriteConcernLike } from './concerns';
import type { ExplainVerbosity } from './explain';
import type * as o from './types';

/**
 * The size limits can be null, so a caller has to test them before calculating with them.
 */
export interface ServerDescription {
	address: string;
	type: ServerType;
	error: Error | null;
	tags: TagSet;
	setName: string | null;
	/**
	 * The lower and upper end of one range; unlike the limits below, neither can be null.
	 */
	minWireVersion: number;
	maxWireVersion: number;
	maxBsonObjectSize: number | null;
	maxMessageSizeBytes: number | null;
	maxWriteBatchSize: number | null;
	/**
	 * `readonly` binds those who use the type; it doesn't freeze the object, whose other fields
	 * may change.
	 */
	readonly isWritable: boolean;
	readonly isReadable: boolean;
	readonly isDataBearing: boolean;
}
export interface TopologyDescription {
	type: TopologyType;
	setName: string | null;
	/** By address. */
	servers: Map<string, ServerDescription>;
	readonly error: Error | null;
}

/**
 * What the three command events share. `requestId` is in each, so a listener can match a start
 * with its outcome.
 */
interface CommandEvent {
	address: string;
	/**
	 * May be a number or absent, unlike the heartbeats' field of the same name, so code that
	 * handles both kinds can't treat them alike.
	 */
	connectionId?: number | string;
	requestId: number;
	commandName: string;
	serverConnectionId: number | null;
}
/**
 * Maps each event to the arguments of its listeners: `close` gives none, the others give one
 * record. `VeltoClient` passes this map to `EventEmitter`, which types the listeners by it.
 */
export interface VeltoClientEvents {
	close: [];
	serverOpening: [{ address: string }];
	serverClosed: [{ address: string }];
	/**
	 * Carries both states, so a listener can compare them without keeping the last one.
	 */
	serverDescriptionChanged: [
		{ address: string; previousDescription: ServerDescription; newDescription: ServerDescription },
	];
	topologyDescriptionChanged: [{ previousDescription: TopologyDescription; newDescription: TopologyDescription }];
	/** `connectionId` is the server's address, a key of the topology's `servers`; `duration` is in milliseconds. */
	serverHeartbeatStarted: [{ connectionId: string }];
	serverHeartbeatSucceeded: [{ connectionId: string; duration: number; reply: Document }];
	serverHeartbeatFailed: [{ connectionId: string; duration: number; failure: Error }];
	/**
	 * Only the start carries the command and the database; the outcomes carry the duration.
	 * Whoever wants both must keep the start until its outcome comes.
	 */
	commandStarted: [CommandEvent & { command: Document; databaseName: string }];
	/**
	 * The reply is unknown to the compiler and has to be narrowed before use.
	 */
	commandSucceeded: [CommandEvent & { duration: number; reply: unknown }];
	commandFailed: [CommandEvent & { duration: number; failure: Error }];
}

/**
 * Since any further name is allowed as `unknown`, the compiler doesn't report a misspelt option.
 */
export interface VeltoClientOptions extends BSONOptions {
	monitorCommands?: boolean;
	/**
	 * Takes the looser forms; the client's own `readPreference` gives the class.
	 */
	readPreference?: ReadPreferenceLike;
	readConcern?: ReadConcernLike;
	writeConcern?: WriteConcernLike;
	serverApi?: { version: string; strict?: boolean; deprecationErrors?: boolean };
	authMechanismProperties?: Document;
	autoEncryption?: Document;
	/** Any other option of the connection string, and those of the TLS library. */
	[option: string]: unknown;
}

/**
 * `declare` emits no code. Whoever needs one of these classes at run time, for `new` or
 * `instanceof`, must import it from the module that has its body.
 */
export declare class VeltoClient extends EventEmitter<VeltoClientEvents> {
	constructor(connectionString: string, options?: VeltoClientOptions);
	/**
	 * The options with `hosts` and `metadata` filled in. An option without a named field, such as
	 * `socketTimeoutMS`, has the type `unknown` here.
	 */
	options: VeltoClientOptions & {
		hosts: { toString(): string }[];
		srvHost?: string;
		metadata: { driver: { name: string; version: string } };
	};
	/**
	 * May be absent, so test it first, as a cursor does before it tells the server to drop it.
	 */
	readonly topology?: { description: TopologyDescription };
	readonly readPreference: ReadPreference;
	/**
	 * Can be missing at either level, and the inner record can also be null. `version` is a
	 * bigint, which `JSON.stringify` refuses; `versionStr` can be printed.
	 */
	readonly autoEncrypter?: { cryptSharedLibVersionInfo?: { version: bigint; versionStr: string } | null };
	/**
	 * Resolves to the client itself, so that creating and connecting can be one expression.
	 */
	connect(): Promise<this>;
	/** Ends all sessions; with `force` it doesn't wait for commands that still run. */
	close(force?: boolean): Promise<void>;
	db(name?: string, options?: DbOptions): Db;
	/**
	 * The caller ends this session. A cursor that is given it leaves it open, as it ends just the
	 * session that it owns.
	 */
	startSession(options?: ClientSessionOptions): ClientSession;
	/**
	 * Resolves to a plain document, not to the `BulkWriteResult` that a collection's `bulkWrite`
	 * gives.
	 */
	bulkWrite(models: Document[], options?: o.BulkWriteOptions): Promise<Document>;
	watch(pipeline?: Document[], options?: o.ChangeStreamOptions): ChangeStream;
}

/**
 * What is left out here comes from the client. `Db.collection` takes the same record.
 */
export interface DbOptions extends BSONOptions {
	readPreference?: ReadPreferenceLike;
	readConcern?: ReadConcernLike;
	writeConcern?: WriteConcernLike;
}

export declare class Db {
	readonly databaseName: string;
	/** The database's own, or else the client's. */
	readonly readPreference: ReadPreference;
	admin(): Admin;
	aggregate(pipeline?: Document[], options?: o.AggregateOptions): AggregationCursor;
	collection<T extends Document = Document>(name: string, options?: DbOptions): Collection<T>;
	/**
	 * Resolves to `Collection` objects, while `listCollections` gives documents that describe
	 * them.
	 */
	collections(options?: o.ListCollectionsOptions): Promise<Collection[]>;
	command(command: Document, options?: o.OperationOptions): Promise<Document>;
	createCollection(name: string, options?: o.CreateCollectionOptions): Promise<Collection>;
	createIndex(name: string, spec: o.IndexSpecification, options?: o.CreateIndexesOptions): Promise<string>;
	dropCollection(name: string, options?: o.DropCollectionOptions): Promise<boolean>;
	dropDatabase(options?: o.CommandOperationOptions): Promise<boolean>;
	listCollections(filter?: Document, options?: o.ListCollectionsOptions): ListCollectionsCursor;
	profilingLevel(options?: o.CommandOperationOptions): Promise<string>;
	removeUser(username: string, options?: o.CommandOperationOptions): Promise<boolean>;
	renameCollection(from: string, to: string, options?: o.RenameOptions): Promise<Collection>;
	/**
	 * For commands whose reply holds a cursor. Whoever stops before the end closes it, or the
	 * server and the session are still held.
	 */
	runCursorCommand(command: Document, options?: o.OperationOptions & o.CursorOptions): AbstractCursor<Document>;
	/**
	 * The level is any string here, so the compiler doesn't catch a wrong one.
	 */
	setProfilingLevel(level: string, options?: o.CommandOperationOptions): Promise<string>;
	stats(options?: o.CommandOperationOptions & { scale?: number }): Promise<Document>;
	watch(pipeline?: Document[], options?: o.ChangeStreamOptions): ChangeStream;
}

export declare class Admin {
	command(command: Document, options?: o.OperationOptions): Promise<Document>;
	buildInfo(options?: o.OperationOptions): Promise<Document>;
	/**
	 * Only `databases` is promised by name; the other fields of the reply are untyped.
	 */
	listDatabases(options?: o.ListDatabasesOptions): Promise<{ databases: Document[] } & Document>;
	ping(options?: o.OperationOptions): Promise<Document>;
	removeUser(username: string, options?: o.CommandOperationOptions): Promise<boolean>;
	serverInfo(options?: o.OperationOptions): Promise<Document>;
	serverStatus(options?: o.OperationOptions): Promise<Document>;
	validateCollection(name: string, options?: o.CommandOperationOptions): Promise<Document>;
}

/**
 * `T` describes the documents to the compiler alone; nothing compares what arrives with it.
 */
export declare class Collection<T extends Document = Document> {
	readonly dbName: string;
	readonly collectionName: string;
	readonly namespace: string;
	readonly readPreference: ReadPreference;

	/**
	 * Give `R` when a projection changes the shape, as `T` would then promise fields that don't
	 * come.
	 */
	find<R extends Document = T>(filter?: Document, options?: o.FindOptions): FindCursor<R>;
	findOne<R extends Document = T>(filter?: Document, options?: o.FindOptions): Promise<R | null>;
	/**
	 * `R` doesn't default to `T` as in `find`, since stages can reshape the documents.
	 */
	aggregate<R extends Document = Document>(pipeline?: Document[], options?: o.AggregateOptions): AggregationCursor<R>;
	countDocuments(filter?: Document, options?: o.CountOptions): Promise<number>;
	estimatedDocumentCount(options?: o.CommandOperationOptions): Promise<number>;
	distinct(key: string, filter?: Document, options?: o.DistinctOptions): Promise<unknown[]>;

	insertOne(document: Document, options?: o.InsertOneOptions): Promise<o.InsertOneResult>;
	/**
	 * The list is `readonly`, so a constant array can be passed. Its documents aren't checked
	 * against `T`.
	 */
	insertMany(documents: readonly Document[], options?: o.BulkWriteOptions): Promise<o.InsertManyResult>;
	updateOne(filter: Document, update: Document | Document[], options?: o.UpdateOptions): Promise<o.UpdateResult>;
	updateMany(filter: Document, update: Document | Document[], options?: o.UpdateOptions): Promise<o.UpdateResult>;
	replaceOne(filter: Document, replacement: Document, options?: o.UpdateOptions): Promise<o.UpdateResult>;
	deleteOne(filter?: Document, options?: o.DeleteOptions): Promise<o.DeleteResult>;
	/**
	 * The filter is optional in both deletions but required in the updates, so the compiler
	 * doesn't notice when one is forgotten here.
	 */
	deleteMany(filter?: Document, options?: o.DeleteOptions): Promise<o.DeleteResult>;
	/** These give the document or null, or the whole reply with `includeResultMetadata`. */
	findOneAndDelete(filter: Document, options?: o.FindOneAndDeleteOptions): Promise<T | null>;
	findOneAndReplace(filter: Document, replacement: Document, options?: o.FindOneAndReplaceOptions): Promise<T | null>;
	findOneAndUpdate(
		filter: Document,
		update: Document | Document[],
		options?: o.FindOneAndUpdateOptions,
	): Promise<T | null>;
	/** Each operation is a record such as `{ insertOne: { document } }`; failures come as `VeltoBulkWriteError`. */
	bulkWrite(operations: readonly Document[], options?: o.BulkWriteOptions): Promise<BulkWriteResult>;
	initializeOrderedBulkOp(options?: o.BulkWriteOptions): BulkOperation;
	initializeUnorderedBulkOp(options?: o.BulkWriteOptions): BulkOperation;

	createIndex(spec: o.IndexSpecification, options?: o.CreateIndexesOptions): Promise<string>;
	createIndexes(descriptions: o.IndexDescription[], options?: o.CreateIndexesOptions): Promise<string[]>;
	/**
	 * Gives the reply as a document, whereas `dropIndexes` gives a boolean.
	 */
	dropIndex(name: string, options?: o.CommandOperationOptions): Promise<Document>;
	dropIndexes(options?: o.CommandOperationOptions): Promise<boolean>;
	/**
	 * The whole list at once; `listIndexes` gives the same kind of documents through a cursor.
	 */
	indexes(options?: o.ListIndexesOptions): Promise<Document[]>;
	listIndexes(options?: o.ListIndexesOptions): AbstractCursor<Document>;
	listSearchIndexes(name?: string, options?: o.AggregateOptions): AbstractCursor<Document>;
	createSearchIndex(description: o.SearchIndexDescription): Promise<string>;
	createSearchIndexes(descriptions: o.SearchIndexDescription[]): Promise<string[]>;
	updateSearchIndex(name: string, definition: Document): Promise<void>;
	dropSearchIndex(name: string): Promise<void>;

	drop(options?: o.DropCollectionOptions): Promise<boolean>;
	isCapped(options?: o.OperationOptions): Promise<boolean>;
	options(options?: o.OperationOptions): Promise<Document>;
	/**
	 * Go on with the collection that this resolves to, since `collectionName` is read-only.
	 */
	rename(newName: string, options?: o.RenameOptions): Promise<Collection>;
	watch(pipeline?: Document[], options?: o.ChangeStreamOptions): ChangeStream;
}

/** Runs its command when the first document is asked for. With the option `raw` it gives documents as `Uint8Array`. */
export declare abstract class AbstractCursor<T> implements AsyncIterable<T> {
	/**
	 * Stays false while documents are buffered, even when the server has no more: with three left
	 * to take, the cursor isn't closed yet.
	 */
	readonly closed: boolean;
	readonly id?: Long;
	bufferedCount(): number;
	/**
	 * Goes on past empty batches, so with a tailable cursor it can wait long. A transformation may
	 * itself give null, which then looks like the end.
	 */
	next(): Promise<T | null>;
	/**
	 * Fetches one batch at most. Null may just mean that nothing has come yet; `closed` tells
	 * whether more can.
	 */
	tryNext(): Promise<T | null>;
	/**
	 * Leaves the document in the buffer, so the `next` that follows needs no fetch.
	 */
	hasNext(): Promise<boolean>;
	/**
	 * Closes the cursor even when reading fails, and holds all documents in memory at once.
	 */
	toArray(): Promise<T[]>;
	/**
	 * Compares with `false` exactly: undefined or 0 goes on. A promise from the visitor isn't
	 * awaited, so an asynchronous one can't stop the loop.
	 */
	forEach(visit: (document: T) => boolean | unknown): Promise<void>;
	/**
	 * Reads from the cursor itself, so documents already taken by `next` don't appear in the
	 * stream.
	 */
	stream(): Readable & AsyncIterable<T>;
	/**
	 * Gives back the same cursor under another type, so the old reference sees the transformed
	 * documents too. It throws once the cursor has started.
	 */
	map<R>(transform: (document: T) => R): AbstractCursor<R>;
	/** Ends the cursor on its server as well. */
	close(): Promise<void>;
	/**
	 * This and the four setters below throw after the start; this one also refuses a tailable
	 * cursor.
	 */
	batchSize(value: number): this;
	maxTimeMS(value: number): this;
	/**
	 * The type lets any string through; an unknown flag throws when the method is called.
	 */
	addCursorFlag(flag: string, value: boolean): this;
	withReadPreference(readPreference: ReadPreferenceLike): this;
	withReadConcern(readConcern: ReadConcernLike): this;
	/**
	 * Leaving the loop early, by `break` or an error, closes the cursor, so it can't be resumed.
	 */
	[Symbol.asyncIterator](): AsyncGenerator<T, void, void>;
}
export declare abstract class ExplainableCursor<T> extends AbstractCursor<T> {
	/**
	 * The first argument can be a record with `timeoutMS`, in which case the second is left out.
	 */
	explain(verbosity?: ExplainVerbosity | boolean | Document, options?: { timeoutMS?: number }): Promise<Document>;
}
export declare class FindCursor<T = Document> extends ExplainableCursor<T> {
	clone(): FindCursor<T>;
	count(options?: o.CountOptions): Promise<number>;
	allowDiskUse(allow?: boolean): this;
	collation(value: o.Collation): this;
	comment(value: unknown): this;
	filter(value: Document): this;
	hint(value: o.Hint): this;
	limit(value: number): this;
	max(value: Document): this;
	maxAwaitTimeMS(value: number): this;
	min(value: Document): this;
	project(value: Document): this;
	returnKey(value: boolean): this;
	showRecordId(value: boolean): this;
	skip(value: number): this;
	sort(value: o.Sort, direction?: o.SortDirection): this;
}
export declare class AggregationCursor<T = Document> extends ExplainableCursor<T> {
	/**
	 * `readonly` keeps the array from being replaced, not from growing: `addStage` pushes into it.
	 */
	readonly pipeline: Document[];
	clone(): AggregationCursor<T>;
	/**
	 * Takes the stages that have no method in this declaration, such as `$group`.
	 */
	addStage(stage: Document): this;
	limit(value: number): this;
	match(value: Document): this;
	project(value: Document): this;
	skip(value: number): this;
	sort(value: Document): this;
}
export declare class ListCollectionsCursor extends AbstractCursor<Document> {}

export declare class ChangeStream implements AsyncIterable<Document> {
	readonly closed: boolean;
	readonly resumeToken: unknown;
	/**
	 * Its type has no null, unlike a cursor's `next`; `tryNext` is the one that can come back with
	 * nothing.
	 */
	next(): Promise<Document>;
	tryNext(): Promise<Document | null>;
	hasNext(): Promise<boolean>;
	close(): Promise<void>;
	[Symbol.asyncIterator](): AsyncGenerator<Document, void, void>;
}

export interface TransactionOptions {
	readConcern?: ReadConcernLike;
	writeConcern?: WriteConcernLike;
	readPreference?: ReadPreferenceLike;
	maxCommitTimeMS?: number;
}
/**
 * Transaction options given here are for the session; `startTransaction` and `withTransaction`
 * take them for one transaction.
 */
export interface ClientSessionOptions {
	causalConsistency?: boolean;
	snapshot?: boolean;
	defaultTransactionOptions?: TransactionOptions;
	defaultTimeoutMS?: number;
}
export declare class ClientSession {
	/** As `killSessions` takes it. */
	readonly id: { id: Binary };
	/**
	 * A cursor tests this when it is released: if the session has ended, the command that drops
	 * the cursor goes without it.
	 */
	readonly hasEnded: boolean;
	readonly clusterTime?: ClusterTime;
	readonly operationTime?: Timestamp;
	inTransaction(): boolean;
	/**
	 * Returns at once, with nothing to await; committing and aborting give promises.
	 */
	startTransaction(options?: TransactionOptions): void;
	commitTransaction(): Promise<void>;
	abortTransaction(): Promise<void>;
	/** Commits when the callback completes, unless the callback has ended the transaction itself. */
	withTransaction<T>(run: (session: ClientSession) => Promise<T>, options?: TransactionOptions): Promise<T>;
	endSession(): Promise<void>;
	/**
	 * Needs a value, while another session's `clusterTime` may be absent, so test that before
	 * handing it on.
	 */
	advanceClusterTime(time: ClusterTime): void;
	advanceOperationTime(time: Timestamp): void;
}

export interface BulkWriteResult {
	readonly ok: number;
	readonly insertedCount: number;
	readonly matchedCount: number;
	readonly modifiedCount: number;
	readonly deletedCount: number;
	readonly upsertedCount: number;
	/** Both by the position of the operation in the caller's list. */
	readonly insertedIds: Record<number, unknown>;
	/**
	 * Positions are keys and may have gaps: if operations 0 and 2 insert and 1 deletes,
	 * `insertedIds` has the keys 0 and 2.
	 */
	readonly upsertedIds: Record<number, unknown>;
	getWriteErrors(): WriteError[];
}
/**
 * `insert` and `raw` return the same object for chaining, and `execute` is the one method that
 * gives a promise.
 */
export declare class BulkOperation {
	readonly batches: { originalZeroIndex: number; batchType: number; operations: Document[] }[];
	insert(document: Document): this;
	raw(operation: Document): this;
	find(filter: Document): BulkFindOperation;
	execute(options?: o.BulkWriteOptions): Promise<BulkWriteResult>;
}
/**
 * The middle of a chain: modifiers such as `upsert` come first, then a deletion, replacement or
 * update leads back to the bulk operation, as in `bulk.find(filter).upsert().updateOne(update)`.
 */
export declare class BulkFindOperation {
	arrayFilters(filters: Document[]): this;
	collation(collation: o.Collation): this;
	hint(hint: o.Hint): this;
	upsert(): this;
	delete(): BulkOperation;
	deleteOne(): BulkOperation;
	replaceOne(replacement: Document): BulkOperation;
	update(update: Document | Document[]): BulkOperation;
	updateOne(update: Document | Document[]): BulkOperation;
}
/**
 * Passed on as types alone, so importing them from here loads no code.
 */
export type { ReadConcern, WriteConcern };
