/*
 * Checks which errors keep a connection from being opened, and which warnings merely accompany it.
 * The error tests compare field names or messages as whole lists, so a surplus error fails them as
 * much as a missing one, and the order counts.
 */
import type { AutoEncryptionOptions, SSHTunnelOptions } from '@gannet/connection-info';
import { expect, test } from 'vitest';
import { validateConnectionOptions } from '.';
import { getConnectionWarnings } from './warnings';

// A user name alone asks for a password, while a SCRAM mechanism asks for both even if neither is
// given. The lower-case x509 row shows that the case of the mechanism doesn't matter. The missing
// `proxyHost` is reported under the field name `proxyHostname`.
test.each([
	['a', []],
	['u@a', ['password']],
	['a/?authMechanism=SCRAM-SHA-256', ['username', 'password']],
	['a/?authMechanism=veltodb-x509', ['tls', 'tlsCertificateKeyFile']],
	['a/?authMechanism=VELTODB-X509&tls=true&tlsCertificateKeyFile=c', []],
	['a/?authMechanism=GSSAPI', ['kerberosPrincipal']],
	['a/?authMechanism=VELTODB-AWS', []],
	['a/?proxyPort=1', ['proxyHostname']],
	['a/?proxyPort=1&proxyHost=h', []],
])('veltodb://%s can not connect for want of %j', (text, expected) => {
	const errors = validateConnectionOptions({ connectionString: `veltodb://${text}` });
	expect(errors.map(({ fieldName }) => fieldName)).toEqual(expected);
});

test.each<[Partial<SSHTunnelOptions>, string[]]>([
	[{ host: 'h', password: 'p' }, []],
	[{ identityKeyFile: 'f' }, ['sshHostname']],
	[{ host: 'h', identityKeyPassphrase: 'p' }, ['sshPassword', 'sshIdentityKeyFile']],
])('the tunnel %j lacks %j', (tunnel, expected) => {
	const sshTunnel = { host: '', username: '', ...tunnel };
	// By itself this `proxyPort` without a host would be an error; the first row expects none
	// because a tunnel takes the place of the proxy check.
	const errors = validateConnectionOptions({ connectionString: 'veltodb://a/?proxyPort=1', sshTunnel });
	expect(errors.map(({ fieldName }) => fieldName)).toEqual(expected);
});

// The eight characters repeated 16 times make the 128 that a local key needs, and include both the
// usual and the URL alphabet of Base64.
test.each<[AutoEncryptionOptions, string[]]>([
	[{}, []],
	[{ keyVaultNamespace: 'keys' }, ['Key Vault namespace must be of the format <db>.<collection>']],
	[
		{ kmsProviders: { local: { key: 'x' }, kmip: { endpoint: 'h' }, 'kmip:2': { endpoint: 'h' } } },
		[
			'Key Vault namespace must be specified for In-Use-Encryption-enabled connections',
			'Local key must be a Base64-encoded 96-byte string',
			'KMIP endpoint must be of the format <host>:<port>',
		],
	],
	[{ keyVaultNamespace: 'a.b', kmsProviders: { local: { key: 'Aa0+/_-z'.repeat(16) } } }, []],
	[{ keyVaultNamespace: 'a.b', encryptedFieldsMap: { '$gannet.error': 'E' } }, ['EncryptedFieldConfig is invalid: E']],
])('the encryption %j has the errors %j', (autoEncryption, expected) => {
	const fleOptions = { storeCredentials: false, autoEncryption };
	const errors = validateConnectionOptions({ connectionString: 'veltodb://a', fleOptions });
	expect(errors.map(({ message }) => message)).toEqual(expected);
});

// With `ssl=true&tls=false` TLS counts as enabled, so the warning is about certificates and not
// about missing TLS. A proxy on localhost gives no proxy warnings.
test.each([
	['veltodb://localhost,127.0.0.1,[::1]:1', []],
	['veltodb://localhost,a', [/^TLS\/SSL is disabled/]],
	['veltodb+srv://a', []],
	['veltodb+srv://a/?tls=false', [/^TLS\/SSL is disabled/]],
	['veltodb://a/?ssl=true&tls=false&tlsInsecure=true', [/^TLS\/SSL certificate validation is disabled/]],
	['veltodb+srv://a/?directConnection=true&replicaSet=r', [/with SRV URI/, /with replicaSet/]],
	['veltodb://localhost/?proxyHost=localhost&proxyPassword=p&readPreference=x', ['Unknown read preference x']],
	['veltodb://localhost/?proxyHost=h&proxyPassword=p', [/^Socks5 proxy password/, /^Using remote proxy/]],
	['nonsense', []],
])('%s has the warnings %j', (connectionString, expected) => {
	const warnings = getConnectionWarnings({ connectionString }).map(({ message }) => message);
	// Patterns match a part of the message, but the list still fixes the number and order of
	// warnings.
	expect(warnings).toEqual(expected.map(text => expect.stringMatching(text)));
});
