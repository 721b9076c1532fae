/*
 * Counts the copies after each event to show how throttled and immediate ones mix, and that none
 * follows the stop.
 */
import { Emitter } from '@gannet/gannet-utils';
import { expect, test, vi } from 'vitest';
import { followModel } from '.';

test('a copy waits for the end of a burst, but for an event that the user waits for', async () => {
	const model = new Emitter();
	const copy = vi.fn();
	const stop = followModel(model, { atOnce: ['change:status'], throttled: ['add:members'] }, copy);
	const countAfter = (event: string) => {
		model.emit(event);
		return copy.mock.calls.length;
	};
	// The second event waits; the status cancels that wait and copies at once. The last two share
	// the third copy, at the end of the period.
	expect(['add:members', 'add:members', 'change:status', 'add:members', 'add:members'].map(countAfter)).toEqual([
		1, 1, 2, 2, 2,
	]);
	await vi.waitFor(() => expect(copy).toHaveBeenCalledTimes(3));
	stop();
	expect(['change:status', 'add:members'].map(countAfter)).toEqual([3, 3]);
	expect(model.eventNames()).toEqual([]);
});
