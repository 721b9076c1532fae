/*
 * Runs many writes in one of two ways. A list for a single collection goes to an ordered or
 * unordered bulk object, which does the sending. A write across collections goes out batch by
 * batch: the operation finds the server's limits, has the command builder make a batch within them
 * and executes it. Behind a load balancer the limits come from a connection pinned to the session,
 * so a session is required there.
 */
import type { Document } from '@gannet/bson';
import { VeltoClientBulkWriteExecutionError } from '../../errors';
import type { BulkWriteResult } from '../bulk/bulk-write-result';
import type { Collection } from '../collection';
import type { Connection } from '../connection/connection';
import { adminCommands } from '../namespace';
import type { ClientSession } from '../session';
import type { TimeoutContext } from '../timeout-context';
import type { Server } from '../topology/server';
import type { BulkWriteOptions } from '../types';
import { ClientBulkWriteCursorResponse } from '../wire/responses';
import { AbstractOperation, CommandOperation, defineAspects } from './operation';

/** Runs a list of writes against one collection. */
export class BulkWriteOperation extends AbstractOperation<BulkWriteResult> {
	readonly commandName = 'bulkWrite';
	override readonly runsOthers = true;
	declare readonly options: BulkWriteOptions;

	constructor(
		private readonly collection: Collection,
		private readonly requests: readonly Document[],
		options: BulkWriteOptions,
	) {
		super(options);
	}

	async execute(
		_server: Server,
		session: ClientSession | undefined,
		timeoutContext: TimeoutContext,
	): Promise<BulkWriteResult> {
		const { collection, options, readPreference } = this;
		// Any value but false means ordered, a missing one too.
		const bulk =
			options.ordered === false
				? collection.initializeUnorderedBulkOp(options)
				: collection.initializeOrderedBulkOp(options);
		for (const request of this.requests) bulk.raw(request);
		// The named fields come after the spread, so they replace options of the same name.
		return bulk.execute({ ...options, readPreference, timeoutContext, session });
	}
}
defineAspects(BulkWriteOperation, ['WRITE_OPERATION']);

/** Makes the batches of a client-wide bulk write. */
export interface ClientBulkWriteCommandBuilder {
	/** The next batch's command, within the server's limits. */
	buildBatch(maxMessageSizeBytes: number, maxWriteBatchSize: number, maxBsonObjectSize: number): Document;
	/** Makes the next call give the same batch again. */
	resetBatch(): void;
	/** Whether the server would recognise a repetition of the current batch. */
	readonly isBatchRetryable: boolean;
}

/** Sends one batch of a write that may touch many collections. */
export class ClientBulkWriteOperation extends CommandOperation<ClientBulkWriteCursorResponse> {
	readonly commandName = 'bulkWrite';

	constructor(
		private readonly commandBuilder: ClientBulkWriteCommandBuilder,
		options: BulkWriteOptions,
	) {
		super({ ns: adminCommands }, options);
	}

	override resetBatch(): void {
		// Without this a repeated execute would build the following batch and leave the current
		// one out.
		this.commandBuilder.resetBatch();
	}

	override get canRetryWrite(): boolean {
		// Both the general rules and the batch at hand must allow a repetition, so the answer can
		// change from batch to batch.
		return super.canRetryWrite && this.commandBuilder.isBatchRetryable;
	}

	async execute(
		server: Server,
		session: ClientSession | undefined,
		timeoutContext: TimeoutContext,
	): Promise<ClientBulkWriteCursorResponse> {
		this.server = server;
		const limits =
			server.description.type === 'LoadBalancer'
				? (await pinnedConnection(server, session, timeoutContext)).hello
				: server.description;
		const { maxMessageSizeBytes, maxWriteBatchSize, maxBsonObjectSize } = limits;
		// A limit of 0 counts as missing. The error comes before a batch is built, so the
		// builder's position doesn't move.
		if (!server.loadBalanced && !(maxWriteBatchSize && maxMessageSizeBytes && maxBsonObjectSize)) {
			throw new VeltoClientBulkWriteExecutionError(
				'In order to execute a client bulk write, both maxWriteBatchSize, maxMessageSizeBytes and maxBsonObjectSize must be provided by the servers hello response.',
			);
		}
		const command = this.commandBuilder.buildBatch(maxMessageSizeBytes, maxWriteBatchSize, maxBsonObjectSize);
		// Asked only after buildBatch, because isBatchRetryable speaks of the current batch;
		// earlier, the answer would not be about the one being sent.
		if (!this.canRetryWrite) this.options.willRetryWrite = false;
		return this.executeCommand(server, session, command, timeoutContext, ClientBulkWriteCursorResponse);
	}
}
defineAspects(ClientBulkWriteOperation, [
	'WRITE_OPERATION',
	'SKIP_COLLATION',
	'CURSOR_CREATING',
	'RETRYABLE',
	'COMMAND_BATCHING',
]);

/** Behind a load balancer only the connection itself tells the limits of the server that it leads to. */
async function pinnedConnection(
	{ pool }: Server,
	session: ClientSession | undefined,
	timeoutContext: TimeoutContext,
): Promise<Connection> {
	// The pinned connection is kept on the session, so without a session there is nowhere to find
	// it again.
	if (!session) {
		throw new VeltoClientBulkWriteExecutionError(
			'Session provided to the client bulk write operation must be present.',
		);
	}
	// A connection pinned earlier is used again, so further batches in the session take their
	// limits from the same one. If the checkout fails, nothing is pinned.
	if (!session.pinnedConnection) session.pin(await pool.checkOut(timeoutContext.checkOutLimitMS), pool);
	return session.pinnedConnection as Connection;
}
