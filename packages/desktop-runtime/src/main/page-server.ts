import { randomBytes } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { extname, join, sep } from 'node:path';
import type { WindowBoot } from '../protocol';

const host = 'gannet.localhost';
/** The address of every page. Chromium is told to find it on the loopback interface, at whatever port is free. */
export const origin = `http://${host}`;

const policy = [
	"default-src 'self'",
	"style-src 'self' 'unsafe-inline'",
	"img-src 'self' data: blob:",
	"font-src 'self' data:",
	"object-src 'none'",
	"base-uri 'none'",
].join('; ');

const contentTypes: Record<string, string> = {
	'.html': 'text/html; charset=utf-8',
	'.js': 'text/javascript',
	'.css': 'text/css',
	'.json': 'application/json',
	'.svg': 'image/svg+xml',
	'.png': 'image/png',
	'.woff2': 'font/woff2',
	'.wasm': 'application/wasm',
};

interface Options {
	/** The folder of the built pages. */
	pages: string;
	/** Waits until the browser has its cookie; tells whether the window still needs its first document then. */
	waitForCookie(windowId: number): Promise<boolean>;
	/** What a window's document gets at each load; nothing for a window that doesn't exist. */
	loadDocument(windowId: number): Promise<WindowBoot | undefined>;
	/** Gets the sockets that pages open, by their path. */
	acceptSocket(path: string, windowId: number, request: IncomingMessage, socket: Socket, head: Buffer): void;
}

/** Serves the pages to our own browser alone: nobody else has the secret, a cookie that no script can read. */
export async function startPageServer({ pages, waitForCookie, loadDocument, acceptSocket }: Options) {
	const cookie = { name: 'gannet', value: randomBytes(32).toString('hex') };
	const files = new Set(
		readdirSync(pages, { recursive: true, withFileTypes: true })
			.filter(entry => entry.isFile())
			.map(entry => join(entry.parentPath, entry.name).slice(pages.length).replaceAll(sep, '/')),
	);
	files.delete('/index.html'); // goes out with a boot record alone
	const [documentStart, documentEnd] = readFileSync(join(pages, 'index.html'), 'utf8').split('>null<');

	const isOurs = ({ headers }: IncomingMessage) =>
		headers.host === host && !!headers.cookie?.split('; ').includes(`${cookie.name}=${cookie.value}`);

	async function respond(request: IncomingMessage, response: ServerResponse) {
		const { pathname, search } = new URL(request.url ?? '/', origin);
		const windowId = Number(search.slice(1));
		if (!isOurs(request)) {
			// The browser asks for its first document before it can have the cookie: then it asks again.
			const hasCookie = request.headers.host === host && pathname === '/' && (await waitForCookie(windowId));
			response.writeHead(hasCookie ? 307 : 403, hasCookie ? { location: `/?${windowId}` } : {}).end();
			return;
		}
		const boot = pathname === '/' && (await loadDocument(windowId));
		if (boot) {
			const record = JSON.stringify(boot).replaceAll('<', '\\u003c');
			response.writeHead(200, {
				'content-type': contentTypes['.html'],
				'content-security-policy': policy,
				'cache-control': 'no-store',
			});
			response.end(`${documentStart}>${record}<${documentEnd}`);
		} else if (files.has(pathname)) {
			response.writeHead(200, {
				'content-type': contentTypes[extname(pathname)] ?? 'application/octet-stream',
				'x-content-type-options': 'nosniff',
				'cache-control': 'max-age=31536000, immutable', // the build names files after their content
			});
			response.end(await readFile(join(pages, pathname)));
		} else {
			response.writeHead(404).end();
		}
	}

	const server = createServer((request, response) => {
		respond(request, response).catch(error => response.destroy(error));
	});
	server.on('upgrade', (request, socket: Socket, head) => {
		socket.on('error', () => socket.destroy()); // whoever asked may be gone already
		if (!isOurs(request) || request.headers.origin !== origin) return socket.end('HTTP/1.1 403 Forbidden\r\n\r\n');
		const { pathname, search } = new URL(request.url ?? '/', origin);
		acceptSocket(pathname, Number(search.slice(1)), request, socket, head);
	});
	await new Promise<void>((resolve, reject) => {
		server.once('error', reject).listen(0, '127.0.0.1', resolve);
	});
	return { port: (server.address() as AddressInfo).port, cookie };
}
