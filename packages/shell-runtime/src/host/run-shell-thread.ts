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
	forwardLogLines(line => parent.send(line));
	useSystemCertificatesOf(parent);
	makePrintableBson();
	deferCallbacks();
	const { printError, describeStack } = serveShell(parent, {
		sloppyEval: code => runInThisContext(code, { displayErrors: false }),
		getContextObject: () => globalThis,
	});
	// Otherwise they would end the thread, and with it all variables.
	process.on('uncaughtException', printError);
	process.on('unhandledRejection', printError);
	Error.prepareStackTrace = describeStack;
}

type Callback = (...args: unknown[]) => unknown;

/**
 * Whoever terminates a script inside a callback of Node's ends the whole process with it, but not where promises go on. So
 * that is where callbacks run.
 */
function deferCallbacks(): void {
	const defer =
		(schedule: (callback: Callback, ...args: never[]) => unknown) =>
		(callback: Callback, ...args: never[]) => {
			if (typeof callback !== 'function') return schedule(callback, ...args);
			return schedule((...values) => void Promise.resolve().then(() => callback(...values)), ...args);
		};
	const globals = globalThis as { [interruptions]?: number };
	/** Ends with the next interruption: what it does may have been the reason. */
	const repeat = (callback: Callback, ...args: never[]) => {
		const start = globals[interruptions];
		const timer = setInterval(
			(...values) => {
				if (globals[interruptions] === start) callback(...values);
				else clearInterval(timer);
			},
			...(args as unknown as [number]),
		);
		return timer;
	};
	Object.assign(globalThis, {
		setTimeout: defer(setTimeout),
		setInterval: defer(repeat),
		setImmediate: defer(setImmediate),
		queueMicrotask: defer(callback => callback()),
	});
}
