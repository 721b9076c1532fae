/*
 * Runs commands that concern a server or a deployment through the client of the db it is given.
 * The fixed ones, such as ping, just build a command document and hand it to command, which wraps
 * it in an operation for executeOperation. Listing databases, removing a user and validating a
 * collection use operations of their own, which also receive the db.
 */
import type { Document } from '@gannet/bson';
import type { Db } from './db';
import { executeOperation } from './execute-operation';
import { inherit } from './inherit';
import { ListDatabasesOperation, RemoveUserOperation, ValidateCollectionOperation } from './operations/databases';
import { RunAdminCommandOperation } from './operations/run-command';
import type { CommandOperationOptions, ListDatabasesOptions, OperationOptions } from './types';

/** What concerns a server or a deployment rather than one database. */
export class Admin {
	constructor(private readonly db: Db) {}

	command(command: Document, options?: OperationOptions): Promise<Document> {
		return executeOperation(this.db.client, new RunAdminCommandOperation(command, options));
	}

	buildInfo(options?: OperationOptions): Promise<Document> {
		return this.command({ buildInfo: 1 }, options);
	}

	serverInfo(options?: OperationOptions): Promise<Document> {
		return this.command({ buildInfo: 1 }, options);
	}

	serverStatus(options?: OperationOptions): Promise<Document> {
		return this.command({ serverStatus: 1 }, options);
	}

	ping(options?: OperationOptions): Promise<Document> {
		return this.command({ ping: 1 }, options);
	}

	listDatabases(options?: ListDatabasesOptions): Promise<Document> {
		// The db's inherited settings take part here through inherit, whereas command passes on
		// only the options of its caller.
		const { client, inherited } = this.db;
		return executeOperation(client, new ListDatabasesOperation(this.db, inherit(inherited, options)));
	}

	removeUser(username: string, options?: CommandOperationOptions): Promise<boolean> {
		const { client, inherited } = this.db;
		return executeOperation(client, new RemoveUserOperation(this.db, username, inherit(inherited, options)));
	}

	/**
	 * These options reach the operation without the db's inherited settings.
	 */
	validateCollection(name: string, options: CommandOperationOptions & Document = {}): Promise<Document> {
		return executeOperation(this.db.client, new ValidateCollectionOperation(this.db, name, options));
	}
}
