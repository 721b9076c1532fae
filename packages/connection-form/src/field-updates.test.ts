/*
 * Runs edits of the connection form through `connectionFormReducer` and checks the state that
 * comes out: connection string, errors, name, and the options for tunnels and encryption. `edit`
 * makes the first state from connection options and applies the actions in order, each to the
 * result of the one before. Some tests go on from such a state to see what a later edit keeps.
 */
import type { ConnectionOptions } from '@gannet/connection-info';
import { expect, test } from 'vitest';
import { type ConnectionFormFieldUpdate, connectionFormReducer, getInitialConnectionFormState } from '.';

/**
 * `reduce` also hands the reducer an index and the list, which it has to ignore.
 */
const edit = (options: ConnectionOptions, ...actions: ConnectionFormFieldUpdate[]) =>
	actions.reduce(connectionFormReducer, getInitialConnectionFormState({ id: '0', connectionOptions: options }));

// Each row has the string before, the edit and the string after, without the scheme. A host
// without a port counts as 27017, so the one added after `a` is `a:27018`; `directConnection`
// goes, since it concerns a single host. `ssl` and `tls` are two names of one option, and an edit
// leaves `tls` or neither. The mechanism for X.509 drops user and password and sets the source to
// `$external`, written %24external. If only an empty host is left, the default one takes its
// place.
test.each<[string, ConnectionFormFieldUpdate, string]>([
	['a:1/?directConnection=false', { type: 'add-new-host', fieldIndexToAddAfter: 0 }, 'a:1,a:2/'],
	['a,b', { type: 'add-new-host', fieldIndexToAddAfter: 0 }, 'a,a:27018,b/'],
	['[::1]:5', { type: 'add-new-host', fieldIndexToAddAfter: 0 }, '[::1]:5,[::1]:6/'],
	[',b:1', { type: 'remove-host', fieldIndexToRemove: 1 }, 'localhost:27017/'],
	['a,b', { type: 'update-host', fieldIndex: 1, newHostValue: 'c:1' }, 'a,c:1/'],
	['a/?ssl=true&tls=true', { type: 'update-tls', tlsOption: 'DEFAULT' }, 'a/'],
	['a/?ssl=true', { type: 'update-tls', tlsOption: 'OFF' }, 'a/?tls=false'],
	['a/?ssl=false', { type: 'update-tls-option', key: 'tlsCAFile', value: 'ca' }, 'a/?tls=true&tlsCAFile=ca'],
	['a/?tls=true&tlsCAFile=ca', { type: 'update-tls-option', key: 'tlsCAFile', value: null }, 'a/?tls=true'],
	[
		'u:p@a/?authSource=admin',
		{ type: 'update-auth-mechanism', authMechanism: 'VELTODB-X509' },
		'a/?authMechanism=VELTODB-X509&authSource=%24external',
	],
	['u@a/?authMechanism=PLAIN&authSource=x', { type: 'update-auth-mechanism', authMechanism: null }, 'a/'],
	['u@a', { type: 'update-username', username: 'ä@/' }, '%C3%A4%40%2F@a/'],
	['u@a', { type: 'update-password', password: 'p:' }, 'u:p%3A@a/'],
	['a/?w=1', { type: 'update-search-param', currentKey: 'w', newKey: 'journal' }, 'a/?journal=1'],
	['a/?w=1', { type: 'update-search-param', currentKey: 'w', value: '2' }, 'a/?w=2'],
	['a/?w=1&journal=true', { type: 'delete-search-param', key: 'w' }, 'a/?journal=true'],
	[
		'a/?authMechanismProperties=A:1',
		{ type: 'update-auth-mechanism-property', key: 'B', value: '2' },
		'a/?authMechanismProperties=A:1,B:2',
	],
	['a/?authMechanismProperties=A:1', { type: 'update-auth-mechanism-property', key: 'A' }, 'a/'],
	['a', { type: 'update-connection-path', value: 'admin' }, 'a/admin'],
])('%s with %j is %s', (text, action, expected) => {
	// Frozen, so a reducer that wrote into the options it was given would throw.
	const options = Object.freeze({ connectionString: `veltodb://${text}` });
	expect(edit(options, action)).toMatchObject({
		connectionOptions: { connectionString: `veltodb://${expected}` },
		errors: [],
	});
});

test('a service record has one name for all hosts', () => {
	const options = { connectionString: 'veltodb://h1:27017,h2/?directConnection=true' };
	const srv = edit(options, { type: 'update-connection-scheme', isSrv: true }).connectionOptions;
	// A service record takes one host without a port, so `h1` stays, while its port, `h2` and
	// `directConnection` go.
	expect(srv.connectionString).toBe('veltodb+srv://h1/');
	// The way back can't restore `h2`, and `h1` gets the default port.
	const standard = edit(srv, { type: 'update-connection-scheme', isSrv: false }).connectionOptions;
	expect(standard.connectionString).toBe('veltodb://h1:27017/');
});

test.each([
	['veltodb://a', 'a/b', '/'],
	['veltodb+srv://a', 'a:1', ':'],
])('in a host of %s, %s is refused', (connectionString, newHostValue, character) => {
	const state = edit({ connectionString }, { type: 'update-host', fieldIndex: 0, newHostValue });
	expect(state.connectionOptions.connectionString).toBe(`${connectionString}/`);
	const message = `Invalid character in host: '${character}'`;
	expect(state.errors).toEqual([{ fieldTab: 'general', fieldName: 'hosts', fieldIndex: 0, message }]);
	// Errors belong to the last edit: one that succeeds clears them.
	expect(connectionFormReducer(state, { type: 'update-tls', tlsOption: 'ON' }).errors).toEqual([]);
});

test('beside a connection string that can not be read, only name and colour change', () => {
	const typed = edit(
		{ connectionString: 'veltodb://a' },
		{ type: 'update-connection-string', newConnectionStringValue: 'velto' },
	);
	// The text stays as it was typed although it can't be parsed.
	expect(typed.connectionOptions.connectionString).toBe('velto');
	expect(typed.errors).toMatchObject([{ fieldTab: 'general', fieldName: 'connectionString' }]);
	const edited = connectionFormReducer(typed, { type: 'update-ssh-options', key: 'host', value: 'h' });
	expect(edited).toEqual(typed);
	const named = connectionFormReducer(typed, {
		type: 'update-connection-personalization',
		name: 'N',
		isFavorite: true,
	});
	expect(named).toEqual({ ...typed, personalizationOptions: { name: 'N', isFavorite: true, isNameDirty: false } });
});

test('a connection is called after its hosts until the user has named it', () => {
	const type = (newConnectionStringValue: string) =>
		({ type: 'update-connection-string', newConnectionStringValue }) as const;
	const state = edit({ connectionString: 'veltodb://localhost:27017' }, type('veltodb://a:1,b:2'), {
		type: 'update-host',
		fieldIndex: 0,
		newHostValue: 'c',
	});
	// Typing a connection string sets the name; the host edit after it doesn't, or this would be
	// "c,b:2".
	expect(state.personalizationOptions.name).toBe('a:1,b:2');
	const named = connectionFormReducer(state, {
		type: 'update-connection-personalization',
		name: '',
		isFavorite: false,
		isNameDirty: true,
	});
	// `isNameDirty` protects even an empty name from the next string.
	expect(connectionFormReducer(named, type('veltodb://d')).personalizationOptions.name).toBe('');
});

test('one way to the servers excludes the others', () => {
	const options = {
		connectionString: 'veltodb://a/?proxyHost=h&proxyPort=1&proxyUsername=u&proxyPassword=p',
		sshTunnel: { host: 'h', username: 'u' },
	};
	// Only the four `proxy` parameters go; the tunnel stays in the options beside the new flag.
	expect(edit(options, { type: 'remove-proxy-options-and-set-app-proxy' }).connectionOptions).toEqual({
		...options,
		connectionString: 'veltodb://a/',
		useApplicationLevelProxy: true,
	});
	expect(edit(options, { type: 'remove-ssh-options-and-app-proxy' }).connectionOptions).toEqual({
		connectionString: options.connectionString,
		useApplicationLevelProxy: false,
	});
	const plain = { connectionString: 'veltodb://a' };
	// The first field makes the whole tunnel, with empty texts for the others.
	expect(edit(plain, { type: 'update-ssh-options', key: 'port', value: '23' }).connectionOptions.sshTunnel).toEqual({
		host: '',
		port: '23',
		username: '',
	});
});

test('key management services come, change their names in place and go with their last field', () => {
	const kms = (kmsProviderName: string, value: string) =>
		({ type: 'update-csfle-kms-param', kmsProviderName, key: 'key', value }) as const;
	// `aws` is never added by an action of its own; its first field creates it.
	const { connectionOptions } = edit(
		{ connectionString: 'veltodb://a' },
		{ type: 'add-new-csfle-kms-provider', name: 'local' },
		kms('local', 'x'),
		kms('aws', 'y'),
		{ type: 'update-csfle-kms-tls-param', kmsProviderName: 'local', key: 'tlsCAFile', value: 'ca' },
		{ type: 'rename-csfle-kms-provider', name: 'local', newName: 'local:2' },
	);
	const { autoEncryption } = connectionOptions.fleOptions ?? {};
	// `toEqual` on objects ignores the order of keys, so they are compared as a list: the new name
	// still stands before `aws`.
	expect(Object.keys(autoEncryption?.kmsProviders ?? {})).toEqual(['local:2', 'aws']);
	expect(autoEncryption?.tlsOptions).toEqual({ 'local:2': { tlsCAFile: 'ca' } });
	// The empty text removes the only field of `aws` and so `aws` itself. Both maps remain, as
	// empty objects.
	expect(
		edit(connectionOptions, kms('aws', ''), { type: 'remove-csfle-kms-provider', name: 'local:2' }).connectionOptions
			.fleOptions,
	).toEqual({ storeCredentials: false, autoEncryption: { kmsProviders: {}, tlsOptions: {} } });
});

test.each([
	['veltodb://localhost:27017', undefined, true],
	['veltodb://localhost:27017/', new Date(), false],
	['veltodb://localhost', undefined, false],
])('the connection string %s, last used %s, can be typed into: %s', (connectionString, lastUsed, expected) => {
	// Only the first row, the default string on a connection that was never used, is open for
	// typing. The third shows that the text itself counts: without the port it isn't the default,
	// though it leads to the same server.
	expect(getInitialConnectionFormState({ id: '0', lastUsed, connectionOptions: { connectionString } })).toMatchObject({
		enableEditingConnectionString: expected,
		allowEditingIfProtected: expected,
	});
});
