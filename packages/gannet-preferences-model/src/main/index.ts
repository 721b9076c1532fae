export { parseGlobalPreferences } from './global-preferences';
export { getExampleConfigFile, getHelpText } from './help';
export { StorageError, setupPreferencesAndUser } from './setup';
