/*
 * Gives access to one database: it checks the name, settles which options apply, and builds the
 * operations, cursors and collections that belong to it. The constructor merges the client's
 * options with the database's into `inherited`, and the methods merge that with the options of the
 * call. Methods that return a promise hand an operation to `executeOperation` or go through a
 * collection. Those that return a cursor send nothing yet: the command runs when the first
 * document is needed.
 */
import type { Document } from '@gannet/bson';
import { VeltoInvalidArgumentError } from '../errors';
import type { ReadPreference } from '../read-preference';
import { Admin } from './admin';
import { pluckBSONSerializeOptions } from './bson-options';
import { ChangeStream } from './change-stream';
import type { VeltoClient } from './client';
import { Collection } from './collection';
import { AggregationCursor } from './cursor/aggregation-cursor';
import { ListCollectionsCursor, RunCommandCursor } from './cursor/list-cursors';
import { executeOperation } from './execute-operation';
import { type DbOptions, type Inherited, inherit, inheritable } from './inherit';
import { VeltoDBNamespace } from './namespace';
import { CollectionsOperation, CreateCollectionOperation, DropCollectionOperation } from './operations/collections';
import {
	DbStatsOperation,
	DropDatabaseOperation,
	type ProfilingLevel,
	ProfilingLevelOperation,
	RemoveUserOperation,
	SetProfilingLevelOperation,
} from './operations/databases';
import { RunCommandOperation } from './operations/run-command';
import type * as o from './types';

export class Db {
	readonly ns: VeltoDBNamespace;
	readonly inherited: Inherited;

	constructor(
		readonly client: VeltoClient,
		readonly databaseName: string,
		options: DbOptions = {},
	) {
		// The type is tested too, since callers without TypeScript can pass anything. The empty
		// string, `a.b` and a name with a NUL are all refused, since the dot separates database
		// from collection in a namespace and the NUL ends a string in BSON keys.
		if (typeof databaseName !== 'string' || !databaseName || /[.\0]/.test(databaseName)) {
			// `JSON.stringify` puts quotes round the name and escapes a NUL, so that an empty or
			// odd name can be seen in the message.
			throw new VeltoInvalidArgumentError(`Database name ${JSON.stringify(databaseName)} is invalid`);
		}
		this.ns = new VeltoDBNamespace(databaseName);
		// The order matters: the second record wins, so the database's options override the
		// client's.
		this.inherited = inherit(inheritable(client.options), inheritable(options));
	}

	/** The database's own, or else the client's; absent when neither was given one. */
	get readPreference(): ReadPreference | undefined {
		return this.inherited.readPreference;
	}

	admin(): Admin {
		// Each call makes a new object.
		return new Admin(this);
	}

	collection<T extends Document = Document>(name: string, options?: DbOptions): Collection<T> {
		return new Collection<T>(this, name, options);
	}

	/** Runs a command as it is. */
	command(command: Document, options?: o.OperationOptions): Promise<Document> {
		// Just the BSON options are inherited. A read concern or write concern of the database
		// isn't merged in; a caller who wants one gives it with the command.
		const merged = inherit(pluckBSONSerializeOptions(this.inherited), options);
		return executeOperation(this.client, new RunCommandOperation(this, command, merged));
	}

	runCursorCommand(command: Document, options?: o.OperationOptions & o.CursorOptions): RunCommandCursor {
		// Merges like `command`, with the BSON options alone. The difference is in the reply,
		// whose documents are read batch by batch.
		return new RunCommandCursor(this, command, inherit(pluckBSONSerializeOptions(this.inherited), options));
	}

	aggregate<T extends Document = Document>(pipeline?: Document[], options?: o.AggregateOptions): AggregationCursor<T> {
		// Without a pipeline the cursor starts with an empty one, to which stages can be added.
		// Here all inherited options go along, not just those for BSON.
		return new AggregationCursor<T>(this.client, this.ns, pipeline, inherit(this.inherited, options));
	}

	watch(pipeline?: Document[], options?: o.ChangeStreamOptions): ChangeStream {
		// The options aren't merged here; the stream gets the database itself and the options as
		// the caller gave them.
		return new ChangeStream(this, pipeline, options);
	}

	listCollections(filter: Document = {}, options?: o.ListCollectionsOptions): ListCollectionsCursor {
		// The merged options become the cursor's own, so its setters can still change them until
		// it starts.
		return new ListCollectionsCursor(this, filter, inherit(this.inherited, options));
	}

	collections(options?: o.ListCollectionsOptions): Promise<Collection[]> {
		// Waits for the whole list, where `listCollections` gives its entries one by one.
		return executeOperation(this.client, new CollectionsOperation(this, inherit(this.inherited, options)));
	}

	createCollection(name: string, options?: o.CreateCollectionOptions): Promise<Collection> {
		const operation = new CreateCollectionOperation(this, name, inherit(this.inherited, options));
		return executeOperation(this.client, operation);
	}

	dropCollection(name: string, options?: o.DropCollectionOptions): Promise<boolean> {
		return executeOperation(this.client, new DropCollectionOperation(this, name, inherit(this.inherited, options)));
	}

	renameCollection(from: string, to: string, options?: o.RenameOptions): Promise<Collection> {
		// Goes through the collection under its old name, so the options are merged there and not
		// here.
		return this.collection(from).rename(to, options);
	}

	createIndex(name: string, spec: o.IndexSpecification, options?: o.CreateIndexesOptions): Promise<string> {
		// Left to the collection as well, which need not have been used before.
		return this.collection(name).createIndex(spec, options);
	}

	dropDatabase(options?: o.CommandOperationOptions): Promise<boolean> {
		return executeOperation(this.client, new DropDatabaseOperation(this, inherit(this.inherited, options)));
	}

	stats(options?: o.CommandOperationOptions & { scale?: number }): Promise<Document> {
		return executeOperation(this.client, new DbStatsOperation(this, inherit(this.inherited, options)));
	}

	removeUser(username: string, options?: o.CommandOperationOptions): Promise<boolean> {
		const operation = new RemoveUserOperation(this, username, inherit(this.inherited, options));
		return executeOperation(this.client, operation);
	}

	profilingLevel(options?: o.CommandOperationOptions): Promise<string> {
		return executeOperation(this.client, new ProfilingLevelOperation(this, inherit(this.inherited, options)));
	}

	setProfilingLevel(level: ProfilingLevel, options?: o.CommandOperationOptions): Promise<string> {
		const operation = new SetProfilingLevelOperation(this, level, inherit(this.inherited, options));
		return executeOperation(this.client, operation);
	}
}
