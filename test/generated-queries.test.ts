/*
 * Checks the feature that turns a sentence into a query or a pipeline, once in a build that has it
 * and once in the isolated edition. Both tests use the same set-up: a deployment, an identity
 * provider and an HTTP server on this machine, with environment variables that point the program
 * at them. The first test follows the user from sign-in to generated text and then searches the
 * program's files for secrets; the second expects that neither service is ever contacted.
 */
import { spawnSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';
import { startDeployment, startIdentityProvider } from '@gannet/test-deployment/host';
import type { Page } from 'playwright';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startProgram } from './program';

/** A deployment, and a cloud service with an identity provider on this machine that the program is sent to. */
async function setUp() {
	const provider = await startIdentityProvider();
	const requests: { authorization?: string; body: Record<string, unknown> }[] = [];
	const connected = vi.fn();
	// What the server replies to each question until answer() puts something else in its place.
	let content: object = { query: { filter: '{ state: "paid" }', limit: '5' } };
	const cloud = createServer(async (request, response) => {
		// An OPTIONS request carries no question, so it is ended before it could add to the
		// recorded requests.
		if (request.method === 'OPTIONS') return response.end();
		const { authorization } = request.headers;
		requests.push({ authorization, body: (await json(request)) as Record<string, unknown> });
		response.end(JSON.stringify({ content }));
	}).on('connection', connected);
	// Port 0 lets the system choose a free one; the port is read further down, which works only
	// once the server listens.
	await new Promise<void>(resolve => cloud.listen(0, '127.0.0.1', resolve));
	const deployment = await startDeployment();
	await deployment.run('shop', { insert: 'orders', documents: [{ _id: 1, state: 'paid' }] });

	const folder = mkdtempSync(join(tmpdir(), 'gannet-cloud-'));
	// Acts as the browser for the sign-in: the program hands a URL to xdg-open, and this script
	// fetches it. With node -e the first argument after the code is process.argv[1], so that is
	// the URL.
	const visit = `#!/bin/sh\nexec "${process.execPath}" -e 'fetch(process.argv[1])' "$1"\n`;
	writeFileSync(join(folder, 'xdg-open'), visit, { mode: 0o755 });
	onTestFinished(async () => {
		// Closing a server just refuses new connections and waits for the open ones, so those are
		// cut first.
		cloud.closeAllConnections();
		cloud.close();
		await Promise.all([deployment.close(), provider.close()]);
		rmSync(folder, { recursive: true, force: true });
	});
	// The folder comes first in PATH, so its xdg-open is found before the one of the system.
	const env = {
		PATH: `${folder}:${process.env.PATH}`,
		GANNET_SKYLOFT_SERVICE_UNAUTH_BASE_URL_OVERRIDE: `http://127.0.0.1:${(cloud.address() as AddressInfo).port}/api/private`,
		GANNET_OIDC_ISSUER_OVERRIDE: provider.issuer,
		GANNET_CLIENT_ID_OVERRIDE: provider.clientId,
		GANNET_SKYLOFT_AUTH_PORTAL_URL_OVERRIDE: `${provider.issuer}/account/login`,
	};
	const answer = (given: object) => {
		content = given;
	};
	return { provider, requests, connected, answer, folder, env, args: [deployment.connectionString] };
}

async function openCollection(window: Page, [connectionString = '']: string[]) {
	await window.getByRole('treeitem', { name: new URL(connectionString).host, exact: true, expanded: true }).click();
	for (const name of ['shop', 'orders']) await window.getByRole('gridcell', { name, exact: true }).click();
	await window.getByTestId('query-bar').waitFor();
}

test('the user signs in, and a sentence becomes a query or a pipeline', async () => {
	// Goes into a folder beside the usual build, which the other tests start and which must stay
	// as it is.
	const build = `${process.env.GANNET_DIST}-cloud`;
	onTestFinished(() => rmSync(build, { recursive: true, force: true }));
	// Blocks until the build has ended, and that time counts towards this test's limit of 180
	// seconds.
	const { status } = spawnSync(process.execPath, ['node_modules/vite/bin/vite.js', 'build', '--bypass-lock'], {
		env: { ...process.env, GANNET_DIST: build, GANNET_EDITION: 'gannet' },
	});
	expect(status).toBe(0);
	const { provider, requests, answer, folder, env, args } = await setUp();
	const program = await startProgram({ script: `${build}/node/main.js`, args, env, home: folder });
	onTestFinished(() => program.stop());
	const window = await program.getWindow();
	await window.getByRole('dialog').getByRole('button', { name: 'Start' }).click();
	await openCollection(window, args);
	// Starting the program and opening a collection must not reach the identity provider; the user
	// hasn't asked for anything yet.
	expect(provider.requests).toEqual([]);

	await window.getByText('generate one').click();
	await window.getByRole('dialog').getByRole('button', { name: 'Not now' }).click();
	// Two dialogs at once would make the next lookup by role ambiguous, so the first has to be
	// gone.
	await window.getByRole('dialog').waitFor({ state: 'detached' });
	await window.getByRole('button', { name: 'Generate query' }).click();
	await window.getByRole('dialog').getByRole('button', { name: 'Log in to Skyloft to enable' }).click();
	await window.getByText('Signed in as ann@example.com').waitFor();
	const input = window.getByTestId('ai-user-text-input');
	await input.fill('paid orders');
	await window.keyboard.press('Enter');
	await window.getByTestId('query-bar').getByText('state').waitFor();
	expect(await window.getByRole('textbox', { name: 'Limit' }).inputValue()).toBe('5');
	// For arrays toMatchObject compares the length too, so this also proves that one question led
	// to one request.
	expect(requests).toMatchObject([
		{ body: { userInput: 'paid orders', databaseName: 'shop', collectionName: 'orders' } },
	]);
	expect(requests[0]?.body).not.toHaveProperty('sampleDocuments');
	// Asks the provider whose token was sent, which ties the request to the user who signed in.
	expect(provider.userOf(requests[0]?.authorization?.replace('Bearer ', '') ?? '')).toBe('ann');

	answer({ aggregation: { pipeline: '[{ $count: "orders" }]' } });
	await input.fill('how many orders');
	await window.keyboard.press('Enter');
	await window.getByTestId('pipeline-summary').getByText('$count').waitFor();
	expect(await input.inputValue()).toBe('how many orders');
	await window.getByText('Aggregation generated').waitFor();

	// Stopped before the files are read, so that what is written on the way out is searched as
	// well. The hook above calls stop() a second time, which it has to bear.
	await program.stop();
	const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter(file => file.isFile());
	// As latin1 every byte becomes one character, so binary files can be searched for plain text
	// too.
	const texts = files.map(file => readFileSync(join(file.parentPath, file.name), 'latin1')).join();
	for (const secret of provider.secrets) expect(texts).not.toContain(secret);
}, 180_000);

test('the isolated edition asks nobody and offers none of it', async () => {
	const { provider, connected, folder, env, args } = await setUp();
	const program = await startProgram({ args, env, home: folder });
	onTestFinished(() => program.stop());
	const window = await program.getWindow();
	await openCollection(window, args);
	// count() doesn't wait, but openCollection has already waited for the query bar.
	expect(await window.getByRole('button', { name: 'Generate query' }).count()).toBe(0);
	await program.stop();
	expect(provider.requests).toEqual([]);
	// Counts connections, not requests, so even one that is opened and never used would fail the
	// test.
	expect(connected).not.toHaveBeenCalled();
});
