/*
 * Plays three rounds of handleUncaughtException against a fake runtime: a copy that fails, two
 * errors at once while work would be lost, and a plain text followed by quitting. The rounds share
 * their mocks, so the calls add up.
 */
import type { DesktopRuntime } from '@gannet/desktop-runtime/main';
import { expect, test, vi } from 'vitest';
import { handleUncaughtException } from './unexpected-errors';

test('the user copies the error or quits, unless something would be lost; a copy that fails is no further error', async () => {
	const printed = vi.spyOn(console, 'error').mockReturnValue();
	// The second window reads this when asked, so a new value changes what would be lost.
	let work: string[] = [];
	const runtime = {
		name: 'Gannet',
		version: '1.2.3',
		windows: [{ findWork: async () => [] }, { findWork: async () => work }],
		showMessageBox: vi.fn(),
		writeClipboard: vi.fn().mockRejectedValue(new Error('No window is open')),
		quit: vi.fn(),
	};
	// Queues one answer for each dialog, in the order in which they appear.
	const answer = (...buttons: number[]) => {
		for (const button of buttons) runtime.showMessageBox.mockResolvedValueOnce({ button });
	};
	answer(1);
	await handleUncaughtException(runtime as unknown as DesktopRuntime, new Error('broken'));
	const [text] = runtime.writeClipboard.mock.calls[0] as [string];
	expect(text).toMatch(/^Gannet has encountered an unexpected error\nError: broken\n/);
	expect(text).not.toContain('node:');
	expect(runtime.quit).not.toHaveBeenCalled();

	work = ['the import of "cities.csv"'];
	// Both error dialogs are answered with quitting, but only one question follows, which is
	// cancelled. With the first round that makes 1 + 2 + 1 = 4 dialogs.
	answer(0, 0, 1);
	// The second error comes while the windows are still being asked because of the first.
	await Promise.all(
		['first', 'second'].map(text => handleUncaughtException(runtime as unknown as DesktopRuntime, text)),
	);
	expect(runtime.showMessageBox).toHaveBeenCalledTimes(4);
	expect(runtime.showMessageBox.mock.lastCall?.[0]).toMatchObject({
		message: 'Are you sure you want to quit?',
		detail: 'You will lose the import of "cities.csv".',
	});
	expect(runtime.quit).not.toHaveBeenCalled();

	work = [];
	answer(0);
	await handleUncaughtException(runtime as unknown as DesktopRuntime, 'only a text');
	expect(runtime.quit).toHaveBeenCalledOnce();
	printed.mockRestore();
});
