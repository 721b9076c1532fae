/*
 * Starts the built program as a user would and checks its command line, its failures at the start,
 * its menus, downloads, log and way of quitting. Most tests go through start(), which runs the
 * program in one home folder shared by the file and stops it after the test; run() covers
 * questions that need only text and an exit code. Small shell scripts placed first in PATH stand
 * in for the system's own commands and leave their arguments or input in files that the tests
 * read.
 */
import { execFile } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import { buildSettings } from '@gannet/gannet-build-settings';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { type Program, startProgram } from './program';

let home: string;
// Shared by the tests, so settings outlast a program, and folders that tests create in it need
// different names.
beforeAll(() => {
	home = mkdtempSync(join(tmpdir(), 'gannet-test-'));
});
afterAll(() => rmSync(home, { recursive: true, force: true }));

const start = async (options: Parameters<typeof startProgram>[0] = {}) => {
	// The options come last and may replace the shared home folder.
	const program = await startProgram({ home, ...options });
	onTestFinished(() => program.stop());
	return program;
};

const run = (...args: string[]) =>
	new Promise<{ code: number; stdout: string; stderr: string }>(resolve => {
		// Resolves for a failing program too, because the exit code is part of what is tested.
		// Without an error there is no code, and it counts as 0.
		execFile(process.execPath, [`${process.env.GANNET_DIST}/node/main.js`, ...args], (error, stdout, stderr) =>
			resolve({ code: Number(error?.code ?? 0), stdout, stderr }),
		);
	});

const { FERRULE_PRODUCT_NAME: name, FERRULE_APP_VERSION: currentVersion } = buildSettings;

test('questions on the command line are answered without a window, the first of them alone', async () => {
	const version = { code: 0, stdout: `${name} ${currentVersion}\n`, stderr: '' };
	// The version wins although --help stands before it, and the unknown --foo isn't reported.
	expect(await run('--help', '--version', '--foo')).toEqual(version);
	expect(await run('--foo', '--help')).toMatchObject({
		code: 0,
		stdout: expect.stringMatching(/^Available options:\n\n {2}--theme/),
		stderr: '',
	});
	expect(JSON.parse((await run('--versions')).stdout)).toMatchObject({
		node: process.versions.node,
		chromium: expect.stringMatching(/^\d+\./),
	});
	// The s flag lets the dot cross lines, so the pattern ties the first line of the example to
	// its last.
	expect((await run('--show-example-config')).stdout).toMatch(/^# Gannet supports .*# - readPreferenceTags: \S+\n$/s);
});

test('what a stranger has written into a file of connections does nothing to the terminal', async () => {
	const file = join(home, 'connections.json');
	// The doubled backslashes put JSON escapes into the file, so the control characters arise only
	// when the program parses it.
	writeFileSync(file, '{"type": "Gannet Connections", "version": "\\u001b]52;c;cm0gLXJm\\u0007"}');
	const program = await start({ args: ['--import-connections', file] });
	expect(await program.ended).toBe(1);
	// Each of the two control characters has become a space; the printable rest is harmless as
	// text and stays.
	expect(program.output).toContain('(expected version 1, got  ]52;c;cm0gLXJm )\n');
});

test('an unknown option stops the start, unless it is to be ignored', async () => {
	const program = await start({ args: ['--foo'] });
	const box = (await program.getWindow()).getByRole('alertdialog');
	await box.getByText('Unknown option "foo"').waitFor();
	// The program may end before Playwright has finished the click, which then rejects. The exit
	// code below decides, so that rejection is swallowed.
	await box
		.getByRole('button', { name: 'OK' })
		.click()
		.catch(() => {});
	expect(await program.ended).toBe(1);
	// Both the complaint and the hint must be printed, and two matches in all mean that neither is
	// repeated.
	expect(program.output.match(/Unknown option "foo"|Use --ignore-additional-command-line-flags/g)).toHaveLength(2);

	const tolerant = await start({ args: ['--foo', '--ignore-additional-command-line-flags'] });
	await (await tolerant.getWindow()).getByRole('menuitem', { name: 'Help' }).waitFor();
	expect(tolerant.output).toBe('');
});

test("an administrator's file that can't be read stops the start", async () => {
	const file = join(home, 'gannet.conf');
	// The second line isn't valid YAML, so the sound first line must not be applied on its own.
	writeFileSync(file, 'readOnly: true\n: [');
	const program = await start({ env: { GANNET_GLOBAL_CONFIG_FILE_FOR_TESTING: file } });
	const box = (await program.getWindow()).getByRole('alertdialog');
	await box.getByText('Invalid global configuration file').waitFor();
	// Nobody presses OK here: even when the program is stopped from outside, the failed start has
	// to show in its exit code.
	await program.stop();
	expect(await program.ended).toBe(1);
});

test('a start that fails says why', async () => {
	const broken = join(home, 'broken');
	mkdirSync(join(broken, '.config', name), { recursive: true });
	// A plain file sits where a folder is needed, so creating anything beneath it fails whatever
	// the user's permissions are.
	writeFileSync(join(broken, '.config', name, 'Users'), 'not a folder');
	const program = await start({ home: broken });
	const box = (await program.getWindow()).getByRole('alertdialog');
	await box.getByText("Gannet can't keep its files in").waitFor();
	await box
		.getByRole('button', { name: 'OK' })
		.click()
		.catch(() => {});
	expect(await program.ended).toBe(1);
});

// Two kinds of damage: JSON that breaks off, where the file as a whole is lost, and sound JSON
// with a text in place of a boolean, where only that setting falls back.
test.each([
	['{"readOnly": true, "th', 'The file with your settings was damaged'],
	['{"readOnly": "true"}', 'These settings are at their defaults: readOnly.'],
])('settings that can’t be read are told before the first window, and kept: %s', async (settings, message) => {
	// A home of its own, since the damaged settings would disturb the other tests.
	const home = mkdtempSync(join(tmpdir(), 'gannet-test-'));
	onTestFinished(() => rmSync(home, { recursive: true, maxRetries: 9, retryDelay: 100 }));
	const folder = join(home, '.config', name, 'AppPreferences');
	mkdirSync(folder, { recursive: true });
	writeFileSync(join(folder, 'General.json'), settings);
	const program = await start({ home, isFirstStart: true });
	const question = await program.getWindow();
	const box = question.getByRole('alertdialog');
	await box.getByText(message).waitFor();
	await box
		.getByRole('button', { name: 'OK' })
		.click()
		.catch(() => {});
	// The question has to be gone before the next getWindow call, which would otherwise return it
	// again.
	await expect.poll(() => question.isClosed()).toBe(true);
	await (await program.getWindow()).getByRole('dialog', { name: 'Welcome to Gannet' }).waitFor();
	// Reads whatever files the folder holds now, so the test doesn't depend on the name of the
	// backup. Without its first and last character, {"readOnly": "true"} becomes "readOnly":
	// "true", which also matches inside a larger object.
	const kept = readdirSync(folder).map(file => readFileSync(join(folder, file), 'utf8'));
	expect(kept.join()).toContain(settings.slice(1, -1));
});

test('text is found in the window', async () => {
	const window = await (await start()).getWindow();
	await window.getByRole('tab', { name: 'Welcome' }).waitFor();
	await window.keyboard.press('Control+F');
	await window.getByRole('textbox').fill('WELCOME to');
	// Matches are marked through the highlight registry and not by elements, so the text has to be
	// read from its ranges. No highlight gives an empty list, and that gives ''.
	const getPlace = () => window.evaluate("String([...(CSS.highlights.get('found-text-current') ?? [])])");
	await window.keyboard.press('Enter');
	// Typed as "WELCOME to" but found as "Welcome to": the search ignores case.
	await expect.poll(getPlace).toBe('Welcome to');
	await window.keyboard.press('Escape');
	await expect.poll(getPlace).toBe('');
	expect(await window.getByRole('textbox').count()).toBe(0);
});

test('a menu item that is chosen while the window loads is carried out then', async () => {
	const window = await (await start()).getWindow();
	await window.getByTestId('home').waitFor();
	let load = () => {};
	// The executor runs at once, so load already releases the script when the route is set up.
	const mayLoad = new Promise<void>(resolve => (load = resolve));
	await window.route('**/application*.js', async route => {
		await mayLoad;
		await route.continue();
	});
	// Waiting for the load event would never end, as the script is held back until load() is
	// called further down.
	await window.reload({ waitUntil: 'commit' });
	await window.getByRole('menuitem', { name: 'Connections' }).click();
	await window.getByRole('menuitem', { name: 'Import Saved Connections' }).click();
	// Proves that the menu item was chosen before the program's page was there; otherwise the test
	// would pass without testing the delay.
	expect(await window.getByTestId('home').count()).toBe(0);
	load();
	await window.getByRole('dialog', { name: 'Import saved connections' }).waitFor();
});

test('the log of the running program opens as a text, and what the system can’t open is told', async () => {
	const bin = join(home, 'bin');
	mkdirSync(bin);
	// Takes the place of the system's opener, and copies the file it is given to a known place.
	// The mode makes it executable.
	writeFileSync(join(bin, 'xdg-open'), `#!/bin/sh\ncp "$1" "${home}/opened"\n`, { mode: 0o755 });
	// The folder has to stand first in PATH to win over an installed xdg-open. TMPDIR keeps the
	// extracted texts inside the home folder, which is deleted at the end.
	const program = await start({ env: { TMPDIR: home, PATH: `${bin}:${process.env.PATH}` } });
	const window = await program.getWindow();
	await window.getByRole('menuitem', { name: 'Help' }).click();
	await window.getByRole('menuitem', { name: 'Open Log File' }).click();
	await window.getByRole('button', { name: 'Extract and open as .txt' }).click();
	await expect.poll(() => existsSync(join(home, 'opened'))).toBe(true);
	expect(readFileSync(join(home, 'opened'), 'utf8')).toMatch(/"msg":"Starting logging".*\n$/s);

	// The licence of the program, of a library in its window, one in its other processes, and one whose drawings it has
	await window.keyboard.press('Alt+H');
	await window.keyboard.press('l');
	// The names must come in this order, each with anything in between, and react and ws with a
	// version.
	const license = /^Gannet\n.*\nbootstrap-icons\n.*\nreact \d.*Permission is hereby.*\nws \d/s;
	// Polled for its content, because the file with the copied log is there already and has to be
	// overwritten first.
	await expect.poll(() => readFileSync(join(home, 'opened'), 'utf8')).toMatch(license);

	// A system that can't open anything
	writeFileSync(join(bin, 'xdg-open'), '#!/bin/sh\nexit 3\n');
	// The rewritten script is still executable: a mode counts only when a file is created. The box
	// has to name what couldn't be opened, a path in one case and an address in the other.
	for (const [key, place] of [
		['l', /\/License\.txt$/],
		['o', /^https:.*\/docs\/gannet\/$/],
	] as const) {
		await window.keyboard.press('Alt+H');
		await window.keyboard.press(key);
		const box = window.getByRole('alertdialog', { name: 'The system could not open this.' });
		await box.getByText(place).waitFor();
		await box.getByRole('button', { name: 'OK' }).click();
		// The boxes have the same name, so the second round could take the old one for its own,
		// and its keys would go to the box instead of the menu.
		await box.waitFor({ state: 'detached' });
	}
});

test('the window tells how a download ends, and shows the file', async () => {
	const bin = join(home, 'file-manager');
	mkdirSync(bin);
	// Writes down its arguments, which shows what the program would have asked the file manager to
	// reveal.
	writeFileSync(join(bin, 'gdbus'), `#!/bin/sh\necho "$@" > "${home}/shown"\n`, { mode: 0o755 });
	const program = await start({ env: { PATH: `${bin}:${process.env.PATH}` } });
	const window = await program.getWindow();
	await window.getByRole('tab', { name: 'Welcome' }).waitFor();
	// Clicks a link to a blob from within the page. Revoking the address before the click makes
	// the download fail without any server.
	const download = (filename: string, isGone: boolean) =>
		window.evaluate(`{
			const href = URL.createObjectURL(new Blob(['{}']));
			if (${isGone}) URL.revokeObjectURL(href);
			Object.assign(document.createElement('a'), { href, download: '${filename}' }).click();
		}`);
	await download('gone.json', true);
	await window.getByText('Failed to download gone.json').waitFor();
	await download('export.json', false);
	await window.getByText('File download complete').waitFor();
	// By key: a pile of notices fans out under the pointer, and a slow machine would click beside the button.
	await window.getByRole('button', { name: 'show file' }).press('Enter');
	const file = join(home, 'Downloads', 'export.json');
	// Until the script has written its file the value is false, on which toContain fails, and so
	// the poll goes on.
	await expect.poll(() => existsSync(join(home, 'shown')) && readFileSync(join(home, 'shown'), 'utf8')).toContain(file);
	expect(readFileSync(file, 'utf8')).toBe('{}');
});

/**
 * Chooses Exit in the menu and hands back a locator for the question, without waiting for it:
 * whether a box appears is up to the caller.
 */
const quit = async (program: Program) => {
	const window = await program.getWindow();
	await window.getByRole('menuitem', { name: 'Connections' }).click();
	await window.getByRole('menuitem', { name: 'Exit' }).click();
	return window.getByRole('alertdialog');
};

test('quitting asks until the user has enough of it, and the log tells the run from start to end', async () => {
	// Neither "new" nor "logs" exists yet, so the program has to create both.
	const env = { VELTODB_GANNET_TEST_LOG_DIR: join(home, 'new', 'logs') };
	const first = await start({ env: { ...env, VELTODB_GANNET_TEST_UNCAUGHT_EXCEPTION: '1' } });
	const box = await quit(first);
	await box.getByRole('button', { name: 'Cancel' }).click();
	// A locator is resolved at each use, so box, which comes from the first attempt, also finds
	// the second question below.
	await (await quit(first)).getByLabel('Do not ask me again').check();
	await box
		.getByRole('button', { name: 'Quit' })
		.click()
		.catch(() => {});
	expect(await first.ended).toBe(0);

	// The folder was new and has seen one run, so its first entry is the log of that run.
	const [log = ''] = readdirSync(env.VELTODB_GANNET_TEST_LOG_DIR);
	const records = gunzipSync(readFileSync(join(env.VELTODB_GANNET_TEST_LOG_DIR, log)))
		.toString()
		.trimEnd()
		.split('\n')
		.map(line => JSON.parse(line));
	const [startRecord, ...others] = records;
	expect(startRecord.msg).toBe('Starting logging');
	// Events from before the log was opened are written after the start record but carry earlier
	// times. For [true, true, false] the last true is at 1, which gives 2; with no early event, -1
	// gives 0.
	const isEarly = others.map(({ t }) => t.$date < startRecord.t.$date);
	expect(isEarly.lastIndexOf(true) + 1).toBe(startRecord.attr.pendingEarlyLogEventCount);
	// The last line shows that the log was completed before the process ended.
	expect(records.at(-1)).toMatchObject({ c: 'GANNET-MAIN', msg: 'Closing application' });
	const errors = records.filter(({ s }) => s === 'F');
	// Comparing arrays includes their length: the fake exception is the only fatal record, and the
	// program ran on after it until the user quit.
	expect(errors).toMatchObject([{ c: 'GANNET-MAIN', id: 1_001_000_002, msg: 'Uncaught exception: fake exception' }]);

	// Whoever would lose something is asked all the same.
	const second = await start({ env });
	const window = await second.getWindow();
	await window.getByRole('menuitem', { name: 'Connections' }).waitFor(); // until then the document may still change
	await window.keyboard.press('Control+,');
	const settings = window.getByRole('dialog', { name: 'Settings' });
	// Leaves an unsaved change in the dialog, which is what the warning is about.
	await settings.getByText('Set Read-Only Mode').click();
	await window.keyboard.press('Control+Q');
	const warning = window.getByRole('alertdialog');
	await warning.getByText('You will lose what you have written in "Settings".').waitFor();
	await warning.getByRole('button', { name: 'Cancel' }).click();
	await settings.getByRole('button', { name: 'Cancel' }).click();
	// Nothing is left to lose, so no box comes, and the window may vanish while Exit is being
	// clicked. The exit code tells whether it worked.
	await quit(second).catch(() => {});
	expect(await second.ended).toBe(0);
});
