// Every command of this repository starts here: it installs what is missing and then does what its name says.
import { spawnSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { ensurePackages, ensurePrograms } from './setup.mjs';

const root = dirname(dirname(fileURLToPath(import.meta.url)));
process.chdir(root);

const { node } = process.versions;
const oldestNode = JSON.parse(readFileSync('package.json', 'utf8')).engines.node.replace('>=', '');
if (node.localeCompare(oldestNode, 'en', { numeric: true }) < 0) {
	console.error(`Gannet needs Node ${oldestNode} or newer; this is ${node}.`);
	process.exit(1);
}

const [command, ...args] = process.argv.slice(2);
// Everybody on the machine can read a process's arguments, and a connection string may hold a password.
process.title = `gannet ${command}`;

const run = (file, args, env = process.env) => {
	const { status, signal } = spawnSync(process.execPath, [file, ...args], { stdio: 'inherit', env });
	if (signal) process.kill(process.pid, signal);
	if (status !== 0) process.exit(status ?? 1);
};
const vite = join('node_modules', 'vite', 'bin', 'vite.js');
process.env.GANNET_DIST ??= 'dist';
const build = () =>
	// The test runner sets another NODE_ENV, with which the program would get React's slow development form.
	run(vite, ['build', '--logLevel', 'warn', '--bypass-lock'], { ...process.env, NODE_ENV: 'production' });

const commands = {
	setup() {},
	async start() {
		await ensurePrograms(['chromium']);
		build();
		run(join(process.env.GANNET_DIST, 'node', 'main.js'), args);
	},
	async demo() {
		await ensurePrograms(['chromium']);
		build();
		run(join(process.env.GANNET_DIST, 'node', 'demo.js'), args);
	},
	async gallery() {
		run(vite, ['--config', 'gallery/vite.config.ts', '--bypass-lock', ...args]);
	},
	async test() {
		await ensurePrograms(['chromium', 'Xvfb', 'dbus-daemon', 'gnome-keyring-daemon', 'sshd']);
		const { test } = await import('./test.mjs');
		process.exit(await test(args, build));
	},
	async bench() {
		await ensurePrograms(['chromium', 'Xvfb']);
		const { bench } = await import('./bench.mjs');
		process.exit(await bench(args, build));
	},
};

if (!Object.hasOwn(commands, command)) {
	console.error(`Unknown command: ${command}. There are ${Object.keys(commands).join(', ')}.`);
	process.exit(1);
}
ensurePackages();
await commands[command]();
