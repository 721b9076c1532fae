import { registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { createLoggerLocator } from '@gannet/gannet-logging/page';
import { preferencesLocator } from '@gannet/gannet-preferences-model/page';
import { PreferencesSandbox } from './preferences-sandbox';
import { SettingsModal } from './settings-modal';
import { initialState, openSettingsModal, settingsStore } from './store';

/** The dialog in which the user changes preferences. The event "open-gannet-settings" opens it from anywhere. */
export const GannetSettings = registerGannetPlugin(
	{
		name: 'GannetSettings',
		component: SettingsModal,
		activate(_props: object, { globalAppRegistry, preferences, logger }, { on, cleanup }) {
			const preferencesSandbox = new PreferencesSandbox(preferences);
			const activated = settingsStore.activate(initialState, { preferencesSandbox, logger });
			on(globalAppRegistry, 'open-gannet-settings', (tab?: string) => activated.store.dispatch(openSettingsModal(tab)));
			return { ...activated, deactivate: cleanup };
		},
	},
	{ logger: createLoggerLocator('GANNET-SETTINGS'), preferences: preferencesLocator },
);
