import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { homedir } from 'node:os';
import { setTimeout as wait } from 'node:timers/promises';
import { takeLock } from './lock';

/** Seals short texts with a key that only the system's keyring keeps. */
export interface SafeStorage {
	isEncryptionAvailable(): boolean;
	/** The keyring in use. */
	backend: 'secret-service' | 'keychain' | 'credential-manager' | 'none';
	encryptString(text: string): Uint8Array;
	/** Fails for bytes that were not sealed with this key. */
	decryptString(sealed: Uint8Array): string;
}

const backends = { linux: 'secret-service', darwin: 'keychain', win32: 'credential-manager' } as const;
const cipher = 'aes-256-gcm';
const ivLength = 12;
const tagLength = 16;

/** Gets the program's key from the keyring, where the first start puts a random one. */
async function getKey(appName: string) {
	const { AsyncEntry } = await import('@napi-rs/keyring');
	// The other store on Linux, the kernel's, forgets everything when the machine restarts.
	const entry = new AsyncEntry(appName, 'Safe Storage', { linux: { store: 'secret-service' } });
	const saved = await entry.getPassword();
	if (saved) return Buffer.from(saved, 'base64');
	// Two copies that start for the first time together must not end up with a key each.
	let unlock: (() => void) | undefined;
	const lock = `${appName} Safe Storage of ${homedir()}`; // other users of the machine have keyrings of their own
	while (!unlock) unlock = (await takeLock(lock)) ?? (await wait(20, undefined));
	try {
		const other = await entry.getPassword();
		if (!other) await entry.setPassword(randomBytes(32).toString('base64'));
		return Buffer.from((await entry.getPassword()) ?? '', 'base64');
	} finally {
		unlock();
	}
}

export async function openSafeStorage(appName: string): Promise<SafeStorage> {
	const key = await getKey(appName).catch(() => undefined);
	const isAvailable = key?.length === 32;
	const getAvailableKey = () => {
		if (!key || !isAvailable) throw new Error('The system has no keyring that could keep secrets');
		return key;
	};
	return {
		isEncryptionAvailable: () => isAvailable,
		backend: (isAvailable && backends[process.platform as keyof typeof backends]) || 'none',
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
