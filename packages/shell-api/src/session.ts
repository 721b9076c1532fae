/*
 * Wraps a driver session for use in the shell. Databases taken from it are created with the
 * session as their owner, while times, transactions and the end of the session are passed straight
 * to the driver. The state that matters lives in the driver's session, and the wrapper adds the
 * options it was made with and a cache of databases.
 */
import type { Document } from '@gannet/bson';
import type { DriverSession } from '@gannet/shell-service-provider';
import { Database } from './database/database';
import { DatabaseCache } from './database/database-cache';
import { asPrintable } from './framework/markers';
import { registerClass } from './framework/register-class';
import { ShellApiWithVeltoClass } from './framework/shell-classes';
import { assertArgsDefinedType } from './helpers/arguments';
import { readOptions } from './helpers/driver-options';
import type { Velto } from './velto';

/** What happens in a session belongs together. Databases that are taken from it do everything in it. */
export class Session extends ShellApiWithVeltoClass {
	readonly id: unknown;
	readonly #session: DriverSession;
	readonly #options: Document;
	/**
	 * The third argument binds a new database to this session. The function runs when a database
	 * is first needed, by which time the constructor has finished.
	 */
	readonly #databases = new DatabaseCache(name => new Database(this._velto, name, this));

	constructor(velto: Velto, options: Document, session: DriverSession) {
		super(velto);
		this.#options = options;
		this.#session = session;
		this.id = session.id;
	}

	override [asPrintable](): unknown {
		return this.id;
	}

	/**
	 * Gives out the driver's own object, so whatever is done to it also affects this session.
	 */
	get _session(): DriverSession {
		return this.#session;
	}

	getDatabase(name: string): Database {
		return this.#databases.get(name, 'Session.getDatabase');
	}

	advanceOperationTime(time: unknown): void {
		this.#session.advanceOperationTime(time);
	}

	advanceClusterTime(time: unknown): void {
		this.#session.advanceClusterTime(time);
	}

	async endSession(): Promise<void> {
		return this.#session.endSession();
	}

	/**
	 * Asks the driver on every call, so the answer is right even if the session was ended by other
	 * means than endSession.
	 */
	hasEnded(): boolean {
		return this.#session.hasEnded;
	}

	getClusterTime(): unknown {
		return this.#session.clusterTime;
	}

	getOperationTime(): unknown {
		return this.#session.operationTime;
	}

	/**
	 * Returns the options object from the constructor itself and not a copy.
	 */
	getOptions(): Document {
		return this.#options;
	}

	startTransaction(options: Document = {}): void {
		this.#session.startTransaction(readOptions(options));
	}

	/**
	 * The driver's return value is dropped, so the promise resolves to undefined.
	 */
	async commitTransaction(): Promise<void> {
		await this.#session.commitTransaction();
	}

	async abortTransaction(): Promise<void> {
		await this.#session.abortTransaction();
	}

	/** Commits what the function does, and tries again as long as the server says that this may help. */
	async withTransaction(run: () => unknown, options: Document = {}): Promise<unknown> {
		// The check comes before the driver is involved, so a wrong argument starts no
		// transaction.
		assertArgsDefinedType([run, options], ['function', [undefined, 'object']]);
		// The async wrapper turns a plain function's result into a promise and a thrown error into
		// a rejection. The function gets no arguments and has to work on databases from this
		// session's getDatabase. It may run more than once, so effects outside the database can be
		// repeated.
		return this.#session.withTransaction(async () => run(), readOptions(options));
	}
}
registerClass(Session, {
	name: 'Session',
	methods: {
		getDatabase: {},
		advanceOperationTime: {},
		advanceClusterTime: {},
		endSession: { returnsPromise: true },
		hasEnded: {},
		getClusterTime: {},
		getOperationTime: {},
		getOptions: {},
		startTransaction: {},
		commitTransaction: { returnsPromise: true },
		abortTransaction: { returnsPromise: true },
		withTransaction: { returnsPromise: true },
	},
	properties: ['id'],
});
