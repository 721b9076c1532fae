import { kDecoratedKeys } from '@gannet/bson';
import { isExpandable } from './values';

// The driver lists in each record or list, hidden from all who go through its fields, which of them came encrypted.

const decryptedKeysOf = (members: object) => (members as { [kDecoratedKeys]?: string[] })[kDecoratedKeys];

export function isDecrypted(members: object | undefined, key: string | number): boolean {
	return Boolean(members && decryptedKeysOf(members)?.includes(String(key)));
}

export function markDecrypted(members: object, key: string | number) {
	const keys = decryptedKeysOf(members);
	if (keys) keys.push(String(key));
	else Object.defineProperty(members, kDecoratedKeys, { value: [String(key)], configurable: true });
}

export function copyDecryptedKeys(from: object, to: object) {
	for (const key of decryptedKeysOf(from) ?? []) markDecrypted(to, key);
}

/** Whether any field in the value, however deep, came encrypted. */
export function holdsDecrypted(value: unknown): boolean {
	return isExpandable(value) && (Boolean(decryptedKeysOf(value)?.length) || Object.values(value).some(holdsDecrypted));
}
