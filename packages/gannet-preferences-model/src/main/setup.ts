/*
 * Brings up the stored preferences of the main process in a fixed order: the storage is loaded,
 * the windows get their handlers, then the user record is found or made and its id written back
 * into the preferences. Windows and the caller work on the same `Preferences` object, the windows
 * through named requests and a broadcast of changes, the caller through an access object. Settings
 * that couldn't be read don't stop the start; they come back as a text for the user.
 */
import { mainEndpoint } from '@gannet/ferrule-ipc';
import { createLogger } from '@gannet/gannet-logging';
import { getStoragePath } from '@gannet/gannet-utils';
import { createPreferencesAccess } from '../access';
import type { UserPreferences } from '../definitions';
import { InMemoryStorage, type PreferenceLayers, Preferences } from '../preferences';
import { PersistentStorage, type SafeStorage } from './persistent-storage';
import { UserStorage } from './user-storage';

/**
 * Set before the first `await` of the setup, so a second call fails even while the first is still
 * running. It stays set if a later step fails.
 */
let preferences: Preferences | undefined;

/** There is no place for what the program has to keep. The message is for the user. */
export class StorageError extends Error {
	override name = 'StorageError';
}

/** Makes the one `Preferences` object that is stored, and answers the windows that ask for it. */
export async function setupPreferencesAndUser(globalPreferences: PreferenceLayers, safeStorage: SafeStorage) {
	try {
		// The `await` matters: without it a rejection would pass by the `catch` below.
		return await setUp(globalPreferences, safeStorage);
	} catch (error) {
		const { message, syscall } = error as NodeJS.ErrnoException;
		// Node sets `syscall` on errors of system calls such as a failed open; everything else
		// goes on unchanged.
		if (!syscall) throw error;
		throw new StorageError(`Gannet can't keep its files in ${getStoragePath()}: ${message}`, { cause: error });
	}
}

async function setUp(globalPreferences: PreferenceLayers, safeStorage: SafeStorage) {
	if (preferences) throw new Error('Preferences setup already been called!');
	const isSandbox = process.env.GANNET_TEST_USE_PREFERENCES_SANDBOX === 'true';
	const file = isSandbox ? undefined : new PersistentStorage(safeStorage);
	preferences = new Preferences({
		logger: createLogger('GANNET-PREFERENCES'),
		globalPreferences,
		preferencesStorage: file ?? new InMemoryStorage(),
	});
	await preferences.setupStorage();

	// The endpoint has to be set before the setup runs. Without one, only the preferences sandbox
	// can go on.
	if (mainEndpoint) answerWindows(preferences);
	else if (!isSandbox) throw new Error('Trying to setup preferences in unsupported environments');

	const access = createPreferencesAccess(() => preferences);
	const userStorage = new UserStorage();
	const { currentUserId, telemetryAnonymousId, userCreatedAt } = access.getPreferences();
	// The order decides: `currentUserId` is tried first, then the telemetry id, and a new user is
	// made if neither leads to a record.
	const user = await userStorage.getOrCreate(currentUserId, telemetryAnonymousId);
	const createdAt = user.createdAt.getTime();
	// On a later start both values usually match the record already, which spares a write and a
	// broadcast.
	if (telemetryAnonymousId !== user.id || userCreatedAt !== createdAt)
		await access.savePreferences({ telemetryAnonymousId: user.id, userCreatedAt: createdAt });
	// The first window needn't wait for this. A failure is logged where it happens.
	userStorage.updateUser(user.id, { lastUsed: new Date() }).catch(() => {});
	return { preferences: access, userStorage, lostSettings: file && describeLostSettings(file) };
}

/** What the user has to know of settings that couldn't be read, since some protect data. */
function describeLostSettings(file: PersistentStorage) {
	if (file.damagedFile)
		return `The file with your settings was damaged, so they are back at their defaults. Gannet keeps it as ${file.damagedFile}.`;
	const keys = file.findInvalidSwitches();
	if (keys.length > 0)
		return `These settings are at their defaults: ${keys.join(', ')}. In ${file.path} they must be true or false, without quotes.`;
}

function answerWindows(preferences: Preferences) {
	preferences.onPreferencesChanged(changed => mainEndpoint?.broadcast('gannet:preferences-changed', changed));
	const handlers = {
		'gannet:get-preferences': () => preferences.refresh(),
		'gannet:save-preferences': (values: Partial<UserPreferences>) => preferences.savePreferences(values),
		'gannet:get-preference-states': () => preferences.getPreferenceStates(),
		'gannet:ensure-default-configurable-user-preferences': () => preferences.ensureDefaultConfigurableUserPreferences(),
		'gannet:get-configurable-user-preferences': () => preferences.getConfigurableUserPreferences(),
		'gannet:get-preference-sandbox-properties': () => preferences.getPreferenceSandboxProperties(),
	};
	// The first argument of the endpoint's callback is dropped; handlers without a parameter
	// ignore `values`.
	for (const [name, handler] of Object.entries(handlers)) mainEndpoint?.handle(name, (_, values) => handler(values));
}
