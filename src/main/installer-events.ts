import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { rename } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { buildSettings } from '@gannet/gannet-build-settings';
import { createLogger } from '@gannet/gannet-logging';

const { debug } = createLogger('SQUIRREL-STARTUP');

const productName = buildSettings.FERRULE_PRODUCT_NAME;
const nameWithoutBlanks = productName.replaceAll(' ', '');

/** What the installer on Windows starts Gannet for, by the first argument */
const events: Record<string, (executable: string) => Promise<unknown>> = {
	'--squirrel-install': install,
	'--squirrel-updated': install,
	async '--squirrel-uninstall'(executable) {
		await renameShortcuts(productName, nameWithoutBlanks);
		await runUpdateExe(`--removeShortcut=${executable}`);
	},
	'--squirrel-obsolete': async () => {},
};

async function install(executable: string) {
	await runUpdateExe(`--createShortcut=${executable}`);
	await renameShortcuts(nameWithoutBlanks, productName);
}

/** True when the installer wanted something, which is done then: Gannet isn't meant to open. */
export async function handleInstallerEvent(
	platform = process.platform,
	[argument = '']: string[] = process.argv.slice(2),
): Promise<boolean> {
	if (platform !== 'win32') return false;
	debug('processing squirrel command `%s`', argument);
	const handle = Object.hasOwn(events, argument) ? events[argument] : undefined;
	if (!handle) {
		debug(`Unknown squirrel command: ${argument}. Continuing on.`);
		return false;
	}
	await handle(basename(process.execPath));
	debug(`${argument} handled sucessfully`);
	return true;
}

/** The installer's own program, in the folder above that of the version. */
const updateExePath = () => join(dirname(dirname(process.execPath)), 'Update.exe');

async function runUpdateExe(...args: string[]) {
	const path = updateExePath();
	debug('Spawning `%s` with args `%s`', path, args.join(' '));
	const update = spawn(path, args, { detached: true, stdio: 'ignore' });
	await once(update, 'close').catch(error => debug('The update program could not be started', error));
}

async function renameShortcuts(from: string, to: string) {
	const { APPDATA } = process.env;
	const startMenu = APPDATA && join(APPDATA, 'Microsoft', 'Windows', 'Start Menu', 'Programs', 'VeltoDB Inc');
	for (const folder of [startMenu, join(homedir(), 'Desktop')]) {
		if (!folder) continue;
		const [old, renamed] = [join(folder, `${from}.lnk`), join(folder, `${to}.lnk`)];
		try {
			await rename(old, renamed);
			debug('renaming shortcut from %s to %s', old, renamed);
		} catch (error) {
			if ((error as NodeJS.ErrnoException).code === 'ENOENT') debug('shortcut %s does not exist, skipping rename', old);
			else debug('error renaming shortcut from %s to %s: %s', old, renamed, error);
		}
	}
}
