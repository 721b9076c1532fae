// Installs the npm packages and the system's programs that a command needs.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { accessSync, constants, existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { createInterface } from 'node:readline/promises';
import { findChromium } from './chromium.mjs';

/**
 * Holds the hash of the lock file that was installed last. It lies inside node_modules so that it
 * disappears together with the packages.
 */
const stamp = join('node_modules', '.gannet-installed');

/** Installs the npm packages when they are missing or the lock file has changed since. */
export function ensurePackages() {
	const wanted = createHash('sha256').update(readFileSync('package-lock.json')).digest('hex');
	const isInstalled = () => existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted;
	if (isInstalled()) return;
	const finish = waitForOtherInstallation();
	// Another process may have installed the same packages during the wait, so the stamp is read
	// again.
	if (!isInstalled()) {
		console.log('Installing the npm packages …');
		const { status } = spawnSync('npm', ['ci', '--no-audit', '--no-fund', '--loglevel', 'error'], {
			stdio: 'inherit',
			shell: process.platform === 'win32',
		});
		// The stamp is written only after success, so a failed installation is tried again next
		// time. A failure just sets the exit code here, because the folder that holds others back
		// must be removed before the process ends.
		if (status === 0) writeFileSync(stamp, wanted);
		else process.exitCode = status ?? 1;
	}
	finish();
	if (process.exitCode) process.exit();
}

/** Commands that start at the same time would remove each other's packages. Gives the function that lets others begin. */
function waitForOtherInstallation() {
	// Creating a folder either succeeds or fails with EEXIST, so of several processes just one
	// gets it.
	const folder = '.installing';
	const pause = new Int32Array(new SharedArrayBuffer(4));
	for (;;) {
		try {
			mkdirSync(folder);
			return () => rmSync(folder, { recursive: true, force: true });
		} catch (error) {
			if (error.code !== 'EEXIST') {
				console.error(`The npm packages can't be installed in ${process.cwd()}: ${error.message}`);
				process.exit(1);
			}
			// One that was killed has left it behind.
			if (Date.now() - statSync(folder, { throwIfNoEntry: false })?.mtimeMs > 300_000)
				rmSync(folder, { recursive: true, force: true });
			// Nobody changes this value, so the wait runs out after half a second: a sleep that
			// needs no promise and keeps this function synchronous.
			Atomics.wait(pause, 0, 0, 500);
		}
	}
}

/** A program that some command runs, and Debian's package that brings it. */
const debianPackages = {
	chromium: 'chromium',
	Xvfb: 'xvfb',
	'dbus-daemon': 'dbus',
	'gnome-keyring-daemon': 'gnome-keyring',
	sshd: 'openssh-server',
};

function isInstalled(program) {
	if (program === 'chromium') return !!findChromium();
	if (process.platform !== 'linux') return true; // only Linux runs the tests' helpers
	// sshd usually lies in /usr/sbin, which the PATH of ordinary users may lack.
	return [...(process.env.PATH ?? '').split(delimiter), '/usr/sbin'].some(folder => {
		try {
			accessSync(join(folder, program), constants.X_OK);
			return true;
		} catch {
			return false;
		}
	});
}

/**
 * Returns only when all the programs are there; otherwise it ends the process with code 1.
 */
export async function ensurePrograms(programs) {
	const missing = programs.filter(program => !isInstalled(program));
	if (!missing.length) return;
	const packages = missing.map(program => debianPackages[program]);
	const isRoot = process.getuid?.() === 0;
	const command = `${isRoot ? '' : 'sudo '}apt-get install -y ${packages.join(' ')}`;
	const hasApt = process.platform === 'linux' && existsSync('/usr/bin/apt-get');
	// Without a terminal nobody can answer or type a password for sudo, so only root installs
	// unasked. At a terminal the answer decides, and just pressing Enter means yes.
	let install = hasApt && isRoot && !process.stdin.isTTY;
	if (hasApt && process.stdin.isTTY) {
		const terminal = createInterface({ input: process.stdin, output: process.stdout });
		const answer = await terminal.question(`Missing: ${missing.join(', ')}. Run "${command}"? [Y/n] `);
		terminal.close();
		install = /^(y|yes|)$/i.test(answer.trim());
	}
	if (install) {
		const apt = (...args) =>
			spawnSync(isRoot ? 'apt-get' : 'sudo', isRoot ? args : ['apt-get', ...args], {
				stdio: ['inherit', 'ignore', 'inherit'],
				env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
			});
		console.log(`Installing ${packages.join(', ')} …`);
		apt('update');
		apt('install', '-y', '--no-install-recommends', ...packages);
	}
	// The exit codes of apt-get are not looked at; what counts is whether the programs can be
	// found now.
	const still = programs.filter(program => !isInstalled(program));
	if (!still.length) return;
	const advice = hasApt ? `Run: ${command}` : 'Install Chromium, Chrome, Edge or Brave, or name one in CHROMIUM_PATH.';
	console.error(`Missing: ${still.join(', ')}. ${advice}`);
	process.exit(1);
}
