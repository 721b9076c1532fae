export { windowPreferencesAccess } from '../window-access';
