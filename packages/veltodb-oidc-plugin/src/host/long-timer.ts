/** With more than this, Node's timers fire at once. */
const maxDelay = 2 ** 31 - 1;

/** Calls back after a time of any length, which doesn't keep the process alive. Gives the function that calls it off. */
export function startTimer(callback: () => void, delay: number): () => void {
	let timer: NodeJS.Timeout;
	const wait = (left: number) => {
		const next = left > maxDelay ? () => wait(left - maxDelay) : callback;
		timer = setTimeout(next, Math.min(left, maxDelay)).unref();
	};
	wait(delay);
	return () => clearTimeout(timer);
}
