import type { PerformanceActions } from './performance-actions';

/** Milliseconds. */
export const pollInterval = 1000;

/**
 * Asks the server at fixed intervals, without waiting for its answers. A window that isn't drawn asks nothing, and doesn't
 * make up for it later. Gives the function that ends it.
 */
export function startPolls(actions: PerformanceActions): () => void {
	const start = performance.now();
	let ticks = 0;
	let timer: ReturnType<typeof setTimeout>;
	let frame = 0;
	const wait = () => {
		const elapsed = performance.now() - start;
		ticks = Math.max(ticks + 1, Math.ceil(elapsed / pollInterval));
		timer = setTimeout(() => (frame = requestAnimationFrame(poll)), ticks * pollInterval - elapsed);
	};
	const poll = () => {
		wait();
		actions.serverStatus();
		actions.top();
		actions.currentOp();
	};
	wait();
	return () => {
		clearTimeout(timer);
		cancelAnimationFrame(frame);
	};
}
