/*
 * Checks the order of a queue whose first two tasks fail. The last task returns the steps noted
 * before it, so its result proves the order.
 */
import { expect, test } from 'vitest';
import { createQueue } from './index';

test('each task begins when the one before has ended, however it did', async () => {
	const enqueue = createQueue();
	const steps: string[] = [];
	let release = () => {};
	const first = enqueue(
		() =>
			new Promise<void>((_, reject) => {
				release = () => reject(new Error('first'));
			}),
	);
	const second = enqueue(() => {
		steps.push('second');
		throw new Error('second');
	});
	const third = enqueue(() => [...steps, 'third']);
	// Gives the first task its turn: until it has run, `release` does nothing.
	await Promise.resolve();
	steps.push('first');
	release();
	await expect(first).rejects.toThrow('first');
	await expect(second).rejects.toThrow('second');
	expect(await third).toEqual(['first', 'second', 'third']);
});
