import { Readable } from 'node:stream';
import type { Document, Long } from '@gannet/bson';
import { VeltoAPIError, VeltoInvalidArgumentError, VeltoTailableCursorError } from '../../errors';
import { ReadPreference, type ReadPreferenceLike } from '../../read-preference';
import { type BSONOptions, pluckBSONSerializeOptions } from '../bson-options';
import type { VeltoClient } from '../client';
import { ReadConcern, type ReadConcernLike } from '../concerns';
import { executeOperation } from '../execute-operation';
import type { VeltoDBNamespace } from '../namespace';
import { GetMoreOperation, KillCursorsOperation } from '../operations/cursors';
import type { ClientSession } from '../session';
import { CursorTimeoutMode, TimeoutContext } from '../timeout-context';
import type { Server } from '../topology/server';
import type { FindOptions } from '../types';
import type { CursorResponse, ExplainedCursorResponse } from '../wire/responses';

/** The flags that a cursor can be given, with the option of a find that each stands for. */
const flags = {
	tailable: 'tailable',
	oplogReplay: 'oplogReplay',
	noCursorTimeout: 'noCursorTimeout',
	noTimeout: 'noCursorTimeout',
	awaitData: 'awaitData',
	/** The server may send batches unasked; it needn't, and this driver asks for each. */
	exhaust: undefined,
	partial: 'allowPartialResults',
} as const;
export const CURSOR_FLAGS = Object.freeze(Object.keys(flags) as (keyof typeof flags)[]);

export interface InitialResponse {
	server: Server;
	session: ClientSession;
	response: CursorResponse | ExplainedCursorResponse;
}

/** Documents that come from a server in batches, each when it is needed. */
export abstract class AbstractCursor<T = Document> implements AsyncIterable<T> {
	readonly client: VeltoClient;
	readonly cursorOptions: FindOptions;
	readonly deserializationOptions: BSONOptions;
	readonly signal?: AbortSignal;
	readonly timeoutContext?: TimeoutContext;
	namespace: VeltoDBNamespace;
	private state: 'new' | 'open' | 'exhausted' | 'closed' = 'new';
	private session?: ClientSession;
	/** Hidden as it knows the password, and cursors get printed. */
	#server?: Server;
	/** Why the documents ended too early. It is said again and again, or whoever goes on reading would miss the rest. */
	#failure?: { error: unknown };
	protected response?: CursorResponse | ExplainedCursorResponse;
	/** The batch under way: whoever needs documents meanwhile waits for the same one. */
	private fetching?: Promise<void>;
	private transform?: (document: Document) => unknown;
	/** How many documents may still come: a server that goes on after what it was asked for would fill the memory. */
	private left = Number.POSITIVE_INFINITY;

	constructor(client: VeltoClient, namespace: VeltoDBNamespace, options: FindOptions = {}) {
		this.client = client;
		this.namespace = namespace;
		this.signal = options.signal;
		this.deserializationOptions = pluckBSONSerializeOptions(options);
		this.cursorOptions = { ...options };
		this.session = options.session;
		const { timeoutMS, tailable } = options;
		if (timeoutMS === undefined) return;
		this.cursorOptions.timeoutMode ??= tailable ? CursorTimeoutMode.ITERATION : CursorTimeoutMode.LIFETIME;
		const { serverSelectionTimeoutMS, waitQueueTimeoutMS, socketTimeoutMS } = client.options;
		this.timeoutContext = new TimeoutContext({
			timeoutMS,
			serverSelectionTimeoutMS,
			waitQueueTimeoutMS,
			socketTimeoutMS,
		});
	}

	/** Runs the operation that opens the cursor. */
	abstract _initialize(session: ClientSession): Promise<InitialResponse>;

	/** The most documents that the command asks for. */
	protected get longest(): number {
		return Number.POSITIVE_INFINITY;
	}

	/** On the server; 0 when it has no further batch, absent before the first. */
	get id(): Long | undefined {
		return this.response?.id;
	}

	/** Whether nothing more can come. */
	get closed(): boolean {
		return this.state === 'closed' || (this.state === 'exhausted' && !this.bufferedCount());
	}

	/** Documents that are here but haven't been asked for. */
	bufferedCount(): number {
		return this.response?.length ?? 0;
	}

	throwIfInitialized(): void {
		if (this.state !== 'new') throw new VeltoAPIError('The cursor has started already');
	}

	/** The next document, as soon as there is one; null at the end. */
	async next(): Promise<T | null> {
		do {
			if (this.bufferedCount()) return this.take();
		} while (await this.fetch());
		return null;
	}

	/** The next document if it comes with one more batch at most. */
	async tryNext(): Promise<T | null> {
		if (!this.bufferedCount()) await this.fetch();
		return this.bufferedCount() ? this.take() : null;
	}

	async hasNext(): Promise<boolean> {
		do {
			if (this.bufferedCount()) return true;
		} while (await this.fetch());
		return false;
	}

	async toArray(): Promise<T[]> {
		const documents: T[] = [];
		try {
			do {
				while (this.bufferedCount()) documents.push(this.take());
			} while (await this.fetch());
			return documents;
		} finally {
			await this.close();
		}
	}

	/** Ends early when the visitor gives false. */
	async forEach(visit: (document: T) => unknown): Promise<void> {
		for await (const document of this) if (visit(document) === false) return;
	}

	async *[Symbol.asyncIterator](): AsyncGenerator<T, void, void> {
		try {
			do {
				while (this.bufferedCount()) yield this.take();
			} while (await this.fetch());
		} finally {
			await this.close();
		}
	}

	stream(): Readable & AsyncIterable<T> {
		return Readable.from(this);
	}

	/** Changes each document before it is given; a second transformation gets what the first made. */
	map<R>(transform: (document: T) => R): AbstractCursor<R> {
		this.throwIfInitialized();
		const { transform: first } = this;
		this.transform = first ? document => transform(first(document) as T) : (transform as (document: Document) => R);
		return this as unknown as AbstractCursor<R>;
	}

	/** Ends the cursor on its server too, so that it holds nothing for it any more. */
	async close(): Promise<void> {
		if (this.state === 'closed') return;
		const isReleased = this.state === 'exhausted';
		this.state = 'closed';
		this.response?.clear();
		if (!isReleased) await this.release();
	}

	batchSize(value: number): this {
		if (this.cursorOptions.tailable) {
			throw new VeltoTailableCursorError('The server decides on the batches of a tailable cursor');
		}
		return this.set('batchSize', value);
	}

	maxTimeMS(value: number): this {
		return this.set('maxTimeMS', value);
	}

	addCursorFlag(flag: (typeof CURSOR_FLAGS)[number], value: boolean): this {
		if (!Object.hasOwn(flags, flag)) {
			throw new VeltoInvalidArgumentError(`A cursor has no flag ${flag}, only ${CURSOR_FLAGS.join(', ')}`);
		}
		const option = flags[flag];
		return option ? this.set(option, value) : this;
	}

	withReadPreference(readPreference: ReadPreferenceLike): this {
		return this.set('readPreference', ReadPreference.from(readPreference));
	}

	withReadConcern(readConcern: ReadConcernLike): this {
		return this.set('readConcern', ReadConcern.from(readConcern));
	}

	protected set<Name extends keyof FindOptions>(name: Name, value: FindOptions[Name]): this {
		this.throwIfInitialized();
		this.cursorOptions[name] = value;
		return this;
	}

	/** The next of the documents that are here. A transformation may make null of it, so null doesn't tell the end. */
	private take(): T {
		const document = this.response?.shift(this.deserializationOptions) as Document;
		return (this.transform ? this.transform(document) : document) as T;
	}

	/** Gets another batch. False when there is none, or none that could hold documents. */
	private async fetch(): Promise<boolean> {
		if (this.#failure) throw this.#failure.error;
		if (this.state === 'closed' || this.state === 'exhausted') return false;
		this.fetching ??= this.fetchBatch().finally(() => {
			this.fetching = undefined;
		});
		await this.fetching;
		return true;
	}

	private async fetchBatch(): Promise<void> {
		if (this.cursorOptions.timeoutMode === CursorTimeoutMode.ITERATION) this.timeoutContext?.refresh();
		try {
			this.signal?.throwIfAborted();
			const response = this.state === 'new' ? await this.open() : await this.getMore();
			if (this.closed) response.clear();
			this.response = response;
			this.left -= response.cut(this.left);
			if (response.ns) this.namespace = response.ns;
			if (response.id.value && !this.closed && this.left > 0) return;
			if (!this.closed) this.state = 'exhausted';
			await this.release();
		} catch (error) {
			if (this.closed) return; // whoever has closed the cursor doesn't wait for its documents any more
			this.state = 'closed';
			this.#failure = { error };
			this.release().catch(() => {});
			throw error;
		}
	}

	private async open(): Promise<CursorResponse | ExplainedCursorResponse> {
		this.state = 'open';
		this.left = this.longest;
		this.session ??= this.client.startSession({ owner: this, explicit: false });
		const { server, response } = await this._initialize(this.session);
		this.#server = server;
		return response;
	}

	private getMore(): Promise<CursorResponse> {
		const { batchSize, maxAwaitTimeMS, comment, readPreference } = this.cursorOptions;
		const { namespace, session, signal, timeoutContext } = this;
		const options = { batchSize, maxAwaitTimeMS, comment, readPreference, session, signal };
		const operation = new GetMoreOperation(namespace, this.id, this.#server as Server, options);
		return executeOperation(this.client, operation, timeoutContext);
	}

	/** Gives back the cursor on the server and the session. */
	private async release(): Promise<void> {
		const { id, session } = this;
		const server = this.#server;
		try {
			// the server is told to drop the cursor; one that can't be reached does so by itself
			if (id?.value && server && server.description.type !== 'Unknown' && this.client.topology) {
				const options = session?.hasEnded ? {} : { session };
				const operation = new KillCursorsOperation(id, this.namespace, server, options);
				await executeOperation(this.client, operation);
			}
		} finally {
			if (session?.owner === this) await session.endSession();
		}
	}
}
