/*
 * Runs the page server on a local port and talks to it with raw HTTP requests, so that each test
 * sets host, cookie and origin itself. `start` serves either built pages from a temporary folder
 * or files passed in, with callbacks that answer by window number and note the sockets they get.
 * `send` prepares a request, and nothing arrives until `finish` ends it and gathers the answer.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { type ClientRequest, createServer, type IncomingMessage, request } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { WindowBoot } from '../protocol';
import { openBuiltPages, openDevelopmentPages } from './page-files';
import { startPageServer } from './page-server';

/**
 * Call it only while a test runs, since `onTestFinished` removes the folder of that test.
 */
function buildPages() {
	const pages = mkdtempSync(join(tmpdir(), 'gannet-pages-'));
	onTestFinished(() => rmSync(pages, { recursive: true }));
	writeFileSync(join(pages, 'index.html'), '<script type="application/json" id="boot">null</script>');
	writeFileSync(join(pages, 'code.js'), 'run()');
	return openBuiltPages(pages);
}

async function start(files = buildPages()) {
	const sockets: string[] = [];
	const { port, cookie } = await startPageServer({
		getFiles: () => files,
		getOutsideAccess: () => undefined,
		// Window 2 gets its cookie in time, window 3 doesn't, and for others such as 1 the answer
		// is undefined: the tests expect a redirect, an explanation and a 403.
		waitForCookie: async windowId => ({ 2: true, 3: false })[windowId],
		// The label would end the script element early if it were written into the document as it
		// is.
		loadDocument: async windowId =>
			windowId === 1 ? ({ windowId, menu: [{ label: '</script>' }] } as WindowBoot) : undefined,
		acceptSocket(path, _, _request, socket) {
			sockets.push(path);
			socket.end('HTTP/1.1 101 Switching Protocols\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n');
		},
	});
	const ours = { host: 'gannet.localhost', cookie: `${cookie.name}=${cookie.value}` };
	const send = (path: string, headers: Record<string, string | undefined>) =>
		request({ port, host: '127.0.0.1', path, headers });
	return { ours, send, sockets };
}

const finish = (sent: ClientRequest) =>
	new Promise<{ status?: number; text: string; headers: IncomingMessage['headers'] }>((resolve, reject) => {
		// Node reports a 101 as `upgrade` and not as `response`, so both have to settle the
		// promise.
		sent.on('error', reject).on('upgrade', ({ statusCode: status, headers }) => resolve({ status, headers, text: '' }));
		sent.on('response', async response => {
			let text = '';
			for await (const part of response) text += part;
			resolve({ status: response.statusCode, text, headers: response.headers });
		});
		sent.end();
	});

test('our browser gets its pages, with the boot record as mere data', async () => {
	const { send, ours } = await start();
	const page = await finish(send('/?1', ours));
	expect(page.headers['content-security-policy']).toContain("default-src 'self'");
	// `[^<]*` matches only if the label's "<" has been escaped. Otherwise `record` stays empty and
	// `JSON.parse` throws.
	const [, record = ''] = /^<script type="application\/json" id="boot">([^<]*)<\/script>$/.exec(page.text) ?? [];
	expect(JSON.parse(record)).toEqual({ windowId: 1, menu: [{ label: '</script>' }] });
	expect(await finish(send('/code.js', ours))).toMatchObject({ status: 200, text: 'run()' });
	// A window without a record, an unknown file, the bare document and a path that climbs out all
	// give an empty text.
	for (const path of ['/?9', '/other.js', '/index.html', '/%2e%2e/%2e%2e/etc/passwd'])
		expect((await finish(send(path, ours))).text).toBe('');
	expect(await finish(send('/?2', { host: ours.host }))).toMatchObject({ status: 307, headers: { location: '/?2' } });
	const explanation = await finish(send('/?3', { host: ours.host }));
	expect(explanation).toMatchObject({ status: 200, text: expect.stringMatching(/CHROMIUM_PATH/) });
	expect(explanation.text).not.toMatch(/<script|windowId/);
});

test('a stranger gets nothing, whatever else is right', async () => {
	const { send, ours, sockets } = await start();
	// Each one differs from `ours` in one thing: no cookie, a wrong cookie, or a wrong host with
	// the right cookie.
	const strangers = [
		{ host: ours.host },
		{ host: ours.host, cookie: 'gannet=0' },
		{ ...ours, host: 'evil.example' },
		{ ...ours, host: '127.0.0.1' },
	];
	for (const headers of strangers)
		for (const path of ['/?1', '/code.js', '//'])
			expect(await finish(send(path, headers))).toMatchObject({ status: 403, text: '' });

	const upgrade = { connection: 'Upgrade', upgrade: 'websocket' };
	const origin = 'http://gannet.localhost';
	// Sockets need the origin too: strangers fail with the right one, and the right cookie fails
	// with a foreign origin or none.
	for (const headers of [
		...strangers.map(headers => ({ ...headers, origin })),
		{ ...ours, origin: 'http://evil.example' },
		ours,
	])
		expect((await finish(send('/host?1', { ...upgrade, ...headers }))).status).toBe(403);
	// A 403 alone wouldn't show that `acceptSocket` was never called.
	expect(sockets).toEqual([]);
	expect((await finish(send('/host?1', { ...upgrade, ...ours, origin }))).status).toBe(101);
	expect(sockets).toEqual(['/host']);
});

test('a development server on this machine gives the pages, but never learns the secret', async () => {
	const document = '<script type="application/json" id="boot">null</script>';
	const server = createServer(({ url, headers }, response) => {
		// Echoes the address and cookie it was sent, so the test sees what was passed on.
		response.end(url === '/' ? document : JSON.stringify([url, headers.cookie ?? 'no cookie']));
	});
	server.on('upgrade', ({ url, headers }, socket) => {
		// A missing cookie is written as the text "undefined", which the test looks for below.
		socket.end(`HTTP/1.1 101 ${url}\r\nConnection: Upgrade\r\nUpgrade: x\r\nCookies: ${headers.cookie}\r\n\r\n`);
	});
	await once(server.listen(0, '127.0.0.1'), 'listening');
	onTestFinished(() => void server.close());
	const { port } = server.address() as AddressInfo;
	const { send, ours, sockets } = await start(openDevelopmentPages(`http://127.0.0.1:${port}/`));
	expect((await finish(send('/?1', ours))).text).toContain('"windowId":1');
	expect(JSON.parse((await finish(send('/code.tsx?v=1', ours))).text)).toEqual(['/code.tsx?v=1', 'no cookie']);
	const upgrade = { connection: 'Upgrade', upgrade: 'x', origin: 'http://gannet.localhost' };
	// This socket belongs to the development server, so it is passed on with its query and never
	// reaches `acceptSocket`.
	expect(await finish(send('/?token', { ...ours, ...upgrade }))).toMatchObject({ headers: { cookies: 'undefined' } });
	expect(sockets).toEqual([]);
	expect(() => openDevelopmentPages('http://pages.example/')).toThrow('only from a server on this machine');
});

test('a page that can’t be made is answered all the same, or the browser would ask on and on', async () => {
	const readDocument = async () => {
		throw new Error('No pages here');
	};
	// Only the document fails here; the other files are still answered from the built pages.
	const { send, ours } = await start({ ...buildPages(), readDocument });
	expect(await finish(send('/?1', ours))).toMatchObject({ status: 500, text: 'No pages here' });
});
