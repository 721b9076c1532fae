/*
 * Turns the shell's calls for reading and writing documents into calls of the service provider. A
 * typical method checks its arguments, reports the call as an event, merges its options with those
 * of the database, sends the request under the names of database and collection, and wraps the
 * reply in a result class. Deletes, updates and the find-and-modify calls first pass their options
 * through `forWrite`, and the same options later decide whether the reply is read as a plan or as
 * a result. What outlasts a call is the last sample of documents, kept for completion, and the
 * shell's current cursor, which `find` sets.
 */
import type { Document } from '@gannet/bson';
import { CommonErrors, VeltoshInvalidInputError } from '@gannet/shell-errors';
import type {
	DriverAggregationCursor,
	DriverFindCursor,
	InsertManyReply,
	ServiceProvider,
} from '@gannet/shell-service-provider';
import { type AggregationCursor, Cursor } from '../cursors';
import type { Database } from '../database/database';
import { Explainable } from '../explainable';
import { asPrintable, inspectHook, namespaceInfo } from '../framework/markers';
import { ShellApiWithVeltoClass } from '../framework/shell-classes';
import { aggregate } from '../helpers/aggregate';
import { assertArgsDefinedType, assertKeysDefined, validateExplainableVerbosity } from '../helpers/arguments';
import { inCompletionTime } from '../helpers/completion-time';
import { assertDocument, copyForInsert, readFilter, readOperations } from '../helpers/documents';
import { readFlag, readOptions } from '../helpers/driver-options';
import { processFindAndModifyOptions, processRemoveOptions, processUpdateOptions } from '../helpers/options';
import { markAsExplainOutput, maybeMarkAsExplainOutput, toBulkWriteResult } from '../helpers/results';
import { type BulkWriteResult, DeleteResult, InsertManyResult, InsertOneResult, UpdateResult } from '../results';
import type { Velto } from '../velto';
import type { Collection } from './collection';

/**
 * A reply that lacks `acknowledged` counts as unacknowledged, because `Boolean(undefined)` is
 * false.
 */
const toInsertManyResult = ({ acknowledged, insertedIds }: InsertManyReply) =>
	new InsertManyResult(Boolean(acknowledged), insertedIds);

/**
 * The options, not the reply, tell what came back. With a truthy `explain` the reply is a plan and
 * is handed on whole; reading the counts from it would give a result full of undefined values.
 */
function toUpdateResult(reply: Document, { explain }: Document): UpdateResult | Document {
	if (explain) return markAsExplainOutput(reply);
	const { acknowledged, matchedCount, modifiedCount, upsertedCount, upsertedId } = reply;
	return new UpdateResult(Boolean(acknowledged), matchedCount, modifiedCount, upsertedCount, upsertedId);
}

function toDeleteResult(reply: Document, { explain }: Document): DeleteResult | Document {
	if (explain) return markAsExplainOutput(reply);
	return new DeleteResult(Boolean(reply.acknowledged), reply.deletedCount);
}

/** The document, or the explanation if that was asked for. */
function toFoundDocument(reply: Document | null, { explain }: Document): Document | null | undefined {
	// Outside of an explanation the document is taken from the reply's `value`: `{ value: { a: 1 }
	// }` gives `{ a: 1 }`, `{ value: null }` gives null, and a null reply gives undefined.
	return explain && reply ? markAsExplainOutput(reply) : reply?.value;
}

/** A false `explain` asks for the write; the driver would take it as a question for the server's plan. */
function forWrite(given: Document): Document {
	// The key itself is taken out: `{ explain: false, w: 1 }` becomes `{ w: 1 }`, while `{
	// explain: 'queryPlanner' }` keeps its entry. Either way the outcome is a new object, so the
	// caller's options stay as they were.
	const { explain, ...options } = readOptions(given);
	return explain ? { ...options, explain } : options;
}

/**
 * Tells an update from a replacement. An array is a pipeline and counts as an update even when
 * empty; `{ $set: { a: 1 } }` does too, and one such name among plain ones is enough. `{ a: 1 }`
 * and `{}` are replacements.
 */
const hasOperators = (update: Document) =>
	Array.isArray(update) || Object.keys(update).some(name => name.startsWith('$'));

/** Reads and writes the documents of a collection. */
export abstract class CollectionDocuments extends ShellApiWithVeltoClass {
	/**
	 * Written by `_getSampleDocs` and read when completion falls back on earlier documents. It is
	 * empty until a first sample has been read to its end.
	 */
	_cachedSampleDocs: Document[] = [];

	constructor(
		velto: Velto,
		readonly _database: Database,
		readonly _name: string,
	) {
		super(velto);
	}

	/** What each call of the service provider begins with. */
	get _ns(): [database: string, collection: string] {
		// The declared tuple type is what lets `...this._ns` fill the first two parameters of a
		// provider call; a plain `string[]` would not compile there.
		return [this._database._name, this._name];
	}

	/**
	 * A collection name may hold dots itself: database `shop` and collection `orders.eu` give
	 * `shop.orders.eu`, so only the first dot separates the two.
	 */
	get _fullName(): string {
		return this._ns.join('.');
	}

	override [asPrintable](): string {
		return this._fullName;
	}

	override [inspectHook](): string {
		return this[asPrintable]();
	}

	override toString(): string {
		return this[asPrintable]();
	}

	[namespaceInfo](): { db: string; collection: string } {
		return { db: this._database._name, collection: this._name };
	}

	/**
	 * Looked up on each access instead of being stored, so a collection object that lives on uses
	 * whichever provider its Velto has at that moment.
	 */
	get _provider(): ServiceProvider {
		return this._velto._serviceProvider;
	}

	/**
	 * Reports a call together with its namespace. `method` has to be the name that the user
	 * called, which is why helpers shared by several methods take it as a parameter.
	 */
	_emitCollectionApiCall(method: string, args: Document = {}): void {
		const [db, coll] = this._ns;
		this._instanceState.emitApiCallWithArgs({ method, class: 'Collection', db, coll, arguments: args });
	}

	/**
	 * Common to `find` and `findOne`. The event goes out before the options are merged, so it
	 * shows what the user passed and not what the database adds.
	 */
	async _find(
		method: string,
		given?: Document | null,
		projection?: Document,
		givenOptions: Document = {},
	): Promise<DriverFindCursor> {
		const query = readFilter(given, `Collection.${method}`);
		// A separate projection is spread last and wins: `find({}, { a: 1 }, { projection: { b: 1
		// } })` sends `{ a: 1 }`. Without one, a projection inside the options stays in force.
		const options = projection ? { ...readOptions(givenOptions), projection } : givenOptions;
		this._emitCollectionApiCall(method, { query, options });
		return this._provider.find(...this._ns, query, await this._database._merge(options));
	}

	/**
	 * Emits no event itself, so sampling for completion is not reported as an aggregation by the
	 * user. `databaseOptions` go to the provider separately and are not merged with the others.
	 */
	async _openAggregation(
		pipeline: Document[],
		options: Document = {},
		databaseOptions?: Document,
	): Promise<DriverAggregationCursor> {
		const merged = await this._database._merge(options);
		return this._provider.aggregate(...this._ns, pipeline, merged, databaseOptions);
	}

	async _getSampleDocs(): Promise<Document[]> {
		// Completion can't wait long, so the server gets one second at most, and a secondary is
		// preferred to keep the load off the primary.
		const options = { allowDiskUse: true, maxTimeMS: 1000, readPreference: 'secondaryPreferred' };
		const sample = await this._openAggregation([{ $sample: { size: 10 } }], options);
		// The cache is replaced only after the whole sample has arrived. If the aggregation fails
		// or runs out of time, the earlier documents remain.
		this._cachedSampleDocs = await sample.toArray();
		return this._cachedSampleDocs;
	}

	_getSampleDocsForCompletion(): Promise<Document[]> {
		// The fallback is a function and not the array, so the cache is read when the function is
		// called and not when sampling starts.
		return inCompletionTime(this._getSampleDocs(), () => this._cachedSampleDocs);
	}

	async aggregate(...args: unknown[]): Promise<AggregationCursor | Document> {
		// The bare name is the imported helper, not this method, so nothing recurses. The helper
		// gets the emitter as a callback and supplies the details that are reported.
		return aggregate(this, args, details => this._emitCollectionApiCall('aggregate', details));
	}

	async bulkWrite(operations: Document[], options: Document = {}): Promise<BulkWriteResult> {
		// The event carries the options only, without the operations, and goes out before these
		// are read.
		this._emitCollectionApiCall('bulkWrite', { options });
		const read = readOperations(operations, 'Collection.bulkWrite');
		return toBulkWriteResult(await this._provider.bulkWrite(...this._ns, read, await this._database._merge(options)));
	}

	async count(given?: Document | null, options: Document = {}): Promise<number> {
		await this._instanceState.printDeprecationWarning(
			'Collection.count() is deprecated. Use countDocuments or estimatedDocumentCount.',
		);
		// Here a missing filter becomes `{}`, which matches every document; `countDocuments`
		// passes on what `readFilter` gives.
		const query = readFilter(given, 'Collection.count') ?? {};
		this._emitCollectionApiCall('count', { query, options });
		return this._provider.count(...this._ns, query, await this._database._merge(options));
	}

	async countDocuments(given?: Document | null, options: Document = {}): Promise<number> {
		const query = readFilter(given, 'Collection.countDocuments');
		this._emitCollectionApiCall('countDocuments', { query, options });
		return this._provider.countDocuments(...this._ns, query, await this._database._merge(options));
	}

	async deleteMany(filter: Document, options: Document = {}): Promise<DeleteResult | Document> {
		return this._delete('deleteMany', filter, options);
	}

	async deleteOne(filter: Document, options: Document = {}): Promise<DeleteResult | Document> {
		return this._delete('deleteOne', filter, options);
	}

	/**
	 * The method's name serves three ends: it labels the argument error, names the event and picks
	 * the provider's function, so it must be spelled alike in the shell and in the provider.
	 */
	async _delete(method: 'deleteMany' | 'deleteOne', filter: Document, options: Document) {
		assertArgsDefinedType([filter], ['document'], `Collection.${method}`);
		this._emitCollectionApiCall(method, { filter, options });
		// `given` is both merged for the request and used to read the reply. Reading the reply by
		// other options could take a plan for a count of deleted documents.
		const given = forWrite(options);
		const merged = await this._database._merge(given);
		return toDeleteResult(await this._provider[method](...this._ns, filter, merged), given);
	}

	async distinct(field: string, given?: Document | null, options: Document = {}): Promise<unknown[] | Document> {
		const query = readFilter(given, 'Collection.distinct');
		this._emitCollectionApiCall('distinct', { field, query, options });
		const merged = await this._database._merge(options);
		const values = await this._provider.distinct(...this._ns, field, query, merged);
		return maybeMarkAsExplainOutput(values, merged);
	}

	async estimatedDocumentCount(options: Document = {}): Promise<number> {
		this._emitCollectionApiCall('estimatedDocumentCount', { options });
		return this._provider.estimatedDocumentCount(...this._ns, await this._database._merge(options));
	}

	async find(query?: Document | null, projection?: Document, options?: Document): Promise<Cursor> {
		const cursor = new Cursor(this._velto, await this._find('find', query, projection, options));
		// Set only when the driver's cursor exists, so a `find` that throws leaves the previous
		// cursor current. `findOne` doesn't touch it.
		this._instanceState.currentCursor = cursor;
		return cursor;
	}

	async findAndModify(spec: Document): Promise<Document | null | undefined> {
		assertArgsDefinedType([spec], [true], 'Collection.findAndModify');
		assertKeysDefined(spec, ['query']);
		// The event tells whether there is an update, not what it contains: `{ $set: { a: 1 } }`
		// is reported as true.
		this._emitCollectionApiCall('findAndModify', { options: { ...spec, update: Boolean(spec.update) } });
		const { query, update, fields, projection, ...rest } = spec;
		// Compared with undefined, so a null counts as given: `{ fields: null, projection: { a: 1
		// } }` is refused as well.
		if (fields !== undefined && projection !== undefined) {
			throw new VeltoshInvalidInputError(
				'Cannot specify both .fields and .projection for findAndModify()',
				CommonErrors.InvalidArgument,
			);
		}
		// Either name ends up as `projection`. Both were taken out of `rest`, so `fields` itself
		// is not sent, and without a value no `projection` key is added.
		const shown = projection ?? fields;
		const options = shown === undefined ? rest : { ...rest, projection: shown };
		// Removal is looked at first, so an update given along with `remove` is ignored. Each of
		// the three methods called from here emits an event of its own after the one above.
		if (readFlag('remove', options.remove)) return this.findOneAndDelete(query, options);
		if (!update) {
			throw new VeltoshInvalidInputError('Must specify options.update or options.remove', CommonErrors.InvalidArgument);
		}
		return hasOperators(update)
			? this.findOneAndUpdate(query, update, options)
			: this.findOneAndReplace(query, update, options);
	}

	async findOne(query?: Document | null, projection?: Document, options?: Document): Promise<Document | null> {
		const cursor = await this._find('findOne', query, projection, options);
		// The limit has to be set before the cursor is first read. `tryNext` then gives the one
		// document, or null when nothing matches.
		cursor.limit(1);
		return cursor.tryNext();
	}

	async findOneAndDelete(filter: Document, options: Document = {}): Promise<Document | null | undefined> {
		assertArgsDefinedType([filter], ['document'], 'Collection.findOneAndDelete');
		this._emitCollectionApiCall('findOneAndDelete', { filter, options });
		const given = forWrite(options);
		const merged = await this._database._merge(given);
		const reply = await this._provider.findOneAndDelete(...this._ns, filter, merged);
		return toFoundDocument(reply, given);
	}

	async findOneAndReplace(filter: Document, replacement: Document, options: Document = {}) {
		assertArgsDefinedType([filter, replacement], ['document', 'document'], 'Collection.findOneAndReplace');
		// `explain: false` is dropped before the options are processed. The processed form is then
		// used throughout: it is reported, merged for the request and consulted when the reply is
		// read.
		const processed = processFindAndModifyOptions(forWrite(options));
		this._emitCollectionApiCall('findOneAndReplace', { filter, findOneAndReplaceOptions: processed });
		const reply = await this._provider.findOneAndReplace(
			...this._ns,
			filter,
			replacement,
			await this._database._merge(processed),
		);
		return toFoundDocument(reply, processed);
	}

	async findOneAndUpdate(filter: Document, update: Document, options: Document = {}) {
		assertArgsDefinedType([filter], ['document'], 'Collection.findOneAndUpdate');
		const processed = processFindAndModifyOptions(forWrite(options));
		this._emitCollectionApiCall('findOneAndUpdate', { filter, findOneAndUpdateOptions: processed });
		const reply = await this._provider.findOneAndUpdate(
			...this._ns,
			filter,
			update,
			await this._database._merge(processed),
		);
		return toFoundDocument(reply, processed);
	}

	async insert(documents: Document | Document[], options: Document = {}): Promise<InsertManyResult> {
		await this._instanceState.printDeprecationWarning(
			'Collection.insert() is deprecated. Use insertOne, insertMany, or bulkWrite.',
		);
		// Makes a list of either form: `{ a: 1 }` becomes `[{ a: 1 }]`, and `[{ a: 1 }, { a: 2 }]`
		// stays a list of two, since `flat` removes one level. The original goes along because a
		// missing argument would become `[undefined]`, which is itself defined and would pass the
		// check.
		return this._insertMany('insert', [documents].flat(), documents, options);
	}

	async insertMany(documents: Document[], options: Document = {}): Promise<InsertManyResult> {
		return this._insertMany('insertMany', documents, documents, options);
	}

	/** The driver gives documents an `_id`, which the user's own needn't get. */
	async _insertMany(method: string, documents: Document[], given: unknown, options: Document) {
		assertArgsDefinedType([given], [true], `Collection.${method}`);
		this._emitCollectionApiCall(method, { options });
		// The index counts from zero, so a third element that isn't a document is reported as "The
		// document at index 2".
		const copy = (document: Document, index: number) => {
			assertDocument(document, `The document at index ${index}`, `Collection.${method}`);
			return copyForInsert(document);
		};
		// `map` runs to its end before the request is made, so one bad document keeps the whole
		// list from being sent. Anything but an array goes to the provider as it is.
		const copies = Array.isArray(documents) ? documents.map(copy) : documents;
		const merged = await this._database._merge(options);
		return toInsertManyResult(await this._provider.insertMany(...this._ns, copies, merged));
	}

	async insertOne(document: Document, options: Document = {}): Promise<InsertOneResult> {
		assertArgsDefinedType([document], ['document'], 'Collection.insertOne');
		this._emitCollectionApiCall('insertOne', { options });
		const merged = await this._database._merge(options);
		// The copy is what may receive an `_id`, so the user learns the new one from `insertedId`
		// and not from the document passed in.
		const reply = await this._provider.insertOne(...this._ns, copyForInsert(document), merged);
		return new InsertOneResult(Boolean(reply.acknowledged), reply.insertedId);
	}

	async remove(query: Document, options?: boolean | number | Document): Promise<DeleteResult | Document> {
		await this._instanceState.printDeprecationWarning(
			'Collection.remove() is deprecated. Use deleteOne, deleteMany, findOneAndDelete, or bulkWrite.',
		);
		assertArgsDefinedType([query], ['document'], 'Collection.remove');
		// `justOne` only chooses between the two provider methods and is taken out, so it is
		// neither reported nor sent. Without it every matching document is deleted.
		const { justOne, ...removeOptions } = forWrite(processRemoveOptions(options));
		this._emitCollectionApiCall('remove', { query, removeOptions });
		const method = justOne ? 'deleteOne' : 'deleteMany';
		const reply = await this._provider[method](...this._ns, query, await this._database._merge(removeOptions));
		return toDeleteResult(reply, removeOptions);
	}

	async replaceOne(filter: Document, replacement: Document, options: Document = {}) {
		return this._update('replaceOne', filter, replacement, options);
	}

	async update(
		query: Document,
		update: Document,
		options?: boolean | number | Document,
		multi?: boolean | number,
	): Promise<UpdateResult | Document> {
		await this._instanceState.printDeprecationWarning(
			'Collection.update() is deprecated. Use updateOne, updateMany, or bulkWrite.',
		);
		assertArgsDefinedType([query, update], ['document', true], 'Collection.update');
		const given = forWrite(processUpdateOptions(options, multi));
		this._emitCollectionApiCall('update', { filter: query, options: given });
		// Only a truthy `multi` changes all matching documents; otherwise at most one is updated.
		const method = given.multi ? 'updateMany' : 'updateOne';
		const reply = await this._provider[method](...this._ns, query, update, await this._database._merge(given));
		return toUpdateResult(reply, given);
	}

	async updateMany(filter: Document, update: Document, options: Document = {}): Promise<UpdateResult | Document> {
		return this._update('updateMany', filter, update, options);
	}

	async updateOne(filter: Document, update: Document, options: Document = {}): Promise<UpdateResult | Document> {
		return this._update('updateOne', filter, update, options);
	}

	async _update(
		method: 'replaceOne' | 'updateMany' | 'updateOne',
		filter: Document,
		update: Document,
		options: Document,
	) {
		assertArgsDefinedType([filter], ['document'], `Collection.${method}`);
		// Only a replacement must be a document. The update of the other two methods may also be a
		// pipeline, which is an array, and isn't checked here.
		if (method === 'replaceOne') assertDocument(update, 'The replacement', 'Collection.replaceOne');
		this._emitCollectionApiCall(method, { filter, options });
		const given = forWrite(options);
		const merged = await this._database._merge(given);
		const reply = await this._provider[method](...this._ns, filter, update, merged);
		return toUpdateResult(reply, given);
	}

	getDB(): Database {
		this._emitCollectionApiCall('getDB');
		return this._database;
	}

	getVelto(): Velto {
		this._emitCollectionApiCall('getVelto');
		return this._velto;
	}

	getFullName(): string {
		this._emitCollectionApiCall('getFullName');
		return this._fullName;
	}

	getName(): string {
		this._emitCollectionApiCall('getName');
		return this._name;
	}

	/**
	 * Sends nothing to the server: the verbosity is checked at once and kept in the `Explainable`
	 * for the calls made on it. The default stands in for undefined alone, so a null reaches the
	 * check.
	 */
	explain(given: unknown = 'queryPlanner'): Explainable {
		const verbosity = validateExplainableVerbosity(given);
		this._emitCollectionApiCall('explain', { verbosity });
		// The cast relies on the concrete object being a `Collection`. The compiler would not
		// notice another subclass being passed on here.
		return new Explainable(this._velto, this as unknown as Collection, verbosity);
	}
}
