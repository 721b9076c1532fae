import type { PerformanceActions, PolledCommand } from './performance-actions';

/** Milliseconds that a command rests after its first failure, and at most. */
const shortestRest = 2000;
const longestRest = 32_000;

/**
 * Runs a command at each poll. One that fails, perhaps because the user may not run it, is tried less and less often until it
 * works again; in between it only rests.
 */
export function answerPolls(
	actions: PerformanceActions,
	op: PolledCommand,
	{ ask, rest }: { ask: () => Promise<void>; rest?: () => void },
): void {
	let restTime = 0;
	let restsUntil = 0;
	actions[op].listen(async () => {
		if (performance.now() < restsUntil) return rest?.();
		try {
			await ask();
			if (restTime > 0) actions.dbError({ op, error: null });
			restTime = 0;
		} catch (error) {
			// A failure counts once: polls that were asked before it often fail with it.
			if (performance.now() >= restsUntil) {
				restTime = Math.min(Math.max(restTime * 2, shortestRest), longestRest);
				restsUntil = performance.now() + restTime;
			}
			actions.dbError({ op, error: error as Error });
		}
	});
}
