import { expect, onTestFinished, test, vi } from 'vitest';
import type { PageService } from '../protocol';
import { DesktopWindow } from './desktop-window';

test.each([
	['asks if something would be lost', ['the draft'], { questions: 1, closed: 0 }],
	['closes if nothing would be', [], { questions: 0, closed: 1 }],
	['closes if the page is gone', new Error('The page is gone'), { questions: 0, closed: 1 }],
])(
	'a window waits for its page, however busy that is, and %s; only quitting goes on without it',
	async (_, work, expected) => {
		vi.useFakeTimers({ toFake: ['setTimeout'] });
		onTestFinished(() => void vi.useRealTimers());
		const window = new DesktopWindow(1, { width: 1, height: 1, minWidth: 1, minHeight: 1 });
		const send = vi.fn().mockResolvedValue({});
		await window.attach({ targetId: 'page', send, browser: { send, ended: new Promise(() => {}), kill() {} } });
		let answer = () => {};
		const page = {
			findWork: () =>
				new Promise<string[]>((resolve, reject) => {
					answer = () => (work instanceof Error ? reject(work) : resolve(work));
				}),
			showMessageBox: vi.fn(() => new Promise(() => {})),
			setScale: async () => {},
		};
		window.connectPage(page as unknown as PageService);
		const count = () => ({
			questions: page.showMessageBox.mock.calls.length,
			closed: send.mock.calls.filter(([method]) => method === 'Target.closeTarget').length,
		});

		const quitting = window.findWork();
		await vi.advanceTimersByTimeAsync(5000);
		expect(await quitting).toEqual([]);
		void window.answerUnload();
		void window.answerUnload(); // the user clicks again
		await vi.advanceTimersByTimeAsync(60_000);
		expect(count()).toEqual({ questions: 0, closed: 0 });
		answer();
		await vi.waitFor(() => expect(count()).toEqual(expected));
	},
);
