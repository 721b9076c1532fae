import { waitForLock } from '@gannet/desktop-runtime/main';
import { createLogger } from '@gannet/gannet-logging';
import { FileUserData, z } from '@gannet/gannet-user-data';
import { createFileBackend } from '@gannet/gannet-user-data/host';
import { getStoragePath } from '@gannet/gannet-utils';
import omit from 'lodash/omit';
import {
	getUserPreferenceDefaults,
	type PreferenceDefinition,
	storedPreferences,
	type UserPreferences,
	userPreferencesValidator,
} from '../definitions';
import type { PreferencesStorage } from '../preferences';

/** Seals short texts with a key that the operating system keeps. */
export interface SafeStorage {
	/** Fulfils when the system has answered whether there is such a key. */
	readonly asked: Promise<unknown>;
	isEncryptionAvailable(): boolean;
	encryptString(text: string): Uint8Array;
	decryptString(sealed: Uint8Array): string;
}

const { log, veltoLogId } = createLogger('GANNET-PREFERENCES');
const fileId = 'General';
/** Another copy may be slow on a busy machine, and without the lock an update could get lost. */
const longestWaitMS = 10_000;
const noSecrets = '""';

const keysWithSecrets = Object.entries<PreferenceDefinition>(storedPreferences).flatMap(([key, { secrets }]) =>
	secrets ? [{ key: key as 'proxy', ...secrets }] : [],
);

const hasSecrets = (values: Partial<UserPreferences>) => keysWithSecrets.some(({ key }) => values[key]);

/** What can be read of the file's content: one damaged value must not cost the others, nor the start of the program. */
function keepValid(stored: unknown): UserPreferences {
	const { success, data, error } = userPreferencesValidator.safeParse(stored);
	if (success) return data;
	const keys = error.issues.map(({ path }) => String(path[0]));
	log.warn(veltoLogId(1_001_000_363), 'preferences', 'Ignoring invalid values in the preferences file', { keys });
	return userPreferencesValidator.parse(omit(stored as object, keys));
}

const fileContent = z.unknown().transform(keepValid);

/** There is no file, or nothing of it can be read. */
const isUnusable = (error: unknown) =>
	error instanceof SyntaxError || (error as NodeJS.ErrnoException).code === 'ENOENT';

/** The given values as they are stored. One that is set to `undefined` goes back to its default. */
function validate(values: Partial<UserPreferences>): Partial<UserPreferences> {
	const valid: Record<string, unknown> = userPreferencesValidator.parse(values);
	const keys = Object.keys(values).filter(key => Object.hasOwn(storedPreferences, key));
	return Object.fromEntries(keys.map(key => [key, valid[key]]));
}

/**
 * The user's preferences in a file, with the secrets in them sealed. Two copies of the program may use the file at once, so
 * each update starts from what it holds, and they take turns.
 */
export class PersistentStorage implements PreferencesStorage {
	#file: FileUserData<typeof fileContent>;
	#lockName: string;
	#safeStorage: SafeStorage;
	#values = getUserPreferenceDefaults();
	/** Secrets that can't be sealed here; they last as long as the program runs. */
	#unsealed = new Map<string, string>();
	#lastAccess: Promise<unknown> = Promise.resolve();

	constructor(safeStorage: SafeStorage, basePath = getStoragePath()) {
		this.#safeStorage = safeStorage;
		this.#lockName = `Preferences in ${basePath}`;
		this.#file = new FileUserData(fileContent, { subdir: 'AppPreferences', backend: createFileBackend(basePath) });
	}

	/** Reads the file, or writes one with the defaults. */
	async setup() {
		try {
			await this.#load();
		} catch (error) {
			if (!isUnusable(error)) throw error;
			await this.updatePreferences({});
		}
	}

	async #load() {
		const stored = await this.#file.readOne(fileId, { ignoreErrors: false });
		if (hasSecrets(stored)) await this.#safeStorage.asked;
		this.#values = this.#unseal(stored);
	}

	getPreferences() {
		return this.#values;
	}

	/** A file that can't be read changes nothing: the reason is logged where that happens. */
	refresh() {
		return this.#enqueue(() => this.#load().catch(() => {}));
	}

	updatePreferences(values: Partial<UserPreferences>) {
		return this.#enqueue(() => this.#update(values));
	}

	/** One access follows the other, so that none loses what another has written. */
	#enqueue(access: () => Promise<void>) {
		const done = this.#lastAccess.then(access);
		this.#lastAccess = done.catch(() => {});
		return done;
	}

	async #update(values: Partial<UserPreferences>) {
		if (hasSecrets(values)) await this.#safeStorage.asked;
		const changes = this.#seal(validate(values));
		const unlock = await waitForLock(this.#lockName, longestWaitMS);
		try {
			await this.#file.write(fileId, { ...(await this.#read()), ...changes }, { ignoreErrors: false });
			this.#values = this.#unseal(await this.#read());
		} finally {
			unlock?.();
		}
	}

	/** The file's content, with sealed secrets */
	async #read(): Promise<UserPreferences> {
		try {
			return await this.#file.readOne(fileId, { ignoreErrors: false });
		} catch (error) {
			if (isUnusable(error)) return getUserPreferenceDefaults();
			throw error;
		}
	}

	#seal(values: Partial<UserPreferences>) {
		const sealed = { ...values };
		for (const { key, extract } of keysWithSecrets) {
			const value = values[key];
			if (!value) continue;
			const { remainder, secrets } = extract(value);
			this.#unsealed.delete(key);
			if (this.#safeStorage.isEncryptionAvailable()) {
				const bytes = Buffer.from(this.#safeStorage.encryptString(secrets));
				sealed[key] = JSON.stringify({ remainder, secrets: bytes.toString('base64') });
			} else {
				this.#unsealed.set(key, secrets);
				sealed[key] = JSON.stringify({ remainder });
			}
		}
		return sealed;
	}

	#unseal(stored: UserPreferences) {
		const values = { ...stored };
		for (const { key, merge } of keysWithSecrets) {
			const value = stored[key];
			if (!value) continue;
			try {
				const { remainder, secrets } = JSON.parse(value);
				values[key] = merge({ remainder, secrets: this.#open(key, secrets) });
			} catch (error) {
				values[key] = '';
				log.error(veltoLogId(1_001_000_364), 'preferences', 'Ignoring an unreadable preference', {
					key,
					error: (error as Error).message,
				});
			}
		}
		return values;
	}

	/** A secret that a locked keyring doesn't open stays in the file until the user sets the preference anew. */
	#open(key: string, secrets?: string) {
		if (!secrets) return this.#unsealed.get(key) ?? noSecrets;
		try {
			return this.#safeStorage.decryptString(Buffer.from(secrets, 'base64'));
		} catch (error) {
			log.warn(veltoLogId(1_001_000_365), 'preferences', 'Could not open the secrets of a preference', {
				key,
				error: (error as Error).message,
			});
			return noSecrets;
		}
	}
}
