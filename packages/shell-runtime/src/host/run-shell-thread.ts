import { runInThisContext } from 'node:vm';
import { type MessagePort, parentPort } from 'node:worker_threads';
import { connect } from '@gannet/ferrule-ipc';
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
	useSystemCertificatesOf(parent);
	makePrintableBson();
	deferCallbacks();
	const { printError, describeStack, flushLog } = serveShell(parent, {
		sloppyEval: code => runInThisContext(code, { displayErrors: false }),
		getContextObject: () => globalThis,
	});
	// Errors that nobody catches are printed: they would end the thread, and with it all variables.
	process.on('uncaughtException', printError);
	process.on('unhandledRejection', printError);
	process.on('exit', flushLog);
	Error.prepareStackTrace = describeStack;
}

type Callback = (...args: unknown[]) => unknown;

/**
 * Has callbacks run where promises go on: whoever terminates a script inside a callback of Node's ends the whole
 * process with it. What waits for its time ends with the next interruption, as it may belong to what was stopped.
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
