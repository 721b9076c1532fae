import { createProcessChannel, startProcess } from '@gannet/desktop-runtime/host';
import { type ShellThread, startShellThread } from './shell-thread';

/** Beside the messages of the channel. */
type Control = { terminateExecution: true } | { hasTerminated: true };

/**
 * Starts a script that calls `runShellProcess`. Whatever a user's script does to the process that it runs in, from `kill` to
 * using up the memory, ends that one shell.
 */
export function startShellProcess(script: string): ShellThread {
	const child = startProcess(script);
	return {
		channel: createProcessChannel(child),
		terminateExecution: () =>
			new Promise(resolve => {
				const end = () => {
					child.off('message', listen).off('exit', end);
					resolve();
				};
				const listen = (message: Control) => {
					if ('hasTerminated' in message) end();
				};
				child.on('message', listen).on('exit', end);
				if (child.connected) child.send({ terminateExecution: true } satisfies Control);
			}),
		terminate: () => void child.kill(),
	};
}

/** The shell has a thread of its own, so that this one can end its scripts, and hears when the window is gone. */
export function runShellProcess(threadPath: string): void {
	const thread = startShellThread(threadPath);
	const parent = createProcessChannel(process);
	parent.onMessage(message => thread.channel.send(message));
	thread.channel.onMessage(message => parent.send(message));
	// Leaving in order would take until the system's libraries are done, and some wait long for a silent network.
	parent.onClosed(() => process.kill(process.pid, 'SIGKILL'));
	thread.channel.onClosed(() => process.exit());
	process.on('message', async (message: Control) => {
		if (!('terminateExecution' in message)) return;
		await thread.terminateExecution();
		process.send?.({ hasTerminated: true } satisfies Control);
	});
}
