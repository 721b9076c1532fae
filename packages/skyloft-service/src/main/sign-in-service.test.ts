/*
 * Runs the sign-in service against a local identity provider, with a small script in place of the
 * user's browser. The setup points the service to that provider through environment variables and
 * gives each test its own folder, where the sealed tokens and the list of browser visits lie. A
 * test may start the service more than once on that folder, which stands for several copies of the
 * program. The tests follow sign-in, renewal, refusal and sign-out, and count what reaches the
 * provider and the browser.
 */
import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startIdentityProvider } from '@gannet/test-deployment/host';
import { expect, onTestFinished, test, vi } from 'vitest';
import { SkyloftSignInService } from './sign-in-service';

/** A copy of the program whose user has a browser of their own, which writes down what it was told to open. */
async function setUp() {
	const provider = await startIdentityProvider();
	const folder = mkdtempSync(join(tmpdir(), 'gannet-cloud-'));
	// The space in the name shows that a quoted command survives being split into words.
	const browser = join(folder, 'my browser');
	const visits = join(folder, 'visits');
	// Each visit adds a line with the number of arguments and the first of them, so a URL that was
	// split would show as more than 1. Fetching the URL then plays the user's part at the
	// provider.
	writeFileSync(
		browser,
		`#!/bin/sh\necho "$# $1" >> '${visits}'\nexec "${process.execPath}" -e 'fetch(process.argv[1])' "$1"\n`,
	);
	chmodSync(browser, 0o755);
	vi.stubEnv('GANNET_OIDC_ISSUER_OVERRIDE', provider.issuer);
	vi.stubEnv('GANNET_CLIENT_ID_OVERRIDE', provider.clientId);
	// The query is there to show that the service adds its own parameters to those that the portal
	// address already has.
	vi.stubEnv('GANNET_SKYLOFT_AUTH_PORTAL_URL_OVERRIDE', `${provider.issuer}/account/login?lang=a%20b`);
	onTestFinished(async () => {
		vi.unstubAllEnvs();
		await provider.close();
		rmSync(folder, { recursive: true, force: true });
	});
	// Passes requests on to the real `fetch` and records them, so that a test can also prove that
	// there were none.
	const fetchAny = vi.fn((url: string, options: RequestInit) => fetch(url, options));
	const broadcast = vi.fn();
	const preferences = {
		networkTraffic: true,
		skyloftServiceBackendPreset: 'skyloft',
		browserCommandForOIDCAuth: `'${browser}'`,
	};
	// Stands in for the keyring: XOR with the same number twice gives the byte back, as 97 becomes
	// 52 and 52 becomes 97.
	const seal = (text: string) => Buffer.from(text).map(byte => byte ^ 85);
	// Every service started here shares the folder, the preferences and the broadcast mock.
	const start = () =>
		new SkyloftSignInService(
			{
				preferences: { getPreferences: () => preferences, savePreferences: async () => preferences } as never,
				httpClient: { fetch: fetchAny },
			},
			{ broadcast, createHandle: () => {} },
			{
				asked: Promise.resolve(true),
				encryptString: seal,
				decryptString: sealed => sealed.map(byte => byte ^ 85).toString(),
			},
			folder,
		);
	const file = join(folder, 'SkyloftState', 'SkyloftPluginState.json');
	const getVisits = () => (existsSync(visits) ? readFileSync(visits, 'utf8').trim().split('\n') : []);
	return { provider, preferences, fetchAny, broadcast, start, file, getVisits };
}

test('two windows share one sign-in, which lasts until the user signs out', async () => {
	const { provider, broadcast, start, file, getVisits } = await setUp();
	const service = start();
	// Asking for the state must not open a browser: without a sign-in under way, the plugin is
	// allowed no flow.
	expect(await service.isAuthenticated()).toBe(false);
	expect(getVisits()).toEqual([]);
	const [first, second] = await Promise.all([service.signIn(), service.signIn()]);
	expect(first).toEqual({ sub: 'ann', login: 'ann@example.com' });
	expect(second).toBe(first);
	expect(provider.requests.filter(request => request === 'authorize')).toHaveLength(1);
	expect(getVisits()).toHaveLength(1);

	// The service saves the tokens in the background, so the file may appear after `signIn` has
	// fulfilled.
	await vi.waitFor(() => expect(existsSync(file)).toBe(true));
	for (const secret of provider.secrets) expect(readFileSync(file, 'utf8')).not.toContain(secret);
	const token = (await service.getAccessToken()) ?? '';

	// The provider can't be asked to revoke anything, and the user is signed out all the same.
	provider.answer = (request, fields) => (request === 'revoke' ? { error: 'down' } : fields);
	await service.signOut();
	expect(broadcast).toHaveBeenCalledWith('skyloft-service-signed-out');
	expect([await service.getAccessToken(), existsSync(file), provider.userOf(token)]).toEqual([
		undefined,
		false,
		undefined,
	]);
	await expect(service.signOut()).rejects.toThrow('not signed in yet');
	// The visit at index 0 is the sign-in. Adding a parameter writes the whole query anew, which
	// turns `%20` into `+`.
	await vi.waitFor(() => expect(getVisits()[1]).toBe(`1 ${provider.issuer}/account/login?lang=a+b&signedOut=true`));
});

test('copies of the program renew the tokens one after the other, and end together', async () => {
	const { provider, start, file } = await setUp();
	provider.lifetime = 100; // so short that they are renewed before they are used
	const first = start();
	await first.signIn();
	await vi.waitFor(() => expect(existsSync(file)).toBe(true));
	// Forgets the requests of the sign-in, so that the count below holds renewals only.
	provider.requests.length = 0;
	// The renewed token has to last, or the second copy would renew it once more.
	provider.lifetime = 3600;
	const second = start();
	const [token, other] = await Promise.all([first.getAccessToken(), second.getAccessToken()]);
	expect(token).toBeDefined();
	expect(other).toBe(token);
	expect(provider.requests.filter(request => request === 'refresh_token')).toHaveLength(1);

	// A copy that found its tokens on the disk knows no user yet, and `signOut` refuses without
	// one.
	await second.getUserInfo();
	await second.signOut();
	expect(provider.userOf(token ?? '')).toBeUndefined();
});

test('a token that the cloud service refuses is renewed, and without that the user has to sign in again', async () => {
	const { provider, broadcast, start, getVisits } = await setUp();
	const service = start();
	await service.signIn();
	const refused = await service.getAccessToken();
	const renewed = await service.getAccessToken({ refused });
	expect(provider.userOf(renewed ?? '')).toBe('ann');
	// Naming the old token again renews nothing, because the service already holds another one.
	expect([renewed === refused, await service.getAccessToken({ refused })]).toEqual([false, renewed]);

	provider.answer = (request, fields) => (request === 'refresh_token' ? { error: 'invalid_grant' } : fields);
	// With the renewal refused, only a browser could help, and that is kept for a sign-in that the
	// user starts.
	expect(await service.getAccessToken({ refused: renewed })).toBeUndefined();
	expect(broadcast).toHaveBeenLastCalledWith('skyloft-service-token-refresh-failed');
	expect(getVisits()).toHaveLength(1);
});

test('nothing is sent while network traffic is off', async () => {
	const { preferences, fetchAny, start, getVisits } = await setUp();
	preferences.networkTraffic = false;
	const service = start();
	await expect(service.signIn()).rejects.toThrow('Network traffic is not allowed');
	expect([await service.isAuthenticated(), await service.getAccessToken()]).toEqual([false, undefined]);
	expect(fetchAny).not.toHaveBeenCalled();
	expect(getVisits()).toEqual([]);
});
