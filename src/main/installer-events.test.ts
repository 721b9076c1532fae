import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { buildSettings } from '@gannet/gannet-build-settings';
import { expect, onTestFinished, test, vi } from 'vitest';
import { handleInstallerEvent } from './installer-events';
import { createDesktopEntry } from './protocol-handlers';

test('the installer gets its shortcuts named, and everything else starts Gannet', async () => {
	const home = mkdtempSync(join(tmpdir(), 'gannet-test-'));
	const programs = join(home, 'Microsoft', 'Windows', 'Start Menu', 'Programs', 'VeltoDB Inc');
	for (const folder of [programs, join(home, 'Desktop')]) mkdirSync(folder, { recursive: true });
	vi.stubEnv('HOME', home);
	vi.stubEnv('APPDATA', home);
	onTestFinished(() => {
		vi.unstubAllEnvs();
		rmSync(home, { recursive: true });
	});
	expect(homedir()).toBe(home);
	const name = buildSettings.FERRULE_PRODUCT_NAME;
	const short = join(programs, `${name.replaceAll(' ', '')}.lnk`);
	const long = join(programs, `${name}.lnk`);
	writeFileSync(short, '');

	expect(await handleInstallerEvent('linux', ['--squirrel-install'])).toBe(false);
	expect(await handleInstallerEvent('win32', ['veltodb://localhost'])).toBe(false);
	expect(await handleInstallerEvent('win32', [])).toBe(false);
	expect(await handleInstallerEvent('win32', ['--squirrel-obsolete'])).toBe(true);
	expect(existsSync(short)).toBe(true);
	expect(await handleInstallerEvent('win32', ['--squirrel-install'])).toBe(true);
	expect([existsSync(short), existsSync(long)]).toEqual([false, true]);
	expect(await handleInstallerEvent('win32', ['--squirrel-uninstall'])).toBe(true);
	expect([existsSync(short), existsSync(long)]).toEqual([true, false]);
});

test('the command in a desktop entry survives odd folders', () => {
	const entry = createDesktopEntry('Gannet', ['/bin/node', '/a $b/100%\\".js', '--'], ['x-scheme-handler/veltodb']);
	expect(entry).toContain('\nExec=/bin/node "/a \\\\$b/100%%\\\\\\\\\\\\".js" -- %u\n');
});
