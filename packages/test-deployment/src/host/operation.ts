import type { Document } from '@gannet/bson';
import type { Server } from './deployment';
import { CommandError } from './errors';

const longestTurn = 10;

/** A command while it runs: it can be watched, stopped, and must end within its time limit. */
export class Operation {
	readonly startedAt = performance.now();
	readonly #deadline: number;
	#turnStartedAt = this.startedAt;
	#failure: CommandError | undefined;
	#onStop: ((error: CommandError) => void) | undefined;

	constructor(
		readonly id: number,
		readonly server: Server,
		readonly database: string,
		readonly command: Document,
		readonly sessionId: string | undefined,
		maxTimeMS = 0,
	) {
		this.#deadline = maxTimeMS > 0 ? this.startedAt + maxTimeMS : Number.POSITIVE_INFINITY;
	}

	stop(error = new CommandError('Interrupted', 'operation was interrupted')) {
		this.#failure ??= error;
		this.#onStop?.(error);
	}

	#check() {
		if (performance.now() > this.#deadline) this.stop(exceeded());
		if (this.#failure) throw this.#failure;
	}

	/** To be called now and then by everything that may take long: gives way to other commands, one of which may stop this one. */
	async breathe() {
		this.#check();
		if (performance.now() - this.#turnStartedAt < longestTurn) return;
		await new Promise(setImmediate);
		this.#turnStartedAt = performance.now();
		this.#check();
	}

	async wait(until: Promise<unknown>) {
		this.#check();
		const stopped = new Promise<never>((_, reject) => {
			this.#onStop = reject;
		});
		const timeLeft = this.#deadline - performance.now();
		const timer = timeLeft < 2 ** 31 ? setTimeout(() => this.stop(exceeded()), timeLeft) : undefined;
		try {
			await Promise.race([until, stopped]);
		} finally {
			clearTimeout(timer);
			this.#onStop = undefined;
		}
	}
}

const exceeded = () => new CommandError('MaxTimeMSExpired', 'operation exceeded time limit');
