import type { Benchmark } from '@gannet/gannet-bench';
import { connectionStep, measureFirstClicks } from './first-clicks';

const shellStep = {
	target: `//*[@data-testid='namespace-grid-controls']//button[contains(., 'Open VeltoDB shell')]`,
	answer: `//*[@data-testid='shell'][contains(., 'test')]`,
};

export default [
	{
		name: "a shell's prompt",
		against: '1.5 s',
		aim: 1,
		async run() {
			const [, prompt] = await measureFirstClicks([connectionStep, shellStep]);
			return { ours: prompt as number, beside: 1500 };
		},
	},
] satisfies Benchmark[];
