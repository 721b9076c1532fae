import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { locateCryptSharedLibrary } from './crypt-library';

const folder = mkdtempSync(join(tmpdir(), 'gannet-crypt-'));
const library = join(folder, 'velto_crypt_v1.so');
afterEach(() => vi.unstubAllEnvs());

test('the library that comes with the program counts only where the user names none', () => {
	const locate = (named?: string) => {
		vi.stubEnv('GANNET_CRYPT_LIBRARY_PATH', named);
		locateCryptSharedLibrary(folder);
		return process.env.GANNET_CRYPT_LIBRARY_PATH;
	};
	expect(locate()).toBeUndefined();
	writeFileSync(library, '');
	expect(locate()).toBe(library);
	expect(locate('/own/library')).toBe('/own/library');
	rmSync(folder, { recursive: true });
});
