import { execFile } from 'node:child_process';
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { distribution } from '@gannet/desktop-runtime/main';
import { applicationManifest, buildSettings } from '@gannet/gannet-build-settings';
import { createLogger } from '@gannet/gannet-logging';
import escapeRegExp from 'lodash/escapeRegExp';
import type { MainApplication } from './application';

type Action = 'install' | 'uninstall';
type Protocol = (typeof applicationManifest.protocols)[number];

const { log, veltoLogId, debug } = createLogger('GANNET-MAIN');
const execute = promisify(execFile);
/** The end of the program waits for this, but not for a command that hangs. */
const run = (command: string, args: string[]) => execute(command, args, { timeout: 5000 });

/** What starts Gannet with a link, which follows as the last argument. After "--" nothing is read as an option. */
export const protocolLaunchArgs = () => [process.execPath, join(distribution, 'node', 'main.js'), '--'];

/** Makes Gannet the program that the system opens links to databases with, as long as the user wants that. */
export async function setupURLProtocolHandlers({ preferences }: Pick<MainApplication, 'preferences'>): Promise<void> {
	const isUninstalled = process.argv.includes('--squirrel-uninstall');
	if (!isUninstalled && !preferences.getPreferences().installURLHandlers) return;
	preferences.onPreferenceValueChanged('installURLHandlers', isWanted => {
		void modifyProtocolHandlers(isWanted ? 'install' : 'uninstall');
	});
	await modifyProtocolHandlers(isUninstalled ? 'uninstall' : 'install');
}

/** Never fails: Gannet works as well without links. */
export async function modifyProtocolHandlers(action: Action, protocols?: Protocol[]): Promise<void> {
	log.info(veltoLogId(1_001_000_169), 'Protocol handling', 'Modifying protocol handlers', { action, protocols });
	const wanted = protocols ?? applicationManifest.protocols;
	if (process.platform === 'win32') await modifyRegistry(action, wanted);
	if (process.platform === 'linux')
		await modifyDesktopEntry(action, wanted).catch(error => debug('Could not change the desktop entry', error));
}

const quoteForWindows = (args: string[]) => args.map(argument => `"${argument}"`).join(' ');

async function modifyRegistry(action: Action, protocols: Protocol[]) {
	for (const { name, schemes } of protocols) {
		for (const scheme of schemes) {
			try {
				if (action === 'install') await addToRegistry(name, scheme);
				else await removeFromRegistry(scheme);
			} catch (error) {
				log.error(
					veltoLogId(1_001_000_168),
					'Protocol handling',
					'Could not modify win32 registry for protocol scheme',
					{ name, scheme, error: (error as Error).message },
				);
			}
		}
	}
}

const registryKey = (scheme: string) => `HKCU\\Software\\Classes\\${scheme}`;

async function addToRegistry(name: string, scheme: string) {
	const key = registryKey(scheme);
	const values: [key: string, name: string | undefined, data: string][] = [
		[key, undefined, `URL:${name}`],
		[key, 'URL Protocol', ''],
		[`${key}\\DefaultIcon`, undefined, process.execPath],
		[`${key}\\shell\\open\\command`, undefined, `${quoteForWindows(protocolLaunchArgs())} "%1"`],
	];
	for (const [key, name, data] of values)
		await run('reg', ['add', key, ...(name ? ['/v', name] : ['/ve']), '/t', 'REG_SZ', '/d', data, '/f']);
}

/** Whether the registry's command is ours. It is printed in an old character set, in which only ASCII is certain. */
function isOurs(output: string) {
	const ours = escapeRegExp(quoteForWindows(protocolLaunchArgs())).replace(/[^\0-\x7f]+/g, '.+');
	return new RegExp(ours).test(output);
}

/** Removes our command from the registry, unless another program has taken the links over since. */
async function removeFromRegistry(scheme: string) {
	const key = registryKey(scheme);
	const command = await run('reg', ['query', `${key}\\shell\\open\\command`, '/ve']).catch(() => undefined);
	if (command && isOurs(command.stdout)) await run('reg', ['delete', key, '/f']);
}

/** Only what needs quotation marks gets them: not every program that reads such files knows them. */
const quoteForDesktopEntry = (argument: string) => {
	const text = argument.replaceAll('%', '%%');
	if (/^[\w@%+=:,./-]+$/.test(text)) return text;
	// The text is escaped twice: for the command, and for the file.
	return `"${text.replace(/["`$\\]/g, '\\$&').replaceAll('\\', '\\\\')}"`;
};

export function createDesktopEntry(name: string, command: string[], types: string[]) {
	return [
		'[Desktop Entry]',
		'Type=Application',
		`Name=${name}`,
		`Exec=${command.map(quoteForDesktopEntry).join(' ')} %u`,
		'NoDisplay=true',
		`MimeType=${types.join(';')};`,
		'',
	].join('\n');
}

async function modifyDesktopEntry(action: Action, protocols: Protocol[]) {
	const { FERRULE_PRODUCT: product, FERRULE_PRODUCT_NAME: name } = buildSettings;
	const folder = join(process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share'), 'applications');
	const file = `${product}.desktop`;
	const path = join(folder, file);
	if (action === 'uninstall') return rm(path, { force: true });

	const types = protocols.flatMap(({ schemes }) => schemes).map(scheme => `x-scheme-handler/${scheme}`);
	const entry = createDesktopEntry(name, protocolLaunchArgs(), types);
	const present = await readFile(path, 'utf8').catch(() => undefined);
	if (present === entry) return;
	await mkdir(folder, { recursive: true });
	await writeFile(path, entry);
	// The program offers itself for links once: the user may choose another one in the system's settings.
	if (present === undefined) await run('xdg-mime', ['default', file, ...types]);
}
