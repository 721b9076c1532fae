import { existsSync, mkdirSync, readlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { isAnswering, takeLock } from './lock';

/** What the browser would otherwise offer by itself, over our pages. */
const browserPreferences = {
	credentials_enable_service: false,
	profile: { password_manager_enabled: false },
	autofill: { profile_enabled: false, credit_card_enabled: false },
	translate: { enabled: false },
	browser: { check_default_browser: false },
};

/** Whether a browser still runs on the profile though its program was killed. It listens where this link leads. */
async function isInUse(profile: string) {
	try {
		return await isAnswering(readlinkSync(join(profile, 'SingletonSocket')));
	} catch {
		return false; // there is no such link
	}
}

/**
 * The folder in which the browser keeps our pages' local storage. Two browsers can't share one, so each copy of the
 * program takes the first that is free.
 */
export async function takeProfile(userDataPath: string) {
	for (let number = 1; ; number++) {
		const profile = join(userDataPath, 'Browser', String(number));
		if (!(await takeLock(profile)) || (await isInUse(profile))) continue;
		const preferences = join(profile, 'Default', 'Preferences');
		if (!existsSync(preferences)) {
			mkdirSync(join(profile, 'Default'), { recursive: true, mode: 0o700 });
			writeFileSync(preferences, JSON.stringify(browserPreferences));
		}
		return profile;
	}
}
