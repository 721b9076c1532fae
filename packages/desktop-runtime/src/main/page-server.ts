import { randomBytes } from 'node:crypto';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import type { WindowBoot } from '../protocol';
import type { OutsideAccess } from './outside-access';
import type { PageFiles } from './page-files';

const host = 'gannet.localhost';
/** The address of every page. Chromium is told to find it on the loopback interface, at whatever port is free. */
export const origin = `http://${host}`;

const policy = [
	"default-src 'self'",
	"style-src 'self' 'unsafe-inline'",
	"font-src 'self' data:",
	"object-src 'none'",
	"base-uri 'none'",
];

export const noAnswer =
	"The browser for the windows doesn't let itself be controlled. A policy of this machine may forbid it. Name another program of the Chromium family in CHROMIUM_PATH, and start again.";
/** What a window shows whose browser can't be controlled, until it can. */
const explanation = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta http-equiv="refresh" content="5">
<meta name="color-scheme" content="light dark">
<title>No connection to the browser</title>
<body style="max-width: 40em; margin: 4em auto; padding: 0 1em; font: 16px/1.5 sans-serif">
<p>${noAnswer}</p>
`;
const explanationHeaders = {
	'content-type': 'text/html; charset=utf-8',
	'content-security-policy': "default-src 'none'; style-src 'unsafe-inline'",
	'cache-control': 'no-store',
};

interface Options {
	getFiles(): PageFiles;
	/** What a document may have from elsewhere. */
	getOutsideAccess(): Omit<OutsideAccess, 'answer'> | undefined;
	/** Waits until the browser has its cookie. Tells whether it does, if the window still needs its first document then. */
	waitForCookie(windowId: number): Promise<boolean | undefined>;
	/** What a window's document gets at each load; nothing for a window that doesn't exist. */
	loadDocument(windowId: number): Promise<WindowBoot | undefined>;
	/** Gets the sockets that pages open, by their path. */
	acceptSocket(path: string, windowId: number, request: IncomingMessage, socket: Socket, head: Buffer): void;
}

/** Serves the pages to our own browser alone: nobody else has the secret, a cookie that no script can read. */
export async function startPageServer({
	getFiles,
	getOutsideAccess,
	waitForCookie,
	loadDocument,
	acceptSocket,
}: Options) {
	const cookie = { name: 'gannet', value: randomBytes(32).toString('hex') };

	const isOurs = ({ headers }: IncomingMessage) =>
		headers.host === host && !!headers.cookie?.split('; ').includes(`${cookie.name}=${cookie.value}`);

	async function respond(request: IncomingMessage, response: ServerResponse) {
		const { url = '/' } = request;
		if (!isOurs(request)) {
			// The browser asks for its first document before it can have the cookie: then it asks again.
			const isDocument = request.headers.host === host && /^\/\?\d+$/.test(url);
			const hasCookie = isDocument ? await waitForCookie(Number(url.slice(2))) : undefined;
			if (hasCookie === undefined) response.writeHead(403).end();
			else if (hasCookie) response.writeHead(307, { location: url }).end();
			else response.writeHead(200, explanationHeaders).end(explanation);
			return;
		}
		const { pathname, search } = new URL(url, origin);
		const windowId = Number(search.slice(1));
		const files = getFiles();
		if (pathname !== '/') return files.answer(request, response);
		const boot = await loadDocument(windowId);
		if (!boot) return void response.writeHead(404).end();
		const document = await files.readDocument();
		const { hosts = [], scriptHosts = [], imageHosts = [] } = getOutsideAccess() ?? {};
		response.writeHead(200, {
			'content-type': 'text/html; charset=utf-8',
			'content-security-policy': [
				...policy,
				`connect-src 'self' ${hosts.join(' ')}`,
				`img-src 'self' data: blob: ${imageHosts.join(' ')}`,
				files.policy ?? `script-src 'self' ${scriptHosts.join(' ')}`,
			].join('; '),
			'cache-control': 'no-store',
		});
		const record = JSON.stringify(boot).replaceAll('<', '\\u003c');
		response.end(document.replace('>null<', () => `>${record}<`));
	}

	const server = createServer((request, response) => {
		respond(request, response).catch((error: Error) => {
			console.error(`${request.url} can't be served:`, error);
			// A failure is answered, too: the browser would ask again and again.
			if (response.headersSent) response.destroy();
			else response.writeHead(500, { 'content-type': 'text/plain; charset=utf-8' }).end(error.message);
		});
	});
	server.on('upgrade', (request, socket: Socket, head) => {
		socket.on('error', () => socket.destroy()); // whoever asked may be gone already
		if (!isOurs(request) || request.headers.origin !== origin) return socket.end('HTTP/1.1 403 Forbidden\r\n\r\n');
		const { pathname, search } = new URL(request.url ?? '/', origin);
		const files = getFiles();
		if (pathname === '/' && files.acceptSocket) return files.acceptSocket(request, socket, head);
		acceptSocket(pathname, Number(search.slice(1)), request, socket, head);
	});
	await new Promise<void>((resolve, reject) => {
		server.once('error', reject).listen(0, '127.0.0.1', resolve);
	});
	return { port: (server.address() as AddressInfo).port, cookie };
}
