/*
 * Checks the wording of ages against a clock set to noon on 31 January 2027, then that a mounted
 * component redraws by itself as that clock moves on.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { formatDate, useFormattedDate } from './formatted-date';

const now = new Date(2027, 0, 31, 12).getTime();
const [second, hour, day] = [1000, 3_600_000, 86_400_000];

beforeEach(() => {
	vi.useFakeTimers({ now, toFake: ['Date', 'setInterval', 'clearInterval'] });
});
afterEach(() => {
	vi.useRealTimers();
});

// 90 seconds are 1.5 minutes and round up to 2. 28 days are no longer under the end of the last
// unit, so the date is shown. A time one hour ahead has a negative age, which is under the first
// unit's end already, so it is counted in seconds.
test.each([
	[0, 'now'],
	[59 * second, '59 seconds ago'],
	[90 * second, '2 minutes ago'],
	[3 * hour, '3 hours ago'],
	[day, 'yesterday'],
	[6 * day, '6 days ago'],
	[14 * day, '2 weeks ago'],
	[28 * day, 'January 3, 2027'],
	[-hour, 'in 3,600 seconds'],
])('%i ms ago: %s', (age, text) => {
	expect(formatDate(now - age)).toBe(text);
});

test('a date on the page stays current', async () => {
	const Age = ({ of }: { of?: number }) => useFormattedDate(of) ?? 'never';
	const screen = await render(<Age of={now} />);
	await expect.element(screen.getByText('now')).toBeVisible();
	// One full interval of the hook: the faked clock moves the date and fires the redraw together.
	vi.advanceTimersByTime(60 * second);
	await expect.element(screen.getByText('1 minute ago')).toBeVisible();
	await screen.rerender(<Age />);
	await expect.element(screen.getByText('never')).toBeVisible();
});
