/*
 * Tests signing in through an identity provider and through Kerberos, with servers started for
 * each test. The provider records the requests it gets and lets a test change its answers, while
 * the deployment records commands and can be made to fail them. With these the tests check not
 * only that a connection succeeds but also that nothing is sent before the user has agreed.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { prepareKerberos, startDeployment, startIdentityProvider } from '@gannet/test-deployment/host';
import { expect, onTestFinished, test } from 'vitest';
import { connect, startProgram } from './program';

/** A deployment whose users come from an identity provider, and a system whose browser signs in at once. */
async function setUp() {
	const provider = await startIdentityProvider();
	const { issuer, clientId, userOf } = provider;
	const users = [{ name: 'ann', db: '$external' }];
	const deployment = await startDeployment({ users, identityProvider: { issuer, clientId, userOf } });
	await deployment.run('shop', { insert: 'orders', documents: [{ _id: 1 }] });
	const folder = mkdtempSync(join(tmpdir(), 'gannet-sign-in-'));
	// Stands in for the system's browser: it fetches the address it is given and so completes the
	// sign-in without a user. After `-e`, Node has no script path in `argv`, so the address is at
	// index 1.
	const visit = `#!/bin/sh\nexec "${process.execPath}" -e 'fetch(process.argv[1])' "$1"\n`;
	writeFileSync(join(folder, 'xdg-open'), visit, { mode: 0o755 });
	onTestFinished(async () => {
		await Promise.all([deployment.close(), provider.close()]);
		rmSync(folder, { recursive: true });
	});
	// The folder comes first, so its `xdg-open` is found before the system's.
	const env = { PATH: `${folder}:${process.env.PATH}` };
	return {
		provider,
		deployment,
		folder,
		env,
		connectionString: `${deployment.connectionString}&authMechanism=VELTODB-OIDC`,
	};
}

test('the user signs in with the system’s browser', async () => {
	const { provider, deployment, env, connectionString } = await setUp();
	const program = await startProgram({ args: ['--trustedConnectionString', connectionString], env });
	onTestFinished(() => program.stop());
	const window = await program.getWindow();
	await window.getByText(/^Connected to /).waitFor();
	const signIns = () => provider.requests.filter(request => request === 'authorize').length;
	expect(signIns()).toBe(1);

	await window.getByRole('treeitem', { name: new URL(connectionString).host, exact: true, expanded: true }).click();
	const shop = window.getByRole('gridcell', { name: 'shop', exact: true });
	await shop.waitFor();

	// Nothing opens the browser again before the user agrees.
	provider.answer = (request, fields) => (request === 'refresh_token' ? { error: 'invalid_grant' } : fields);
	const commands = deployment.record();
	deployment.disturb('listDatabases', { error: { code: 391, errmsg: 'The token has expired' } });
	await window.getByRole('button', { name: 'Refresh', exact: true }).click();
	const question = window.getByRole('dialog', { name: /^Authentication expired for / });
	await question.waitFor();
	expect(signIns()).toBe(1);
	await question.getByRole('button', { name: 'Confirm' }).click();
	// The first is the command that failed with code 391, the second its repetition after the
	// sign-in.
	await expect.poll(() => commands.filter(({ name }) => name === 'listDatabases')).toHaveLength(2);
	expect(signIns()).toBe(2);
	await shop.waitFor();
});

test('the user cancels a sign-in with a code, and the next one connects', async () => {
	const { provider, folder, env, connectionString } = await setUp();
	let finish = () => {};
	// The executor runs at once, so `finish` is already the promise's `resolve` when the next
	// statement begins.
	const finished = new Promise<void>(resolve => {
		finish = resolve;
	});
	// Holds back the answer for the device code, as if the user had not entered it yet. The dialog
	// therefore stays open long enough to be cancelled, and the second sign-in ends only after
	// `finish()`. Other requests are answered immediately.
	provider.answer = async (request, fields) => {
		if (request === 'device_code') await finished;
		return fields;
	};
	const id = '00000000-0000-4000-8000-000000000000';
	const connectionOptions = { connectionString, oidc: { allowedFlows: ['device-auth'] } };
	const connections = [{ id, favorite: { name: 'Prod' }, connectionOptions }];
	const file = join(folder, 'connections');
	writeFileSync(file, JSON.stringify({ type: 'Gannet Connections', version: 1, connections }));
	const program = await startProgram({ args: ['--file', file, id], env });
	onTestFinished(() => program.stop());
	const window = await program.getWindow();
	const question = window.getByRole('dialog', { name: `Connect to ${new URL(connectionString).host}?` });
	await question.getByText('the server gets the access token of your sign-in').waitFor();
	// Cancel has the focus, so pressing Enter by accident doesn't connect.
	await question.getByRole('button', { name: 'Cancel' }).and(window.locator(':focus')).waitFor();
	expect(provider.requests).toEqual([]);
	await question.getByRole('button', { name: 'Connect' }).click();
	const dialog = window.getByRole('dialog', { name: 'Complete authentication in the browser' });
	await dialog.getByText('ABCD-EFGH').waitFor();
	await dialog.getByRole('button', { name: 'Cancel' }).click();
	// The code is the same both times. Only after the first dialog is gone does finding it again
	// prove that a second sign-in has begun.
	await dialog.waitFor({ state: 'detached' });
	await connect(window, 'Prod');
	await dialog.getByText('ABCD-EFGH').waitFor();
	finish();
	await window.getByText('Connected to Prod').waitFor();
	await dialog.waitFor({ state: 'detached' });
	// The device flow is the only one allowed, so no request may have come by way of the browser's
	// redirect.
	expect(provider.requests).not.toContain('authorize');
});

test('a link gets the user’s Kerberos ticket only after a question', async () => {
	const folder = mkdtempSync(join(tmpdir(), 'gannet-sign-in-'));
	const { user, keyFile, environment: env } = prepareKerberos(folder);
	const deployment = await startDeployment({ users: [{ name: user, db: '$external' }], keyFile });
	const link = new URL(`${deployment.connectionString}&authMechanism=GSSAPI`);
	// The setter escapes characters such as `@`, which would otherwise be read as the end of the
	// user name.
	link.username = user;
	const program = await startProgram({ args: [String(link)], env });
	// One hook for all, because the folder may be removed only after the program and the
	// deployment have ended.
	onTestFinished(async () => {
		await Promise.all([program.stop(), deployment.close()]);
		rmSync(folder, { recursive: true });
	});
	const commands = deployment.record();
	const window = await program.getWindow();
	const question = window.getByRole('alertdialog');
	await question.getByText('It gives the server your Kerberos ticket.').waitFor();
	// Until the user agrees, the server must not have received a single command.
	expect(commands).toEqual([]);
	await question.getByRole('button', { name: 'Connect' }).click();
	await window.getByText(/^Connected to /).waitFor();
});
