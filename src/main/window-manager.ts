/*
 * Opens the program's windows and answers their messages. A window asks after loading which
 * connection it should open by itself, and the answer comes from the connection it was opened for
 * or, for the first window that asks, from the command line. The map of connection ids, the first
 * window's id and the user's kept answer live in the closure of the setup, so they last as long as
 * the program and survive a reload of a window.
 */
import { extname } from 'node:path';
import { UUID } from '@gannet/bson';
import { getForcedAtStart } from '@gannet/connection-info';
import { type AutoConnectPreferences, autoConnectionId } from '@gannet/connection-storage';
import {
	type DesktopWindow,
	type FindOptions,
	openOrTell,
	openPath,
	showItemInFolder,
} from '@gannet/desktop-runtime/main';
import type { MainEvent } from '@gannet/ferrule-ipc';
import { debug } from '@gannet/gannet-logging';
import type { MainApplication } from './application';
import { shouldBlockAutoConnect } from './connection-string-guard';

const print = debug.extend('window-manager');

/**
 * A platform that isn't listed gets the height 810.
 */
const heights: Partial<Record<NodeJS.Platform, number>> = { win32: 840, darwin: 780 };

/** Opens the first window, and further ones when they are asked for. */
export function setupWindowManager(application: MainApplication) {
	const { runtime, preferences } = application;
	/** The connections that windows were opened for */
	const connectionIds = new Map<number, string>();
	/** The window that opens the connection of the command line by itself. */
	let firstWindowId: number | undefined;
	/** The user's answer about the connection string of the command line, which counts until the end. */
	let isBlocked: Promise<boolean> | undefined;

	function createMainWindow(connectionId?: string) {
		const options = {
			width: 1432,
			height: heights[process.platform] ?? 810,
			minWidth: Number(process.env.GANNET_MIN_WIDTH ?? 1025),
			minHeight: Number(process.env.GANNET_MIN_HEIGHT ?? 640),
		};
		print('creating new main window:', options);
		const window = runtime.openWindow(options);
		// Kept until the window closes and not removed when it is read, so that a reloaded window
		// gets the same connection again.
		if (connectionId) connectionIds.set(window.id, connectionId);
		window.on('closed', () => {
			print('Window closed. Dereferencing.');
			connectionIds.delete(window.id);
		});
		window.on('download-finished', path => runtime.endpoint.sendTo(window.id, 'download-finished', { path }));
		window.on('download-failed', filename => runtime.endpoint.sendTo(window.id, 'download-failed', { filename }));
		// Emitted synchronously, also for the window that the setup itself opens: a listener has
		// to be on the application before setupWindowManager is called.
		application.emit('new-window', window);
	}

	async function getWindowAutoConnectPreferences(window?: DesktopWindow): Promise<AutoConnectPreferences> {
		if (!window) return { shouldAutoConnect: false };
		// The first window to ask takes this place, and keeps it after it has closed.
		firstWindowId ??= window.id;
		const connectionId = connectionIds.get(window.id);
		// The id autoConnectionId stands for the connection of the command line, which no store
		// can look up. A window opened with it goes on below, even if it isn't the first.
		if (connectionId && connectionId !== autoConnectionId)
			return { positionalArguments: [connectionId], shouldAutoConnect: true };
		if (!connectionId && window.id !== firstWindowId) return { shouldAutoConnect: false };

		const {
			file,
			positionalArguments = [],
			passphrase,
			username,
			password,
			trustedConnectionString,
		} = preferences.getPreferences();
		const [connectionString] = positionalArguments;
		// Only a single UUID without a file names a saved connection; it is passed on without a
		// question to the user.
		const isSavedConnection = !file && positionalArguments.length === 1 && UUID.isValid(connectionString);
		if (isSavedConnection) return { positionalArguments, shouldAutoConnect: true };
		if (!file) {
			// Also true for an empty list, so a start without arguments ends here and connects to
			// nothing.
			if (positionalArguments.every(argument => argument.startsWith('about:'))) return { shouldAutoConnect: false };
			// The promise itself is stored, not its result: a window that asks again while the box
			// is still open waits for the same answer instead of opening a second box.
			isBlocked ??= getForcedAtStart(preferences).then(forced =>
				shouldBlockAutoConnect({ connectionString, trustedConnectionString, forced }, runtime, window),
			);
			if (await isBlocked) return { shouldAutoConnect: false };
		}
		return { file, positionalArguments, passphrase, username, password, shouldAutoConnect: true };
	}

	application.on('show-connect-window', () => createMainWindow());
	runtime.endpoint.respondTo({
		'gannet:get-window-auto-connect-preferences': ({ windowId }: MainEvent) =>
			getWindowAutoConnectPreferences(runtime.getWindow(windowId)),
		'app:connect-in-new-window': (_: MainEvent, connectionId: string) => createMainWindow(connectionId),
		'app:find-in-page': ({ windowId }: MainEvent, text: string, options?: FindOptions) =>
			runtime.getWindow(windowId)?.findInPage(text, options),
		'app:stop-find-in-page': ({ windowId }: MainEvent) => runtime.getWindow(windowId)?.stopFindInPage(),
	});
	// Messages that one window sends to all of them
	for (const name of ['gannet:deployment-changed', 'gannet:diagram-changed']) {
		runtime.endpoint.on(name, (_: MainEvent, ...change: unknown[]) => runtime.endpoint.broadcast(name, ...change));
	}
	runtime.endpoint.on('show-file', ({ windowId }: MainEvent, path: string) => {
		void openOrTell(runtime.getWindow(windowId) ?? runtime, showItemInFolder, path);
	});
	runtime.endpoint.on('open-log-file', ({ windowId }: MainEvent, path: string) => {
		// A path such as "a.txt" is ignored without a message; only the extension ".log" gets
		// through.
		if (extname(path) === '.log') void openOrTell(runtime.getWindow(windowId) ?? runtime, openPath, path);
	});
	runtime.on('quit-requested', () => {
		// One window is enough to hear of the end; without any there is nobody to tell.
		const [first] = runtime.windows;
		if (!first) return;
		print(`Telling window ${first.id} that the program quits`);
		runtime.endpoint.sendTo(first.id, 'app:quit');
	});
	runtime.on('all-closed', () => runtime.quit());
	// Comes last, so that the handlers are in place before the first window can send anything.
	createMainWindow();
}
