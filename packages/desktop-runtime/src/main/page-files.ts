import { once } from 'node:events';
import { readdirSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { type IncomingMessage, request, type ServerResponse } from 'node:http';
import { connect, type Socket } from 'node:net';
import { extname, join, sep } from 'node:path';
import { pipeline } from 'node:stream/promises';

/** Where the files of the pages come from. */
export interface PageFiles {
	/** The document of every window, which still lacks its boot record. */
	readDocument(): Promise<string>;
	/** Answers a request for anything else. */
	answer(request: IncomingMessage, response: ServerResponse): Promise<void>;
	/** What the documents may load beside what the built ones need. */
	policy?: string;
	/** Takes the sockets that belong to the files themselves. */
	acceptSocket?(request: IncomingMessage, socket: Socket, head: Buffer): void;
}

const contentTypes: Record<string, string> = {
	'.js': 'text/javascript',
	'.css': 'text/css',
	'.json': 'application/json',
	'.svg': 'image/svg+xml',
	'.png': 'image/png',
	'.woff2': 'font/woff2',
	'.wasm': 'application/wasm',
};

/**
 * The pages as the build has left them in a folder. They are read while the browser starts, and not when it asks for them:
 * the next build may replace them any time.
 */
export function openBuiltPages(folder: string): PageFiles {
	const files = new Map(
		readdirSync(folder, { recursive: true, withFileTypes: true })
			.filter(entry => entry.isFile())
			.map(entry => join(entry.parentPath, entry.name))
			.map(path => [path.slice(folder.length).replaceAll(sep, '/'), readFile(path)]),
	);
	for (const file of files.values()) file.catch(() => {}); // whoever asks for it is told
	const document = files.get('/index.html');
	files.delete('/index.html'); // goes out with a boot record alone
	return {
		readDocument: async () => String(await document),
		async answer({ url = '' }, response) {
			const [path = ''] = url.split('?');
			const content = await files.get(path);
			if (!content) return void response.writeHead(404).end();
			response.writeHead(200, {
				'content-type': contentTypes[extname(path)] ?? 'application/octet-stream',
				'x-content-type-options': 'nosniff',
				'cache-control': 'max-age=31536000, immutable', // the build names files after their content
			});
			response.end(content);
		},
	};
}

/** The pages as a development server makes them from their sources, so that a change shows at once. */
export function openDevelopmentPages(address: string): PageFiles {
	const { protocol, hostname, host, port } = new URL(address);
	// Pages get the rights of the program: to the user's files, passwords and databases.
	if (protocol !== 'http:' || !['localhost', '127.0.0.1'].includes(hostname))
		throw new Error(`The windows take their pages only from a server on this machine, not from ${address}`);
	const toServerHeaders = ({ cookie, ...headers }: IncomingMessage['headers']) => ({ ...headers, host });
	return {
		policy: "script-src 'self' 'unsafe-inline'",
		readDocument: async () => (await fetch(address)).text(),
		async answer({ url: path, headers }, response) {
			const sent = request({ hostname, port, path, headers: toServerHeaders(headers) }).end();
			sent.on('error', () => {}); // once it answers, the pipeline hears of an error
			const [answer] = (await once(sent, 'response')) as [IncomingMessage];
			response.writeHead(answer.statusCode ?? 500, answer.headers);
			await pipeline(answer, response);
		},
		acceptSocket({ url, headers }, socket, head) {
			const server = connect(Number(port || 80), hostname);
			const lines = Object.entries(toServerHeaders(headers)).map(([name, value]) => `${name}: ${value}\r\n`);
			server.write(`GET ${url} HTTP/1.1\r\n${lines.join('')}\r\n`);
			server.write(head);
			server.on('error', () => socket.destroy()).pipe(socket);
			socket.on('close', () => server.destroy()).pipe(server);
		},
	};
}
