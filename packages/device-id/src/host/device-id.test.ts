/*
 * Runs getDeviceId with lookups made up here, so no real machine id is read. One test pins the
 * form of the hash and that upper and lower case give the same one. The table goes through the
 * ways to end without a machine id, expecting the text that is given and a single report.
 */
import { expect, test, vi } from 'vitest';
import { getDeviceId } from '.';

const never = () => new Promise<string>(() => {});

function abortWhileLookingUp() {
	const controller = new AbortController();
	const getMachineId = () => {
		// The lookup starts after getDeviceId has begun to listen; a signal aborted earlier would
		// fire no event any more.
		controller.abort();
		return never();
	};
	return { getMachineId, abortSignal: controller.signal };
}

test('the id is the same for every spelling of the machine id', async () => {
	const ids = await Promise.all(['ab-12', 'AB-12', 'other'].map(id => getDeviceId({ getMachineId: async () => id })));
	expect(ids[0]).toMatch(/^[0-9a-f]{64}$/);
	expect(ids[1]).toBe(ids[0]);
	expect(ids[2]).not.toBe(ids[0]);
});

test.each([
	[
		'an empty machine id',
		{ getMachineId: async () => '' },
		'unknown',
		'resolutionError',
		'Failed to resolve machine ID',
	],
	['a failure', { getMachineId: () => Promise.reject(new Error('No')) }, 'unknown', 'resolutionError', 'No'],
	['no answer', { getMachineId: never, timeout: 5 }, 'fallback', 'timeout', 'Timeout reached after 5 ms'],
	['an abort', abortWhileLookingUp(), 'fallback', 'abort', 'Aborted by abort signal'],
])('%s gives a text and is reported once', async (_name, options, id, kind, message) => {
	const onError = vi.fn();
	expect(await getDeviceId({ fallbackValue: 'fallback', onError, ...options })).toBe(id);
	expect(onError.mock.calls).toEqual([[kind, expect.objectContaining({ message })]]);
});
