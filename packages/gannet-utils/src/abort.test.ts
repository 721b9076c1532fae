/*
 * Checks how cancellations are recognised and how an abort ends a race or a wait. Signals are
 * tried both when aborted beforehand and when aborted midway, and the very same reason object must
 * come out. Without an abort, the promise's own result or error must come through.
 */
import { expect, test } from 'vitest';
import { AbortError, createCancelError, isCancelError, raceWithAbort, throwIfAborted, waitWithAbort } from '.';

/**
 * As this never settles, only the abort can end the races that use it.
 */
const never = new Promise<never>(() => {});

test('a cancellation is known by its name', () => {
	expect(isCancelError(createCancelError())).toBe(true);
	expect(createCancelError().message).toBe('This operation was aborted');
	expect(createCancelError('Stopped').message).toBe('Stopped');
	expect(isCancelError(Object.assign(new Error(), { name: 'AbortError' }))).toBe(true);
	for (const other of [new Error(), null, undefined]) expect(isCancelError(other)).toBe(false);
});

test("everyone gets the signal's own reason", async () => {
	const reason = new Error('Enough');
	const aborted = AbortSignal.abort(reason);
	expect(() => throwIfAborted(aborted)).toThrow(reason);
	expect(() => throwIfAborted()).not.toThrow();
	await expect(raceWithAbort(never, aborted)).rejects.toBe(reason);
	const controller = new AbortController();
	const race = raceWithAbort(never, controller.signal);
	const wait = waitWithAbort(100_000, controller.signal);
	controller.abort(reason);
	await expect(race).rejects.toBe(reason);
	await expect(wait).rejects.toBe(reason);
	// A reason of null counts as none, so the fallback error takes its place.
	await expect(raceWithAbort(never, AbortSignal.abort(null))).rejects.toBeInstanceOf(AbortError);
});

test('without an abort the outcome is that of the promise', async () => {
	const { signal } = new AbortController();
	await expect(raceWithAbort(Promise.resolve(1), signal)).resolves.toBe(1);
	await expect(raceWithAbort(Promise.reject(new Error('No')), signal)).rejects.toThrow('No');
	// The signal stays quiet here, so the timer alone ends the wait.
	await expect(waitWithAbort(1, signal)).resolves.toBeUndefined();
});
