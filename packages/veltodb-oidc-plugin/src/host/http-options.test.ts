/*
 * Runs `fetchWithHttpOptions` against a local HTTPS server whose certificate comes from an
 * authority made for the test. The server echoes what it received, so one answer shows how method,
 * headers and body were sent.
 */
import { once } from 'node:events';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { createAuthority } from '@gannet/test-deployment/host';
import { expect, test } from 'vitest';
import { fetchWithHttpOptions } from './http-options';

test('an identity provider with certificates of its own', async () => {
	const authority = createAuthority();
	const server = createServer(authority.issue('localhost', ['localhost']), async (request, response) => {
		const { method, headers } = request;
		response.writeHead(400, { 'Retry-After': '7' });
		response.end([method, headers['content-type'], headers.tenant, await text(request)].join());
	});
	await once(server.listen(0, 'localhost'), 'listening');
	const url = `https://localhost:${(server.address() as AddressInfo).port}/`;
	// The body is sent as `a=b+c`, and the explicit content type must survive.
	const request = { method: 'POST', body: new URLSearchParams({ a: 'b c' }), headers: { 'content-type': 'a/b' } };
	const options = { ca: authority.certificate, headers: { tenant: 'one' } };

	// `tenant` stands only in the options, so its echo shows that both sets of headers are merged.
	const response = await fetchWithHttpOptions(url, request, options);
	expect(response).toMatchObject({ status: 400, statusText: 'Bad Request' });
	expect(response.headers.get('retry-after')).toBe('7');
	expect(await response.text()).toBe('POST,a/b,one,a=b+c');
	// Without `ca` the same server must be refused.
	await expect(fetchWithHttpOptions(url, request, {})).rejects.toThrow('certificate');
	await new Promise(resolve => server.close(resolve)); // no connection is left
});
