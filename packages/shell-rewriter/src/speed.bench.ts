/*
 * Times rewriting and running rewritten code, each against a fixed limit in milliseconds, so the
 * second function given to `compare` is empty.
 */
import { runInNewContext } from 'node:vm';
import { type Benchmark, compare } from '@gannet/gannet-bench';
import { AsyncWriter } from './index';

const writer = new AsyncWriter();

const line = "db.orders.find({ status: 'new' }).sort({ date: -1 }).limit(20)";
/**
 * Reading `step.by` makes the rewritten loop check for a synthetic value on every step.
 */
const loop = 'var total = 0, step = { by: 2 }; for (let i = 0; i < 1e6; i++) total += step.by; total';

export default [
	{
		name: 'rewriting a line',
		against: '15 ms',
		aim: 1,
		run: async () => ({
			ours: (
				await compare(
					() => writer.process(line),
					() => {},
				)
			).ours,
			beside: 15,
		}),
	},
	{
		name: 'a rewritten loop of a million steps',
		against: '1 s',
		aim: 1,
		run: async () => {
			// Rewritten once, outside the timing; the support code goes first because the script
			// takes its helpers from the global object.
			const code = `${writer.runtimeSupportCode()};\n${writer.process(loop)}`;
			return {
				ours: (
					await compare(
						() => runInNewContext(code),
						() => {},
						5,
					)
				).ours,
				beside: 1000,
			};
		},
	},
] satisfies Benchmark[];
