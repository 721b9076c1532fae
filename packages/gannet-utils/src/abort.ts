const defaultMessage = 'This operation was aborted';

export class AbortError extends Error {
	override name = 'AbortError';

	constructor(message = defaultMessage) {
		super(message);
	}
}

/** The error of a cancelled operation. Everyone recognises it by its name, since classes don't survive a process border. */
export const createCancelError = (message?: string): Error => new AbortError(message);

export const isCancelError = (error: unknown): error is Error => (error as Error | undefined)?.name === 'AbortError';

/** A signal's own reason, so that whoever aborts with an error of theirs gets it back unchanged. */
const reasonOf = (signal: AbortSignal): unknown => signal.reason ?? createCancelError();

export function throwIfAborted(signal?: AbortSignal): void {
	if (signal?.aborted) throw reasonOf(signal);
}

/** Settles like the promise unless the signal aborts first. What runs behind the promise is the caller's to stop. */
export function raceWithAbort<T>(promise: Promise<T>, signal: AbortSignal): Promise<T> {
	return new Promise((resolve, reject) => {
		const abort = () => reject(reasonOf(signal));
		if (signal.aborted) abort();
		else signal.addEventListener('abort', abort, { once: true });
		promise.then(resolve, reject).finally(() => signal.removeEventListener('abort', abort));
	});
}

/** Fulfils after the given time, or rejects as soon as the signal aborts. */
export function waitWithAbort(milliseconds: number, signal: AbortSignal): Promise<void> {
	let timer: ReturnType<typeof setTimeout> | undefined;
	const wait = new Promise<void>(resolve => {
		timer = setTimeout(resolve, milliseconds);
	});
	return raceWithAbort(wait, signal).finally(() => clearTimeout(timer));
}

export { waitWithAbort as abortableWait };
