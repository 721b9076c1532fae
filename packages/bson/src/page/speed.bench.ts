import type { Benchmark } from '@gannet/gannet-bench';
import { benchmarks, oneByOne } from '../speed.bench';

/**
 * Chromium keeps short texts in memory that it uses over and over, while bytes always take new memory. On a virtual machine
 * that costs as much as encoding does, so there is more room here than elsewhere.
 */
const oneByOneInPage = { ...oneByOne, aim: 4 };

export default [...benchmarks, oneByOneInPage].map(benchmark => ({
	...benchmark,
	name: `${benchmark.name}, in the page`,
})) satisfies Benchmark[];
