/*
 * Covers how effective values come from the user's own values, the layers above them and the
 * environment, and who is told when they change. Each test makes its own `Preferences` over
 * storage in memory, so nothing is written to disk and no test depends on another.
 */
import { createNoopLogger } from '@gannet/gannet-logging';
import { expect, onTestFinished, test, vi } from 'vitest';
import {
	type AllPreferences,
	capMaxTimeMSAtPreferenceLimit,
	createPreferencesAccess,
	InMemoryStorage,
	type PreferenceKey,
	type PreferenceLayers,
	type PreferenceState,
	Preferences,
	type UserPreferences,
} from '.';

const createPreferences = (user: Partial<UserPreferences> = {}, globalPreferences: PreferenceLayers = {}) =>
	new Preferences({
		logger: createNoopLogger(),
		globalPreferences,
		preferencesStorage: new InMemoryStorage(user),
	});

/**
 * A state that is left out means that none is expected, not that it goes unchecked.
 */
type Case = [
	what: string,
	user: Partial<UserPreferences>,
	layers: PreferenceLayers,
	effective: { [Key in PreferenceKey]?: [value: AllPreferences[Key], state?: PreferenceState] },
];
/**
 * A derived value takes over the state of the layer that forced it. With the network hard-coded
 * off, `enableMaps` is false as 'hardcoded'; when the user's own value is the cause, the state is
 * 'derived'.
 */
const cases: Case[] = [
	[
		'a hard-coded network off',
		{ trackUsageStatistics: true, enableMaps: true },
		{ hardcoded: { networkTraffic: false } },
		{
			networkTraffic: [false, 'hardcoded'],
			trackUsageStatistics: [false, 'hardcoded'],
			enableMaps: [false, 'hardcoded'],
			enableGenAIFeatures: [false, 'hardcoded'],
		},
	],
	['the user turns the network off', { networkTraffic: false }, {}, { autoUpdates: [false, 'derived'] }],
	[
		'read-only on the command line',
		{ enableDevTools: true },
		{ cli: { readOnly: true } },
		{ enableShell: [false, 'set-cli'], enableDevTools: [false, 'set-cli'] },
	],
	['a time limit of 0 is none', { enableDevTools: true, maxTimeMS: 0 }, {}, { enableDevTools: [true] }],
	['a time limit', { enableDevTools: true, maxTimeMS: 1 }, {}, { enableDevTools: [false, 'derived'] }],
	[
		"the administrator's time limit",
		{ enableDevTools: true },
		{ global: { maxTimeMS: 1 } },
		{ enableDevTools: [false, 'set-global'] },
	],
	['released features stay on', { enableOidc: false }, {}, { enableOidc: [true, 'hardcoded'] }],
	[
		'higher layers win, also with false',
		{ enableExplainPlan: true },
		{ cli: { enableExplainPlan: true }, global: { enableExplainPlan: false } },
		{ enableExplainPlan: [false, 'set-global'] },
	],
];

test.each(cases)('%s', (_, user, layers, effective) => {
	const preferences = createPreferences(user, layers);
	const values = preferences.getPreferences();
	const states = preferences.getPreferenceStates();
	for (const [key, expected] of Object.entries(effective)) {
		// Value and state are compared as a pair, and the key is the message that tells which
		// preference of a case failed.
		expect([values[key as PreferenceKey], states[key as PreferenceKey]], key).toEqual([expected[0], expected[1]]);
	}
});

test('listeners hear the effective values that a save changes, and nothing else', async () => {
	const preferences = createPreferences({ enableMaps: true }, { cli: { readOnly: true } });
	const listener = vi.fn();
	const end = preferences.onPreferencesChanged(listener);

	// None of these three saves changes an effective value: the command line hides the stored
	// `readOnly`, an empty save returns early, and `enableMaps` is true already.
	await preferences.savePreferences({ readOnly: false });
	await preferences.savePreferences({});
	await preferences.savePreferences({ enableMaps: true });
	expect(listener).not.toHaveBeenCalled();

	await preferences.savePreferences({ networkTraffic: false });
	// One save makes one call, with the derived changes included. `autoUpdates` also depends on
	// the network but was off before, so it isn't listed.
	expect(listener.mock.calls).toEqual([[{ networkTraffic: false, enableMaps: false, enableGenAIFeatures: false }]]);

	end();
	await preferences.savePreferences({ networkTraffic: true });
	expect(listener).toHaveBeenCalledTimes(1);
});

test('an access works as soon as there are preferences, and its sandbox changes nothing outside', async () => {
	// The access asks for this variable at each call, which is why it can be made before there is
	// anything to read.
	let preferences: Preferences | undefined;
	const access = createPreferencesAccess(() => preferences);
	expect(access.getPreferences()).toEqual({});
	expect(() => access.getPreferencesUser()).toThrow('Can not get user');

	preferences = createPreferences({ theme: 'DARK' }, { cli: { readOnly: true } });
	expect(() => access.getPreferencesUser()).toThrow('User not setup.');
	const onTheme = vi.fn();
	access.onPreferenceValueChanged('theme', onTheme);

	const sandbox = await access.createSandbox();
	// The sandbox takes over the layers as well as the user's values, so `readOnly` from the
	// command line holds there too.
	expect(sandbox.getPreferences()).toEqual(access.getPreferences());
	expect(await sandbox.getPreferenceStates()).toEqual(await access.getPreferenceStates());
	await sandbox.savePreferences({ theme: 'OS_THEME' });
	expect(access.getPreferences().theme).toBe('DARK');
	expect(onTheme).not.toHaveBeenCalled();

	await access.savePreferences({ theme: 'LIGHT', telemetryAnonymousId: 'new', currentUserId: 'old', userCreatedAt: 0 });
	expect(onTheme.mock.calls).toEqual([['LIGHT']]);
	// `currentUserId` goes before the telemetry id, and a creation time of 0 is a valid date, not
	// a missing one.
	expect(access.getPreferencesUser()).toEqual({ id: 'old', createdAt: new Date(0) });
});

test('the environment counts at each start, whatever it was at an earlier one', () => {
	onTestFinished(() => void vi.unstubAllEnvs());
	// True comes first, so a default remembered from the first round would make the second fail.
	for (const enableDevTools of [true, false]) {
		vi.stubEnv('APP_ENV', enableDevTools ? 'webdriverio' : undefined);
		expect(createPreferences().getPreferences()).toMatchObject({ enableDevTools });
	}
	for (const stored of [true, false]) {
		const preferences = createPreferences({ showEndOfLifeConnectionModal: stored });
		// Set after the object was made, since this variable is read whenever values are computed.
		// Once it is gone the value is true, even where false was stored.
		vi.stubEnv('GANNET_DISABLE_END_OF_LIFE_CONNECTION_MODAL', 'true');
		expect(preferences.getPreferences().showEndOfLifeConnectionModal).toBe(false);
		vi.stubEnv('GANNET_DISABLE_END_OF_LIFE_CONNECTION_MODAL', undefined);
		expect(preferences.getPreferences().showEndOfLifeConnectionModal).toBe(true);
	}
});

test('the time limit of the preferences caps that of an operation', () => {
	const limited = createPreferences({ maxTimeMS: 5000 });
	const cap = (preferences: typeof limited) =>
		[10_000, 100, 0, undefined].map(value => capMaxTimeMSAtPreferenceLimit(preferences, value));
	// 10,000 is cut to 5000 and 100 stays. Both 0 and `undefined` mean an operation without a
	// limit, so they get the full 5000.
	expect(cap(limited)).toEqual([5000, 100, 5000, 5000]);
	for (const unlimited of [createPreferences(), createPreferences({ maxTimeMS: 0 })]) {
		// With no limit in the preferences, or one of 0, an operation keeps its own, and 0 comes
		// out as `undefined`.
		expect(cap(unlimited)).toEqual([10_000, 100, undefined, undefined]);
	}
});
