import type { ChildProcess } from 'node:child_process';
import type { Channel } from '@gannet/ferrule-ipc';
import type { BootRecord } from '../boot-record';
import type { SocketRequest } from './page-socket';

/** What the main process sends to a window's host: first the boot record, then messages and the page's socket. */
export type HostMessage = { boot: BootRecord } | { socketRequest: SocketRequest } | { message: string | Uint8Array };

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
