/*
 * Checks how the shell turns key vault and encryption calls into calls on an engine, with a
 * recording proxy in the engine's place. Setup starts one deployment and one shell, then goes
 * through the failures in a fixed order before it keeps the vault and the encryption object that
 * the tests share. Engine calls land in `calls`, which is emptied before each test, so a test can
 * compare the whole list. Key lookups, by contrast, read documents that a test has put into the
 * deployment's `keys.vault` collection.
 */
import type { Document } from '@gannet/bson';
import { type Deployment, startDeployment } from '@gannet/test-deployment/host';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type ClientEncryption, getShellApiType, type KeyVault, type Velto } from '..';
import { startShell, type TestShell } from './test-shell';

let deployment: Deployment;
let shell: TestShell;
let velto: Velto;
let encryption: ClientEncryption;
let vault: KeyVault;
let calls: unknown[][];

/** Stands for the engine that encrypts: tells what it is asked for. */
const engine = new Proxy({} as Record<string, (...args: unknown[]) => unknown>, {
	// Any property name yields a function, even `then`. The engine must therefore be handed over
	// synchronously: awaiting it would call its `then`, which never calls the resolver it is
	// given, and the wait would not end.
	get:
		(_, name) =>
		(...args: unknown[]) => {
			// Reads the variable `calls` at the time of the call, so records go to whichever array
			// the latest reset has put there.
			calls.push([name, ...args]);
			return Promise.resolve('done');
		},
});

beforeAll(async () => {
	deployment = await startDeployment();
	// This one record is what the shell gets whenever it asks for its encryption options, so
	// changing a field below changes what the next question yields.
	const options: Document = { keyVaultNamespace: 'keys.vault', kmsProviders: {}, schemaMap: {} };
	shell = await startShell(deployment, undefined, { getFleOptions: () => options });
	velto = shell.context.db.getVelto();
	// `beforeEach` has not run yet at this point, and the provider patched below pushes to this
	// array.
	calls = [];
	// Has to come before the patch: the provider can't create an engine yet, and that is what this
	// error reports.
	expect(() => velto.getClientEncryption()).toThrow('FLE API is not available');
	Object.assign(velto._serviceProvider, {
		createClientEncryption(given: Document) {
			calls.push(['create', given]);
			return engine;
		},
	});
	options.keyVaultNamespace = 'keys';
	await expect(velto.getKeyVault()).rejects.toThrow("Invalid keyVaultNamespace 'keys'");
	options.keyVaultNamespace = 'keys.vault';
	// The namespace was restored one line earlier, yet the recorded one is still 'keys', so the
	// provider was given a record of its own. It also lacks `schemaMap`.
	expect(calls).toEqual([['create', { keyVaultNamespace: 'keys', kmsProviders: {} }]]);
	encryption = velto.getClientEncryption();
	vault = await velto.getKeyVault();
});
afterAll(async () => {
	await shell.close();
	await deployment.close();
});
beforeEach(() => {
	calls = [];
});

test('a connection has one vault, whose keys have names of their own', async () => {
	expect(await velto.getKeyVault()).toBe(vault);
	expect(velto.getClientEncryption()).toBe(encryption);
	const { vault: keys } = shell.context.db.getSiblingDB('keys');
	// The `{}` lets the first index be anything, but the list must have exactly two entries, the
	// second being the unique one on alternative names.
	expect(await keys.getIndexes()).toMatchObject([{}, { key: { keyAltNames: 1 }, unique: true }]);
	await keys.insertOne({ _id: 1, keyAltNames: ['a'] });
	expect([await vault.getKey(1), await vault.getKeyByAltName('a'), await vault.getKey(2)]).toMatchObject([
		{ _id: 1 },
		{ _id: 1 },
		null,
	]);
	expect(await shell.show([vault, encryption])).toHaveLength(2);
	expect(await shell.show(vault)).toMatch(/^KeyVault class for veltodb:/);
	expect(await shell.show(encryption)).toMatch(/^ClientEncryption class for veltodb:/);
});

// The second argument is read by its shape: a list holds alternative names, a record with
// `masterKey` is taken as the options, and another record becomes the master key itself. Names in
// the third argument win, so `['a']` in the options and `['b']` after them give `['b']`.
test.each<[unknown[], Document | undefined]>([
	[['local'], undefined],
	[['local', ''], undefined],
	[['local', ['a']], { keyAltNames: ['a'] }],
	[['aws', { region: 'x' }], { masterKey: { region: 'x' } }],
	[['aws', { masterKey: 1, keyAltNames: ['a'] }, ['b']], { masterKey: 1, keyAltNames: ['b'] }],
	[['local', undefined, ['b']], { keyAltNames: ['b'] }],
])('a key is made of %j', async (args, options) => {
	expect(await vault.createKey(...(args as [string]))).toBe('done');
	expect(calls).toEqual([['createDataKey', args[0], options]]);
});

test.each([
	[['aws', 'x'], '[COMMON-10003] KeyVault.createKey does not support providing masterKey as string'],
	[['aws', ['a']], '[COMMON-10001] KeyVault.createKey requires masterKey'],
	[['local', ['a'], ['b']], 'KeyVault.createKey was supplied with an array'],
	[[], 'Missing required argument at position 0 (KeyVault.createKey)'],
])('no key is made of %j', async (args, message) => {
	// The call is to `createDataKey`, while the expected messages name `createKey`.
	await expect(vault.createDataKey(...(args as [string]))).rejects.toThrow(message);
	expect(calls).toEqual([]);
});

test('the engine gets what the user wants encrypted, and with what', async () => {
	// The key's id moves from the first argument into `keyId`, and a plain string as the third
	// argument becomes `algorithm`.
	await encryption.encrypt('id', 5, 'Random');
	await encryption.encrypt('id', 5, { algorithm: 'Indexed', contentionFactor: 1 });
	await encryption.decrypt('x');
	await encryption.encryptExpression('id', { a: 1 }, { algorithm: 'Range' });
	await vault.deleteKey('id');
	await vault.addKeyAltName('id', 'a');
	await vault.removeKeyAltName('id', 'a');
	await vault.rewrapManyDataKey({}, { provider: 'local' });
	expect(calls).toEqual([
		['encrypt', 5, { keyId: 'id', algorithm: 'Random' }],
		['encrypt', 5, { keyId: 'id', algorithm: 'Indexed', contentionFactor: 1 }],
		['decrypt', 'x'],
		['encryptExpression', { a: 1 }, { keyId: 'id', algorithm: 'Range' }],
		['deleteKey', 'id'],
		['addKeyAltName', 'id', 'a'],
		['removeKeyAltName', 'id', 'a'],
		['rewrapManyDataKey', {}, { provider: 'local' }],
	]);
	expect(getShellApiType(await vault.getKeys())).toBe('Cursor');
});

test('a collection is created with the keys for its fields', async () => {
	const { db } = shell.context;
	const options = { provider: 'local', createCollectionOptions: {} };
	await expect(db.createEncryptedCollection('crew', {})).rejects.toThrow('Missing required property: "provider"');
	// Must run before the provider is patched below, as the patch stays in place for the rest of
	// the file.
	await expect(db.createEncryptedCollection('crew', options)).rejects.toThrow(
		'does not support createEncryptedCollection',
	);
	Object.assign(velto._serviceProvider, {
		// Hands its first three arguments back as `encryptedFields`, which lets the test see the
		// database name, collection name and options it was called with.
		createEncryptedCollection: async (...args: unknown[]) => ({ encryptedFields: args.slice(0, 3) }),
	});
	const { collection, encryptedFields } = await db.createEncryptedCollection('crew', options);
	expect([collection === db.crew, encryptedFields]).toEqual([true, ['test', 'crew', options]]);
});
