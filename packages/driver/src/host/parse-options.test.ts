/*
 * Checks `parseOptions` by what it returns and by the messages it throws, without any server or
 * DNS. One test reads a string crowded with options and a few small ones; the table after it has
 * one line for each refusal.
 */
import { expect, test } from 'vitest';
import type { VeltoClientOptions } from './client-options';
import { parseOptions } from './parse-options';

test('reads string and record, and the record wins', () => {
	const options = parseOptions(
		'veltodb://m%C3%A9:p%40ss@[::1],B.example:27018,%2Ftmp%2Fdb.sock/shop?authSource=users&MaxPoolSize=5&w=majority&journal=true&readPreference=nearest&readPreferenceTags=dc:ny,rack:1&readPreferenceTags=&uuidRepresentation=standard&compressors=snappy,zlib&appName=test&retryWrites=false&authMechanismProperties=SERVICE_NAME:a,AWS_SESSION_TOKEN:b',
		{ maxPoolSize: 7, authMechanismProperties: { SERVICE_NAME: 'own' }, connectTimeoutMS: undefined },
	);
	// A host without a port gets 27017, names are put in lower case, and the path of a socket
	// takes no port.
	expect(options.hosts.map(String)).toEqual(['[::1]:27017', 'b.example:27018', '/tmp/db.sock']);
	expect(options).toMatchObject({
		credentials: {
			username: 'mé',
			password: 'p@ss',
			source: 'users',
			mechanism: 'DEFAULT',
			mechanismProperties: { SERVICE_NAME: 'own', AWS_SESSION_TOKEN: 'b' },
		},
		maxPoolSize: 7,
		connectTimeoutMS: 30_000,
		retryWrites: false,
		retryReads: true,
		tls: false,
		dbName: 'shop',
		compressors: ['snappy', 'zlib'],
		writeConcern: { w: 'majority', journal: true },
		readPreference: { mode: 'nearest', tags: [{ dc: 'ny', rack: '1' }, {}] },
		metadata: { application: { name: 'test' }, driver: { name: 'veltodb', version: '6.17.0' } },
	});
	// The zone of an IPv6 address is escaped in the string, and "%25" stands for "%".
	expect(parseOptions('veltodb://[fe80::1%25eth0]:1').hosts[0]?.host).toBe('fe80::1%eth0');
	expect(options.readConcern).toBe(undefined);
	expect(parseOptions('veltodb://a').readPreference).toBe(undefined);
	const getSource = (mechanism: string) =>
		parseOptions(`veltodb://u:p@a/?authSource=admin&authMechanism=${mechanism}`).credentials?.source;
	expect(['VELTODB-OIDC', 'PLAIN'].map(getSource)).toEqual(['$external', 'admin']); // DNS says "admin" for everybody
	// "DEFAULT" without a user name asks for no sign-in.
	expect(parseOptions('veltodb://a/?authMechanism=DEFAULT').credentials).toBe(undefined);
	expect(parseOptions('veltodb://u:p@a/?authMechanism=scram-sha-256').credentials?.mechanism).toBe('SCRAM-SHA-256');
	// The scheme is not resolved here, so `hosts` stays empty until DNS has been asked.
	expect(parseOptions('veltodb+srv://db.example/?ssl=true')).toMatchObject({
		srvHost: 'db.example',
		tls: true,
		hosts: [],
	});
});

// The first column is a part of the message, as `toThrow` looks for a substring: "must be a whole
// number" also fits "must be a whole number from 0 on". The third column is a record for what a
// string isn't used for.
test.each<[string, string, VeltoClientOptions?]>([
	['no option nonsense', 'veltodb://a/?nonsense=1'],
	['tls is true or false', 'veltodb://a/?tls=yes'],
	['maxPoolSize must be a whole number', 'veltodb://a/?maxPoolSize=-1'],
	['zlibCompressionLevel must be from -1 to 9', 'veltodb://a/?zlibCompressionLevel=10'],
	['tls and ssl are the same option', 'veltodb://a/?tls=true&ssl=false'],
	['gives w more than once', 'veltodb://a/?w=1&w=2'],
	['directConnection needs a single host', 'veltodb://a,b/?directConnection=true'],
	['already says what tlsAllowInvalidHostnames says', 'veltodb://a/?tlsInsecure=true&tlsAllowInvalidHostnames=true'],
	['need proxyHost', 'veltodb://a/?proxyPort=1'],
	['ROT13 is unknown', 'veltodb://me@a/?authMechanism=ROT13'],
	['PLAIN needs a user name', 'veltodb://a/?authMechanism=PLAIN'],
	['Automatic encryption needs', 'veltodb://a', { autoEncryption: { kmsProviders: {} } }],
])('refuses with "%s"', (message, uri, options) => expect(() => parseOptions(uri, options)).toThrow(message));
