import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buildSettings } from '@gannet/gannet-build-settings';
import { startDemoDeployment } from '@gannet/test-deployment/host';
import type { Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { startProgram } from './program';

function createHome() {
	const home = mkdtempSync(join(tmpdir(), 'gannet-test-'));
	onTestFinished(() => rmSync(home, { recursive: true, maxRetries: 9, retryDelay: 100 }));
	return home;
}

async function start(home: string, ...args: string[]) {
	const program = await startProgram({ home, args });
	onTestFinished(() => program.stop());
	return { program, window: await program.getWindow() };
}

test('settings take effect at once, and are there after a restart', async () => {
	const deployment = await startDemoDeployment();
	onTestFinished(() => deployment.close());
	const home = createHome();
	const { program, window } = await start(home, deployment.connectionString);
	const dialog = window.getByRole('dialog');
	const tab = (name: string) => dialog.getByRole('tab', { name });
	const host = new URL(deployment.connectionString).host;
	const createDatabase = window.getByRole('button', { name: 'Create database' });
	await window.getByRole('treeitem', { name: host, exact: true, expanded: true }).click();
	await createDatabase.first().waitFor();

	await window.keyboard.press('Control+,');
	await dialog.getByText('Set Read-Only Mode').click();
	await tab('Theme').click();
	await dialog.getByText('Dark Theme', { exact: true }).click();
	await tab('Proxy').click();
	await dialog.getByText('Manual Configuration').click();
	const proxy = createServer();
	const isUsed = new Promise<string>(resolve =>
		proxy.on('connection', socket => socket.once('data', data => resolve(String(data)))),
	);
	await new Promise<void>(resolve => proxy.listen(0, '127.0.0.1', resolve));
	onTestFinished(() => void proxy.close());
	const { port } = proxy.address() as { port: number };
	await dialog.getByLabel('Proxy URL').fill(`http://127.0.0.1:${port}`);
	await dialog.getByLabel('Username').fill('me');
	await dialog.getByLabel('Password').fill('100%');
	await dialog.getByRole('button', { name: 'Save' }).click();
	await dialog.waitFor({ state: 'detached' });
	await window.locator('[data-theme="Dark"]').waitFor();
	await createDatabase.first().waitFor({ state: 'detached' });

	// A connection that uses the application's proxy goes through it from now on.
	await window.getByRole('button', { name: 'Add new connection' }).first().click();
	await dialog.getByRole('textbox', { name: 'URI' }).fill('veltodb://elsewhere.example:27017/');
	await dialog.getByText('Advanced Connection Options').click();
	await tab('Proxy/SSH').click();
	await dialog.getByText('Application-level Proxy').click();
	await dialog.getByRole('button', { name: 'application-level proxy settings' }).click();
	const settings = window.getByTestId('settings-modal');
	expect(await settings.getByLabel('Proxy URL').inputValue()).toBe(`http://127.0.0.1:${port}/`);
	await settings.getByRole('button', { name: 'Cancel' }).click();
	await dialog.getByRole('button', { name: 'Save & Connect' }).click();
	const credentials = Buffer.from('me:100%').toString('base64');
	expect(await isUsed).toMatch(new RegExp(`^CONNECT elsewhere.example:27017 [^]*Basic ${credentials}`));
	const getSize = (page: Page) => page.evaluate<number>('devicePixelRatio');
	const usualSize = await getSize(window);
	await window.keyboard.press('Control+=');
	await window.keyboard.press('Control+=');
	await expect.poll(() => getSize(window)).toBeCloseTo(1.2 * usualSize);
	// The program doesn't wait at its end for a save that is still behind another one.
	const file = join(home, '.config', buildSettings.FERRULE_PRODUCT_NAME, 'AppPreferences', 'General.json');
	await expect.poll(() => JSON.parse(readFileSync(file, 'utf8')).zoomLevel).toBe(1);
	await program.stop();

	const { window: next } = await start(home);
	expect(await getSize(next)).toBeCloseTo(1.2 * usualSize);
	await next.locator('[data-theme="Dark"]').waitFor();
	await next.keyboard.press('Control+0'); // Playwright's mouse misses what is zoomed
	await expect.poll(() => getSize(next)).toBe(usualSize);
	await next.getByRole('button', { name: 'Gannet Settings' }).click();
	const nextDialog = next.getByRole('dialog');
	expect(await nextDialog.getByRole('checkbox', { name: 'Set Read-Only Mode' }).isChecked()).toBe(true);
	await nextDialog.getByRole('tab', { name: 'Proxy' }).click();
	expect(await nextDialog.getByLabel('Proxy URL').inputValue()).toBe(`http://127.0.0.1:${port}/`);
});

test('read-only mode that is turned on in one copy of the program holds in another that is open', async () => {
	const deployment = await startDemoDeployment();
	onTestFinished(() => deployment.close());
	const home = createHome();
	const copies = [await start(home, deployment.connectionString), await start(home, deployment.connectionString)];
	const [first, second] = copies.map(({ window }) => window) as [Page, Page];
	const createDatabase = second.getByRole('button', { name: 'Create database' });
	await createDatabase.first().waitFor();
	await first.keyboard.press('Control+,');
	await first.getByRole('dialog').getByText('Set Read-Only Mode').click();
	await first.getByRole('dialog').getByRole('button', { name: 'Save' }).click();
	await first.getByRole('dialog').waitFor({ state: 'detached' });
	// Here no other window has taken the focus.
	await second.evaluate(`for (const type of ['blur', 'focus']) dispatchEvent(new Event(type))`);
	await createDatabase.first().waitFor({ state: 'detached' });
});

test('a link opens the program, which asks before it connects', async () => {
	const home = createHome();
	const { program } = await start(home);
	const file = 'veltodb-gannet-isolated.desktop';
	const env = { ...process.env, HOME: home, XDG_CONFIG_HOME: join(home, '.config') };
	for (const scheme of ['veltodb', 'veltodb+srv']) {
		const query = () => String(execFileSync('xdg-mime', ['query', 'default', `x-scheme-handler/${scheme}`], { env }));
		await expect.poll(query).toBe(`${file}\n`);
	}
	await program.stop();

	const entry = readFileSync(join(home, '.local/share/applications', file), 'utf8');
	const [executable, script, ...args] = /^Exec=(.*) %u$/m.exec(entry)?.[1]?.split(' ') ?? [];
	expect(executable).toBe(process.execPath);
	const deployment = await startDemoDeployment();
	onTestFinished(() => deployment.close());
	const link = new URL(deployment.connectionString);
	link.searchParams.set('tlsInsecure', 'false');
	const opened = await startProgram({ home, script, args: [...args, link.href] });
	onTestFinished(() => opened.stop());
	const window = await opened.getWindow();
	await window.getByRole('alertdialog').getByRole('button', { name: 'Connect' }).click();
	await window.getByRole('treeitem', { name: 'shop' }).waitFor();
	expect(await opened.getWindows()).toHaveLength(1);
});
