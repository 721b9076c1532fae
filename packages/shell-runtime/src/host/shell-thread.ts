import { Session } from 'node:inspector';
import { Worker } from 'node:worker_threads';
import type { Channel } from '@gannet/ferrule-ipc';

/** The thread of a shell, as the process around it sees it. */
export interface ShellThread {
	channel: Channel;
	/** Ends the script that keeps the thread busy, in whatever loop it is. The thread and its variables stay. */
	terminateExecution(): Promise<void>;
	terminate(): void;
}

export function startShellThread(path: string): ShellThread {
	// Rewritten functions take more room on the stack than the user's own.
	const worker = new Worker(path, { name: 'Gannet Shell Worker', resourceLimits: { stackSizeMb: 16 } });
	// The thread's end says enough.
	worker.on('error', () => {});
	return {
		channel: {
			send: message => worker.postMessage(message),
			onMessage: listener => void worker.on('message', listener),
			onClosed: listener => void worker.once('exit', listener),
		},
		terminateExecution: () => terminateExecution(worker.threadId),
		terminate: () => void worker.terminate(),
	};
}

/** Only the debugging protocol reaches a thread that doesn't come back to its event loop. */
async function terminateExecution(threadId: number): Promise<void> {
	const session = new Session();
	session.connect();
	try {
		await new Promise<void>((resolve, reject) => {
			session.on('NodeWorker.attachedToWorker', ({ params: { sessionId, workerInfo } }) => {
				if (workerInfo.workerId !== String(threadId)) return;
				const message = JSON.stringify({ id: 1, method: 'Runtime.terminateExecution' });
				session.post('NodeWorker.sendMessageToWorker', { sessionId, message });
			});
			session.on('NodeWorker.receivedMessageFromWorker', () => resolve());
			session.on('NodeWorker.detachedFromWorker', () => resolve());
			session.post('NodeWorker.enable', { waitForDebuggerOnStart: false }, error => error && reject(error));
		});
	} finally {
		session.disconnect();
	}
}
