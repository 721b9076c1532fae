/*
 * Runs the setup once against a fresh temporary folder and follows values between one main process
 * and two simulated windows. A save travels from a window's access over a channel pair to the main
 * endpoint, into the stored preferences, and back as a broadcast. The steps build on each other,
 * since the setup succeeds only once per process and later expectations count on the theme and
 * listener calls left by earlier ones.
 */
import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import {
	connect,
	createChannelPair,
	createMainEndpoint,
	createWindowEndpoint,
	setMainEndpoint,
} from '@gannet/ferrule-ipc';
import { setApplicationFacts } from '@gannet/gannet-utils';
import { afterAll, expect, test, vi } from 'vitest';
import type { PreferencesAccess } from '..';
import { createWindowPreferencesAccess } from '../window-access';
import { PersistentStorage } from './persistent-storage';
import { setupPreferencesAndUser } from './setup';

const folder = await mkdtemp(join(tmpdir(), 'gannet-preferences-'));
afterAll(() => rm(folder, { recursive: true }));

const safeStorage = {
	asked: Promise.resolve(false),
	isEncryptionAvailable: () => false,
	encryptString: () => new Uint8Array(),
	decryptString: () => '',
};

test('windows and the main process share their preferences', async () => {
	setApplicationFacts({ storagePath: folder });
	const endpoint = createMainEndpoint(() => undefined);
	setMainEndpoint(endpoint);
	const { preferences } = await setupPreferencesAndUser({ cli: { readOnly: true } }, safeStorage);

	const { id } = preferences.getPreferencesUser();
	expect(await readdir(join(folder, 'Users'))).toEqual([`${id}.json`]);
	await expect(setupPreferencesAndUser({}, safeStorage)).rejects.toThrow('Preferences setup already been called!');

	// Each window has its own channel pair: one end is attached to the main endpoint under the
	// window's id, the other carries the window's requests.
	const openWindow = (windowId: number) => {
		const { ends } = createChannelPair();
		endpoint.attach(windowId, connect(ends[0]));
		return createWindowPreferencesAccess(createWindowEndpoint(connect(ends[1])), preferences.getPreferences());
	};
	const windows: PreferencesAccess[] = [openWindow(1), openWindow(2)];
	const [first, second] = windows as [PreferencesAccess, PreferencesAccess];
	const listener = vi.fn();
	const end = second.onPreferenceValueChanged('theme', listener);

	expect((await first.savePreferences({ theme: 'DARK' })).theme).toBe('DARK');
	expect(first.getPreferences().theme).toBe('DARK');
	// The saving window has the answer to its own call, but the other learns of it by broadcast,
	// so this has to wait.
	await vi.waitFor(() => expect(second.getPreferences().theme).toBe('DARK'));
	expect(listener.mock.calls).toEqual([['DARK']]);
	// Ended before the theme turns to LIGHT, so the count at the end of the test stays at one.
	end();

	await new PersistentStorage(safeStorage, folder).updatePreferences({ theme: 'LIGHT' }); // as another copy would
	await preferences.refreshPreferences();
	await vi.waitFor(() => expect(second.getPreferences().theme).toBe('LIGHT'));

	// Each save changes a value of its own, all at once.
	const keys = Object.entries(await first.getConfigurableUserPreferences())
		.filter(([key, value]) => value === false && key !== 'enableShell')
		.map(([key]) => key);
	// Even positions go through the first window and odd ones through the second, so saves from
	// both overlap.
	await Promise.all(keys.map((key, i) => windows[i % 2]?.savePreferences({ [key]: true })));
	for (const access of [...windows, preferences]) {
		const values: Record<string, unknown> = await access.refreshPreferences();
		// `enableDevTools` was saved as true too, but read-only on the command line keeps its
		// effective value false.
		expect(keys.filter(key => values[key] !== true && key !== 'enableDevTools')).toEqual([]);
	}

	await expect(first.savePreferences({ maximumNumberOfActiveConnections: 'many' as never })).rejects.toThrow();
	expect((await second.getPreferenceStates()).readOnly).toBe('set-cli');
	const sandbox = await second.createSandbox();
	await sandbox.savePreferences({ theme: 'DARK' });
	expect(preferences.getPreferences().theme).toBe('LIGHT');
	expect(listener).toHaveBeenCalledTimes(1);
});
