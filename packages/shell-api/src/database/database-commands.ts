/*
 * Carries the commands of one database to the service provider, and holds the collections that
 * have been asked for. Public methods check their arguments where they need to, report an API call
 * and then use the underscored ones, which report nothing and serve the shell itself. On the way
 * to the server, options are put together in one place: the session and the time limit first, then
 * what the caller gave, and for reads also the preferred kind of member. State is small: one
 * Collection per name, the names last listed, which completion falls back on, and the last answer
 * to hello.
 */
import type { Document } from '@gannet/bson';
import { CommonErrors, VeltoshInvalidInputError, VeltoshRuntimeError } from '@gannet/shell-errors';
import { HIDDEN_COMMANDS } from '@gannet/shell-history';
import type { DriverAggregationCursor, DriverSession } from '@gannet/shell-service-provider';
import type { ChangeStreamCursor } from '../change-stream-cursor';
import { Collection } from '../collection/collection';
import { type AggregationCursor, RunCommandCursor } from '../cursors';
import { asPrintable, inspectHook } from '../framework/markers';
import { ShellApiWithVeltoClass } from '../framework/shell-classes';
import { aggregate } from '../helpers/aggregate';
import { assertArgsDefinedType, isValidCollectionName } from '../helpers/arguments';
import { inCompletionTime } from '../helpers/completion-time';
import { isDocument } from '../helpers/documents';
import { toDriverOptions, toNumber } from '../helpers/driver-options';
import { hasCodeName, invalidArgument } from '../helpers/errors';
import { adjustRunCommand } from '../helpers/options';
import { getBadge } from '../helpers/results';
import { watch } from '../helpers/watch';
import type { Velto } from '../velto';
import type { Database } from './database';

/** The session that a database was taken from: all its operations belong to it. */
export interface OwningSession {
	readonly _session: DriverSession;
	getDatabase(name: string): Database;
}

/**
 * Looks at the names of the command's top fields, not at their values. One match is enough to keep
 * the whole command from being reported.
 */
const holdsSecrets = (command: Document) => Object.keys(command).some(name => new RegExp(HIDDEN_COMMANDS).test(name));
/**
 * The short form: `ping` becomes { ping: 1 }.
 */
const toCommand = (command: string | Document): Document => (typeof command === 'string' ? { [command]: 1 } : command);

const concernFields: ReadonlySet<string> = new Set(['w', 'wtimeout', 'wtimeoutMS', 'j', 'journal']);

/** A write concern in any of its forms as a record, or nothing for anything else. */
function toWriteConcern(value: unknown): Document | undefined {
	// The bare forms are put into a record: `majority` becomes { w: 'majority' } and 1 becomes {
	// w: 1 }.
	if (value === 'majority' || toNumber(value) !== undefined) return { w: value };
	// One unknown field makes the whole record something else, so { w: 1, name: 'x' } gives
	// nothing. An empty record passes, as it has no field to object to.
	return isDocument(value) && Object.keys(value).every(name => concernFields.has(name)) ? value : undefined;
}

/** Reads a write concern, or a record in which one stands beside other options. Gives nothing if there is anything else. */
function readDropOptions(given: unknown): Document | undefined {
	// Anything that is no record is treated as if it had been given under `writeConcern`, so both
	// forms take the same way from here. A string such as `shop` fails in toWriteConcern and gives
	// nothing.
	const { comment, maxTimeMS, ...fields } = isDocument(given) ? given : { writeConcern: given };
	// True only if `writeConcern` is all that is left beside `comment` and `maxTimeMS`. Given {
	// writeConcern: { w: 1 }, comment: 'x' }, the inner record is read; given { w: 1 }, the record
	// itself is.
	const isNested = Object.keys(fields).join() === 'writeConcern';
	const writeConcern = toWriteConcern(isNested ? fields.writeConcern : fields);
	// An empty write concern is left out, because its length of 0 spreads to no field at all.
	return writeConcern && { comment, maxTimeMS, ...(Object.keys(writeConcern).length && { writeConcern }) };
}

/** Runs commands on a database, and looks after its collections. */
export abstract class DatabaseCommands extends ShellApiWithVeltoClass {
	/**
	 * Filled by _getCollection, so that asking for a name twice gives the same object.
	 */
	readonly _collections = new Map<string, Collection>();
	/**
	 * Replaced whenever names have been listed with success. A failed listing leaves the older
	 * names in place.
	 */
	_cachedCollectionNames: string[] = [];
	_cachedHello?: Document;

	constructor(
		velto: Velto,
		readonly _name: string,
		readonly _session?: OwningSession,
	) {
		super(velto);
	}

	override [asPrintable](): string {
		return this._name;
	}

	override [inspectHook](): string {
		return this[asPrintable]();
	}

	override toString(): string {
		return this[asPrintable]();
	}

	/** What every operation is given. */
	async _baseOptions(): Promise<Document> {
		// Read anew for every operation, so a changed setting counts from the next one on.
		// Anything but a number sets no limit.
		const maxTimeMS = await this._instanceState.shellApi.config._get('maxTimeMS');
		return {
			...(this._session && { session: this._session._session }),
			...(typeof maxTimeMS === 'number' && { maxTimeMS }),
		};
	}

	/** The caller's options over those that all operations get. */
	async _merge(options?: Document | null): Promise<Document> {
		// What is spread later wins, so a caller can replace the limit from the settings for a
		// single operation.
		return { ...(await this._baseOptions()), ...toDriverOptions(options) };
	}

	async _readOptions(options?: Document): Promise<Document> {
		// A read preference that was explicitly asked for on the connection comes first, and one
		// in the caller's options replaces it.
		return { ...this._velto._getExplicitlyRequestedReadPref(), ...(await this._merge(options)) };
	}

	_emitDatabaseApiCall(method: string, args: Document = {}): void {
		this._instanceState.emitApiCallWithArgs({ method, class: 'Database', db: this._name, arguments: args });
	}

	async _runCommand(command: Document, options?: Document): Promise<Document> {
		return this._send(command, await this._merge(options));
	}

	/** Asks what every member can tell, as people ask most when there is no primary. In a transaction it has to answer itself. */
	async _runReadCommand(command: Document, options?: Document): Promise<Document> {
		const merged = await this._readOptions(options);
		// Fills the gap only: a preference from the caller or the connection stays. Inside a
		// transaction none is added, and without a session the check gives undefined, so the
		// default applies.
		if (!merged.session?.inTransaction()) merged.readPreference ??= 'primaryPreferred';
		return this._send(command, merged);
	}

	_send(command: Document, options: Document): Promise<Document> {
		const { _serviceProvider: provider } = this._velto;
		return provider.runCommandWithCheck(this._name, adjustRunCommand(command, provider.bsonLibrary), options);
	}

	get _admin(): Database {
		// Taken as a sibling and not straight from the connection, so that admin commands of a
		// session's database stay in that session.
		return this._getSiblingDB('admin');
	}

	_runAdminCommand(command: Document, options?: Document): Promise<Document> {
		return this._admin._runCommand(command, options);
	}

	_runAdminReadCommand(command: Document, options?: Document): Promise<Document> {
		return this._admin._runReadCommand(command, options);
	}

	async _runCursorCommand(command: Document, options?: Document): Promise<RunCommandCursor> {
		const { _serviceProvider: provider } = this._velto;
		const adjusted = adjustRunCommand(command, provider.bsonLibrary);
		const driverCursor = provider.runCursorCommand(this._name, adjusted, await this._readOptions(options));
		const cursor = new RunCommandCursor(this._velto, driverCursor);
		// Set once the cursor exists. If opening it throws, the shell keeps the current cursor it
		// had.
		this._instanceState.currentCursor = cursor;
		return cursor;
	}

	_runAdminCursorCommand(command: Document, options?: Document): Promise<RunCommandCursor> {
		return this._admin._runCursorCommand(command, options);
	}

	async _openAggregation(
		pipeline: Document[],
		options?: Document,
		databaseOptions?: Document,
	): Promise<DriverAggregationCursor> {
		const merged = await this._merge(options);
		return this._velto._serviceProvider.aggregateDb(this._name, pipeline, merged, databaseOptions);
	}

	async _listCollections(filter: Document, options?: Document): Promise<Document[]> {
		return this._velto._serviceProvider.listCollections(this._name, filter, await this._readOptions(options));
	}

	/** A user who may not list all collections sees those that they have rights on. */
	async _listNames(options?: Document): Promise<Document[]> {
		// Stands last so that the caller's options can't switch it off.
		const given = { ...options, nameOnly: true };
		try {
			return await this._listCollections({}, given);
		} catch (error) {
			if (!hasCodeName(error, 'Unauthorized')) throw error;
			const collections = await this._listCollections({}, { ...given, authorizedCollections: true });
			// An empty second answer says nothing about whether there are collections, so the user
			// gets the first error, which names the cause. An error of the second request itself
			// is passed on instead.
			if (!collections.length) throw error;
			return collections;
		}
	}

	async _getCollectionNames(options?: Document): Promise<string[]> {
		const collections = await this._listNames(options);
		this._cachedCollectionNames = collections.map(({ name }) => name);
		return this._cachedCollectionNames;
	}

	async _getCollectionNamesWithTypes(options?: Document): Promise<{ name: string; badge: string }[]> {
		const collections = await this._listNames(options);
		// Sorts the list in place before the names are taken from it, so the cache is in the same
		// order as what is shown.
		collections.sort((one, other) => one.name.localeCompare(other.name));
		this._cachedCollectionNames = collections.map(({ name }) => name);
		// All names go to getBadge with each collection, so it can judge one by whether another
		// exists.
		const names = new Set(this._cachedCollectionNames);
		return collections.map(collection => ({ name: collection.name, badge: getBadge(collection, names) }));
	}

	_getCollectionNamesForCompletion(): Promise<string[]> {
		const fresh = this._getCollectionNames({ readPreference: 'primaryPreferred' });
		// The fallback is a function, so the cache is read when it's needed and not when the
		// request starts. A listing that comes too late for this completion still fills the cache
		// for the next one.
		return inCompletionTime(fresh, () => this._cachedCollectionNames);
	}

	_getSiblingDB(name: string): Database {
		// A database from a session gets its siblings from the same session. From the connection
		// they would come without it, and their operations would fall outside a running
		// transaction.
		return this._session ? this._session.getDatabase(name) : this._velto._getDb(name);
	}

	/**
	 * Neither checks the name nor reports a call; getCollection does both before it comes here.
	 * The collection is stored under its full name, dots included, so `a.b` is one entry and not
	 * an entry within `a`.
	 */
	_getCollection(name: string): Collection {
		let collection = this._collections.get(name);
		if (!collection) {
			collection = new Collection(this._velto, this as unknown as Database, name);
			this._collections.set(name, collection);
		}
		return collection;
	}

	async _maybeCachedHello(): Promise<Document> {
		// The first call asks the server, and later ones get the stored answer. Only a direct
		// hello() renews it.
		return this._cachedHello ?? this.hello();
	}

	getVelto(): Velto {
		return this._velto;
	}

	getName(): string {
		return this._name;
	}

	async getCollectionNames(): Promise<string[]> {
		this._emitDatabaseApiCall('getCollectionNames');
		return this._getCollectionNames();
	}

	async getCollectionInfos(filter: Document = {}, options: Document = {}): Promise<Document[]> {
		this._emitDatabaseApiCall('getCollectionInfos', { filter, options });
		return this._listCollections(filter, options);
	}

	async runCommand(command: string | Document, options?: Document): Promise<Document> {
		assertArgsDefinedType([command], [['string', 'object']], 'Database.runCommand');
		const cmd = toCommand(command);
		// Commands with secrets aren't reported at all, not even with the secrets taken out.
		if (!holdsSecrets(cmd)) this._emitDatabaseApiCall('runCommand', { cmd, options });
		try {
			return await this._runCommand(cmd, options);
		} catch (error) {
			if ((error as { codeName?: string }).codeName === 'NotPrimaryNoSecondaryOk') {
				// Changes the message on the error that was caught and throws that same one, so
				// its code, name and stack stay as they were.
				(error as Error).message =
					'not primary - consider passing the readPreference option e.g. db.runCommand({ command }, { readPreference: "secondaryPreferred" })';
			}
			throw error;
		}
	}

	async adminCommand(command: string | Document): Promise<Document> {
		assertArgsDefinedType([command], [['string', 'object']], 'Database.adminCommand');
		const cmd = toCommand(command);
		if (!holdsSecrets(cmd)) this._emitDatabaseApiCall('adminCommand', { cmd });
		return this._runAdminCommand(cmd);
	}

	async aggregate(...args: unknown[]): Promise<AggregationCursor | Document> {
		return aggregate(this, args, details => this._emitDatabaseApiCall('aggregate', details));
	}

	getSiblingDB(name: string): Database {
		assertArgsDefinedType([name], ['string'], 'Database.getSiblingDB');
		this._emitDatabaseApiCall('getSiblingDB', { db: name });
		return this._getSiblingDB(name);
	}

	getCollection(name: string): Collection {
		assertArgsDefinedType([name], ['string'], 'Database.getColl');
		// Comes before the check of the name, so a call with an invalid name is reported too.
		this._emitDatabaseApiCall('getCollection', { coll: name });
		if (!isValidCollectionName(name)) {
			throw new VeltoshInvalidInputError(`Invalid collection name: ${name}`, CommonErrors.InvalidArgument);
		}
		return this._getCollection(name);
	}

	/** A user who gives anything but a write concern means another database, and would lose this one. */
	async dropDatabase(...args: unknown[]): Promise<Document> {
		// No argument at all means this database with default options. Everything else has to be
		// readable as a write concern, or the call ends before anything is sent:
		// dropDatabase('shop') on `test` throws and leaves `test` alone.
		const options = args.length ? readDropOptions(args[0]) : {};
		if (!options) {
			throw invalidArgument(
				`dropDatabase() takes no name, only a write concern, and drops the database "${this._name}". To drop another one, use db.getSiblingDB(name).dropDatabase().`,
			);
		}
		return this._velto._serviceProvider.dropDatabase(this._name, await this._merge(options));
	}

	async createCollection(name: string, options: Document = {}): Promise<Document> {
		assertArgsDefinedType([name], ['string'], 'Database.createCollection');
		this._emitDatabaseApiCall('createCollection', { name, options });
		const merged = await this._merge(options);
		return this._velto._serviceProvider.createCollection(this._name, name, merged);
	}

	async createEncryptedCollection(name: string, options: Document): Promise<Document> {
		this._emitDatabaseApiCall('createEncryptedCollection', { name, options });
		return this._velto.getClientEncryption().createEncryptedCollection(this._name, name, options);
	}

	async createView(name: string, source: string, pipeline: Document[], options?: Document | null): Promise<Document> {
		assertArgsDefinedType([name, source, pipeline], ['string', 'string', true], 'Database.createView');
		this._emitDatabaseApiCall('createView', { name, source, pipeline, options });
		const { collation } = options ?? {};
		// A view is made as a collection with `viewOn` and a pipeline. Of the caller's options
		// only the collation is passed on, beside the session and the time limit.
		return this._velto._serviceProvider.createCollection(this._name, name, {
			...(await this._baseOptions()),
			viewOn: source,
			pipeline,
			...(collation && { collation }),
		});
	}

	async isMaster(): Promise<Document> {
		this._emitDatabaseApiCall('isMaster');
		const reply = await this._runReadCommand({ isMaster: 1 });
		// Adds the field under the name that hello uses, so that callers can read either. The
		// older `ismaster` stays in this reply.
		reply.isWritablePrimary = reply.ismaster;
		return reply;
	}

	async hello(): Promise<Document> {
		this._emitDatabaseApiCall('hello');
		try {
			this._cachedHello = await this._runReadCommand({ hello: 1 });
		} catch (error) {
			// Only a server that doesn't know the command is asked in the old way. Other errors
			// say nothing about that and are passed on.
			if ((error as { codeName?: string }).codeName !== 'CommandNotFound') throw error;
			// Makes the old reply look like the new one: isMaster() has already added
			// `isWritablePrimary`, so { ismaster: true } ends up as { isWritablePrimary: true }.
			const { ismaster, ...reply } = await this.isMaster();
			this._cachedHello = reply;
		}
		return this._cachedHello;
	}

	async setSecondaryOk(): Promise<void> {
		await this._velto.setSecondaryOk();
	}

	async watch(pipeline: Document[] | Document = [], options: Document = {}): Promise<ChangeStreamCursor> {
		return watch({
			velto: this._velto,
			name: this._name,
			args: [pipeline, options],
			announce: args => this._emitDatabaseApiCall('watch', args),
			open: async (stages, given) => {
				const merged = await this._merge(given);
				// The database's name limits the stream to this database. The options are merged
				// only when the stream is opened, with the settings of that moment.
				return this._velto._serviceProvider.watch(stages, merged, {}, this._name);
			},
		});
	}

	async sql(statement: string, options?: Document): Promise<AggregationCursor> {
		this._emitDatabaseApiCall('sql', { sqlString: statement, options });
		await this._instanceState.shellApi.print(
			'Note: this is an experimental feature that may be subject to change in future releases.',
		);
		const stage = { $sql: { statement, format: 'jdbc', dialect: 'veltosql', formatVersion: 1 } };
		const cursor = (await this.aggregate([stage], options)) as AggregationCursor;
		try {
			// An aggregation is sent when it's first read, so without this the error would only
			// come up when the user reads the results. Asking whether there is a document doesn't
			// take it, and the cursor is returned with its first result still in it.
			await cursor.hasNext();
		} catch (error) {
			// Number() makes the comparison work for a code that comes as a string or as a number
			// object. Errors with another code are passed on unchanged.
			if (Number((error as { code?: unknown }).code) !== 40324) throw error;
			const message = 'db.sql currently only works when connected to a Data Lake';
			throw new VeltoshRuntimeError(message, CommonErrors.CommandFailed);
		}
		return cursor;
	}

	async checkMetadataConsistency(options: Document = {}): Promise<RunCommandCursor> {
		this._emitDatabaseApiCall('checkMetadataConsistency', { options });
		// The options become fields of the command itself, behind its name, and aren't given to
		// the driver. The driver's options are those that every read gets.
		return this._runCursorCommand({ checkMetadataConsistency: 1, ...options });
	}
}
