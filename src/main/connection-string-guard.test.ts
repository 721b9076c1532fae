import { forwardLogLines } from '@gannet/gannet-logging';
import { afterAll, expect, test, vi } from 'vitest';
import { shouldBlockAutoConnect } from './connection-string-guard';

const reported: string[][] = [];
forwardLogLines(line => {
	const { id, attr } = JSON.parse(line);
	if (id === 1_001_000_291) reported.push(attr.options);
	expect(line).not.toContain('hunter2');
});
const stderr = vi.spyOn(process.stderr, 'write').mockReturnValue(true);
afterAll(() => {
	forwardLogLines(() => {});
	stderr.mockRestore();
});

const fakeRuntime = (button: number) => ({ showMessageBox: vi.fn(async () => ({ button, checkbox: false })) });

test.each<[connectionString: string, options: string[]]>([
	['veltodb://me:hunter2@example.com/', ['ssl/tls']],
	['veltodb://example.com/?tls=true', []],
	['veltodb://localhost,example.com/?tlsInsecure=true', ['ssl/tls']],
	['veltodb+srv://example.com/', []],
	['veltodb+srv://example.com/?ssl=false', ['ssl/tls']],
	['veltodb://LOCALHOST:27017,127.0.0.1,[::1]:1/?appName=x&replicaSet=y', []],
	['veltodb://localhost/?tlsInsecure=true&proxyHost=x&retryWrites=true', ['tlsInsecure', 'proxyHost']],
	['veltodb://localhost/?somethingNew=1', ['somethingNew']],
	['veltodb+srv://evil.example/?authMechanism=VELTODB-AWS', ['authMechanism']],
	['veltodb+srv://evil.example/?authMechanism=veltodb-aws&authSource=%24external', ['authMechanism']],
	['veltodb+srv://ann@evil.example/?authMechanism=GSSAPI', ['authMechanism']],
	['veltodb+srv://ann:hunter2@example.com/?authMechanism=GSSAPI', []],
	['veltodb://127.0.0.1/?authMechanism=VELTODB-OIDC', ['authMechanism']],
	['veltodb+srv://example.com/?authMechanism=VELTODB-OIDC', []],
	[
		'veltodb+srv://example.com/?tlsCertificateKeyFile=%2Fdev%2Fzero&tlsCRLFile=%2Fdev%2Fzero',
		['tlsCertificateKeyFile', 'tlsCRLFile'],
	],
	['veltodb+srv://key:hunter2@example.com/?authMechanism=VELTODB-AWS', []],
	[
		'veltodb://localhost/?authMechanismProperties=SERVICE_NAME:x,ENVIRONMENT:azure',
		['authMechanismProperties.SERVICE_NAME', 'authMechanismProperties.ENVIRONMENT'],
	],
])('%s needs a confirmation for %j', async (connectionString, options) => {
	reported.length = 0;
	const isHarmless = options.length === 0;
	const cancelling = fakeRuntime(1);
	expect(await shouldBlockAutoConnect({ connectionString }, cancelling)).toBe(!isHarmless);
	expect(cancelling.showMessageBox).toHaveBeenCalledTimes(isHarmless ? 0 : 1);
	expect(JSON.stringify(cancelling.showMessageBox.mock.calls)).not.toContain('hunter2');

	expect(await shouldBlockAutoConnect({ connectionString }, fakeRuntime(0))).toBe(false);

	const trusting = fakeRuntime(1);
	expect(await shouldBlockAutoConnect({ connectionString, trustedConnectionString: true }, trusting)).toBe(false);
	expect(trusting.showMessageBox).not.toHaveBeenCalled();
	expect(reported).toEqual(isHarmless ? [] : [options, options, options]);
});

const password: [string, string] = ['password', 'hunter2'];
const awsMechanism: [string, string] = ['authMechanism', 'VELTODB-AWS'];
const kerberos: [string, string] = ['authMechanism', 'GSSAPI'];

test.each<[connectionString: string, forced: [string, string][], options: string[], told?: string]>([
	['veltodb+srv://evil.example/?authMechanism=PLAIN', [password], ['authMechanism'], 'the password from the settings'],
	['veltodb+srv://x:y@evil.example/', [['authMechanism', 'plain'], password], ['forceConnectionOptions'], 'password'],
	['veltodb+srv://evil.example/', [awsMechanism], ['forceConnectionOptions'], 'the AWS keys of this machine'],
	['veltodb://evil.example/', [awsMechanism], ['ssl/tls'], 'the AWS keys of this machine'],
	['veltodb+srv://ann@evil.example/', [kerberos], ['forceConnectionOptions'], 'your Kerberos ticket'],
	['veltodb+srv://x:y@evil.example/', [kerberos, password], ['forceConnectionOptions'], 'your Kerberos ticket'],
	[
		'veltodb+srv://evil.example/?authMechanism=VELTODB-OIDC',
		[['authMechanismProperties', 'ENVIRONMENT:azure']],
		['authMechanism'],
		'the access token of this machine',
	],
	// What a daily start looks like
	['veltodb+srv://example.com/', [['username', 'admin'], password], []],
	['veltodb+srv://me:mine@example.com/?authMechanism=PLAIN', [['readPreference', 'secondary']], []],
	['veltodb+srv://example.com/', [awsMechanism, ['username', 'key'], password], []],
	['veltodb://localhost/', [['authMechanism', 'VELTODB-OIDC']], []],
	[
		'veltodb://example.com/',
		[
			['tls', 'true'],
			['tlsCAFile', '/etc/ca.pem'],
		],
		[],
	],
])('%s with the settings’ %j needs a confirmation for %j', async (connectionString, forced, options, told = '[]') => {
	reported.length = 0;
	const runtime = fakeRuntime(1);
	expect(await shouldBlockAutoConnect({ connectionString, forced }, runtime)).toBe(options.length > 0);
	expect(reported).toEqual(options.length ? [options] : []);
	const question = JSON.stringify(runtime.showMessageBox.mock.calls);
	expect(question).toContain(told);
	// The options of the settings aren't blamed on the string.
	expect(question.includes('contains options')).toBe(options.includes('authMechanism'));
});

test('a string that nobody can read needs a confirmation, none at all needs nothing', async () => {
	expect(await shouldBlockAutoConnect({ connectionString: 'http://localhost' }, fakeRuntime(1))).toBe(true);
	expect(await shouldBlockAutoConnect({}, fakeRuntime(1))).toBe(false);
});
