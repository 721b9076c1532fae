/*
 * Reads, writes and manages one collection of a database. The constructor settles the namespace
 * and the settings taken from the database, and later calls build on those two without changing
 * them. Methods that give a cursor or a change stream return it directly, while most others wrap
 * their arguments in an operation object and pass it to `run`, which executes it on the client.
 * Options mostly go through the private `inherit` on the way, which joins them with the
 * collection's settings. A few calls are built from others: `findOne` on `find`, `countDocuments`
 * on `aggregate`, `dropIndexes` on `dropIndex`.
 */
import type { Document } from '@gannet/bson';
import { VeltoInvalidArgumentError } from '../errors';
import type { ReadPreference } from '../read-preference';
import { type BulkOperation, OrderedBulkOperation, UnorderedBulkOperation } from './bulk/bulk-operation';
import type { BulkWriteResult } from './bulk/bulk-write-result';
import { ChangeStream } from './change-stream';
import type { VeltoClient } from './client';
import { AggregationCursor } from './cursor/aggregation-cursor';
import { FindCursor } from './cursor/find-cursor';
import { ListIndexesCursor } from './cursor/list-cursors';
import type { Db } from './db';
import { executeOperation } from './execute-operation';
import { type DbOptions, type Inherited, inherit, inheritable } from './inherit';
import type { VeltoDBNamespace } from './namespace';
import { BulkWriteOperation } from './operations/bulk-write';
import { IsCappedOperation, OptionsOperation, RenameOperation } from './operations/collections';
import { DistinctOperation, EstimatedDocumentCountOperation } from './operations/count';
import { DeleteManyOperation, DeleteOneOperation } from './operations/delete';
import {
	FindOneAndDeleteOperation,
	FindOneAndReplaceOperation,
	FindOneAndUpdateOperation,
} from './operations/find-and-modify';
import {
	CreateIndexesOperation,
	CreateSearchIndexesOperation,
	DropIndexOperation,
	DropSearchIndexOperation,
	UpdateSearchIndexOperation,
} from './operations/indexes';
import { InsertManyOperation, InsertOneOperation } from './operations/insert';
import type { AbstractOperation } from './operations/operation';
import { ReplaceOneOperation, UpdateManyOperation, UpdateOneOperation } from './operations/update';
import type * as o from './types';

/**
 * `T` exists for the type checker only: nothing here checks that a document from the server has
 * that shape, and several results are simply cast to it.
 */
export class Collection<T extends Document = Document> {
	readonly client: VeltoClient;
	readonly ns: VeltoDBNamespace;
	/**
	 * Worked out once in the constructor; each later merge starts from it.
	 */
	readonly inherited: Inherited;

	constructor(
		readonly db: Db,
		readonly collectionName: string,
		options: DbOptions = {},
	) {
		// The type test must come first, since `includes` needs a string. A zero byte is refused
		// because names travel as zero-terminated strings in the wire format, so it would cut the
		// namespace short. Dots are let through: 'logs.2024' is accepted.
		if (typeof collectionName !== 'string' || !collectionName || collectionName.includes('\0')) {
			throw new VeltoInvalidArgumentError(`Collection name ${JSON.stringify(collectionName)} is invalid`);
		}
		this.client = db.client;
		this.ns = db.ns.withCollection(collectionName);
		// Two layers are joined here, the database's settings and this collection's own; the
		// options of a single call come as a third in the private `inherit`.
		this.inherited = inherit(db.inherited, inheritable(options));
	}

	get dbName(): string {
		return this.ns.db;
	}

	get namespace(): string {
		return this.ns.toString();
	}

	get readPreference(): ReadPreference | undefined {
		return this.inherited.readPreference;
	}

	/**
	 * The common way out for operations. Cursors and change streams don't pass here: they receive
	 * the client or the collection and do their own work.
	 */
	private run<Result>(operation: AbstractOperation<Result>): Promise<Result> {
		return executeOperation(this.client, operation);
	}

	private inherit<Options extends o.OperationOptions>(options?: Options): Options {
		// This calls the imported function, not the method itself, which is reachable only as
		// `this.inherit`.
		return inherit(this.inherited, options);
	}

	/**
	 * Not asynchronous: the caller gets the cursor at once and can still refine it, as `findOne`
	 * does with `limit` and `batchSize`.
	 */
	find<R extends Document = T>(filter?: Document, options?: o.FindOptions): FindCursor<R> {
		return new FindCursor<R>(this.client, this.ns, filter, this.inherit(options));
	}

	async findOne<R extends Document = T>(filter?: Document, options?: o.FindOptions): Promise<R | null> {
		// A negative limit is MongoDB's way to ask for a single batch, after which the server
		// keeps no cursor open. These two calls come after the options, so a `limit` or
		// `batchSize` given by the caller doesn't count.
		const cursor = this.find<R>(filter, options).limit(-1).batchSize(1);
		// Gives null when nothing fits, which becomes the result of `findOne`.
		const document = await cursor.next();
		await cursor.close();
		return document;
	}

	/**
	 * Results default to plain `Document` instead of `T`, because a pipeline can reshape what it
	 * reads.
	 */
	aggregate<R extends Document = Document>(pipeline?: Document[], options?: o.AggregateOptions): AggregationCursor<R> {
		return new AggregationCursor<R>(this.client, this.ns, pipeline, this.inherit(options));
	}

	/** Counts exactly, by going through the documents that fit. */
	async countDocuments(filter: Document = {}, { skip, limit, ...options }: o.CountOptions = {}): Promise<number> {
		// The order of the stages carries the meaning: filter, skip, limit, then count. With 10
		// fitting documents, a skip of 4 and a limit of 3, the stages pass on 10, 6 and 3
		// documents, and the group yields n = 3.
		const pipeline: Document[] = [{ $match: filter }];
		if (typeof skip === 'number') pipeline.push({ $skip: skip });
		if (typeof limit === 'number') pipeline.push({ $limit: limit });
		// A constant `_id` puts all documents into one group, so at most one result document comes
		// back.
		pipeline.push({ $group: { _id: 1, n: { $sum: 1 } } });
		// `raw` and `promoteValues` stand after the caller's options to override them: the count
		// has to arrive as a decoded document with an ordinary number in `n`, whatever the caller
		// prefers for documents.
		const [result] = await this.aggregate(pipeline, { ...options, raw: false, promoteValues: true }).toArray();
		// With no input the group stage yields no document at all, so `result` is undefined and
		// the count is 0.
		return Number(result?.n ?? 0);
	}

	/**
	 * Takes no filter, unlike `countDocuments`, and runs an operation of its own instead of a
	 * pipeline.
	 */
	estimatedDocumentCount(options?: o.CommandOperationOptions): Promise<number> {
		return this.run(new EstimatedDocumentCountOperation(this, this.inherit(options)));
	}

	distinct(key: string, filter: Document = {}, options?: o.DistinctOptions): Promise<unknown[]> {
		return this.run(new DistinctOperation(this, key, filter, this.inherit(options))) as Promise<unknown[]>;
	}

	watch(pipeline?: Document[], options?: o.ChangeStreamOptions): ChangeStream {
		// The collection itself is passed as what to watch, and the options go on without being
		// merged here.
		return new ChangeStream(this, pipeline, options);
	}

	// Argument errors of an asynchronous call come as its failure, not as an exception.

	async insertOne(document: Document, options?: o.InsertOneOptions): Promise<o.InsertOneResult> {
		return this.run(new InsertOneOperation(this, document, this.inherit(options)));
	}

	async insertMany(documents: readonly Document[], options?: o.BulkWriteOptions): Promise<o.InsertManyResult> {
		return this.run(new InsertManyOperation(this, documents, this.inherit(options)));
	}

	async updateOne(filter: Document, update: Document | Document[], options?: o.UpdateOptions): Promise<o.UpdateResult> {
		return this.run(new UpdateOneOperation(this, filter, update, this.inherit(options)));
	}

	async updateMany(
		filter: Document,
		update: Document | Document[],
		options?: o.UpdateOptions,
	): Promise<o.UpdateResult> {
		return this.run(new UpdateManyOperation(this, filter, update, this.inherit(options)));
	}

	async replaceOne(filter: Document, replacement: Document, options?: o.UpdateOptions): Promise<o.UpdateResult> {
		return this.run(new ReplaceOneOperation(this, filter, replacement, this.inherit(options)));
	}

	async deleteOne(filter: Document, options?: o.DeleteOptions): Promise<o.DeleteResult> {
		return this.run(new DeleteOneOperation(this, filter, this.inherit(options)));
	}

	async deleteMany(filter: Document, options?: o.DeleteOptions): Promise<o.DeleteResult> {
		return this.run(new DeleteManyOperation(this, filter, this.inherit(options)));
	}

	async findOneAndDelete(filter: Document, options?: o.FindOneAndDeleteOptions): Promise<T | null> {
		return this.run(new FindOneAndDeleteOperation(this, filter, this.inherit(options))) as Promise<T | null>;
	}

	async findOneAndReplace(
		filter: Document,
		replacement: Document,
		options?: o.FindOneAndReplaceOptions,
	): Promise<T | null> {
		const operation = new FindOneAndReplaceOperation(this, filter, replacement, this.inherit(options));
		return this.run(operation) as Promise<T | null>;
	}

	async findOneAndUpdate(
		filter: Document,
		update: Document | Document[],
		options?: o.FindOneAndUpdateOptions,
	): Promise<T | null> {
		const operation = new FindOneAndUpdateOperation(this, filter, update, this.inherit(options));
		return this.run(operation) as Promise<T | null>;
	}

	/** Each operation is a record such as { insertOne: { document } }. */
	async bulkWrite(operations: readonly Document[], options?: o.BulkWriteOptions): Promise<BulkWriteResult> {
		// Catches, for instance, a single record passed without a list around it, before an
		// operation is built. An empty list gets past this test.
		if (!Array.isArray(operations)) {
			throw new VeltoInvalidArgumentError('The operations of a bulk write must be a list');
		}
		return this.run(new BulkWriteOperation(this, operations, this.inherit(options)));
	}

	initializeOrderedBulkOp(options?: o.BulkWriteOptions): BulkOperation {
		// The options are handed on as given; unlike in `bulkWrite`, no merge happens at this
		// point.
		return new OrderedBulkOperation(this, options);
	}

	initializeUnorderedBulkOp(options?: o.BulkWriteOptions): BulkOperation {
		return new UnorderedBulkOperation(this, options);
	}

	async createIndex(specification: o.IndexSpecification, options?: o.CreateIndexesOptions): Promise<string> {
		const { db, collectionName } = this;
		const merged = this.inherit(options);
		// The operation resolves to a list of names. One specification was passed, so its name is
		// the first entry.
		const [name] = await this.run(
			CreateIndexesOperation.fromIndexSpecification(db, collectionName, specification, merged),
		);
		return name as string;
	}

	async createIndexes(descriptions: o.IndexDescription[], options?: o.CreateIndexesOptions): Promise<string[]> {
		const { db, collectionName } = this;
		const merged = this.inherit(options);
		return this.run(CreateIndexesOperation.fromIndexDescriptionArray(db, collectionName, descriptions, merged));
	}

	dropIndex(name: string, options?: o.CommandOperationOptions): Promise<Document> {
		return this.run(new DropIndexOperation(this, name, this.inherit(options)));
	}

	async dropIndexes(options?: o.CommandOperationOptions): Promise<boolean> {
		// The server reads '*' as all indexes except the one on `_id`, which can't be dropped.
		await this.dropIndex('*', options);
		// The server's reply is dropped: true means only that the command didn't fail, since a
		// failure rejects at the line above.
		return true;
	}

	listIndexes(options?: o.ListIndexesOptions): ListIndexesCursor {
		return new ListIndexesCursor(this, this.inherit(options));
	}

	/** The descriptions of all indexes. */
	indexes(options?: o.ListIndexesOptions): Promise<Document[]> {
		return this.listIndexes(options).toArray();
	}

	listSearchIndexes(name?: string, options?: o.AggregateOptions): AggregationCursor {
		// Without a name the stage gets an empty document and lists all search indexes; with 'a'
		// it gets { name: 'a' } and lists that one.
		return this.aggregate([{ $listSearchIndexes: name === undefined ? {} : { name } }], options);
	}

	async createSearchIndex(description: o.SearchIndexDescription): Promise<string> {
		// Goes through the plural form with a list of one, so both share a single operation.
		const [name] = await this.createSearchIndexes([description]);
		return name as string;
	}

	createSearchIndexes(descriptions: readonly o.SearchIndexDescription[]): Promise<string[]> {
		// The search index calls that change something take no options, so the collection's
		// settings aren't merged in here.
		return this.run(new CreateSearchIndexesOperation(this, descriptions));
	}

	updateSearchIndex(name: string, definition: Document): Promise<void> {
		return this.run(new UpdateSearchIndexOperation(this, name, definition));
	}

	dropSearchIndex(name: string): Promise<void> {
		return this.run(new DropSearchIndexOperation(this, name));
	}

	drop(options?: o.DropCollectionOptions): Promise<boolean> {
		// The database does the work, and gets the options unmerged.
		return this.db.dropCollection(this.collectionName, options);
	}

	isCapped(options?: o.OperationOptions): Promise<boolean> {
		return this.run(new IsCappedOperation(this, this.inherit(options)));
	}

	options(options?: o.OperationOptions): Promise<Document> {
		return this.run(new OptionsOperation(this, this.inherit(options)));
	}

	/**
	 * Resolves to a `Collection` to go on with. This object keeps its `collectionName` and `ns`,
	 * which are set once, so it still points to the old name.
	 */
	rename(newName: string, options?: o.RenameOptions): Promise<Collection> {
		return this.run(new RenameOperation(this, newName, this.inherit(options)));
	}
}
