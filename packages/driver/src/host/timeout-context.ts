import { VELTODB_ERROR_CODES } from '../error-codes';
import { VeltoNetworkTimeoutError, VeltoOperationTimeoutError, VeltoServerError } from '../errors';

export const CursorTimeoutMode = Object.freeze({
	/** Each batch has the whole time. */
	ITERATION: 'iteration',
	/** All batches together have it. */
	LIFETIME: 'cursorLifetime',
} as const);
export type CursorTimeoutMode = (typeof CursorTimeoutMode)[keyof typeof CursorTimeoutMode];

/**
 * How long one call may take. With `timeoutMS` everything it does shares that time, retries included; without it each step
 * has a limit of its own. 0 means no limit everywhere.
 */
export class TimeoutContext {
	readonly timeoutMS?: number;
	private readonly serverSelectionTimeoutMS: number;
	private readonly waitQueueTimeoutMS: number;
	private readonly socketTimeoutMS: number;
	private deadline = Number.POSITIVE_INFINITY;

	constructor(options: {
		timeoutMS?: number;
		serverSelectionTimeoutMS: number;
		waitQueueTimeoutMS: number;
		socketTimeoutMS: number;
	}) {
		this.timeoutMS = options.timeoutMS;
		this.serverSelectionTimeoutMS = options.serverSelectionTimeoutMS;
		this.waitQueueTimeoutMS = options.waitQueueTimeoutMS;
		this.socketTimeoutMS = options.socketTimeoutMS;
		this.refresh();
	}

	get csotEnabled(): boolean {
		return this.timeoutMS !== undefined;
	}

	/** Gives the whole time again. */
	refresh(): void {
		if (this.timeoutMS) this.deadline = performance.now() + this.timeoutMS;
	}

	/** Fails when no time is left. */
	get remainingTimeMS(): number {
		const remaining = this.deadline - performance.now();
		if (remaining > 0) return remaining;
		throw new VeltoOperationTimeoutError(`Timed out after ${this.timeoutMS} ms`);
	}

	get selectionLimitMS(): number {
		if (!this.timeoutMS) return this.serverSelectionTimeoutMS;
		return Math.min(this.remainingTimeMS, this.serverSelectionTimeoutMS || Number.POSITIVE_INFINITY);
	}

	get checkOutLimitMS(): number {
		return this.timeoutMS ? this.remainingTimeMS : this.waitQueueTimeoutMS;
	}

	get answerLimitMS(): number {
		if (!this.csotEnabled) return this.socketTimeoutMS;
		return this.timeoutMS ? Math.ceil(this.remainingTimeMS) : 0;
	}

	/** Calls a failure what it is when it comes of the limit that this context has set. */
	explain(error: unknown): VeltoOperationTimeoutError | undefined {
		const isOurs =
			error instanceof VeltoNetworkTimeoutError ||
			(error instanceof VeltoServerError && error.code === VELTODB_ERROR_CODES.MaxTimeMSExpired);
		if (!this.timeoutMS || !isOurs) return undefined;
		return new VeltoOperationTimeoutError(`Timed out after ${this.timeoutMS} ms`, { cause: error });
	}

	/** What the server may spend, so that its answer still arrives in time. */
	maxTimeMS(roundTripTime: number): number | undefined {
		if (!this.timeoutMS) return undefined;
		const remaining = Math.floor(this.remainingTimeMS - roundTripTime);
		if (remaining > 0) return remaining;
		throw new VeltoOperationTimeoutError(
			`Timed out after ${this.timeoutMS} ms: the server is too far away to answer in time`,
		);
	}
}
