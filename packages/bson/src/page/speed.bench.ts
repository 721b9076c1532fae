import type { Benchmark } from '@gannet/gannet-bench';
import { benchmarks } from '../speed.bench';

export default benchmarks.map(benchmark => ({
	...benchmark,
	name: `${benchmark.name}, in the page`,
})) satisfies Benchmark[];
