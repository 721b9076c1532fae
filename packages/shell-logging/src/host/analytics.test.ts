/*
 * Runs the analytics wrappers against a target that notes each call in one list, so the list shows
 * what got through and in which order. The throttling test uses real files in a temporary folder
 * and several instances that stand for separate processes.
 */
import { mkdtemp, rm, utimes } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { SampledAnalytics, ThrottledAnalytics, ToggleableAnalytics, type VeltoshAnalytics } from './analytics';

let sent: string[];
const target: VeltoshAnalytics = {
	identify: () => void sent.push('identify'),
	track: ({ event = '' }) => void sent.push(event),
	flush: async () => void sent.push('flush'),
};
const userId = 'me';
const track = (analytics: VeltoshAnalytics, ...events: string[]) => {
	for (const event of events) analytics.track({ userId, event });
};

beforeEach(() => {
	sent = [];
});

test('calls wait until statistics are allowed, and are forgotten when they are not', () => {
	const analytics = new ToggleableAnalytics(target);
	track(analytics, 'a');
	analytics.track({ event: 'anonymous' });
	// The message without an id was taken while paused; its error appears only now, and disable
	// clears it.
	expect(() => analytics.enable()).toThrow('Telemetry setup is missing userId or anonymousId');
	analytics.disable();
	track(analytics, 'b');
	analytics.enable();
	track(analytics, 'c');
	analytics.pause();
	track(analytics, 'd');
	expect(sent).toEqual(['c']);
	analytics.enable();
	expect(sent).toEqual(['c', 'd']);
	expect(() => analytics.track({ event: 'anonymous' })).toThrow('missing userId');
});

test('one process at a time sends a user’s events, and no more than the rate', async () => {
	const metadataPath = await mkdtemp(join(tmpdir(), 'gannet-analytics-'));
	onTestFinished(() => rm(metadataPath, { recursive: true }));
	// Only Date is faked, so timers and file access go on while the test moves the clock.
	vi.useFakeTimers({ toFake: ['Date'] });
	onTestFinished(() => void vi.useRealTimers());
	const open = () => {
		const analytics = new ThrottledAnalytics({ target, throttle: { rate: 2, timeframe: 1000, metadataPath } });
		analytics.identify({ userId });
		return analytics;
	};
	const first = open();
	track(first, 'a', 'b');
	// The identify call counts too: with a rate of 2 it and a use up the window, and b is dropped.
	await vi.waitFor(() => expect(sent).toEqual(['identify', 'a']));
	const second = open();
	track(second, 'other');
	await second.flush(); // must leave the count alone
	await first.flush();
	expect(sent).toEqual(['identify', 'a', 'flush', 'flush']);

	const third = open();
	track(third, 'c');
	await third.flush();
	// The third instance reads the full count from the file, so neither identify nor c comes
	// between the flushes.
	expect(sent.at(-2)).toBe('flush');
	// A window ends only when more than its 1000 milliseconds have passed.
	vi.advanceTimersByTime(1001);
	const fourth = open();
	track(fourth, 'd');
	await vi.waitFor(() => expect(sent.slice(-2)).toEqual(['identify', 'd']));

	// What was left behind by a process that was killed
	const old = new Date(Date.now() - 50_000_000);
	// The fourth instance never flushed and still holds its lock, which is made to look about 14
	// hours old.
	await utimes(`${fourth.metadataPath}.lock`, old, old);
	vi.advanceTimersByTime(1001);
	track(open(), 'e');
	await vi.waitFor(() => expect(sent.at(-1)).toBe('e'));
	expect(() => first.identify({ userId })).toThrow('Identify can only be called once');
});

test('a sample is drawn once', async () => {
	const analytics = new SampledAnalytics({ sampling: () => false, target });
	track(analytics, 'a');
	await analytics.flush();
	expect(sent).toEqual(['flush']);
});
