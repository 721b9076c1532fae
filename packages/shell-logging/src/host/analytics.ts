/*
 * Passes usage statistics to a target through wrappers that can hold calls back, drop them or
 * limit their number. The wrappers share one interface, so one can be the target of another. With
 * a throttle, identify must come first: the user's id names the state file, and only when the
 * file's lock is taken and its count read are waiting events let through. A flush then stores the
 * count and gives the lock up.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { CallQueue } from './call-queue';
import { lockStateFile } from './state-file-lock';

/** Tells who uses the shell, or what somebody does with it. */
export interface AnalyticsMessage {
	userId?: string;
	anonymousId?: string;
	event?: string;
	properties?: Record<string, unknown>;
	traits?: Record<string, unknown>;
	timestamp?: Date;
}

/** Where usage statistics go. */
export interface VeltoshAnalytics {
	identify(message: AnalyticsMessage): void;
	track(message: AnalyticsMessage): void;
	flush(): Promise<void>;
}

/**
 * The kind is also the name of the target's method, which lets one line forward both sorts of
 * call.
 */
type Call = [kind: 'identify' | 'track', message: AnalyticsMessage];

/** Messages that wait tell when they were made. */
const normalize = ({ timestamp, ...message }: AnalyticsMessage): AnalyticsMessage =>
	timestamp ? { ...message, timestamp: new Date(timestamp) } : message;

export class NoopAnalytics implements VeltoshAnalytics {
	identify(): void {}
	track(): void {}
	async flush(): Promise<void> {}
}

/** Holds calls back until the user has decided whether there are statistics. */
export class ToggleableAnalytics implements VeltoshAnalytics {
	readonly #queue: CallQueue<Call>;
	/**
	 * The first message without an id that came while paused; enable throws it until disable
	 * clears it.
	 */
	#pendingError?: Error;

	constructor(private readonly target: VeltoshAnalytics = new NoopAnalytics()) {
		this.#queue = new CallQueue(([kind, message]) => target[kind](message));
	}

	identify(message: AnalyticsMessage): void {
		this.#push('identify', message);
	}

	track(message: AnalyticsMessage): void {
		this.#push('track', message);
	}

	enable(): void {
		// Thrown before the queue changes, so it stays paused and keeps its items.
		if (this.#pendingError) throw this.#pendingError;
		this.#queue.enable();
	}

	disable(): void {
		this.#pendingError = undefined;
		this.#queue.disable();
	}

	pause(): void {
		this.#queue.pause();
	}

	flush(): Promise<void> {
		return this.target.flush();
	}

	#push(kind: Call[0], message: AnalyticsMessage): void {
		const state = this.#queue.getState();
		// Without an id, an enabled queue throws at once, a paused one remembers the error and
		// still keeps the message, and a disabled one ignores it.
		if (!message.userId && !message.anonymousId && state !== 'disabled') {
			const error = new Error('Telemetry setup is missing userId or anonymousId');
			if (state === 'enabled') throw error;
			this.#pendingError ??= error;
		}
		this.#queue.push([kind, normalize(message)]);
	}
}

interface ThrottleOptions {
	/** So many events pass in each window. */
	rate: number;
	/** The length of a window in milliseconds. */
	timeframe?: number;
	/** The folder in which the count of each user is kept, for all processes. */
	metadataPath: string;
	lockfileStaleDuration?: number;
}

/** Lets only so many events of a user through, whatever the number of shells. One process at a time sends any. */
export class ThrottledAnalytics implements VeltoshAnalytics {
	readonly #target: VeltoshAnalytics;
	readonly #throttle?: ThrottleOptions;
	readonly #trackQueue: CallQueue<AnalyticsMessage>;
	#userId?: string;
	/**
	 * The count belongs to the window that starts at the timestamp. The whole object is what the
	 * state file holds.
	 */
	#state = { count: 0, timestamp: Date.now() };
	/**
	 * A failed restore ends in a disabled queue and not in a rejection, so flush can wait for this
	 * either way.
	 */
	#restored: Promise<unknown> = Promise.resolve();
	/** Only who holds the lock may write the count. */
	#unlock?: () => Promise<void>;

	constructor({
		target = new NoopAnalytics(),
		throttle,
	}: { target?: VeltoshAnalytics; throttle?: ThrottleOptions } = {}) {
		this.#target = target;
		this.#throttle = throttle;
		// The queue starts paused, so events tracked before identify wait for it.
		this.#trackQueue = new CallQueue(message => this.#emit('track', message));
	}

	get metadataPath(): string {
		if (!this.#throttle) throw new Error('Metadata path is not avaialble if throttling is disabled');
		if (!this.#userId) throw new Error('Metadata path is not avaialble if userId is not set');
		return join(this.#throttle.metadataPath, `am-${this.#userId}.json`);
	}

	identify(message: AnalyticsMessage): void {
		if (this.#userId) throw new Error('Identify can only be called once per user session');
		this.#userId = message.userId ?? message.anonymousId;
		// The target gets identify before the queue opens, so it knows the user before the first
		// event. If the lock or the file can't be had, waiting and later events are dropped.
		this.#restored = this.#restore().then(
			() => {
				this.#emit('identify', message);
				this.#trackQueue.enable();
			},
			() => this.#trackQueue.disable(),
		);
	}

	track(message: AnalyticsMessage): void {
		this.#trackQueue.push(normalize(message));
	}

	async flush(): Promise<void> {
		if (this.#throttle) {
			if (!this.#userId) throw new Error('Trying to persist throttle state before userId is set');
			await this.#restored;
			if (this.#unlock) {
				// Written before the lock is released, so the next holder reads the finished
				// count. Without the lock this is skipped and only the target is flushed.
				await writeFile(this.metadataPath, JSON.stringify(this.#state));
				await this.#unlock();
				this.#unlock = undefined;
			}
		}
		await this.#target.flush();
	}

	async #restore(): Promise<void> {
		if (!this.#throttle) return;
		if (!this.#userId) throw new Error('Trying to restore throttle state before userId is set');
		// The lock comes before the read; otherwise two processes could start from the same count.
		const unlock = await lockStateFile(this.metadataPath, this.#throttle.lockfileStaleDuration);
		try {
			this.#state = JSON.parse(await readFile(this.metadataPath, 'utf8'));
		} catch (error) {
			// A missing file means that nothing was counted yet, and the fresh state stays. Any
			// other failure, malformed JSON included, gives the lock back and is passed on.
			if ((error as { code?: string }).code !== 'ENOENT') {
				await unlock();
				throw error;
			}
		}
		this.#unlock = unlock;
	}

	#emit(kind: Call[0], message: AnalyticsMessage): void {
		if (!this.#canEmit()) return;
		this.#target[kind](message);
		this.#state.count++;
	}

	#canEmit(): boolean {
		if (!this.#throttle) return true;
		const { rate, timeframe = 60_000 } = this.#throttle;
		// With a rate of 2 and a timeframe of 1000, a third call within the window is refused, and
		// one after 1001 milliseconds starts again from 0.
		if (Date.now() - this.#state.timestamp > timeframe) this.#state = { count: 0, timestamp: Date.now() };
		return this.#state.count < rate;
	}
}

/** Decides once whether this user's calls count. */
export class SampledAnalytics implements VeltoshAnalytics {
	readonly enabled: boolean;
	readonly #target: VeltoshAnalytics;

	constructor({ sampling, target = new NoopAnalytics() }: { sampling: () => boolean; target?: VeltoshAnalytics }) {
		// Drawn here and kept, so a user's calls pass either all or not at all.
		this.enabled = sampling();
		this.#target = target;
	}

	identify(message: AnalyticsMessage): void {
		if (this.enabled) this.#target.identify(message);
	}

	track(message: AnalyticsMessage): void {
		if (this.enabled) this.#target.track(message);
	}

	flush(): Promise<void> {
		// Passed on even when the sample leaves this user out.
		return this.#target.flush();
	}
}
