import { createServiceLocator } from '@gannet/gannet-app-registry';
import { maybeProtectConnectionString } from '@gannet/gannet-utils';
import { type ComponentType, createContext, useCallback, useContext, useMemo, useSyncExternalStore } from 'react';
import {
	type AllPreferences,
	isAIFeatureEnabled,
	type PreferenceKey,
	type PreferencesAccess,
	ReadOnlyPreferenceAccess,
} from '..';

const PreferencesContext = createContext<PreferencesAccess | null>(null);

/** Gives the components below it their access to preferences. */
export const PreferencesProvider = PreferencesContext.Provider;

let defaultAccess: PreferencesAccess | undefined;

export function usePreferencesAccess(): PreferencesAccess {
	const provided = useContext(PreferencesContext);
	if (provided) return provided;
	defaultAccess ??= new ReadOnlyPreferenceAccess();
	return defaultAccess;
}

/** Hands a plugin the access to preferences. */
export const preferencesLocator = createServiceLocator(usePreferencesAccess, 'preferencesLocator');

/** The effective values of some preferences; the component follows their changes. */
export function usePreferences<Key extends PreferenceKey>(keys: readonly Key[]): Pick<AllPreferences, Key> {
	const access = usePreferencesAccess();
	const names = keys.join();
	const { subscribe, getValues } = useMemo(() => watchPreferences(access, names.split(',') as Key[]), [access, names]);
	return useSyncExternalStore(subscribe, getValues);
}

export const usePreference = <Key extends PreferenceKey>(key: Key): AllPreferences[Key] => usePreferences([key])[key];

/** Keeps the values between changes, since reading them computes all preferences anew. */
function watchPreferences<Key extends PreferenceKey>(access: PreferencesAccess, keys: Key[]) {
	const read = () => {
		const all = access.getPreferences();
		return Object.fromEntries(keys.map(key => [key, all[key]])) as Pick<AllPreferences, Key>;
	};
	let values = read();
	return {
		getValues: () => values,
		subscribe(notify: () => void) {
			const ends = keys.map(key =>
				access.onPreferenceValueChanged(key, value => {
					if (values[key] === value) return;
					values = { ...values, [key]: value };
					notify();
				}),
			);
			// The values are read again: what changed since the component was drawn was not heard.
			const current = read();
			if (keys.some(key => values[key] !== current[key])) values = current;
			return () => {
				for (const end of ends) end();
			};
		},
	};
}

/** Passes preferences to a component as properties; those that its user gives count first. */
export function withPreferences<Props extends object, Key extends PreferenceKey>(
	Component: ComponentType<Props>,
	keys: readonly Key[],
) {
	return function WithPreferences(props: Omit<Props, Key> & Partial<Pick<Props, Key & keyof Props>>) {
		const values = usePreferences(keys);
		return <Component {...({ ...values, ...props } as unknown as Props)} />;
	};
}

export const useIsAIFeatureEnabled = () =>
	isAIFeatureEnabled(
		usePreferences(['enableGenAIFeatures', 'enableGenAIFeaturesSkyloftOrg', 'cloudFeatureRolloutAccess']),
	);

export const useHasAIFeatureCloudRolloutAccess = () =>
	usePreference('cloudFeatureRolloutAccess')?.GEN_AI_GANNET === true;

/** Gives a function that hides the credentials of a connection string when the preferences ask for it. */
export function useMaybeProtectConnectionString() {
	const protect = usePreference('protectConnectionStrings');
	return useCallback((connectionString: string) => maybeProtectConnectionString(protect, connectionString), [protect]);
}
