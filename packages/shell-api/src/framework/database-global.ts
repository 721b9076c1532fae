import type { Document } from '@gannet/bson';
import type { Database } from '../database/database';
import { assertArgsDefinedType, type Expected } from '../helpers/arguments';
import { asPrintable, shellApiType } from './markers';
import { ShellApiWithVeltoClass } from './shell-classes';

/** The objects beside `db` that follow it: each current database gets new ones. */
export abstract class DatabaseGlobal extends ShellApiWithVeltoClass {
	readonly #database: Database;

	constructor(database: Database) {
		super(database._velto);
		this.#database = database;
	}

	get _database(): Database {
		return this.#database;
	}

	override [asPrintable](): unknown {
		return `${this[shellApiType]} class connected to ${this._velto[asPrintable]()} via db ${this._database._name}`;
	}

	/** Checks the arguments of a call, which stand in their order, and announces it. */
	_begin(method: string, args: Document = {}, expected: readonly Expected[] = []): void {
		const { [shellApiType]: type } = this;
		assertArgsDefinedType(Object.values(args), expected, `${type}.${method}`);
		this._instanceState.emitApiCallWithArgs({ method, class: type, arguments: args });
	}
}
