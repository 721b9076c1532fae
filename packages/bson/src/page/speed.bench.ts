import type { Benchmark } from '@gannet/gannet-bench';
import { benchmarks } from '../speed.bench';

// Memory for bytes is dear in a page: getting it takes twice as long as the encoding. Text needs none, so JSON is
// measured here only up to the bytes that it is sent as.
export default benchmarks.map(benchmark => ({
	...benchmark,
	name: `${benchmark.name}, in the page`,
})) satisfies Benchmark[];
