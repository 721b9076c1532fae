import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { getUserPreferenceDefaults, parseProxyPreference } from '..';
import { PersistentStorage, type SafeStorage } from './persistent-storage';

let folder: string;
let file: string;
beforeEach(async () => {
	folder = await mkdtemp(join(tmpdir(), 'gannet-preferences-'));
	file = join(folder, 'AppPreferences', 'General.json');
	await mkdir(join(folder, 'AppPreferences'));
});
afterEach(() => rm(folder, { recursive: true }));

const flip = (bytes: Uint8Array) => bytes.map(byte => byte ^ 0xff);
const keyring: SafeStorage = {
	isEncryptionAvailable: () => true,
	asked: Promise.resolve(true),
	encryptString: text => flip(Buffer.from(text)),
	decryptString: sealed => Buffer.from(flip(sealed)).toString(),
};
const lockedKeyring: SafeStorage = {
	...keyring,
	decryptString: () => {
		throw new Error('The keyring is locked');
	},
};
const noKeyring: SafeStorage = { ...lockedKeyring, isEncryptionAvailable: () => false };

async function open(safeStorage = keyring) {
	const storage = new PersistentStorage(safeStorage, folder);
	await storage.setup();
	return storage;
}
const readStored = async () => JSON.parse(await readFile(file, 'utf8'));
const proxyOf = (storage: PersistentStorage) => parseProxyPreference(storage.getPreferences().proxy).proxy;

test('a first start and one after a damaged file begin with the defaults', async () => {
	await open();
	expect(await readStored()).toMatchObject({ id: 'General', maximumNumberOfActiveConnections: 10, proxy: '' });
	await writeFile(file, '{"readOnly": true, "theme": "DA');
	const { damagedFile = '' } = await open();
	expect(await readStored()).toMatchObject({ theme: 'LIGHT', readOnly: false });
	expect(await readFile(damagedFile, 'utf8')).toBe('{"readOnly": true, "theme": "DA');
});

test('what a newer version of the program has stored outlives an update', async () => {
	const newer = {
		theme: 'SEPIA',
		startPage: 'Queries',
		cloudFeatureRolloutAccess: { GEN_AI_GANNET: true, MORE: true },
	};
	await writeFile(file, JSON.stringify(newer));
	const storage = await open();
	expect(storage.getPreferences().theme).toBe('LIGHT');
	await storage.updatePreferences({ readOnly: true });
	expect(await readStored()).toMatchObject({ ...newer, readOnly: true });
});

test('a file that is damaged while the program runs costs none of the settings', async () => {
	const storage = await open();
	await storage.updatePreferences({ readOnly: true });
	await writeFile(file, '');
	await storage.updatePreferences({ theme: 'DARK' });
	expect(await readStored()).toMatchObject({ readOnly: true, theme: 'DARK' });
});

test('an invalid value in the file costs only itself', async () => {
	await writeFile(
		file,
		JSON.stringify({ theme: 'DARK', maxTimeMS: 'soon', zoomLevel: 99, proxy: '{"remainder": 5', unknown: 1 }),
	);
	const values = (await open()).getPreferences();
	expect(values).toMatchObject({ theme: 'DARK', zoomLevel: 0, proxy: '' });
	expect(values).not.toHaveProperty('unknown');
	expect(values.maxTimeMS).toBeUndefined();
});

test('a setting that is on or off and has another value in the file is told, until it is set anew', async () => {
	await writeFile(file, JSON.stringify({ readOnly: 'true', theme: 'SEPIA', maxTimeMS: 'soon' }));
	const storage = await open();
	expect([storage.path, storage.findInvalidSwitches()]).toEqual([file, ['readOnly']]);
	await storage.updatePreferences({ theme: 'DARK' });
	expect((await open()).findInvalidSwitches()).toEqual(['readOnly']);
	await storage.updatePreferences({ readOnly: true });
	expect((await open()).findInvalidSwitches()).toEqual([]);
});

test('updates at the same time all arrive, and an invalid one changes nothing', async () => {
	const storage = await open();
	const other = await open();
	await Promise.all([
		storage.updatePreferences({ theme: 'DARK' }),
		storage.updatePreferences({ maxTimeMS: 5 }),
		expect(storage.updatePreferences({ readOnly: true, maxTimeMS: 'x' as never })).rejects.toThrow(),
		storage.updatePreferences({ enableMaps: true }),
	]);
	expect(storage.getPreferences()).toMatchObject({ theme: 'DARK', maxTimeMS: 5, enableMaps: true, readOnly: false });

	await other.updatePreferences({ maxTimeMS: undefined });
	expect(other.getPreferences()).toMatchObject({ theme: 'DARK', enableMaps: true });
	expect(await readStored()).not.toHaveProperty('maxTimeMS');
});

test('another copy of the program hears of what was stored, and keeps it while the file can’t be read', async () => {
	const [copy, other] = await Promise.all([open(), open()]);
	await copy.updatePreferences({ readOnly: true });
	await other.refresh();
	expect(other.getPreferences().readOnly).toBe(true);
	await writeFile(file, '{"readOnly": fal');
	await other.refresh();
	expect(other.getPreferences().readOnly).toBe(true);
});

test('copies of the program that save at the same time lose nothing', async () => {
	const copies = await Promise.all([open(), open(), open()]);
	const keys = Object.entries(getUserPreferenceDefaults()).flatMap(([key, value]) => (value === false ? [key] : []));
	await Promise.all(keys.map((key, i) => copies[i % copies.length]?.updatePreferences({ [key]: true })));
	const stored = await readStored();
	expect(keys.filter(key => !stored[key])).toEqual([]);
});

test('the password of a proxy is sealed, and outlives a keyring that stays locked for a while', async () => {
	const proxy = 'http://me:hunter2@proxy.lan/';
	await (await open()).updatePreferences({ proxy });
	expect(JSON.stringify(await readStored())).toContain('me@proxy.lan');
	expect(JSON.stringify(await readStored())).not.toContain('hunter2');
	expect(proxyOf(await open())).toBe(proxy);

	const locked = await open(lockedKeyring);
	expect(proxyOf(locked)).toBe('http://me@proxy.lan/');
	await locked.updatePreferences({ theme: 'DARK' });
	expect(proxyOf(await open())).toBe(proxy);

	await locked.updatePreferences({ proxy: '' });
	expect((await open()).getPreferences().proxy).toBe('');
});

test('without a keyring the password of a proxy lasts until the end of the run', async () => {
	const storage = await open(noKeyring);
	await storage.updatePreferences({ proxy: 'http://me:hunter2@proxy.lan/' });
	await storage.updatePreferences({ theme: 'DARK' });
	expect(proxyOf(storage)).toBe('http://me:hunter2@proxy.lan/');
	expect(JSON.stringify(await readStored())).not.toContain('hunter2');
	expect(proxyOf(await open(noKeyring))).toBe('http://me@proxy.lan/');
});
