/*
 * Checks what passes between a page and a cloud service when the main process makes the request in
 * the page's place. `start` calls the setup with a fake `fetch`, and takes out the `answer`
 * function that the setup leaves in `runtime.outsideAccess`. The tests give it requests as a page
 * would make them, and look at the headers that `fetch` received and at the response that the page
 * gets.
 */
import type { OutsideAccess } from '@gannet/desktop-runtime/main';
import { signedRequestHeader } from '@gannet/skyloft-service';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { MainApplication } from './application';
import { setupCloudRequests } from './cloud-requests';

function start(networkTraffic = true, getAccessToken = async (_?: { refused?: string }) => 'token') {
	// The service allows another origin than the page's, so the page could read nothing if these
	// headers came through unchanged.
	const headers = { 'Access-Control-Allow-Origin': 'https://cloud.example', 'Access-Control-Max-Age': '5', etag: 'x' };
	// Sends the request's body back with status 404, which shows that both body and status pass
	// through.
	const fetch = vi.fn(async (_: string, options: RequestInit) => new Response(options.body, { status: 404, headers }));
	const runtime: { outsideAccess?: OutsideAccess } = {};
	const preferences = { getPreferences: () => ({ networkTraffic, skyloftServiceBackendPreset: 'skyloft' }) };
	setupCloudRequests({ runtime, preferences, httpClient: { fetch } } as unknown as MainApplication, getAccessToken);
	return { fetch, answer: (runtime.outsideAccess as OutsideAccess).answer };
}

const url = 'https://cloud.veltodb.example/a';
const headers = { Origin: 'http://gannet.localhost', 'Sec-Fetch-Mode': 'cors', Authorization: 'Bearer x' };

test('a service hears nothing of the page, and the page may read the answer', async () => {
	const { fetch, answer } = start();
	const response = await answer(new Request(url, { method: 'POST', headers, body: 'text' }));
	const sent = fetch.mock.lastCall?.[1].headers as Headers;
	// `Origin` and `Sec-Fetch-Mode` are gone. The content type comes from the text body.
	expect([...sent.keys()]).toEqual(['authorization', 'content-type']);
	expect([response.status, await response.text()]).toEqual([404, 'text']);
	expect(Object.fromEntries(response.headers)).toMatchObject({
		'access-control-allow-origin': '*',
		'access-control-allow-credentials': 'true',
		etag: 'x',
	});
	expect(response.headers.has('access-control-max-age')).toBe(false);
	// The fake service would answer 404, so 200 shows that the preflight request doesn't get the
	// service's status.
	expect((await answer(new Request(url, { method: 'OPTIONS', headers }))).status).toBe(200);
});

test('nothing is asked while network traffic is off', async () => {
	const { fetch, answer } = start(false);
	await expect(answer(new Request(url))).rejects.toThrow('switched off');
	expect(fetch).not.toHaveBeenCalled();
});

test('the user’s token is added for the cloud service alone', async () => {
	vi.stubEnv('GANNET_SKYLOFT_CLOUD_BASE_URL_OVERRIDE', 'https://clusters.example');
	onTestFinished(() => void vi.unstubAllEnvs());
	const { fetch, answer } = start();
	const marked = { [signedRequestHeader]: 'true' };
	// The same host without TLS gets no token, nor does another host. The mark itself is taken off
	// in each case.
	for (const [address, token] of [
		[url, 'Bearer token'],
		['https://clusters.example/nds', 'Bearer token'],
		[url.replace('https', 'http'), null],
		['https://gannet.veltodb.example/a', null],
	] as const) {
		await answer(new Request(address, { headers: marked }));
		const sent = fetch.mock.lastCall?.[1].headers as Headers;
		expect([sent.get('authorization'), sent.has(signedRequestHeader)]).toEqual([token, false]);
	}
});

test('a token that is refused is renewed, once', async () => {
	const getAccessToken = async ({ refused }: { refused?: string } = {}) => (refused ? `${refused}, renewed` : 'token');
	const { fetch, answer } = start(true, getAccessToken);
	const sent: unknown[] = [];
	fetch.mockImplementation(async (_, { headers, body }) => {
		// The body arrives whole both times, although the body of a request can be read just once.
		sent.push([(headers as Headers).get('authorization'), new TextDecoder().decode(body as ArrayBuffer)]);
		return new Response('', { status: 401 });
	});
	const options = { method: 'POST', headers: { [signedRequestHeader]: 'true' }, body: 'text' };
	// The second refusal goes to the page as it is, without a third attempt.
	expect((await answer(new Request(url, options))).status).toBe(401);
	expect(sent).toEqual([
		['Bearer token', 'text'],
		['Bearer token, renewed', 'text'],
	]);
});
