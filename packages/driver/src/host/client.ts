import { EventEmitter } from 'node:events';
import type { Document } from '@gannet/bson';
import { VeltoTopologyClosedError } from '../errors';
import { ReadPreference } from '../read-preference';
import { clientBulkWrite } from './bulk/client-bulk-write';
import { ChangeStream } from './change-stream';
import type { ClientOptions, VeltoClientOptions } from './client-options';
import { loadSecureContext } from './connection/socket';
import { Db } from './db';
import type { Emit, VeltoClientEvents } from './events';
import { type DbOptions, inherit, inheritable } from './inherit';
import { adminCommands } from './namespace';
import { parseOptions, resolveOptions } from './parse-options';
import { ServerSessionPool } from './server-session';
import { ClientSession, type ClientSessionOptions } from './session';
import { readPreferenceServerSelector } from './topology/server-selection';
import { Topology } from './topology/topology';
import type { ChangeStreamOptions, ClientBulkWriteModel, ClientBulkWriteOptions, ClientBulkWriteResult } from './types';

/** How long the servers may take to note that the client leaves. */
const farewellMS = 1000;

/** Encrypts and decrypts for a client. */
interface AutoEncrypter {
	cryptSharedLibVersionInfo?: Document;
	/** Tells it which fields of a collection are encrypted. */
	metadataClient: {
		db(name: string): { listCollections(filter: Document, options?: Document): AsyncIterable<Document> };
	};
}

/** The way to one deployment. Its first operation connects it; once closed it stays so until it is connected again. */
export class VeltoClient extends EventEmitter<VeltoClientEvents> {
	options: ClientOptions;
	/** Absent while the client isn't connected. */
	topology?: Topology;
	closed = false;
	/** Always absent: automatic encryption needs a library that isn't part of the program. */
	readonly autoEncrypter?: AutoEncrypter;
	/** Those that haven't ended yet. */
	readonly sessions = new Set<ClientSession>();
	readonly serverSessions = new ServerSessionPool(
		() => this.topology?.description.logicalSessionTimeoutMinutes ?? null,
	);
	private connecting?: Promise<void>;
	#opening?: Promise<Topology>;
	/** Aborts when the client is closed. What it reads before it connects ends with that. */
	#end = new AbortController();
	/** For a name that stands for the hosts: which ones they are can change from one connect to the next. */
	readonly #findHosts?: () => Promise<ClientOptions>;

	constructor(connectionString: string, options?: VeltoClientOptions) {
		super();
		// the topology is hidden: it knows the password, and clients get printed
		Object.defineProperty(this, 'topology', { enumerable: false });
		this.options = parseOptions(connectionString, options);
		if (this.options.srvHost) this.#findHosts = () => resolveOptions(connectionString, options);
	}

	/** Waits for a server of the kind that the client reads from, and closes the client if there is none. */
	async connect(): Promise<this> {
		const earlier = this.connecting;
		if (earlier && this.closed) {
			// The client was closed while it connected, which is about to fail.
			await earlier.catch(() => {});
			if (this.connecting === earlier) this.connecting = undefined;
		}
		if (!this.topology) this.connecting ??= this.findServer();
		const { connecting } = this;
		try {
			await connecting;
		} finally {
			if (this.connecting === connecting) this.connecting = undefined;
		}
		return this;
	}

	private async findServer(): Promise<void> {
		const topology = await this.open();
		try {
			const { readPreference = ReadPreference.primary, __skipPingOnConnect } = this.options;
			const operationName = 'connect';
			await topology.selectServer(readPreferenceServerSelector(readPreference), { operationName });
			if (!__skipPingOnConnect) await this.db('admin').command({ ping: 1 }, { readPreference });
		} catch (error) {
			if (this.topology === topology) {
				const wasClosed = this.closed;
				await this.close();
				this.closed = wasClosed; // the next operation may try again
			}
			throw error;
		}
	}

	/** Begins to look for the servers, and waits for none: each operation waits for the one that it needs. */
	async open(): Promise<Topology> {
		if (this.topology) return this.topology;
		this.closed = false;
		this.#opening ??= this.createTopology(this.#end.signal);
		const opening = this.#opening;
		try {
			return await opening;
		} finally {
			if (this.#opening === opening) this.#opening = undefined;
		}
	}

	private async createTopology(signal: AbortSignal): Promise<Topology> {
		if (this.#findHosts) this.options = await this.#findHosts();
		const secureContext = await loadSecureContext(this.options, signal);
		signal.throwIfAborted();
		this.topology = new Topology(this.options, secureContext, this.tell);
		return this.topology;
	}

	/** Ends all sessions and connections. Commands that still run come to their end, unless `force` is given. */
	async close(force = false): Promise<void> {
		this.closed = true;
		this.#end.abort(new VeltoTopologyClosedError('The client was closed while it connected'));
		this.#end = new AbortController();
		this.#opening = undefined;
		const { topology } = this;
		if (!topology) return;
		const signal = AbortSignal.timeout(farewellMS);
		await Promise.all(Array.from(this.sessions, session => session.endSession({ signal })));
		await this.endServerSessions(topology, signal);
		if (this.topology !== topology) return; // closed by another call meanwhile
		this.topology = undefined;
		topology.close(force);
		this.emit('close');
	}

	/** Only a courtesy: the servers end sessions by themselves after a while. */
	private async endServerSessions(topology: Topology, signal: AbortSignal): Promise<void> {
		const commands = this.serverSessions.drain();
		if (!commands.length || !topology.description.hasDataBearingServers) return;
		try {
			const selector = readPreferenceServerSelector(ReadPreference.primaryPreferred);
			const server = await topology.selectServer(selector, { operationName: 'endSessions', signal });
			for (const command of commands) await server.command(adminCommands, command, { signal });
		} catch {}
	}

	db(name: string = this.options.dbName, options?: DbOptions): Db {
		return new Db(this, name, options);
	}

	startSession(options?: ClientSessionOptions): ClientSession {
		const session = new ClientSession(this, options);
		this.sessions.add(session);
		return session;
	}

	/** Runs writes to any collections of the deployment. */
	async bulkWrite(models: ClientBulkWriteModel[], options?: ClientBulkWriteOptions): Promise<ClientBulkWriteResult> {
		return clientBulkWrite(this, models, inherit(inheritable(this.options), options));
	}

	/** Tells of changes in all databases. */
	watch(pipeline?: Document[], options?: ChangeStreamOptions): ChangeStream {
		return new ChangeStream(this.db('admin'), pipeline, options, true);
	}

	/** A listener that fails must not disturb the driver in the middle of its work. */
	private readonly tell: Emit = (name, event) => {
		if (!this.listenerCount(name)) return false;
		try {
			(this as EventEmitter).emit(name, event());
		} catch (error) {
			queueMicrotask(() => {
				throw error;
			});
		}
		return true;
	};
}
