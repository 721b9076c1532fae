/*
 * Checks how command line options become a connection string and driver options. Two tables cover
 * the strings that are generated and the input that is refused; the remaining tests apply options
 * to a connection that already exists.
 */
import { describe, expect, test } from 'vitest';
import { type CliOptions, generateConnectionInfoFromCliArgs, generateUri, mapCliToDriver } from '.';

/**
 * What a single local address gets added, in the order in which the code sets it; the strings are
 * compared exactly, so the order counts.
 */
const local = 'directConnection=true&serverSelectionTimeoutMS=2000';

// The rows go from no connection through single addresses and full strings to host lists. A remote
// host gets no timeout, and several hosts or a replica set get no direct connection.
test.each<[CliOptions, string]>([
	[{ nodb: true, connectionSpecifier: 'x' }, ''],
	[{}, `veltodb://127.0.0.1:27017/?${local}`],
	[{ connectionSpecifier: 'x' }, `veltodb://127.0.0.1:27017/x?${local}`],
	[{ connectionSpecifier: 'test', host: 'h:1' }, 'veltodb://h:1/test?directConnection=true'],
	[{ connectionSpecifier: 'test', host: '[::1]:5', port: '5' }, 'veltodb://[::1]:5/test?directConnection=true'],
	[{ connectionSpecifier: 'db.host' }, 'veltodb://db.host:27017/?directConnection=true'],
	[{ connectionSpecifier: 'localhost:1/admin' }, `veltodb://localhost:1/admin?${local}`],
	[{ connectionSpecifier: 'veltodb://a,b/' }, 'veltodb://a,b/'],
	[{ connectionSpecifier: 'veltodb://a/?replicaSet=rs' }, 'veltodb://a/?replicaSet=rs'],
	[{ connectionSpecifier: 'veltodb+srv://a.b.c/' }, 'veltodb+srv://a.b.c/'],
	[{ connectionSpecifier: 'd', host: 'rs0/h1,h2', port: '3' }, 'veltodb://h1:3,h2:3/d?replicaSet=rs0'],
	[{ host: 'h1:1,h2' }, 'veltodb://h1:1,h2/'],
])('%j leads to %s', (options, uri) => expect(generateUri(options)).toBe(uri));

// Runs through the whole conversion and not just generateUri, because the last row is only refused
// when the finished string is validated. Each row must give the same error code along with its own
// piece of the message.
test.each<[CliOptions, string]>([
	[{ connectionSpecifier: 'veltodb://a/', host: 'b' }, 'If a full URI is provided'],
	[{ connectionSpecifier: 'veltodb://a/', host: 'rs0/b,c' }, 'If a full URI is provided'],
	[{ connectionSpecifier: 'a.b', port: '1' }, 'If a full URI is provided'],
	[{ host: 'h:1', port: '2' }, 'If a full URI is provided'],
	[{ host: 'rs0/h1:1,h2:2', port: '3' }, 'The host list contains different ports'],
	[{ host: 'a%b' }, 'The --host argument contains an invalid character: %'],
	[{ connectionSpecifier: 'my db' }, 'Invalid URI: my db'],
	[{ connectionSpecifier: 'veltodb://a/?gssapiServiceName=x' }, 'is not supported anymore'],
	[
		{ connectionSpecifier: 'veltodb://a/?authMechanismProperties=SERVICE_NAME:x', gssapiServiceName: 'y' },
		'but not both',
	],
	[{ password: 'x' }, "no username provided (did you mean '--port' instead of '-p'?)"],
])('%j is refused', (options, message) =>
	expect(() => generateConnectionInfoFromCliArgs(options)).toThrow(
		expect.objectContaining({ code: 'COMMON-10001', message: expect.stringContaining(message) }),
	),
);

describe('options', () => {
	const map = (options: CliOptions, connectionString = 'veltodb://a/', driverOptions = {}) =>
		mapCliToDriver(options, { connectionString, driverOptions });

	test('stand in the connection string', () => {
		const options = {
			username: 'a b',
			password: 'p@ss',
			tls: '',
			tlsCAFile: 'ca',
			awsIamSessionToken: 't',
			retryWrites: false,
		};
		// The empty tls leaves no trace, while retryWrites appears although it is false. Space and
		// "@" are percent-encoded, and parameters follow the order of the options.
		expect(map(options).connectionString).toBe(
			'veltodb://a%20b:p%40ss@a/?tlsCAFile=ca&authMechanismProperties=AWS_SESSION_TOKEN:t&retryWrites=false',
		);
	});

	test('or in those of the driver, and change nothing that was given', () => {
		const given = { serverApi: '1' };
		// A version given as a bare string has to survive as a record when another field joins it.
		expect(map({ apiStrict: true }, undefined, given).driverOptions).toEqual({
			serverApi: { version: '1', strict: true },
		});
		// Fails if the mapping writes into the caller's record instead of copying it.
		expect(given).toEqual({ serverApi: '1' });
		expect(
			map({ awsAccessKeyId: 'a', awsSecretAccessKey: 'b', oidcFlows: 'x,,y', browser: false }).driverOptions,
		).toEqual({
			autoEncryption: { kmsProviders: { aws: { accessKeyId: 'a', secretAccessKey: 'b' } } },
			oidc: { allowedFlows: ['x', 'y'], openBrowser: false },
		});
		// With DNS the first label becomes a wildcard; otherwise names stay whole, ports and
		// brackets go, and "a.b" is listed once despite its two ports.
		const trust = (uri: string) =>
			map({ oidcTrustedEndpoint: true }, uri).driverOptions.authMechanismProperties.ALLOWED_HOSTS;
		expect(trust('veltodb+srv://c.example.com/')).toEqual(['*.example.com']);
		expect(trust('veltodb://[::1]:1,a.b:2,a.b:3/')).toEqual(['::1', 'a.b']);
	});
});
