import { join } from 'node:path';
import { waitForLock } from '@gannet/desktop-runtime/main';
import { createLogger } from '@gannet/gannet-logging';
import { FileUserData, z } from '@gannet/gannet-user-data';
import { createFileBackend } from '@gannet/gannet-user-data/host';
import { createQueue, getStoragePath } from '@gannet/gannet-utils';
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
const subdir = 'AppPreferences';
const fileId = 'General';
/** Another copy may be slow on a busy machine, and without the lock an update could get lost. */
const longestWaitMS = 10_000;
const noSecrets = '""';

const keysWithSecrets = Object.entries<PreferenceDefinition>(storedPreferences).flatMap(([key, { secrets }]) =>
	secrets ? [{ key: key as 'proxy', ...secrets }] : [],
);

const hasSecrets = (values: FileContent) => keysWithSecrets.some(({ key }) => values[key]);

/**
 * The file's content, with sealed secrets. Whatever this version of the program doesn't know of it stays there: a newer one
 * may use the same file.
 */
const fileContent = z.record(z.string(), z.unknown());
type FileContent = z.output<typeof fileContent>;

/** The names of the settings whose stored values can't be used. */
const findInvalid = (stored: FileContent) =>
	userPreferencesValidator.safeParse(stored).error?.issues.map(({ path }) => path[0] as keyof UserPreferences) ?? [];

/** What can be used of the file's content: one damaged value must not cost the others, nor the start of the program. */
function keepValid(stored: FileContent): UserPreferences {
	const keys = findInvalid(stored);
	if (keys.length > 0)
		log.warn(veltoLogId(1_001_000_363), 'preferences', 'Ignoring invalid values in the preferences file', { keys });
	return userPreferencesValidator.parse(omit(stored, keys));
}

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
	/** What the file held when it was last read. */
	#stored: FileContent = {};
	readonly path: string;
	/** Where the file is kept that couldn't be read: its settings don't count any more, also those that protect data. */
	damagedFile?: string;
	/** Secrets that can't be sealed here; they last as long as the program runs. */
	#unsealed = new Map<string, string>();
	/** One access follows the other, so that none loses what another has written. */
	readonly #enqueue = createQueue();

	constructor(safeStorage: SafeStorage, basePath = getStoragePath()) {
		this.#safeStorage = safeStorage;
		this.#lockName = `Preferences in ${basePath}`;
		this.path = join(basePath, subdir, `${fileId}.json`);
		this.#file = new FileUserData(fileContent, { subdir, backend: createFileBackend(basePath) });
	}

	/** Reads the file, or writes one with the defaults. */
	async setup() {
		await this.#load().catch(() => this.updatePreferences({}));
	}

	async #load() {
		const stored = await this.#file.readOne(fileId, { ignoreErrors: false });
		if (hasSecrets(stored)) await this.#safeStorage.asked;
		this.#hold(stored);
	}

	#hold(stored: FileContent) {
		this.#stored = stored;
		this.#values = this.#unseal(keepValid(stored));
	}

	getPreferences() {
		return this.#values;
	}

	/**
	 * Settings that are on or off, but have another value in the file, such as the text "true". They may protect data, and are
	 * at their defaults instead.
	 */
	findInvalidSwitches() {
		return findInvalid(this.#stored).filter(key => storedPreferences[key].type === 'boolean');
	}

	/** A file that can't be read changes nothing: the reason is logged where that happens. */
	refresh() {
		return this.#enqueue(() => this.#load().catch(() => {}));
	}

	updatePreferences(values: Partial<UserPreferences>) {
		return this.#enqueue(() => this.#update(values));
	}

	async #update(values: Partial<UserPreferences>) {
		if (hasSecrets(values)) await this.#safeStorage.asked;
		const changes = this.#seal(validate(values));
		const unlock = await waitForLock(this.#lockName, longestWaitMS);
		try {
			const { record = this.#stored, damagedFile } = await this.#file.readOrSetAside(fileId);
			this.damagedFile ??= damagedFile;
			const content = { ...getUserPreferenceDefaults(), ...record, ...changes };
			await this.#file.write(fileId, content, { ignoreErrors: false });
			this.#hold(await this.#file.readOne(fileId, { ignoreErrors: false }));
		} finally {
			unlock?.();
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
