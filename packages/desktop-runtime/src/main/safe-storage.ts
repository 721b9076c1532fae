import { createCipheriv, createDecipheriv, randomBytes, randomUUID } from 'node:crypto';
import { waitForLock } from './lock';
import { getUserDataPath } from './system';

/** Seals short texts with a key that only the system's keyring keeps. */
export interface SafeStorage {
	isEncryptionAvailable(): boolean;
	/** The keyring in use. */
	readonly backend: 'secret-service' | 'keychain' | 'credential-manager' | 'none';
	encryptString(text: string): Uint8Array;
	/** Fails for bytes that were not sealed with this key. */
	decryptString(sealed: Uint8Array): string;
	/** Whether the keyring opened when it was first asked for, at the start. The system may have a question for the user. */
	readonly asked: Promise<boolean>;
	/** Asks once more for a keyring that wasn't open; gives whether it is now. */
	unlock(): Promise<boolean>;
}

const backends = { linux: 'secret-service', darwin: 'keychain', win32: 'credential-manager' } as const;
const cipher = 'aes-256-gcm';
const ivLength = 12;
const tagLength = 16;
const keyLength = 32;

/** Another copy of the program needs much less to write its key. */
const longestWaitMS = 5000;

/** Gets the program's key from the keyring, where the first start puts a random one. */
async function getKey(appName: string) {
	const { AsyncEntry } = await import('@napi-rs/keyring');
	// The other store on Linux, the kernel's, forgets everything when the machine restarts.
	const getEntry = (name: string) => new AsyncEntry(appName, name, { linux: { store: 'secret-service' } });
	const entry = getEntry('Safe Storage');
	const saved = await entry.getPassword();
	if (saved) return Buffer.from(saved, 'base64');

	// A keyring that is locked may say that it has nothing, and a new key would make all sealed texts unreadable. Writing
	// something without a meaning opens the keyring, or fails.
	const probe = getEntry(`Unlock ${randomUUID()}`); // other copies may start now, too
	await probe.setPassword('-');
	await probe.deletePassword();

	// Two copies that start for the first time together must not end up with a key each. On Linux anybody could hold the lock,
	// or listen in its place, if it didn't stand in the user's own folder. On a Mac that folder's path may be too long for it.
	const folder = process.platform === 'linux' ? process.env.XDG_RUNTIME_DIR || getUserDataPath(appName) : undefined;
	const unlock = await waitForLock(`${appName} Safe Storage`, longestWaitMS, folder);
	if (!unlock) throw new Error('Another copy of the program holds the keyring');
	try {
		const other = await entry.getPassword();
		if (!other) await entry.setPassword(randomBytes(keyLength).toString('base64'));
		return Buffer.from((await entry.getPassword()) ?? '', 'base64');
	} finally {
		unlock();
	}
}

export function openSafeStorage(appName: string): SafeStorage {
	let key: Buffer | undefined;
	let opening: Promise<boolean> | undefined;

	async function open() {
		const found = await getKey(appName).catch(() => undefined);
		if (found?.length === keyLength) key = found;
		return key !== undefined;
	}
	const getAvailableKey = () => {
		if (!key) throw new Error('The system has no keyring that could keep secrets');
		return key;
	};
	async function unlock() {
		if (key) return true;
		opening ??= open().finally(() => {
			opening = undefined;
		});
		return opening;
	}
	return {
		asked: unlock(),
		unlock,
		isEncryptionAvailable: () => key !== undefined,
		get backend() {
			return (key && backends[process.platform as keyof typeof backends]) || 'none';
		},
		encryptString(text) {
			const iv = randomBytes(ivLength);
			const seal = createCipheriv(cipher, getAvailableKey(), iv);
			return new Uint8Array(Buffer.concat([iv, seal.update(text, 'utf8'), seal.final(), seal.getAuthTag()]));
		},
		decryptString(sealed) {
			const content = sealed.subarray(ivLength, -tagLength);
			const seal = createDecipheriv(cipher, getAvailableKey(), sealed.subarray(0, ivLength), {
				authTagLength: tagLength,
			});
			seal.setAuthTag(sealed.subarray(-tagLength));
			return Buffer.concat([seal.update(content), seal.final()]).toString('utf8');
		},
	};
}
