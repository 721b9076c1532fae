/*
 * Passes the shell's operations to a driver client and governs the life of that client. Opening it
 * hooks up the reports of writes and then proves the login with a ping. The provider keeps the
 * client together with the opening it came from, so a change of login or options opens a second
 * client from an altered opening and swaps both. Cursors and change streams share an abort signal,
 * which is fired and renewed when the client is replaced or suspended. An interruption also raises
 * a counter, by which a replacement under way notices that it must give up.
 */
import { createHash } from 'node:crypto';
import { EventEmitter, setMaxListeners } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import type { Document } from '@gannet/bson';
import { ConnectionString, redactConnectionString } from '@gannet/connection-string';
import { noteEffect, ReadPreference, VeltoServerError } from '@gannet/driver';
import {
	type Collection,
	type Db,
	type ServerDescription,
	VeltoClient,
	type VeltoClientOptions,
} from '@gannet/driver/host';
import { isPlainRecord } from '@gannet/gannet-utils';
import {
	connectVeltoClient,
	type RidgelineConnectionState,
	type RidgelineConnectOptions,
} from '@gannet/ridgeline-connect/host';
import { CommonErrors, VeltoshCommandFailed, VeltoshInterruptedError, VeltoshRuntimeError } from '@gannet/shell-errors';
import { isLocalSkyloft } from '@gannet/veduziv-urezu-dave';
import {
	type BulkWriteReply,
	bson,
	type ClientBulkWriteReply,
	type ConnectionInfo,
	type DriverAggregationCursor,
	type DriverBulkOperation,
	type DriverChangeStream,
	type DriverCursor,
	type DriverFindCursor,
	type DriverSession,
	type Platform,
	type ServiceProvider,
} from '..';
import { getConnectExtraInfo } from './connect-extra-info';
import { getWrittenNames, isWriting } from './written-names';

/** How the shell's documents are written and read, whatever the connection is set to. */
const encoding: VeltoClientOptions = {
	// a filter that loses a function or an undefined value fits every document
	serializeFunctions: true,
	ignoreUndefined: false,
	// a 64-bit number that is written back stays one
	promoteLongs: false,
};

/**
 * All that is needed to open a client. The provider keeps it and derives the next opening from it,
 * so it holds the login as well.
 */
interface Opening {
	connectionString: string;
	options: RidgelineConnectOptions;
	/** Hears what happens to the connection. */
	messageBus: EventEmitter;
	platform?: Platform;
	/** Where the shell begins, instead of the database that the connection string names. */
	database?: string;
}

/**
 * Only a string with :// in it is taken for a connection string. Other values come back unchanged.
 */
const redact = (value: unknown) =>
	typeof value === 'string' && value.includes('://') ? redactConnectionString(value) : value;

/**
 * Removes the login from the connection string and from the options, as either could bring it
 * back. The four names taken out of the options serve only to keep them from the others, which
 * stay, parentState among them.
 */
function withoutLogin({ connectionString, options, ...opening }: Opening): Opening {
	const anonymous = new ConnectionString(connectionString, { looseValidation: true });
	anonymous.username = '';
	anonymous.password = '';
	for (const name of ['authMechanism', 'authMechanismProperties', 'authSource']) anonymous.searchParams.delete(name);
	const { auth, authMechanism, authMechanismProperties, authSource, ...others } = options;
	return { ...opening, connectionString: anonymous.toString(), options: others };
}

/** Hides secrets from the bus: connecting tells it the connection string, and it leads to other processes. */
function withoutSecrets(messageBus: EventEmitter): EventEmitter {
	const redactEvent = (event: unknown) =>
		isPlainRecord(event)
			? Object.fromEntries(Object.entries(event).map(([name, value]) => [name, redact(value)]))
			: event;
	// Only emit is replaced: an event goes on to the bus, and listeners added to this emitter
	// itself would not hear it.
	const logger = new EventEmitter();
	logger.emit = (name, ...args) => messageBus.emit(name, ...args.map(redactEvent));
	return logger;
}

/** The prompt tells what the shell is connected to. Without a primary nobody knows when there will be one. */
const briefly = (finding: Promise<unknown>) => Promise.race([finding.catch(() => {}), wait(500)]);

/** Any member of a replica set will do to open a shell, which is needed most when there is no primary. */
class ShellClient extends VeltoClient {
	/**
	 * An explicit preference other than primary is used as it stands. Otherwise primaryPreferred
	 * applies only while connecting. Afterwards the option is undefined, also where the user wrote
	 * primary, so user reads go to the primary while the shell's own questions may go to a
	 * secondary.
	 */
	override async connect(): Promise<this> {
		const { options } = this;
		if (options.readPreference && options.readPreference.mode !== 'primary') return super.connect();
		options.readPreference = ReadPreference.primaryPreferred;
		try {
			await super.connect();
		} finally {
			// Reset after a failure too, or later reads could go to a secondary unasked.
			options.readPreference = undefined;
		}
		const { topology } = this;
		// A secondary may be found before the primary is. The primary gets up to half a second to
		// turn up, and the shell opens even if it doesn't.
		if (topology?.description.type === 'ReplicaSetNoPrimary') {
			const selectPrimary = (servers: ServerDescription[]) => servers.filter(({ isWritable }) => isWritable);
			await briefly(topology.selectServer(selectPrimary, { operationName: 'connect' }));
		}
		return this;
	}
}

/** Where the shell reads what it wants to know itself: from any member, unless the user wants it otherwise. */
const forQuestions = ({ options }: VeltoClient) => ({
	readPreference: options.readPreference ?? ReadPreference.primaryPreferred,
});

/**
 * Without a primary this is still answered by a secondary, unless the user has set another
 * preference.
 */
const askAdmin = (client: VeltoClient, command: Document): Promise<Document> =>
	client.db('admin').command(command, forQuestions(client));

/** Tells the bus what is written, and of each command that writes when it is sent and whether it is answered. */
function tellWrites(client: VeltoClient, messageBus: EventEmitter): void {
	// The request ids of writes that were sent and have not ended yet.
	const writes = new Set<number>();
	const end = (requestId: number, isAnswered: boolean) => {
		// Deleting tells whether the id was there, so commands that were not reported as started
		// are not reported as ended, and no write ends twice.
		if (writes.delete(requestId)) messageBus.emit('veltosh-sp:write-ended', requestId, isAnswered);
	};
	// The client emits command events only with monitorCommands, which is turned on where it is
	// opened.
	client
		.on('commandStarted', ({ databaseName, command, commandObj, commandName, requestId }) => {
			// The names are told before the check for transactions, so they are also told for
			// writes that a transaction may still take back.
			const names = getWrittenNames(databaseName, command);
			if (names.length) messageBus.emit('veltosh-sp:written', names);
			// What a transaction has done is kept only by its commit.
			const isKept = command.autocommit !== false || commandName === 'commitTransaction';
			// An insert with autocommit false is passed over here, while commitTransaction goes on
			// to the second check.
			if (!isKept || !isWriting(databaseName, commandObj ?? command)) return;
			writes.add(requestId);
			messageBus.emit('veltosh-sp:write-started', requestId);
		})
		.on('commandSucceeded', ({ requestId }) => end(requestId, true))
		.on('commandFailed', ({ requestId, failure }) => {
			// The driver hides what became of commands with passwords, and doesn't repeat them.
			const isHidden = !(failure instanceof Error);
			// An error from the server is an answer too. After a lost connection it stays open
			// whether the write was done, so that counts as unanswered.
			end(requestId, isHidden || failure instanceof VeltoServerError);
		});
}

/** Opens a client, and makes sure that its user may use it. */
async function connect({ connectionString, options, messageBus }: Opening) {
	// The encoding comes after the options and wins: promoteLongs stays false even if the options
	// say true.
	const given = { ...options, ...encoding, monitorCommands: true };
	const opened = await connectVeltoClient(connectionString, given, withoutSecrets(messageBus), ShellClient);
	tellWrites(opened.client, messageBus);
	try {
		// The client is handed out only after this is answered, so a refused login shows here and
		// not at the user's first command.
		await askAdmin(opened.client, { ping: 1 });
		return opened;
	} catch (error) {
		await opened.client.close(true);
		// A state that came in as parentState belongs to another holder, who may still need it.
		// Only one made for this client is destroyed.
		if (!options.parentState) await opened.state.destroy();
		throw error;
	}
}

/** A connection of the shell over the driver. */
export class DriverServiceProvider implements ServiceProvider {
	readonly platform: Platform;
	readonly bsonLibrary = bson;
	// the client and its options are hidden, as they hold passwords
	#client: VeltoClient;
	/**
	 * What the current client was opened with. The two must change together.
	 */
	#opening: Opening;
	/**
	 * Outlives the single client: each client that replaces another is opened with this same
	 * state.
	 */
	readonly #state: RidgelineConnectionState;
	readonly #ownsState: boolean;
	/** Ends the cursors of a client that is closed. */
	#cursorEnd = new AbortController();
	/** How often the user has interrupted the shell. */
	#interruptions = 0;

	/** Opens a connection. */
	static async connect(opening: Opening): Promise<DriverServiceProvider> {
		const { client, state } = await connect(opening);
		return new DriverServiceProvider(opening, client, state);
	}

	/**
	 * Private, because a provider needs a client that is already open, and a constructor can't
	 * wait for one.
	 */
	private constructor(opening: Opening, client: VeltoClient, state: RidgelineConnectionState) {
		const { platform = 'Gannet', options } = opening;
		this.platform = platform;
		// With the state as parentState, later clients share it, and a replacement that fails to
		// open doesn't destroy it.
		this.#opening = { ...opening, options: { ...options, parentState: state } };
		this.#client = client;
		this.#state = state;
		// This must look at the options as given, since the stored ones have a parentState in
		// every case.
		this.#ownsState = !options.parentState;
		// Every open cursor may listen to this one signal. Zero lifts the limit above which Node
		// warns of a leak.
		setMaxListeners(0, this.#cursorEnd.signal);
	}

	/**
	 * The path /my%20db gives "my db", and no path gives an empty name. A database in the opening
	 * wins over the path, even an empty one.
	 */
	get initialDb(): string {
		const { connectionString, database } = this.#opening;
		const { pathname } = new ConnectionString(connectionString, { looseValidation: true });
		return database ?? decodeURIComponent(pathname.slice(1));
	}

	#collection(database: string, collection: string): Collection {
		return this.#client.db(database).collection(collection);
	}

	/**
	 * The signal comes last, so it replaces one in the caller's options. It is read at each call,
	 * which ties a cursor to the controller in force when it is made.
	 */
	#forCursor(options?: Document): Document {
		return { ...options, signal: this.#cursorEnd.signal };
	}

	find(database: string, collection: string, filter?: Document, options?: Document): DriverFindCursor {
		return this.#collection(database, collection).find(filter, this.#forCursor(options)) as unknown as DriverFindCursor;
	}

	aggregate(
		database: string,
		collection: string,
		pipeline: Document[],
		options?: Document,
		databaseOptions?: Document,
	): DriverAggregationCursor {
		return this.#aggregate(this.#collection(database, collection), pipeline, options, databaseOptions);
	}

	aggregateDb(
		database: string,
		pipeline: Document[],
		options?: Document,
		databaseOptions?: Document,
	): DriverAggregationCursor {
		return this.#aggregate(this.#client.db(database), pipeline, options, databaseOptions);
	}

	/**
	 * Sorts the database options by what the driver calls them; what is left after the first two
	 * is the write concern. For example, { w: 1, $readPreference: p } becomes writeConcern { w: 1
	 * } and readPreference p. They are spread last and so win over the same names in options.
	 */
	#aggregate(
		target: Db | Collection,
		pipeline: Document[],
		options?: Document,
		{ readConcern, $readPreference, ...writeConcern }: Document = {},
	): DriverAggregationCursor {
		return target.aggregate(pipeline, {
			...this.#forCursor(options),
			...(readConcern && { readConcern }),
			...($readPreference && { readPreference: $readPreference }),
			...(Object.keys(writeConcern).length && { writeConcern }),
		}) as unknown as DriverAggregationCursor;
	}

	count(database: string, collection: string, query?: Document, options?: Document): Promise<number> {
		return this.#collection(database, collection).find(query, options).count();
	}

	countDocuments(database: string, collection: string, filter?: Document, options?: Document): Promise<number> {
		return this.#collection(database, collection).countDocuments(filter, options);
	}

	estimatedDocumentCount(database: string, collection: string, options?: Document): Promise<number> {
		return this.#collection(database, collection).estimatedDocumentCount(options);
	}

	distinct(
		database: string,
		collection: string,
		field: string,
		filter?: Document,
		options?: Document,
	): Promise<unknown[] | Document> {
		return this.#collection(database, collection).distinct(field, filter, options);
	}

	watch(
		pipeline: Document[],
		options: Document,
		_databaseOptions?: Document,
		database?: string,
		collection?: string,
	): DriverChangeStream {
		// Without a database the whole client is watched, and a collection name is then ignored.
		const db = database && this.#client.db(database);
		const watched = db ? (collection ? db.collection(collection) : db) : this.#client;
		return watched.watch(pipeline, this.#forCursor(options));
	}

	insertOne(database: string, collection: string, document: Document, options?: Document) {
		return this.#collection(database, collection).insertOne(document, options);
	}

	insertMany(database: string, collection: string, documents: Document[], options?: Document) {
		return this.#collection(database, collection).insertMany(documents, options);
	}

	updateOne(database: string, collection: string, filter: Document, update: Document, options?: Document) {
		return this.#collection(database, collection).updateOne(filter, update, options);
	}

	updateMany(database: string, collection: string, filter: Document, update: Document, options?: Document) {
		return this.#collection(database, collection).updateMany(filter, update, options);
	}

	replaceOne(database: string, collection: string, filter: Document, replacement: Document, options?: Document) {
		return this.#collection(database, collection).replaceOne(filter, replacement, options);
	}

	deleteOne(database: string, collection: string, filter: Document, options?: Document) {
		return this.#collection(database, collection).deleteOne(filter, options);
	}

	deleteMany(database: string, collection: string, filter: Document, options?: Document) {
		return this.#collection(database, collection).deleteMany(filter, options);
	}

	findOneAndDelete(database: string, collection: string, filter: Document, options?: Document) {
		// Asks the driver for the whole reply instead of the bare document, whatever the caller's
		// options say.
		const merged = { ...options, includeResultMetadata: true };
		return this.#collection(database, collection).findOneAndDelete(filter, merged) as Promise<Document>;
	}

	findOneAndReplace(database: string, collection: string, filter: Document, replacement: Document, options?: Document) {
		const merged = { ...options, includeResultMetadata: true };
		return this.#collection(database, collection).findOneAndReplace(filter, replacement, merged) as Promise<Document>;
	}

	findOneAndUpdate(database: string, collection: string, filter: Document, update: Document, options?: Document) {
		const merged = { ...options, includeResultMetadata: true };
		return this.#collection(database, collection).findOneAndUpdate(filter, update, merged) as Promise<Document>;
	}

	bulkWrite(database: string, collection: string, operations: Document[], options?: Document): Promise<BulkWriteReply> {
		return this.#collection(database, collection).bulkWrite(operations, options);
	}

	async initializeBulkOp(
		database: string,
		collection: string,
		ordered: boolean,
		options?: Document,
	): Promise<DriverBulkOperation> {
		const target = this.#collection(database, collection);
		return ordered ? target.initializeOrderedBulkOp(options) : target.initializeUnorderedBulkOp(options);
	}

	clientBulkWrite(models: Document[], options?: Document): Promise<ClientBulkWriteReply> {
		return this.#client.bulkWrite(models as Parameters<VeltoClient['bulkWrite']>[0], options);
	}

	/**
	 * Gives a server's refusal back as a reply with ok 0, as the caller wants to see it. Errors
	 * without a message from the server, such as a lost connection, are still thrown.
	 */
	async runCommand(database: string, command: Document, options?: Document): Promise<Document> {
		try {
			return await this.#run(database, command, options);
		} catch (error) {
			if (!(error instanceof VeltoServerError) || error.errmsg === undefined) throw error;
			const { errmsg, code, codeName } = error;
			return { ok: 0, errmsg, code, codeName };
		}
	}

	async runCommandWithCheck(database: string, command: Document, options?: Document): Promise<Document> {
		const reply = await this.#run(database, command, options);
		// The value may be a BSON number object, hence the conversion. The error names the first
		// key, so { dbStats: 1 } is reported as dbStats.
		if (Number(reply.ok) !== 1) throw new VeltoshCommandFailed(Object.keys(command)[0] ?? '');
		return reply;
	}

	async #run(database: string, command: Document, options?: Document): Promise<Document> {
		try {
			return await this.#client.db(database).command(withTimeLimit(command, options), options);
		} catch (error) {
			// A transaction stores nothing before its commit.
			const isKept = !options?.session?.inTransaction() || 'commitTransaction' in command;
			// Without a session a write counts as kept. A failed insert inside a transaction gets
			// no note, while a failed commitTransaction does. The error itself is marked and
			// thrown on.
			if (isKept && isWriting(database, command)) noteEffect(error as Error);
			throw error;
		}
	}

	runCursorCommand(database: string, command: Document, options?: Document): DriverCursor {
		// The limit is written into the command: { maxTimeMS: 100 } in the options is added to it,
		// unless the command has its own.
		return this.#client.db(database).runCursorCommand(withTimeLimit(command, options), this.#forCursor(options));
	}

	listDatabases(database: string, options?: Document): Promise<{ databases: Document[] }> {
		return this.#client.db(database).admin().listDatabases(options) as Promise<{ databases: Document[] }>;
	}

	/**
	 * The reply is put together here, and is reached only if the driver doesn't throw.
	 */
	async dropDatabase(database: string, options?: Document): Promise<Document> {
		await this.#client.db(database).dropDatabase(options);
		return { ok: 1, dropped: database };
	}

	listCollections(database: string, filter?: Document, options?: Document): Promise<Document[]> {
		return this.#client.db(database).listCollections(filter, options).toArray();
	}

	async createCollection(database: string, collection: string, options?: Document): Promise<{ ok: number }> {
		await this.#client.db(database).createCollection(collection, options);
		return { ok: 1 };
	}

	async renameCollection(database: string, from: string, to: string, options?: Document): Promise<{ ok: number }> {
		await this.#client.db(database).renameCollection(from, to, options);
		return { ok: 1 };
	}

	dropCollection(database: string, collection: string, options?: Document): Promise<boolean> {
		return this.#client.db(database).dropCollection(collection, options);
	}

	createIndexes(database: string, collection: string, indexes: Document[], options?: Document): Promise<string[]> {
		return this.#collection(database, collection).createIndexes(indexes as { key: Document }[], options);
	}

	getIndexes(database: string, collection: string, options?: Document): Promise<Document[]> {
		return this.#collection(database, collection).indexes(options);
	}

	getSearchIndexes(database: string, collection: string, name?: string, options?: Document): Promise<Document[]> {
		return this.#collection(database, collection).listSearchIndexes(name, options).toArray();
	}

	createSearchIndexes(database: string, collection: string, descriptions: Document[]): Promise<string[]> {
		return this.#collection(database, collection).createSearchIndexes(descriptions as { definition: Document }[]);
	}

	dropSearchIndex(database: string, collection: string, name: string): Promise<void> {
		return this.#collection(database, collection).dropSearchIndex(name);
	}

	updateSearchIndex(database: string, collection: string, name: string, definition: Document): Promise<void> {
		return this.#collection(database, collection).updateSearchIndex(name, definition);
	}

	startSession(options?: Document): DriverSession {
		return this.#client.startSession(options);
	}

	/**
	 * A login is a change of options and so opens a new client. If that fails, the old client and
	 * its login stay in use. Without authDb or mechanism no key is added, so earlier options of
	 * that kind remain.
	 */
	async authenticate({ user, pwd, authDb, mechanism }: Document): Promise<{ ok: number }> {
		await this.resetConnectionOptions({
			auth: { username: user, password: pwd },
			...(authDb && { authSource: authDb }),
			...(mechanism && { authMechanism: mechanism }),
		});
		return { ok: 1 };
	}

	/**
	 * Hands on only the listed options, without the login and without parentState. The new
	 * provider therefore owns its state unless driverOptions bring one, and closing it leaves this
	 * connection alone.
	 */
	getNewConnection(connectionString: string, driverOptions?: Document): Promise<DriverServiceProvider> {
		const { messageBus, platform, options } = this.#opening;
		const { productName, productDocsLink, oidc, proxy, applyProxyToOIDC } = options;
		const shared = { productName, productDocsLink, oidc, proxy, applyProxyToOIDC };
		return DriverServiceProvider.connect({
			connectionString,
			options: { ...shared, ...driverOptions },
			messageBus,
			platform,
		});
	}

	/** Connects anew without the login: at the server, logging out would end that of one connection of many. */
	async logout(): Promise<{ ok: number }> {
		await this.#reopen(withoutLogin(this.#opening));
		return { ok: 1 };
	}

	/**
	 * The merged options are stored once the new client is in use, so a read preference set here
	 * survives a later login.
	 */
	async resetConnectionOptions(changes: Document): Promise<void> {
		await this.#reopen({ ...this.#opening, options: { ...this.#opening.options, ...changes } });
	}

	/**
	 * Opens the new client before it touches the old one, so an error while connecting leaves the
	 * provider as it was.
	 */
	async #reopen(opening: Opening): Promise<void> {
		opening.messageBus.emit('veltosh-sp:reset-connection-options');
		// Remembered before the wait, to be compared after it.
		const interruptions = this.#interruptions;
		const { client } = await connect(opening);
		// If the count went from 0 to 1 while connecting, the user has interrupted this change:
		// the new client is closed and the old one stays.
		if (this.#interruptions !== interruptions) {
			await client.close(true);
			throw new VeltoshInterruptedError();
		}
		// There is no await between the next three lines, so no other call sees the new client
		// with the old opening.
		const previous = this.#client;
		this.#client = client;
		this.#opening = opening;
		// Must come before the close, so that cursors fail with this reason and not with that of a
		// closed client.
		this.#endCursors('because the connection was opened anew');
		await previous.close(true);
	}

	/** Ends all cursors with an error, so that nobody takes the end of the connection for that of the documents. */
	#endCursors(reason: string): void {
		const message = `This cursor has ended ${reason}. Please run its query again.`;
		this.#cursorEnd.abort(new VeltoshRuntimeError(message, CommonErrors.InvalidOperation));
		// An aborted signal stays aborted, so later cursors need a new one. The listener limit
		// belongs to the signal and is lifted again.
		this.#cursorEnd = new AbortController();
		setMaxListeners(0, this.#cursorEnd.signal);
	}

	/**
	 * Kills the sessions but leaves the client open and the signal of the cursors alone. Use
	 * suspend where the connections must be closed too.
	 */
	async stopCommands(): Promise<void> {
		await Promise.all(Array.from(this.#client.sessions, session => session.kill()));
	}

	/**
	 * Interrupts in two steps: the call itself ends sessions, cursors and connections, and the
	 * returned function opens the same client again. The order inside matters, since the kills
	 * must be started while there are still connections to send them over.
	 */
	async suspend(): Promise<() => Promise<void>> {
		// Makes a replacement of the client that is under way give up once it has connected.
		this.#interruptions++;
		const client = this.#client;
		// Asked before the close, while the topology still tells. A client without a topology
		// counts as having had a primary.
		const hadPrimary = client.topology?.description.type !== 'ReplicaSetNoPrimary';
		// A copy, because the sessions of the client may change, and a second attempt has to kill
		// these same ones.
		const sessions = [...client.sessions];
		const kill = () => Promise.all(sessions.map(session => session.kill()));
		const killing = kill();
		// The result is awaited only on reopening. Without this handler an earlier failure would
		// count as an unhandled rejection. The promise itself still rejects, which the second
		// attempt relies on.
		killing.catch(() => {});
		this.#endCursors('because the shell was interrupted');
		// Not awaited here, so the caller gets the reopening function without waiting for the
		// close.
		const closed = client.close(true);
		const reopen = async () => {
			// It is the same client object, so whoever holds it from getRawClient can go on using
			// it.
			await client.open();
			// If there was a primary, the ping waits for a server that the user's reads would use.
			// If there was none, any member will do, or every interruption would wait in vain for
			// a primary.
			const options = hadPrimary ? { readPreference: this.getReadPreference() } : forQuestions(client);
			const ping = client.db('admin').command({ ping: 1 }, options);
			// What was closed too early for a server to hear of it is sent again.
			await Promise.all([ping, killing.catch(kill)]);
		};
		return async () => {
			// Opening must not begin before the close is done. After that the wait lasts at most
			// half a second and its errors are swallowed, while a slower reopening goes on in the
			// background.
			await closed;
			await briefly(reopen());
		};
	}

	/**
	 * The client goes first, as it uses the state. A state from a parent is left to its owner.
	 */
	async close(force = false): Promise<void> {
		await this.#client.close(force);
		if (this.#ownsState) await this.#state.destroy();
	}

	async getConnectionInfo(): Promise<ConnectionInfo> {
		const client = this.#client;
		const { connectionString } = this.#opening;
		// A server that answers with an error, for instance because the user may not ask this,
		// gives null. Other errors, such as a lost connection, make the whole call fail.
		const unlessRefused = (error: unknown) => {
			if (error instanceof VeltoServerError) return null;
			throw error;
		};
		const [buildInfo, skyloftVersion, isLocal] = await Promise.all([
			askAdmin(client, { buildInfo: 1 }).catch(unlessRefused),
			askAdmin(client, { skyloftVersion: 1 }).catch(() => null),
			isLocalSkyloft((database, collection, filter) =>
				client.db(database).collection(collection).countDocuments(filter, forQuestions(client)),
			),
		]);
		// Takes the first server of the topology, or nothing if there is none. The port is cut off
		// at the end only: localhost:27017 gives localhost, and [::1]:27017 gives [::1].
		const [address] = client.topology?.description.servers.keys() ?? [];
		const resolvedHostname = address?.replace(/:\d+$/, '');
		const findings = { connectionString, buildInfo, skyloftVersion, resolvedHostname, isLocalSkyloft: isLocal };
		return { buildInfo, resolvedHostname, extraInfo: getConnectExtraInfo(findings) };
	}

	getTopology() {
		return this.#client.topology;
	}

	getRawClient() {
		return this.#client;
	}

	readPreferenceFromOptions({ readPreference, readPreferenceTags, hedge }: Document): ReadPreference {
		return new ReadPreference(readPreference, readPreferenceTags, { hedge });
	}

	/**
	 * An unset preference means primary. The primaryPreferred used for connecting doesn't show
	 * here, as it is reset once the client is open.
	 */
	getReadPreference(): ReadPreference {
		return this.#client.options.readPreference ?? ReadPreference.primary;
	}

	getReadConcern() {
		return this.#client.options.readConcern;
	}

	getWriteConcern() {
		return this.#client.options.writeConcern;
	}

	/**
	 * The user name is hashed along, as in ann:velto:secret, so the same password gives different
	 * digests for different users.
	 */
	digestPassword(username: string, password: string): string {
		return createHash('md5').update(`${username}:velto:${password}`).digest('hex');
	}

	/**
	 * This is the string of the current opening, so after a logout it has no user and no password.
	 */
	getURI(): string {
		return this.#opening.connectionString;
	}

	getFleOptions(): Document | undefined {
		return this.#client.options.autoEncryption;
	}
}

/** Adds the time limit of the options, which the driver does only for its own commands. */
const withTimeLimit = (command: Document, { maxTimeMS }: Document = {}): Document =>
	maxTimeMS === undefined || 'maxTimeMS' in command ? command : { ...command, maxTimeMS };
