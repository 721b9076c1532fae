/*
 * Runs whole sign-ins through the plugin's public entry points against test identity providers,
 * and checks what the caller gets, which requests the provider saw and what was logged.
 * `createPlugin` builds a plugin with a hooked logger, and an `ask` that calls the plugin as the
 * driver would. The tests share one provider and one log variable. Before each test the provider's
 * settings are put back, so a test may change `user`, `lifetime` and `answer` without undoing it.
 */
import { EventEmitter, once } from 'node:events';
import { Agent } from 'node:http';
import { type AddressInfo, createServer } from 'node:net';
import { startCertifiedProvider, startIdentityProvider, type TestIdentityProvider } from '@gannet/test-deployment/host';
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import {
	type CallbackParams,
	createVeltoDBOIDCPlugin,
	hookLoggerToVeltoLogWriter,
	type OIDCPluginOptions,
} from './index';

let provider: TestIdentityProvider;
let log: { id: number; msg: string; attr?: Record<string, unknown> }[];

beforeAll(async () => {
	provider = await startIdentityProvider();
});
afterAll(() => provider.close());
beforeEach(() => {
	log = [];
	// `answer` may rewrite the fields of a response before it goes out, and this default passes
	// them on unchanged. `requests` becomes a new array, so the lists that a test compares begin
	// with its own first request.
	Object.assign(provider, { user: 'ann', lifetime: 3600, requests: [], answer: (_: string, fields: object) => fields });
});
afterEach(() => {
	vi.useRealTimers();
	const written = JSON.stringify(log);
	// Checked after every test, so that a secret in any logged message or attribute fails the test
	// that caused it, whatever that test was about.
	for (const secret of provider.secrets) expect(written).not.toContain(secret);
});

type IdentityProvider = Pick<TestIdentityProvider, 'issuer' | 'clientId'>;

/** Goes wherever it is led to. */
const browse = async ({ url }: { url: string }) => void fetch(url).catch(() => {});
const messages = () => log.map(({ msg }) => msg);

/**
 * The default for the provider is evaluated at each call, not when the module loads, so
 * `beforeAll` has set `provider` by then.
 */
function createPlugin(options: OIDCPluginOptions = {}, { issuer, clientId } = provider as IdentityProvider) {
	const logger = new EventEmitter();
	const write = (_c: string, { __value: id }: { __value: number }, _ctx: string, msg: string, attr?: unknown) =>
		log.push({ id, msg, attr: attr as Record<string, unknown> });
	const veltoLogId = (__value: number) => ({ __value });
	// The writer has to be hooked up before the plugin is made: the constructor already emits when
	// stored state can't be read, and that event would be missed.
	hookLoggerToVeltoLogWriter(logger, { info: write, warn: write, error: write, debug: write, veltoLogId }, 'test');
	// With port 0 the system chooses a free port, so several plugins can listen during one test.
	const redirectURI = 'http://localhost:0/redirect';
	// `options` comes last and so replaces these defaults. `browse` doesn't wait for its fetch,
	// which follows the redirects from the local address over the provider and the callback to the
	// success page. Once that page is out, the sign-in ends.
	const plugin = createVeltoDBOIDCPlugin({ openBrowser: browse, redirectURI, logger, ...options });
	// Without arguments this is a valid request. `params` is spread last, so a test can replace a
	// field, even with undefined.
	const ask = (params: Partial<CallbackParams> = {}) =>
		plugin.veltoClientOptions.authMechanismProperties.OIDC_HUMAN_CALLBACK({
			version: 1,
			idpInfo: { issuer, clientId },
			...params,
		});
	return { plugin, ask };
}

test('two requests for a token make one sign-in', async () => {
	const agent = new Agent();
	const createConnection = vi.spyOn(agent, 'createConnection');
	const { ask } = createPlugin({ customHttpOptions: () => ({ agent }) });
	// The second call finds the attempt of the first under way and waits for the same promise.
	const [first, second] = await Promise.all([ask(), ask()]);
	expect(second).toEqual(first);
	expect(provider.userOf(first.accessToken)).toBe('ann');
	expect(await ask()).toEqual(first);
	expect(provider.requests).toEqual(['discovery', 'authorize', 'authorization_code']);
	// Discovery and the exchange of the code go through the agent, one connection for each.
	expect(createConnection).toHaveBeenCalledTimes(2); // the browser has its own
});

test('an identity provider that never answers is given up after a while', async () => {
	const { timeout } = AbortSignal;
	// A thousandth of each timeout keeps the test short: 10 seconds become 10 ms. The real
	// function was taken out beforehand, since calling `AbortSignal.timeout` in here would reach
	// the mock again.
	const spy = vi.spyOn(AbortSignal, 'timeout').mockImplementation(ms => timeout.call(AbortSignal, ms / 1000));
	onTestFinished(() => spy.mockRestore());
	// Settles only by the abort signal, so the request ends just when the plugin passes a signal
	// on and that signal fires.
	const customFetch = (_url: string, { signal }: RequestInit) =>
		new Promise<never>((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason)));
	const { ask } = createPlugin({ customFetch });
	await expect(ask()).rejects.toThrow("didn't answer within 10 seconds");
});

test('an identity provider whose answer has no end is given up', async () => {
	// Each pull adds 1 MiB of spaces and the stream is never closed. Spaces may stand before any
	// JSON value, so nothing but the length can tell that this answer is no good.
	const pull = (controller: ReadableStreamDefaultController) => controller.enqueue(new Uint8Array(2 ** 20).fill(32));
	const headers = { 'content-type': 'application/json' };
	const { ask } = createPlugin({ customFetch: async () => new Response(new ReadableStream({ pull }), { headers }) });
	await expect(ask()).rejects.toThrow('longer than 10 MB');
});

test('a token that the server has refused is never given again', async () => {
	const { ask } = createPlugin();
	const first = await ask();
	// `refreshToken` names the token set that was refused. The plugin has to get another one, here
	// by a renewal without the user.
	const second = await ask({ refreshToken: first.refreshToken });
	expect(second.accessToken).not.toBe(first.accessToken);
	// The first three requests were discovery, authorize and authorization_code, so the slice
	// begins with what the refusal caused.
	expect(provider.requests.slice(3)).toEqual(['refresh_token']);

	// An identity provider that gives the same token again doesn't help.
	provider.answer = (request, fields) =>
		request === 'refresh_token' ? { ...fields, access_token: second.accessToken } : fields;
	// The renewal brings back the refused access token, so it doesn't count, and a full sign-in
	// follows within the same call.
	const third = await ask({ refreshToken: second.refreshToken });
	expect([first.accessToken, second.accessToken]).not.toContain(third.accessToken);
	expect(provider.requests.slice(4)).toEqual(['refresh_token', 'authorize', 'authorization_code']);
	expect(await ask()).toEqual(third);

	provider.answer = (_, fields) => fields;
	// The first call starts the attempt before the second one names the refused set. The running
	// attempt must still heed that name, otherwise both would get the refused token.
	const both = await Promise.all([ask(), ask({ refreshToken: third.refreshToken })]);
	expect(both[0].accessToken).not.toBe(third.accessToken);
	expect(both[1]).toEqual(both[0]);
});

test('tokens are renewed in time, and a request that comes meanwhile waits for the new ones', async () => {
	// Set before the plugin exists, so that its renewal timer is a fake one. Only these two
	// functions are replaced: `Date` and the network stay real, and moving the timers on doesn't
	// make the token expire.
	vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
	provider.lifetime = 100;
	const { ask, plugin } = createPlugin();
	const first = await ask();
	let release = () => {};
	const held = new Promise<void>(resolve => {
		release = resolve;
	});
	provider.answer = async (request, { refresh_token, ...fields }) => {
		// Holds the renewal open until `release` is called, so that the next `ask` surely comes
		// while it runs.
		if (request === 'refresh_token') await held;
		return fields; // without a new refresh token the old one stays good
	};
	// Half of the 100 seconds that the token lasts is enough for the timer to start the renewal.
	vi.advanceTimersByTime(50_000);
	await vi.waitFor(() => expect(provider.requests).toContain('refresh_token'));
	const asked = ask();
	release();
	const second = await asked;
	expect(second.accessToken).not.toBe(first.accessToken);
	// A token that lasts only 100 seconds is too near its end to be handed out again, so this call
	// renews once more. That makes two renewals in all, one by the timer and one by this request.
	expect((await ask()).accessToken).not.toBe(second.accessToken);
	expect(provider.requests.slice(3)).toEqual(['refresh_token', 'refresh_token']);
	const [started, skipped] = [18, 26].map(id => log.find(entry => entry.id === 1_002_000_000 + id)?.attr);
	// The same `triggeringUpdateId` in both entries shows that the request joined the renewal of
	// the timer and started none.
	expect(skipped).toMatchObject({ triggeringUpdateId: started?.triggeringUpdateId });

	const next = createPlugin({ serializedState: await plugin.serialize() });
	await next.ask();
	// The next plugin has to discover the provider anew, but the stored refresh token spares the
	// user another sign-in.
	expect(provider.requests.slice(5)).toEqual(['discovery', 'refresh_token']);
});

test('with a provider that keeps to the standard the user stays signed in, also in two windows', async () => {
	const certified = await startCertifiedProvider(200);
	onTestFinished(() => certified.close());
	const options = { openBrowser: ({ url }: { url: string }) => certified.browse(url) };
	const first = createPlugin(options, certified);
	await first.ask();
	expect(certified.prompts).toEqual(['']);
	// The tokens can't be renewed, so the next sign-in asks the user for it.
	await first.ask();
	expect(certified.prompts).toEqual(['', 'consent']);

	let stored = await first.plugin.serialize();
	let last: Promise<unknown> = Promise.resolve();
	const renewAlone: OIDCPluginOptions['renewAlone'] = async renew => {
		// `last` is the end of a queue: each renewal begins when the one before has settled, and
		// reads `stored` only then. Without the queue both windows could send the same refresh
		// token.
		const renewed = last.then(async () => {
			stored = (await renew(stored)) ?? stored;
		});
		// A failed renewal mustn't block those after it, so the queue swallows the error, while
		// `renewed` still hands it to its own caller.
		last = renewed.catch(() => {});
		await renewed;
	};
	// Both windows start from the same stored tokens, so each has to notice when the other has
	// used up the refresh token.
	const windows = [1, 2].map(() => createPlugin({ ...options, renewAlone, serializedState: stored }, certified));
	for (let round = 1; round <= 3; round++) {
		const tokens = await Promise.all(windows.map(({ ask }) => ask()));
		expect(await Promise.all(tokens.map(({ accessToken }) => certified.userOf(accessToken)))).toEqual(['ann', 'ann']);
	}
	expect(certified.renewals()).toBeGreaterThanOrEqual(3);
	// Still the two prompts from before the windows opened: no round needed the user.
	expect(certified.prompts).toHaveLength(2);
});

test('tokens that another window has renewed are taken over', async () => {
	provider.lifetime = 100;
	const { plugin, ask } = createPlugin();
	await ask();
	// Taken before the second `ask`, so this state holds the short-lived tokens that the first
	// plugin then replaces.
	const serializedState = await plugin.serialize();
	provider.lifetime = 3600;
	const token = await ask();
	provider.requests.length = 0;
	const store = vi.fn();
	const other = createPlugin({
		serializedState,
		// Hands the other plugin the newer state of the first one, as if it had been read from
		// shared storage.
		renewAlone: async renew => store(await renew(await plugin.serialize())),
	});
	expect(await other.ask()).toEqual(token);
	// `renew` gives undefined because the tokens were taken over and not renewed, so there is
	// nothing new to store.
	expect(store).toHaveBeenCalledExactlyOnceWith(undefined);
	expect(provider.requests).toEqual(['discovery']);
});

test('after its end a plugin neither gives nor renews tokens', async () => {
	provider.lifetime = 100;
	const { ask, plugin } = createPlugin();
	await ask();
	const stored = await plugin.serialize();
	let end = Promise.resolve();
	provider.answer = (_, fields) => {
		// The first token lasts too briefly, so the next `ask` renews it, and the plugin is
		// destroyed while the provider is answering. The tokens of that answer must be dropped.
		end = plugin.destroy();
		return fields;
	};
	await expect(ask()).rejects.toThrow('destroyed');
	await end;
	// What was stored stays readable after the end, and is the same as before the interrupted
	// renewal.
	expect(await plugin.serialize()).toBe(stored);
	await expect(ask()).rejects.toMatchObject({ codeName: 'VeltoDBOIDCPluginInstanceDestroyed' });
	expect(messages()).not.toContain('Token refresh attempt succeeded');
});

test('all tokens are for one user', async () => {
	provider.answer = (_, { refresh_token, ...fields }) => fields;
	const { ask } = createPlugin();
	// The provider gave no refresh token, yet the result has a `refreshToken`: it is the plugin's
	// name for the token set, not the provider's secret.
	const { refreshToken } = await ask();
	provider.user = 'bob';
	await expect(ask({ refreshToken })).rejects.toThrow(`Unexpected 'sub' field in id token: Expected "ann", saw "bob"`);
	provider.user = 'ann';
	expect(provider.userOf((await ask()).accessToken)).toBe('ann');
	await ask({ username: 'bob' }); // has tokens of its own
	// Four calls, four sign-ins. The third needs its own because the refused token isn't given
	// again, even though the sign-in that should have replaced it failed.
	expect(messages().filter(message => message === 'Opening browser')).toHaveLength(4);
});

test('only an answer to this sign-in counts', async () => {
	let localUrl = '';
	const { ask } = createPlugin({
		// Only notes the address, so that the test can play the browser step by step.
		openBrowser: async ({ url }) => {
			localUrl = url;
		},
	});
	const asked = ask();
	// The rejection is checked much later, and without a handler until then it would count as
	// unhandled.
	asked.catch(() => {});
	await vi.waitFor(() => expect(localUrl).toMatch(/\/redirect\/[0-9a-f]{32}$/));
	const { headers, status } = await fetch(localUrl, { redirect: 'manual' });
	const state = new URL(headers.get('location') ?? '').searchParams.get('state');
	const callback = new URL('/redirect', localUrl).href;
	const visit = async (url: string, options: RequestInit = {}) => {
		const response = await fetch(url, { redirect: 'manual', ...options });
		return [response.status, await response.text()];
	};
	expect(status).toBe(307);
	expect(await visit(`${callback}?code=a&state=wrong`)).toEqual([
		403,
		'Authentication failed!\nError: state_mismatch\nDetails: \n',
	]);
	// Without the right state even an error is just refused: the sign-in goes on, as the steps
	// below need.
	expect((await visit(`${callback}?error=access_denied`))[0]).toBe(403);
	expect((await visit(callback, { method: 'POST' }))[0]).toBe(405);
	const { origin } = new URL(localUrl);
	// None of these is known yet: "/success/a" counts only after a callback was accepted,
	// "/redirect/a" has no such id, and the leading slashes of the last are folded into one, so
	// its host becomes part of the path.
	for (const path of ['/success/a', '/redirect/a', '/?code=a', `//other.example/redirect?code=a&state=${state}`]) {
		expect(await visit(`${origin}${path}`)).toEqual([404, 'Not found']);
	}
	const fields = { state: state ?? '', code: 'a' };
	expect((await visit(callback, { method: 'POST', body: new URLSearchParams(fields) }))[0]).toBe(303);
	const json = { method: 'POST', body: JSON.stringify(fields), headers: { 'Content-Type': 'application/json' } };
	// The JSON holds the same fields in the same order as the form, so both give the same callback
	// address, and the repetition is accepted. Redirects aren't followed, so the success page
	// doesn't end the sign-in.
	expect((await visit(callback, json))[0]).toBe(303);
	expect((await visit(callback, { ...json, method: 'PUT' }))[0]).toBe(405);
	// The right state with a different query counts as a second, conflicting answer, and this one
	// does end the sign-in.
	expect((await visit(`${callback}?code=a&state=${state}&more`))[0]).toBe(409);
	await expect(asked).rejects.toThrow('already_received_code: A different authentication code');
	await expect(fetch(callback)).rejects.toThrow();
	expect(log.find(({ msg }) => msg === 'Unknown URL accessed')?.attr).toEqual({ method: 'GET', path: '/success/a' });
	expect(JSON.stringify(log)).not.toContain(state);
});

test('nobody else on the machine signs in in the user’s place: the address that leads there is for one browser', async () => {
	const seen: Response[] = [];
	const { ask } = createPlugin({
		openBrowser: async ({ url }) => {
			const visit = async (cookie = '') => seen.push(await fetch(url, { redirect: 'manual', headers: { cookie } }));
			await visit();
			const [cookie = '', ...attributes] = seen[0]?.headers.get('set-cookie')?.split('; ') ?? [];
			expect(attributes).toEqual([`Path=${new URL(url).pathname}`, 'HttpOnly', 'SameSite=Lax']);
			await visit(`other=1; ${cookie}`); // a slow page that is loaded again
			await visit();
		},
	});
	await expect(ask()).rejects.toThrow('was opened twice, perhaps by somebody else');
	// The plugin's rejection and the last fetch settle independently, so the third response may
	// still be on its way.
	await vi.waitFor(() => expect(seen.map(({ status }) => status)).toEqual([307, 307, 409]));
	expect(seen.map(({ headers }) => headers.get('location'))).toEqual([expect.any(String), expect.any(String), null]);
});

test.each(['127.0.0.1', '::1'])('no browser is opened while somebody else listens at %s', async address => {
	const stranger = createServer();
	onTestFinished(() => void stranger.close());
	await once(stranger.listen(0, address), 'listening');
	const { port } = stranger.address() as AddressInfo;
	const openBrowser = vi.fn(browse);
	// With a fixed port the server doesn't try another one. One taken loopback address is enough
	// to fail, before the browser is opened.
	const { ask } = createPlugin({ openBrowser, redirectURI: `http://localhost:${port}/redirect` });
	await expect(ask()).rejects.toThrow('EADDRINUSE');
	expect(openBrowser).not.toHaveBeenCalled();
});

// In each row the browser way breaks down before the provider has answered, so the sign-in may
// still succeed by code. In the first, the shell takes everything after "#" for a comment, the
// address included.
test.each<[string, OIDCPluginOptions]>([
	['the browser command fails', { openBrowser: { command: 'exit 3 #' } }],
	['the browser does not come', { openBrowser: async () => {}, openBrowserTimeout: 1 }],
	['there is no browser', { openBrowser: false }],
	['nobody knows how to open the browser', { openBrowser: {} as never }],
	['nothing can listen', { redirectURI: 'http://192.0.2.1/redirect' }],
])('a code signs the user in when %s', async (_, options) => {
	const notifyDeviceFlow = vi.fn();
	const { ask } = createPlugin({ ...options, allowedFlows: ['device-auth', 'auth-code'], notifyDeviceFlow });
	expect(provider.userOf((await ask()).accessToken)).toBe('ann');
	const verificationUrl = `${provider.issuer}/activate`;
	expect(notifyDeviceFlow).toHaveBeenCalledExactlyOnceWith({ userCode: 'ABCD-EFGH', verificationUrl });
});

test('a sign-in by code that is given up ends at once', async () => {
	vi.useFakeTimers({ toFake: ['setTimeout'] }); // no pause between two questions ends
	// Only discovery and the device request are allowed. A question for the token would mean that
	// the pause had ended.
	provider.answer = (request, fields) =>
		request === 'device' ? { ...fields, interval: 5 } : request === 'discovery' ? fields : expect.unreachable();
	const stop = new AbortController();
	// `setImmediate` puts the abort after the return of this callback, so it meets a sign-in that
	// is already waiting.
	const notifyDeviceFlow = () => void setImmediate(() => stop.abort(new Error('no longer wanted')));
	const { ask } = createPlugin({ allowedFlows: ['device-auth'], notifyDeviceFlow });
	await expect(ask({ timeoutContext: stop.signal })).rejects.toThrow('no longer wanted');
});

test('failures say what the identity provider said, and leave nothing listening', async () => {
	const allowedFlows = ['auth-code', 'device-auth'] as const;
	const { ask } = createPlugin({ allowedFlows, notifyDeviceFlow: () => expect.unreachable() });
	provider.user = undefined;
	// The provider has answered here, so the plugin doesn't go on to "device-auth", and
	// `notifyDeviceFlow` would fail the test if it did.
	await expect(ask()).rejects.toThrow('access_denied: Nobody is there');
	provider.user = 'ann';
	provider.answer = () => ({ error: 'invalid_client', error_description: 'expired' });
	await expect(ask()).rejects.toMatchObject({
		codeName: 'VeltoDBOIDCHTTPResponseError',
		message: expect.stringMatching(/: caused by HTTP response 400 \(Bad Request\): expired$/),
	});
	// To a clock that is ahead, the token is over before it begins.
	provider.lifetime = -100;
	provider.answer = (_, fields) => ({ ...fields, expires_in: 3600 });
	await expect(ask()).rejects.toThrow('Is the clock of this computer right?');
	provider.answer = () => ({});
	await expect(ask()).rejects.toThrow(/^The identity provider's answer can't be used: /);
	const gone = await startIdentityProvider();
	await gone.close();
	const { ask: askAbsent } = createPlugin({}, gone);
	await expect(askAbsent()).rejects.toThrow('ECONNREFUSED');
	const { ask: askNobody } = createPlugin({ openBrowser: false });
	await expect(askNobody()).rejects.toThrow('Could not retrieve valid access token');

	let localUrl = '';
	const stop = new AbortController();
	provider.answer = (_, fields) => fields;
	const openBrowser = async ({ url }: { url: string }) => {
		localUrl = url;
		// Aborts when the server is already listening, to show that it is closed on this path too.
		stop.abort(new Error('no longer wanted'));
	};
	const { ask: askInVain } = createPlugin({ openBrowser, signal: stop.signal, allowedFlows });
	await expect(askInVain()).rejects.toThrow('no longer wanted');
	await expect(fetch(localUrl)).rejects.toThrow();
	const failures = messages().filter(message => message === 'Authentication failed').length;
	await expect(askInVain()).rejects.toThrow('no longer wanted');
	// The signal is aborted already, so this call is turned down without being logged as another
	// failed attempt.
	expect(messages().filter(message => message === 'Authentication failed')).toHaveLength(failures);
});

test('stored tokens that can’t be read are left, and not quoted', async () => {
	const secret = 'access-secret';
	// Makes the check after each test look for this text too, since a parser's message could quote
	// it.
	provider.secrets.add(secret);
	const store = (text: string) => Buffer.from(text).toString('base64');
	for (const [serializedState, message] of [
		[store(`${secret}{}`), 'Stored OIDC data could not be deserialized: it is not valid JSON'],
		[store('{"oidcPluginStateVersion":2}'), 'because of a version mismatch (got 2, expected 1)'],
		[store('{}'), 'because of a version mismatch (got undefined, expected 1)'],
		[store('{"oidcPluginStateVersion":1,"state":[["a",{}]]}'), 'Cannot read'],
	]) {
		const { ask } = createPlugin({ serializedState });
		expect(log.at(-1)).toMatchObject({
			id: 1_002_000_020,
			attr: { error: expect.stringContaining(message as string) },
		});
		// By default unreadable state only costs the stored tokens, and the plugin signs in anew.
		await ask();
		expect(() => createPlugin({ serializedState, throwOnIncompatibleSerializedState: true })).toThrow(message);
	}
});

test.each([
	[{ version: 2 }, 'unknown version 2'],
	[{ idpInfo: undefined }, 'No IdP information provided'],
	[
		{ idpInfo: { issuer: 'http://localhost.evil.example', clientId: 'a' } },
		/^Need to specify https: .*\(validating: issuer\)$/,
	],
	[{ idpInfo: { issuer: 'ftp://127.0.0.1', clientId: 'a' } }, "Unknown protocol 'ftp:'"],
	[{ idpInfo: { issuer: 'https://idp.example', clientId: '' } }, 'No clientId passed'],
])('a server may not ask with %j', async (params, message) => {
	await expect(createPlugin().ask(params)).rejects.toThrow(message);
	// Each of these is turned down before the provider is contacted.
	expect(provider.requests).toEqual([]);
});
