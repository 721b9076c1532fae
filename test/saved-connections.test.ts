import { type ChildProcess, execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import { openSafeStorage } from '@gannet/desktop-runtime/main';
import { startDeployment, startSSHServer } from '@gannet/test-deployment/host';
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { chooseFile, connect, startProgram } from './program';

const home = mkdtempSync(join(tmpdir(), 'gannet-test-'));
const keyring: ChildProcess[] = [];
const folders = { HOME: home, XDG_RUNTIME_DIR: home, XDG_DATA_HOME: home };

beforeAll(async () => {
	const start = (program: string, args: string[]) => {
		const child = spawn(program, args, { env: { ...process.env, ...folders }, stdio: ['pipe', 'pipe', 'ignore'] });
		keyring.push(child);
		return child;
	};
	const [address] = await once(start('dbus-daemon', ['--session', '--nofork', '--print-address']).stdout, 'data');
	process.env.DBUS_SESSION_BUS_ADDRESS = String(address).trim();
	start('gnome-keyring-daemon', ['--foreground', '--unlock', '--components=secrets']).stdin.end('password');
	await vi.waitFor(async () => expect(await openSafeStorage('Probe').asked).toBe(true), 9000);
});
afterAll(() => {
	for (const child of keyring) child.kill();
	rmSync(home, { recursive: true, force: true });
});

/** What makes the program keep its data in a folder of this user's. */
const getFolders = (user: string) => ({ ...folders, XDG_CONFIG_HOME: join(home, user) });

const run = (user: string, ...args: string[]) => runWith({}, user, ...args);

const runWith = (env: NodeJS.ProcessEnv, user: string, ...args: string[]) =>
	new Promise<{ code: number; stdout: string; stderr: string }>(resolve => {
		const options = { env: { ...process.env, ...getFolders(user), ...env } };
		execFile(process.execPath, [`${process.env.GANNET_DIST}/node/main.js`, ...args], options, (error, stdout, stderr) =>
			resolve({ code: Number(error?.code ?? 0), stdout, stderr }),
		);
	});

function writeConnections(file: string, connectionString: string) {
	const id = '00000000-0000-4000-8000-000000000000';
	const connections = [{ id, favorite: { name: 'Prod' }, connectionOptions: { connectionString } }];
	writeFileSync(file, JSON.stringify({ type: 'Gannet Connections', version: 1, connections }));
}

test('connections move from one user to another with their passwords', async () => {
	const first = join(home, 'first');
	const second = join(home, 'second');
	writeConnections(first, 'veltodb://u:SECRET@prod/');
	expect(await run('a', '--import-connections', first)).toEqual({
		code: 0,
		stdout: `Importing connections from "${first}" (without passphrase)\n`,
		stderr: '',
	});

	writeFileSync(second, '', { mode: 0o644 });
	expect(await run('a', '--export-connections', second, '--passphrase', 'x')).toEqual({
		code: 0,
		stdout: `Exporting connections to "${second}" (with passphrase)\n`,
		stderr: '',
	});
	expect(readFileSync(second, 'utf8')).not.toContain('SECRET');
	expect(statSync(second).mode & 0o777).toBe(0o600);

	expect(await run('b', '--import-connections', second, '--passphrase', 'y')).toMatchObject({
		code: 1,
		stderr: expect.stringContaining('Failed to perform operation Could not parse connections list'),
	});
	expect(await run('b', '--import-connections', second, '--passphrase', 'x')).toMatchObject({ code: 0 });
	const third = join(home, 'third');
	await run('b', '--export-connections', third);
	expect(readFileSync(third, 'utf8')).toContain('veltodb://u:SECRET@prod/');

	const withoutKeyring = { DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nowhere' };
	expect(await runWith(withoutKeyring, 'b', '--export-connections', third)).toMatchObject({
		code: 0,
		stderr: "The file lacks the passwords of Prod: credential storage can't be read.\n",
	});
	expect(readFileSync(third, 'utf8')).toContain('veltodb://u@prod/');
});

test('what makes no sense is refused before anything is written', async () => {
	const file = join(home, 'none');
	expect(await run('a', '--export-connections', file, '--import-connections', file)).toMatchObject({
		code: 1,
		stderr: 'Failed to perform operation Cannot specify both --export-connections and --import-connections\n',
	});
	expect(await run('a', '--export-connections')).toMatchObject({
		code: 1,
		stderr: expect.stringContaining('need the name of a file'),
	});
	expect(
		await run('a', '--export-connections', file, '--passphrase', 'x', '--protect-connection-strings'),
	).toMatchObject({
		code: 1,
		stderr: expect.stringContaining('Cannot both specify to remove secrets'),
	});
	expect(await run('a', '--export-connections', file, '--foo')).toMatchObject({
		code: 1,
		stderr: expect.stringContaining('Exiting because there are parse errors'),
	});
	expect(existsSync(file)).toBe(false);
});

/** All files of a user that hold a text. */
const findInFiles = (user: string, text: string) =>
	readdirSync(join(home, user), { recursive: true, withFileTypes: true })
		.filter(entry => entry.isFile())
		.map(entry => join(entry.parentPath, entry.name))
		.filter(file => readFileSync(file).includes(text));

async function startAs(user: string) {
	const program = await startProgram({ env: getFolders(user), home });
	onTestFinished(() => program.stop());
	return { program, window: await program.getWindow() };
}

test('a connection that was typed in opens again after a restart, and for another user', async () => {
	const deployment = await startDeployment({ users: [{ name: 'u', password: 'S3cret ä' }] });
	onTestFinished(() => deployment.close());
	await deployment.run('shop', { insert: 'orders', documents: [{ a: 1 }] });

	async function expectConnected({ program, window }: Awaited<ReturnType<typeof startAs>>) {
		await window.getByText('Connected to Prod').waitFor();
		await window.getByRole('navigation').getByText('shop').waitFor();
		await program.stop();
		expect(program.output).toBe('');
	}

	const first = await startAs('c');
	await first.window.getByRole('tabpanel').getByRole('button', { name: 'Add new connection' }).click();
	await first.window.getByRole('dialog').waitFor();
	await first.window.locator('textarea:focus').waitFor();
	await first.window.keyboard.type(deployment.connectionString.replace('//', '//u:S3cret%20%C3%A4@'));
	await first.window.getByRole('textbox', { name: 'Name' }).fill('Prod');
	await first.window.getByRole('button', { name: 'Save & Connect' }).click();
	await expectConnected(first);
	expect(findInFiles('c', 'Prod')).not.toEqual([]);
	expect(findInFiles('c', 'S3cret')).toEqual([]);

	const file = join(home, 'with-password');
	expect(await run('c', '--export-connections', file)).toMatchObject({ code: 0 });
	expect(await run('d', '--import-connections', file)).toMatchObject({ code: 0 });
	for (const user of ['c', 'd']) {
		const next = await startAs(user);
		await connect(next.window, 'Prod');
		await expectConnected(next);
	}
	const logs = join(home, '.veltodb', 'gannet');
	const records = readdirSync(logs).map(name => gunzipSync(readFileSync(join(logs, name))).toString());
	expect(records.join()).toContain('Connecting');
	expect(records.join()).not.toContain('S3cret');
});

test('connections through TLS and SSH are made in the form’s fields, and travel to another user in a file', async () => {
	const users = [{ name: 'u', password: 'S3cret' }];
	const sshServer = await startSSHServer();
	const secured = await startDeployment({ topology: 'standalone', tls: true, users });
	const hidden = await startDeployment({ topology: 'standalone' });
	onTestFinished(async () => {
		for (const server of [secured, hidden, sshServer]) await server.close();
	});
	await secured.run('shop', { insert: 'orders', documents: [{ a: 1 }] });
	await hidden.run('cellar', { insert: 'wines', documents: [{ a: 1 }] });
	const authority = join(home, 'authority.pem');
	writeFileSync(authority, secured.authority ?? '');

	const { program, window } = await startAs('e');
	const openTab = (name: string) => window.getByRole('tab', { name }).click();
	async function create(name: string, connectionString: string) {
		await window.getByRole('button', { name: 'Add new connection' }).first().click();
		await window.getByRole('textbox', { name: 'Name' }).fill(name);
		await window.getByText('Advanced Connection Options').click();
		await window.getByRole('textbox', { name: 'Host' }).fill(new URL(connectionString).host);
	}
	async function expectConnected(page: Page, name: string, database: string) {
		await page.getByText(`Connected to ${name}`).waitFor();
		await page.getByRole('navigation').getByText(database).waitFor();
	}

	await create('Store', secured.connectionString);
	await openTab('Authentication');
	await window.getByText('Username/Password').click();
	await window.getByRole('textbox', { name: 'Username' }).fill('u');
	await window.getByLabel('Password', { exact: true }).fill('S3cret');
	await openTab('TLS/SSL');
	await window.getByText('On', { exact: true }).click();
	await window.getByText('Certificate Authority (.pem)').click();
	await chooseFile(window, authority);
	await window.getByRole('button', { name: 'Save & Connect' }).click();
	await expectConnected(window, 'Store', 'shop');

	await create('Hidden', hidden.connectionString);
	await openTab('Proxy/SSH');
	await window.getByText('SSH with Identity File').click();
	await window.getByLabel('SSH Hostname').fill('127.0.0.1');
	await window.getByLabel('SSH Port').fill(String(sshServer.port));
	await window.getByLabel('SSH Username').fill(sshServer.username);
	await window.getByText('SSH Identity File').click();
	await chooseFile(window, sshServer.identityKeyFile);
	await window.getByLabel('SSH Passphrase').fill(sshServer.identityKeyPassphrase);
	await window.getByRole('button', { name: 'Save & Connect' }).click();
	await expectConnected(window, 'Hidden', 'cellar');
	expect(sshServer.connectionCount()).toBe(1);

	const file = join(home, 'connections.json');
	await window.getByRole('menuitem', { name: 'Connections' }).click();
	await window.getByRole('menuitem', { name: 'Export Saved Connections' }).click();
	await window.getByTestId('file-input-button').click();
	await window.getByRole('textbox', { name: 'File name' }).fill(file);
	await window.keyboard.press('Enter');
	await window.getByRole('dialog', { name: 'Select connections file' }).waitFor({ state: 'detached' });
	await window.getByLabel('Encryption Password').fill('travel');
	await window.getByRole('button', { name: 'Export' }).click();
	await window.getByText('Export successful').waitFor();
	expect(readFileSync(file, 'utf8')).not.toMatch(/S3cret|open sesame/);
	await program.stop();

	const other = await startAs('f');
	await other.window.getByRole('menuitem', { name: 'Connections' }).click();
	await other.window.getByRole('menuitem', { name: 'Import Saved Connections' }).click();
	await other.window.getByTestId('file-input-button').click();
	await chooseFile(other.window, file);
	await other.window.getByLabel('Decryption Password').fill('travel');
	await other.window.getByRole('button', { name: 'Import' }).click();
	await other.window.getByText('Import successful').waitFor();
	for (const [name, database] of [
		['Store', 'shop'],
		['Hidden', 'cellar'],
	] as const) {
		await connect(other.window, name);
		await expectConnected(other.window, name, database);
	}
});
