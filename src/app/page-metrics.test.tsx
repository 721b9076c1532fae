/*
 * Checks the page's metrics in a real browser: which of them are recorded at which moment, and how
 * layout shifts are added up. The first test goes through a window's life in order, from paint to
 * click to hiding, because each step releases further figures. The second feeds the meter made-up
 * shifts.
 */
import { recordUsageWith } from '@gannet/gannet-telemetry';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { createShiftMeter, recordPageMetrics } from './page-metrics';

test('a window records its first paints, its first answer and how much it moved, each once', async () => {
	const track = vi.fn();
	recordUsageWith(track);
	recordPageMetrics();
	const screen = await render(<button type="button">Connect</button>);
	const names = () => track.mock.calls.map(([name]) => name).sort();
	await expect.poll(names).toEqual(['First Contentful Paint']);
	await userEvent.click(screen.getByRole('button'));
	await expect.poll(names).toEqual(['First Contentful Paint', 'First Input Delay', 'Largest Contentful Paint']);

	vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
	// The first event records the shifts and removes its own listener, so the second must add
	// nothing.
	for (const _ of [1, 2]) document.dispatchEvent(new Event('visibilitychange'));
	expect(names()).toEqual([
		'Cumulative Layout Shift',
		'First Contentful Paint',
		'First Input Delay',
		'Largest Contentful Paint',
	]);
	for (const [, { value }] of track.mock.calls) expect(value).toBeGreaterThanOrEqual(0);
});

test('shifts count together that follow each other closely, but not those after an input', () => {
	const at = (startTime: number, value: number, hadRecentInput = false) => ({ startTime, value, hadRecentInput });
	expect(createShiftMeter()([])).toBe(0);
	const measure = createShiftMeter();
	expect(measure([at(0, 1)])).toBe(1);
	// 900 follows 0 within 1000 ms, so the sum is 1 + 2 = 3. The 50 after an input is skipped, and
	// 3000 starts a new group of 2.
	expect(measure([at(900, 2), at(1000, 50, true), at(3000, 2)])).toBe(3);
	// The six shifts up to 4500 make 6. 5400 is more than 5000 after the first and starts again at
	// 1.
	expect(createShiftMeter()([0, 900, 1800, 2700, 3600, 4500, 5400].map(time => at(time, 1)))).toBe(6);
});
