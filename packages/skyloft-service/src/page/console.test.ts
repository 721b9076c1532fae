/*
 * Checks how ConsoleService builds its addresses and what its fetch adds to a request or throws,
 * with one service shared by all tests. The global fetch is replaced by a spy wherever a request
 * is made, so nothing leaves the test. What the spy was last called with shows the headers that
 * would have been sent.
 */
import { createNoopLogger } from '@gannet/gannet-logging';
import { expect, test, vi } from 'vitest';
import { ConsoleService } from './console';

const preferences = {
	getPreferences: () => ({ networkTraffic: true, skyloftServiceBackendPreset: 'web-sandbox-skyloft' }) as never,
};
const service = new ConsoleService(preferences, createNoopLogger());

test('addresses lie at the origin of the page', () => {
	const cluster = { projectId: 'p1' } as never;
	// Each name is encoded by itself, so the slash in "a/b" becomes %2F and can't start another
	// path segment.
	const cloud = `${location.origin}/cloud-veltodb-com/groups/a%2Fb`;
	expect(service.cloudEndpoint('groups', 'a/b')).toBe(cloud);
	expect(service.regionalizedCloudEndpoint(cluster, 'groups', 'a/b')).toBe(cloud);
	// A leading slash is added where it is lacking, but an empty path stays empty and gives no
	// trailing slash.
	expect(['a b', '/a b', undefined].map(path => service.driverProxyEndpoint(path))).toEqual([
		'/ccs/a%20b',
		'/ccs/a%20b',
		'/ccs',
	]);
});

test('only what changes something proves where it comes from, and a caller may do so itself', async () => {
	const fetch = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => new Response());
	// The name is found in spite of its capitals. There is no tag for the time, hence the empty
	// string, not null, that a POST carries below.
	document.head.innerHTML += '<meta name="CSRF-Token" content="secret">';
	const send = async (request?: RequestInit) => {
		await service.fetch('/groups', request);
		const headers = new Headers(fetch.mock.lastCall?.[1]?.headers);
		return ['x-csrf-token', 'x-csrf-time'].map(name => headers.get(name));
	};
	expect(await send()).toEqual([null, null]);
	expect(await send({ method: 'head' })).toEqual([null, null]);
	expect(await send({ method: 'POST' })).toEqual(['secret', '']);
	// The caller's headers are set last and match in any case, so "own" replaces the token of the
	// page.
	expect(await send({ method: 'DELETE', headers: { 'X-CSRF-Token': 'own' } })).toEqual(['own', '']);
});

test('whoever can’t reach the service reads so, and whoever gives up doesn’t', async () => {
	const fetch = vi.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('Failed to fetch'));
	await expect(service.fetch('/groups')).rejects.toThrow('Skyloft could not be reached');
	const user = new AbortController();
	fetch.mockImplementation(async () => {
		// Aborting before the throw matters: the service looks at the signal to decide whether to
		// pass on the error or to wrap it.
		user.abort(new Error('given up'));
		throw user.signal.reason;
	});
	await expect(service.fetch('/groups', { signal: user.signal })).rejects.toThrow('given up');
});
