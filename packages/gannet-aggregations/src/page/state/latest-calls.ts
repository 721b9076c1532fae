import { AbortError } from '@gannet/gannet-utils';

/** Calls of which only the latest of each kind counts: a new one stops the one before. */
export class LatestCalls<Kind> {
	readonly #running = new Map<Kind, AbortController>();
	readonly #closing: AbortSignal;

	/** The signal stops all calls. */
	constructor(closing: AbortSignal) {
		this.#closing = closing;
	}

	/** Nobody sees any more what comes of a call. */
	get isClosed(): boolean {
		return this.#closing.aborted;
	}

	/** Gives the signal that stops the new call. One that writes goes on when the tab is closed. */
	start(kind: Kind, { writes = false } = {}): AbortSignal {
		this.stop(kind);
		const controller = new AbortController();
		this.#running.set(kind, controller);
		return writes ? controller.signal : AbortSignal.any([controller.signal, this.#closing]);
	}

	/** Whether there was one that nobody has stopped. */
	has(kind: Kind): boolean {
		return this.#running.has(kind);
	}

	stop(kind: Kind): void {
		this.#running.get(kind)?.abort(new AbortError());
		this.#running.delete(kind);
	}

	stopAll(): void {
		for (const kind of this.#running.keys()) this.stop(kind);
	}
}
