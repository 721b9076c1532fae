import type { IncomingMessage } from 'node:http';
import type { Socket } from 'node:net';
import { type Connection, connect } from '@gannet/ferrule-ipc';
import type { BootRecord } from '../boot-record';
import { createProcessChannel, type HostMessage, startProcess } from '../host/process-channel';

/** The process beside a window's page that does what a page can't or shouldn't. */
export interface WindowHost {
	connection: Connection;
	ended: Promise<void>;
	/** Hands a page's socket over. */
	takeSocket(request: IncomingMessage, socket: Socket, head: Buffer): void;
	/** Gives the process a second to end what it runs on servers; fulfils when it is gone. */
	stop(): Promise<void>;
}

export function startWindowHost(script: string, boot: BootRecord): WindowHost {
	const child = startProcess(script);
	const ended = new Promise<void>(resolve => {
		child.once('exit', () => resolve());
		child.once('close', () => resolve()); // alone where the system can't start another process
	});
	child.send({ boot } satisfies HostMessage);
	return {
		connection: connect(createProcessChannel(child)),
		ended,
		takeSocket({ method = '', headers }, socket, head) {
			const message: HostMessage = { socketRequest: { method, headers, head } };
			if (child.connected) child.send(message, socket);
			else socket.destroy(); // the page then says that its host is gone
		},
		async stop() {
			if (child.connected) child.disconnect();
			const timer = setTimeout(() => child.kill('SIGKILL'), 1000);
			await ended;
			clearTimeout(timer);
		},
	};
}
