/*
 * Deletes documents through a `delete` command that carries a list of statements. The general
 * class takes ready statements, perhaps encoded already, and returns the raw reply. The variants
 * for one and for many documents build a single statement from a filter and turn the reply into a
 * result with a count. The limit in the statements also decides whether the write may be repeated.
 */
import type { Document } from '@gannet/bson';
import type { Writing } from '../../write-effect';
import type { VeltoDBNamespace } from '../namespace';
import type { ClientSession } from '../session';
import type { TimeoutContext } from '../timeout-context';
import type { Server } from '../topology/server';
import type { DeleteOptions, DeleteResult } from '../types';
import type { DocumentSequence } from '../wire/requests';
import { CommandOperation, defineAspects, type OperationParent } from './operation';
import { checkHints, checkWriteReply, type DeleteStatement, getWriting, makeDeleteStatement } from './statements';

export class DeleteOperation extends CommandOperation<Document> {
	readonly commandName = 'delete';
	declare readonly options: DeleteOptions;

	constructor(
		ns: VeltoDBNamespace,
		readonly statements: DeleteStatement[],
		options: DeleteOptions,
		/** The same statements, if they have been encoded already. */
		private readonly encoded?: DocumentSequence,
	) {
		super({ ns }, options);
	}

	/** The server recognises a repeated deletion of one document only. */
	override get canRetryWrite(): boolean {
		// One unlimited statement is enough to rule out a retry of the whole command: limits of 1
		// and 0 give false, limits of 1 and 1 leave the decision to the base class.
		return super.canRetryWrite && this.statements.every(({ limit }) => limit === undefined || limit > 0);
	}

	override get writing(): Writing | undefined {
		// An explained deletion removes nothing, so it has no write effect to declare.
		return this.explain ? undefined : getWriting(this.statements);
	}

	async execute(server: Server, session: ClientSession | undefined, timeoutContext: TimeoutContext): Promise<Document> {
		const { ordered, let: variables, comment } = this.options;
		// The encoded form is preferred, which avoids encoding twice. `statements` is still needed
		// beside it, for the hints and the retry rule, so both must describe the same deletions.
		// Without an explicit `ordered`, true is sent.
		const command: Document = {
			delete: this.ns.collection,
			deletes: this.encoded ?? this.statements,
			ordered: ordered ?? true,
		};
		if (variables) command.let = variables;
		if (comment !== undefined) command.comment = comment;
		// Hints are checked against the write concern before the command leaves.
		checkHints(this.writeConcern, this.statements);
		return this.executeCommand(server, session, command, timeoutContext);
	}
}
defineAspects(DeleteOperation, ['RETRYABLE', 'WRITE_OPERATION', 'COMMAND_BATCHING']);

/** A deletion with one statement, whose caller wants to know how many documents are gone. */
class SingleDeleteOperation extends DeleteOperation {
	override async execute(
		server: Server,
		session: ClientSession | undefined,
		timeoutContext: TimeoutContext,
	): Promise<DeleteResult> {
		const reply = await super.execute(server, session, timeoutContext);
		// An explanation is no write result, so it is returned before the reply is checked and
		// counted.
		if (this.explain) return reply as DeleteResult;
		checkWriteReply(reply);
		// With a write concern of `w: 0` the result says `acknowledged: false`, and the count is 0
		// if the reply has no `n`.
		return { acknowledged: this.writeConcern?.w !== 0, deletedCount: Number(reply.n ?? 0) };
	}
}

export class DeleteOneOperation extends SingleDeleteOperation {
	constructor({ ns }: OperationParent, filter: Document, options: DeleteOptions) {
		// `limit: 1` stands after the spread, so nothing in the options can widen the deletion.
		super(ns, [makeDeleteStatement(filter, { ...options, limit: 1 })], options);
	}
}
defineAspects(DeleteOneOperation, ['RETRYABLE', 'WRITE_OPERATION', 'EXPLAINABLE', 'SKIP_COLLATION']);

export class DeleteManyOperation extends SingleDeleteOperation {
	constructor({ ns }: OperationParent, filter: Document, options: DeleteOptions) {
		super(ns, [makeDeleteStatement(filter, options)], options);
	}
}
// `RETRYABLE` is absent here, unlike for the deletion of one document, in line with the rule in
// `canRetryWrite`.
defineAspects(DeleteManyOperation, ['WRITE_OPERATION', 'EXPLAINABLE', 'SKIP_COLLATION']);
