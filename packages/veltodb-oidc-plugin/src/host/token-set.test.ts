/*
 * Checks how long tokens wait for their renewal and that a timer outlasts the limit of setTimeout,
 * 2 ** 31 - 1 ms. The clock is passed in or faked, so no test really waits.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { startTimer } from './long-timer';
import { automaticRefreshTimeoutMS } from './token-set';

afterEach(() => {
	vi.useRealTimers();
});

test.each([
	[3600, 3_300_000],
	[400, 200_000],
	[60, 30_000],
	[59, undefined],
	[-1, undefined],
])('tokens with %i s left are renewed after %s ms', (lifetime, delay) => {
	const set = { refresh_token: 'a', expiresAt: 1000 + lifetime, claims: { aud: 'a', sub: 'a', exp: 1100 } };
	expect(automaticRefreshTimeoutMS(set, false, 1_000_000)).toBe(delay);
	// Here claims.exp wins over expiresAt: at second 1000 it leaves 100 s, and half of that beats
	// 100 - 300.
	expect(automaticRefreshTimeoutMS(set, true, 1_000_000)).toBe(50_000);
	expect(automaticRefreshTimeoutMS({ ...set, refresh_token: undefined }, true, 1_000_000)).toBe(undefined);
});

test('a timer may take months', () => {
	vi.useFakeTimers();
	const callback = vi.fn();
	const delay = 2 ** 32;
	startTimer(callback, delay);
	vi.advanceTimersByTime(delay - 1);
	expect(callback).not.toHaveBeenCalled();
	vi.advanceTimersByTime(1);
	expect(callback).toHaveBeenCalledOnce();
	const cancel = startTimer(callback, delay);
	vi.advanceTimersByTime(2 ** 31);
	cancel();
	expect(vi.getTimerCount()).toBe(0);
});
