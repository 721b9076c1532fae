import { createLogger, createNoopLogger } from '@gannet/gannet-logging';
import type { AllPreferences, PreferenceKey, UserPreferences } from './definitions';
import { InMemoryStorage, type PreferenceStates, Preferences } from './preferences';

/** Through this, all code of every process reads and changes preferences. */
export interface PreferencesAccess {
	/** Answers with the effective values after the save */
	savePreferences(values: Partial<UserPreferences>): Promise<AllPreferences>;
	/** Answers with the effective values, also those that another copy of the program has stored */
	refreshPreferences(): Promise<AllPreferences>;
	getPreferences(): AllPreferences;
	ensureDefaultConfigurableUserPreferences(): Promise<void>;
	/** The effective values that the settings may offer */
	getConfigurableUserPreferences(): Promise<Partial<UserPreferences>>;
	/** Why preferences are locked; a key without state is the user's to change */
	getPreferenceStates(): Promise<PreferenceStates>;
	/** Calls back with each new effective value. Returns the function that ends it. */
	onPreferenceValueChanged<Key extends PreferenceKey>(
		key: Key,
		callback: (value: AllPreferences[Key]) => void,
	): () => void;
	/** A copy in memory to try changes on */
	createSandbox(): Promise<PreferencesAccess>;
	getPreferencesUser(): PreferencesUser;
}

interface PreferencesUser {
	id: string;
	createdAt: Date;
}

export function getActiveUser(access: Pick<PreferencesAccess, 'getPreferences'>): PreferencesUser {
	const { currentUserId, telemetryAnonymousId, userCreatedAt } = access.getPreferences();
	const id = currentUserId || telemetryAnonymousId;
	if (!id) throw new Error('User not setup.');
	return { id, createdAt: new Date(userCreatedAt) };
}

/**
 * Access to a `Preferences` object of this process. The function is asked on every call, so that an access can be handed
 * out before there is an object; until then it reads as empty.
 */
export function createPreferencesAccess(find: () => Preferences | undefined): PreferencesAccess {
	const none = {} as AllPreferences;
	const access: PreferencesAccess = {
		savePreferences: async values => find()?.savePreferences(values) ?? none,
		refreshPreferences: async () => find()?.refresh() ?? none,
		getPreferences: () => find()?.getPreferences() ?? none,
		ensureDefaultConfigurableUserPreferences: async () => find()?.ensureDefaultConfigurableUserPreferences(),
		getConfigurableUserPreferences: async () => find()?.getConfigurableUserPreferences() ?? {},
		getPreferenceStates: async () => find()?.getPreferenceStates() ?? {},
		onPreferenceValueChanged(key, callback) {
			const end = find()?.onPreferencesChanged(changed => {
				if (Object.hasOwn(changed, key)) callback(changed[key] as AllPreferences[typeof key]);
			});
			return end ?? (() => {});
		},
		createSandbox: async () => createSandboxAccess(await find()?.getPreferenceSandboxProperties()),
		getPreferencesUser() {
			if (!find()) throw new Error('Can not get user');
			return getActiveUser(access);
		},
	};
	return access;
}

/** Access to a new sandbox with these properties */
export async function createSandboxAccess(properties?: string) {
	const sandbox = await Preferences.CreateSandbox(properties, createLogger('GANNET-PREFERENCES'));
	return createPreferencesAccess(() => sandbox);
}

/** Preferences that never change, for tests and for components outside a window's provider */
export class ReadOnlyPreferenceAccess implements PreferencesAccess {
	#preferences: Preferences;

	constructor(values?: Partial<AllPreferences>) {
		this.#preferences = new Preferences({
			logger: createNoopLogger(),
			preferencesStorage: new InMemoryStorage(values),
		});
	}
	getPreferences = () => this.#preferences.getPreferences();
	savePreferences = async () => this.getPreferences();
	refreshPreferences = async () => this.getPreferences();
	ensureDefaultConfigurableUserPreferences = () => this.#preferences.ensureDefaultConfigurableUserPreferences();
	getConfigurableUserPreferences = async () => this.#preferences.getConfigurableUserPreferences();
	getPreferenceStates = async () => this.#preferences.getPreferenceStates();
	onPreferenceValueChanged = () => () => {};
	createSandbox = async () => new ReadOnlyPreferenceAccess(this.getPreferences());
	getPreferencesUser = () => getActiveUser(this);
}
