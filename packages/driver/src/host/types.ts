import type { Document, ObjectId } from '@gannet/bson';
import type { ReadPreferenceLike } from '../read-preference';
import type { BSONOptions } from './bson-options';
import type { ReadConcernLike, WriteConcernLike } from './concerns';
import type { ExplainVerbosity } from './explain';
import type { ClientSession } from './session';

// The options and results of the public calls. An option that a call doesn't name is inherited: from the collection, its
// database or the client.

export interface OperationOptions extends BSONOptions {
	session?: ClientSession;
	readPreference?: ReadPreferenceLike;
	/** Ends the call when it aborts, before the server answers. */
	signal?: AbortSignal;
	/** How long the whole call may take, retries included. */
	timeoutMS?: number;
	/** False keeps the driver from repeating this write after a failure. */
	retryWrites?: boolean;
	/** Goes where the calls with this option went before, as long as that server fits: counters are each server's own. */
	staysAtServer?: boolean;
}

export type ExplainOption = ExplainVerbosity | boolean | { verbosity: ExplainVerbosity | boolean; maxTimeMS?: number };

export interface CommandOperationOptions extends OperationOptions {
	collation?: Collation;
	comment?: unknown;
	explain?: ExplainOption;
	maxTimeMS?: number;
	readConcern?: ReadConcernLike;
	writeConcern?: WriteConcernLike;
}

export interface Collation {
	locale: string;
	strength?: number;
	caseLevel?: boolean;
	caseFirst?: string;
	numericOrdering?: boolean;
	alternate?: string;
	maxVariable?: string;
	backwards?: boolean;
	normalization?: boolean;
}

/** The name or the key of an index. */
export type Hint = string | string[] | Document;
export type SortDirection = 1 | -1 | 'asc' | 'desc' | 'ascending' | 'descending' | { $meta: string };
export type Sort =
	| string
	| string[]
	| Map<string, SortDirection>
	| [string, SortDirection]
	| [string, SortDirection][]
	| { [field: string]: SortDirection | number };

type CursorTimeoutModeName = 'iteration' | 'cursorLifetime';

export interface CursorOptions {
	batchSize?: number;
	maxAwaitTimeMS?: number;
	tailable?: boolean;
	awaitData?: boolean;
	noCursorTimeout?: boolean;
	timeoutMode?: CursorTimeoutModeName;
}

export interface FindOptions extends CommandOperationOptions, CursorOptions {
	sort?: Sort;
	projection?: Document | string[];
	hint?: Hint;
	skip?: number;
	limit?: number;
	singleBatch?: boolean;
	max?: Document;
	min?: Document;
	returnKey?: boolean;
	showRecordId?: boolean;
	oplogReplay?: boolean;
	timeout?: boolean;
	allowPartialResults?: boolean;
	allowDiskUse?: boolean;
	let?: Document;
}

export interface AggregateOptions extends CommandOperationOptions, CursorOptions {
	allowDiskUse?: boolean;
	bypassDocumentValidation?: boolean;
	hint?: Hint;
	let?: Document;
}

export interface CountOptions extends CommandOperationOptions {
	limit?: number;
	skip?: number;
	hint?: Hint;
}
export interface DistinctOptions extends CommandOperationOptions {
	hint?: Hint;
}

export interface InsertOneOptions extends CommandOperationOptions {
	bypassDocumentValidation?: boolean;
	/** The server makes the `_id`. */
	forceServerObjectId?: boolean;
}
export interface BulkWriteOptions extends InsertOneOptions {
	/** Stops at the first failure; true unless given. */
	ordered?: boolean;
	/** Refuses documents with names that begin with "$" or hold a ".". */
	checkKeys?: boolean;
	let?: Document;
}

/** One write of a bulk write that may touch all collections of a deployment. */
export interface ClientBulkWriteModel {
	/** The full name of the collection. */
	namespace: string;
	name: 'insertOne' | 'updateOne' | 'updateMany' | 'replaceOne' | 'deleteOne' | 'deleteMany';
	document?: Document;
	filter?: Document;
	update?: Document | Document[];
	replacement?: Document;
	upsert?: boolean;
	arrayFilters?: Document[];
	hint?: Hint;
	collation?: Collation;
	sort?: Document;
}
export interface ClientBulkWriteOptions extends BulkWriteOptions {
	/** Also tells what each operation has done. */
	verboseResults?: boolean;
}
export interface ClientBulkWriteResult {
	acknowledged: boolean;
	insertedCount: number;
	upsertedCount: number;
	matchedCount: number;
	modifiedCount: number;
	deletedCount: number;
	/** By the position of the operation in the caller's list; only with `verboseResults`. */
	insertResults?: Map<number, { insertedId: unknown }>;
	updateResults?: Map<number, { matchedCount: number; modifiedCount: number; upsertedId?: unknown }>;
	deleteResults?: Map<number, { deletedCount: number }>;
}

export interface UpdateOptions extends CommandOperationOptions {
	upsert?: boolean;
	arrayFilters?: Document[];
	bypassDocumentValidation?: boolean;
	hint?: Hint;
	let?: Document;
	ordered?: boolean;
	sort?: Sort;
}
export interface DeleteOptions extends CommandOperationOptions {
	hint?: Hint;
	let?: Document;
	ordered?: boolean;
	limit?: number;
}
export interface FindOneAndDeleteOptions extends CommandOperationOptions {
	projection?: Document;
	sort?: Sort;
	hint?: Hint;
	let?: Document;
	/** Gives the server's whole reply instead of the document. */
	includeResultMetadata?: boolean;
}
export interface FindOneAndReplaceOptions extends FindOneAndDeleteOptions {
	bypassDocumentValidation?: boolean;
	returnDocument?: 'before' | 'after';
	upsert?: boolean;
}
export interface FindOneAndUpdateOptions extends FindOneAndReplaceOptions {
	arrayFilters?: Document[];
}

export interface InsertOneResult {
	acknowledged: boolean;
	// biome-ignore lint/suspicious/noExplicitAny: an _id is of any type
	insertedId: any;
}
export interface InsertManyResult {
	acknowledged: boolean;
	insertedCount: number;
	/** By the position of the document in the caller's list. */
	// biome-ignore lint/suspicious/noExplicitAny: an _id is of any type
	insertedIds: Record<number, any>;
}
export interface UpdateResult {
	acknowledged: boolean;
	matchedCount: number;
	modifiedCount: number;
	upsertedCount: number;
	upsertedId: ObjectId | null;
}
export interface DeleteResult {
	acknowledged: boolean;
	deletedCount: number;
}

export interface IndexDescription extends Document {
	key: Document | Map<string, IndexDirection>;
	name?: string;
}
export type IndexDirection = number | string | Document;
export type IndexSpecification =
	| string
	| [string, IndexDirection]
	| Document
	| Map<string, IndexDirection>
	| (string | [string, IndexDirection] | Document | Map<string, IndexDirection>)[];

export interface CreateIndexesOptions extends CommandOperationOptions {
	background?: boolean;
	unique?: boolean;
	name?: string;
	partialFilterExpression?: Document;
	sparse?: boolean;
	hidden?: boolean;
	expireAfterSeconds?: number;
	storageEngine?: Document;
	version?: number;
	weights?: Document;
	default_language?: string;
	language_override?: string;
	textIndexVersion?: number;
	'2dsphereIndexVersion'?: number;
	bits?: number;
	min?: number;
	max?: number;
	bucketSize?: number;
	wildcardProjection?: Document;
	commitQuorum?: number | string;
}
export interface SearchIndexDescription {
	name?: string;
	type?: string;
	definition: Document;
}

export interface CreateCollectionOptions extends CommandOperationOptions {
	capped?: boolean;
	size?: number;
	max?: number;
	storageEngine?: Document;
	validator?: Document;
	validationLevel?: string;
	validationAction?: string;
	indexOptionDefaults?: Document;
	viewOn?: string;
	pipeline?: Document[];
	timeseries?: Document;
	clusteredIndex?: Document;
	expireAfterSeconds?: number;
	encryptedFields?: Document;
	changeStreamPreAndPostImages?: { enabled: boolean };
}
export interface DropCollectionOptions extends CommandOperationOptions {
	encryptedFields?: Document;
}
export interface RenameOptions extends CommandOperationOptions {
	/** Replaces a collection that already has the new name. */
	dropTarget?: boolean;
}
export interface ListCollectionsOptions extends CommandOperationOptions {
	nameOnly?: boolean;
	authorizedCollections?: boolean;
	batchSize?: number;
}
export interface ListDatabasesOptions extends CommandOperationOptions {
	filter?: Document;
	nameOnly?: boolean;
	authorizedDatabases?: boolean;
}
export interface ListIndexesOptions extends CommandOperationOptions {
	batchSize?: number;
	/** All of each index's description, and not only its name and key. */
	full?: boolean;
}

export interface ChangeStreamOptions extends AggregateOptions {
	fullDocument?: string;
	fullDocumentBeforeChange?: string;
	resumeAfter?: Document;
	startAfter?: Document;
	startAtOperationTime?: unknown;
	showExpandedEvents?: boolean;
}
