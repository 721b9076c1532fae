/** Runs at most `limit` operations at a time; the others begin in the order in which they came. */
export function createSemaphore(limit: number) {
	const waiting: (() => void)[] = [];
	let running = 0;
	return async <T>(operation: () => Promise<T>): Promise<T> => {
		if (running < limit) running++;
		else await new Promise<void>(resolve => waiting.push(resolve));
		try {
			return await operation();
		} finally {
			const next = waiting.shift();
			if (next) next();
			else running--;
		}
	};
}
