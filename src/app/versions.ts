import type { PreferencesAccess } from '@gannet/gannet-preferences-model';
import compare from 'semver/functions/compare';

/** Remembers that this version has run, and tells which one ran before; "0.0.0" stands for none. */
export async function recordVersion(preferences: PreferencesAccess, version: string) {
	const { lastKnownVersion = '0.0.0', highestInstalledVersion: highest = '0.0.0' } = preferences.getPreferences();
	const highestInstalledVersion = compare(highest, version) > 0 ? highest : version;
	if (lastKnownVersion !== version || highest !== highestInstalledVersion)
		await preferences.savePreferences({ lastKnownVersion: version, highestInstalledVersion });
	return { previousVersion: lastKnownVersion, highestInstalledVersion, version };
}
