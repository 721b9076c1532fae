import type { Document } from '@gannet/bson';

// What the shell's objects wrap. Each object comes from a service provider.

/**
 * Documents that come in batches. What a modifier gives doesn't matter, unless it is said to be the cursor to go on with;
 * undefined takes back what was set.
 */
export interface DriverCursor {
	/** True once nothing more can come. */
	readonly closed: boolean;
	/** Documents that were received and not handed out yet. */
	bufferedCount(): number;
	hasNext(): Promise<boolean>;
	/** Null at the end. */
	next(): Promise<Document | null>;
	/** Null when there is none by now. */
	tryNext(): Promise<Document | null>;
	close(): Promise<void>;
	toArray(): Promise<Document[]>;
	[Symbol.asyncIterator](): AsyncIterator<Document>;
	batchSize(size: number | undefined): unknown;
	maxTimeMS(milliseconds: number | undefined): unknown;
}

export interface DriverAggregationCursor extends DriverCursor {
	project(value: Document): unknown;
	skip(count: number | undefined): unknown;
	sort(value: Document): unknown;
	explain(verbosity: string): Promise<Document>;
}

export interface DriverFindCursor extends DriverAggregationCursor {
	addCursorFlag(name: string, value: boolean): unknown;
	allowDiskUse(allow?: boolean): unknown;
	collation(value: Document): unknown;
	comment(value: unknown): unknown;
	count(): Promise<number>;
	hint(index: string | Document): unknown;
	limit(count: number | undefined): unknown;
	max(bound: Document): unknown;
	maxAwaitTimeMS(milliseconds: number | undefined): unknown;
	min(bound: Document): unknown;
	returnKey(value: boolean | undefined): unknown;
	showRecordId(value: boolean): unknown;
	/** Gives the cursor to go on with, as does the next. */
	withReadPreference(preference: unknown): DriverFindCursor;
	withReadConcern(concern: { level: string }): DriverFindCursor;
}

export interface DriverChangeStream {
	readonly closed: boolean;
	readonly resumeToken: unknown;
	/** Comes back when the server watches: no change from now on is missed. */
	ready(): Promise<void>;
	hasNext(): Promise<boolean>;
	next(): Promise<Document>;
	/** Null when no event is waiting. */
	tryNext(): Promise<Document | null>;
	close(): Promise<void>;
}

export interface DriverBulkOperation {
	readonly batches: readonly { originalZeroIndex: number; batchType: number; operations: readonly Document[] }[];
	insert(document: Document): unknown;
	find(filter: Document): DriverBulkFindOperation;
	execute(options?: Document): Promise<BulkWriteReply>;
}

export interface DriverBulkFindOperation {
	collation(value: Document): unknown;
	arrayFilters(filters: Document[]): unknown;
	hint(index: string | Document): unknown;
	delete(): unknown;
	deleteOne(): unknown;
	replaceOne(replacement: Document): unknown;
	updateOne(update: Document | Document[]): unknown;
	update(update: Document | Document[]): unknown;
	upsert(): unknown;
}

export interface DriverSession {
	readonly id: unknown;
	readonly hasEnded: boolean;
	readonly clusterTime?: unknown;
	readonly operationTime?: unknown;
	advanceOperationTime(time: unknown): void;
	advanceClusterTime(time: unknown): void;
	startTransaction(options?: Document): void;
	commitTransaction(): Promise<void>;
	abortTransaction(): Promise<void>;
	endSession(): Promise<void>;
	withTransaction<T>(run: () => Promise<T>, options?: Document): Promise<T>;
}

/** Encrypts single values and manages their keys. */
export interface DriverClientEncryption {
	encrypt(value: unknown, options: Document): Promise<unknown>;
	decrypt(value: unknown): Promise<unknown>;
	encryptExpression(expression: Document, options: Document): Promise<unknown>;
	createDataKey(provider: string, options?: Document): Promise<unknown>;
	getKeys(): DriverFindCursor;
	deleteKey(id: unknown): Promise<unknown>;
	addKeyAltName(id: unknown, name: string): Promise<unknown>;
	removeKeyAltName(id: unknown, name: string): Promise<unknown>;
	rewrapManyDataKey(filter: Document, options?: Document): Promise<unknown>;
}

export interface InsertOneReply {
	acknowledged: boolean;
	insertedId: unknown;
}

export interface InsertManyReply {
	acknowledged: boolean;
	/** By the position of the document in the list. */
	insertedIds: Record<number, unknown>;
}

export interface BulkWriteReply {
	ok: number;
	insertedCount: number;
	insertedIds: Record<number, unknown>;
	matchedCount: number;
	modifiedCount: number;
	deletedCount: number;
	upsertedCount: number;
	upsertedIds: Record<number, unknown>;
}

/** The results of single operations are there only when the caller asks for them. */
export interface ClientBulkWriteReply {
	acknowledged: boolean;
	insertedCount: number;
	matchedCount: number;
	modifiedCount: number;
	deletedCount: number;
	upsertedCount: number;
	insertResults?: unknown;
	updateResults?: unknown;
	deleteResults?: unknown;
}
