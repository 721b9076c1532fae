export {
	createPreferencesAccess,
	getActiveUser,
	type PreferencesAccess,
	ReadOnlyPreferenceAccess,
} from './access';
export {
	type AllPreferences,
	defaultSortOrderValues,
	getSettingDescription,
	getUserPreferenceDefaults,
	type PreferenceDefinition,
	type PreferenceKey,
	preferenceDefinitions,
	type UserPreferences,
} from './definitions';
export type { PreferenceState } from './derivation';
export { type FeatureFlag, featureFlags } from './feature-flags';
export {
	firstRunChoices,
	InMemoryStorage,
	type PreferenceLayers,
	type PreferenceStates,
	Preferences,
	type PreferencesStorage,
} from './preferences';
export { parseProxyPreference, serializeProxyPreference } from './proxy-preference';
export { capMaxTimeMSAtPreferenceLimit, isAIFeatureEnabled } from './values';
export { createWindowPreferencesAccess } from './window-access';
