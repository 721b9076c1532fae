/*
 * Checks what recordVersion returns and saves when version 1.46.7 starts after none, an older or a
 * newer one.
 */
import type { PreferencesAccess } from '@gannet/gannet-preferences-model';
import { expect, test, vi } from 'vitest';
import { recordVersion } from './versions';

// The update starts from 1.9.0 on purpose: compared as text it would be higher than 1.46.7, but
// semver compares 9 with 46. After 1.50.0 the highest version stays, while the last known one goes
// down.
test.each([
	['the first start', {}, '0.0.0', '1.46.7'],
	['an update', { lastKnownVersion: '1.9.0', highestInstalledVersion: '1.9.0' }, '1.9.0', '1.46.7'],
	['an older version', { lastKnownVersion: '1.50.0', highestInstalledVersion: '1.50.0' }, '1.50.0', '1.50.0'],
])('%s is recorded', async (_name, stored, previousVersion, highestInstalledVersion) => {
	const savePreferences = vi.fn();
	const preferences = { getPreferences: () => stored, savePreferences } as unknown as PreferencesAccess;
	const versions = await recordVersion(preferences, '1.46.7');
	expect(versions).toEqual({ previousVersion, highestInstalledVersion, version: '1.46.7' });
	expect(savePreferences).toHaveBeenCalledWith({ lastKnownVersion: '1.46.7', highestInstalledVersion });
});
