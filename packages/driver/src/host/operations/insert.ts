/*
 * Inserts documents, either with one insert command or by way of a bulk write. InsertOperation
 * builds and sends the command; InsertOneOperation reuses it for a list of one, then checks the
 * reply and shapes the result. InsertManyOperation sends nothing itself but hands its documents to
 * a BulkWriteOperation with the same server, session and timeout.
 */
import type { Document } from '@gannet/bson';
import { VeltoInvalidArgumentError } from '../../errors';
import type { Writing } from '../../write-effect';
import type { Collection } from '../collection';
import type { VeltoDBNamespace } from '../namespace';
import type { ClientSession } from '../session';
import type { TimeoutContext } from '../timeout-context';
import type { Server } from '../topology/server';
import type { BulkWriteOptions, InsertManyResult, InsertOneOptions, InsertOneResult } from '../types';
import type { DocumentSequence } from '../wire/requests';
import { BulkWriteOperation } from './bulk-write';
import { AbstractOperation, CommandOperation, defineAspects } from './operation';
import { checkWriteReply, maybeAddIdToDocuments } from './statements';

export class InsertOperation extends CommandOperation<Document> {
	readonly commandName = 'insert';
	declare readonly options: BulkWriteOptions;

	constructor(
		ns: VeltoDBNamespace,
		protected readonly documents: Document[],
		options: BulkWriteOptions,
		/** The same documents, if they have been encoded already. */
		private readonly encoded?: DocumentSequence,
	) {
		super({ ns }, options);
	}

	override get writing(): Writing {
		// Several documents may be stored one after another, so a failure can leave part of them
		// written; a single one can't be half done.
		return this.documents.length > 1 ? 'step by step' : 'at once';
	}

	async execute(server: Server, session: ClientSession | undefined, timeoutContext: TimeoutContext): Promise<Document> {
		const { ordered, bypassDocumentValidation, comment } = this.options;
		const command: Document = {
			insert: this.ns.collection,
			documents: this.encoded ?? this.documents,
			ordered: ordered ?? true,
		};
		if (typeof bypassDocumentValidation === 'boolean') command.bypassDocumentValidation = bypassDocumentValidation;
		if (comment !== undefined) command.comment = comment;
		return this.executeCommand(server, session, command, timeoutContext);
	}
}
defineAspects(InsertOperation, ['RETRYABLE', 'WRITE_OPERATION', 'COMMAND_BATCHING']);

export class InsertOneOperation extends InsertOperation {
	constructor(collection: Collection, document: Document, options: InsertOneOptions) {
		// The ids are settled before sending because the result reads insertedId from this list.
		// Options of the call override those of the client.
		super(collection.ns, maybeAddIdToDocuments([document], { ...collection.client.options, ...options }), options);
	}

	override async execute(
		server: Server,
		session: ClientSession | undefined,
		timeoutContext: TimeoutContext,
	): Promise<InsertOneResult> {
		// The reply is checked before the result is made, so an error thrown here keeps a failed
		// insert from being reported as a success.
		checkWriteReply(await super.execute(server, session, timeoutContext));
		return { acknowledged: this.writeConcern?.w !== 0, insertedId: this.documents[0]?._id };
	}
}
// Declared anew to leave out COMMAND_BATCHING, which would otherwise be inherited and mark the
// command as a batch.
defineAspects(InsertOneOperation, ['RETRYABLE', 'WRITE_OPERATION']);

export class InsertManyOperation extends AbstractOperation<InsertManyResult> {
	readonly commandName = 'insert';
	override readonly runsOthers = true;
	declare readonly options: BulkWriteOptions;

	constructor(
		private readonly collection: Collection,
		private readonly documents: readonly Document[],
		options: BulkWriteOptions,
	) {
		super(options);
		if (!Array.isArray(documents)) {
			throw new VeltoInvalidArgumentError('Argument "docs" must be an array of documents');
		}
	}

	async execute(
		server: Server,
		session: ClientSession | undefined,
		timeoutContext: TimeoutContext,
	): Promise<InsertManyResult> {
		const requests = this.documents.map(document => ({ insertOne: { document } }));
		try {
			// Construction stands inside the `try` too, so an error about a bad entry is
			// translated whether it arises here or in execute.
			const bulk = new BulkWriteOperation(this.collection, requests, this.options);
			const { acknowledged, insertedCount, insertedIds } = await bulk.execute(server, session, timeoutContext);
			return { acknowledged, insertedCount, insertedIds };
		} catch (error) {
			// The error is recognised by its exact text, so this string must change together with
			// the message thrown for a malformed bulk operation.
			if ((error as Error | undefined)?.message !== 'Operation must be an object with an operation key') throw error;
			throw new VeltoInvalidArgumentError(
				'Collection.insertMany() cannot be called with an array that has null/undefined values',
			);
		}
	}
}
defineAspects(InsertManyOperation, ['WRITE_OPERATION']);
