export { parseGlobalPreferences } from './global-preferences';
export { getExampleConfigFile, getHelpText } from './help';
export type { SafeStorage } from './persistent-storage';
export { StorageError, setupPreferencesAndUser } from './setup';
