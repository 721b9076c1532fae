import type { Document, Timestamp } from '@gannet/bson';
import { isResumableError } from '../error-codes';
import { VeltoChangeStreamError } from '../errors';
import type { VeltoClient } from './client';
import { AggregationCursor } from './cursor/aggregation-cursor';
import { type Inherited, inherit } from './inherit';
import type { VeltoDBNamespace } from './namespace';
import type { ChangeStreamOptions } from './types';
import { CursorResponse } from './wire/responses';

/** Where a stream begins. */
interface Start {
	resumeAfter?: Document;
	startAfter?: Document;
	startAtOperationTime?: unknown;
}

export class ChangeStreamCursor extends AggregationCursor {
	/** From here another cursor can go on once all documents of the last batch are taken. */
	get postBatchResumeToken(): Document | undefined {
		return this.response instanceof CursorResponse ? this.response.postBatchResumeToken : undefined;
	}

	get operationTime(): Timestamp | undefined {
		return this.response instanceof CursorResponse ? this.response.operationTime : undefined;
	}
}

/** What is being watched: a collection, a database or, on the database "admin", the whole deployment. */
interface Watched {
	client: VeltoClient;
	ns: VeltoDBNamespace;
	inherited: Inherited;
}

/** Tells of changes as they happen. When the server it listens to fails, it goes on with another where it was. */
export class ChangeStream implements AsyncIterable<Document> {
	private cursor: ChangeStreamCursor;
	private start: Start;
	private token?: Document;
	/** The next event, if `ready` or `hasNext` has fetched it already. */
	private ahead: Document | null = null;
	private isClosed = false;
	private readonly stage: Document;

	constructor(
		private readonly watched: Watched,
		private readonly pipeline: Document[] = [],
		private readonly options: ChangeStreamOptions = {},
		wholeDeployment = false,
	) {
		const {
			resumeAfter,
			startAfter,
			startAtOperationTime,
			fullDocument,
			fullDocumentBeforeChange,
			showExpandedEvents,
		} = options;
		this.start = { resumeAfter, startAfter, startAtOperationTime };
		this.stage = {
			fullDocument,
			fullDocumentBeforeChange,
			showExpandedEvents,
			...(wholeDeployment && { allChangesForCluster: true }),
		};
		this.token = startAfter ?? resumeAfter;
		this.cursor = this.open();
	}

	private open(): ChangeStreamCursor {
		const { client, ns, inherited } = this.watched;
		const { fullDocument, fullDocumentBeforeChange, showExpandedEvents, resumeAfter, startAfter, ...rest } =
			this.options;
		const stage = Object.entries({ ...this.stage, ...this.start }).filter(([, value]) => value !== undefined);
		const pipeline = [{ $changeStream: Object.fromEntries(stage) }, ...this.pipeline];
		return new ChangeStreamCursor(client, ns, pipeline, inherit(inherited, { ...rest, raw: false }));
	}

	get closed(): boolean {
		return this.isClosed || this.cursor.closed;
	}

	/** With this as `resumeAfter` another stream gives what comes after the last event taken here. */
	get resumeToken(): Document | undefined {
		return this.token;
	}

	/** Comes back when the server watches: no change from now on is missed. */
	async ready(): Promise<void> {
		this.ahead ??= await this.receive();
		if (!this.ahead) this.token ??= this.cursor.postBatchResumeToken;
	}

	/** The next event if there is one by now. */
	async tryNext(): Promise<Document | null> {
		const { ahead } = this;
		this.ahead = null;
		const event = ahead ?? (await this.receive());
		const { postBatchResumeToken } = this.cursor;
		if (event) this.token = event._id;
		if (postBatchResumeToken && !this.cursor.bufferedCount()) this.token = postBatchResumeToken;
		return event;
	}

	/** The next event, as soon as there is one. */
	async next(): Promise<Document> {
		while (true) {
			const event = await this.tryNext();
			if (event) return event;
			if (this.closed) throw new VeltoChangeStreamError('The change stream is closed');
		}
	}

	/** Waits for an event; false when the stream has ended. */
	async hasNext(): Promise<boolean> {
		while (!this.ahead && !this.closed) this.ahead = await this.receive();
		return this.ahead !== null;
	}

	async *[Symbol.asyncIterator](): AsyncGenerator<Document, void, void> {
		try {
			while (await this.hasNext()) yield await this.next();
		} finally {
			await this.close();
		}
	}

	async close(): Promise<void> {
		this.isClosed = true;
		await this.cursor.close();
	}

	private async receive(): Promise<Document | null> {
		if (this.isClosed) throw new VeltoChangeStreamError('The change stream is closed');
		try {
			const event = await this.listen();
			if (event && !event._id) {
				throw new VeltoChangeStreamError(
					'An event came without its _id, by which the change stream could go on; a stage of the pipeline must have removed it',
				);
			}
			return event;
		} catch (error) {
			if (this.isClosed) return null;
			await this.close().catch(() => {}); // the first failure is the one that counts
			throw error;
		}
	}

	/** Opens a new cursor after a failure that allows it, but not twice in a row. */
	private async listen(): Promise<Document | null> {
		try {
			return await this.cursor.tryNext();
		} catch (error) {
			const wireVersion = this.watched.client.topology?.description.commonWireVersion ?? 0;
			if (this.isClosed || !isResumableError(error, wireVersion)) throw error;
			const { operationTime } = this.cursor;
			const { token, start } = this;
			// `startAfter` may name an event after which nothing can be resumed
			if (token && token !== start.startAfter) this.start = { resumeAfter: token };
			else if (!token) start.startAtOperationTime ??= operationTime;
			this.cursor = this.open();
			return this.cursor.tryNext();
		}
	}
}
