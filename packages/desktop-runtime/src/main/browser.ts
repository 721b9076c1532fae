import { spawn } from 'node:child_process';
import { rm } from 'node:fs';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';

/** A running Chromium, spoken to in its debugging protocol over a pipe that nobody else can reach. */
export interface Browser {
	send<Result = unknown>(method: string, params?: object, sessionId?: string): Promise<Result>;
	/** How it ended; the last of its output tells why when it ended badly. */
	ended: Promise<{ failed: boolean; output: string }>;
	kill(): void;
}

export interface BrowserEvent {
	method: string;
	params: Record<string, unknown>;
	sessionId?: string;
}

interface Reply {
	id: number;
	result: unknown;
	error?: { message: string };
}

/** What starts a browser. */
export interface BrowserProgram {
	executable: string;
	/** The folder of its profile. */
	profile: string;
	/** The folder for what is left of a crash. */
	crashes: string;
}

/** What every start of Chromium gets, also one that only opens a further window. */
function createStart({ executable, profile, crashes }: BrowserProgram, address: string) {
	const flags = [
		`--user-data-dir=${profile}`,
		`--app=${address}`,
		'--test-type', // else a bar above the page warns of the other flags
		// On Windows a browser may start itself anew, as without the rights of an administrator. The new process lacks our pipe.
		'--do-not-de-elevate',
		'--edge-skip-compat-layer-relaunch',
		...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
	];
	// A crash dump may hold the user's data: it stays out of those of the user's own browser, and is never sent anywhere.
	const env = { ...process.env, BREAKPAD_DUMP_LOCATION: crashes, CHROME_HEADLESS: '1' };
	return { executable, flags, env };
}

/** Opens a further window of the browser that runs on the profile; fulfils when that browser has been told. */
export const openFurtherWindow = ({ ended }: Browser, program: BrowserProgram, address: string) =>
	new Promise<void>((resolve, reject) => {
		const { executable, flags, env } = createStart(program, address);
		const child = spawn(executable, flags, { stdio: 'ignore', detached: true, env });
		child.once('error', reject);
		child.once('exit', code => {
			// Each of these starts leaves 4 MB of statistics, which the browser deletes only at its own next start.
			rm(join(program.profile, 'DeferredBrowserMetrics'), { recursive: true, force: true }, () => {});
			if (code) reject(new Error(`${executable} ended with code ${code}`));
			else resolve();
		});
		// If the browser has ended meanwhile, this start becomes a browser that nobody wants. The reference is weak, so that the
		// browser's promise doesn't hold every start of the day in memory; a process that still runs stays there anyway.
		const start = new WeakRef(child);
		void ended.then(() => start.deref()?.kill());
	});

export function startBrowser(
	program: BrowserProgram,
	address: string,
	furtherFlags: string[],
	onEvent: (event: BrowserEvent) => void,
): Browser {
	const { executable, flags, env } = createStart(program, address);
	// Detached: Ctrl+C in the terminal is for the main process, which then closes the browser in order.
	const child = spawn(executable, [...flags, '--remote-debugging-pipe', ...furtherFlags], {
		stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
		detached: true,
		env,
	});
	const [, , errors, requests, replies] = child.stdio as [null, null, Readable, Writable, Readable];
	const waiting = new Map<number, { resolve(result: unknown): void; reject(error: Error): void }>();
	let lastId = 0;
	let output = '';
	let unfinished = '';

	errors.setEncoding('utf8').on('data', (text: string) => {
		output = (output + text).slice(-2000);
	});
	requests.on('error', () => {}); // the browser is gone, which `ended` tells
	replies.setEncoding('utf8').on('data', (text: string) => {
		const messages = (unfinished + text).split('\0');
		unfinished = messages.pop() ?? '';
		for (const message of messages) receive(JSON.parse(message));
	});

	function receive(message: Reply | BrowserEvent) {
		if (!('id' in message)) return onEvent(message);
		const call = waiting.get(message.id);
		waiting.delete(message.id);
		if (message.error) call?.reject(new Error(message.error.message));
		else call?.resolve(message.result);
	}

	const ended = new Promise<{ failed: boolean; output: string }>(resolve => {
		const end = (failed: boolean) => {
			for (const { reject } of waiting.values()) reject(new Error('The browser has ended'));
			waiting.clear();
			resolve({ failed, output });
		};
		child.on('error', error => {
			output = error.message;
			end(true);
		});
		// The exit of the browser is enough: what it has started may still hold its output, such as a dialog that
		// nobody answers.
		child.on('exit', code => setTimeout(end, 100, code !== 0));
		child.on('close', code => end(code !== 0));
	});

	return {
		send: <Result>(method: string, params: object = {}, sessionId?: string) =>
			new Promise<Result>((resolve, reject) => {
				const id = ++lastId;
				waiting.set(id, { resolve: resolve as (result: unknown) => void, reject });
				requests.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
			}),
		ended,
		kill: () => void child.kill('SIGKILL'),
	};
}
