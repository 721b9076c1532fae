/*
 * Keeps the state of the settings dialog and moves edits between it and a preferences sandbox.
 * Opening sets up the sandbox and copies its state into the store. An edit goes into the store
 * first and then into the sandbox, whose whole state is read back, so the sandbox has the last
 * word on which values stand. Saving applies the sandbox to the real preferences and closes the
 * dialog. Editing and saving throw while the state is 'loading', so the opening has to finish
 * first.
 */
import { createFeatureStore, type FeatureThunk } from '@gannet/gannet-app-registry/page';
import type { Logger } from '@gannet/gannet-logging';
import type { PreferenceStates, UserPreferences } from '@gannet/gannet-preferences-model';
import type { PreferencesSandbox, SandboxState, SettingKey } from './preferences-sandbox';

export type SettingsTabId = 'general' | 'theme' | 'privacy' | 'proxy' | 'oidc' | 'ai' | 'preview';

interface SettingsState {
	isModalOpen: boolean;
	loadingState: 'loading' | 'ready';
	settings: Partial<UserPreferences>;
	/** Why preferences can't be changed */
	preferenceStates: PreferenceStates;
	/**
	 * Taken from the sandbox as it is. ChangeFieldValue doesn't touch it, so an edited field turns
	 * up here after the next read of the sandbox.
	 */
	updatedFields: SettingKey[];
	/** None stands for the first one. */
	tab?: string;
	/** Why the last save failed */
	saveError?: string;
}

type SettingsAction =
	| { type: 'gannet-settings/OpenSettingsModal'; tab?: string }
	| { type: 'gannet-settings/SettingsFetchedStart' }
	| ({ type: 'gannet-settings/settingsFetched' } & SandboxState)
	| { type: 'gannet-settings/ChangeFieldValue'; field: SettingKey; value: unknown }
	| { type: 'gannet-settings/SelectTab'; tab?: string }
	| { type: 'gannet-settings/settingsUpdated' }
	| { type: 'gannet-settings/SavingFailed'; message: string }
	| { type: 'gannet-settings/CloseSettingsModal' };

interface Services {
	preferencesSandbox: PreferencesSandbox;
	logger: Logger;
}

type SettingsThunk<Result = void> = FeatureThunk<Result, SettingsState, Services, SettingsAction>;

export const initialState: SettingsState = {
	isModalOpen: false,
	loadingState: 'loading',
	settings: {},
	preferenceStates: {},
	updatedFields: [],
};

function reduce(state: SettingsState, action: SettingsAction): SettingsState {
	switch (action.type) {
		case 'gannet-settings/OpenSettingsModal':
			return { ...state, isModalOpen: true, tab: action.tab };
		case 'gannet-settings/SettingsFetchedStart':
			// Values, updated fields and the save error of an earlier opening go back to their
			// initial state. The open flag and the tab were set just before by OpenSettingsModal
			// and have to be carried over.
			return { ...initialState, isModalOpen: state.isModalOpen, tab: state.tab };
		case 'gannet-settings/settingsFetched': {
			const { userPreferences: settings, preferenceStates, updatedFields } = action;
			return { ...state, loadingState: 'ready', settings, preferenceStates, updatedFields };
		}
		case 'gannet-settings/ChangeFieldValue':
			if (state.loadingState !== 'ready') return state;
			// Shows the value before the sandbox has answered, so that a text field keeps up with
			// typing. The message of a failed save goes, as it was about the values before this
			// edit.
			return { ...state, settings: { ...state.settings, [action.field]: action.value }, saveError: undefined };
		case 'gannet-settings/SelectTab':
			// Without a tab the present one stays, so asking for a dialog that is already open
			// doesn't move the user.
			return { ...state, tab: action.tab ?? state.tab };
		case 'gannet-settings/SavingFailed':
			return { ...state, saveError: action.message };
		case 'gannet-settings/settingsUpdated':
		case 'gannet-settings/CloseSettingsModal':
			return { ...state, isModalOpen: false };
		default:
			return state;
	}
}

export const settingsStore = createFeatureStore<SettingsState, Services, SettingsAction>(reduce);

/** Opens the dialog with the preferences of this moment. One that is open keeps what the user has changed in it. */
export const openSettingsModal =
	(tab?: string): SettingsThunk<Promise<void>> =>
	async (dispatch, getState, { preferencesSandbox, logger: { log, veltoLogId } }) => {
		if (getState().isModalOpen) return void dispatch({ type: 'gannet-settings/SelectTab', tab });
		// Sets the flag before the first await: a second call in the meantime takes the branch
		// above and doesn't set up the sandbox again. It must also come before
		// SettingsFetchedStart, which copies the flag and the tab from the state.
		dispatch({ type: 'gannet-settings/OpenSettingsModal', tab });
		dispatch({ type: 'gannet-settings/SettingsFetchedStart' });
		try {
			await preferencesSandbox.setupSandbox();
			await dispatch(readSandbox());
		} catch (error) {
			const { message } = error as Error;
			log.warn(veltoLogId(1_001_000_145), 'Settings', 'Failed to fetch settings', { message });
			dispatch({ type: 'gannet-settings/CloseSettingsModal' }); // so that the next request tries again
		}
	};

const readSandbox =
	(): SettingsThunk<Promise<void>> =>
	async (dispatch, _getState, { preferencesSandbox }) => {
		dispatch({ type: 'gannet-settings/settingsFetched', ...(await preferencesSandbox.getSandboxState()) });
	};

/** Changes a value in the sandbox. Others may follow from it, so all are read again. */
export const changeFieldValue =
	<Key extends SettingKey>(field: Key, value: UserPreferences[Key]): SettingsThunk<Promise<void>> =>
	async (dispatch, getState, { preferencesSandbox, logger: { log, veltoLogId } }) => {
		if (getState().loadingState === 'loading')
			throw new Error("Can't change preferences while sandbox is being set up");
		dispatch({ type: 'gannet-settings/ChangeFieldValue', field, value });
		try {
			await preferencesSandbox.updateField(field, value);
		} catch (error) {
			log.error(veltoLogId(1_001_000_223), 'Settings', 'Failed to change settings value', {
				error: (error as Error).stack,
			});
		}
		// Runs after a failed update too, which replaces the value shown in advance with the one
		// the sandbox holds.
		await dispatch(readSandbox());
	};

export const saveSettings =
	(): SettingsThunk<Promise<void>> =>
	async (dispatch, getState, { preferencesSandbox, logger: { log, veltoLogId } }) => {
		if (getState().loadingState === 'loading')
			throw new Error("Can't update user settings while sandbox is being set up");
		try {
			await preferencesSandbox.applySandboxChangesToPreferences();
			// Comes after the changes are applied, so a failure leaves the dialog open with the
			// edits and the message in it.
			dispatch({ type: 'gannet-settings/settingsUpdated' });
		} catch (error) {
			const { message } = error as Error;
			log.warn(veltoLogId(1_001_000_146), 'Settings', 'Failed to update settings', { message });
			dispatch({ type: 'gannet-settings/SavingFailed', message });
		}
	};
