import { setTimeout as startTimer } from 'node:timers';
import { runInThisContext } from 'node:vm';
import { type MessagePort, parentPort } from 'node:worker_threads';
import { connect } from '@gannet/ferrule-ipc';
import { forwardLogLines } from '@gannet/gannet-logging';
import { useSystemCertificatesOf } from '@gannet/ridgeline-proxy-support/host';
import { makePrintableBson } from '@gannet/shell-service-provider';
import { interruptions } from '..';
import { serveShell } from './serve-shell';

/**
 * Runs a shell in this thread, whose globals are the scripts' own: in a scope of their own, their dates and lists wouldn't
 * pass for such.
 */
export function runShellThread(): void {
	const port = parentPort as MessagePort;
	const parent = connect({
		send: message => port.postMessage(message),
		onMessage: listener => void port.on('message', listener),
		onClosed: listener => void port.once('close', listener),
	});
	forwardLogLines(collectLines(text => parent.send(text)));
	useSystemCertificatesOf(parent);
	makePrintableBson();
	deferCallbacks();
	const { printError, describeStack } = serveShell(parent, {
		sloppyEval: code => runInThisContext(code, { displayErrors: false }),
		getContextObject: () => globalThis,
	});
	// Errors that nobody catches are printed: they would end the thread, and with it all variables.
	process.on('uncaughtException', printError);
	process.on('unhandledRejection', printError);
	Error.prepareStackTrace = describeStack;
}

/** In milliseconds. */
const longestCollection = 100;

/**
 * Each call of a script logs a line, and each message on the way to the log file goes through four processes: the script would
 * wait for that. Like other callbacks, the timer only starts a promise; it isn't one that ends with an interruption.
 */
function collectLines(send: (text: string) => void): (line: string) => void {
	let collected = '';
	let end = 0;
	const sendCollected = () => {
		const text = collected;
		collected = '';
		if (text) send(text);
	};
	process.on('exit', sendCollected);
	return line => {
		collected += line;
		const now = performance.now();
		if (now < end) return;
		end = now + longestCollection;
		startTimer(() => void Promise.resolve().then(sendCollected), longestCollection);
	};
}

type Callback = (...args: unknown[]) => unknown;

/**
 * Whoever terminates a script inside a callback of Node's ends the whole process with it, but not where promises go on. So
 * that is where callbacks run. What waits for its time ends with the next interruption: it may belong to what was stopped.
 */
function deferCallbacks(): void {
	const globals = globalThis as { [interruptions]?: number };
	const defer =
		(schedule: (callback: Callback, ...args: never[]) => unknown, end = (_timer: never) => {}) =>
		(callback: Callback, ...args: never[]) => {
			if (typeof callback !== 'function') return schedule(callback, ...args);
			const start = globals[interruptions];
			const timer = schedule(
				(...values) => {
					if (globals[interruptions] === start) void Promise.resolve().then(() => callback(...values));
					else end(timer as never);
				},
				...args,
			);
			return timer;
		};
	Object.assign(globalThis, {
		setTimeout: defer(setTimeout),
		setInterval: defer(setInterval, clearInterval),
		setImmediate: defer(setImmediate),
		queueMicrotask: defer(callback => callback()),
	});
}
