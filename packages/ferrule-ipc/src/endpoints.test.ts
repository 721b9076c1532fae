/*
 * Runs a main endpoint and two window endpoints in one process, each window joined to it by a
 * channel pair of its own, and checks what passes between them. Requests go from a window to the
 * main endpoint and come back as replies, while broadcasts go the other way. Messages arrive later
 * than they are sent, so the tests wait for an effect before they compare anything.
 */
import { connect, createChannelPair, createMainEndpoint, createWindowEndpoint } from '@gannet/ferrule-ipc';
import { expect, test, vi } from 'vitest';

function setUp() {
	let focused: number | undefined;
	const main = createMainEndpoint(() => focused);
	const openWindow = (windowId: number) => {
		const { ends, close } = createChannelPair();
		main.attach(windowId, connect(ends[0]));
		return { ...createWindowEndpoint(connect(ends[1])), close };
	};
	return {
		main,
		windows: [openWindow(1), openWindow(2)] as const,
		focus(windowId: number) {
			focused = windowId;
		},
	};
}

test('each request gets its own reply, also among overlapping ones', async () => {
	const { main, windows } = setUp();
	const release: (() => void)[] = [];
	main.respondTo(
		'slow',
		({ windowId }, text: string) => new Promise(done => release.push(() => done(`${windowId} ${text}`))),
	);
	// Each window numbers its requests by itself, so 'a' and 'c' both go out as number 1 and are
	// told apart by their connection alone.
	const calls = [windows[0].call('slow', 'a'), windows[0].call('slow', 'b'), windows[1].call('slow', 'c')];
	await vi.waitFor(() => expect(release).toHaveLength(3));
	for (const answer of release.reverse()) answer();
	expect(await Promise.all(calls)).toEqual(['1 a', '1 b', '2 c']);
});

test('every way to fail becomes an error reply', async () => {
	const { main, windows } = setUp();
	main.respondTo({
		throws: () => {
			throw new Error('thrown');
		},
		returns: () => new Error('returned'),
		rejects: async () => {
			throw Object.assign(new Error('rejected'), { code: 7 });
		},
		answers: () => undefined,
	});
	await expect(windows[0].call('throws')).rejects.toThrow('thrown');
	await expect(windows[0].call('returns')).rejects.toThrow('returned');
	await expect(windows[0].callQuiet('rejects')).rejects.toMatchObject({ message: 'rejected', code: 7 });
	expect(await windows[0].call('answers')).toBeUndefined();
});

test('broadcasts reach every window or the focused one', async () => {
	const { main, windows, focus } = setUp();
	const heard: unknown[] = [];
	const removed = () => heard.push('removed');
	for (const [index, window] of windows.entries()) {
		window.on('news', (_, text: string) => heard.push([index, text]));
		window.on('news', removed);
		window.off('news', removed);
	}
	// No window has the focus yet, so this matches no connection and is not kept for later.
	main.broadcastFocused('news', 'nobody');
	main.broadcast('news', 'all');
	focus(2);
	main.broadcastFocused('news', 'second');
	await vi.waitFor(() =>
		expect(heard).toEqual([
			[0, 'all'],
			[1, 'all'],
			[1, 'second'],
		]),
	);
});

test('what comes before anybody listens waits for the first listener, and only for that', async () => {
	const { main, windows } = setUp();
	const [window] = windows;
	const heard = vi.fn();
	main.broadcast('open', 'early');
	main.broadcast('open', 'latest');
	main.broadcast('ready');
	// 'ready' is sent last, so once it is heard both 'open' messages have come and found no
	// listener.
	await new Promise<void>(resolve => window.on('ready', () => resolve()));
	window.on('open', (_, text: string) => heard('first', text));
	window.on('open', (_, text: string) => heard('second', text));
	// 'latest' has replaced 'early', and the first listener takes it away, so the second gets
	// nothing until the next broadcast.
	await vi.waitFor(() => expect(heard.mock.calls).toEqual([['first', 'latest']]));
	main.broadcast('open', 'late');
	await vi.waitFor(() =>
		expect(heard.mock.calls.slice(1)).toEqual([
			['first', 'late'],
			['second', 'late'],
		]),
	);
});

test('an invoke service takes options and a signal, and raises its errors again', async () => {
	const { main, windows } = setUp();
	class Storage {
		private name = 'storage';
		load({ id, signal }: { id: number; signal?: AbortSignal }) {
			return { id, name: this.name, aborted: signal?.aborted };
		}
		async save(_: object) {
			throw Object.assign(new TypeError('locked'), { passphraseRequired: true, retry() {} });
		}
	}
	main.createHandle('Storage', new Storage(), ['load', 'save']);
	const storage = windows[0].createInvoke<Storage, 'load' | 'save'>('Storage', ['load', 'save']);
	// `aborted` is false and not undefined because the handler puts a signal of its own into the
	// options, even when the caller gives none.
	expect(await storage.load({ id: 3 })).toEqual({ id: 3, name: 'storage', aborted: false });
	expect(await storage.load({ id: 4, signal: AbortSignal.abort() })).toMatchObject({ aborted: true });
	const error = await storage.save({}).catch((error: unknown) => error);
	expect(error).toMatchObject({ name: 'TypeError', message: 'locked', passphraseRequired: true });
	// No class crosses with a failure, only the name: the caller gets a plain Error called
	// TypeError. A function such as `retry` can't be sent and is left out.
	expect(error).not.toBeInstanceOf(TypeError);
	expect(error).not.toHaveProperty('retry');
});
