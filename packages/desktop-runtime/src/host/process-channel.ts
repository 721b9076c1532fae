import { type ChildProcess, fork } from 'node:child_process';
import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import type { Channel } from '@gannet/ferrule-ipc';
import type { BootRecord } from '../boot-record';
import type { SocketRequest } from './page-socket';

/** What the main process sends to a window's host: first the boot record, then messages and the page's socket. */
export type HostMessage = { boot: BootRecord } | { socketRequest: SocketRequest } | { message: string | Uint8Array };

/** Where a process can start: the folder that the program was started in may be gone. */
function findFolder(): string {
	try {
		const folder = process.cwd();
		if (existsSync(folder)) return folder;
	} catch {
		// it is gone
	}
	return homedir();
}

/**
 * Starts another process of the program, to be spoken to by `createProcessChannel`. It gets more threads than the usual four
 * for files, host names and sign-ins: some of these wait long for a silent network, and nothing can stop them.
 */
export const startProcess = (script: string): ChildProcess =>
	fork(script, {
		cwd: findFolder(),
		env: { UV_THREADPOOL_SIZE: '16', ...process.env },
		serialization: 'advanced',
		stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
	});

/** The messages between the main process and a host, seen from either end. */
export function createProcessChannel(other: ChildProcess | NodeJS.Process): Channel {
	// Something was sent to a process that had just died. That it has is told by `onClosed`.
	(other as ChildProcess).on('error', () => {});
	return {
		send(message) {
			if (other.connected) other.send?.({ message });
		},
		onMessage: listener =>
			void (other as NodeJS.Process).on('message', (message: HostMessage) => {
				if ('message' in message) listener(message.message);
			}),
		onClosed: listener => void (other as NodeJS.Process).on('disconnect', listener),
	};
}
