/*
 * Times the translation to Java of one stage text repeated to a given length: a short pipeline
 * beside a fixed number, a long one beside ten shorter ones.
 */
import { type Benchmark, compare } from '@gannet/gannet-bench';
import { loadTranspiler } from '.';

const stage = `
	{ $match: { _id: ObjectId('5f0c1e2d3a4b5c6d7e8f9a0b'), title: { $regex: 'a "quoted" word', $options: 'i' }, n: { $gt: -5 } } },
	{ $project: { a: 1, 'b.c': { $ifNull: ['$x', [1.5, null, true]] }, at: ISODate('2020-01-02T03:04:05Z') } },`;

/**
 * The length is rounded up, since a stage cut in two would be no valid syntax. The last copy
 * leaves a comma before the bracket, which the parser accepts.
 */
const pipelineOf = (bytes: number) => `[${stage.repeat(Math.ceil(bytes / stage.length))}]`;

const java = await loadTranspiler('java');

export default [
	{
		name: 'a pipeline of 10 KB translated',
		against: '20 ms',
		aim: 1,
		async run() {
			const pipeline = pipelineOf(10_000);
			const { ours } = await compare(
				() => java.compile(pipeline, false),
				() => {},
			);
			return { ours, beside: 20 };
		},
	},
	{
		name: 'a pipeline of 1 MB translated',
		against: 'ten of 100 KB',
		aim: 2,
		run() {
			const [large, small] = [pipelineOf(1_000_000), pipelineOf(100_000)];
			return compare(
				() => java.compile(large, false),
				() => {
					// Together these are as long as the large one, so a cost that grows faster
					// than the length shows.
					for (let time = 0; time < 10; time++) java.compile(small, false);
				},
				5,
			);
		},
	},
] satisfies Benchmark[];
