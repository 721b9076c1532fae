/*
 * Times a fresh Node process that prints the program's version beside one that runs nothing.
 */
import { spawnSync } from 'node:child_process';
import { type Benchmark, compare } from '@gannet/gannet-bench';

const runNode = (...args: string[]) => {
	const { status, stderr } = spawnSync(process.execPath, args, { encoding: 'utf8' });
	// Otherwise a crash would count as a quick answer.
	if (status !== 0) throw new Error(stderr);
};

export default [
	{
		name: 'answer to --version',
		against: 'an empty script',
		aim: 3,
		run: () =>
			compare(
				() => runNode(`${process.env.GANNET_DIST}/node/main.js`, '--version'),
				() => runNode('--eval', ''),
			),
	},
] satisfies Benchmark[];
