/*
 * Runs commands on databases as a whole, along with user removal, profiling and collection
 * validation. Most of the code is a thin layer that builds a small command and returns the reply
 * or true. Profiling and validation do more: they translate between level names and numbers, or
 * examine a reply that arrived without an error but may still tell of a problem. The profiling
 * classes share one ordered list of levels for both directions.
 */
import type { Document } from '@gannet/bson';
import { VeltoInvalidArgumentError, VeltoUnexpectedServerResponseError } from '../../errors';
import type { Writing } from '../../write-effect';
import { adminCommands } from '../namespace';
import type { ClientSession } from '../session';
import type { TimeoutContext } from '../timeout-context';
import type { Server } from '../topology/server';
import type { CommandOperationOptions, ListDatabasesOptions } from '../types';
import { CommandOperation, defineAspects, type OperationParent } from './operation';

export class ListDatabasesOperation extends CommandOperation<Document> {
	readonly commandName = 'listDatabases';
	declare readonly options: ListDatabasesOptions;

	/**
	 * The database passed in is ignored; the command goes to the admin namespace whichever one the
	 * caller holds.
	 */
	constructor(_db: OperationParent, options: ListDatabasesOptions = {}) {
		super({ ns: adminCommands }, options);
	}

	async execute(server: Server, session: ClientSession | undefined, timeoutContext: TimeoutContext): Promise<Document> {
		const { nameOnly, filter, authorizedDatabases, comment } = this.options;
		const command: Document = { listDatabases: 1 };
		// An explicit false is sent, while an option that was not given leaves the server's
		// default in force.
		if (typeof nameOnly === 'boolean') command.nameOnly = nameOnly;
		if (filter) command.filter = filter;
		if (typeof authorizedDatabases === 'boolean') command.authorizedDatabases = authorizedDatabases;
		if (comment !== undefined && server.description.maxWireVersion >= 9) command.comment = comment;
		return this.executeCommand(server, session, command, timeoutContext);
	}
}
defineAspects(ListDatabasesOperation, ['READ_OPERATION', 'RETRYABLE']);

export class DropDatabaseOperation extends CommandOperation<boolean> {
	readonly commandName = 'dropDatabase';

	override get writing(): Writing {
		return 'step by step';
	}

	async execute(server: Server, session: ClientSession | undefined, timeoutContext: TimeoutContext): Promise<boolean> {
		const { comment } = this.options;
		// Without a comment the spread adds nothing and the command is just `{ dropDatabase: 1 }`.
		const command = { dropDatabase: 1, ...(comment !== undefined && { comment }) };
		await this.executeCommand(server, session, command, timeoutContext);
		// True says that the command did not throw; the content of the reply is not looked at.
		return true;
	}
}
defineAspects(DropDatabaseOperation, ['WRITE_OPERATION']);

export class DbStatsOperation extends CommandOperation<Document> {
	readonly commandName = 'dbStats';
	declare readonly options: CommandOperationOptions & { scale?: number };

	async execute(server: Server, session: ClientSession | undefined, timeoutContext: TimeoutContext): Promise<Document> {
		const { scale } = this.options;
		// A scale of null is left out, but 0 would be sent and left to the server to judge.
		return this.executeCommand(server, session, { dbStats: true, ...(scale != null && { scale }) }, timeoutContext);
	}
}
defineAspects(DbStatsOperation, ['READ_OPERATION']);

export class RemoveUserOperation extends CommandOperation<boolean> {
	readonly commandName = 'dropUser';

	constructor(
		db: OperationParent,
		private readonly username: string,
		options: CommandOperationOptions,
	) {
		super(db, options);
	}

	async execute(server: Server, session: ClientSession | undefined, timeoutContext: TimeoutContext): Promise<boolean> {
		await this.executeCommand(server, session, { dropUser: this.username }, timeoutContext);
		return true;
	}
}
defineAspects(RemoveUserOperation, ['WRITE_OPERATION']);

/**
 * The order of the entries matters, because `levels` takes it over: `off` is 0, `slow_only` is 1
 * and `all` is 2. Moving an entry would change the numbers that are sent and read.
 */
export const ProfilingLevel = Object.freeze({ off: 'off', slowOnly: 'slow_only', all: 'all' } as const);
export type ProfilingLevel = (typeof ProfilingLevel)[keyof typeof ProfilingLevel];

/** The position of a level is its number on the server. */
const levels: readonly string[] = Object.values(ProfilingLevel);

export class ProfilingLevelOperation extends CommandOperation<string> {
	readonly commandName = 'profile';

	async execute(server: Server, session: ClientSession | undefined, timeoutContext: TimeoutContext): Promise<string> {
		// A level of -1 asks for the current setting without changing it; the answer stands in
		// `was`.
		const { ok, was } = await this.executeCommand(server, session, { profile: -1 }, timeoutContext);
		if (Number(ok) !== 1) throw new VeltoUnexpectedServerResponseError('Error with profile command');
		// A `was` of 1 gives `slow_only`. A number outside the list, such as 3, finds nothing and
		// becomes an error instead of an undefined level.
		const level = levels[Number(was)];
		if (!level) throw new VeltoUnexpectedServerResponseError(`Illegal profiling level value ${was}`);
		return level;
	}
}

export class SetProfilingLevelOperation extends CommandOperation<string> {
	readonly commandName = 'profile';

	constructor(
		db: OperationParent,
		private readonly level: string,
		options: CommandOperationOptions,
	) {
		super(db, options);
	}

	async execute(server: Server, session: ClientSession | undefined, timeoutContext: TimeoutContext): Promise<string> {
		// The lookup goes by value, not by key: `slow_only` gives 1, while `slowOnly` gives -1 and
		// is refused before a command is sent.
		const profile = levels.indexOf(this.level);
		if (profile === -1) {
			throw new VeltoInvalidArgumentError(`Profiling level must be one of "${levels.join(', ')}"`);
		}
		await this.executeCommand(server, session, { profile }, timeoutContext);
		// Returns the level asked for. The `was` of this reply would be the level before the
		// change.
		return this.level;
	}
}

/**
 * A validation can find damage and still come back as a normal reply, so the reply is examined
 * before it is returned.
 */
export class ValidateCollectionOperation extends CommandOperation<Document> {
	readonly commandName = 'validate';
	private readonly command: Document;

	constructor(
		admin: OperationParent,
		private readonly collectionName: string,
		options: CommandOperationOptions & Document,
	) {
		// The base class gets the session alone. All other options become fields of the command:
		// `{ full: true }` for `orders` gives `{ validate: 'orders', full: true }`. The session is
		// taken out because it is a driver object and not part of the command.
		super(admin, { session: options.session });
		const { session, ...sent } = options;
		this.command = { validate: collectionName, ...sent };
	}

	async execute(server: Server, session: ClientSession | undefined, timeoutContext: TimeoutContext): Promise<Document> {
		const reply = await this.executeCommand(server, session, this.command, timeoutContext);
		const { result, valid } = reply;
		// `result` may be absent or a string; any other type means the reply cannot be
		// interpreted.
		if (result != null && typeof result !== 'string') {
			throw new VeltoUnexpectedServerResponseError('Error with validation data');
		}
		// Two signs of damage count: the words `exception` or `corrupt` in the text, matched in
		// lower case, and a `valid` that is present but falsy. A reply with neither field passes.
		if (/exception|corrupt/.test(result ?? '') || (valid != null && !valid)) {
			throw new VeltoUnexpectedServerResponseError(`Invalid collection ${this.collectionName}`);
		}
		return reply;
	}
}
