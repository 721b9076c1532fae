/*
 * Holds a query and its options, and turns them into a find command when the first document is
 * needed. The setters store their values in `cursorOptions` through the base class's `set`, which
 * throws once the cursor has started. `_initialize` then sends query and options together, and the
 * base class fetches the later batches. `explain` and `count` run separate commands from the same
 * query and don't start the cursor.
 */
import type { Document } from '@gannet/bson';
import type { VeltoClient } from '../client';
import { executeOperation } from '../execute-operation';
import type { VeltoDBNamespace } from '../namespace';
import { CountOperation } from '../operations/count';
import { FindOperation } from '../operations/find';
import type { ClientSession } from '../session';
import { formatSort } from '../sort';
import type { Server } from '../topology/server';
import type { Collation, CountOptions, FindOptions, Hint, Sort, SortDirection } from '../types';
import type { InitialResponse } from './abstract-cursor';
import { type ExplainArgument, ExplainableCursor } from './explainable-cursor';

/** The documents that a query finds. The query can be changed until the first of them is asked for. */
export class FindCursor<T = Document> extends ExplainableCursor<T> {
	/**
	 * With `declare` this is a type and no field; a real field could be set to undefined after the
	 * base constructor had filled it.
	 */
	declare readonly cursorOptions: FindOptions;

	constructor(
		client: VeltoClient,
		namespace: VeltoDBNamespace,
		private query: Document = {},
		options: FindOptions = {},
	) {
		super(client, namespace, options);
	}

	protected override get longest(): number {
		// The sign is dropped, so limits of 5 and -5 both allow five documents. 0 or no limit
		// gives infinity.
		return Math.abs(this.cursorOptions.limit ?? 0) || Number.POSITIVE_INFINITY;
	}

	clone(): FindCursor<T> {
		// Copies the options as the setters have left them, but not the session. The query object
		// is shared, which `filter` doesn't disturb, as it replaces the object and doesn't change
		// it.
		const { session, ...options } = this.cursorOptions;
		return new FindCursor(this.client, this.namespace, this.query, options);
	}

	async explain(verbosity?: ExplainArgument, options?: { timeoutMS?: number }): Promise<Document> {
		// Without a verbosity, even if a time limit is given, `explain` is true.
		const { explain = true, timeout } = this.resolveExplainTimeoutOptions(verbosity, options);
		const findOptions = { ...this.cursorOptions, ...timeout, explain };
		const response = await executeOperation(this.client, new FindOperation(this.namespace, this.query, findOptions));
		return response.shift(this.deserializationOptions) as Document;
	}

	async _initialize(session: ClientSession): Promise<InitialResponse> {
		// The session goes into a fresh object, so `cursorOptions` isn't changed by opening.
		const operation = new FindOperation(this.namespace, this.query, Object.assign({}, this.cursorOptions, { session }));
		const response = await executeOperation(this.client, operation, this.timeoutContext);
		return { server: operation.server as Server, session, response };
	}

	/** How many documents the query finds, its limit and skip counted in. */
	count(options: CountOptions = {}): Promise<number> {
		// The options of this call win over those of the cursor.
		const merged = { ...this.cursorOptions, ...options };
		return executeOperation(this.client, new CountOperation(this.namespace, this.query, merged));
	}

	filter(value: Document): this {
		// The query isn't in `cursorOptions`, so the check that `set` makes for the other setters
		// is made here.
		this.throwIfInitialized();
		this.query = value;
		return this;
	}
	allowDiskUse(allow = true): this {
		return this.set('allowDiskUse', allow);
	}
	collation(value: Collation): this {
		return this.set('collation', value);
	}
	comment(value: unknown): this {
		return this.set('comment', value);
	}
	hint(value: Hint): this {
		return this.set('hint', value);
	}
	limit(value: number): this {
		return this.set('limit', value);
	}
	max(value: Document): this {
		return this.set('max', value);
	}
	/**
	 * Read again for each further batch, as the base class passes it on with `batchSize` and
	 * `comment`.
	 */
	maxAwaitTimeMS(value: number): this {
		return this.set('maxAwaitTimeMS', value);
	}
	min(value: Document): this {
		return this.set('min', value);
	}
	project(value: Document): this {
		return this.set('projection', value);
	}
	returnKey(value: boolean): this {
		return this.set('returnKey', value);
	}
	showRecordId(value: boolean): this {
		return this.set('showRecordId', value);
	}
	skip(value: number): this {
		return this.set('skip', value);
	}
	sort(value: Sort, direction?: SortDirection): this {
		return this.set('sort', formatSort(value, direction) as Sort);
	}
}
