/*
 * Holds one connection of the shell and turns what is called on it into calls of a service
 * provider. The constructor completes the connection string and gathers driver options without
 * opening anything; connect opens a provider with both. From then on the methods reach it through
 * _serviceProvider, which throws while there is none. Databases and sessions are made with this
 * object as their connection. A read preference chosen by the user is remembered beside the
 * provider, so that listings can pass it along. The table at the end registers the public methods
 * with the shell.
 */
import type { Document } from '@gannet/bson';
import { type ConnectionInfo, generateConnectionInfoFromCliArgs, mapCliToDriver } from '@gannet/shell-arguments';
import {
	blockedByDriverMetadata,
	CommonErrors,
	ShellApiErrors,
	VeltoshDeprecatedError,
	VeltoshInternalError,
	VeltoshInvalidInputError,
	VeltoshRuntimeError,
	VeltoshUnimplementedError,
} from '@gannet/shell-errors';
import { redactURICredentials } from '@gannet/shell-history';
import type { ServiceProvider } from '@gannet/shell-service-provider';
import type { ChangeStreamCursor } from './change-stream-cursor';
import { ClientEncryption } from './client-encryption';
import type { Collection } from './collection/collection';
import { Database } from './database/database';
import { DatabaseCache } from './database/database-cache';
import { asPrintable } from './framework/markers';
import { since } from './framework/metadata';
import { registerClass } from './framework/register-class';
import { ShellApiClass } from './framework/shell-classes';
import type { ShellState } from './framework/shell-state';
import { assertArgsDefinedType } from './helpers/arguments';
import { inCompletionTime } from './helpers/completion-time';
import { readModels } from './helpers/documents';
import { readOptions, toDriverOptions, toNumber } from './helpers/driver-options';
import { invalidArgument } from './helpers/errors';
import { processFLEOptions, withoutAbsent } from './helpers/options';
import { watch } from './helpers/watch';
import { KeyVault } from './key-vault';
import { ClientBulkWriteResult, type CommandResult } from './results';
import { Session } from './session';
import { show } from './show';

/**
 * Counts over the whole module, so two connections in one process never share an id; the first one
 * gets 1.
 */
let lastConnectionId = 0;

/** One connection to a deployment. What holds its passwords is hidden, as connections get printed. */
export class Velto extends ShellApiClass {
	/**
	 * Absent until connect succeeds, unless the constructor was given one. Methods read it through
	 * _serviceProvider to get a proper error instead of undefined.
	 */
	#serviceProvider?: ServiceProvider;
	/**
	 * Replaced as a whole when connect adds credentials, so the connection string has to be read
	 * from here each time and not kept elsewhere.
	 */
	#connectionInfo: ConnectionInfo;
	readonly #databases = new DatabaseCache(name => new Database(this, name));
	readonly #connectionId = ++lastConnectionId;
	/**
	 * When true, connect leaves automatic encryption out of what it opens the client with, while
	 * the options stay available to getClientEncryption.
	 */
	readonly #explicitEncryptionOnly: boolean = false;
	/**
	 * Names from the last listing that succeeded, which completion can fall back on.
	 */
	#databaseNames: string[] = [];
	/** Whoever names the primary wants the same as whoever names none. */
	#hasChosenReadPreference: boolean;
	#clientEncryption?: ClientEncryption;
	/**
	 * The promise is kept and not its result, so calls that overlap share a single opening.
	 */
	#keyVault?: Promise<KeyVault>;

	/** Without a service provider it has to be connected first. */
	constructor(
		instanceState: ShellState,
		uri?: string | { _uri: string },
		fleOptions?: Document,
		otherOptions?: { api?: string | Document },
		serviceProvider?: ServiceProvider,
	) {
		super(instanceState);
		this.#serviceProvider = serviceProvider;
		// Another connection may stand in for a string. The private name is tried first because
		// _uri can have its credentials redacted, and a connection made from that could not log
		// in.
		const given = typeof uri === 'object' ? (#uri in uri ? uri.#uri : uri._uri) : uri;
		const connectionSpecifier = given ?? serviceProvider?.getURI?.() ?? 'veltodb://localhost/';
		this.#connectionInfo = generateConnectionInfoFromCliArgs({ connectionSpecifier });
		// The word boundary tells the modes apart: "readPreference=primary" counts as no choice,
		// while "readPreference=primaryPreferred" and "readPreference=secondary" count as one.
		this.#hasChosenReadPreference = /\breadPreference=(?!primary\b)/i.test(this.#uri);
		const { driverOptions } = this.#connectionInfo;
		if (fleOptions) {
			const { explicitEncryptionOnly, ...options } = fleOptions;
			// Giving explicitEncryptionOnly at all excludes a schemaMap, even with the value
			// false, since only undefined counts as not given.
			if (explicitEncryptionOnly !== undefined && options.schemaMap !== undefined) {
				throw invalidArgument('explicitEncryptionOnly and schemaMap are mutually exclusive');
			}
			this.#explicitEncryptionOnly = Boolean(explicitEncryptionOnly);
			// Stored even for explicit encryption only, because _fleOptions reads it from here;
			// connect takes it out of its own copy.
			driverOptions.autoEncryption = processFLEOptions(options);
		} else {
			// Without encryption options of its own, the connection takes over those of the
			// provider it was given.
			const autoEncryption = serviceProvider?.getFleOptions?.();
			if (autoEncryption) driverOptions.autoEncryption = autoEncryption;
		}
		const { api } = otherOptions ?? {};
		// A bare version is wrapped, so "1" becomes { version: "1" }; a record goes to the driver
		// as it is.
		if (api) driverOptions.serverApi = typeof api === 'string' ? { version: api } : api;
	}

	override [asPrintable](): string {
		// Redacts whether or not the shell hides secrets, unlike _uri.
		return redactURICredentials(this.#uri);
	}

	get _serviceProvider(): ServiceProvider {
		if (this.#serviceProvider) return this.#serviceProvider;
		// The code matters: #isCurrent recognises this state by NotConnected and treats it as
		// having no current database.
		throw new VeltoshInternalError('No ServiceProvider available for this velto', ShellApiErrors.NotConnected);
	}

	get #uri(): string {
		return this.#connectionInfo.connectionString;
	}

	get _uri(): string {
		return this._instanceState.hidesSecrets ? redactURICredentials(this.#uri) : this.#uri;
	}

	get _fleOptions(): Document | undefined {
		return this.#connectionInfo.driverOptions.autoEncryption;
	}

	_emitVeltoApiCall(method: string, args: Document = {}): void {
		// Events carry the redacted string whatever the setting for secrets, so listeners do not
		// receive the password in the URI.
		const uri = redactURICredentials(this.#uri);
		this._instanceState.emitApiCallWithArgs({ method, class: 'Velto', uri, arguments: args });
	}

	_getConnectionId(): string {
		return `connection_${this.#connectionId}`;
	}

	_getDb(name: string): Database {
		// Emits no event, unlike getDB, which makes it the way in for the shell's own lookups.
		return this.#databases.get(name);
	}

	async _listDatabases(options?: Document): Promise<{ databases: Document[] }> {
		// Options of the call are spread last and so win over the read preference chosen for the
		// connection.
		const merged = { ...this._getExplicitlyRequestedReadPref(), ...toDriverOptions(options) };
		const listing = await this._serviceProvider.listDatabases('admin', merged);
		// An answer without the list is reported on the message bus as well as thrown, and the
		// names kept for completion stay as they were.
		if (!('databases' in listing)) {
			const error = new VeltoshRuntimeError('Got invalid result from "listDatabases"', CommonErrors.CommandFailed);
			this._instanceState.messageBus.emit('veltosh:error', error, 'shell-api');
			throw error;
		}
		this.#databaseNames = listing.databases.map(({ name }) => name);
		return listing;
	}

	async _getDatabaseNamesForCompletion(): Promise<string[]> {
		// The read preference is passed as an option of the call, so it takes precedence over the
		// user's choice. Going through _listDatabases also refreshes the kept names, without
		// announcing an API call.
		const fresh = this._listDatabases({ readPreference: 'primaryPreferred' }).then(() => this.#databaseNames);
		return inCompletionTime(fresh, () => this.#databaseNames);
	}

	/** Goes with every read, once the user has chosen where to read. */
	_getExplicitlyRequestedReadPref(): { readPreference: unknown } | undefined {
		// Undefined adds nothing when spread, so callers can merge the result without a check.
		return this.#hasChosenReadPreference ? { readPreference: this._serviceProvider.getReadPreference() } : undefined;
	}

	async _displayBatchSize(): Promise<number> {
		const { displayBatchSizeFromDBQuery, shellApi } = this._instanceState;
		// The configuration is asked only when no size was set through DBQuery.
		return displayBatchSizeFromDBQuery ?? ((await shellApi.config._get('displayBatchSize')) as number);
	}

	_suspend(): Promise<() => Promise<void>> {
		return this._serviceProvider.suspend();
	}

	async connect(username?: string, password?: string): Promise<void> {
		// Credentials are encoded into the connection string and checked there, so a password
		// without a username throws before anything is opened.
		if (username || password) this.#connectionInfo = mapCliToDriver({ username, password }, this.#connectionInfo);
		const { initialServiceProvider, evaluationListener } = this._instanceState;
		// A copy, because the deletion below must not reach the stored options:
		// getClientEncryption would then find no encryption options and refuse.
		const options = { ...this.#connectionInfo.driverOptions };
		if (this.#explicitEncryptionOnly) delete options.autoEncryption;
		else if (options.autoEncryption) {
			// What the evaluation listener reports about the crypt library is spread last and
			// replaces user settings of the same name.
			const extraOptions = {
				...options.autoEncryption.extraOptions,
				...(await evaluationListener.getCryptLibraryOptions?.()),
			};
			options.autoEncryption.extraOptions = extraOptions;
		}
		// Kept aside so that it can be closed once its successor is open. If opening fails, the
		// field still holds the old provider and the connection stays usable.
		const previous = this.#serviceProvider;
		try {
			this.#serviceProvider = await initialServiceProvider.getNewConnection(this.#uri, options);
		} catch (error) {
			const { name } = error as Error;
			const usesTLS = initialServiceProvider.getRawClient().options.tls;
			// The hint is added only when the shell's initial connection uses TLS and this string
			// says nothing about it, neither ssl= nor tls=. A string with tls=false has made its
			// choice and gets no hint.
			if (name === 'VeltoServerSelectionError' && usesTLS && !/\b(ssl|tls)=/.test(this.#uri)) {
				(error as Error).message += ' (is ?tls=true missing from the connection string?)';
			}
			throw error;
		}
		// Closes the old provider directly and not through close(), which would also take this
		// connection off the shell's list.
		await previous?.close(true);
	}

	getDB(name: string): Database {
		assertArgsDefinedType([name], ['string'], 'Velto.getDB');
		this._instanceState.messageBus.emit('veltosh:getDB', { db: name });
		return this._getDb(name);
	}

	getCollection(namespace: string): Collection {
		assertArgsDefinedType([namespace], ['string']);
		// The first dot separates, so "a.b.c" is collection "b.c" in database "a". The s flag lets
		// a collection name contain line breaks. Without a match both names are undefined and the
		// call is refused.
		const [, database, collection] = /^([^.]+)\.(.+)$/s.exec(namespace) ?? [];
		if (!database || !collection) throw invalidArgument('Collection must be of the format <db>.<collection>');
		return this._getDb(database).getCollection(collection);
	}

	/** The connection string with its credentials, unless these are to be protected. */
	getURI(): string {
		return this._uri;
	}

	use(name: string): string {
		assertArgsDefinedType([name], ['string'], 'Velto.use');
		const { messageBus, context } = this._instanceState;
		messageBus.emit('veltosh:use', { db: name });
		// Has to be asked before the assignment below, after which the answer would be yes for
		// every name.
		const isCurrent = this.#isCurrent(name);
		context.db = this._getDb(name);
		return `${isCurrent ? 'already on' : 'switched to'} db ${name}`;
	}

	#isCurrent(name: string): boolean {
		try {
			const current = this._instanceState.context.db as Database | undefined;
			// The name alone is not enough, as a database of the same name on another connection
			// is a different one.
			return current?._name === name && current._velto === this;
		} catch (error) {
			// Reading the current database can itself throw while nothing is connected, which here
			// just means that there is none to compare with.
			if ((error as { code?: unknown }).code === ShellApiErrors.NotConnected) return false;
			throw error;
		}
	}

	async getDBs(options: Document = {}): Promise<{ databases: Document[] }> {
		this._emitVeltoApiCall('getDBs', { options });
		return this._listDatabases(options);
	}

	async bulkWrite(models: Document[], options: Document = {}): Promise<ClientBulkWriteResult> {
		this._emitVeltoApiCall('bulkWrite', { options });
		// Runs after the call is announced and before anything is sent. The announcement carries
		// the options but not the models.
		const writes = readModels(models, 'Velto.bulkWrite');
		return new ClientBulkWriteResult(await this._serviceProvider.clientBulkWrite(writes, toDriverOptions(options)));
	}

	async getDBNames(options: Document = {}): Promise<string[]> {
		this._emitVeltoApiCall('getDBNames', { options });
		return (await this._listDatabases(options)).databases.map(({ name }) => name);
	}

	async show(command: string, argument?: string, isTracked = true): Promise<CommandResult> {
		// Callers pass false to run the command without having it reported as used.
		if (isTracked) this._instanceState.messageBus.emit('veltosh:show', { method: `show ${command}` });
		return show(this, command, argument);
	}

	async close(force?: boolean): Promise<void> {
		const { veltos, messageBus } = this._instanceState;
		const index = veltos.indexOf(this);
		// Taken off the list before closing, so it is gone from there even if closing fails.
		if (index >= 0) veltos.splice(index, 1);
		else {
			// An unlisted connection is reported on the bus but not thrown, so that its provider
			// still gets closed below.
			const error = new VeltoshInternalError(`Closing untracked Velto instance ${this[asPrintable]()}`);
			messageBus.emit('veltosh:error', error, 'shell-api');
		}
		await this._serviceProvider.close(Boolean(force));
	}

	getReadPrefMode(): string {
		return this._serviceProvider.getReadPreference().mode;
	}

	getReadPrefTagSet(): unknown {
		return this._serviceProvider.getReadPreference().tags;
	}

	getReadPref(): unknown {
		return this._serviceProvider.getReadPreference();
	}

	getReadConcern(): string | undefined {
		try {
			// Being without a provider also ends in the catch, so the caller sees this method's
			// general error and not NotConnected.
			return this._serviceProvider.getReadConcern()?.level;
		} catch {
			throw new VeltoshInternalError('Error retrieving ReadConcern.');
		}
	}

	getWriteConcern(): unknown {
		try {
			return this._serviceProvider.getWriteConcern();
		} catch {
			throw new VeltoshInternalError('Error retrieving WriteConcern.');
		}
	}

	async setReadPref(mode: string, tagSet?: unknown, hedgeOptions?: unknown): Promise<void> {
		const { _serviceProvider: provider } = this;
		const readPreference = provider.readPreferenceFromOptions({
			readPreference: mode,
			readPreferenceTags: tagSet,
			hedge: hedgeOptions,
		});
		await provider.resetConnectionOptions({ readPreference });
		// Set only after the provider has accepted the change; a failed call leaves the earlier
		// choice in force. Choosing "primary" ends the passing along of a preference.
		this.#hasChosenReadPreference = mode !== 'primary';
	}

	async setReadConcern(level: string): Promise<void> {
		await this._serviceProvider.resetConnectionOptions({ readConcern: { level } });
	}

	async setWriteConcern(concern: Document | string | number, wtimeoutMS?: number, j?: boolean): Promise<void> {
		const { w, wtimeout, j: journal, fsync } = readWriteConcern(concern, wtimeoutMS, j);
		// Only settings that were given are passed. The record { w: 1, wtimeout: 500 } becomes {
		// w: 1, wtimeoutMS: 500 }. As fsync is spread after j, it decides the journal setting when
		// both are present.
		await this._serviceProvider.resetConnectionOptions({
			...(w !== undefined && { w }),
			...(wtimeout !== undefined && { wtimeoutMS: wtimeout }),
			...(journal !== undefined && { journal }),
			...(fsync !== undefined && { journal: Boolean(fsync) }),
		});
	}

	startSession(given?: Document): Session {
		const { readConcern, writeConcern, readPreference, maxCommitTimeMS, ...others } = readOptions(given);
		const { causalConsistency, snapshot, defaultTimeoutMS } = others;
		// These four belong to transactions and move one level down: { readConcern: r, snapshot:
		// true } becomes { defaultTransactionOptions: { readConcern: r }, snapshot: true }. With
		// none of them given, the inner record is left out instead of being passed empty.
		const transactionOptions = withoutAbsent({ readConcern, writeConcern, readPreference, maxCommitTimeMS });
		const options = withoutAbsent({
			defaultTransactionOptions: Object.keys(transactionOptions).length ? transactionOptions : undefined,
			causalConsistency,
			snapshot,
			defaultTimeoutMS,
		});
		// The wrapper and the driver get the same options, so what the session reports can match
		// what it was started with.
		return new Session(this, options, this._serviceProvider.startSession(options));
	}

	setCausalConsistency(): never {
		throw new VeltoshUnimplementedError(
			'It is not possible to set causal consistency for an entire connection due to the driver, use startSession({causalConsistency: <>}) instead.',
			CommonErrors.NotImplemented,
			blockedByDriverMetadata('Velto.setCausalConsistency'),
		);
	}

	isCausalConsistency(): never {
		throw new VeltoshUnimplementedError(
			'Causal consistency for drivers is set via Velto.startSession and can be checked via session.getOptions. The default value is true',
			CommonErrors.NotImplemented,
			blockedByDriverMetadata('Velto.isCausalConsistency'),
		);
	}

	setSlaveOk(): never {
		throw new VeltoshDeprecatedError('Setting slaveOk is deprecated, use setReadPref instead.');
	}

	async setSecondaryOk(): Promise<void> {
		const { _instanceState: state } = this;
		await state.printDeprecationWarning(
			'.setSecondaryOk() is deprecated. Use .setReadPref("primaryPreferred") instead',
		);
		const mode = this.getReadPrefMode();
		// Only this mode is changed. Somebody who already reads from "secondary" or "nearest"
		// keeps that choice and is told so.
		if (mode === 'primary') {
			await state.shellApi.print('Setting read preference from "primary" to "primaryPreferred"');
			await this.setReadPref('primaryPreferred');
		} else {
			await state.shellApi.print(`Leaving read preference unchanged (is already "${mode}")`);
		}
	}

	async watch(pipeline: Document[] | Document = [], options: Document = {}): Promise<ChangeStreamCursor> {
		return watch({
			velto: this,
			name: this[asPrintable](),
			args: [pipeline, options],
			announce: args => this._emitVeltoApiCall('watch', args),
			// Looks up the provider when the stream is opened, not when watch is called.
			open: (stages, given) => this._serviceProvider.watch(stages, toDriverOptions(given)),
		});
	}

	getClientEncryption(): ClientEncryption {
		if (!this._fleOptions) {
			throw new VeltoshInvalidInputError(
				'Cannot call getClientEncryption() without field-level encryption options',
				ShellApiErrors.NotUsingFLE,
			);
		}
		// Made on first use and kept, so repeated calls return the same object.
		this.#clientEncryption ??= new ClientEncryption(this);
		return this.#clientEncryption;
	}

	async getKeyVault(): Promise<KeyVault> {
		// If there are no encryption options, getClientEncryption throws before the assignment and
		// nothing is kept.
		this.#keyVault ??= KeyVault._open(this.getClientEncryption());
		try {
			return await this.#keyVault;
		} catch (error) {
			// A rejected promise would otherwise be handed out forever; clearing it lets the next
			// call try again.
			this.#keyVault = undefined;
			throw error;
		}
	}

	/** The server has no command for this, but an expression, which needs a document of some collection. */
	async convertShardKeyToHashed(value: unknown): Promise<unknown> {
		// $literal keeps the value from being read as an expression: the string "$a" would
		// otherwise mean the field a. One document is enough, as the result depends on the value
		// alone.
		const hash = [{ $limit: 1 }, { $project: { _id: { $toHashedIndexKey: { $literal: value } } } }];
		// $documents supplies a single empty document, so no collection has to exist or be
		// readable.
		const fromDocuments = [{ $documents: [{}] }, ...hash];
		// Functions and not promises, so that each attempt starts only after the one before has
		// failed or found nothing. The later two run on existing collections instead of
		// $documents.
		const attempts = [
			() => this._getDb('_fakeDbForVeltoshCSKTH')._openAggregation(fromDocuments),
			() => this._getDb('admin')._openAggregation(fromDocuments),
			() => this._getDb('admin')._getCollection('system.version')._openAggregation(hash),
			() =>
				this._getDb('local')
					._getCollection('oplog.rs')
					._openAggregation([{ $collStats: {} }, ...hash]),
		];
		for (const open of attempts) {
			try {
				const document = await (await open()).next();
				// Tests the document and not the hash, so a hash of zero is still returned. An
				// empty result goes on to the next attempt.
				if (document) return document._id;
			} catch {
				// not every server and not every user can do each
			}
		}
		throw new VeltoshRuntimeError(
			'Could not find a suitable way to run convertShardKeyToHashed() -- tried $documents and aggregating on admin.system.version and local.oplog.rs',
			CommonErrors.CommandFailed,
		);
	}
}

/** A record, or its fields one by one. */
function readWriteConcern(given: Document | string | number, givenTimeout?: number, j?: boolean): Document {
	// Numbers are converted before the checks, so that numeric types other than the plain one are
	// judged by value; what cannot be converted keeps its type and is named in the error.
	const concern = toNumber(given) ?? given;
	const wtimeout = toNumber(givenTimeout) ?? givenTimeout;
	// Null also has the type "object" but is no record; it falls through to the type check below
	// and is refused.
	if (typeof concern === 'object' && concern !== null) {
		if (wtimeout !== undefined || j !== undefined) {
			throw invalidArgument('If concern is given as an object no other arguments must be specified');
		}
		// The range checks below apply only to fields given one by one, not to those of a record.
		return readOptions(concern);
	}
	if (typeof concern !== 'string' && typeof concern !== 'number') {
		throw invalidArgument(`w value must be a number or string, got: ${typeof concern}`);
	}
	// Zero is allowed, as it asks for writes without acknowledgement.
	if (typeof concern === 'number' && concern < 0) {
		throw invalidArgument(`w value must be equal to or greather than 0, got: ${concern}`);
	}
	if (wtimeout !== undefined && typeof wtimeout !== 'number') {
		throw invalidArgument(`wtimeoutMS value must be a number, got: ${typeof wtimeout}`);
	}
	if (wtimeout !== undefined && wtimeout < 0) {
		throw invalidArgument(`wtimeoutMS must be equal to or greather than 0, got: ${wtimeout}`);
	}
	if (j !== undefined && typeof j !== 'boolean') throw invalidArgument(`j value must be a boolean, got: ${typeof j}`);
	// Fields that were not given stay undefined here, and setWriteConcern drops them.
	return { w: concern, wtimeout, j };
}

// Names starting with an underscore are not listed. An entry has to agree with its method:
// returnsPromise stands at exactly those that are async.
registerClass(Velto, {
	name: 'Velto',
	methods: {
		connect: { returnsPromise: true },
		getDB: { returnType: 'Database' },
		getCollection: { returnType: 'Collection' },
		getURI: {},
		use: {},
		getDBs: { returnsPromise: true, apiVersions: [1] },
		bulkWrite: { returnsPromise: true, apiVersions: [1], serverVersions: since('8.0.0') },
		getDBNames: { returnsPromise: true, apiVersions: [1] },
		show: { returnsPromise: true, apiVersions: [1] },
		close: { returnsPromise: true },
		getReadPrefMode: {},
		getReadPrefTagSet: {},
		getReadPref: {},
		getReadConcern: {},
		getWriteConcern: {},
		setReadPref: { returnsPromise: true },
		setReadConcern: { returnsPromise: true },
		setWriteConcern: { returnsPromise: true },
		startSession: { topologies: ['ReplSet'] },
		setCausalConsistency: {},
		isCausalConsistency: {},
		setSlaveOk: { deprecated: true },
		setSecondaryOk: { returnsPromise: true, deprecated: true },
		watch: {
			returnsPromise: true,
			apiVersions: [1],
			serverVersions: since('3.1.0'),
			topologies: ['ReplSet', 'Sharded'],
		},
		getClientEncryption: { platforms: ['CLI'], serverVersions: since('4.2.0'), returnType: 'ClientEncryption' },
		getKeyVault: {
			returnsPromise: true,
			platforms: ['CLI'],
			serverVersions: since('4.2.0'),
			returnType: 'KeyVault',
		},
		convertShardKeyToHashed: { returnsPromise: true },
	},
});
