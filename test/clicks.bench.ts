import type { Benchmark } from '@gannet/gannet-bench';
import { connectionStep, measureFirstClicks } from './first-clicks';

const steps = [
	{ name: 'a connection', ...connectionStep, aim: 100 },
	{ name: 'a database', target: `//*[@data-id='shop']`, answer: `//*[@data-id='shop.orders']`, aim: 100 },
	{
		name: 'a collection',
		target: `//*[@data-id='shop.orders']`,
		answer: `//*[@data-testid='document-list-item']`,
		aim: 350,
	},
	{
		name: 'Explain',
		target: `//*[@data-testid='query-bar']//button[normalize-space()='Explain']`,
		answer: `//*[@data-testid='explain-plan-summary']`,
		aim: 200,
	},
];

let clicks: Promise<number[]> | undefined;

export default steps.map(
	({ name, aim }, step): Benchmark => ({
		name: `first click on ${name}`,
		against: `${aim} ms`,
		aim: 1,
		async run() {
			clicks ??= measureFirstClicks(steps);
			return { ours: (await clicks)[step] as number, beside: aim };
		},
	}),
);
