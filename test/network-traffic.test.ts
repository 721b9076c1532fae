/*
 * Checks over real connections which services a started program contacts. startServices runs a
 * proxy and an HTTPS server inside the test process, and its --proxy argument points the program
 * at them. What arrives is gathered in shared arrays and a connection spy, which the tests judge
 * after the program has ended. One test builds an edition of its own and goes from consent through
 * withdrawal to the update notices; the other expects the proxy to stay untouched.
 */
import { spawnSync } from 'node:child_process';
import { rmSync } from 'node:fs';
import { createServer } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import type { AddressInfo, Socket } from 'node:net';
import { applicationManifest } from '@gannet/gannet-build-settings';
import { createAuthority, startDemoDeployment } from '@gannet/test-deployment/host';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startProgram } from './program';

const { version } = applicationManifest;

/** All that a program finds behind its proxy: the maker's services, on one server. */
async function startServices() {
	const requests: string[] = [];
	const events: string[] = [];
	const authority = createAuthority();
	const hosts = ['gannet', 'messaging', 'analytics'].map(name => `${name}.veltodb.example`);
	const services = createSecureServer(authority.issue('services', hosts), async (request, response) => {
		const { headers, url = '' } = request;
		// The query is cut off, so that /a?b=1 is recorded as /a behind the host name and can be
		// compared as a fixed text.
		requests.push(`${headers.host}${url.replace(/\?.*/, '')}`);
		const chunks: Buffer[] = [];
		for await (const chunk of request) chunks.push(chunk);
		if (url === '/v1/batch') {
			// The body has to be read completely first, since JSON may be split anywhere between
			// chunks. Entries without an event name are passed over.
			for (const { event } of JSON.parse(String(Buffer.concat(chunks))).batch) if (event) events.push(event);
			response.end();
		} else if (url.startsWith('/widget/')) {
			// Copies the first argument of the first queued call into data-widget. The test waits
			// for the value "boot" there, which proves that the script was loaded and run.
			response.setHeader('content-type', 'text/javascript').end('document.body.dataset.widget = Intercom.q[0][0]');
		} else if (url.endsWith('/integrations')) response.end('{"intercom":true}');
		else if (url.includes('/check')) response.end(JSON.stringify({ name: '1.50.0', from: version, to: '1.50.0' }));
		else response.writeHead(404).end();
	});
	const connected = vi.fn();
	const proxy = createServer()
		.on('connection', connected)
		.on('connect', (_request, socket: Socket) => {
			// The 200 tells the client that its tunnel is open; only then does it begin with TLS.
			// Without an error listener, a connection reset by the ending program would throw in
			// the test process.
			socket.on('error', () => {}).write('HTTP/1.1 200 OK\r\n\r\n');
			// The HTTPS server never listens on a port. It takes over the tunnel's socket as if it
			// had accepted it, whatever host the client asked for.
			services.emit('connection', socket);
		});
	// Port 0 lets the system choose a free port, so the address can be read only after this.
	await new Promise<void>(resolve => proxy.listen(0, '127.0.0.1', resolve));
	onTestFinished(() => {
		proxy.closeAllConnections();
		proxy.close();
	});
	const address = `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`;
	const args = ['--proxy', JSON.stringify({ proxy: address, ca: authority.certificate })];
	return { requests, events, connected, args };
}

/**
 * startProgram applies these after process.env, so they also replace the CI variables of the
 * machine that runs the tests.
 */
const env = { FERRULE_METRICS_SEGMENT_API_KEY_OVERRIDE: 'key', DISABLE_GUIDE_CUES: 'true', CI: '', IS_CI: '' };

test('an edition with network traffic uses the maker’s services as the user allows', async () => {
	const folder = `${process.env.GANNET_DIST}-gannet`;
	onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
	const { status } = spawnSync(process.execPath, ['node_modules/vite/bin/vite.js', 'build', '--bypass-lock'], {
		env: { ...process.env, NODE_ENV: 'production', GANNET_DIST: folder, GANNET_EDITION: 'gannet' },
	});
	expect(status).toBe(0);
	const { requests, events, args } = await startServices();
	const program = await startProgram({ script: `${folder}/node/main.js`, args, env, isFirstStart: true });
	onTestFinished(() => program.stop());
	const window = await program.getWindow();
	const feedback = window.getByRole('checkbox', { name: 'Give Product Feedback' });
	await window.getByRole('dialog').getByRole('button', { name: 'Settings' }).click();
	expect(await feedback.isChecked()).toBe(true);
	expect(requests).toEqual([]); // nobody has agreed yet
	await window.getByRole('button', { name: 'Save' }).click();
	await window.locator('[data-widget="boot"]').waitFor();

	await window.getByRole('button', { name: 'Gannet Settings' }).click();
	await window.getByRole('tab', { name: 'Privacy' }).click();
	await window.getByText('Give Product Feedback').click();
	await window.getByRole('button', { name: 'Save' }).click();
	await window.locator('#intercom-script').waitFor({ state: 'detached' });

	// The program has looked for itself, too.
	const notice = window.getByTestId('toast-gannet-update');
	await notice.getByText(`You are currently using ${version}.`).waitFor();
	await notice.getByRole('button', { name: /close/i }).press('Enter'); // the pointer would make notices move
	await window.getByRole('menuitem', { name: 'Help' }).click();
	await window.getByRole('menuitem', { name: 'Check for updates…' }).click();
	await window.getByRole('alertdialog').getByText('Gannet 1.50.0 is available').waitFor();
	await window.getByRole('button', { name: 'Ask me later' }).click();
	process.kill(program.pid, 'SIGINT');
	await program.ended;
	expect(events).toEqual(expect.arrayContaining(['Autoupdate Enabled', 'Autoupdate Dismissed']));
	// A set ignores order and repetition, but still fails on any address that isn't listed.
	expect(new Set(requests)).toEqual(
		new Set([
			'gannet.veltodb.example/api/v2/integrations',
			'messaging.veltodb.example/widget/wq3nd8kx',
			`gannet.veltodb.example/api/v2/update/gannet/stable/${process.platform}-${process.arch}/${version}/check`,
			'analytics.veltodb.example/v1/batch',
		]),
	);
});

test('the isolated edition connects with the user’s databases alone', async () => {
	const deployment = await startDemoDeployment();
	onTestFinished(() => deployment.close());
	const { connected, args } = await startServices();
	const program = await startProgram({ args: [...args, deployment.connectionString], env, isFirstStart: true });
	onTestFinished(() => program.stop());
	const window = await program.getWindow();
	await window.getByRole('dialog').getByRole('button', { name: 'Start' }).click();
	await window.getByRole('treeitem', { name: 'shop' }).waitFor();
	await window.getByRole('menuitem', { name: 'Help' }).click();
	await window.getByRole('menuitem', { name: /^About/ }).waitFor();
	// count() doesn't wait. The About item is awaited first, or a menu that is still closed would
	// give 0 as well.
	expect(await window.getByRole('menuitem', { name: 'Check for updates…' }).count()).toBe(0);
	process.kill(program.pid, 'SIGINT');
	await program.ended;
	// The spy counts bare connections, so even one that never asked for a tunnel would fail the
	// test, as would a database connection led through the proxy.
	expect(connected).not.toHaveBeenCalled();
});
