/*
 * Measures how fast a page in a real Chromium gets data to its host, through the IPC service and
 * over a bare WebSocket. The page's script is bundled in memory and served by a local HTTP server,
 * to which the page then opens its sockets. The page takes the times itself, and its `report` call
 * ends the run and starts the cleanup.
 */
import { spawn } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { connect, serve } from '@gannet/ferrule-ipc';
import type { Benchmark, Comparison } from '@gannet/gannet-bench';
import { build, type Rolldown } from 'vite';
import { findChromium } from '../../../../scripts/chromium.mjs';
import { throughputServiceName } from '../test-service';
import { acceptPageSocket } from './page-socket';

async function buildPage() {
	// The input path is relative, so this has to run from the root of the repository.
	const result = await build({
		configFile: false,
		logLevel: 'error',
		build: { write: false, rolldownOptions: { input: 'packages/desktop-runtime/src/page/throughput-page.ts' } },
	});
	return (result as Rolldown.RolldownOutput).output[0].code;
}

/** Opens a page in Chromium alone: a debugger that watches it would slow its sockets down. */
async function measure(): Promise<Comparison> {
	const code = await buildPage();
	const server = createServer((_, response) => {
		response.writeHead(200, { 'content-type': 'text/html' }).end(`<script type="module">${code}</script>`);
	});
	const result = new Promise<Comparison>(resolve => {
		server.on('upgrade', ({ method = '', url, headers }, socket: Socket, head) =>
			acceptPageSocket({ method, headers, head }, socket, page => {
				// The bare side answers each message too, so that both sides include a reply from
				// the host.
				if (url === '/bare') page.onMessage(() => page.send('taken'));
				else
					serve(connect(page), throughputServiceName, {
						take: async bytes => bytes.length,
						report: async times => resolve(times),
					});
			}),
		);
	});
	await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
	// With a fresh profile, no Chromium that already runs can take over this start.
	const profile = mkdtempSync(join(tmpdir(), 'gannet-bench-'));
	const flags = ['--headless=new', '--no-sandbox', '--no-first-run', `--user-data-dir=${profile}`];
	const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
	const browser = spawn(findChromium() as string, [...flags, address], { stdio: 'ignore' });
	const ended = new Promise(resolve => browser.once('close', resolve));
	try {
		return await result;
	} finally {
		// The browser has to end first: while it runs, it still writes to the profile that is
		// deleted below.
		browser.kill();
		await ended;
		server.closeAllConnections();
		server.close();
		await rm(profile, { recursive: true, maxRetries: 9, retryDelay: 100 }); // its helpers end a little later
	}
}

export default [
	{ name: 'runtime: 64 MB from a page to its host', against: 'bare WebSocket', aim: 1.25, run: measure },
] satisfies Benchmark[];
