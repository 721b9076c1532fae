import type { Document } from '@gannet/bson';
import { VeltoInvalidArgumentError } from '../../errors';
import { ReadPreference } from '../../read-preference';
import type { Writing } from '../../write-effect';
import { type BSONOptions, pluckBSONSerializeOptions } from '../bson-options';
import { ReadConcern, WriteConcern } from '../concerns';
import { decorateWithExplain, Explain, validateExplainTimeoutOptions } from '../explain';
import type { VeltoDBNamespace } from '../namespace';
import type { ClientSession, SessionPlace } from '../session';
import type { TimeoutContext } from '../timeout-context';
import type { ResponseType, Server, ServerCommandOptions } from '../topology/server';
import type { CommandOperationOptions, OperationOptions } from '../types';

export const Aspect = Object.freeze({
	READ_OPERATION: 'READ_OPERATION',
	WRITE_OPERATION: 'WRITE_OPERATION',
	/** May get a second attempt. */
	RETRYABLE: 'RETRYABLE',
	EXPLAINABLE: 'EXPLAINABLE',
	/** The statements carry their own collation. */
	SKIP_COLLATION: 'SKIP_COLLATION',
	CURSOR_CREATING: 'CURSOR_CREATING',
	MUST_SELECT_SAME_SERVER: 'MUST_SELECT_SAME_SERVER',
	/** The command is one batch of a longer list. */
	COMMAND_BATCHING: 'COMMAND_BATCHING',
} as const);
export type Aspect = keyof typeof Aspect;

/** Says what an operation class is like; classes derived from it are like it unless they say otherwise. */
export function defineAspects(operation: { aspects: ReadonlySet<Aspect> }, aspects: Aspect[]): void {
	operation.aspects = new Set(aspects);
}

/** One request to a deployment. `executeOperation` finds it a server and a session. */
export abstract class AbstractOperation<Result = unknown> {
	static aspects: ReadonlySet<Aspect> = new Set();
	abstract readonly commandName: string;
	readonly session?: ClientSession;
	/** Only a primary takes writes, wherever the client reads. */
	readonly readPreference?: ReadPreference;
	readonly bsonOptions: BSONOptions;
	/** Where the operation has run; what follows may have to run there too. */
	server?: Server;
	/** Runs on a secondary if those of this deployment can take it, though it writes. */
	trySecondaryWrite = false;
	/** Belongs to the session's transaction also when that has ended, and so goes to the same server. */
	bypassPinningCheck = false;
	/** Runs other operations and sends nothing itself. They are repeated one by one, so that nothing is done twice. */
	runsOthers = false;

	constructor(readonly options: OperationOptions & SessionPlace = {}) {
		this.session = options.session;
		this.readPreference = this.hasAspect('WRITE_OPERATION')
			? ReadPreference.primary
			: ReadPreference.from(options.readPreference);
		this.bsonOptions = pluckBSONSerializeOptions(options);
	}

	/** How it writes, if it does. */
	get writing(): Writing | undefined {
		return this.hasAspect('WRITE_OPERATION') ? 'at once' : undefined;
	}

	hasAspect(aspect: Aspect): boolean {
		return (this.constructor as typeof AbstractOperation).aspects.has(aspect);
	}

	get canRetryRead(): boolean {
		return this.hasAspect('RETRYABLE') && this.hasAspect('READ_OPERATION');
	}

	get canRetryWrite(): boolean {
		return this.hasAspect('RETRYABLE') && this.hasAspect('WRITE_OPERATION') && this.options.retryWrites !== false;
	}

	/** Before a repetition: operations that send a list in batches build the last batch again. */
	resetBatch(): void {}

	abstract execute(server: Server, session: ClientSession | undefined, timeoutContext: TimeoutContext): Promise<Result>;
}

/** What an operation takes over from the database or collection that it belongs to. */
export interface OperationParent {
	ns: VeltoDBNamespace;
}

const withReadConcern: ReadonlySet<string> = new Set(['aggregate', 'count', 'distinct']);

/** An operation that consists of one command. */
export abstract class CommandOperation<Result = unknown> extends AbstractOperation<Result> {
	declare readonly options: CommandOperationOptions & SessionPlace;
	declare ns: VeltoDBNamespace;
	readonly writeConcern?: WriteConcern;
	readonly explain?: Explain;

	constructor(parent: OperationParent | undefined, options: CommandOperationOptions = {}) {
		super(options);
		if (parent) this.ns = parent.ns;
		this.writeConcern = WriteConcern.from(options.writeConcern);
		if (this.hasAspect('EXPLAINABLE')) {
			const explain = Explain.fromOptions(options);
			if (!explain) return;
			validateExplainTimeoutOptions(options, explain);
			this.explain = new Explain(explain.verbosity, explain.maxTimeMS ?? options.maxTimeMS);
		} else if (options.explain && this.hasAspect('WRITE_OPERATION')) {
			// A user who asks for an explanation doesn't want the write.
			throw new VeltoInvalidArgumentError('This write can’t be explained, so nothing was done');
		}
	}

	/** Servers recognise a repetition by its number, which they refuse for explanations and for writes without an answer. */
	override get canRetryWrite(): boolean {
		return super.canRetryWrite && !this.explain && this.writeConcern?.w !== 0;
	}

	/** Sends the command with what the options ask for all commands alike. */
	executeCommand<T = Document>(
		server: Server,
		session: ClientSession | undefined,
		command: Document,
		timeoutContext: TimeoutContext,
		responseType?: ResponseType<T>,
	): Promise<T> {
		const { options, explain, writeConcern } = this;
		const isRead = !this.hasAspect('WRITE_OPERATION');
		if (!isRead && writeConcern && !explain && !session?.inTransaction()) command.writeConcern = writeConcern.toJSON();
		if (options.collation && !this.hasAspect('SKIP_COLLATION')) command.collation = options.collation;
		if (options.maxTimeMS && !explain) command.maxTimeMS = options.maxTimeMS;
		if (withReadConcern.has(this.commandName)) {
			const readConcern = ReadConcern.from(options.readConcern);
			if (readConcern) command.readConcern = readConcern.toJSON();
		}
		const sent = explain ? decorateWithExplain(command, explain) : command;
		const { signal, willRetryWrite, hasAttemptsLeft, txnNumber, transaction } = options;
		const isBatch = this.hasAspect('COMMAND_BATCHING');
		const readPreference = isRead ? (this.readPreference ?? ReadPreference.primary) : undefined;
		const commandOptions: ServerCommandOptions = Object.assign(
			{
				session,
				timeoutContext,
				signal,
				willRetryWrite,
				hasAttemptsLeft,
				txnNumber,
				transaction,
				readPreference,
				isBatch,
			},
			this.bsonOptions,
		);
		return server.command(this.ns, sent, commandOptions, responseType);
	}
}
