/*
 * Wraps one call of a connect function so that the caller can give up on it at any moment. The
 * public connect races the private one against the abort signal, so a cancel answers at once while
 * the private one runs on and disconnects a service that arrives late. The signal is also the
 * closed state, which makes an attempt useless for another connect once it is cancelled.
 */
import type { ConnectionOptions } from '@gannet/connection-info';
import type { DataService } from '@gannet/data-service-types';
import { isCancelError, raceWithAbort } from '@gannet/gannet-utils';
import type { ProxyOptions } from '@gannet/ridgeline-proxy-support';
import type { LogWriter } from '@gannet/veltodb-log-writer';
import type { ConnectFunction } from './connector';

interface AttemptOptions {
	logger: LogWriter;
	proxyOptions: ProxyOptions;
	connectFn: ConnectFunction;
}

/** One try to connect, which can be cancelled at any time. */
export class ConnectionAttempt {
	readonly #controller = new AbortController();
	/**
	 * Set after a successful connect that wasn't cancelled, so that a later cancel knows what to
	 * disconnect.
	 */
	#dataService?: DataService;

	constructor(private readonly options: AttemptOptions) {}

	/** Gives nothing when the attempt was cancelled. */
	async connect(connectionOptions: ConnectionOptions): Promise<DataService | undefined> {
		try {
			return await raceWithAbort(this.#connect(connectionOptions), this.#controller.signal);
		} catch (error) {
			// A cancel falls through and gives undefined; any other error goes to the caller.
			if (!isCancelError(error)) throw error;
		}
	}

	isClosed(): boolean {
		return this.#controller.signal.aborted;
	}

	/** Ends the connect or, when that has succeeded, the connection. Doesn't wait for it. */
	cancelConnectionAttempt(): void {
		// Keeps a repeated cancel from disconnecting twice.
		if (this.isClosed()) return;
		this.#controller.abort();
		if (this.#dataService) void this.#disconnect(this.#dataService);
		else this.#log(1_001_000_280, 'close requested', 'cancelled connection attempt');
	}

	async #connect(connectionOptions: ConnectionOptions): Promise<DataService | undefined> {
		if (this.isClosed()) return;
		const { connectFn, proxyOptions } = this.options;
		try {
			const dataService = await connectFn({ connectionOptions, proxyOptions, signal: this.#controller.signal });
			// A cancel that came too late for the connect must not leave it connected.
			if (this.isClosed()) await this.#disconnect(dataService);
			else this.#dataService = dataService;
		} catch (error) {
			// A client that was closed while connecting counts as an ended attempt: the error is
			// logged and the method goes on to the return below. Other errors are logged and
			// thrown.
			if ((error as Error).name !== 'VeltoTopologyClosedError') {
				this.#log(1_001_000_279, 'connect', 'connection attempt failed', error);
				throw error;
			}
			this.#log(1_001_000_282, 'connect', 'caught connection attempt closed error', error);
		}
		return this.#dataService;
	}

	/**
	 * Logs a failure instead of throwing it, because cancelConnectionAttempt doesn't wait for this
	 * promise and a rejection would go unhandled.
	 */
	async #disconnect(dataService: DataService): Promise<void> {
		try {
			await dataService.disconnect();
			this.#log(1_001_000_281, 'close requested', 'disconnected from connection attempt');
		} catch (error) {
			this.#log(1_001_000_283, 'close requested', 'error while disconnecting from connection attempt', error);
		}
	}

	#log(id: number, context: string, message: string, attributes?: unknown): void {
		const { logger } = this.options;
		logger.debug('Connection Attempt', logger.veltoLogId(id), context, message, attributes);
	}
}

export const createConnectionAttempt = (options: AttemptOptions): ConnectionAttempt => new ConnectionAttempt(options);
