/*
 * Sends `count` and `distinct` commands for one collection and reduces the reply to the value the
 * caller wants. Each `execute` starts from the required fields, adds options that are set, and
 * awaits `executeCommand`. The two counts differ in whether a query goes along, which decides how
 * the server arrives at its number.
 */
import type { Document } from '@gannet/bson';
import type { VeltoDBNamespace } from '../namespace';
import type { ClientSession } from '../session';
import type { TimeoutContext } from '../timeout-context';
import type { Server } from '../topology/server';
import type { CommandOperationOptions, CountOptions, DistinctOptions } from '../types';
import { CommandOperation, defineAspects, type OperationParent } from './operation';

/** Counts what a query finds. */
export class CountOperation extends CommandOperation<number> {
	readonly commandName = 'count';
	declare readonly options: CountOptions;

	constructor(
		ns: VeltoDBNamespace,
		private readonly query: Document,
		options: CountOptions,
	) {
		super({ ns }, options);
	}

	async execute(server: Server, session: ClientSession | undefined, timeoutContext: TimeoutContext): Promise<number> {
		const { limit, skip, hint, maxTimeMS } = this.options;
		// The query is part of the command even when it is empty, unlike in the estimate below.
		const command: Document = { count: this.ns.collection, query: this.query };
		// Testing the type instead of truthiness lets 0 through: `{ limit: 0, skip: 5 }` sends
		// both fields. Values that are not numbers are dropped silently.
		if (typeof limit === 'number') command.limit = limit;
		if (typeof skip === 'number') command.skip = skip;
		if (hint != null) command.hint = hint;
		if (typeof maxTimeMS === 'number') command.maxTimeMS = maxTimeMS;
		const reply = await this.executeCommand(server, session, command, timeoutContext);
		// Without a reply the count is 0. `Number` makes a plain number of whatever numeric form
		// `n` arrives in; beyond 2^53 that loses precision.
		return reply ? Number(reply.n) : 0;
	}
}
defineAspects(CountOperation, ['READ_OPERATION', 'RETRYABLE']);

/** Tells what the server has noted as the number of documents, without counting them. */
export class EstimatedDocumentCountOperation extends CommandOperation<number> {
	readonly commandName = 'count';

	constructor(collection: OperationParent, options: CommandOperationOptions = {}) {
		super(collection, options);
	}

	async execute(server: Server, session: ClientSession | undefined, timeoutContext: TimeoutContext): Promise<number> {
		const { maxTimeMS, comment } = this.options;
		// Leaving out the query is what lets the server answer from its metadata. Adding one, even
		// an empty one, would change how the command works.
		const command: Document = { count: this.ns.collection };
		if (typeof maxTimeMS === 'number') command.maxTimeMS = maxTimeMS;
		if (comment !== undefined) command.comment = comment;
		const reply = await this.executeCommand(server, session, command, timeoutContext);
		// A missing reply and a reply without `n` both give 0.
		return Number(reply?.n ?? 0);
	}
}
defineAspects(EstimatedDocumentCountOperation, ['READ_OPERATION', 'RETRYABLE', 'CURSOR_CREATING']);

/**
 * Finds the different values of one field among the documents that match the query. The result
 * type is unknown because it is either the list of values or an explanation.
 */
export class DistinctOperation extends CommandOperation<unknown> {
	readonly commandName = 'distinct';
	declare readonly options: DistinctOptions;

	constructor(
		collection: OperationParent,
		private readonly key: string,
		private readonly query: Document,
		options: DistinctOptions = {},
	) {
		super(collection, options);
	}

	/** The distinct values, or the whole answer when the command is explained. */
	async execute(server: Server, session: ClientSession | undefined, timeoutContext: TimeoutContext): Promise<unknown> {
		const { maxTimeMS, comment, hint } = this.options;
		const command: Document = { distinct: this.ns.collection, key: this.key, query: this.query };
		if (typeof maxTimeMS === 'number') command.maxTimeMS = maxTimeMS;
		// A comment of null is sent, as null can be a comment; a hint of null is treated as no
		// hint.
		if (comment !== undefined) command.comment = comment;
		if (hint != null) command.hint = hint;
		const reply = await this.executeCommand(server, session, command, timeoutContext);
		// An explained command answers with a plan that has no `values`, so the reply is passed on
		// unopened.
		return this.explain ? reply : reply.values;
	}
}
defineAspects(DistinctOperation, ['READ_OPERATION', 'RETRYABLE', 'EXPLAINABLE']);
