/*
 * Drives a `DesktopWindow` without a browser: a stub `send` takes the protocol's calls, and the
 * tests judge the window by what it has sent. One test covers closing while the page is slow to
 * answer, the other how a window is fitted into the room on the screen.
 */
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
		// Only `setTimeout` is faked, so that the seconds and minutes below pass at once.
		vi.useFakeTimers({ toFake: ['setTimeout'] });
		onTestFinished(() => void vi.useRealTimers());
		const window = new DesktopWindow(1, { width: 1, height: 1, minWidth: 1, minHeight: 1 });
		const send = vi.fn().mockResolvedValue({});
		await window.attach({ targetId: 'page', send, browser: { send, ended: new Promise(() => {}), kill() {} } });
		let answer = () => {};
		const page = {
			findWork: () =>
				new Promise<string[]>((resolve, reject) => {
					// Each call replaces `answer`, so the test settles only the latest one.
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

		// Quitting takes a silent page for one without work after 5 seconds at most.
		const quitting = window.findWork();
		await vi.advanceTimersByTimeAsync(5000);
		expect(await quitting).toEqual([]);
		// Two requests to close may lead to only one question or one closing, and a minute of
		// silence to neither.
		void window.answerUnload();
		void window.answerUnload(); // the user clicks again
		await vi.advanceTimersByTimeAsync(60_000);
		expect(count()).toEqual({ questions: 0, closed: 0 });
		answer();
		await vi.waitFor(() => expect(count()).toEqual(expected));
	},
);

/**
 * The stub reports these bounds whatever was set: the right edge is at 10 + 1432 = 1442, the
 * bottom at 20 + 810 = 830.
 */
const large = { left: 10, top: 20, width: 1432, height: 810 };
const maximized = { windowState: 'maximized' };

// `further` is what the window sets after its first size. In a room 1440 wide, the edge at 1442 is
// 2 too far, so `left` goes from 10 to 8. In one 1280 wide, the width of 1432 can't fit at all: it
// is cut to 1280 at `left` 0, and the window is then maximized.
test.each<[system: NodeJS.Platform, wayland: string, room: { width: number; height: number }, further: object[]]>([
	['linux', '', { width: 1280, height: 1000 }, [{ ...large, left: 0, width: 1280 }, maximized]],
	['linux', '', { width: 1440, height: 900 }, [{ ...large, left: 8 }]],
	['linux', '', { width: 1600, height: 840 }, [maximized]],
	['linux', '', { width: 1600, height: 1000 }, []],
	['linux', 'wayland-0', { width: 1280, height: 720 }, [{ left: 0, top: 0, width: 1280, height: 720 }]],
	['win32', '', { width: 1280, height: 720 }, [{ left: 0, top: 0, width: 1280, height: 720 }]],
	['darwin', '', { width: 1280, height: 720 }, [{ left: 0, top: 0, width: 1280, height: 720 }]],
])('on %s%s a window fits into %j, and keeps its title bar in sight', async (system, wayland, room, further) => {
	vi.spyOn(process, 'platform', 'get').mockReturnValue(system);
	vi.stubEnv('WAYLAND_DISPLAY', wayland);
	onTestFinished(() => {
		vi.restoreAllMocks();
		vi.unstubAllEnvs();
	});
	const { width, height } = large;
	const window = new DesktopWindow(1, { width, height, minWidth: 1, minHeight: 1 });
	const set: unknown[] = [];
	const send = async (method: string, params?: { bounds?: object }) => {
		// One reply serves every method: `bounds` for a question about the window, `result.value`
		// for a script evaluated in the page.
		if (method === 'Browser.setWindowBounds') set.push(params?.bounds);
		return { bounds: large, result: { value: { left: 0, top: 0, ...room } } } as never;
	};
	await window.attach({ targetId: 'page', send, browser: { send, ended: new Promise(() => {}), kill() {} } });
	expect(set).toEqual([{ width, height }, ...further]);
});
