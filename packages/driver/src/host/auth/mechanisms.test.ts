/*
 * Checks sign-in by password, Kerberos, AWS keys and OIDC, and the tokens for the Azure key vault.
 * Most tests go through `signIn` or `findToken`, which run the real provider or workflow against a
 * mocked `command` and hand back what it was last given. DNS, `fetch`, the Kerberos client and
 * environment variables are replaced where a test needs them. What a test stubs is undone after
 * it, except fake timers, which the test that uses them puts back itself.
 */
import dns from 'node:dns/promises';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Document } from '@gannet/bson';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { HostAddress } from '../host-address';
import { AWSSDKCredentialProvider, findRegion } from './aws-credentials';
import { AzureCredentialCache, fetchAzureKMSToken } from './azure-key-vault';
import { chooseWorkflow } from './choose-workflow';
import { VeltoCredentials } from './credentials';
import { openKerberosClient } from './gssapi-client';
import { VeltoClientAuthProviders } from './providers';

// The system's library would ask the company's real servers.
vi.mock('./gssapi-client');

afterEach(() => {
	vi.unstubAllGlobals();
	vi.unstubAllEnvs();
	vi.restoreAllMocks();
});

/** Signs in at a server that agrees with everything, and gives what it was sent. */
async function signIn(
	settings: ConstructorParameters<typeof VeltoCredentials>[0],
	host = 'db1',
	reply: Document = { conversationId: 1, payload: 'YQ==' },
) {
	const credentials = new VeltoCredentials(settings);
	// Every command gets the same reply. Its payload is a text that isn't empty, which the
	// Kerberos provider needs to go on to its next step.
	const command = vi.fn(async (_database: string, _command: Document) => reply);
	await new VeltoClientAuthProviders().getOrCreateProvider(credentials.mechanism, credentials).auth({
		connection: { address: 'a:1', command },
		credentials,
		options: { hostAddress: new HostAddress(host) },
		reauthenticating: false,
	});
	// For Kerberos this is the third command, the one that carries the wrapped user name.
	return command.mock.lastCall as [string, Document];
}

test('a plain password is sent as it is', async () => {
	// The password is a single ligature character. Unicode compatibility normalization would make
	// the two letters "fi" of it, so the test fails if the password is normalized on the way.
	const [database, { payload, ...command }] = await signIn({ mechanism: 'PLAIN', username: 'u', password: 'ﬁ' });
	expect([database, command]).toEqual(['$external', { saslStart: 1, mechanism: 'PLAIN', autoAuthorize: 1 }]);
	expect(Buffer.from(payload.bytes).toString()).toBe('\0u\0ﬁ');
});

describe('Kerberos', () => {
	const client = { step: vi.fn(), unwrap: vi.fn(), wrap: vi.fn(), close: vi.fn() };
	const open = vi.mocked(openKerberosClient);
	const user = { mechanism: 'GSSAPI', username: 'ann' };
	beforeEach(() => {
		// This comes first, because it would also wipe the results that are set below. It clears
		// the call counts too, so each test counts its own calls on the shared client.
		vi.resetAllMocks();
		// The platform also decides the separator in the principal: "@" here, "/" on Windows.
		vi.spyOn(process, 'platform', 'get').mockReturnValue('linux'); // Windows has a client of its own
		open.mockResolvedValue(client);
		client.step.mockResolvedValue('YQ==');
	});

	// An empty realm still adds its "@", since only `undefined` leaves it out. db2 has an address
	// without a name, so its alias is used instead; db3 has no alias and keeps its own name.
	// SERVICE_HOST wins over whatever DNS says.
	test.each([
		[{}, 'veltodb@db1'],
		[{ SERVICE_NAME: 'shop', SERVICE_REALM: '' }, 'shop@db1@'],
		[{ CANONICALIZE_HOST_NAME: 'none' }, 'veltodb@db1'],
		[{ CANONICALIZE_HOST_NAME: 'forward' }, 'veltodb@alias.of.db1'],
		[{ CANONICALIZE_HOST_NAME: true }, 'veltodb@name.of.192.0.2.1'],
		[{ CANONICALIZE_HOST_NAME: 'forwardAndReverse' }, 'veltodb@alias.of.db2', 'db2'],
		[{ CANONICALIZE_HOST_NAME: 'forward' }, 'veltodb@db3', 'db3'],
		[{ CANONICALIZE_HOST_NAME: true, SERVICE_HOST: 'other', SERVICE_REALM: 'R' }, 'veltodb@other@R'],
	])('with %j knows the server as %s', async (mechanismProperties, name, host = 'db1') => {
		vi.spyOn(dns, 'lookup').mockResolvedValue({ address: host === 'db1' ? '192.0.2.1' : '192.0.2.2', family: 4 });
		vi.spyOn(dns, 'reverse').mockImplementation(async address => {
			if (address === '192.0.2.2') throw new Error('ENOTFOUND');
			return [`name.of.${address}`];
		});
		vi.spyOn(dns, 'resolveCname').mockImplementation(async asked => (asked === 'db3' ? [] : [`alias.of.${asked}`]));
		await signIn({ ...user, mechanismProperties }, host);
		// The user has no password, so the client must get `undefined` for it.
		expect(open).toHaveBeenCalledExactlyOnceWith(name, 'ann', undefined);
	});

	test('tries a step again that fails, and ends when it keeps failing or the server says nothing', async () => {
		// The first result serves the opening step in `begin`. The two failures then meet attempts
		// 1 and 2 of `answer`, and attempt 3 gets the default result from `beforeEach`.
		client.step
			.mockResolvedValueOnce('first')
			.mockRejectedValueOnce(new Error('1'))
			.mockRejectedValueOnce(new Error('2'));
		// Wrapping gives its input back, so the last payload can be read as the plain choice.
		client.wrap.mockImplementation(async data => data);
		const [, { payload }] = await signIn({ ...user, password: 'secret' });
		expect(Buffer.from(payload, 'base64').toString('latin1')).toBe('\x01\0\0\0ann');
		expect(open).toHaveBeenCalledWith('veltodb@db1', 'ann', 'secret');

		client.step.mockReset().mockResolvedValueOnce('first');
		// Twelve failures are queued, one more than `answer` will try. It gives up with the error
		// of attempt 11, so a message of "12" would mean one attempt too many.
		for (let failures = 1; failures <= 12; failures++) client.step.mockRejectedValueOnce(new Error(`${failures}`));
		await expect(signIn(user)).rejects.toThrow(/^11$/);
		// The reset also drops the failure that was left over, which would otherwise hit the
		// opening step of the next sign-in.
		client.step.mockReset().mockResolvedValue('first');
		// Without a payload the token comes out empty, and `readToken` throws.
		await expect(signIn(user, 'db1', { conversationId: 1 })).rejects.toThrow('without a Kerberos token');
		// One sign-in succeeded and two failed, and each closed its client once.
		expect(client.close).toHaveBeenCalledTimes(3);
	});

	test('is given up after 30 s, and what comes later goes no further', async () => {
		// The clock has to be faked before the sign-in starts, or the provider would set its limit
		// on the real one.
		vi.useFakeTimers();
		let finish = () => {};
		// The client stays unopened until `finish` is called, long after the caller has been
		// refused.
		open.mockReturnValue(new Promise(resolve => (finish = () => resolve(client))));
		// The expectation is attached before the clock moves, so the rejection already has a
		// handler when it comes.
		const refused = expect(signIn(user)).rejects.toThrow('within 30 s');
		await vi.advanceTimersByTimeAsync(30_000);
		await refused;
		vi.useRealTimers();
		finish();
		// `begin` finds the signal aborted as soon as the client opens, and closes it before any
		// step. That happens some promise turns after `finish`, hence the wait.
		await vi.waitFor(() => expect(client.close).toHaveBeenCalledOnce());
		expect(client.step).not.toHaveBeenCalled();
	});
});

test('a caller may have access keys of its own', async () => {
	const key = { accessKeyId: 'AKID', secretAccessKey: 'secret', sessionToken: 'token', expiration: new Date() };
	const credentials = await new AWSSDKCredentialProvider(async () => key).getCredentials();
	// Comparing the values leaves the field names open, but their order must agree.
	expect(Object.values(credentials)).toEqual(Object.values(key));
	const mechanismProperties = { AWS_CREDENTIAL_PROVIDER: () => Promise.reject(new Error('the vault is closed')) };
	await expect(signIn({ mechanism: 'VELTODB-AWS', mechanismProperties })).rejects.toMatchObject({
		name: 'VeltoAWSError',
		message: 'the vault is closed',
	});
});

// Letter case doesn't matter in either setting. "legacy" gives no region for us-east-1 but keeps
// eu-south-1, and an empty setting or an empty region gives none.
test.each([
	['regional', 'US-east-1', 'us-east-1'],
	['LEGACY', 'us-east-1', undefined],
	['legacy', 'eu-south-1', 'eu-south-1'],
	['regional', '', undefined],
	['', 'eu-south-1', undefined],
])('with "%s" endpoints in "%s", temporary keys come from %s', (endpoints, region, expected) => {
	expect(findRegion({ AWS_STS_REGIONAL_ENDPOINTS: endpoints, AWS_REGION: region })).toBe(expected);
});

/** Gives the token that a machine shows. */
async function findToken(properties: Document) {
	const settings = { mechanism: 'VELTODB-OIDC', username: 'me', mechanismProperties: properties };
	const credentials = new VeltoCredentials(settings);
	const command = vi.fn(async (_database: string, _command: Document) => ({}));
	await chooseWorkflow(credentials).execute({ address: 'a:1', command }, credentials);
	// The payload is BSON, in which the token stands as readable text between other bytes. That is
	// why the tests look for it with `toContain`.
	return Buffer.from(command.mock.lastCall?.[1].payload.bytes).toString();
}

test('machines get their token where they run', async () => {
	// A new Response is made for each call, since a body can be read only once.
	const fetch = vi.fn(async (_url: URL, _options: RequestInit) => new Response('{"access_token":"azure token"}'));
	vi.stubGlobal('fetch', fetch);
	// The "&" would cut the resource short if it weren't encoded in the query.
	const resource = 'api://a&b';
	expect(await findToken({ ENVIRONMENT: 'azure', TOKEN_RESOURCE: resource })).toContain('azure token');
	const [url, options] = fetch.mock.lastCall ?? [];
	expect(Object.fromEntries(url?.searchParams ?? [])).toMatchObject({ resource, client_id: 'me' });
	expect(options?.headers).toEqual({ Metadata: 'true', Accept: 'application/json' });

	fetch.mockImplementation(async () => new Response('gcp token\n'));
	expect(await findToken({ ENVIRONMENT: 'gcp', TOKEN_RESOURCE: resource })).toContain('gcp token\n');
	fetch.mockImplementation(async () => new Response('no identity', { status: 500 }));
	for (const ENVIRONMENT of ['azure', 'gcp']) {
		await expect(findToken({ ENVIRONMENT, TOKEN_RESOURCE: resource })).rejects.toThrow(
			/^Status code 500 returned from the .* endpoint. Response body: no identity$/,
		);
		// The missing resource is noticed before any request is made.
		await expect(findToken({ ENVIRONMENT })).rejects.toThrow('TOKEN_RESOURCE must be set');
	}

	const folder = mkdtempSync(join(tmpdir(), 'token-'));
	const file = join(folder, 'token');
	writeFileSync(file, 'file token\n');
	// This has to run before the variable is stubbed below.
	await expect(findToken({ ENVIRONMENT: 'test' })).rejects.toThrow('OIDC_TOKEN_FILE must be set');
	vi.stubEnv('OIDC_TOKEN_FILE', file);
	vi.stubEnv('AWS_WEB_IDENTITY_TOKEN_FILE', file);
	for (const ENVIRONMENT of ['test', 'k8s']) expect(await findToken({ ENVIRONMENT })).toContain('file token\n');
	rmSync(folder, { recursive: true });
	await expect(findToken({ ENVIRONMENT: 'moon' })).rejects.toThrow('ENVIRONMENT must be one of test, azure, gcp, k8s');
});

test('a token for the key vault is used until it ends', async () => {
	const fetch = vi.fn();
	vi.stubGlobal('fetch', fetch);
	const cache = new AzureCredentialCache();
	// One cache serves the whole test, so a failure must leave nothing in it that would answer the
	// next call. The first row also shows that an unreadable body is reported before its status.
	for (const [body, status, message] of [
		['<html>', 500, 'Malformed JSON body in GET request.'],
		['{}', 500, 'Unable to complete request.'],
		['{"access_token":"a"}', 200, 'missing field `expires_in`'],
		['{"access_token":"a","expires_in":"soon"}', 200, 'unable to parse int'],
	] as const) {
		fetch.mockResolvedValueOnce(new Response(body, { status }));
		await expect(cache.getToken()).rejects.toThrow(message);
	}
	fetch.mockRejectedValueOnce(new DOMException('', 'TimeoutError'));
	await expect(cache.getToken()).rejects.toThrow('[Azure KMS] ');
	// A token with 59 s left isn't used again, so the second call fetches "long". Its lifetime is
	// a text, which must be accepted as well.
	for (const [token, lifetime] of [
		['short', 59],
		['long', '3600'],
	]) {
		fetch.mockResolvedValueOnce(new Response(JSON.stringify({ access_token: token, expires_in: lifetime })));
		expect(await cache.getToken()).toEqual({ accessToken: token });
	}
	// No response is queued any more, so this token can come only from the cache.
	expect(await cache.getToken()).toEqual({ accessToken: 'long' });

	fetch.mockResolvedValueOnce(new Response('{"access_token":"a","expires_in":9}'));
	// The caller may replace the address and add headers, but its own `Metadata` value gives way
	// to "true".
	await fetchAzureKMSToken({ url: 'http://127.0.0.1:1/token', headers: { Tenant: 'one', Metadata: 'no' } });
	const [url, { headers }] = fetch.mock.lastCall ?? [];
	expect(url.href).toMatch(/^http:\/\/127.0.0.1:1\/token\?.*vault/);
	expect(headers).toEqual({ Tenant: 'one', 'Content-Type': 'application/json', Metadata: 'true' });
});
