import {
	accessSync,
	constants,
	existsSync,
	mkdirSync,
	mkdtempSync,
	readFileSync,
	readlinkSync,
	rmSync,
	writeFileSync,
} from 'node:fs';
import { homedir, hostname, tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { isAnswering, takeLock } from './lock';

/** What the browser would otherwise offer by itself, over our pages. */
const browserPreferences = {
	credentials_enable_service: false,
	profile: { password_manager_enabled: false },
	autofill: { profile_enabled: false, credit_card_enabled: false },
	translate: { enabled: false },
	browser: { check_default_browser: false },
};

const readLink = (path: string) => {
	try {
		return readlinkSync(path);
	} catch {
		return ''; // there is no such link
	}
};

/** Whether a browser runs on the profile without a program of ours on this machine. */
async function isInUse(profile: string) {
	// The lock names the machine. Where several share a home folder, the browser would ask whether to break the lock.
	const lock = readLink(join(profile, 'SingletonLock'));
	if (lock && !lock.startsWith(`${hostname()}-`)) return true;
	// A browser whose program was killed still listens here.
	const socket = readLink(join(profile, 'SingletonSocket'));
	return !!socket && isAnswering(socket);
}

/** Makes sure that the browser finds preferences it can read; of damaged ones it would complain above our page. */
function preparePreferences(profile: string) {
	const file = join(profile, 'Default', 'Preferences');
	try {
		JSON.parse(readFileSync(file, 'utf8'));
	} catch {
		mkdirSync(join(profile, 'Default'), { recursive: true, mode: 0o700 });
		writeFileSync(file, JSON.stringify(browserPreferences));
	}
}

/** A profile that ends with the program. */
function createTemporaryProfile() {
	const profile = mkdtempSync(join(tmpdir(), 'gannet-browser-'));
	process.once('exit', () => rmSync(profile, { recursive: true, force: true, maxRetries: 3 }));
	preparePreferences(profile);
	return profile;
}

/** The folder of all profiles. Ubuntu's Chromium is a snap, which can't write to the hidden folders of the user's home. */
export function getProfilesPath(executable: string, userDataPath: string) {
	const isSnap = basename(executable).startsWith('chromium') && existsSync('/snap/bin/chromium');
	return isSnap ? join(homedir(), 'snap', 'chromium', 'common', basename(userDataPath)) : join(userDataPath, 'Browser');
}

/**
 * The folder in which the browser keeps our pages' local storage. Two browsers can't share one, so each copy of the
 * program takes the first that is free.
 */
export async function takeProfile(profilesPath: string) {
	for (let number = 1; ; number++) {
		const profile = join(profilesPath, String(number));
		if (!(await takeLock(profile)) || (await isInUse(profile))) continue;
		try {
			preparePreferences(profile);
			accessSync(profile, constants.W_OK);
			return profile;
		} catch {
			return createTemporaryProfile(); // without a window, nobody would learn that the home folder can't be written to
		}
	}
}
