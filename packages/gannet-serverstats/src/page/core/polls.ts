import type { PerformanceActions } from './performance-actions';

/**
 * Asks the server at fixed intervals, without waiting for its answers, until one of the commands fails. A window that
 * isn't drawn asks nothing, and doesn't make up for it later. Gives the function that ends it.
 */
export function startPolls(actions: PerformanceActions, interval: number): () => void {
	const start = performance.now();
	let ticks = 0;
	let timer: ReturnType<typeof setTimeout>;
	let frame = 0;
	const wait = () => {
		const elapsed = performance.now() - start;
		ticks = Math.max(ticks + 1, Math.ceil(elapsed / interval));
		timer = setTimeout(() => (frame = requestAnimationFrame(poll)), ticks * interval - elapsed);
	};
	const poll = () => {
		wait();
		actions.serverStats();
		actions.top();
		actions.currentOp();
	};
	const stop = () => {
		clearTimeout(timer);
		cancelAnimationFrame(frame);
	};
	const ignoreFailures = actions.dbError.listen(({ error, isKill }) => {
		if (error && !isKill) stop();
	});
	wait();
	return () => {
		ignoreFailures();
		stop();
	};
}
