export { createPreferencesAccess, type PreferencesAccess, ReadOnlyPreferenceAccess } from './access';
export {
	type AllPreferences,
	defaultSortOrderValues,
	getSettingDescription,
	getUserPreferenceDefaults,
	type PreferenceKey,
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
} from './preferences';
export { parseProxyPreference, serializeProxyPreference } from './proxy-preference';
export { capMaxTimeMSAtPreferenceLimit, isAIFeatureEnabled } from './values';
export { createWindowPreferencesAccess } from './window-access';
