/*
 * Pins how often a list is read, and that a failed read ends the reading.
 */
import { expect, test } from 'vitest';
import { readSettled } from './index';

test('a list is read until nothing has changed in the meantime', async () => {
	let changes = 5;
	let reads = 0;
	// The first two reads raise the count to 6 and 7; the third leaves it at 7 and is returned.
	const read = async () => {
		if (reads++ < 2) changes++;
		return changes;
	};
	expect([await readSettled(() => changes, read), reads]).toEqual([7, 3]);
	await expect(
		readSettled(
			() => changes++,
			() => Promise.reject(new Error('gone')),
		),
	).rejects.toThrow('gone');
});
