import type { Document } from '@gannet/bson';
import { VeltoNetworkTimeoutError } from '../../errors';
import type { ClientOptions } from '../client-options';
import { LEGACY_HELLO_COMMAND } from '../command-events';
import type { Connection } from '../connection/connection';
import { readGreeting } from '../connection/greeting';
import { apiFields, introduce } from '../connection/handshake';
import * as names from '../event-names';
import * as events from '../events';
import { ServerDescription } from './server-description';

/** The share of a new measurement in the average round trip. */
const newShare = 0.2;
/** How much later than expected an answer may come, beside two round trips. */
const toleranceMS = 2000;

interface MonitorSettings {
	address: string;
	options: ClientOptions;
	emit: events.Emit;
	connect: (signal: AbortSignal) => Promise<Connection>;
	/** Takes each new description; gives how long the next check may wait. */
	report: (description: ServerDescription) => number;
	/** Aborted when the server isn't needed any more. */
	closing: AbortSignal;
}

/**
 * Asks one server over and over how it is. Between two of these heartbeats a server that can do so tells at once when
 * something changes.
 */
export class Monitor {
	private connection?: Connection;
	private roundTripTime = -1;
	private readonly recentRoundTrips: number[] = [];
	private readonly stopping = new AbortController();
	private isListening = false;
	/** Somebody has found out that what is known is wrong: the next check comes at once. */
	private isDistrusted = false;
	/** Cuts the pause under way down to a length. */
	private shorten?: (duration: number) => void;
	/** When the next answer will be late. The clock is the one that also runs while this machine sleeps. */
	private answerDue = Number.POSITIVE_INFINITY;

	constructor(private settings: MonitorSettings) {}

	get isLate(): boolean {
		return Date.now() > this.answerDue && !this.stopping.signal.aborted;
	}

	async start(): Promise<void> {
		this.settings.closing.addEventListener('abort', () => this.stop(), { signal: this.stopping.signal });
		while (!this.stopping.signal.aborted) {
			const description = await this.check();
			if (this.stopping.signal.aborted) return;
			const duration = this.report(description);
			if (!(await this.listen(description))) await this.pause(duration);
		}
	}

	private stop(): void {
		this.stopping.abort();
		this.connection?.close();
		this.shorten?.(0);
	}

	/** Somebody waits for news: the next check comes as soon as may be. */
	requestCheck(): void {
		this.shorten?.(this.settings.options.minHeartbeatFrequencyMS);
	}

	/** Something speaks against what is known: it is checked at once. */
	distrust(): void {
		this.shorten?.(0);
		if (!this.isListening) return;
		this.isDistrusted = true;
		this.connection?.close();
	}

	/**
	 * Leaves the server to a new monitor with a new connection. This one only finds out what becomes of its own, and tells
	 * when that has been silent for too long.
	 */
	retire(tell: (error: VeltoNetworkTimeoutError) => void): Monitor {
		const successor = new Monitor(this.settings);
		const report = ({ error }: ServerDescription) => {
			this.stop();
			if (error instanceof VeltoNetworkTimeoutError) tell(error);
			return 0;
		};
		this.settings = { ...this.settings, report };
		successor.start();
		return successor;
	}

	private report(description: ServerDescription): number {
		const { heartbeatFrequencyMS } = this.settings.options;
		this.answerDue = description.error
			? Number.POSITIVE_INFINITY
			: Date.now() + heartbeatFrequencyMS + 2 * this.roundTripTime + toleranceMS;
		return this.settings.report(description);
	}

	private async check(): Promise<ServerDescription> {
		const { address, emit, options } = this.settings;
		emit(names.SERVER_HEARTBEAT_STARTED, () => new events.ServerHeartbeatStartedEvent(address));
		let start = performance.now();
		try {
			const isNew = !this.connection || this.connection.closed;
			if (isNew) this.connection = await this.settings.connect(this.stopping.signal);
			const connection = this.connection as Connection;
			start = performance.now();
			const hello = await (isNew ? introduce(connection, options) : this.hello(connection));
			const duration = performance.now() - start;
			this.measured(duration);
			emit(names.SERVER_HEARTBEAT_SUCCEEDED, () => new events.ServerHeartbeatSucceededEvent(address, duration, hello));
			return this.describe(hello);
		} catch (error) {
			this.connection?.close();
			if (!this.stopping.signal.aborted) {
				const duration = performance.now() - start;
				emit(
					names.SERVER_HEARTBEAT_FAILED,
					() => new events.ServerHeartbeatFailedEvent(address, duration, error as Error),
				);
			}
			this.roundTripTime = -1;
			this.recentRoundTrips.length = 0;
			return this.describeFailure(error);
		}
	}

	private describeFailure(error: unknown): ServerDescription {
		return new ServerDescription(this.settings.address, undefined, { error: error as Error });
	}

	/** Waits for the server to tell of a change. False when it can't do so. */
	private async listen({ topologyVersion }: ServerDescription): Promise<boolean> {
		const { heartbeatFrequencyMS, minHeartbeatFrequencyMS, serverMonitoringMode } = this.settings.options;
		const { connection } = this;
		if (!topologyVersion || serverMonitoringMode === 'poll' || !connection) return false;
		const start = performance.now();
		this.isListening = true;
		try {
			const hello = await this.hello(connection, { topologyVersion, maxAwaitTimeMS: heartbeatFrequencyMS });
			if (!this.stopping.signal.aborted) this.report(this.describe(hello));
		} catch (error) {
			connection.close(); // the next heartbeat finds out what is wrong
			// where one connection has fallen silent, the others have too, even if new ones get through
			if (error instanceof VeltoNetworkTimeoutError) this.report(this.describeFailure(error));
		}
		this.isListening = false;
		if (!this.isDistrusted) await this.pause(minHeartbeatFrequencyMS - (performance.now() - start));
		this.isDistrusted = false;
		return true;
	}

	private async hello(
		connection: Connection,
		wait?: { topologyVersion: unknown; maxAwaitTimeMS: number },
	): Promise<Document> {
		const { serverApi, connectTimeoutMS, loadBalanced } = this.settings.options;
		const name = connection.hello.helloOk || serverApi || loadBalanced ? 'hello' : LEGACY_HELLO_COMMAND;
		const hello = await connection.command(
			'admin',
			{ [name]: 1, ...apiFields(serverApi), ...wait },
			wait && { socketTimeoutMS: connectTimeoutMS && connectTimeoutMS + wait.maxAwaitTimeMS },
		);
		return readGreeting(hello);
	}

	private describe(hello: Document): ServerDescription {
		const { roundTripTime } = this;
		const minRoundTripTime = Math.min(...this.recentRoundTrips);
		return new ServerDescription(this.settings.address, hello, { roundTripTime, minRoundTripTime });
	}

	private measured(duration: number): void {
		this.recentRoundTrips.push(duration);
		if (this.recentRoundTrips.length > 10) this.recentRoundTrips.shift();
		this.roundTripTime = this.roundTripTime < 0 ? duration : newShare * duration + (1 - newShare) * this.roundTripTime;
	}

	private pause(longest: number): Promise<void> {
		const start = performance.now();
		let end = start + longest;
		const timeLeft = () => Math.max(0, end - performance.now()); // Node warns the user of less
		return new Promise(resolve => {
			let timer = setTimeout(resolve, timeLeft());
			this.shorten = shorter => {
				clearTimeout(timer);
				end = Math.min(end, start + shorter);
				timer = setTimeout(resolve, timeLeft());
			};
		}).then(() => {
			this.shorten = undefined;
		});
	}
}
