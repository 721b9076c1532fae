/*
 * Sends update statements to the server and, where there is just one, turns the reply into a
 * result for the caller. The base class takes ready statements and hands back the raw reply. The
 * subclass for single statements runs the same `execute`, then checks the reply for failures
 * before it reads the counts. The three exported operations on top differ in the statement they
 * build and in what they demand of the document. Their checks run in the constructor, so a bad
 * argument throws before a command exists.
 */
import type { Document } from '@gannet/bson';
import type { Writing } from '../../write-effect';
import type { VeltoDBNamespace } from '../namespace';
import type { ClientSession } from '../session';
import type { TimeoutContext } from '../timeout-context';
import type { Server } from '../topology/server';
import type { UpdateOptions, UpdateResult } from '../types';
import type { DocumentSequence } from '../wire/requests';
import { CommandOperation, defineAspects, type OperationParent } from './operation';
import {
	checkHints,
	checkOperators,
	checkReplacement,
	checkWriteReply,
	getWriting,
	makeUpdateStatement,
	type UpdateStatement,
} from './statements';

export class UpdateOperation extends CommandOperation<Document> {
	readonly commandName = 'update';
	declare readonly options: UpdateOptions;

	constructor(
		ns: VeltoDBNamespace,
		readonly statements: UpdateStatement[],
		options: UpdateOptions,
		/** The same statements, if they have been encoded already. */
		private readonly encoded?: DocumentSequence,
	) {
		super({ ns }, options);
	}

	/** The server recognises a repeated change of one document only. */
	override get canRetryWrite(): boolean {
		// One statement with `multi` takes the retry from the whole command, since the server
		// would repeat all of it.
		return super.canRetryWrite && this.statements.every(({ multi }) => !multi);
	}

	override get writing(): Writing | undefined {
		// Explaining changes nothing, so there is no way of writing to report.
		return this.explain ? undefined : getWriting(this.statements);
	}

	async execute(server: Server, session: ClientSession | undefined, timeoutContext: TimeoutContext): Promise<Document> {
		const { ordered, bypassDocumentValidation, let: variables, comment } = this.options;
		const command: Document = {
			update: this.ns.collection,
			updates: this.encoded ?? this.statements,
			ordered: ordered ?? true,
		};
		if (typeof bypassDocumentValidation === 'boolean') command.bypassDocumentValidation = bypassDocumentValidation;
		if (variables) command.let = variables;
		// Compared with undefined, so that comments such as 0 or an empty string are sent too.
		if (comment !== undefined) command.comment = comment;
		checkHints(this.writeConcern, this.statements);
		return this.executeCommand(server, session, command, timeoutContext);
	}
}
defineAspects(UpdateOperation, ['RETRYABLE', 'WRITE_OPERATION', 'SKIP_COLLATION', 'COMMAND_BATCHING']);

/** An update with one statement, whose caller wants to know what became of it. */
class SingleUpdateOperation extends UpdateOperation {
	override async execute(
		server: Server,
		session: ClientSession | undefined,
		timeoutContext: TimeoutContext,
	): Promise<UpdateResult> {
		const reply = await super.execute(server, session, timeoutContext);
		// A plan has no counts to convert and goes back as it came.
		if (this.explain) return reply as UpdateResult;
		// Must come before the counts are read, or a refused write would pass for one that matched
		// nothing.
		checkWriteReply(reply);
		// An upsert counts in `n` as well: { n: 1, nModified: 0, upserted: [{ _id: 7 }] } gives
		// matchedCount 0, upsertedCount 1 and upsertedId 7. Without `nModified`, the matched count
		// stands in for it.
		const { n = 0, nModified = n, upserted = [] } = reply;
		return {
			acknowledged: this.writeConcern?.w !== 0,
			modifiedCount: Number(nModified),
			upsertedId: upserted[0]?._id ?? null,
			upsertedCount: upserted.length,
			matchedCount: upserted.length ? 0 : Number(n),
		};
	}
}

export class UpdateOneOperation extends SingleUpdateOperation {
	constructor({ ns }: OperationParent, filter: Document, update: Document | Document[], options: UpdateOptions) {
		// `multi` stands after the spread, so a value in the caller's options can't override it.
		super(ns, [makeUpdateStatement(filter, update, { ...options, multi: false })], options);
		checkOperators(update, options);
	}
}
defineAspects(UpdateOneOperation, ['RETRYABLE', 'WRITE_OPERATION', 'EXPLAINABLE', 'SKIP_COLLATION']);

export class UpdateManyOperation extends SingleUpdateOperation {
	constructor({ ns }: OperationParent, filter: Document, update: Document | Document[], options: UpdateOptions) {
		super(ns, [makeUpdateStatement(filter, update, { ...options, multi: true })], options);
		checkOperators(update, options);
	}
}
// Not RETRYABLE, in line with `canRetryWrite`, which is false for a statement with `multi`.
defineAspects(UpdateManyOperation, ['WRITE_OPERATION', 'EXPLAINABLE', 'SKIP_COLLATION']);

export class ReplaceOneOperation extends SingleUpdateOperation {
	constructor({ ns }: OperationParent, filter: Document, replacement: Document, options: UpdateOptions) {
		super(ns, [makeUpdateStatement(filter, replacement, { ...options, multi: false })], options);
		checkReplacement(replacement);
	}
}
defineAspects(ReplaceOneOperation, ['RETRYABLE', 'WRITE_OPERATION', 'EXPLAINABLE', 'SKIP_COLLATION']);
