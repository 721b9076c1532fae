import {
	firstRunChoices,
	type PreferenceStates,
	type PreferencesAccess,
	type UserPreferences,
} from '@gannet/gannet-preferences-model';
import isEqual from 'lodash/isEqual';

export type SettingKey = keyof UserPreferences;

export interface SandboxState {
	userPreferences: Partial<UserPreferences>;
	preferenceStates: PreferenceStates;
	/** What saving would write */
	updatedFields: SettingKey[];
}

/** A copy of the preferences for the user to change, until it is thrown away or applied. */
export class PreferencesSandbox {
	readonly #preferences: PreferencesAccess;
	#sandbox?: PreferencesAccess;
	/** The values that the user has changed, as they were before */
	#before = new Map<SettingKey, unknown>();

	constructor(preferences: PreferencesAccess) {
		this.#preferences = preferences;
	}

	get #access() {
		if (!this.#sandbox) throw new Error('Trying to access sandbox before setup was called');
		return this.#sandbox;
	}

	/** Begins anew with the preferences of this moment. */
	async setupSandbox() {
		await this.#preferences.refreshPreferences();
		this.#sandbox = await this.#preferences.createSandbox();
		this.#before.clear();
		if (this.#preferences.getPreferences().showedNetworkOptIn) return;
		// The user hasn't answered yet what the program may do with the network: that is done by saving, whatever is ticked.
		const answer = Object.entries({ ...firstRunChoices, showedNetworkOptIn: true });
		for (const [key, value] of answer) await this.updateField(key as SettingKey, value);
	}

	async updateField<Key extends SettingKey>(key: Key, value: UserPreferences[Key]) {
		if (!this.#before.has(key)) this.#before.set(key, this.#access.getPreferences()[key]);
		await this.#access.savePreferences({ [key]: value });
	}

	async getSandboxState(): Promise<SandboxState> {
		const [userPreferences, preferenceStates] = await Promise.all([
			this.#access.getConfigurableUserPreferences(),
			this.#access.getPreferenceStates(),
		]);
		const values = this.#access.getPreferences();
		// Compared with what the user saw: another window may have changed the preferences since.
		const updatedFields = [...this.#before]
			.filter(([key, before]) => !preferenceStates[key] && !isEqual(values[key], before))
			.map(([key]) => key);
		return { userPreferences, preferenceStates, updatedFields };
	}

	async applySandboxChangesToPreferences() {
		const { updatedFields } = await this.getSandboxState();
		const wanted = this.#access.getPreferences();
		const before = this.#preferences.getPreferences();
		const after = await this.#preferences.savePreferences(
			Object.fromEntries(updatedFields.map(key => [key, wanted[key]])),
		);
		// Preferences that can't be written to the disk stay as they were, and nobody else says so.
		const isLost = (key: SettingKey) => isEqual(after[key], before[key]) && !isEqual(after[key], wanted[key]);
		if (updatedFields.some(isLost)) throw new Error('The settings could not be written to the disk.');
	}
}
