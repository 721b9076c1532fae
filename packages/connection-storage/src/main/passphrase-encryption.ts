import { createCipheriv, createDecipheriv, pbkdf2, randomBytes } from 'node:crypto';
import { promisify } from 'node:util';
import { createSemaphore } from '@gannet/gannet-user-data';
import { throwIfAborted } from '@gannet/gannet-utils';

// Version (2 bytes), salt, initialisation vector, tag, then the encrypted text.
const formatVersion = 1;
const saltStart = 2;
const ivStart = 18;
const tagStart = 34;
const contentStart = 50;
const cipher = 'aes-256-gcm';

/** Node has four threads for slow work. Reading a file needs one of them, too, and must not wait for hundreds of keys. */
const limitKeys = createSemaphore(2);

const deriveKey = (passphrase: string, salt: Buffer, signal?: AbortSignal) =>
	limitKeys(async () => {
		throwIfAborted(signal); // nobody may want the keys any more that have waited here
		return promisify(pbkdf2)(passphrase, salt, 100_000, 32, 'sha512');
	});

/** Encrypts a text so that only the passphrase opens it. The result is base64. */
export async function encrypt(text: string, passphrase: string): Promise<string> {
	const version = Buffer.alloc(saltStart);
	version.writeUInt16BE(formatVersion);
	const salt = randomBytes(ivStart - saltStart);
	const iv = randomBytes(tagStart - ivStart);
	const seal = createCipheriv(cipher, await deriveKey(passphrase, salt), iv);
	const content = Buffer.concat([seal.update(text, 'utf8'), seal.final()]);
	return Buffer.concat([version, salt, iv, seal.getAuthTag(), content]).toString('base64');
}

export async function decrypt(encrypted: string, passphrase: string, signal?: AbortSignal): Promise<string> {
	const bytes = Buffer.from(encrypted, 'base64');
	const version = bytes.readUInt16BE();
	if (version !== formatVersion) throw new Error(`Unknown encrypted data version: 0x${version.toString(16)}`);
	const key = await deriveKey(passphrase, bytes.subarray(saltStart, ivStart), signal);
	const seal = createDecipheriv(cipher, key, bytes.subarray(ivStart, tagStart), { authTagLength: 16 });
	seal.setAuthTag(bytes.subarray(tagStart, contentStart));
	const content = seal.update(bytes.subarray(contentStart));
	try {
		return Buffer.concat([content, seal.final()]).toString('utf8');
	} catch {
		throw new Error('Cannot decrypt due to corrupt data or wrong passphrase');
	}
}
