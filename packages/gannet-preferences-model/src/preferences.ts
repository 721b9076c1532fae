import type { Logger } from '@gannet/gannet-logging';
import { z } from '@gannet/gannet-user-data';
import isEqual from 'lodash/isEqual';
import {
	type AllPreferences,
	findPreferenceDefinition,
	getUserPreferenceDefaults,
	type PreferenceKey,
	preferenceDefinitions,
	type UserPreferences,
} from './definitions';
import type { PreferenceState } from './derivation';

/** What stands above the user's own values; each layer hides the ones before it. */
export interface PreferenceLayers {
	cli?: Partial<AllPreferences>;
	/** The administrator's file */
	global?: Partial<AllPreferences>;
	/** Fixed by the edition */
	hardcoded?: Partial<AllPreferences>;
}

/** What the user agrees to by answering the first run's dialog */
export const firstRunChoices = {
	autoUpdates: true,
	enableGenAIFeatures: true,
	enableMaps: true,
	trackUsageStatistics: true,
	enableFeedbackPanel: true,
} satisfies Partial<UserPreferences>;

export type PreferenceStates = { [Key in PreferenceKey]?: PreferenceState };

/** Holds the user's own values */
export interface PreferencesStorage {
	setup(): Promise<void>;
	getPreferences(): UserPreferences;
	/** Takes over what another copy of the program has stored. */
	refresh(): Promise<void>;
	updatePreferences(values: Partial<UserPreferences>): Promise<void>;
}

export class InMemoryStorage implements PreferencesStorage {
	#values: UserPreferences;

	constructor(values: Partial<UserPreferences> = {}) {
		this.#values = { ...getUserPreferenceDefaults(), ...values };
	}
	async setup() {}
	getPreferences() {
		return this.#values;
	}
	async refresh() {}
	async updatePreferences(values: Partial<UserPreferences>) {
		this.#values = { ...this.#values, ...values };
	}
}

/** The effective preferences of a process, or of a sandbox: layers and derivations over what a storage holds */
export class Preferences {
	#logger: Pick<Logger, 'log' | 'veltoLogId'>;
	#layers: Required<PreferenceLayers>;
	#storage: PreferencesStorage;
	#listeners: ((changed: Partial<AllPreferences>) => void)[] = [];

	constructor({
		logger,
		globalPreferences: { cli = {}, global = {}, hardcoded = {} } = {},
		preferencesStorage = new InMemoryStorage(),
	}: {
		logger: Pick<Logger, 'log' | 'veltoLogId'>;
		globalPreferences?: PreferenceLayers;
		preferencesStorage?: PreferencesStorage;
	}) {
		this.#logger = logger;
		this.#layers = { cli, global, hardcoded };
		this.#storage = preferencesStorage;
		if (Object.keys(hardcoded).length > 0) {
			logger.log.info(
				logger.veltoLogId(1_001_000_159),
				'preferences',
				'Created Preferences object with hardcoded options',
				{ options: hardcoded },
			);
		}
	}

	/** A copy in memory to try changes on; see `getPreferenceSandboxProperties` */
	static async CreateSandbox(properties: string | undefined, logger: Pick<Logger, 'log' | 'veltoLogId'>) {
		const { user, global } = properties ? JSON.parse(properties) : { user: {}, global: {} };
		const sandbox = new Preferences({ logger, globalPreferences: global });
		await sandbox.savePreferences(user);
		return sandbox;
	}

	async getPreferenceSandboxProperties() {
		return JSON.stringify({ user: this.#storage.getPreferences(), global: this.#layers });
	}

	setupStorage() {
		return this.#storage.setup();
	}

	getPreferences(): AllPreferences {
		return this.#compute().values;
	}

	getPreferenceStates(): PreferenceStates {
		return this.#compute().states;
	}

	getConfigurableUserPreferences() {
		return Object.fromEntries(
			Object.entries(this.getPreferences()).filter(([key]) => findPreferenceDefinition(key)?.ui),
		) as Partial<UserPreferences>;
	}

	/** Stores the values and answers with what is in effect afterwards. Only a value that isn't valid makes it fail. */
	async savePreferences(values: Partial<UserPreferences>): Promise<AllPreferences> {
		const before = this.getPreferences();
		if (Object.keys(values).length === 0) return before;
		try {
			await this.#storage.updatePreferences(values);
		} catch (error) {
			this.#logger.log.error(
				this.#logger.veltoLogId(1_001_000_157),
				'preferences',
				'Failed to save preferences, error while saving models',
				{ error: (error as Error).message },
			);
			if (error instanceof z.ZodError) throw error;
		}
		return this.#announceChanges(before);
	}

	/** Answers with what is in effect, also by what another copy of the program has stored meanwhile. */
	async refresh(): Promise<AllPreferences> {
		const before = this.getPreferences();
		await this.#storage.refresh();
		return this.#announceChanges(before);
	}

	#announceChanges(before: AllPreferences) {
		const after = this.getPreferences();
		const changed = Object.entries(after).filter(([key, value]) => !isEqual(value, before[key as PreferenceKey]));
		if (changed.length > 0) {
			for (const listener of [...this.#listeners]) listener(Object.fromEntries(changed));
		}
		return after;
	}

	/** Turns on what the dialog of the first run tells the user about, once that is answered */
	async ensureDefaultConfigurableUserPreferences() {
		if (this.getPreferences().showedNetworkOptIn) return;
		await this.savePreferences({
			...firstRunChoices,
			showedNetworkOptIn: true,
			theme: 'LIGHT',
		});
	}

	/** Calls back with the effective values that have changed. Returns the function that ends it. */
	onPreferencesChanged(listener: (changed: Partial<AllPreferences>) => void) {
		this.#listeners.push(listener);
		return () => {
			this.#listeners = this.#listeners.filter(other => other !== listener);
		};
	}

	#compute() {
		const { cli, global, hardcoded } = this.#layers;
		const layered: Record<string, unknown> = { ...this.#storage.getPreferences(), ...cli, ...global, ...hardcoded };
		const stateOf = (key: string): PreferenceState | undefined => {
			if (Object.hasOwn(hardcoded, key)) return 'hardcoded';
			if (Object.hasOwn(global, key)) return 'set-global';
			if (Object.hasOwn(cli, key)) return 'set-cli';
		};
		const resolve = (key: string): { value: unknown; state?: PreferenceState } => {
			const own = { value: layered[key], state: stateOf(key) };
			const derive = findPreferenceDefinition(key)?.deriveValue;
			const look = (other: string) => (other === key ? own : resolve(other));
			return derive
				? derive(
						other => look(other).value,
						other => look(other).state,
					)
				: own;
		};
		const values = { ...layered };
		const states: Record<string, PreferenceState> = {};
		for (const key of Object.keys(preferenceDefinitions)) {
			const { value, state } = resolve(key);
			values[key] = value;
			if (state) states[key] = state;
		}
		return { values: values as AllPreferences, states: states as PreferenceStates };
	}
}
