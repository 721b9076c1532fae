/*
 * Checks what is added to, forced upon and taken out of saved options before connecting. The tests
 * go through `prepare`, which fills in a short id, name and telemetry id, so that an expected
 * string such as `N--A--C` shows where each part comes from.
 */
import type { ConnectionOptions } from '@gannet/connection-info';
import { cloudDomain } from '@gannet/veduziv-urezu-dave';
import { expect, test } from 'vitest';
import { prepareConnectionOptionsForConnect } from '.';

type PrepareOptions = Parameters<typeof prepareConnectionOptionsForConnect>[0];

/**
 * `other` is spread last and not merged deeply: a test that passes `preferences` replaces the
 * whole object, telemetry id included.
 */
const prepare = (connectionOptions: ConnectionOptions, other: Partial<PrepareOptions> = {}) =>
	prepareConnectionOptionsForConnect({
		connectionOptions,
		connectionId: 'C',
		defaultAppName: 'N',
		preferences: { telemetryAnonymousId: 'A' },
		...other,
	});

// An empty `appName` counts as given and stays. Only the cloud host gets the two ids appended.
test.each([
	['veltodb://a/?appName=tool', 'veltodb://a/?appName=tool'],
	['veltodb://a/?appName=', 'veltodb://a/?appName='],
	['veltodb://a', 'veltodb://a/?appName=N'],
	[`veltodb+srv://c.${cloudDomain}`, `veltodb+srv://c.${cloudDomain}/?appName=N--A--C`],
])('%s tells servers who connects', (connectionString, expected) => {
	expect(prepare({ connectionString }).connectionString).toBe(expected);
});

// Both old tags go and both forced ones stay in their order, though another option stands between
// them. The user name lands before the host, with its @ escaped, and the password is kept.
test('what the settings force takes the place of what the connection string says', () => {
	const connectionString = 'veltodb://u:p@a/?readPreferenceTags=a:1&readPreferenceTags=b:2&tls=false&appName=x';
	const forceConnectionOptions: [string, string][] = [
		['readPreferenceTags', 'dc:ny'],
		['username', 'o@b'],
		['readPreferenceTags', 'rack:1'],
		['tls', 'true'],
	];
	expect(prepare({ connectionString }, { preferences: { forceConnectionOptions } }).connectionString).toBe(
		'veltodb://o%40b:p@a/?appName=x&readPreferenceTags=dc:ny&readPreferenceTags=rack:1&tls=true',
	);
	expect(() => prepare({ connectionString: 'veltodb://' })).toThrow('A host name is missing');
});

test('a saved connection can not say which command signs in', () => {
	const oidc = { redirectURI: 'http://localhost', openBrowser: { command: 'calculator' } };
	const options = { connectionString: 'veltodb://a/', oidc };
	expect(prepare(options).oidc).toEqual({ redirectURI: 'http://localhost' });
	const notifyDeviceFlow = () => {};
	expect(prepare(options, { notifyDeviceFlow, preferences: { browserCommandForOIDCAuth: 'lynx' } }).oidc).toEqual({
		redirectURI: 'http://localhost',
		openBrowser: { command: 'lynx' },
		notifyDeviceFlow,
	});
	// The command is left out of the result only; the saved object must come through unchanged.
	expect(options.oidc).toBe(oidc);
	expect(oidc).toHaveProperty('openBrowser');
});

// Empty providers vanish one by one, and a group vanishes with its last provider. If nothing is
// configured, `fleOptions` goes as a whole, even with `storeCredentials` set.
test.each([
	[undefined, undefined],
	[{ kmsProviders: { local: {} }, tlsOptions: {} }, undefined],
	[
		{ kmsProviders: { local: {}, aws: {} }, tlsOptions: { kmip: { tlsCAFile: 'ca' }, aws: {} } },
		{ tlsOptions: { kmip: { tlsCAFile: 'ca' } } },
	],
	[{ keyVaultNamespace: 'a.b', extraOptions: { cryptSharedLibPath: '/tmp/x.so' } }, { keyVaultNamespace: 'a.b' }],
])('of the encryption options %j it connects with %j', (autoEncryption, expected) => {
	const fleOptions = { storeCredentials: true, autoEncryption };
	expect(prepare({ connectionString: 'veltodb://a', fleOptions }).fleOptions).toEqual(
		expected && { storeCredentials: true, autoEncryption: expected },
	);
});
