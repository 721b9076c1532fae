import { once } from 'node:events';
import { createReadStream, mkdtempSync, rmSync } from 'node:fs';
import http, { type IncomingMessage, type ServerResponse } from 'node:http';
import https from 'node:https';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { setImmediate, setTimeout } from 'node:timers/promises';
import type { TLSSocket } from 'node:tls';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { setApplicationFacts } from '@gannet/gannet-utils';
import { createAuthority, type HttpProxy, startHttpProxy, startSSHServer } from '@gannet/test-deployment/host';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { ProxyOptions } from '../proxy-options';
import { createFetch, resetSystemCACache, useSystemCertificatesOf } from './index';
import { readSystemCertificates } from './system-certificates';

const authority = createAuthority();
const servers = {
	http: http.createServer(answer),
	https: https.createServer(authority.issue('localhost', ['localhost']), answer),
};
const addressOf = (scheme: keyof typeof servers) =>
	`${scheme}://localhost:${(servers[scheme].address() as AddressInfo).port}`;
let proxy: HttpProxy;

/** Tells what was asked, or leads to the address after "to=". */
async function answer(request: IncomingMessage, response: ServerResponse) {
	const { method, url = '', headers } = request;
	const [, status, target] = /^\/(\d+)\?to=(.*)/.exec(url) ?? [];
	if (status && target) return response.writeHead(Number(status), { location: target }).end();
	const { authorization } = headers;
	response.setHeader('set-cookie', ['a=1', 'b=2']);
	response.end(JSON.stringify({ method, url, authorization, body: await text(request) }));
}

beforeAll(async () => {
	proxy = await startHttpProxy();
	await Promise.all(Object.values(servers).map(server => once(server.listen(0, 'localhost'), 'listening')));
});
afterAll(async () => {
	await proxy.close();
	for (const server of Object.values(servers)) server.close();
});
beforeEach(() => {
	proxy.requests.length = 0;
});

const fetchWith = (options: ProxyOptions = {}) => createFetch({ ca: authority.certificate, ...options });

test('plain requests are forwarded by the proxy, others go through it', async () => {
	const fetch = fetchWith({ proxy: proxy.url });
	const { host } = new URL(addressOf('https'));
	const post = { method: 'POST', body: 'héllo' };
	expect(await (await fetch(`${addressOf('http')}/a?b`)).json()).toMatchObject({ method: 'GET', url: '/a?b' });
	expect(await (await fetch(`https://${host}/`, post)).json()).toMatchObject(post);
	expect(proxy.requests).toEqual([`GET ${addressOf('http')}/a?b`, `CONNECT ${host}`]);

	await fetch(`https://${host}/`, { agent: new https.Agent({ ca: authority.certificate }) });
	await fetchWith({ proxy: proxy.url, noProxyHosts: 'localhost' })(`https://${host}/`);
	expect(proxy.requests).toHaveLength(2);
	fetch.agent.destroy();
	await expect(fetch(`https://${host}/`)).rejects.toThrow('Disconnected');
});

test('a request gets no connection before the server has shown who it is', async () => {
	const fetch = fetchWith({ proxy: proxy.url });
	const { agent } = fetch;
	const connect = agent.connect.bind(agent);
	const finished: (Buffer | undefined)[] = [];
	agent.connect = async (...args) => {
		const connection = await connect(...args);
		finished.push((connection as TLSSocket).getFinished());
		return connection;
	};
	await fetch(`https://${new URL(addressOf('https')).host}/`);
	expect(finished).toEqual([expect.any(Buffer)]);
});

test('answers are as those of the global fetch', async () => {
	const response = await fetchWith()(addressOf('https'), { method: 'HEAD' });
	expect(response).toMatchObject({ status: 200, statusText: 'OK', body: null });
	expect(response.headers.getSetCookie()).toEqual(['a=1', 'b=2']);
	const signal = AbortSignal.abort(new Error('no longer wanted'));
	await expect(fetchWith()(addressOf('https'), { signal })).rejects.toThrow();
	await expect(createFetch({})(addressOf('https'))).rejects.toThrow('certificate');
});

test('a server that never answers holds nobody back', async () => {
	const silent = createServer(socket => socket.unref().on('error', () => {}));
	await once(silent.listen(0, 'localhost'), 'listening');
	const fetch = fetchWith();
	for (const scheme of ['http', 'https']) {
		const url = `${scheme}://localhost:${(silent.address() as AddressInfo).port}`;
		await expect(fetch(url, { signal: AbortSignal.timeout(50) })).rejects.toMatchObject({ name: 'TimeoutError' });
	}
	fetch.agent.destroy();
	silent.close();
});

test('a script server that falls silent holds up only those who ask at that time', async () => {
	let isSilent = true;
	const scripts = http.createServer((_, response) => {
		if (!isSilent) response.end('function FindProxyForURL() { return "DIRECT"; }');
	});
	await once(scripts.listen(0, 'localhost'), 'listening');
	onTestFinished(() => {
		scripts.closeAllConnections();
		scripts.close();
	});
	const fetch = fetchWith({ proxy: `pac+http://localhost:${(scripts.address() as AddressInfo).port}/` });
	onTestFinished(() => fetch.agent.destroy());
	const limit = vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(AbortSignal.timeout(50));
	await expect(fetch(addressOf('http'))).rejects.toThrow('gave no answer within 10 seconds');
	limit.mockRestore();
	isSilent = false;
	expect((await fetch(addressOf('http'))).status).toBe(200);
});

const greedy = 'const all = []; while (true) all.push(new Array(1e5).fill(1));';

test.each([
	['goes on allocating memory', `data:,${encodeURIComponent(greedy)}`, 'gave no answer within 10 seconds'],
	['is a device without an end', 'file:///dev/zero', 'The proxy script is longer than 10 MB'],
	['comes from a server without an end', 'http://localhost:', 'The proxy script is longer than 10 MB'],
])('a proxy script that %s is given up, and disturbs nobody meanwhile', async (_, address, message) => {
	const endless = http.createServer((_, response) => void createReadStream('/dev/zero').pipe(response));
	await once(endless.listen(0, 'localhost'), 'listening');
	onTestFinished(() => void endless.close());
	const { port } = endless.address() as AddressInfo;
	const fetch = fetchWith({ proxy: `pac+${address.replace(/:$/, `:${port}/`)}` });
	onTestFinished(() => fetch.agent.destroy());
	const limit = new AbortController();
	const setLimit = vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(limit.signal);
	onTestFinished(() => setLimit.mockRestore());
	const refused = expect(fetch(addressOf('http'))).rejects.toThrow(message);
	await vi.waitFor(() => expect(setLimit).toHaveBeenCalled());
	expect((await fetchWith()(addressOf('http'))).status).toBe(200);
	if (message.includes('no answer')) limit.abort();
	await refused;
});

test('a proxy script learns of encrypted requests only where they go', async () => {
	// It sends whoever asks for anything else to a proxy that isn't there.
	const choose = (address: string) =>
		`function FindProxyForURL(url) { return url === ${JSON.stringify(address)} ? 'direct' : 'proxy localhost:1'; }`;
	for (const [scheme, path] of [
		['https', '/'],
		['http', '/secret?token=1'],
	] as const) {
		const address = addressOf(scheme);
		const fetch = fetchWith({ proxy: `pac+data:,${encodeURIComponent(choose(new URL(path, address).href))}` });
		expect((await fetch(new URL('/secret?token=1', address))).status).toBe(200);
		fetch.agent.destroy();
	}
	const astray = fetchWith({ proxy: `pac+data:,${encodeURIComponent(choose(''))}` });
	await expect(astray(addressOf('http'))).rejects.toThrow('ECONNREFUSED');
	astray.agent.destroy();
});

test('only connections with TLS wait for the system’s certificates', async () => {
	let release = (_: string[]) => {};
	const reading = new Promise<string[]>(resolve => (release = resolve));
	useSystemCertificatesOf({ invoke: () => reading });
	resetSystemCACache();
	onTestFinished(() => useSystemCertificatesOf({ invoke: readSystemCertificates }));

	const fetch = fetchWith({ proxy: proxy.url });
	expect((await fetch(addressOf('http'))).status).toBe(200);
	const connection = await fetch.agent.openConnection('localhost', (servers.http.address() as AddressInfo).port);
	connection.destroy();
	const answered = fetch(addressOf('https')).then(({ status }) => status);
	expect(await Promise.race([answered, setTimeout(50, 'waits')])).toBe('waits');
	release([]);
	expect(await answered).toBe(200);
	fetch.agent.destroy();
});

test('an abort also ends an answer that has begun, whatever memory has been freed since', async () => {
	const server = http.createServer((_, response) => void response.write('{'));
	await once(server.listen(0, 'localhost'), 'listening');
	const controller = new AbortController();
	const fetch = fetchWith();
	const url = `http://localhost:${(server.address() as AddressInfo).port}`;
	const response = await fetch(url, { signal: controller.signal });
	setFlagsFromString('--expose_gc');
	for (const _ of [1, 2]) {
		runInNewContext('gc')();
		await setImmediate();
	}
	controller.abort();
	await expect(response.text()).rejects.toMatchObject({ name: 'AbortError' });
	fetch.agent.destroy();
	server.close();
});

test('a connection that breaks in the middle of an answer ends the answer alone', async () => {
	const server = http.createServer((_, response) => void response.write('{'));
	const sockets: Socket[] = [];
	server.on('connection', socket => sockets.push(socket));
	await once(server.listen(0, 'localhost'), 'listening');
	const response = await fetchWith()(`http://localhost:${(server.address() as AddressInfo).port}`);
	sockets[0]?.resetAndDestroy();
	await expect(response.text()).rejects.toThrow();
	server.close();
});

test('follows redirects, but takes no password to another server', async () => {
	const fetch = fetchWith();
	const options = { method: 'POST', body: 'text', headers: { authorization: 'Basic YQ==' } };
	const ask = async (path: string, changes = {}) =>
		(await fetch(`${addressOf('http')}${path}`, { ...options, ...changes })).json();
	expect(await ask('/302?to=/x')).toEqual({ method: 'GET', url: '/x', authorization: 'Basic YQ==', body: '' });
	expect(await ask(`/307?to=${addressOf('https')}/x`)).toEqual({ method: 'POST', url: '/x', body: 'text' });
	await expect(ask('/302?to=/x', { redirect: 'error' })).rejects.toThrow('leads elsewhere');
	expect(await fetch(`${addressOf('http')}/302?to=/x`, { redirect: 'manual' })).toMatchObject({ status: 302 });
});

test('requests go through an SSH server, too', async () => {
	const storagePath = mkdtempSync(join(tmpdir(), 'fetch-'));
	setApplicationFacts({ storagePath });
	const { username, port, identityKeyFile, identityKeyPassphrase, close, connectionCount } = await startSSHServer();
	const fetch = fetchWith({
		proxy: `ssh://${username}@127.0.0.1:${port}`,
		sshOptions: { identityKeyFile, identityKeyPassphrase },
		noProxyHosts: '*',
	});
	for (const scheme of ['http', 'https'] as const) {
		expect(await (await fetch(`${addressOf(scheme)}/a`)).json()).toMatchObject({ url: '/a' });
	}
	const { port: webPort } = servers.http.address() as AddressInfo;
	const request = http.get({ host: 'localhost', port: webPort, agent: fetch.agent, timeout: 10_000 });
	const [response] = await once(request, 'response');
	expect(await text(response)).toContain('GET');
	expect(connectionCount()).toBe(1);
	fetch.agent.destroy();
	await close();
	setApplicationFacts({});
	rmSync(storagePath, { recursive: true });
});

test('an unknown kind of proxy is refused, and its password not repeated', async () => {
	const fetch = fetchWith({ proxy: 'gopher://ann:secret@proxy' });
	await expect(fetch(addressOf('http'))).rejects.toThrow(
		'Unsupported protocol for proxy URL: gopher://ann:(credential)@proxy',
	);
});
