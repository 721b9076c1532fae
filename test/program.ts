import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { buildSettings } from '@gannet/gannet-build-settings';
import { type Browser, chromium, type Page } from 'playwright';
import { TestRunner } from 'vitest';
import WebSocket from 'ws';
import { findChromium } from '../scripts/chromium.mjs';

/** The whole program as a user has it, with its windows as Playwright pages. */
export interface Program {
	/** The window that was opened as the first, second … one; waits for it. */
	getWindow(index?: number): Promise<Page>;
	getWindows(): Promise<Page[]>;
	/**
	 * Runs code in the first window for a benchmark, and waits for the promise that it gives. Meanwhile nobody watches the
	 * page: Playwright would hear of all its requests and messages, which takes time.
	 */
	measure<Result>(expression: string): Promise<Result>;
	/** Everything that the program has printed. */
	readonly output: string;
	/** Fulfils with the exit code. */
	readonly ended: Promise<number | null>;
	readonly pid: number;
	/** Ends the program as Ctrl+C does. */
	stop(): Promise<void>;
}

interface Options {
	/** The script to start; the window program unless given. */
	script?: string;
	args?: string[];
	env?: Record<string, string>;
	/** Takes the place of the user's home folder. Given the same one, the next start finds what this one has left. */
	home?: string;
	/** Greets the user as somebody new; otherwise that has happened before. */
	isFirstStart?: boolean;
}

export const getFreePort = () =>
	new Promise<number>(done => {
		const server = createServer().listen(0, '127.0.0.1', () => {
			const { port } = server.address() as { port: number };
			server.close(() => done(port));
		});
	});

/** The process that starts the browser, and what it has printed so far. */
interface Starter {
	process: ChildProcess;
	output(): string;
}

const endedWithoutWindow = ({ output }: Starter, cause: unknown) =>
	new Error(`The program has ended without a window. It has printed:\n${output()}`, { cause });

/** A process that was killed has a signal in place of an exit code. */
const isOver = ({ exitCode, signalCode }: ChildProcess) => exitCode !== null || signalCode !== null;

/** Waits for the browser that test/chromium.sh has started, or is about to start. */
export async function connectToBrowser(port: number, starter: Starter): Promise<Browser> {
	const hasEnded = isOver(starter.process); // its last words are here by the end of this try
	try {
		return await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { noDefaults: true, isLocal: true });
	} catch (error) {
		if (hasEnded) throw endedWithoutWindow(starter, error);
		await wait(50);
		return connectToBrowser(port, starter);
	}
}

/** The address under which the first window can be told what to do. */
async function findPage(port: number, starter: Starter): Promise<string> {
	const hasEnded = isOver(starter.process);
	try {
		const targets = (await (await fetch(`http://127.0.0.1:${port}/json/list`)).json()) as Record<string, string>[];
		const page = targets.find(({ url }) => url?.startsWith('http://gannet.localhost/'));
		if (page?.webSocketDebuggerUrl) return page.webSocketDebuggerUrl;
	} catch (error) {
		if (hasEnded) throw endedWithoutWindow(starter, error);
	}
	await wait(20);
	return findPage(port, starter);
}

function forgoWelcome(folder: string) {
	const file = join(folder, 'General.json');
	const preferences = existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {};
	mkdirSync(folder, { recursive: true });
	writeFileSync(file, JSON.stringify({ ...preferences, showedNetworkOptIn: true }));
}

/** Starts the built program. */
export async function startProgram({
	script = `${process.env.GANNET_DIST}/node/main.js`,
	args = [],
	env = {},
	home,
	isFirstStart = false,
}: Options = {}): Promise<Program> {
	const folder = home ?? mkdtempSync(join(tmpdir(), 'gannet-test-'));
	const configFolder = env.XDG_CONFIG_HOME ?? join(folder, '.config');
	if (!isFirstStart) forgoWelcome(join(configFolder, buildSettings.FERRULE_PRODUCT_NAME, 'AppPreferences'));
	const port = await getFreePort();
	const child = spawn(process.execPath, [resolve(script), ...args], {
		env: {
			...process.env,
			HOME: folder,
			XDG_CONFIG_HOME: configFolder,
			...(!isFirstStart && { DISABLE_GUIDE_CUES: 'true' }),
			CHROMIUM_PATH: resolve('test/chromium.sh'),
			TESTED_CHROMIUM: findChromium(),
			TESTED_PORT: String(port),
			...env,
		},
	});
	let output = '';
	for (const stream of [child.stdout, child.stderr]) stream.on('data', text => (output += text));
	const ended = new Promise<number | null>(done => child.once('close', done));

	const starter: Starter = { process: child, output: () => output };
	let browser: Promise<Browser> | undefined;
	async function getWindows() {
		// The browser ends with its last window, and another may follow.
		if (!(await browser)?.isConnected()) browser = connectToBrowser(port, starter);
		const pages = ((await browser) as Browser).contexts().flatMap(context => context.pages());
		return pages.filter(page => page.url().startsWith('http://gannet.localhost/'));
	}

	async function measure<Result>(expression: string): Promise<Result> {
		await (await browser)?.close();
		browser = undefined;
		const page = await findPage(port, starter);
		const socket = new WebSocket(page);
		await once(socket, 'open');
		socket.send(
			JSON.stringify({
				id: 1,
				method: 'Runtime.evaluate',
				params: { expression, awaitPromise: true, returnByValue: true },
			}),
		);
		const [message] = await once(socket, 'message');
		socket.close();
		const answer = JSON.parse(String(message));
		if (answer.error) return measure(expression); // the page has just been loaded, or loaded again
		const { result, exceptionDetails } = answer.result;
		if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
		return result.value;
	}

	/** What somebody would see who looks on: a failure on another machine may not happen again here. */
	async function describeWindows() {
		console.log(`What the program has printed:\n${output.slice(-5000)}`);
		for (const window of await getWindows()) {
			const description = await window.locator('body').ariaSnapshot({ timeout: 5000 });
			console.log(`The window when the test failed:\n${description}`);
		}
	}

	return {
		measure,
		async getWindow(index = 0) {
			let window: Page | undefined;
			while (!window) {
				window = (await getWindows())[index];
				if (!window) await wait(50);
			}
			await window.waitForLoadState();
			return window;
		},
		getWindows,
		get output() {
			return output;
		},
		ended,
		pid: child.pid as number,
		async stop() {
			// If the browser is gone, no window ever comes, and the program still has to be ended.
			if (browser && TestRunner.getCurrentTest()?.result?.state === 'fail')
				await Promise.race([describeWindows().catch(console.error), wait(10_000)]);
			child.kill('SIGINT');
			const timer = setTimeout(() => child.kill('SIGKILL'), 5000);
			await ended;
			clearTimeout(timer);
			// The browser's helpers end a little later than the browser.
			if (!home) await rm(folder, { recursive: true, maxRetries: 9, retryDelay: 100 });
		},
	};
}

/** Opens a saved connection, the first one unless named, from its row in the sidebar. */
export async function connect(window: Page, name?: string) {
	const connection = window.getByRole('treeitem', { name }).first();
	await connection.hover();
	await connection.getByRole('button', { name: 'Connect', exact: true }).click();
}

/** Types a text into the field that has just been opened for it, as soon as that has the focus. */
export async function typeIntoField(window: Page, text: string): Promise<void> {
	await window.locator('input:focus').waitFor();
	await window.keyboard.type(text);
}

/** Chooses a file in the dialog that has just been opened for that. */
export async function chooseFile(window: Page, path: string): Promise<void> {
	const chooser = window.getByRole('dialog').last();
	const folder = chooser.getByRole('textbox', { name: 'Folder' });
	while (!(await folder.inputValue())) await wait(20); // or the folder that it begins with gets into the typed one
	await folder.fill(path);
	await window.keyboard.press('Enter');
	await chooser.getByRole('option', { name: path.split('/').at(-1), exact: true }).waitFor();
	await chooser.getByRole('button').last().click();
}
