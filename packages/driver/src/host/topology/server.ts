import type { Socket } from 'node:net';
import { type Document, serialize } from '@gannet/bson';
import {
	isNodeShuttingDownError,
	isRetryableWriteCode,
	isStateChangeError,
	VELTODB_ERROR_CODES,
} from '../../error-codes';
import {
	VeltoAPIError,
	VeltoCompatibilityError,
	VeltoError,
	VeltoNetworkError,
	VeltoNetworkTimeoutError,
	VeltoServerError,
	VeltoWriteConcernError,
} from '../../errors';
import { ReadPreference } from '../../read-preference';
import { type ClusterTime, isTransactionCommand, type TopologyType } from '../../topology-constants';
import type { VeltoClientAuthProviders } from '../auth/providers';
import type { BSONOptions } from '../bson-options';
import type { ClientOptions } from '../client-options';
import { Connection, type SendOptions } from '../connection/connection';
import { apiFields, chooseMechanism, handshake } from '../connection/handshake';
import { ConnectionPool } from '../connection/pool';
import { WRITE_UNCONFIRMED } from '../event-names';
import { type Emit, WriteUnconfirmedEvent } from '../events';
import { HostAddress } from '../host-address';
import type { VeltoDBNamespace } from '../namespace';
import type { ClientSession, SessionPlace } from '../session';
import type { TimeoutContext } from '../timeout-context';
import { RawDocument } from '../wire/raw-document';
import { CursorResponse } from '../wire/responses';
import { Monitor } from './monitor';
import { compareTopologyVersions, readTopologyVersion, ServerDescription } from './server-description';

export interface ServerCommandOptions extends BSONOptions, SessionPlace {
	session?: ClientSession;
	readPreference?: ReadPreference;
	timeoutContext?: TimeoutContext;
	signal?: AbortSignal;
	/** Whoever sends it gathers from several answers what hasn't been confirmed. */
	isBatch?: boolean;
	/** The field of a cursor's answer that holds the batch. */
	documentsReturnedIn?: 'firstBatch' | 'nextBatch';
}

/** How to read the answer to a command. */
export type ResponseType<T> = new (reply: RawDocument, documentsReturnedIn?: 'firstBatch' | 'nextBatch') => T;

/** What a server needs of the deployment that it belongs to. */
export interface ServerContext {
	options: ClientOptions;
	providers: VeltoClientAuthProviders;
	emit: Emit;
	connectSocket: (address: HostAddress, signal: AbortSignal) => Promise<Socket>;
	topologyType: () => TopologyType;
	clusterTime: () => ClusterTime | undefined;
	advanceClusterTime: (time: ClusterTime) => void;
	forgetClusterTime: () => void;
	/** Takes what a server or the lack of one tells; gives how long the next check may wait. */
	update: (description: ServerDescription) => number;
}

export class Server {
	readonly pool: ConnectionPool;
	monitor?: Monitor;
	/** Commands under way: of several servers that fit, one with few is chosen. */
	operationCount = 0;
	private readonly closing = new AbortController();

	constructor(
		public description: ServerDescription,
		private readonly context: ServerContext,
	) {
		const { options, emit } = context;
		const { address } = description;
		this.pool = new ConnectionPool(address, options, emit, (id, signal) => this.connect(id, signal));
		if (options.loadBalanced) this.pool.ready();
		else {
			this.monitor = new Monitor({
				address,
				options,
				emit,
				connect: async signal => {
					const socket = await context.connectSocket(this.hostAddress, signal);
					return new Connection('<monitor>', address, socket, options.connectTimeoutMS);
				},
				report: context.update,
				closing: this.closing.signal,
			});
			this.monitor.start();
		}
	}

	/** Read when it is needed: other members name this server, and may name it wrongly. */
	private get hostAddress(): HostAddress {
		return new HostAddress(this.description.address);
	}

	get loadBalanced(): boolean {
		return this.context.options.loadBalanced === true;
	}

	close(force: boolean): void {
		this.closing.abort();
		this.pool.close(force);
	}

	private async connect(id: number, signal: AbortSignal): Promise<Connection> {
		const { options, providers, emit, connectSocket } = this.context;
		const generation = this.pool.generation();
		let connection: Connection | undefined;
		const stop = () => connection?.close(signal.reason);
		signal.addEventListener('abort', stop);
		try {
			const socket = await connectSocket(this.hostAddress, signal);
			const listener = options.monitorCommands ? emit : undefined;
			connection = new Connection(id, this.description.address, socket, options.connectTimeoutMS, listener);
			connection.generation = generation;
			await handshake(connection, this.hostAddress, options, providers);
			connection.throwIfClosed(); // a connection that is over before its first command would only be opened again
			if (connection.serviceId) connection.generation = this.pool.generation(connection.serviceId);
			return connection;
		} catch (error) {
			connection?.close(error);
			if (error instanceof VeltoError) {
				error.addErrorLabel('HandshakeError');
				// nothing has been sent but the greeting, so every operation may be tried again
				if (error instanceof VeltoNetworkError) error.addErrorLabel('PoolRequestedRetry');
				this.examine(error, connection ?? { generation });
			}
			throw error;
		} finally {
			signal.removeEventListener('abort', stop);
		}
	}

	/** Runs a command on a connection of the pool, or on the one that the session holds. */
	async command<T = Document>(
		ns: VeltoDBNamespace,
		command: Document,
		options: ServerCommandOptions,
		responseType?: ResponseType<T>,
	): Promise<T> {
		const { session } = options;
		const { pool } = this;
		let connection = session?.pinnedConnection;
		/** Whoever holds it gives it back, perhaps before the command has come to its end here. */
		let isHeldBySession = connection !== undefined;
		const hold = (connection: Connection) => {
			if (!this.loadBalanced || !session || session.pinnedConnection) return;
			session.pin(connection, pool);
			isHeldBySession = true;
		};
		this.operationCount++;
		try {
			connection ??= await this.checkOut(command, options);
			if (session?.inTransaction()) hold(connection);
			const reply = await this.run(connection, ns, command, options);
			if (!responseType) return (reply?.decode(options) ?? { ok: 1 }) as T;
			const response = new responseType(reply ?? unanswered(), options.documentsReturnedIn);
			if (response instanceof CursorResponse && response.id.value) hold(connection);
			return response;
		} finally {
			this.operationCount--;
			if (connection && !isHeldBySession) pool.checkIn(connection);
		}
	}

	private async checkOut(command: Document, options: ServerCommandOptions): Promise<Connection> {
		try {
			return await this.pool.checkOut(options.timeoutContext?.checkOutLimitMS ?? 0, options.signal);
		} catch (error) {
			if (error instanceof VeltoError) this.label(error, command, options);
			throw error;
		}
	}

	private async run(
		connection: Connection,
		{ db }: VeltoDBNamespace,
		command: Document,
		options: ServerCommandOptions,
	): Promise<RawDocument | undefined> {
		const { timeoutContext, signal, serializeFunctions, ignoreUndefined } = options;
		const socketTimeoutMS = timeoutContext?.answerLimitMS;
		const prepared = this.prepare(connection, command, options);
		const session = prepared.lsid && options.session;
		const sending: SendOptions = { serializeFunctions, ignoreUndefined, signal, socketTimeoutMS };
		if (command.writeConcern?.w === 0) sending.moreToCome = plainWrites.has(Object.keys(command)[0] as string);
		let reply: RawDocument | undefined;
		try {
			reply = await connection.send(db, prepared, sending);
			if (reply?.number('code') === VELTODB_ERROR_CODES.ReauthenticationRequired) {
				await this.authenticateAgain(connection);
				reply = await connection.send(db, prepared, sending);
			}
			if (reply?.number('code') === VELTODB_ERROR_CODES.KeyNotFound && prepared.$clusterTime) {
				this.forgetTime(prepared, options.session);
				reply = await connection.send(db, prepared, sending);
			}
			session?.observe(reply, this.readClusterTime(reply));
			const error = reply && failureIn(reply);
			if (error) throw error;
			return reply;
		} catch (error) {
			if (!(error instanceof VeltoServerError)) session?.lost();
			if (error instanceof VeltoError) {
				this.label(error, prepared, options);
				this.examine(error, connection, reply);
			}
			if (error instanceof VeltoWriteConcernError && isFinal(error, prepared, options)) {
				const isHeard = this.context.emit(WRITE_UNCONFIRMED, () => new WriteUnconfirmedEvent(error));
				if (isHeard) return reply;
			}
			throw timeoutContext?.explain(error) ?? error;
		}
	}

	/** Adds to a command what ties it to the session, the deployment's time and the wished servers. */
	private prepare(connection: Connection, command: Document, options: ServerCommandOptions): Document {
		const { session, readPreference, timeoutContext } = options;
		const { hello } = connection;
		const prepared: Document = Object.assign({}, command, apiFields(this.context.options.serverApi));
		const maxTimeMS = timeoutContext?.maxTimeMS(this.description.minRoundTripTime);
		if (maxTimeMS !== undefined && !command.getMore) prepared.maxTimeMS = maxTimeMS;
		const isUnacknowledged = command.writeConcern?.w === 0;
		if (session?.explicit && isUnacknowledged) {
			throw new VeltoAPIError('A write that asks for no answer can’t be part of a session');
		}
		const hasSessions = hello.logicalSessionTimeoutMinutes != null || this.loadBalanced;
		if (session?.explicit && !hasSessions) {
			throw new VeltoCompatibilityError('The server has no sessions');
		}
		if (session && hasSessions && !isUnacknowledged) {
			session.decorate(prepared, options);
			session.lastServer = this.description;
			if (session.inTransaction() && this.description.type === 'Veltos')
				session.pinnedAddress = this.description.address;
		}
		const clusterTime = latest(this.context.clusterTime(), session?.clusterTime);
		if (clusterTime) prepared.$clusterTime = clusterTime;
		const wished = readPreference && this.readPreferenceFor(readPreference);
		if (wished) prepared.$readPreference = wished.toJSON();
		return prepared;
	}

	/** The one server that a client speaks to directly has to answer even when it is no primary. */
	private readPreferenceFor(wished: ReadPreference): ReadPreference | undefined {
		const { type } = this.description;
		if (this.context.topologyType() === 'Single' && type !== 'Veltos') {
			if (type === 'Standalone') return undefined;
			return wished.mode === 'primary' ? ReadPreference.primaryPreferred : wished;
		}
		return wished.mode === 'primary' ? undefined : wished;
	}

	/** The deployment's time as the reply tells it; the one that is known already when it says nothing newer. */
	private readClusterTime(reply: RawDocument | undefined): ClusterTime | undefined {
		const offered = reply?.document('$clusterTime');
		const time = offered?.timestamp('clusterTime');
		if (!offered || !time) return undefined;
		const known = this.context.clusterTime();
		if (known && time.toBigInt() <= known.clusterTime.toBigInt()) return known;
		const newer = offered.decode() as ClusterTime;
		this.context.advanceClusterTime(newer);
		return newer;
	}

	/** Forgets the time of a deployment that was set up anew: it lacks the keys that have signed it, and refuses it. */
	private forgetTime(command: Document, session: ClientSession | undefined): void {
		this.context.forgetClusterTime();
		session?.forgetTime();
		delete command.$clusterTime;
		if (!command.readConcern) return;
		const { afterClusterTime, ...readConcern } = command.readConcern;
		command.readConcern = readConcern;
	}

	private async authenticateAgain(connection: Connection): Promise<void> {
		const { options, providers } = this.context;
		const { credentials } = options;
		if (!credentials) return;
		const context = { connection, credentials, options: { hostAddress: this.hostAddress }, reauthenticating: true };
		const mechanism = chooseMechanism(credentials, connection.hello);
		await providers.getOrCreateProvider(mechanism, credentials).auth(context);
	}

	/** Says what may be done about a failure where the server doesn't say it itself. */
	private label(error: VeltoError, command: Document, { session, willRetryWrite }: ServerCommandOptions): void {
		const isNetworkError = error instanceof VeltoNetworkError;
		const isCommit = Boolean(command.commitTransaction);
		if (session?.inTransaction() && isNetworkError) error.addErrorLabel('TransientTransactionError');
		if (willRetryWrite || isTransactionCommand(command)) {
			const isOldServer = this.description.maxWireVersion < 9;
			if (isNetworkError || (isOldServer && isRetryableWriteCode(error.code)))
				error.addErrorLabel('RetryableWriteError');
		}
		if (isCommit && (error.hasErrorLabel('RetryableWriteError') || isUnsureCommit(error))) {
			error.addErrorLabel('UnknownTransactionCommitResult');
		}
		if (error.hasErrorLabel('TransientTransactionError')) session?.unpin({ force: true });
	}

	/** Draws from a failure what it says about the server's state. */
	private examine(
		error: VeltoError,
		{ generation, serviceId }: Pick<Connection, 'generation' | 'serviceId'>,
		reply?: RawDocument,
	): void {
		const { address, topologyVersion } = this.description;
		if (generation !== this.pool.generation(serviceId)) return; // the error tells of a state that is known to be over
		if (this.loadBalanced && !serviceId) return; // nobody knows which server behind the load balancer it was
		if (error instanceof VeltoNetworkError) {
			// The command may only be slow, or a working server let nobody else in: the monitor finds out whether it is silent.
			if (error instanceof VeltoNetworkTimeoutError) return;
			if (this.loadBalanced) this.pool.clear(error, { serviceId });
			else this.context.update(new ServerDescription(address, undefined, { error }));
		} else if (isStateChangeError(error)) {
			const offered = readTopologyVersion(reply?.document('topologyVersion')?.decode());
			if (offered && compareTopologyVersions(topologyVersion, offered) >= 0) return;
			if (isNodeShuttingDownError(error)) this.pool.clear(error, { serviceId });
			if (this.loadBalanced) return;
			this.context.update(new ServerDescription(address, undefined, { error, topologyVersion: offered }));
		} else return;
		this.monitor?.distrust();
	}
}

/** These can do without an answer. Whoever creates an index, or changes a document to get it, has to know what came of it. */
const plainWrites: ReadonlySet<string> = new Set(['insert', 'update', 'delete', 'bulkWrite']);

/** What a write that asks for no answer has in place of one. */
const unanswered = () => new RawDocument(serialize({ ok: 1, cursor: { id: 0, firstBatch: [] } }));

function failureIn(reply: RawDocument): VeltoServerError | undefined {
	if (!reply.number('ok')) return new VeltoServerError(reply.decode());
	// a write that has failed can't lack in durability: its own error counts
	const isWritten = reply.has('writeConcernError') && !reply.has('writeErrors');
	return isWritten ? new VeltoWriteConcernError(reply.decode()) : undefined;
}

/** Whether nothing else will become of a write that isn't confirmed. */
const isFinal = (
	error: VeltoWriteConcernError,
	command: Document,
	{ isBatch, hasAttemptsLeft }: ServerCommandOptions,
): boolean =>
	!isBatch && !isTransactionCommand(command) && !(hasAttemptsLeft && error.hasErrorLabel('RetryableWriteError'));

function latest(a: ClusterTime | undefined, b: ClusterTime | undefined): ClusterTime | undefined {
	if (!a || !b) return a ?? b;
	return a.clusterTime.toBigInt() > b.clusterTime.toBigInt() ? a : b;
}

const { MaxTimeMSExpired, UnknownReplWriteConcern, UnsatisfiableWriteConcern } = VELTODB_ERROR_CODES;
/** Whether a failed commit may have succeeded all the same. */
const isUnsureCommit = (error: VeltoError) =>
	error.code === MaxTimeMSExpired ||
	(error instanceof VeltoWriteConcernError &&
		error.code !== UnknownReplWriteConcern &&
		error.code !== UnsatisfiableWriteConcern);
