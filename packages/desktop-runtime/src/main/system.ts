import { type SpawnOptions, spawn } from 'node:child_process';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { MessageBoxAnswer, MessageBoxOptions } from '../message-box';

/** The folder of everything that a program of this name keeps for its user. */
export function getUserDataPath(appName: string) {
	const { platform, env } = process;
	if (platform === 'darwin') return join(homedir(), 'Library', 'Application Support', appName);
	if (platform === 'win32') return join(env.APPDATA ?? join(homedir(), 'AppData', 'Roaming'), appName);
	return join(env.XDG_CONFIG_HOME || join(homedir(), '.config'), appName);
}

/** Runs a program of the system. One that still runs after some seconds has taken what it was given. */
const run = (program: string, args: string[], options: SpawnOptions = {}) =>
	new Promise<void>((resolve, reject) => {
		const child = spawn(program, args, { stdio: 'ignore', detached: true, ...options });
		const timer = setTimeout(resolve, 5000);
		child.once('error', reject);
		child.once('exit', code => {
			clearTimeout(timer);
			if (code) reject(new Error(`${program} ended with code ${code}`));
			else resolve();
		});
		child.unref();
	});

/** Opens a file or an address with whatever the system has for it. */
function open(target: string) {
	if (process.platform === 'darwin') return run('open', [target]);
	if (process.platform === 'win32') return run('rundll32', ['url.dll,FileProtocolHandler', target]);
	return run('xdg-open', [target]);
}

/** Whether an address is one that the system may be asked to open. */
export const isOutsideAddress = (url: string) => ['http:', 'https:', 'mailto:'].includes(new URL(url).protocol);

/** Opens an address in the system's browser or mail program; fulfils when the system has taken it. */
export async function openExternal(url: string) {
	const { protocol, href } = new URL(url);
	if (!isOutsideAddress(url)) throw new Error(`Addresses with ${protocol} aren't opened`);
	await open(href);
}

/**
 * Opens an address that the system has handed to the browser of our own windows. A Mac takes any copy of a browser that
 * already runs for the user's own, unless it is told to start another.
 */
export const openInOtherBrowser = (url: string) =>
	process.platform === 'darwin' ? run('open', ['-n', url]) : openExternal(url);

/** Opens a file with the program that the system has for its kind. */
export const openPath = (path: string) => open(path);

/** Shows a file in the system's file manager. */
export async function showItemInFolder(path: string) {
	if (process.platform === 'darwin') return run('open', ['-R', path]);
	if (process.platform === 'win32') {
		// Explorer knows quotes around the path alone, not around the whole argument, where Node would put them for a blank.
		const explorer = run('explorer', [`/select,"${path}"`], { windowsVerbatimArguments: true });
		return explorer.catch(() => {}); // it always ends with code 1
	}
	const address = pathToFileURL(path).href.replaceAll("'", '%27');
	const fileManager = 'org.freedesktop.FileManager1';
	try {
		await run('gdbus', [
			...['call', '--session', '--dest', fileManager, '--object-path', '/org/freedesktop/FileManager1'],
			...['--method', `${fileManager}.ShowItems`, `['${address}']`, ''],
		]);
	} catch {
		await open(dirname(path)); // no file manager that could mark the file
	}
}

/** Opens something for the user in one of these ways. If the system can't, the window tells where that is. */
export const openOrTell = async (
	window: { showMessageBox(options: MessageBoxOptions): Promise<MessageBoxAnswer> },
	open: (target: string) => Promise<void>,
	target: string,
): Promise<void> => {
	await open(target).catch(() =>
		window.showMessageBox({ type: 'error', message: 'The system could not open this.', detail: target }),
	);
};
