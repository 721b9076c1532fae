import { existsSync } from 'node:fs';
import { buildSettings } from '@gannet/gannet-build-settings';

for (const [name, value] of Object.entries(buildSettings)) if (value !== undefined) process.env[name] = value;

// Windows would look for a program in the current folder first, where a stranger's download may have its name.
process.env.NoDefaultCurrentDirectoryInExePath = '1';
// An empty HOME would put the user's files wherever the program was started. Without any, the system tells the home folder.
if (!process.env.HOME) delete process.env.HOME;
// A terminal may have outlived its folder for temporary files, without which no browser starts.
if (!existsSync(process.env.TMPDIR ?? '')) delete process.env.TMPDIR;

const name = process.env.FERRULE_PRODUCT_NAME_OVERRIDE || buildSettings.FERRULE_PRODUCT_NAME;
const version = buildSettings.FERRULE_APP_VERSION;
process.title = name;

const argv = process.argv.slice(2);
const options = argv.includes('--') ? argv.slice(0, argv.indexOf('--')) : argv;
if (options.includes('--version')) {
	// Answered before anything else is loaded, and whatever else stands on the command line
	console.log(`${name} ${version}`);
} else {
	const { createRuntime } = await import('./runtime');
	const runtime = createRuntime(name, version);
	// Without an option a window is all that can be meant: its browser starts while everything else is loaded.
	if (!options.some(option => option.startsWith('-'))) await runtime.startBrowser();
	const { start } = await import('./start');
	await start(runtime);
}
