import type { WindowEndpoint } from '@gannet/ferrule-ipc';
import isEqual from 'lodash/isEqual';
import { createSandboxAccess, getActiveUser, type PreferencesAccess } from './access';
import type { AllPreferences, PreferenceKey } from './definitions';

/**
 * The preferences as a window's page or host sees them. The main process announces each change before it answers the
 * save that made it, so the values kept here are never behind an answer.
 */
export function createWindowPreferencesAccess(endpoint: WindowEndpoint, initial: AllPreferences): PreferencesAccess {
	let values = initial;
	const subscriptions = new Set<{ key: PreferenceKey; callback: (value: never) => void }>();

	function apply(changed: Partial<AllPreferences>) {
		values = { ...values, ...changed };
		for (const { key, callback } of [...subscriptions]) {
			if (Object.hasOwn(changed, key)) callback(changed[key] as never);
		}
	}
	async function refreshPreferences() {
		const current = (await endpoint.invoke('gannet:get-preferences')) as AllPreferences;
		const news = Object.entries(current).filter(([key, value]) => !isEqual(value, values[key as PreferenceKey]));
		apply(Object.fromEntries(news));
		return { ...values };
	}

	endpoint.on('gannet:preferences-changed', (_, changed: Partial<AllPreferences>) => apply(changed));
	refreshPreferences().catch(() => {
		// The window has lost the main process; whoever needs the preferences will notice.
	});

	const access: PreferencesAccess = {
		async savePreferences(changes) {
			await endpoint.invoke('gannet:save-preferences', changes);
			return { ...values };
		},
		refreshPreferences,
		getPreferences: () => ({ ...values }),
		ensureDefaultConfigurableUserPreferences: () =>
			endpoint.invoke('gannet:ensure-default-configurable-user-preferences') as Promise<void>,
		getConfigurableUserPreferences: () =>
			endpoint.invoke('gannet:get-configurable-user-preferences') as ReturnType<
				PreferencesAccess['getConfigurableUserPreferences']
			>,
		getPreferenceStates: () =>
			endpoint.invoke('gannet:get-preference-states') as ReturnType<PreferencesAccess['getPreferenceStates']>,
		onPreferenceValueChanged(key, callback) {
			const subscription = { key, callback };
			subscriptions.add(subscription);
			return () => void subscriptions.delete(subscription);
		},
		createSandbox: async () =>
			createSandboxAccess((await endpoint.invoke('gannet:get-preference-sandbox-properties')) as string),
		getPreferencesUser: () => getActiveUser(access),
	};
	return access;
}
