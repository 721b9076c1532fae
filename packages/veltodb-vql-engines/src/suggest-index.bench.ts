import type { Benchmark } from '@gannet/gannet-bench';
import { analyzeNamespace, parseQuery, suggestIndex } from '.';

/** A document with 300 fields, some of them deep inside, and other types in every other one. */
const createSample = (seed: number) =>
	Object.fromEntries(
		Array.from({ length: 100 }, (_, index) => [
			`field${index}`,
			{ text: seed % 2 ? 'x' : seed, none: null, items: [{ size: index }, { size: 'L' }] },
		]),
	);

async function measureSuggestion(): Promise<number> {
	const samples = Array.from({ length: 50 }, (_, seed) => createSample(seed));
	const filter = { 'field1.text': 'x', 'field2.none': { $gt: 1 }, $or: [{ 'field3.text': 1 }, { field4: true }] };
	const start = performance.now();
	const schema = analyzeNamespace({ database: 'shop', collection: 'orders' }, samples);
	await suggestIndex([parseQuery(filter, schema)]);
	return performance.now() - start;
}

export default [
	{
		name: 'an index suggested from 50 samples',
		against: '100 ms',
		aim: 1,
		async run() {
			// What else runs on the machine slows some of them down.
			const rounds: number[] = [];
			while (rounds.length < 5) rounds.push(await measureSuggestion());
			return { ours: Math.min(...rounds), beside: 100 };
		},
	},
] satisfies Benchmark[];
