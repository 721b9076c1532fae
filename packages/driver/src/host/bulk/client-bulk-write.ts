/*
 * Sends a mixed list of writes as one or more `bulkWrite` commands and merges their outcomes into
 * one result or one error. For each batch the main loop moves the builder on and opens a cursor,
 * whose operation has the builder cut the next command. The cursor then yields an outcome per
 * reported operation, and its summary brings the counts. Builder and loop share `start`, which
 * turns positions in a batch into positions in the caller's list.
 */
import { type Document, serialize } from '@gannet/bson';
import {
	shorten,
	VeltoClientBulkWriteError,
	VeltoError,
	VeltoInvalidArgumentError,
	VeltoWriteConcernError,
} from '../../errors';
import type { FailedWrite, WriteEffect } from '../../write-effect';
import type { VeltoClient } from '../client';
import { WriteConcern } from '../concerns';
import { AbstractCursor, type InitialResponse } from '../cursor/abstract-cursor';
import { executeOperation } from '../execute-operation';
import { adminCommands } from '../namespace';
import { type ClientBulkWriteCommandBuilder, ClientBulkWriteOperation } from '../operations/bulk-write';
import {
	checkOperators,
	checkReplacement,
	getStatementEffect,
	isRecord,
	maybeAddIdToDocuments,
} from '../operations/statements';
import type { ClientSession } from '../session';
import type { Server } from '../topology/server';
import type { ClientBulkWriteModel, ClientBulkWriteOptions, ClientBulkWriteResult } from '../types';
import { RawDocument } from '../wire/raw-document';
import { DocumentSequence } from '../wire/requests';
import { ClientBulkWriteCursorResponse } from '../wire/responses';

/** A message holds a command beside the operations. */
const commandShare = 16_384;

/**
 * `namespace` is a position in the command's `nsInfo`, not a name. Models are checked here, while
 * their batch is being built, so a bad one in a later batch throws after earlier batches were
 * sent. A `sort` given with `updateMany` is left out silently.
 */
function toOperation(model: ClientBulkWriteModel, namespace: number): Document {
	const { name, document, filter, upsert, arrayFilters, hint, collation, sort } = model;
	if (name === 'insertOne') return { insert: namespace, document };
	if (!isRecord(filter)) throw new VeltoInvalidArgumentError(`${name} needs a filter`);
	const shared = { ...(hint && { hint }), ...(collation && { collation }) };
	switch (name) {
		case 'deleteOne':
		case 'deleteMany':
			return { delete: namespace, filter, multi: name === 'deleteMany', ...shared };
		case 'replaceOne':
			checkReplacement(model.replacement as Document);
			break;
		case 'updateOne':
		case 'updateMany':
			checkOperators(model.update as Document);
			break;
		default:
			throw new VeltoInvalidArgumentError(`${name} is no operation of a bulk write`);
	}
	return {
		update: namespace,
		filter,
		updateMods: model.replacement ?? model.update,
		multi: name === 'updateMany',
		...(upsert !== undefined && { upsert }),
		...(arrayFilters && { arrayFilters }),
		...(sort && name !== 'updateMany' && { sort }),
		...shared,
	};
}

/** Cuts the list of operations into commands that the server accepts. */
class CommandBuilder implements ClientBulkWriteCommandBuilder {
	/** Where the current batch begins and ends. */
	start = 0;
	private end = 0;

	constructor(
		private readonly models: readonly ClientBulkWriteModel[],
		private readonly options: ClientBulkWriteOptions,
	) {}

	get hasNextBatch(): boolean {
		return this.end < this.models.length;
	}

	/**
	 * One write to many documents makes the whole batch unfit for a retry. An empty batch, as
	 * right after `advance`, counts as retryable.
	 */
	get isBatchRetryable(): boolean {
		const batch = this.models.slice(this.start, this.end);
		return batch.every(({ name }) => name !== 'updateMany' && name !== 'deleteMany');
	}

	/** Leaves the last batch behind. `canRetryWrite` is asked before the next one is built, and would look at the last one. */
	advance(): void {
		this.start = this.end;
	}

	/**
	 * Lets the next `buildBatch` take the same operations again; without it, that call would go on
	 * behind them while `start` stayed where it was.
	 */
	resetBatch(): void {
		this.end = this.start;
	}

	/**
	 * Takes operations from `end` onwards and moves `end` with each, until the list, the count or
	 * the message size is used up. `start` stays, so that `start` to `end` is the batch just
	 * built.
	 */
	buildBatch(maxMessageSizeBytes: number, maxWriteBatchSize: number, maxBsonObjectSize: number): Document {
		const { models, options } = this;
		const { ignoreUndefined, serializeFunctions, ordered = true, verboseResults } = options;
		const ops = new DocumentSequence('ops');
		const nsInfo = new DocumentSequence('nsInfo');
		const namespaces = new Map<string, number>();
		while (this.hasNextBatch && ops.documents.length < maxWriteBatchSize) {
			const model = models[this.end] as ClientBulkWriteModel;
			// Numbers follow the first appearance within this batch: models for `a.x`, `b.y` and
			// `a.x` get 0, 1 and 0. A new namespace gets the current size of the map, which is how
			// it is recognised below.
			const namespace = namespaces.get(model.namespace) ?? namespaces.size;
			const operation = toOperation(model, namespace);
			const encoded = serialize(operation, { ignoreUndefined, serializeFunctions });
			// The operation wraps the caller's document in fields of its own, so it may exceed the
			// document limit by the share kept for the command.
			if (encoded.length > maxBsonObjectSize + commandShare) {
				throw new VeltoInvalidArgumentError(
					`Operation ${this.end} is larger than the maximum size ${maxBsonObjectSize}`,
				);
			}
			const ns = { ns: model.namespace };
			const encodedNamespace = namespace === namespaces.size ? serialize(ns) : undefined;
			const size = ops.serializedDocumentsLength + nsInfo.serializedDocumentsLength + encoded.length;
			// A new namespace adds to the message too, so it is counted before anything is pushed.
			// With a limit of 48,000,000 bytes, operations and namespaces together may take
			// 47,983,616.
			const isFull = size + (encodedNamespace?.length ?? 0) > maxMessageSizeBytes - commandShare;
			// The first operation is taken even when it passes the limit: an empty batch would
			// leave `end` in place, and the list would never be finished. Breaking off before the
			// namespace is stored keeps `nsInfo` free of entries that no operation uses.
			if (isFull && ops.documents.length) break;
			if (encodedNamespace) {
				namespaces.set(model.namespace, namespace);
				nsInfo.push(ns, encodedNamespace);
			}
			ops.push(operation, encoded);
			this.end++;
		}
		const { bypassDocumentValidation, let: variables, comment } = options;
		return {
			bulkWrite: 1,
			errorsOnly: !verboseResults,
			ordered,
			ops,
			nsInfo,
			...(bypassDocumentValidation !== undefined && { bypassDocumentValidation }),
			...(variables && { let: variables }),
			...(comment !== undefined && { comment }),
		};
	}
}

/** What became of the operations of one batch. */
class BatchCursor extends AbstractCursor<Document> {
	/**
	 * Set once the command has been answered, and absent if it failed with anything but a write
	 * concern error.
	 */
	summary?: ClientBulkWriteCursorResponse;

	constructor(
		client: VeltoClient,
		private readonly builder: CommandBuilder,
		private readonly options: ClientBulkWriteOptions,
	) {
		super(client, adminCommands, { session: options.session, signal: options.signal });
	}

	/**
	 * A write concern error is turned back into a response, so the outcomes of the single
	 * operations can still be read from the cursor.
	 */
	async _initialize(session: ClientSession): Promise<InitialResponse> {
		const operation = new ClientBulkWriteOperation(this.builder, { ...this.options, session });
		try {
			this.summary = await executeOperation(this.client, operation);
		} catch (error) {
			if (!(error instanceof VeltoWriteConcernError)) throw error;
			// The writes have taken place: only their confirmation by other members is missing.
			this.summary = new ClientBulkWriteCursorResponse(new RawDocument(serialize(error.result)));
		}
		return { server: operation.server as Server, session, response: this.summary };
	}
}

/** Runs writes to any collections of a deployment, in as few commands as the server's limits allow. */
export async function clientBulkWrite(
	client: VeltoClient,
	models: readonly ClientBulkWriteModel[],
	options: ClientBulkWriteOptions,
): Promise<ClientBulkWriteResult> {
	if (!Array.isArray(models) || !models.length) {
		throw new VeltoInvalidArgumentError('A bulk write needs a list of at least one operation');
	}
	const { ordered = true, verboseResults } = options;
	// Comes before any batch is built, because `note` later reads the `_id` for the insert results
	// from these same documents.
	for (const model of models) {
		if (model.name === 'insertOne') maybeAddIdToDocuments([model.document as Document], client.options);
	}
	const result: ClientBulkWriteResult = {
		acknowledged: WriteConcern.from(options.writeConcern)?.w !== 0,
		insertedCount: 0,
		upsertedCount: 0,
		matchedCount: 0,
		modifiedCount: 0,
		deletedCount: 0,
		...(verboseResults && { insertResults: new Map(), updateResults: new Map(), deleteResults: new Map() }),
	};
	const inTransaction = options.session?.inTransaction(); // a failed write ends the transaction
	const writeErrors = new Map<number, { code: number; message: string }>();
	const writeConcernErrors: Document[] = [];
	let effect: WriteEffect | undefined;
	const builder = new CommandBuilder(models, options);
	// An unordered run outside a transaction goes on through all batches despite write errors. A
	// write concern error alone never ends the loop.
	while (builder.hasNextBatch && !((ordered || inTransaction) && writeErrors.size)) {
		// Has to come before the cursor is read, since `start` is added to each `idx`: in a batch
		// that begins at 1000, outcome 3 belongs to model 1003.
		builder.advance();
		const cursor = new BatchCursor(client, builder, options);
		try {
			for await (const outcome of cursor) note(outcome, builder.start + Number(outcome.idx));
		} catch (error) {
			// The batches before it are written, so the error also brings their result.
			if (error instanceof VeltoError) Object.assign(error, { result, writeErrors }, effect && { effect });
			throw error;
		} finally {
			// Also runs when reading the outcomes fails halfway. The counts then still reach the
			// caller, as the error thrown above holds this same `result` object.
			if (cursor.summary) add(cursor.summary);
		}
	}
	// Write errors go first, so a write concern error becomes the main failure only when no single
	// write failed.
	const [failure] = [...writeErrors.values(), ...writeConcernErrors];
	if (!failure) return result;
	const partialResult = result;
	const error: FailedWrite = Object.assign(new VeltoClientBulkWriteError<ClientBulkWriteResult>(failure), {
		partialResult,
		writeErrors,
		writeConcernErrors,
	});
	if (effect) error.effect = effect;
	throw error;

	function add(summary: ClientBulkWriteCursorResponse): void {
		for (const name of ['inserted', 'upserted', 'matched', 'modified', 'deleted'] as const) {
			result[`${name}Count`] += summary[`${name}Count`];
		}
		if (summary.writeConcernError) writeConcernErrors.push(summary.writeConcernError);
	}

	// Files one outcome under its position in the caller's list. The result maps exist only with
	// `verboseResults`; without them successes leave no trace here and just the summary counts.
	function note({ ok, code, errmsg, n, nModified, upserted }: Document, index: number): void {
		if (!ok) {
			writeErrors.set(index, { code: Number(code), message: shorten(errmsg) });
			const { name, filter: q = {}, update: u = {} } = models[index] ?? {};
			// Only the first failure decides the effect, and none is worked out within a
			// transaction. `multi` comes from the name: true for `updateMany`, false for
			// `updateOne`.
			if (!inTransaction) effect ??= getStatementEffect({ q, u, multi: name?.endsWith('Many') }, { code, errmsg });
			return;
		}
		const { name, document } = models[index] as ClientBulkWriteModel;
		if (name === 'insertOne') result.insertResults?.set(index, { insertedId: document?._id });
		else if (name.startsWith('delete')) result.deleteResults?.set(index, { deletedCount: Number(n) });
		else {
			// `n` counts an upsert as well, though it matched no document, so the matched count is
			// then set to 0.
			result.updateResults?.set(index, {
				matchedCount: upserted ? 0 : Number(n),
				modifiedCount: Number(nModified ?? 0),
				...(upserted && { upsertedId: upserted._id }),
			});
		}
	}
}
