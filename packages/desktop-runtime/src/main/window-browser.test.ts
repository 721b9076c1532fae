/*
 * Drives createWindowBrowser with small Node scripts in place of a real browser. createBrowser
 * writes such a script to an executable file and records in mocks what the program is told. One
 * script never speaks on the control pipe; the other answers each command through file descriptors
 * 3 and 4, as a Chromium controlled by pipe does. The tests follow both from the first window to
 * the end of the process.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { origin } from './page-server';
import { createWindowBrowser } from './window-browser';

const outside = 'https://outside.example/';

/**
 * Answers everything, shows our page and strange ones, each twice, and doesn't end when it's told to. Without certain flags it
 * starts itself anew, as browsers do on Windows, and is lost to the program.
 */
const stubbornBrowser = `
const { createReadStream, writeSync } = require('node:fs');
if (!['--do-not-de-elevate', '--edge-skip-compat-layer-relaunch'].every(flag => process.argv.includes(flag))) process.exit();
const send = message => writeSync(4, JSON.stringify(message) + '\\0');
const describe = url => ({ targetId: url, type: 'page', url });
createReadStream('', { fd: 3 }).on('data', data => {
	for (const text of String(data).split('\\0').filter(Boolean)) {
		const { id, method, params } = JSON.parse(text);
		send({ id, result: { targetInfo: describe(params.targetId) } });
		if (method === 'Target.setAutoAttach')
			for (const url of ['${origin}/?1', 'chrome://newtab/', 'chrome://newtab/', '${outside}', '${outside}'])
				send({ method: 'Target.attachedToTarget', params: { targetInfo: describe(url) } });
		if (method === 'Target.closeTarget') send({ method: 'Target.detachedFromTarget', params });
	}
});
`;

/** A browser of the given code, and what the program hears from it. */
function createBrowser(code: string) {
	// The folder holds the executable as well as the browser's storage, and goes when the test
	// finishes.
	const storagePath = mkdtempSync(join(tmpdir(), 'gannet-browser-'));
	onTestFinished(() => rmSync(storagePath, { recursive: true }));
	const executable = join(storagePath, 'browser');
	// The first line names the running Node by its full path and the mode makes the file
	// executable, so it can be started like any browser.
	writeFileSync(executable, `#!${process.execPath}\n${code}`, { mode: 0o755 });
	const [onClosed, onFailed, onReturned] = [vi.fn(), vi.fn(), vi.fn()];
	const browser = createWindowBrowser({
		executable,
		storagePath,
		// The scripts load no page, so nothing has to listen on this port.
		startServer: async () => ({ port: 1, cookie: { name: 'name', value: 'value' } }),
		// Closes each window as soon as it opens. The stubborn script reports the target as
		// detached in return, which leads to onClosed.
		onOpened: (_, { browser, targetId }) => void browser.send('Target.closeTarget', { targetId }),
		onClosed,
		onUnload() {},
		onRequest() {},
		onDownloaded() {},
		onReturned,
		onFailed,
	});
	return { browser, storagePath, onClosed, onFailed, onReturned };
}

test('a browser that doesn’t let itself be controlled is known after a while, and stays until the user closes it', async () => {
	// Only these two are faked, so long waits pass at once here. The script runs in its own
	// process and keeps its real clock.
	vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
	onTestFinished(() => void vi.useRealTimers());
	// The script must know this path before createBrowser has made its folder, so the file lies
	// beside it, and the process id keeps parallel runs apart.
	const closeFile = join(tmpdir(), `gannet-close-${process.pid}`);
	const { browser, onFailed } = createBrowser(
		`setInterval(() => require('node:fs').existsSync('${closeFile}') && process.exit(), 20)`,
	);
	await browser.open(`${origin}/?1`);
	// Asked before the clock moves and awaited afterwards: awaited at once, it would wait for a
	// time that never comes.
	const admission = browser.admit();
	vi.advanceTimersByTime(15_000);
	expect(await admission).toBe(false);
	// Another minute changes nothing: the browser is neither given up nor reported as failed while
	// its process runs.
	vi.advanceTimersByTime(60_000);
	expect(await browser.admit()).toBe(false);
	expect(onFailed).not.toHaveBeenCalled();
	// Plays the user who closes the browser: the script looks for the file every 20 ms and then
	// exits. Only now is the failure told, with the variable that names another browser.
	writeFileSync(closeFile, '');
	onTestFinished(() => rmSync(closeFile));
	await vi.waitFor(() => expect(onFailed).toHaveBeenCalledWith(expect.stringContaining('CHROMIUM_PATH')));
});

test('a browser that has to be killed is no failure of the program, and an address that comes back is told', async () => {
	const { browser, storagePath, onClosed, onFailed, onReturned } = createBrowser(stubbornBrowser);
	// A Mac would hand the address to the same browser again if it weren't told to start another copy.
	vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin');
	const opened = join(storagePath, 'opened');
	// Takes the place of the Mac's open command and appends its arguments, each followed by a
	// blank, so a second call would show in the file.
	writeFileSync(join(storagePath, 'open'), `#!/bin/sh\nprintf '%s ' "$@" >> ${opened}\n`, { mode: 0o755 });
	// The folder comes first in PATH, so this command is found before one of the system.
	vi.stubEnv('PATH', `${storagePath}:${process.env.PATH}`);
	onTestFinished(() => {
		vi.restoreAllMocks();
		vi.unstubAllEnvs();
	});
	await browser.open(`${origin}/?1`);
	await vi.waitFor(() => expect(onClosed).toHaveBeenCalledWith(`${origin}/?1`));
	// The script attaches the strange address twice, yet it must be told once.
	await vi.waitFor(() => expect(onReturned).toHaveBeenCalledExactlyOnceWith(outside));
	// Until the command has run there is no file and reading throws, which counts as one more
	// failed attempt.
	await vi.waitFor(() => expect(readFileSync(opened, 'utf8')).toBe(`-n ${outside} `));
	// The script ignores the request to end, so closing has to kill it, and that mustn't be
	// reported as a failure.
	await browser.close();
	expect(onFailed).not.toHaveBeenCalled();
});
