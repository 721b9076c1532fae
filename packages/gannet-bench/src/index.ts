/** Two times of the same run, in the same unit. */
export interface Comparison {
	ours: number;
	beside: number;
}

/** One line of `npm run bench`: passes when ours / beside is at most `aim`. */
export interface Benchmark {
	name: string;
	/** What our time is measured beside. */
	against: string;
	aim: number;
	/** Seconds after which it counts as hanging; 120 unless given. For benchmarks that run in Node. */
	timeLimit?: number;
	run(): Comparison | Promise<Comparison>;
}

const median = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1] as number;

/** Runs both in turn, so that whatever else the machine does meets both alike; gives each one's median in milliseconds. */
export async function compare(ours: () => unknown, beside: () => unknown, rounds = 15): Promise<Comparison> {
	const times = { ours: [] as number[], beside: [] as number[] };
	for (let round = -2; round < rounds; round++) {
		for (const [name, run] of [
			['ours', ours],
			['beside', beside],
		] as const) {
			const start = performance.now();
			await run();
			if (round >= 0) times[name].push(performance.now() - start);
		}
	}
	return { ours: median(times.ours), beside: median(times.beside) };
}
