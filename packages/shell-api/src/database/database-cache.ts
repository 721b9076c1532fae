import { assertArgsDefinedType, isValidDatabaseName } from '../helpers/arguments';
import { invalidArgument } from '../helpers/errors';
import type { Database } from './database';

/** The databases of a connection or a session, each made when somebody first asks for it. */
export class DatabaseCache {
	readonly #databases = new Map<string, Database>();

	constructor(private readonly create: (name: string) => Database) {}

	get(name: string, caller?: string): Database {
		assertArgsDefinedType([name], ['string'], caller);
		if (!isValidDatabaseName(name)) throw invalidArgument(`Invalid database name: ${name}`);
		let database = this.#databases.get(name);
		if (!database) {
			database = this.create(name);
			this.#databases.set(name, database);
		}
		return database;
	}
}
