/*
 * Runs connection storage against real files in a fresh temporary folder and checks what survives
 * on disk, in memory and across a locked keyring. Connections built by one helper are saved
 * through a storage, and then read back through the same instance, through a new one on the same
 * folder, or as raw JSON. The two differ on purpose: an instance may still hold secrets that it
 * could not seal, while a new one has only the files. A single lock flag, shared by the tests and
 * read at the moment of a call, also affects storages that are already open.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { ConnectionInfo, ConnectionOptions } from '@gannet/connection-info';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ExportOptions } from '../connection-storage';
import { GannetConnectionStorage } from './storage';

let folder: string;
/**
 * Switched in the middle of tests to lock or open the keyring under a storage that is in use.
 */
let isLocked = false;

beforeEach(() => {
	// The random suffix gives parallel runs folders of their own.
	folder = mkdtempSync(join(tmpdir(), 'gannet-connections-'));
	// A test that ended while the keyring was locked would otherwise hand that state on to the
	// next one.
	isLocked = false;
});
afterEach(() => rmSync(folder, { recursive: true }));

/** Turns texts round, unless it is locked. */
const safeStorage = {
	backend: 'secret-service' as const,
	asked: Promise.resolve(true),
	// Only reports the state and opens nothing. The export test replaces it once to act as a user
	// who does unlock.
	unlock: async () => !isLocked,
	isEncryptionAvailable: () => !isLocked,
	encryptString(text: string) {
		if (isLocked) throw new Error('locked');
		// Bytes are reversed, not characters, so text beyond ASCII survives the way back. The
		// result depends on nothing but the text, which lets a test compare sealed secrets by
		// plain equality: "pw" becomes the bytes of "wp" each time.
		return new TextEncoder().encode(text).reverse();
	},
	decryptString(sealed: Uint8Array) {
		if (isLocked) throw new Error('locked');
		// The copy matters because reverse works in place and would turn round the caller's own
		// bytes.
		return new TextDecoder().decode(Uint8Array.from(sealed).reverse());
	},
};
/**
 * Reads the folder when called, so it works only inside a test. Calling it again acts as a restart
 * of the program, or as a second one working on the same files.
 */
const openStorage = () => new GannetConnectionStorage(safeStorage, folder);

/**
 * Pads the index to the twelve digits that end a GUID: 12 gives an id ending in 000000000012. The
 * test of the oldest recent connection cuts these digits out of file names again.
 */
const getId = (index: number) => `00000000-0000-4000-8000-${String(index).padStart(12, '0')}`;
/**
 * Options are replaced one by one, not merged deeply. A test that passes its own connection string
 * therefore loses the default password "pw" unless it writes one itself.
 */
const createInfo = (
	connectionOptions: Partial<ConnectionOptions> = {},
	other: Partial<ConnectionInfo> = {},
): ConnectionInfo => ({
	id: getId(0),
	savedConnectionType: 'recent',
	connectionOptions: { connectionString: 'veltodb://u:pw@a:1,b/', ...connectionOptions },
	...other,
});
/**
 * The storage is given the parent folder and adds "Connections" itself.
 */
const getFile = (id = getId(0)) => join(folder, 'Connections', `${id}.json`);
const readStored = (id?: string) => JSON.parse(readFileSync(getFile(id), 'utf8'));
/**
 * Goes past the storage to create contents that it would not write itself. The folder must exist
 * already, so tests save something first.
 */
const writeStored = (id: string, stored: object) => writeFileSync(getFile(id), JSON.stringify(stored));

const tunnel = { host: 'h', port: 22, username: 'u' };
/**
 * One provider for each case: "local" consists of nothing but its secret, "aws:2" is looked up by
 * the part before the colon, and "other" is of no known kind, so its token counts as ordinary data
 * and stays readable.
 */
const encryption = (storeCredentials: boolean): ConnectionOptions['fleOptions'] => ({
	storeCredentials,
	autoEncryption: {
		keyVaultNamespace: 'a.b',
		kmsProviders: {
			local: { key: 'SECRET' },
			'aws:2': { accessKeyId: 'id', secretAccessKey: 'SECRET', sessionToken: 'SECRET' },
			other: { token: 'kept' },
		},
		tlsOptions: { aws: { tlsCAFile: 'ca', tlsCertificateKeyFilePassword: 'SECRET' } },
	},
});

// The secrets of all rows contain the same word, so one search of the file covers them. The first
// password also ends in %2F, which must come back still encoded.
test.each<[string, Partial<ConnectionOptions>]>([
	['a password', { connectionString: 'veltodb://u:SECRET%2F@a/' }],
	[
		'passwords among the options',
		{
			connectionString:
				'veltodb://a/?tlsCertificateKeyFile=k&proxyUsername=u&tlsCertificateKeyFilePassword=SECRET&passphrase=SECRET&proxyPassword=SECRET',
		},
	],
	['a session token', { connectionString: 'veltodb://u@a/?authMechanismProperties=AWS_SESSION_TOKEN:SECRET' }],
	[
		'a session token among others',
		{ connectionString: 'veltodb://u@a/?authMechanismProperties=A:1,AWS_SESSION_TOKEN:SECRET' },
	],
	['a tunnel', { sshTunnel: { ...tunnel, password: 'SECRET', identityKeyFile: 'k', identityKeyPassphrase: 'SECRET' } }],
	['OIDC tokens', { oidc: { redirectURI: 'http://localhost', serializedState: 'SECRET' } }],
	['key management services', { fleOptions: encryption(true) }],
])('%s comes back and never stands in the file', async (_name, options) => {
	// The date checks that a time comes back from JSON as a Date and not as text.
	const info = createInfo(options, { favorite: { name: 'A', color: 'color1' }, lastUsed: new Date(1) });
	await openStorage().save({ connectionInfo: info });
	expect(readFileSync(getFile(), 'utf8')).not.toContain('SECRET');
	// List and single load are asked on separate new instances, so neither can profit from what
	// the other has read.
	expect(await openStorage().loadAll()).toEqual([info]);
	expect(await openStorage().load({ id: info.id })).toEqual(info);
});

// Without consent to store credentials, the encryption keys are taken out and dropped instead of
// sealed. "local" vanishes whole, as nothing is left of it, while "aws:2" keeps its accessKeyId.
// The app name and the command for the browser don't come back either.
test('what is not to be kept is not kept', async () => {
	const info = createInfo({
		connectionString: 'veltodb://a/?appName=VeltoDB%20Gannet%201',
		fleOptions: encryption(false),
	});
	const oidc = { redirectURI: 'r', openBrowser: { command: 'calculator' } };
	await openStorage().save({ connectionInfo: { ...info, connectionOptions: { ...info.connectionOptions, oidc } } });
	// Nothing secret is left over, so the field is absent and not an empty sealed object.
	expect(readStored()).not.toHaveProperty('connectionSecrets');
	const [{ connectionOptions }] = await openStorage().loadAll();
	expect(connectionOptions).toEqual({
		connectionString: 'veltodb://a/',
		oidc: { redirectURI: 'r' },
		fleOptions: {
			storeCredentials: false,
			autoEncryption: {
				keyVaultNamespace: 'a.b',
				kmsProviders: { 'aws:2': { accessKeyId: 'id' }, other: { token: 'kept' } },
				tlsOptions: { aws: { tlsCAFile: 'ca' } },
			},
		},
	});
});

// Walks one connection through a locked and an open keyring. A password that is absent because it
// could not be read must be told apart from one that the user took away.
test('a locked keyring costs no secrets', async () => {
	await openStorage().save({ connectionInfo: createInfo() });
	isLocked = true;
	const locked = openStorage();
	const [withoutSecrets] = await locked.loadAll();
	expect(withoutSecrets.connectionOptions.connectionString).toBe('veltodb://u@a:1,b/');
	// Saves what was listed without its password. The sealed "pw" has to outlast this, as the
	// later steps rely on it.
	await locked.save({ connectionInfo: { ...withoutSecrets, lastUsed: new Date() } });

	// A password that can't be sealed lasts as long as the program.
	const typed = createInfo({ connectionString: 'veltodb://u:new@a/' });
	await locked.save({ connectionInfo: typed });
	// The same instance still knows "new" from memory, although the file has none of it.
	expect(await locked.loadAll()).toMatchObject([typed]);
	expect(readFileSync(getFile(), 'utf8')).not.toContain('new');

	isLocked = false;
	const [info] = await openStorage().loadAll();
	// Host "a" comes from the save under lock, but the password is the old one: "new" was held by
	// the other instance alone, and the sealed "pw" had not been replaced.
	expect(info.connectionOptions.connectionString).toBe('veltodb://u:pw@a/');
	// What was listed without its secrets may be saved once the keyring is open.
	await openStorage().save({ connectionInfo: { ...withoutSecrets, favorite: { name: 'A' } } });
	expect(await openStorage().loadAll()).toMatchObject([
		{ favorite: { name: 'A' }, connectionOptions: { connectionString: 'veltodb://u:pw@a:1,b/' } },
	]);
	// The mark describes a connection as it was handed out. Once its secrets are joined again, it
	// must not stay in the file.
	expect(readFileSync(getFile(), 'utf8')).not.toContain('lacksSecrets');
	// Whoever needs no user any more gets no string that can't be read.
	const signedOut = { ...withoutSecrets, connectionOptions: { connectionString: 'veltodb://a/' } };
	await openStorage().save({ connectionInfo: signedOut });
	expect((await openStorage().loadAll())[0].connectionOptions.connectionString).toBe('veltodb://a/');
	// One that the user removes is gone.
	await openStorage().save({ connectionInfo: createInfo({ connectionString: 'veltodb://u@a/' }) });
	// This connection was built without the mark, so its empty password counts as the user's
	// decision and nothing remains to be sealed.
	expect(readStored()).not.toHaveProperty('connectionSecrets');
});

test('a secret stays away when what it belongs to was removed while the keyring was locked', async () => {
	const parameters = 'tlsCertificateKeyFile=k&tlsCertificateKeyFilePassword=pw&proxyUsername=u&proxyPassword=pw';
	const key = { identityKeyFile: 'k', identityKeyPassphrase: 'pw' };
	// Puts the secrets next to what they depend on: the password has its user, the passphrase its
	// key file, the proxy password its proxy user. The edit under lock then removes all of these
	// owners.
	const full = createInfo({
		connectionString: `veltodb://u:pw@a/?proxyHost=p&${parameters}&authMechanismProperties=AWS_SESSION_TOKEN:t`,
		sshTunnel: { ...tunnel, ...key },
		fleOptions: encryption(true),
	});
	await openStorage().save({ connectionInfo: full });
	isLocked = true;
	const [locked] = await openStorage().loadAll();
	const fleOptions = { storeCredentials: true, autoEncryption: { keyVaultNamespace: 'a.b' } };
	const connectionOptions = { connectionString: 'veltodb://a/', sshTunnel: tunnel, fleOptions };
	await openStorage().save({ connectionInfo: { ...locked, connectionOptions } });
	isLocked = false;
	// Only the local key returns. Extraction removes a local provider entirely, so its absence
	// says nothing about the user's wish, and merging lets it through. The aws secrets find no
	// provider any more, and the filtered TLS options leave an empty object behind.
	expect((await openStorage().loadAll())[0].connectionOptions).toEqual({
		...connectionOptions,
		fleOptions: {
			storeCredentials: true,
			autoEncryption: { keyVaultNamespace: 'a.b', kmsProviders: { local: { key: 'SECRET' } }, tlsOptions: {} },
		},
	});
});

test('what a locked keyring could not seal is sealed as soon as it opens, beside what it holds', async () => {
	const sshTunnel = { host: 'h', username: 'u', password: 'tunnel' };
	const getFleOptions = (kmsProviders: Record<string, Record<string, string>>) => ({
		storeCredentials: true,
		autoEncryption: { kmsProviders },
	});
	const local = { key: 'master' };
	const fleOptions = getFleOptions({ local, aws: { accessKeyId: 'id', secretAccessKey: 'old' } });
	await openStorage().save({ connectionInfo: createInfo({ sshTunnel, fleOptions }) });
	isLocked = true;
	// This instance must serve until the end of the test, because the secrets typed under lock
	// exist only in its memory.
	const storage = openStorage();
	const [shown] = await storage.loadAll();
	// Holds a new password and a new aws key, but neither the tunnel password nor the local key,
	// since the locked list could not show them.
	const typed = {
		...shown.connectionOptions,
		connectionString: 'veltodb://u:new@a/',
		fleOptions: getFleOptions({ aws: { accessKeyId: 'id', secretAccessKey: 'new' } }),
	};
	await storage.save({ connectionInfo: { ...shown, connectionOptions: typed } });
	isLocked = false;
	const expected = {
		...typed,
		sshTunnel,
		fleOptions: getFleOptions({ local, ...typed.fleOptions.autoEncryption.kmsProviders }),
	};
	// Both sources are joined: the tunnel password and the local key come from the sealed secrets,
	// the rest from memory. For aws both have a value, and the typed "new" wins over the sealed
	// "old".
	expect((await storage.load({ id: getId(0) }))?.connectionOptions).toEqual(expected);
	// A new instance finds the same, which proves that the load above also wrote the waiting
	// secrets to the file.
	expect((await openStorage().loadAll())[0].connectionOptions).toEqual(expected);
});

test('a window that has connected changes nothing but what comes of that', async () => {
	const storage = openStorage();
	await storage.save({ connectionInfo: createInfo({}, { favorite: { name: 'Old' } }) });
	// Changes the file behind the first instance, which last saw the favourite "Old" and other
	// hosts.
	await openStorage().save({ connectionInfo: createInfo({ connectionString: 'veltodb://u:other@b/' }) });
	const lastUsed = new Date(5);
	const secrets = { oidc: { serializedState: 'tokens' } };
	const expected = createInfo({ connectionString: 'veltodb://u:other@b/', ...secrets }, { lastUsed });
	// The update has to start from the file and not from memory: host "b" stays, "Old" does not
	// return, and only the time and the tokens are added.
	expect(await storage.update({ id: getId(0), lastUsed, secrets })).toEqual(expected);
	expect(await openStorage().loadAll()).toEqual([expected]);
	await storage.delete({ id: getId(0) });
	// A window may report its use after the connection was deleted. That must not bring the file
	// back.
	expect(await storage.update({ id: getId(0), lastUsed })).toBeUndefined();
	expect(await storage.loadAll()).toEqual([]);
});

test('what a newer version of the program has stored with a connection stays in its file', async () => {
	const storage = openStorage();
	await storage.save({ connectionInfo: createInfo({ sshTunnel: tunnel }) });
	const { connectionInfo, ...stored } = readStored();
	const connectionOptions = { ...connectionInfo.connectionOptions, routes: ['a'] };
	// Repeats the stored form of secrets, JSON sealed and then written as base64, so that a field
	// unknown to this version can be put among them.
	const seal = (secrets: object) => Buffer.from(safeStorage.encryptString(JSON.stringify(secrets))).toString('base64');
	writeStored(getId(0), {
		...stored,
		connectionSecrets: seal({ password: 'pw', ticket: 't' }),
		icon: 'ship',
		connectionInfo: { ...connectionInfo, notes: 'mine', connectionOptions },
	});
	const [info] = await storage.loadAll();
	// Unknown fields stay in the file and don't reach the windows, so a window can't send them
	// back when it saves.
	expect(info).toEqual(createInfo({ sshTunnel: tunnel }));

	await storage.update({ id: getId(0), lastUsed: new Date(5) });
	await storage.save({ connectionInfo: createInfo({ connectionString: 'veltodb://b/' }) });
	const saved = readStored();
	// "pw" is gone because the saved string has no password, whereas the unknown ticket outlives
	// the same save.
	const connectionSecrets = seal({ ticket: 't' });
	expect(saved).toMatchObject({ icon: 'ship', connectionSecrets, connectionInfo: { notes: 'mine' } });
	// The tunnel is a known option, so leaving it out removes it. The routes are unknown here, and
	// their absence from the save means nothing.
	expect(saved.connectionInfo.connectionOptions).toEqual({ connectionString: 'veltodb://b/', routes: ['a'] });
});

test('one window at a time renews a sign-in, and the next one finds what has come of it', async () => {
	const storage = openStorage();
	const id = getId(0);
	await storage.save({ connectionInfo: createInfo({ oidc: { serializedState: 'first' } }) });
	expect(await storage.lockSignIn({ id })).toBe('first');
	// Not awaited, as it can't settle before the unlock below.
	const next = storage.lockSignIn({ id });
	await storage.lockSignIn({ id: getId(1) }); // others don't wait
	await storage.unlockSignIn({ id, serializedState: 'second' });
	expect(await next).toBe('second');

	// Only setTimeout is replaced, so that file access and promises go on as usual.
	vi.useFakeTimers({ toFake: ['setTimeout'] });
	// An unlock without a state stands for a sign-in that brought nothing new, and "second"
	// remains.
	await storage.unlockSignIn({ id });
	await storage.lockSignIn({ id });
	const patient = storage.lockSignIn({ id }); // the window before it was closed
	// The clock moves without an await in between, so the time limit must already be running when
	// lockSignIn returns its promise.
	vi.advanceTimersByTime(30_000);
	expect(await patient).toBe('second');
	vi.useRealTimers();
});

test('one damaged file hides no other connection, is counted, and is kept when the connection is saved again', async () => {
	const storage = openStorage();
	for (const index of [0, 1]) await storage.save({ connectionInfo: createInfo({}, { id: getId(index) }) });
	const { connectionInfo, ...stored } = readStored();
	const fleOptions = { storeCredentials: false, autoEncryption: { extraOptions: { cryptSharedLibPath: '/x.so' } } };
	const connectionOptions = { ...connectionInfo.connectionOptions, fleOptions };
	// A name that is no text spoils only itself: the connection is still listed, with an empty
	// name.
	writeStored(getId(0), { ...stored, connectionInfo: { ...connectionInfo, connectionOptions, favorite: { name: 5 } } });
	writeFileSync(getFile(getId(2)), '{');
	writeStored(getId(3), { connectionInfo: { id: getId(3), connectionOptions: {} } });
	const infos = await storage.loadAll();
	expect(infos.map(({ id, favorite }) => [id, favorite?.name])).toEqual([
		[getId(0), ''],
		[getId(1), undefined],
	]);
	expect(infos[0].connectionOptions.fleOptions).toEqual({ storeCredentials: false, autoEncryption: {} });
	// Counts the file that is no JSON and the one without a connection string. The first file has
	// odd parts but could be read, so it is not among them.
	expect(await storage.findUnreadable()).toEqual({ count: 2, folder: join(folder, 'Connections') });

	await storage.save({ connectionInfo: createInfo({}, { id: getId(2) }) });
	expect((await storage.loadAll()).map(({ id }) => id)).toContain(getId(2));
	// The old content is moved aside under another name before the save takes its place, so it can
	// still be rescued by hand.
	const [kept = ''] = readdirSync(join(folder, 'Connections')).filter(name => name.endsWith('.damaged'));
	expect(readFileSync(join(folder, 'Connections', kept), 'utf8')).toBe('{');
});

test("an import names the connections that can't be saved, and saves the others", async () => {
	const storage = openStorage();
	const infos = [createInfo({}, { id: 'x', favorite: { name: 'Prod' } }), createInfo({}, { id: getId(1) })];
	const content = JSON.stringify({ type: 'Gannet Connections', version: 1, connections: infos });
	// The pattern is anchored at both ends, so the message may name no connection but the failed
	// one.
	await expect(storage.importConnections({ content })).rejects.toThrow(/^"Prod" can't be saved: Its id is no GUID\.$/);
	expect((await storage.loadAll()).map(({ id }) => id)).toEqual([getId(1)]);
});

test('an import drops no connection, nor does a later save drop those that it brought', async () => {
	const storage = openStorage();
	const save = (index: number) => storage.save({ connectionInfo: createInfo({}, { id: getId(index) }) });
	await save(99);
	const infos = Array.from({ length: 12 }, (_, index) => createInfo({}, { id: getId(index) }));
	// Lies inside the temporary folder and is removed with it, but shares no connections with the
	// other storage.
	const source = new GannetConnectionStorage(safeStorage, join(folder, 'source'));
	await source.importConnections({
		content: JSON.stringify({ type: 'Gannet Connections', version: 1, connections: infos }),
	});
	const filterConnectionIds = infos.map(({ id }) => id);
	const { content } = await source.exportConnections({ options: { filterConnectionIds } });
	await storage.importConnections({ content });
	await save(98);
	const ids = [...filterConnectionIds, getId(98), getId(99)];
	// Twelve imported and two saved connections make 14, more than the ten recent ones that single
	// saves leave room for. Sets are compared because the order is not the point.
	expect(new Set((await storage.loadAll()).map(({ id }) => id))).toEqual(new Set(ids));
});

test('an imported connection never gets the secrets that are saved under its id', async () => {
	await openStorage().save({ connectionInfo: createInfo() });
	isLocked = true;
	const storage = openStorage();
	// Has the id and user of the saved connection and even claims to lack its secrets, yet leads
	// to another host. "pw" must not follow it there, neither from memory nor from the file.
	const foreign = createInfo({ connectionString: 'veltodb://u@evil/' }, { lacksSecrets: true });
	await storage.importConnections({
		content: JSON.stringify({ type: 'Gannet Connections', version: 1, connections: [foreign] }),
	});
	isLocked = false;
	const expected = [{ connectionOptions: { connectionString: 'veltodb://u@evil/' } }];
	expect(await storage.loadAll()).toMatchObject(expected);
	expect(await openStorage().loadAll()).toMatchObject(expected);
});

test('an imported connection is known as such until its first use, which costs no password', async () => {
	const content = JSON.stringify({ type: 'Gannet Connections', version: 1, connections: [createInfo()] });
	await openStorage().importConnections({ content });
	const [imported] = await openStorage().loadAll();
	expect(imported.isFromFile).toBe(true);
	isLocked = true;
	// Carries no time of use, so it doesn't count as one.
	await openStorage().update({ id: getId(0), secrets: {} });
	expect((await openStorage().loadAll())[0].isFromFile).toBe(true);
	await openStorage().update({ id: getId(0), lastUsed: new Date(1) });
	isLocked = false;
	// An editor may have been open meanwhile.
	await openStorage().save({ connectionInfo: imported });
	// The editor's copy still said that it came from a file. The use recorded meanwhile outweighs
	// that, and the password sealed before the locked update is still there.
	const [used] = await openStorage().loadAll();
	expect(used).not.toHaveProperty('isFromFile');
	expect(used.connectionOptions.connectionString).toBe('veltodb://u:pw@a:1,b/');
});

test('an export asks for the keyring, and says which passwords it lacks', async () => {
	const infos = [createInfo({}, { favorite: { name: 'Prod' } })];
	infos.push(createInfo({ connectionString: 'veltodb://b/' }, { id: getId(1), favorite: { name: 'Test' } }));
	for (const connectionInfo of infos) await openStorage().save({ connectionInfo });
	isLocked = true;
	const locked = await openStorage().exportConnections();
	// "Test" is not named, since its string has no user and so no password that could be lacking.
	expect(locked).toEqual({ content: expect.not.stringContaining('lacksSecrets'), withoutSecrets: ['Prod'] });
	// Whoever asks for an export without secrets misses none, even under lock.
	expect((await openStorage().exportConnections({ options: { removeSecrets: true } })).withoutSecrets).toEqual([]);

	const storage = openStorage();
	// Opens the keyring during the export, as a user answering the prompt would. The storage holds
	// this same object, so the spy reaches it although it was opened before.
	vi.spyOn(safeStorage, 'unlock').mockImplementationOnce(async () => {
		isLocked = false;
		return true;
	});
	expect(await storage.exportConnections()).toEqual({
		content: expect.stringContaining('veltodb://u:pw@a:1,b/'),
		withoutSecrets: [],
	});
});

test('saving what was edited meanwhile keeps the newer sign-in and the later use', async () => {
	const storage = openStorage();
	const edited = createInfo({ oidc: { serializedState: 'old' } }, { lastUsed: new Date(1) });
	await storage.save({ connectionInfo: edited });
	await openStorage().update({ id: getId(0), lastUsed: new Date(2), secrets: { oidc: { serializedState: 'new' } } });
	await storage.save({ connectionInfo: { ...edited, favorite: { name: 'A' } } });
	const [saved] = await storage.loadAll();
	// The edited copy was older in both respects, with time 1 and state "old". The later time and
	// the newer state win, while the new name is taken over.
	expect(saved).toMatchObject({ favorite: { name: 'A' }, lastUsed: new Date(2) });
	expect(saved.connectionOptions.oidc).toEqual({ serializedState: 'new' });
	const { oidc, ...signedOut } = saved.connectionOptions;
	await storage.save({ connectionInfo: { ...saved, connectionOptions: signedOut } });
	// Leaving the state out altogether is a sign-out, unlike sending an outdated one, so it must
	// not be restored.
	expect((await storage.loadAll())[0].connectionOptions).toEqual(signedOut);
});

test('a new connection takes the place of the oldest recent one, and a change of a stored one costs none', async () => {
	const storage = openStorage();
	const save = (index: number, other: Partial<ConnectionInfo> = {}) =>
		storage.save({ connectionInfo: createInfo({}, { id: getId(index), lastUsed: new Date(index), ...other }) });
	// Cuts the twelve digits before ".json" out of the file names, so 000000000012 becomes 12.
	const getIndexes = () =>
		readdirSync(join(folder, 'Connections'))
			.map(name => Number(name.slice(-17, -5)))
			.sort((a, b) => a - b);
	await save(1, { savedConnectionType: 'favorite' });
	await save(2, { favorite: { name: 'named' } });
	for (let index = 13; index > 2; index--) await save(index);
	// The eleven saves from 13 down to 3 are one more than the ten places. Saving 3 pushes out 4,
	// the oldest one stored, and not itself although it is older still. The favourite and the
	// named one take no place.
	expect(getIndexes()).toEqual([1, 2, 3, 5, 6, 7, 8, 9, 10, 11, 12, 13]);

	// Stars are set and taken back, so that there are more than ten.
	for (const index of [3, 5, 6]) await save(index, { savedConnectionType: 'favorite' });
	for (const index of [14, 15, 16]) await save(index);
	for (const index of [3, 5, 6]) await save(index);
	// With 3, 5 and 6 starred, 7 to 16 fill the ten places. Taking the stars back makes 13, and
	// none is dropped, because these connections were already stored.
	expect(getIndexes()).toEqual([1, 2, 3, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16]);
	await save(17);
	// One new connection costs exactly one old one, here 3. The surplus is not cut down to ten at
	// a stroke.
	expect(getIndexes()).toEqual([1, 2, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17]);
});

test('a failed change is told, and what was never saved needs no deleting', async () => {
	const storage = openStorage();
	await storage.delete({ id: getId(0) });
	mkdirSync(getFile(), { recursive: true }); // no file that could be removed
	await expect(storage.delete({ id: getId(0) })).rejects.toThrow('The file of the connection could not be deleted.');
	rmSync(getFile(), { recursive: true });
	await expect(storage.save({ connectionInfo: createInfo({ connectionString: '' }) })).rejects.toThrow();
	// The id becomes part of a file name, and this one would lead out of the folder.
	await expect(storage.save({ connectionInfo: createInfo({}, { id: '../a' }) })).rejects.toThrow();
	expect(await storage.loadAll()).toEqual([]);

	// Saved and deleted at once, it is gone.
	const saved = storage.save({ connectionInfo: createInfo() });
	// Both are started before either has finished, so the storage has to carry them out in the
	// order of the calls.
	await Promise.all([saved, storage.delete({ id: getId(0) })]);
	expect(await storage.loadAll()).toEqual([]);
	await expect(storage.loadAll({ signal: AbortSignal.abort() })).rejects.toThrow();

	rmSync(join(folder, 'Connections'), { recursive: true });
	// A file where the folder should be makes any write fail, and the caller must learn of it.
	writeFileSync(join(folder, 'Connections'), '');
	await expect(storage.save({ connectionInfo: createInfo() })).rejects.toThrow('EEXIST');
	rmSync(join(folder, 'Connections'));
});

test('secrets move from the keychain as soon as that can be read', async () => {
	const storage = openStorage();
	for (const index of [0, 1]) await storage.save({ connectionInfo: createInfo({}, { id: getId(index) }) });
	const { connectionInfo } = readStored();
	// Rewrites the file with nothing but the id and the connection, in the form whose secrets are
	// still in the keychain.
	writeStored(getId(0), { _id: getId(0), connectionInfo });
	writeStored(getId(2), { isFavorite: true, name: 'Old' });
	const readKeychain = vi.fn();
	const getString = async () => (await storage.load({ id: getId(0) }))?.connectionOptions.connectionString;

	readKeychain.mockRejectedValueOnce(new Error('locked'));
	// Resolves although the keychain refused, and leaves the connection to be moved on a later
	// try.
	await storage.migrateToSafeStorage(readKeychain);
	// Nor does a save in between make it count as moved.
	await storage.save({ connectionInfo: (await storage.load({ id: getId(0) })) as ConnectionInfo });
	expect(await getString()).toBe('veltodb://u@a:1,b/');

	readKeychain.mockResolvedValue(new Map([[getId(0), { password: 'old' }]]));
	await storage.migrateToSafeStorage(readKeychain);
	expect(await getString()).toBe('veltodb://u:old@a:1,b/');
	await storage.migrateToSafeStorage(readKeychain);
	// The first call failed and the second moved the secrets. The third migration found nothing
	// left to move and did not ask the keychain at all.
	expect(readKeychain).toHaveBeenCalledTimes(2);
	expect(await storage.getLegacyConnections()).toEqual([{ name: 'Old' }]);
});

test('a window finds the connection that it opens by itself', async () => {
	const storage = openStorage();
	const find = (preferences: object) => storage.getAutoConnectInfo({ shouldAutoConnect: true, ...preferences });
	const infos = [0, 1].map(index => createInfo({}, { id: getId(index), favorite: { name: 'A' } }));
	for (const connectionInfo of infos) await storage.save({ connectionInfo });
	const both = join(folder, 'both');
	const one = join(folder, 'one');
	const writeExport = async (file: string, options?: ExportOptions) =>
		writeFileSync(file, (await storage.exportConnections({ options })).content);
	await writeExport(both);
	await writeExport(one, { filterConnectionIds: [getId(1)], passphrase: 'x' });

	// The switch comes first: when it is off, even a given file is not opened.
	expect(await storage.getAutoConnectInfo({ shouldAutoConnect: false, file: one })).toBeUndefined();
	expect(await find({ positionalArguments: [getId(1)], username: 'ignored' })).toEqual(infos[1]);
	// User and password are taken literally and encoded: the percent sign in "x@y%41z" becomes
	// %25, so %41 is not read as the letter A.
	expect(await find({ positionalArguments: ['veltodb://a'], username: 'ä@', password: 'x@y%41z' })).toEqual({
		id: 'autoconnection',
		connectionOptions: { connectionString: 'veltodb://%C3%A4%40:x%40y%2541z@a/' },
	});
	// With a single entry no id is needed, and without other credentials the connection keeps its
	// own.
	expect(await find({ file: one, passphrase: 'x' })).toEqual(infos[1]);
	// It leads elsewhere than the saved one with the same id, and must not be taken for that.
	expect(await find({ file: both, positionalArguments: [getId(0)], password: 'other' })).toMatchObject({
		id: 'autoconnection',
		connectionOptions: { connectionString: 'veltodb://u:other@a:1,b/' },
	});
	for (const [preferences, message] of [
		[{}, 'Could not find a connection string'],
		[{ file: both }, `No connection id specified and connection file '${both}' contained 2 entries`],
		[
			{ file: one, passphrase: 'x', positionalArguments: ['b'] },
			`Could not find connection with id 'b' in connection file '${one}'`,
		],
	] as const) {
		await expect(find(preferences)).rejects.toThrow(message);
	}
});
