/// <reference types="vite/client" />
import type { Benchmark } from '@gannet/gannet-bench';

/**
 * `import.meta.glob` gives a loader for each file, so a benchmark's module is loaded only when
 * asked for.
 */
const files = import.meta.glob<{ default: Benchmark[] }>('../packages/*/src/page/**/*.bench.{ts,tsx}');

/** Called by the runner, once for each file that runs in the page. */
async function runBenchmarks(path: string, word: string) {
	// Without its leading `..`, a key such as `/packages/…/x.bench.ts` can match the end of an
	// absolute path.
	const load = Object.entries(files).find(([name]) => path.endsWith(name.replace('..', '')))?.[1];
	if (!load) throw new Error(`No benchmarks in ${path}`);
	const results: object[] = [];
	for (const { run, ...benchmark } of (await load()).default) {
		if (!benchmark.name.includes(word)) continue;
		// A benchmark that throws becomes a result with its stack, and the ones after it still
		// run.
		try {
			results.push({ ...benchmark, ...(await run()) });
		} catch (error) {
			results.push({ ...benchmark, error: String((error as Error)?.stack ?? error) });
		}
	}
	return results;
}

Object.assign(window, { runBenchmarks });
