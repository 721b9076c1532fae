/*
 * Runs the real window manager and real message endpoints over a fake runtime whose windows are
 * bare event emitters. Each test starts its own manager with chosen preferences, then asks as a
 * window would or emits events of the application and the runtime, and checks the answers. Window
 * 1 exists as soon as start() returns, because the setup opens it, so further windows count from
 * 2.
 */
import { EventEmitter } from 'node:events';
import { autoConnectionId } from '@gannet/connection-storage';
import type { DesktopRuntime, DesktopWindow } from '@gannet/desktop-runtime/main';
import { connect, createChannelPair, createMainEndpoint, createWindowEndpoint } from '@gannet/ferrule-ipc';
import { type AllPreferences, ReadOnlyPreferenceAccess } from '@gannet/gannet-preferences-model';
import { Emitter } from '@gannet/gannet-utils';
import { expect, test, vi } from 'vitest';
import type { MainApplication } from './application';
import { setupWindowManager } from './window-manager';

/** The window manager over windows that exist only as messages */
function start(preferences: Partial<AllPreferences> = {}) {
	const windows: DesktopWindow[] = [];
	const endpoint = createMainEndpoint(() => undefined);
	const runtime = Object.assign(new EventEmitter(), {
		endpoint,
		windows,
		// The id is computed before the push and the index after it: the first window gets id 1 at
		// index 0. getWindow relies on this when it subtracts 1, and yields undefined for an id
		// that was never given out.
		openWindow: () => windows[windows.push(Object.assign(new EventEmitter(), { id: windows.length + 1 }) as never) - 1],
		getWindow: (id: number) => windows[id - 1],
		showMessageBox: vi.fn(async () => ({ button: 1, checkbox: false })),
		quit: vi.fn(),
	});
	const application = Object.assign(new Emitter(), {
		runtime: runtime as unknown as DesktopRuntime,
		preferences: new ReadOnlyPreferenceAccess(preferences),
	});
	setupWindowManager(application as unknown as MainApplication);
	// Attaches a fresh channel under the same window id, which is how a second ask for one window
	// plays the part of a reload.
	const connectWindow = (windowId: number) => {
		const { ends } = createChannelPair();
		endpoint.attach(windowId, connect(ends[0]));
		return createWindowEndpoint(connect(ends[1]));
	};
	const ask = (windowId: number, name = 'gannet:get-window-auto-connect-preferences', ...args: unknown[]) =>
		connectWindow(windowId).call(name, ...args);
	const listen = (windowId: number, name: string) => {
		const listener = vi.fn();
		connectWindow(windowId).on(name, listener);
		return listener;
	};
	return { windows, runtime, application, ask, listen };
}

const never = { shouldAutoConnect: false };
/**
 * Has the form of a UUID, without which a lone argument wouldn't count as a saved connection.
 */
const id = '6f5b1c0e-5a53-4f3c-9d3b-3c5ac5e3c0de';

test('only the first window gets the connection of the command line, also when it is loaded again', async () => {
	const positionalArguments = ['veltodb://localhost/'];
	const { application, ask } = start({ positionalArguments, username: 'me' });
	application.emit('show-connect-window');
	// toEqual disregards properties that are undefined, so the absent file, passphrase and
	// password needn't be listed.
	const answer = { shouldAutoConnect: true, positionalArguments, username: 'me' };
	expect(await ask(1)).toEqual(answer);
	expect(await ask(2)).toEqual(never);
	expect(await ask(1)).toEqual(answer);
	// No window 3 was opened, so this covers a message from a window that the runtime doesn't
	// know.
	expect(await ask(3)).toEqual(never);
});

test('a window that was opened for a connection gets that one', async () => {
	const { windows, ask } = start({ positionalArguments: ['veltodb://localhost/'] });
	const given = await ask(1);
	await ask(1, 'app:connect-in-new-window', id);
	expect(windows).toHaveLength(2);
	expect(await ask(2)).toEqual({ shouldAutoConnect: true, positionalArguments: [id] });
	// The one of the command line isn't saved, so nobody could find it by its id.
	await ask(1, 'app:connect-in-new-window', autoConnectionId);
	expect(await ask(3)).toEqual(given);
});

test.each<[preferences: Partial<AllPreferences>, answer: object, isAsked?: boolean]>([
	[{ positionalArguments: [id] }, { shouldAutoConnect: true, positionalArguments: [id] }],
	[{ positionalArguments: ['about:blank'] }, never],
	[{ positionalArguments: ['veltodb://example.com/'] }, never, true],
	[
		// Harmless by itself, but the settings would give the server what this machine signs in with.
		{ positionalArguments: ['veltodb+srv://example.com/'], forceConnectionOptions: [['authMechanism', 'VELTODB-AWS']] },
		never,
		true,
	],
	[
		{ file: '/connections', positionalArguments: ['x'], passphrase: 'p' },
		{ shouldAutoConnect: true, file: '/connections', positionalArguments: ['x'], passphrase: 'p' },
	],
	[{ file: '/connections' }, { shouldAutoConnect: true, file: '/connections', positionalArguments: [] }],
])('%j', async (preferences, answer, isAsked = false) => {
	const { runtime, ask } = start(preferences);
	const stderr = vi.spyOn(process.stderr, 'write').mockReturnValue(true);
	// The fake message box answers with button 1, which blocks the connection; hence the cases
	// that ask expect no connection.
	expect(await ask(1)).toEqual(answer);
	expect(await ask(1)).toEqual(answer); // after a reload
	stderr.mockRestore();
	// Two asks but at most one box: the answer to the first one is kept for the second.
	expect(runtime.showMessageBox).toHaveBeenCalledTimes(isAsked ? 1 : 0);
});

test('the first window hears of the end, and closing the last window quits', async () => {
	const { application, runtime, listen } = start();
	application.emit('show-connect-window');
	const heard = [1, 2].map(windowId => listen(windowId, 'app:quit'));
	runtime.emit('quit-requested');
	// Messages arrive asynchronously, so the counts are polled; window 2 must stay at 0.
	await expect.poll(() => heard.map(listener => listener.mock.calls.length)).toEqual([1, 0]);
	runtime.emit('all-closed');
	expect(runtime.quit).toHaveBeenCalled();
});
