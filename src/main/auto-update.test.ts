/*
 * Drives the update manager from its first state to a resting one, against an HTTP server on the
 * loopback address, a fake message box and fake openers in PATH. A scene gives the service's
 * answer, the stored preferences, the pressed buttons and the updater. From it `start` builds the
 * surroundings, sets the manager going and records states, requests, broadcasts and exit handlers.
 * The tests wait with `reach` for a state, and then compare what was recorded. `start` also
 * registers the clean-up, so that each call has a folder, a server and a manager of its own.
 */
import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createMainEndpoint } from '@gannet/ferrule-ipc';
import { createNoopLogger } from '@gannet/gannet-logging';
import {
	createPreferencesAccess,
	InMemoryStorage,
	Preferences,
	type UserPreferences,
} from '@gannet/gannet-preferences-model';
import { Emitter } from '@gannet/gannet-utils';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { MainApplication } from './application';
import { setupAutoUpdate, type Updater, type UpdateState } from './auto-update';

const update = { name: '1.50.0', from: '1.46.7', to: '1.50.0' };
const outdated = { reason: 'outdated-operating-system', expectedVersion: '12' };

interface Scene {
	/** What the update service answers */
	answer?: [status: number, body?: unknown];
	/**
	 * Laid over `autoUpdates: true`, so a scene that says nothing of it begins with an automatic
	 * check.
	 */
	preferences?: Partial<UserPreferences>;
	/** The buttons that the user presses, one box after the other */
	buttons?: number[];
	/**
	 * Without one the manager can't install anything, and sends the user to the download instead.
	 */
	updater?: Updater;
	productId?: string;
}

/** The manager beside an update service, a user and a system that opens addresses */
async function start({ answer = [200, update], preferences: stored, buttons = [], updater, productId }: Scene) {
	const folder = mkdtempSync(join(tmpdir(), 'gannet-test-'));
	const opened = join(folder, 'opened');
	// Linux and macOS open addresses with different commands. Either one writes its first argument
	// to a file, which `getOpened` reads back.
	for (const name of ['xdg-open', 'open']) {
		writeFileSync(join(folder, name), `#!/bin/sh\nprintf %s "$1" > ${opened}\n`);
		chmodSync(join(folder, name), 0o755);
	}
	vi.stubEnv('PATH', folder);
	const requests: string[] = [];
	const server = createServer(({ url = '' }, response) => {
		requests.push(url);
		// With a status alone, the body is undefined and the response ends empty.
		response.writeHead(answer[0]).end(JSON.stringify(answer[1]));
	});
	await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
	// Also needed where CI is set, since the setup gives no manager there without this variable.
	vi.stubEnv('FERRULE_AUTO_UPDATE_ENDPOINT_OVERRIDE', `http://127.0.0.1:${(server.address() as AddressInfo).port}`);

	const preferences = new Preferences({
		logger: createNoopLogger(),
		preferencesStorage: new InMemoryStorage({ autoUpdates: true, ...stored }),
	});
	const endpoint = createMainEndpoint(() => undefined);
	const broadcast = vi.spyOn(endpoint, 'broadcast');
	// When the buttons have run out, `button` is undefined, which the manager takes for putting
	// the update off.
	const showMessageBox = vi.fn(async (_question: object) => ({ button: buttons.shift(), checkbox: false }));
	const states: UpdateState[] = [];
	const exitHandlers: (() => Promise<unknown>)[] = [];
	const application = Object.assign(new Emitter<{ 'auto-updater:new-state': [UpdateState] }>(), {
		runtime: { version: '1.46.7', endpoint, showMessageBox },
		preferences: createPreferencesAccess(() => preferences),
		httpClient: { fetch },
		addExitHandler: (handler: () => Promise<unknown>) => exitHandlers.push(handler),
	});
	// Has to listen before the setup: with automatic updates off, 'disabled' is emitted before
	// `setupAutoUpdate` returns.
	application.on('auto-updater:new-state', state => states.push(state));
	// The product is given so that the setup goes on whatever edition the build settings name. The
	// first automatic check comes after 1 ms instead of 30 seconds.
	const overrides = { ...(productId ? {} : { product: 'gannet' }), initialUpdateDelay: 1 };
	const manager = setupAutoUpdate(application as unknown as MainApplication, overrides, updater);
	onTestFinished(() => {
		manager?.stop();
		vi.unstubAllEnvs();
		// Connections that `fetch` keeps open could hold up the closing of the server.
		server.closeAllConnections();
		server.close();
		rmSync(folder, { recursive: true });
	});
	// Compares the latest state at intervals, so it suits states in which the manager rests. One
	// that is left at once can slip by, and has to be looked up in `states`.
	const reach = (state: UpdateState) => vi.waitFor(() => expect(states.at(-1)).toBe(state));
	const getOpened = () => (existsSync(opened) ? readFileSync(opened, 'utf8') : undefined);
	return { manager, preferences, states, reach, requests, broadcast, showMessageBox, getOpened, exitHandlers };
}

const createUpdater = (download: Updater['download'] = async () => {}) => ({ download, quitAndInstall: vi.fn() });

test('a version that the program installs by itself waits for the restart', async () => {
	const updater = createUpdater();
	const { manager, states, reach, requests, broadcast } = await start({ updater });
	await reach('prompt-for-restart');
	expect(states.slice(0, 3)).toEqual(['checking-for-updates-automatic', 'update-available', 'downloading-update']);
	const architecture = `${process.platform}-${process.arch}`;
	expect(requests).toEqual([
		expect.stringMatching(`^/api/v2/update/gannet/stable/${architecture}/1.46.7/check\\?release=`),
	]);
	expect(broadcast.mock.calls).toEqual([
		['autoupdate:update-download-in-progress', { newVersion: '1.50.0' }],
		['autoupdate:update-download-success', { newVersion: '1.50.0' }],
	]);
	// 'prompt-for-restart' leads to 'restarting' and 'restart-dismissed' alone, so this call
	// changes nothing and emits nothing.
	manager?.setState('disabled'); // too late for that
	manager?.setState('restart-dismissed');
	manager?.setState('restarting');
	// No waiting is needed: `setState` runs the handler of the new state at once, up to its first
	// await.
	expect(updater.quitAndInstall).toHaveBeenCalledOnce();
	manager?.setState('manual-check');
	// The first four states end with 'prompt-for-restart'. Neither 'disabled' before nor
	// 'manual-check' after the restart has left a trace.
	expect(states.slice(4)).toEqual(['restart-dismissed', 'restarting']);
});

// Each scene begins with the automatic start, and names the state where it comes to rest and the
// last broadcast. In the last one, 1.46.7 runs although 1.49.0 was installed before, so the
// manager asks first; button 1 is 'Ask me later'.
test.each<[what: string, scene: Scene, end: UpdateState, notice: unknown[] | undefined]>([
	[
		'a download that fails',
		{ updater: createUpdater(() => Promise.reject(new Error('full'))) },
		'downloading-error',
		['autoupdate:update-download-failed'],
	],
	[
		'a version for the user to fetch',
		{},
		'prompt-to-update-externally',
		['autoupdate:download-update-externally', { currentVersion: '1.46.7', newVersion: '1.50.0' }],
	],
	[
		'an old system',
		{ answer: [426, outdated] },
		'outdated-operating-system',
		['autoupdate:update-download-failed', 'outdated-operating-system'],
	],
	['a refusal without a reason', { answer: [426, {}] }, 'no-update-available', undefined],
	['an answer without a version', { answer: [200, { name: 'x', from: 'y' }] }, 'no-update-available', undefined],
	['a failing service', { answer: [500] }, 'no-update-available', undefined],
	['automatic updates that are off', { preferences: { autoUpdates: false } }, 'disabled', undefined],
	[
		'a version after one that was taken back, which the user puts off',
		{ updater: createUpdater(), preferences: { highestInstalledVersion: '1.49.0' }, buttons: [1] },
		'update-dismissed',
		undefined,
	],
])('%s', async (_what, scene, end, notice) => {
	const { reach, broadcast } = await start(scene);
	await reach(end);
	// Without any broadcast `lastCall` is undefined, so an undefined notice demands that the
	// windows were told nothing.
	await vi.waitFor(() => expect(broadcast.mock.lastCall).toEqual(notice));
});

test('whoever asks gets an answer, and is led to the download', async () => {
	// The first box is answered with 'Ask me later', the second with 'Visit download center'.
	// 'update-dismissed' leads to 'manual-check', so the same version can be offered again.
	const { manager, reach, showMessageBox, getOpened } = await start({
		preferences: { autoUpdates: false },
		buttons: [1, 0],
	});
	await reach('disabled');
	manager?.setState('manual-check');
	await reach('update-dismissed');
	expect(showMessageBox.mock.lastCall?.[0]).toMatchObject({ message: 'Gannet 1.50.0 is available' });
	expect(getOpened()).toBeUndefined();
	manager?.setState('manual-check');
	await reach('manual-download');
	await vi.waitFor(() => expect(getOpened()).toMatch(/^https:.*\/download\//));
});

// An answer that can't be understood counts as a service out of reach, while 204 is a clear no.
test.each([
	[[500], 'The update service could not be reached.'],
	[[200, {}], 'The update service could not be reached.'],
	[[204], 'There are currently no updates available.'],
] as const)('whoever asks a service that answers %j hears: %s', async ([status, body], message) => {
	const { manager, reach, showMessageBox } = await start({
		answer: [status, body],
		preferences: { autoUpdates: false },
	});
	await reach('disabled');
	manager?.setState('manual-check');
	await reach('no-update-available');
	expect(showMessageBox.mock.lastCall?.[0]).toMatchObject({ message: expect.stringContaining(message) });
});

test('whoever asks while a version is offered gets an answer, too', async () => {
	const { manager, reach, showMessageBox } = await start({ buttons: [1] });
	await reach('prompt-to-update-externally');
	// The notice in the windows came from the automatic check. Asking leaves that state, checks
	// again and brings up a message box this time.
	manager?.setState('manual-check');
	await reach('update-dismissed');
	expect(showMessageBox.mock.lastCall?.[0]).toMatchObject({ message: 'Gannet 1.50.0 is available' });
});

test('the notice of a version can be dismissed, and the end of the program ends everything', async () => {
	const { manager, reach, states, exitHandlers } = await start({});
	await reach('prompt-to-update-externally');
	manager?.setState('update-dismissed');
	await reach('update-dismissed');
	// Runs what the setup registered, which stops the manager: the next `setState` is ignored
	// although the table would allow it.
	for (const handler of exitHandlers) await handler();
	manager?.setState('manual-check');
	expect(states.at(-1)).toBe('update-dismissed');
});

test('nobody is asked without network traffic, nor by an edition without updates', async () => {
	// `autoUpdates` is still stored as true here, so reaching 'disabled' shows that the
	// preferences report it as off without network traffic.
	const { manager, reach, requests } = await start({ preferences: { networkTraffic: false } });
	await reach('disabled');
	manager?.setState('manual-check');
	await reach('no-update-available');
	expect(requests).toEqual([]);
	expect((await start({ productId: 'veltodb-gannet-isolated' })).manager).toBeUndefined();
});
