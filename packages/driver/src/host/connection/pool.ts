import { setMaxListeners } from 'node:events';
import type { ObjectId } from '@gannet/bson';
import { VeltoNetworkError, VeltoOperationTimeoutError, VeltoTopologyClosedError } from '../../errors';
import type { ClientOptions } from '../client-options';
import * as names from '../event-names';
import * as events from '../events';
import type { Connection } from './connection';

interface Waiter {
	resolve: (connection: Connection) => void;
	reject: (error: unknown) => void;
}

/** Links come from strangers: one that asks for millions would keep this process busy, and use up the server's connections. */
const mostKeptReady = 100;

type Connect = (id: number, signal: AbortSignal) => Promise<Connection>;

/** The open connections to one server: each command borrows one. */
export class ConnectionPool {
	/** Connections that nobody uses now. The one that was used last is borrowed first, so that superfluous ones grow old. */
	private readonly idle: Connection[] = [];
	private readonly borrowed = new Set<Connection>();
	private readonly waiters: Waiter[] = [];
	private connecting = 0;
	private lastId = 0;
	/** Connections opened before the last `clear` aren't used any more; counted for each service behind a load balancer. */
	private readonly generations = new Map<string | undefined, number>();
	private state: 'paused' | 'ready' | 'closed' = 'paused';
	private upkeep?: NodeJS.Timeout;
	/** Ends the connecting that a `clear` or `close` has made useless. */
	private opening = new AbortController();

	constructor(
		readonly address: string,
		private readonly options: ClientOptions,
		private readonly emit: events.Emit,
		private readonly connect: Connect,
	) {
		emit(names.CONNECTION_POOL_CREATED, () => new events.ConnectionPoolCreatedEvent(address));
	}

	generation(serviceId?: ObjectId): number {
		return this.generations.get(serviceId?.toHexString()) ?? 0;
	}

	/** The server can be reached, as far as is known. */
	ready(): void {
		if (this.state !== 'paused') return;
		this.state = 'ready';
		this.emit(names.CONNECTION_POOL_READY, () => new events.ConnectionPoolReadyEvent(this.address));
		const { minPoolSize, maxIdleTimeMS } = this.options;
		if (!minPoolSize && !maxIdleTimeMS) return;
		this.upkeep = setInterval(() => this.keepUp(), 1000).unref();
		this.keepUp();
	}

	/**
	 * Nothing that is open now will be used again; who waits for a connection turns to another server. With `interrupt`
	 * commands under way fail too: their answers will never come.
	 */
	clear(cause: Error, { serviceId, interrupt }: { serviceId?: ObjectId; interrupt?: boolean } = {}): void {
		if (this.state === 'closed') return;
		// A pool that was paused before may still have commands under way.
		if (interrupt) this.interrupt(cause);
		const key = serviceId?.toHexString();
		this.generations.set(key, this.generation(serviceId) + 1);
		if (!serviceId) {
			if (this.state === 'paused') return;
			this.state = 'paused';
			clearInterval(this.upkeep);
			this.opening.abort(this.clearedError(cause));
			this.opening = new AbortController();
		}
		this.emit(names.CONNECTION_POOL_CLEARED, () => new events.ConnectionPoolClearedEvent(this.address, serviceId));
		for (const connection of this.idle.splice(0)) {
			if (this.isStale(connection)) this.end(connection, 'stale');
			else this.idle.push(connection);
		}
		if (serviceId) return;
		// One caller gets the reason itself: the connection that failed was being opened for it.
		if (cause instanceof VeltoNetworkError && cause.hasErrorLabel('HandshakeError'))
			this.waiters.shift()?.reject(cause);
		for (const waiter of this.waiters.splice(0)) waiter.reject(this.pausedError(cause));
	}

	/** Lends none of the connections that are open now any more, and gives the generation of those that follow. */
	renew(): number {
		const generation = this.generation() + 1;
		this.generations.set(undefined, generation);
		return generation;
	}

	/** Ends the commands under way, or only those on connections before a generation. */
	interrupt(cause: Error, before = Number.POSITIVE_INFINITY): void {
		for (const connection of this.borrowed)
			if (connection.generation < before) connection.close(this.clearedError(cause));
	}

	/** Ends the connections that wait here, and those in use too with `force`; the others end when they come back. */
	close(force: boolean): void {
		if (this.state === 'closed') return;
		this.state = 'closed';
		clearInterval(this.upkeep);
		const error = new VeltoTopologyClosedError('The client was closed');
		this.opening.abort(error);
		for (const waiter of this.waiters.splice(0)) waiter.reject(error);
		for (const connection of this.idle.splice(0)) this.end(connection, 'poolClosed');
		if (force) for (const connection of this.borrowed) connection.close();
		this.emit(names.CONNECTION_POOL_CLOSED, () => new events.ConnectionPoolClosedEvent(this.address));
	}

	async checkOut(limitMS: number, signal?: AbortSignal): Promise<Connection> {
		const { address, emit } = this;
		emit(names.CONNECTION_CHECK_OUT_STARTED, () => new events.ConnectionCheckOutStartedEvent(address));
		try {
			signal?.throwIfAborted();
			if (this.state === 'closed') throw this.opening.signal.reason;
			if (this.state === 'paused') throw this.pausedError();
			const connection = (!this.waiters.length && this.takeIdle()) || (await this.wait(limitMS, signal));
			this.borrowed.add(connection);
			emit(names.CONNECTION_CHECKED_OUT, () => new events.ConnectionCheckedOutEvent(address, connection.id as number));
			return connection;
		} catch (error) {
			const reason =
				this.state === 'closed'
					? 'poolClosed'
					: error instanceof VeltoOperationTimeoutError
						? 'timeout'
						: 'connectionError';
			emit(
				names.CONNECTION_CHECK_OUT_FAILED,
				() => new events.ConnectionCheckOutFailedEvent(address, reason, error as Error),
			);
			throw error;
		}
	}

	checkIn(connection: Connection): void {
		this.borrowed.delete(connection);
		this.emit(
			names.CONNECTION_CHECKED_IN,
			() => new events.ConnectionCheckedInEvent(this.address, connection.id as number),
		);
		connection.lastUsed = performance.now();
		if (this.state === 'closed') this.end(connection, 'poolClosed');
		// a busy connection ends: the answer that it still waits for would reach the next borrower
		else if (connection.closed || connection.isBusy) this.end(connection, 'error');
		else if (this.isStale(connection)) this.end(connection, 'stale');
		else this.idle.push(connection);
		this.serve();
	}

	private wait(limitMS: number, signal?: AbortSignal): Promise<Connection> {
		return new Promise((resolve, reject) => {
			let timer: NodeJS.Timeout | undefined;
			const stop = (error: unknown) => {
				const position = this.waiters.indexOf(waiter);
				if (position !== -1) this.waiters.splice(position, 1);
				waiter.reject(error);
			};
			const abort = () => stop(signal?.reason);
			const settled = () => {
				clearTimeout(timer);
				signal?.removeEventListener('abort', abort);
			};
			const waiter: Waiter = {
				resolve: connection => {
					settled();
					resolve(connection);
				},
				reject: error => {
					settled();
					reject(error);
				},
			};
			if (limitMS) {
				const message = `Timed out after ${Math.round(limitMS)} ms while waiting for a connection to ${this.address}`;
				timer = setTimeout(() => stop(new VeltoOperationTimeoutError(message)), limitMS);
			}
			signal?.addEventListener('abort', abort, { once: true });
			this.waiters.push(waiter);
			this.serve();
		});
	}

	/** Hands out what is there, and opens as many connections as are missing and allowed. */
	private serve(): void {
		while (this.waiters.length) {
			const connection = this.takeIdle();
			if (!connection) break;
			this.borrowed.add(connection);
			this.waiters.shift()?.resolve(connection);
		}
		while (this.connecting < this.waiters.length && this.mayOpen()) this.open();
	}

	private mayOpen(): boolean {
		const { maxPoolSize, maxConnecting } = this.options;
		const count = this.idle.length + this.borrowed.size + this.connecting;
		return this.state === 'ready' && this.connecting < maxConnecting && (!maxPoolSize || count < maxPoolSize);
	}

	private async open(): Promise<void> {
		const id = ++this.lastId;
		const { address, emit } = this;
		this.connecting++;
		setMaxListeners(0, this.opening.signal); // each connection that is being made listens
		emit(names.CONNECTION_CREATED, () => new events.ConnectionCreatedEvent(address, id));
		try {
			const connection = await this.connect(id, this.opening.signal);
			this.connecting--;
			if (this.state === 'closed' || this.isStale(connection)) return this.end(connection, 'stale');
			emit(names.CONNECTION_READY, () => new events.ConnectionReadyEvent(address, id));
			this.idle.push(connection);
		} catch (error) {
			this.connecting--;
			emit(names.CONNECTION_CLOSED, () => new events.ConnectionClosedEvent(address, id, 'error'));
			this.waiters.shift()?.reject(error);
		} finally {
			this.serve();
		}
	}

	private takeIdle(): Connection | undefined {
		for (let connection = this.idle.pop(); connection; connection = this.idle.pop()) {
			if (connection.closed) this.end(connection, 'error');
			else if (this.isStale(connection)) this.end(connection, 'stale');
			else if (this.isTooOld(connection)) this.end(connection, 'idle');
			else return connection;
		}
		return undefined;
	}

	private isStale({ generation, serviceId }: Connection): boolean {
		return generation !== this.generation(serviceId);
	}

	private isTooOld({ lastUsed }: Connection): boolean {
		const { maxIdleTimeMS } = this.options;
		return maxIdleTimeMS > 0 && performance.now() - lastUsed > maxIdleTimeMS;
	}

	private end(connection: Connection, reason: events.ConnectionClosedEvent['reason']): void {
		connection.close();
		this.emit(
			names.CONNECTION_CLOSED,
			() => new events.ConnectionClosedEvent(this.address, connection.id as number, reason),
		);
	}

	/** Ends connections that nobody has needed for long, and keeps as many open as the options want, within reason. */
	private keepUp(): void {
		for (const connection of this.idle.splice(0)) {
			if (this.isTooOld(connection)) this.end(connection, 'idle');
			else this.idle.push(connection);
		}
		const count = () => this.idle.length + this.borrowed.size + this.connecting;
		const wanted = Math.min(this.options.minPoolSize, mostKeptReady);
		while (count() < wanted && this.mayOpen()) this.open();
	}

	private clearedError(cause?: Error): VeltoNetworkError {
		const message = `The connections to ${this.address} were given up after a failure`;
		return new VeltoNetworkError(cause ? `${message}: ${cause.message}` : message, { cause });
	}

	/** The operation hasn't reached the server and may be tried again, also when it writes. */
	private pausedError(cause?: Error): VeltoNetworkError {
		const error = this.clearedError(cause);
		error.addErrorLabel('PoolRequestedRetry');
		return error;
	}
}
