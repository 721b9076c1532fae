/*
 * Makes one benchmark of each step in a list of first clicks and sets its time beside an aim in
 * milliseconds. All of them share a single measurement of the whole list, and each picks its
 * result by its position there.
 */
import type { Benchmark } from '@gannet/gannet-bench';
import { connectionStep, measureFirstClicks } from './first-clicks';

/**
 * Order counts: the row clicked for a collection is the answer to the database step, and the
 * advanced options are in the form opened just before.
 */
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
	{
		name: 'Add new connection',
		target: `//nav//button[@aria-label='Add new connection']`,
		answer: `//*[@data-testid='connection-form-modal']//textarea`,
		aim: 150,
	},
	{
		name: 'Advanced Connection Options',
		target: `//*[@data-testid='connection-form-modal']//button[contains(., 'Advanced Connection Options')]`,
		answer: `//*[@data-testid='connection-form-modal']//*[@role='tab']`,
		aim: 150,
	},
];

let clicks: Promise<number[]> | undefined;

export default steps.map(
	({ name, aim }, step): Benchmark => ({
		name: `first click on ${name}`,
		against: `${aim} ms`,
		aim: 1,
		async run() {
			// Keeps the promise, not its result, so a second benchmark waits for the measurement
			// already under way.
			clicks ??= measureFirstClicks(steps);
			return { ours: (await clicks)[step] as number, beside: aim };
		},
	}),
);
