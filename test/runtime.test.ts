/*
 * Tests the desktop runtime with a small program of its own, which beforeAll builds once for all
 * tests. Each test starts that program through start, which also sees to its end, and drives its
 * windows with Playwright. Code run inside a page reaches the runtime through functions on the
 * page's globalThis, typed as TestGlobals. What happens in the main process is read from the
 * printed output, the exit code, or traces in the file system and the process list.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import type { Page } from 'playwright';
import { build } from 'vite';
import { beforeAll, expect, onTestFinished, test } from 'vitest';
import type { TestGlobals } from '../packages/desktop-runtime/src/test-service';
import { type Program, startProgram } from './program';

const source = resolve('packages/desktop-runtime/src');
/**
 * An absolute path, because Vite would take a relative outDir from the root of each build, and the
 * two builds have different roots.
 */
const output = resolve(process.env.GANNET_DIST ?? 'dist', 'runtime-test');

beforeAll(async () => {
	const common = { configFile: false, logLevel: 'error' } as const;
	// The page's output lies outside its root, where Vite doesn't empty a folder unless told to.
	const target = { emptyOutDir: true, reportCompressedSize: false };
	await build({ ...common, root: `${source}/page/test-window`, build: { ...target, outDir: `${output}/app` } });
	// The keys name the built files: start relies on finding main.js in the node folder.
	const input = { main: `${source}/main/test-main.ts`, host: `${source}/host/test-host.ts` };
	await build({ ...common, build: { ...target, ssr: true, outDir: `${output}/node`, rolldownOptions: { input } } });
});

type Options = Parameters<typeof startProgram>[0];

async function start(options: Options = {}) {
	// The script comes after the options, so that no caller can replace it.
	const program = await startProgram({ ...options, script: `${output}/node/main.js` });
	// Registered at once, so that a test that fails at a later step still leaves no program
	// behind.
	onTestFinished(() => program.stop());
	return program;
}

const waitForOutput = (program: Program, text: string) => expect.poll(() => program.output).toContain(text);

async function getWindow(program: Program, index = 0) {
	const window = await program.getWindow(index);
	// The load state that program.getWindow waits for isn't enough: the page sets this mark
	// itself, and the tests use its functions right after.
	await window.locator('[data-ready]').waitFor();
	return window;
}

const chooseMenuItem = async (window: Page, menu: string, item: string) => {
	await window.getByRole('menuitem', { name: menu }).click();
	await window.getByRole('menuitem', { name: item }).click();
};

test('menu, message box, second window and quit', async () => {
	const program = await start();
	const first = await getWindow(program);
	await chooseMenuItem(first, 'File', 'New Window');
	const second = await getWindow(program, 1);
	// Playwright sends the function's source to the page, so globalThis is the page's own, and
	// variables of the test can't be used inside.
	const getId = () => (globalThis as unknown as TestGlobals).getWindowId();
	expect([await first.evaluate(getId), await second.evaluate(getId)]).toEqual([1, 2]);

	for (const window of [first, second]) {
		// The browser's warnings would stand in a bar between the title and the page.
		expect(await window.evaluate('outerHeight - innerHeight')).toBeLessThan(35);
		expect(await window.evaluate('outerWidth')).toBe(1000);
	}

	await second.keyboard.press('Control+K');
	await second.getByRole('alertdialog').waitFor();
	await second.reload();
	// The locator searches the newly loaded page, so this passes only if the unanswered question
	// is shown again after the reload.
	const box = second.getByRole('alertdialog');
	await box.getByText('Do not ask me again').click();
	await box.getByRole('button', { name: 'Cancel' }).click();
	await waitForOutput(program, 'answer {"button":1,"checkbox":true}');

	// The window may vanish before Playwright has heard that its click succeeded. That error is
	// ignored; the exit code and the events decide.
	await chooseMenuItem(first, 'File', 'Exit').catch(() => {});
	expect(await program.ended).toBe(0);
	// Drops the first line, which holds the answer awaited above. The rest is compared exactly, so
	// order counts, and the empty text at the end stems from the final line break.
	const events = program.output.split('\n').slice(1);
	expect(events).toEqual(['quit-requested 2', 'closed 1', 'closed 2', 'all-closed', 'will-quit', 'work done', '']);
});

test('a window that is larger than the screen fills it, and reaches no further', async () => {
	const window = await getWindow(await start({ args: ['--huge'] }));
	// The system may keep a pixel for itself, so that the window isn't taken for one in full-screen mode.
	const getRest = `[
		screenX - screen.availLeft,
		screenY - screen.availTop,
		screen.availWidth - outerWidth,
		screen.availHeight - outerHeight,
	].map(pixels => pixels === 1 ? 0 : pixels)`;
	// A rest of one pixel counts as none, so [0, 0, 1, 0] passes. A window that reaches too far
	// gives a negative rest, such as -1, and fails.
	await expect.poll(() => window.evaluate(getRest)).toEqual([0, 0, 0, 0]);
});

test('a window that would lose something says so before it loads anew or closes', async () => {
	const program = await start();
	const window = await getWindow(program);
	// Playwright dismisses dialogs by itself as long as nobody listens for them. An empty listener
	// leaves them to the program.
	window.on('dialog', () => {}); // the program answers the browser's own question
	const protect = () =>
		window.evaluate(() => (globalThis as unknown as TestGlobals).protectWindow(() => ['the draft', 'the import']));
	// The callback lives in the page and is gone after a reload, which is why this is called again
	// further down.
	await protect();
	const box = window.getByRole('alertdialog');
	for (const item of ['Close', 'Reload']) {
		await chooseMenuItem(window, 'File', item);
		await box.getByText(`Are you sure you want to ${item.toLowerCase()} the window?`).waitFor();
		await box.getByText('You will lose the draft and the import.').waitFor();
		await box.getByRole('button', { name: 'Cancel' }).click();
	}
	await chooseMenuItem(window, 'File', 'Reload');
	// Listening starts before the click, or a quick reload could be over before anybody waits for
	// it.
	const loaded = window.waitForEvent('load');
	await box.getByRole('button', { name: 'Reload' }).click();
	await loaded;
	await getWindow(program);
	await protect();
	await chooseMenuItem(window, 'File', 'Close');
	await box.getByText('You will lose the draft and the import.').waitFor();
	await box
		.getByRole('button', { name: 'Close' })
		.click()
		.catch(() => {});
	expect(await program.ended).toBe(0);
});

test('edit commands, zoom, colours and the clipboard', async () => {
	const program = await start();
	const window = await getWindow(program);
	const text = window.getByRole('textbox');
	await text.focus();
	await chooseMenuItem(window, 'Edit', 'Select All');
	await chooseMenuItem(window, 'Edit', 'Cut');
	await expect.poll(() => text.inputValue()).toBe('');
	await window.evaluate(() => (globalThis as unknown as TestGlobals).writeClipboard('from the page'));
	await chooseMenuItem(window, 'Edit', 'Paste');
	await expect.poll(() => text.inputValue()).toBe('from the page');
	// Takes back the paste alone: the field is empty again, as the cut had left it.
	await window.evaluate(() => (globalThis as unknown as TestGlobals).runEditCommand('undo'));
	await expect.poll(() => text.inputValue()).toBe('');

	const getWidth = () => window.evaluate('innerWidth');
	await window.keyboard.press('Control+=');
	await window.keyboard.press('Control+=');
	// Two steps enlarge the page to 1.2 times its size, so the 1000 pixels hold only 833 of the
	// page's own, 833.3 rounded down.
	await expect.poll(getWidth).toBe(Math.floor(1000 / 1.2));
	await expect.poll(() => window.evaluate('getComputedStyle(document.body).minWidth')).toBe('500px');
	await window.keyboard.press('Control+N');
	// A new window takes over the current zoom instead of beginning at 1000.
	expect(await (await getWindow(program, 1)).evaluate('innerWidth')).toBe(Math.floor(1000 / 1.2));
	await window.keyboard.press('Control+-');
	await window.keyboard.press('Control+-');
	await expect.poll(getWidth).toBe(1000);

	const isDark = () => window.evaluate('matchMedia("(prefers-color-scheme: dark)").matches');
	expect(await isDark()).toBe(true);
	await chooseMenuItem(window, 'View', 'Light');
	await expect.poll(isDark).toBe(false);
});

test('a small answer overtakes a large one', async () => {
	const window = await getWindow(await start());
	const result = await window.evaluate(() => (globalThis as unknown as TestGlobals).streamAndCall(20));
	// The argument counts mebibytes: 20 * 2 ** 20 is 20,971,520 bytes, all of which must arrive
	// although the small answer came first.
	expect(result).toEqual({ order: ['small', 'large'], received: 20 * 2 ** 20 });
});

test('the page stays where it is, and addresses outside go to the system', async () => {
	const folder = mkdtempSync(join(tmpdir(), 'gannet-test-'));
	onTestFinished(() => rmSync(folder, { recursive: true }));
	// Stands in for the system's opener and appends each address that it is given to a file. It
	// needs the executable mode, and its folder has to come first in PATH to be found before the
	// real one.
	writeFileSync(join(folder, 'xdg-open'), `#!/bin/sh\necho "$1" >> ${folder}/opened`, { mode: 0o755 });
	const program = await start({ env: { PATH: `${folder}:${process.env.PATH}` } });
	const window = await getWindow(program);
	const address = window.url();
	await window.evaluate(() => {
		const { document, location } = globalThis as unknown as { document: { title: string }; location: { href: string } };
		document.title = 'same document';
		location.href = 'http://gannet.localhost/?99';
	});
	for (const key of ['Control+W', 'F5', 'Control+R', 'Alt+ArrowLeft', 'Control+T']) await window.keyboard.press(key);
	// The title was set by script, so loading any document, even the same one again, would have
	// lost it.
	expect(await window.title()).toBe('same document');
	expect(window.url()).toBe(address);

	await window.getByRole('link', { name: 'outside' }).click();
	// The final undefined keeps Playwright from having to return what open() gives. The file
	// address is missing from the expected list below, so it must not be handed on.
	await window.evaluate('open("mailto:support@example.org"), open("file:///etc/passwd"), undefined');
	// Sorted, since the two openers are separate processes and may write in either order. Reading
	// throws until the first has written, and expect.poll then tries again.
	const opened = () => readFileSync(join(folder, 'opened'), 'utf8').trim().split('\n').sort();
	await expect.poll(opened).toEqual(['https://example.org/page', 'mailto:support@example.org']);
	expect(await program.getWindows()).toHaveLength(1);

	// The browser itself leads elsewhere with the link that it shows for a page that has crashed.
	await window.goto('http://support.example/why').catch(() => {});
	await expect.poll(opened).toContain('http://support.example/why');
	await expect.poll(() => window.url()).toBe(address);
	await window.locator('[data-ready]').waitFor();
});

test('a window opens though the last one is closed meanwhile', async () => {
	const program = await start();
	const first = await getWindow(program);
	await first.keyboard.press('Control+N');
	await first.close();
	// The first window is closed without waiting for the second, so for a moment the list may be
	// empty. The window that then comes first must be number 2.
	await expect.poll(async () => (await program.getWindows())[0]?.url()).toMatch(/\?2$/);
	await getWindow(program);
	expect(program.output).not.toContain('all-closed');
});

test('a page gets data from the hosts that it may ask, and from no other', async () => {
	const window = await getWindow(await start());
	// A refused request gives the error's name as an ordinary value, so both outcomes can be
	// compared without catching anything in the test.
	const ask = (host: string) =>
		window.evaluate(`fetch('https://${host}/a?b', {
			method: 'POST',
			headers: { 'content-type': 'application/json', 'x-question': 'why' },
			body: '"ä"',
		}).then(answer => answer.json(), error => error.name)`);
	// The service answers with what it has received: method, address, header and body. The umlaut
	// shows that the body's encoding survives the way there and back.
	expect(await ask('service.example')).toEqual(['POST', 'https://service.example/a?b', 'why', '"ä"']);
	expect(await ask('other.example')).toBe('TypeError');
});

test('a host that dies is reported, and a reload replaces it', async () => {
	const window = await getWindow(await start());
	// void keeps evaluate from waiting for a call whose host is dying, and the catch takes its
	// rejection.
	await window.evaluate(() => void (globalThis as unknown as TestGlobals).service.crash().catch(() => {}));
	const loaded = window.waitForEvent('load');
	await window.getByRole('alertdialog').getByRole('button', { name: 'Reload' }).click();
	await loaded;
	await window.locator('[data-ready]').waitFor();
	const echo = () => (globalThis as unknown as TestGlobals).service.echo(new Uint8Array([7])).then(bytes => bytes[0]);
	expect(await window.evaluate(echo)).toBe(7);
});

test('two copies use one home, and what a window keeps is there at the next start', async () => {
	const home = mkdtempSync(join(tmpdir(), 'gannet-test-'));
	onTestFinished(() => rmSync(home, { recursive: true }));
	const first = await start({ home });
	const window = await getWindow(first);
	await window.evaluate('localStorage.setItem("kept", "yes")');
	const second = await getWindow(await start({ home }));
	// While the first copy runs, a second one with the same home doesn't see what the first has
	// stored.
	expect(await second.evaluate('localStorage.getItem("kept")')).toBeNull();
	await first.stop();
	// The second copy is still running at this point, yet the new one finds what the first has
	// left.
	const again = await getWindow(await start({ home }));
	expect(await again.evaluate('localStorage.getItem("kept")')).toBe('yes');
});

test('a question before the first window has a window of its own', async () => {
	const program = await start({ args: ['--ask-first'] });
	const question = await program.getWindow();
	// In spite of its label the button ends nothing here: the program only prints the answer,
	// index 0, and must then open its ordinary window.
	await question.getByRole('button', { name: 'Quit' }).click();
	await waitForOutput(program, 'answer {"button":0,"checkbox":false}');
	await expect.poll(() => question.isClosed()).toBe(true);
	await getWindow(program);
});

test('without a browser, or when it is killed, the program says so and fails', async () => {
	// startProgram applies the given variables last, so this path replaces its own browser script.
	const missing = await start({ env: { CHROMIUM_PATH: '/nowhere/chromium' } });
	expect(await missing.ended).toBe(1);
	expect(missing.output).toContain('/nowhere/chromium');
	const folder = mkdtempSync(join(tmpdir(), 'gannet-test-'));
	onTestFinished(() => rmSync(folder, { recursive: true }));
	const broken = join(folder, 'browser');
	// This browser starts, lasts two seconds and then fails with 3. The program must end with its
	// own code, 1, and pass on what the browser has printed.
	writeFileSync(broken, '#!/bin/sh\nsleep 2\necho "no screen" >&2\nexit 3\n', { mode: 0o755 });
	const neverShown = await start({ env: { CHROMIUM_PATH: broken } });
	expect(await neverShown.ended).toBe(1);
	expect(neverShown.output).toContain('no screen');
	const killed = await start();
	await getWindow(killed);
	// -P limits the search to direct children and -f looks at whole command lines. Number ignores
	// the line break at the end, but gives NaN if more than one process matches.
	const browser = execFileSync('pgrep', ['-P', String(killed.pid), '-f', 'remote-debugging-pipe']);
	process.kill(Number(browser), 'SIGKILL');
	expect(await killed.ended).toBe(1);
	expect(killed.output).toContain('ended unexpectedly');
});

test('nothing is left of a program that was killed, and the next one starts at once', async () => {
	const home = mkdtempSync(join(tmpdir(), 'gannet-test-'));
	onTestFinished(() => rmSync(home, { recursive: true, maxRetries: 5 }));
	const program = await start({ home });
	await getWindow(program);
	const children = String(execFileSync('pgrep', ['-P', String(program.pid)]))
		.trim()
		.split('\n')
		.map(Number);
	expect(children).toHaveLength(2);
	// SIGKILL can't be caught, so the program has no chance to end its children; they have to
	// notice by themselves.
	process.kill(program.pid, 'SIGKILL');
	// Started before the children are known to be gone, so leftovers in the shared home mustn't
	// hold it up.
	await getWindow(await start({ home }));
	// What has ended may stay in the list of processes, without its command line.
	const isRunning = (pid: number) => existsSync(`/proc/${pid}`) && !!readFileSync(`/proc/${pid}/cmdline`, 'utf8');
	await expect.poll(() => children.filter(isRunning)).toEqual([]);
});

test('files are chosen to open and to save', async () => {
	const home = mkdtempSync(join(tmpdir(), 'gannet-test-'));
	// Runs after the program's own stop, as hooks run in reverse order. The retries allow for
	// browser processes that still write to the folder for a moment.
	onTestFinished(() => rmSync(home, { recursive: true, maxRetries: 9, retryDelay: 100 }));
	mkdirSync(join(home, 'keys'));
	for (const file of ['notes.txt', 'keys/a.pem', 'keys/b.pem', 'keys/.hidden.pem', 'keys/readme.txt'])
		writeFileSync(join(home, file), '');
	const window = await getWindow(await start({ home }));
	const dialog = window.getByRole('dialog');
	const files = dialog.getByRole('listbox').getByRole('option');

	// Not awaited yet: the promise is fulfilled only when the dialog is answered, which the
	// following steps do.
	const opened = window.evaluate(() =>
		(globalThis as unknown as TestGlobals).showOpenDialog({
			title: 'Choose certificates',
			filters: [{ name: 'Certificates', extensions: ['pem'] }],
			properties: ['openFile', 'multiSelections'],
		}),
	);
	await dialog.getByRole('option', { name: 'keys' }).dblclick();
	// The filter hides readme.txt, and .hidden.pem stays out until hidden files are asked for,
	// although its ending fits.
	await expect.poll(() => files.allTextContents()).toEqual(['a.pem', 'b.pem']);
	await dialog.getByText('Hidden files').click();
	await expect.poll(() => files.allTextContents()).toEqual(['.hidden.pem', 'a.pem', 'b.pem']);
	await dialog.getByRole('option', { name: 'a.pem' }).click();
	await dialog.getByRole('option', { name: 'b.pem' }).click({ modifiers: ['Control'] });
	await dialog.getByRole('button', { name: 'Open' }).click();
	expect(await opened).toEqual({ canceled: false, filePaths: [join(home, 'keys/a.pem'), join(home, 'keys/b.pem')] });

	const save = () =>
		window.evaluate(() =>
			(globalThis as unknown as TestGlobals).showSaveDialog({
				defaultPath: 'readme.txt',
				filters: [{ name: 'Text', extensions: ['txt'] }],
			}),
		);
	const cancelled = save();
	// The dialog begins in the keys folder, where the last one ended. A readme.txt exists there,
	// so saving first asks a question, and cancelling that leads back to the dialog, which Escape
	// then closes.
	await dialog.getByRole('button', { name: 'Save' }).click();
	await window.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).click();
	await window.keyboard.press('Escape');
	expect(await cancelled).toMatchObject({ canceled: true });
	const saved = save();
	// From the keys folder this leads up to the home folder, and so to new.txt there.
	await dialog.getByRole('textbox', { name: 'File name' }).fill('../new');
	await window.keyboard.press('Enter');
	// It gets the ending of its kind.
	expect(await saved).toEqual({ canceled: false, filePath: join(home, 'new.txt') });

	await window.getByLabel('File', { exact: true }).setInputFiles(join(home, 'notes.txt'));
	// A web page normally learns only the name of a chosen file; here the runtime has to give the
	// full path.
	const path = await window.evaluate(() => (globalThis as unknown as TestGlobals).getChosenPath());
	expect(path).toBe(join(home, 'notes.txt'));
});
