/*
 * Collects writes, encodes them as they are added, and sends them batch by batch. Every write ends
 * in the same private add, which checks its size and picks the batch, so the limits hold for all
 * kinds. execute then runs the batches one after the other, gathers their replies in one result
 * and decides at the end whether to return or throw. A bulk write can be executed only once.
 */
import { type Document, serialize } from '@gannet/bson';
import {
	VeltoBatchReExecutionError,
	VeltoBulkWriteError,
	VeltoError,
	VeltoInvalidArgumentError,
	VeltoWriteConcernError,
} from '../../errors';
import type { FailedWrite, WriteEffect } from '../../write-effect';
import type { Collection } from '../collection';
import { WriteConcern } from '../concerns';
import { WRITE_UNCONFIRMED } from '../event-names';
import { WriteUnconfirmedEvent } from '../events';
import { executeOperation } from '../execute-operation';
import { inherit } from '../inherit';
import {
	checkOperators,
	checkReplacement,
	isRecord,
	makeDeleteStatement,
	makeUpdateStatement,
	maybeAddIdToDocuments,
} from '../operations/statements';
import type { TimeoutContext } from '../timeout-context';
import type { BulkWriteOptions, Collation, Hint } from '../types';
import { Batch, BatchType } from './batch';
import { BulkWriteResult } from './bulk-write-result';

/** What servers accept unless they say otherwise. */
const defaultLimits = { maxBsonObjectSize: 16_777_216, maxMessageSizeBytes: 48_000_000, maxWriteBatchSize: 100_000 };
/** A message holds a command beside the documents, and a statement a little beside its document. */
const overhead = 16_384;

/** Collects writes to one collection and sends them in as few commands as the server's limits allow. */
export abstract class BulkOperation {
	readonly batches: Batch[] = [];
	private readonly encoding;
	private readonly ids;
	private readonly limits;
	/**
	 * Counts over all batches, so that a failure can be traced to its place in the caller's list.
	 */
	private count = 0;
	private isExecuted = false;

	constructor(
		private readonly collection: Collection,
		private readonly options: BulkWriteOptions,
		private readonly ordered: boolean,
	) {
		const { ignoreUndefined, serializeFunctions, checkKeys, forceServerObjectId } = inherit(
			collection.inherited,
			options,
		);
		this.encoding = { ignoreUndefined, serializeFunctions, checkKeys };
		const { options: clientOptions } = collection.client;
		this.ids = {
			forceServerObjectId: forceServerObjectId ?? clientOptions.forceServerObjectId,
			pkFactory: clientOptions.pkFactory,
		};
		// Without a topology or a writable server the defaults apply. The limits are read once,
		// here, so all batches are cut by the same ones.
		const servers = [...(collection.client.topology?.description.servers.values() ?? [])];
		const known = servers.find(({ isWritable }) => isWritable);
		this.limits = {
			maxBsonObjectSize: known?.maxBsonObjectSize ?? defaultLimits.maxBsonObjectSize,
			maxMessageSizeBytes: known?.maxMessageSizeBytes ?? defaultLimits.maxMessageSizeBytes,
			maxWriteBatchSize: known?.maxWriteBatchSize ?? defaultLimits.maxWriteBatchSize,
		};
	}

	insert(document: Document): this {
		// The _id must be there before add, which encodes the document at once.
		maybeAddIdToDocuments([document], this.ids);
		return this.add('INSERT', document);
	}

	/** Chooses the documents that the next update, replacement or deletion is for. */
	find(filter: Document): FindOperators {
		return new FindOperators(this, filter);
	}

	/** Adds a write in the form of a record, such as { insertOne: { document } }. */
	raw(operation: Document): this {
		// Only the first key counts. An operation that is no record, or has no keys, leaves kind
		// undefined and fails below.
		const [kind] = isRecord(operation) ? Object.keys(operation) : [];
		const details = kind && operation[kind];
		if (!isRecord(details)) throw new VeltoInvalidArgumentError('Operation must be an object with an operation key');
		switch (kind) {
			case 'insertOne': {
				// Takes { document: { a: 1 } } and { a: 1 } alike, so a field named document is
				// read as the wrapper.
				const document = 'document' in details ? details.document : details;
				if (isRecord(document)) return this.insert(document);
				throw new VeltoInvalidArgumentError('Operation must be an object with an operation key');
			}
			case 'updateOne':
			case 'updateMany':
				checkOperators(details.update, this.options);
				// multi stands after the details so that a multi among them can't override the
				// kind of the operation.
				return this.addUpdate(details.filter, details.update, { ...details, multi: kind === 'updateMany' });
			case 'replaceOne':
				checkReplacement(details.replacement);
				return this.addUpdate(details.filter, details.replacement, { ...details, multi: false });
			case 'deleteOne':
			case 'deleteMany':
				// A limit of 1 deletes one match, 0 all of them.
				return this.addDelete(details.filter, { ...details, limit: kind === 'deleteOne' ? 1 : 0 });
			default:
				throw new VeltoInvalidArgumentError(
					'bulkWrite only supports insertOne, updateOne, updateMany, replaceOne, deleteOne, deleteMany',
				);
		}
	}

	/**
	 * Doesn't check the update itself: raw and FindOperators do so before they call it.
	 */
	addUpdate(filter: Document, update: Document | Document[], options: Document): this {
		return this.add('UPDATE', makeUpdateStatement(filter, update, options));
	}

	addDelete(filter: Document, options: Document): this {
		return this.add('DELETE', makeDeleteStatement(filter, options));
	}

	private add(kind: keyof typeof BatchType, operation: Document): this {
		const { limits, encoding, batches } = this;
		// Statements are encoded without checkKeys, because names that begin with $, such as $set,
		// belong in them.
		const encoded =
			operation instanceof Uint8Array
				? operation // a document to insert that the caller has encoded
				: serialize(operation, kind === 'INSERT' ? encoding : { ...encoding, checkKeys: false });
		// A statement may have 16,384 bytes more than a document, so 16,793,600 with the default
		// limits.
		if (encoded.length > limits.maxBsonObjectSize + (kind === 'INSERT' ? 0 : overhead)) {
			throw new VeltoInvalidArgumentError(
				`The server takes documents of ${limits.maxBsonObjectSize} bytes at most, and one has ${encoded.length}`,
			);
		}
		// Insert, insert, update, insert makes three batches in order, but two without: the
		// inserts with the indexes 0, 1 and 3, and the update with 2.
		const batchType = BatchType[kind];
		// in order, a batch ends where another kind of write begins
		let batch = this.ordered ? batches.at(-1) : batches.findLast(other => other.batchType === batchType);
		// Only one batch is tried, and when it is full, a new one begins. By default a batch can
		// grow to 48,000,000 − 16,384 = 47,983,616 bytes.
		const hasRoom =
			batch?.batchType === batchType &&
			batch.operations.length < limits.maxWriteBatchSize &&
			batch.size + encoded.length <= limits.maxMessageSizeBytes - overhead;
		if (!batch || !hasRoom) {
			batch = new Batch(batchType);
			batches.push(batch);
		}
		// Counted only here, so an operation that was refused above takes no index.
		batch.add(operation, encoded, this.count++);
		return this;
	}

	/** With `ordered` it stops at the first failure; else it tries everything and tells of all failures at the end. */
	async execute(options: BulkWriteOptions & { timeoutContext?: TimeoutContext } = {}): Promise<BulkWriteResult> {
		if (this.isExecuted) throw new VeltoBatchReExecutionError('The bulk write was sent already');
		if (!this.batches.length) {
			throw new VeltoInvalidArgumentError('A bulk write needs at least one operation');
		}
		// Set after the checks and before the first await: an empty bulk write can still be
		// filled, but a second call during the first is refused.
		this.isExecuted = true;
		const { collection, ordered } = this;
		const { timeoutContext, ...given } = options;
		// ordered comes last, since the batches were built for it and no option may change it now.
		const merged = inherit(collection.inherited, { ...this.options, ...given, ordered });
		const result = new BulkWriteResult(WriteConcern.from(merged.writeConcern)?.w !== 0);
		const inTransaction = merged.session?.inTransaction(); // a failed write ends the transaction
		let effect: WriteEffect | undefined;
		for (const batch of this.batches) {
			try {
				const operation = batch.toOperation(collection.ns, { ...merged });
				const reply: Document = await executeOperation(collection.client, operation, timeoutContext);
				result.take(batch, reply, ordered);
				// Only the first effect is kept, and none in a transaction, whose abort undoes the
				// earlier writes.
				if (!inTransaction) effect ??= batch.getEffect(reply);
			} catch (error) {
				// With a write concern error the reply still tells what was written, so its result
				// counts and the loop can go on. Any other error ends the run.
				if (!(error instanceof VeltoWriteConcernError)) {
					// The batches before it are written, so the error also brings their result.
					if (error instanceof VeltoError) Object.assign(error, { result }, effect && { effect });
					throw error;
				}
				result.take(batch, error.result, ordered);
			}
			// A write concern error alone doesn't stop the loop.
			if ((ordered || inTransaction) && result.getWriteErrors().length) break;
		}
		const [writeError] = result.getWriteErrors();
		const writeConcernError = result.getWriteConcernError();
		if (!writeError && writeConcernError) {
			const error = new VeltoWriteConcernError({ writeConcernError });
			// emit tells whether anyone listens. If so, the event takes the place of the error.
			if (collection.client.emit(WRITE_UNCONFIRMED, new WriteUnconfirmedEvent(error))) return result;
		}
		// A failed write comes before an unconfirmed one.
		const failure = writeError ?? writeConcernError;
		if (!failure) return result;
		const error: FailedWrite = new VeltoBulkWriteError(failure, result, result.getWriteErrors());
		if (effect) error.effect = effect;
		throw error;
	}
}

/**
 * When the third of five writes fails, the last two are not carried out.
 */
export class OrderedBulkOperation extends BulkOperation {
	constructor(collection: Collection, options: BulkWriteOptions = {}) {
		super(collection, options, true);
	}
}

/**
 * Writes of a kind are gathered together, so they may run in another order than they were added.
 */
export class UnorderedBulkOperation extends BulkOperation {
	constructor(collection: Collection, options: BulkWriteOptions = {}) {
		super(collection, options, false);
	}
}

/** Says what happens to the documents that a filter finds. */
export class FindOperators {
	/**
	 * Filled by the calls before the write; each find starts with an empty set.
	 */
	private readonly options: Document = {};

	constructor(
		private readonly bulk: BulkOperation,
		private readonly filter: Document,
	) {
		if (!isRecord(filter))
			throw new VeltoInvalidArgumentError('A bulk write finds documents by a filter, which must be a record');
	}

	arrayFilters(arrayFilters: Document[]): this {
		return this.with({ arrayFilters });
	}
	collation(collation: Collation): this {
		return this.with({ collation });
	}
	hint(hint: Hint): this {
		return this.with({ hint });
	}
	/** The next update or replacement makes a document when it finds none. */
	upsert(): this {
		return this.with({ upsert: true });
	}

	private with(options: Document): this {
		// A later call replaces what an earlier one set under the same name.
		Object.assign(this.options, options);
		return this;
	}

	update(update: Document | Document[]): BulkOperation {
		checkOperators(update);
		return this.bulk.addUpdate(this.filter, update, { ...this.options, multi: true });
	}
	updateOne(update: Document | Document[]): BulkOperation {
		checkOperators(update);
		return this.bulk.addUpdate(this.filter, update, { ...this.options, multi: false });
	}
	replaceOne(replacement: Document): BulkOperation {
		checkReplacement(replacement);
		return this.bulk.addUpdate(this.filter, replacement, { ...this.options, multi: false });
	}
	delete(): BulkOperation {
		return this.bulk.addDelete(this.filter, { ...this.options, limit: 0 });
	}
	deleteOne(): BulkOperation {
		return this.bulk.addDelete(this.filter, { ...this.options, limit: 1 });
	}
}
