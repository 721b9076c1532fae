/** Ends whatever has been started with its signal. */
export class CancellationToken {
	readonly #controller = new AbortController();

	get signal(): AbortSignal {
		return this.#controller.signal;
	}

	cancel(reason?: unknown): void {
		this.#controller.abort(reason);
	}
}
