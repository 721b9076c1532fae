import { VeltoshInterruptedError } from './errors';

type InterruptListener = (error: VeltoshInterruptedError) => unknown;

export interface InterruptHandle {
	/** Fails when the flag is set, and never succeeds. Nobody needs to wait for it. */
	promise: Promise<never>;
	/** To be called by whoever doesn't wait any more. */
	destroy(): void;
}

/** Tells everything that a shell runs that the user has stopped it. */
export class InterruptFlag {
	#isSet = false;
	readonly #listeners = new Set<InterruptListener>();

	isSet(): boolean {
		return this.#isSet;
	}

	checkpoint(): void {
		if (this.#isSet) throw new VeltoshInterruptedError();
	}

	asPromise(): InterruptHandle {
		let fail: InterruptListener = () => {};
		const promise = new Promise<never>((_, reject) => {
			fail = reject;
		});
		promise.catch(() => {});
		if (this.#isSet) fail(new VeltoshInterruptedError());
		else this.#listeners.add(fail);
		return { promise, destroy: () => this.#listeners.delete(fail) };
	}

	/** Comes back when all that had to be cleaned up is. */
	async set(): Promise<void> {
		this.#isSet = true;
		const error = new VeltoshInterruptedError();
		for (const listener of [...this.#listeners]) {
			try {
				await listener(error);
			} catch {
				// the others have to hear of it all the same
			}
		}
	}

	reset(): void {
		this.#isSet = false;
	}

	/** Runs an action that leaves something behind when it is interrupted: the interruption ends once that is cleaned up. */
	async withOverrideInterruptBehavior<T>(
		action: (handle: InterruptHandle) => Promise<T>,
		onInterrupt: () => unknown,
	): Promise<T> {
		this.checkpoint();
		const handle = this.asPromise();
		let settle = () => {};
		const cleanUp = new Promise<void>(resolve => {
			settle = resolve;
		});
		const listener = async () => {
			try {
				await onInterrupt();
			} finally {
				settle();
			}
		};
		this.#listeners.add(listener);
		try {
			return await Promise.race([action(handle), handle.promise]);
		} catch (error) {
			if (this.#isSet) await cleanUp;
			throw error;
		} finally {
			handle.destroy();
			this.#listeners.delete(listener);
		}
	}
}
