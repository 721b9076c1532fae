import { type Document, Long, type Timestamp, type UUID } from '@gannet/bson';
import { isRetryableWriteError } from '../error-codes';
import {
	VeltoError,
	VeltoExpiredSessionError,
	VeltoInvalidArgumentError,
	VeltoServerSelectionError,
	VeltoTopologyClosedError,
	VeltoTransactionError,
} from '../errors';
import { ReadPreference } from '../read-preference';
import { _advanceClusterTime, type ClusterTime, isTransactionCommand } from '../topology-constants';
import { noteEffect, noteRepetition } from '../write-effect';
import type { VeltoClient } from './client';
import type { Connection } from './connection/connection';
import type { ConnectionPool } from './connection/pool';
import { executeOperation } from './execute-operation';
import { adminCommands } from './namespace';
import { RunAdminCommandOperation } from './operations/run-command';
import type { ServerSession } from './server-session';
import type { ServerDescription } from './topology/server-description';
import { sameServerSelector } from './topology/server-selection';
import { Transaction, type TransactionOptions } from './transaction';
import type { RawDocument } from './wire/raw-document';

export interface ClientSessionOptions {
	/** Reads see what the session has written before; true unless given. */
	causalConsistency?: boolean;
	/** All reads see the data of one moment. */
	snapshot?: boolean;
	defaultTransactionOptions?: TransactionOptions;
	defaultTimeoutMS?: number;
	/** The operation or cursor that has started the session for itself, and ends it. */
	owner?: symbol | object;
	explicit?: boolean;
}

/** The state of its session when an operation began: it may have changed by the time when the operation is sent. */
export interface SessionPlace {
	/** The server will recognise a repetition of this write by its number. */
	willRetryWrite?: boolean;
	txnNumber?: number;
	/** It will be repeated if it fails in a way that allows it. */
	hasAttemptsLeft?: boolean;
	transaction?: Transaction;
}

/** Reads that may ask for a state of the data. */
const withReadConcern: ReadonlySet<string> = new Set(['aggregate', 'count', 'distinct', 'find']);
/** How long `withTransaction` goes on trying. */
const defaultRetryMS = 120_000;

export class ClientSession {
	readonly owner?: symbol | object;
	readonly explicit: boolean;
	readonly causalConsistency: boolean;
	readonly snapshotEnabled: boolean;
	readonly defaultTransactionOptions: TransactionOptions;
	readonly defaultTimeoutMS?: number;
	hasEnded = false;
	clusterTime?: ClusterTime;
	operationTime?: Timestamp;
	transaction = new Transaction();
	/** The router that carries the transaction. */
	pinnedAddress?: string;
	/** Where the last command went. */
	lastServer?: ServerDescription;
	/** The connection that is kept, as a load balancer would take the next one to another server. */
	private pinned?: { connection: Connection; pool: ConnectionPool };
	private snapshotTime?: Timestamp;
	private serverSession?: ServerSession;
	/** Commands that a server still works on. */
	private running = 0;

	constructor(
		readonly client: VeltoClient,
		options: ClientSessionOptions = {},
	) {
		if (options.snapshot && options.causalConsistency) {
			throw new VeltoInvalidArgumentError('A session that reads from a snapshot can’t be causally consistent');
		}
		this.owner = options.owner;
		this.explicit = options.explicit ?? true;
		this.snapshotEnabled = options.snapshot ?? false;
		this.causalConsistency = options.causalConsistency ?? (this.explicit && !this.snapshotEnabled);
		this.defaultTransactionOptions = options.defaultTransactionOptions ?? {};
		this.defaultTimeoutMS = options.defaultTimeoutMS;
	}

	/** By this the servers know the session, also after its end. */
	get id(): { id: UUID } {
		return this.acquire().id;
	}

	private acquire(): ServerSession {
		this.serverSession ??= this.client.serverSessions.acquire();
		return this.serverSession;
	}

	get isPinned(): boolean {
		return this.pinnedAddress !== undefined || this.pinned !== undefined;
	}

	get pinnedConnection(): Connection | undefined {
		return this.pinned?.connection;
	}

	pin(connection: Connection, pool: ConnectionPool): void {
		this.pinned = { connection, pool };
	}

	/** Lets the next command go to any server again. An open transaction keeps its place unless `force` is given. */
	unpin({ force, forceClear }: { force?: boolean; forceClear?: boolean } = {}): void {
		if (this.inTransaction() && !force) return;
		this.pinnedAddress = undefined;
		const { pinned } = this;
		if (!pinned) return;
		this.pinned = undefined;
		const { connection, pool } = pinned;
		if (forceClear)
			pool.clear(new Error('A connection in use by a session failed'), { serviceId: connection.serviceId });
		pool.checkIn(connection);
	}

	incrementTransactionNumber(): number {
		return ++this.acquire().txnNumber;
	}

	advanceClusterTime(time: ClusterTime): void {
		if (time?.clusterTime?._bsontype !== 'Timestamp') {
			throw new VeltoInvalidArgumentError('A cluster time is a record whose clusterTime is a Timestamp');
		}
		_advanceClusterTime(this, time);
	}

	advanceOperationTime(time: Timestamp): void {
		if (!this.operationTime || time.toBigInt() > this.operationTime.toBigInt()) this.operationTime = time;
	}

	forgetTime(): void {
		this.clusterTime = undefined;
		this.operationTime = undefined;
	}

	/** Writes into a command what ties it to this session. */
	decorate(command: Document, { willRetryWrite, txnNumber, transaction }: SessionPlace): void {
		if (this.hasEnded && !isTransactionCommand(command)) {
			if (this.client.closed) throw new VeltoTopologyClosedError('The client was closed');
			// Sessions are ended to cancel what they do, so what wasn't sent by then must not be done later.
			throw new VeltoExpiredSessionError('The session ended before the operation was sent');
		}
		if (transaction && !(transaction === this.transaction && transaction.isActive)) {
			// Outside of the transaction that it was meant for, a write would be stored at once.
			throw new VeltoTransactionError('The transaction ended before the operation was sent');
		}
		const serverSession = this.acquire();
		serverSession.lastUse = performance.now();
		this.running++;
		command.lsid = serverSession.id;
		if (this.transaction.state !== 'NO_TRANSACTION') {
			this.decorateInTransaction(command, serverSession);
			return;
		}
		if (willRetryWrite && txnNumber) command.txnNumber = Long.fromNumber(txnNumber);
		if (!withReadConcern.has(Object.keys(command)[0] as string)) return;
		if (this.snapshotEnabled) {
			command.readConcern = { level: 'snapshot', ...(this.snapshotTime && { atClusterTime: this.snapshotTime }) };
		} else if (this.causalConsistency && this.operationTime) {
			command.readConcern = { ...command.readConcern, ...this.afterClusterTime() };
		}
	}

	/** What begins now has nothing to do with a transaction that is over. */
	leaveEndedTransaction(): void {
		const { transaction } = this;
		if (transaction.isActive) return;
		if (transaction.isCommitted) this.unpin();
		transaction.transition('NO_TRANSACTION');
	}

	private decorateInTransaction(command: Document, { txnNumber }: ServerSession): void {
		const { transaction } = this;
		command.txnNumber = Long.fromNumber(txnNumber);
		command.autocommit = false;
		if (isTransactionCommand(command)) return;
		delete command.readConcern;
		delete command.writeConcern;
		if (transaction.isStarting) {
			transaction.transition('TRANSACTION_IN_PROGRESS');
			command.startTransaction = true;
			const readConcern = { ...transaction.readConcern?.toJSON(), ...this.afterClusterTime() };
			if (Object.keys(readConcern).length) command.readConcern = readConcern;
		}
	}

	private afterClusterTime(): Document | undefined {
		return this.causalConsistency && this.operationTime ? { afterClusterTime: this.operationTime } : undefined;
	}

	/** Takes over what a reply tells of the deployment's time and of the transaction. */
	observe(reply: RawDocument | undefined, clusterTime: ClusterTime | undefined): void {
		this.running--;
		if (clusterTime) _advanceClusterTime(this, clusterTime);
		const operationTime = reply?.timestamp('operationTime');
		if (operationTime) this.advanceOperationTime(operationTime);
		if (this.snapshotEnabled) {
			this.snapshotTime ??= reply?.document('cursor')?.timestamp('atClusterTime') ?? reply?.timestamp('atClusterTime');
		}
		if (this.inTransaction()) {
			const recoveryToken = reply?.document('recoveryToken');
			if (recoveryToken) this.transaction.recoveryToken = recoveryToken.decode();
		}
	}

	/** A command got no answer: nobody knows what the server still does. */
	lost(): void {
		this.running--;
		if (this.serverSession) this.serverSession.isDirty = true;
	}

	/** Gives up an open transaction, which would keep its documents from others; `signal` ends the wait for that. */
	async endSession({ signal }: { signal?: AbortSignal } = {}): Promise<void> {
		if (this.hasEnded) return;
		this.hasEnded = true; // set first: a write that begins while the transaction is given up would stay
		try {
			if (this.inTransaction()) await this.giveUpTransaction(signal);
		} finally {
			this.release();
		}
	}

	private release(): void {
		this.client.sessions.delete(this);
		this.unpin({ force: true });
		if (!this.serverSession) return;
		// the server's session isn't used again while something runs in it: to kill that by its id would end others, too
		if (this.running) this.serverSession.isDirty = true;
		this.client.serverSessions.release(this.serverSession);
	}

	/** Stops what a server still does for the session, also after its end. The other servers know nothing of it. */
	async kill(): Promise<void> {
		const { lastServer, serverSession, running } = this;
		if (!lastServer || !serverSession || !(running || serverSession.isDirty)) return;
		serverSession.isDirty = true; // nobody else gets it
		const { topology } = this.client;
		if (!topology) throw new VeltoTopologyClosedError('The client was closed');
		const server = await topology.selectServer(sameServerSelector(lastServer), { operationName: 'killSessions' });
		await server.command(adminCommands, { killSessions: [serverSession.id] }, {});
	}

	inTransaction(): boolean {
		return this.transaction.isActive;
	}

	startTransaction(options: TransactionOptions = {}): void {
		this.checkOpen();
		if (this.snapshotEnabled) {
			throw new VeltoTransactionError('A session that reads from a snapshot has no transactions');
		}
		if (this.inTransaction()) throw new VeltoTransactionError('The session is in a transaction already');
		this.unpin();
		const { readConcern, writeConcern } = this.client.options;
		this.transaction = new Transaction({
			readConcern,
			// plain writes may go without an answer, a transaction can't
			writeConcern: writeConcern?.w === 0 ? undefined : writeConcern,
			...this.defaultTransactionOptions,
			...options,
		});
		this.transaction.transition('STARTING_TRANSACTION');
		this.incrementTransactionNumber();
	}

	async commitTransaction(): Promise<void> {
		this.checkOpen();
		const { transaction } = this;
		switch (transaction.state) {
			case 'NO_TRANSACTION':
				throw new VeltoTransactionError('The session has no transaction');
			case 'TRANSACTION_ABORTED':
				throw new VeltoTransactionError('The transaction was aborted and can’t be committed any more');
			case 'STARTING_TRANSACTION':
			case 'TRANSACTION_COMMITTED_EMPTY':
				transaction.transition('TRANSACTION_COMMITTED_EMPTY');
				return;
		}
		const isRepeated = transaction.state === 'TRANSACTION_COMMITTED';
		transaction.transition('TRANSACTION_COMMITTED');
		const { maxCommitTimeMS } = transaction;
		const writeConcern = transaction.writeConcern?.toJSON();
		const commit = async (mustSpread: boolean) => {
			try {
				await this.endTransaction(
					{ commitTransaction: 1, ...(maxCommitTimeMS !== undefined && { maxTimeMS: maxCommitTimeMS }) },
					mustSpread ? { wtimeout: 10_000, ...writeConcern, w: 'majority' } : writeConcern,
				);
			} catch (error) {
				// Also when its time was over: the server may go on with it.
				const isUnsure = error instanceof VeltoError && error.hasErrorLabel('UnknownTransactionCommitResult');
				if (isUnsure) Object.assign(error, { effect: 'unsure' });
				if (error instanceof VeltoServerSelectionError) error.addErrorLabel('UnknownTransactionCommitResult');
				noteEffect(error as Error);
				if (mustSpread) noteRepetition(error as Error);
				throw error;
			}
		};
		try {
			await commit(isRepeated);
		} catch (error) {
			if (!(error instanceof VeltoError) || !isRetryableWriteError(error)) throw error;
			this.unpin({ force: true });
			// the second commit asks for a majority: the first may have succeeded on a server that is gone
			await commit(true);
		}
	}

	async abortTransaction(): Promise<void> {
		this.checkOpen();
		await this.giveUpTransaction();
	}

	private async giveUpTransaction(signal?: AbortSignal): Promise<void> {
		const { transaction } = this;
		switch (transaction.state) {
			case 'NO_TRANSACTION':
				throw new VeltoTransactionError('The session has no transaction');
			case 'STARTING_TRANSACTION':
				transaction.transition('TRANSACTION_ABORTED');
				return;
			case 'TRANSACTION_ABORTED':
				throw new VeltoTransactionError('The transaction was aborted already');
			case 'TRANSACTION_COMMITTED':
			case 'TRANSACTION_COMMITTED_EMPTY':
				throw new VeltoTransactionError('The transaction was committed and can’t be aborted any more');
		}
		transaction.transition('TRANSACTION_ABORTED');
		const abort = () => this.endTransaction({ abortTransaction: 1 }, transaction.writeConcern?.toJSON(), signal);
		try {
			await abort().catch(error => {
				if (!(error instanceof VeltoError) || !isRetryableWriteError(error)) return;
				this.unpin({ force: true });
				return abort();
			});
		} catch {
			// the server drops a transaction that nobody commits
		} finally {
			this.unpin({ force: true });
		}
	}

	private async endTransaction(command: Document, writeConcern?: Document, signal?: AbortSignal): Promise<void> {
		const { recoveryToken } = this.transaction;
		const operation = new RunAdminCommandOperation(
			{ ...command, ...(writeConcern && { writeConcern }), ...(recoveryToken && { recoveryToken }) },
			{ session: this, readPreference: ReadPreference.primary, signal },
		);
		operation.bypassPinningCheck = true;
		await executeOperation(this.client, operation);
	}

	/**
	 * Runs the callback in a transaction and commits it, as often as the server allows another try. A callback that commits
	 * or aborts itself has the last word.
	 */
	async withTransaction<T>(run: (session: ClientSession) => Promise<T>, options: TransactionOptions = {}): Promise<T> {
		const deadline = performance.now() + (options.timeoutMS ?? options.maxTimeMS ?? defaultRetryMS);
		const isInTime = () => performance.now() < deadline;
		while (true) {
			this.startTransaction(options);
			let result: T;
			try {
				result = await run(this);
			} catch (error) {
				if (this.inTransaction() && !this.hasEnded) await this.abortTransaction();
				if (error instanceof VeltoError && error.hasErrorLabel('TransientTransactionError') && isInTime()) continue;
				throw error;
			}
			if (!this.inTransaction()) return result;
			if (await this.commitInTime(isInTime)) return result;
		}
	}

	/** False when the whole transaction has to be run again. */
	private async commitInTime(isInTime: () => boolean): Promise<boolean> {
		while (true) {
			try {
				await this.commitTransaction();
				return true;
			} catch (error) {
				if (!(error instanceof VeltoError) || !isInTime() || error.codeName === 'MaxTimeMSExpired') throw error;
				// what may have been committed is committed again, and never run again
				if (error.hasErrorLabel('UnknownTransactionCommitResult')) continue;
				if (error.hasErrorLabel('TransientTransactionError')) return false;
				throw error;
			}
		}
	}

	private checkOpen(): void {
		if (this.hasEnded) throw new VeltoExpiredSessionError('Cannot use a session that has ended');
	}
}
