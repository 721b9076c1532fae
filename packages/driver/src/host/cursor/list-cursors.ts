/*
 * Opens cursors over the replies of three commands: the list of collections, the list of indexes
 * and a command of the caller's. Each class supplies just the opening command, run by the base
 * class when the first document is needed; buffering, further batches and closing stay in the base
 * class. None of them sets a bound on the number of documents, so reading goes on until the server
 * has no further batch.
 */
import type { Document } from '@gannet/bson';
import type { Collection } from '../collection';
import type { Db } from '../db';
import { executeOperation } from '../execute-operation';
import { ListCollectionsOperation } from '../operations/collections';
import { ListIndexesOperation } from '../operations/indexes';
import { RunCommandOperation } from '../operations/run-command';
import type { ClientSession } from '../session';
import type { Server } from '../topology/server';
import type { CursorOptions, ListCollectionsOptions, ListIndexesOptions, OperationOptions } from '../types';
import { CursorResponse } from '../wire/responses';
import { AbstractCursor, type InitialResponse } from './abstract-cursor';

export class ListCollectionsCursor extends AbstractCursor<Document> {
	constructor(
		readonly parent: Db,
		readonly filter: Document,
		private readonly options: ListCollectionsOptions = {},
	) {
		// The namespace is the database's at first; when the reply names another, the base class
		// takes that one for the later batches.
		super(parent.client, parent.ns, options);
	}

	clone(): ListCollectionsCursor {
		// The caller's session isn't passed on, so the copy gets one of its own when it opens.
		const { session, ...options } = this.options;
		return new ListCollectionsCursor(this.parent, this.filter, options);
	}

	async _initialize(session: ClientSession): Promise<InitialResponse> {
		// `cursorOptions` comes second so that settings made on the cursor, such as `batchSize`,
		// win over the constructor's; `session` comes last, as it is the one the base class will
		// release.
		const options = { ...this.options, ...this.cursorOptions, session };
		const operation = new ListCollectionsOperation(this.parent, this.filter, options);
		const response = await executeOperation(this.client, operation, this.timeoutContext);
		return { server: operation.server as Server, session, response };
	}
}

export class ListIndexesCursor extends AbstractCursor<Document> {
	constructor(
		readonly parent: Collection,
		private readonly options: ListIndexesOptions = {},
	) {
		super(parent.client, parent.ns, options);
	}

	clone(): ListIndexesCursor {
		const { session, ...options } = this.options;
		return new ListIndexesCursor(this.parent, options);
	}

	async _initialize(session: ClientSession): Promise<InitialResponse> {
		const operation = new ListIndexesOperation(this.parent, { ...this.options, ...this.cursorOptions, session });
		// The same time limit object goes with the later batches, so in lifetime mode they share
		// what the opening leaves.
		const response = await executeOperation(this.client, operation, this.timeoutContext);
		return { server: operation.server as Server, session, response };
	}
}

/** The documents that a command of the caller's gives in batches. */
export class RunCommandCursor extends AbstractCursor<Document> {
	constructor(
		private readonly parent: Db,
		private readonly command: Document,
		options: OperationOptions & CursorOptions = {},
	) {
		super(parent.client, parent.ns, options);
	}

	async _initialize(session: ClientSession): Promise<InitialResponse> {
		// Just these two and the BSON options go with the command. A `batchSize` set on the cursor
		// isn't written into it and first counts when a further batch is asked for; for the first
		// batch the caller puts it in the command.
		const { readPreference, signal } = this.cursorOptions;
		// `CursorResponse` gives the reply the methods by which the base class reads its id and
		// documents.
		const options = { ...this.deserializationOptions, readPreference, signal, session, responseType: CursorResponse };
		const operation = new RunCommandOperation(this.parent, this.command, options);
		const response = await executeOperation(this.client, operation, this.timeoutContext);
		return { server: operation.server as Server, session, response };
	}
}
