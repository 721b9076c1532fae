import type { Socket } from 'node:net';
import { type Connection, connect, createWindowEndpoint, setWindowEndpoint } from '@gannet/ferrule-ipc';
import { setBootRecord } from '../boot-record';
import { acceptPageSocket } from './page-socket';
import { createProcessChannel, type HostMessage, startProcess } from './process-channel';

export { createProcessChannel, startProcess };

const closeHandlers: (() => unknown)[] = [];

/** Runs when the window closes, its page reloads or the program ends. All handlers together have a second. */
export function onHostClose(handler: () => unknown) {
	closeHandlers.push(handler);
}

/** Once the page or the main process is gone, calls that wait for them fail, which must not keep the rest from closing. */
const ignoreRejections = () => void process.on('unhandledRejection', () => {});

async function closeHost() {
	ignoreRejections();
	setTimeout(() => process.exit(), 1000);
	await Promise.allSettled(closeHandlers.map(async handler => handler()));
	process.exit();
}

/**
 * Makes this process the host of a window. `load` loads the host's part of the program, once the boot record is there, and
 * gives the function that offers the page its services.
 */
export function openHost(load: () => Promise<(page: Connection) => void>) {
	process.on('disconnect', closeHost);
	// The terminal's signals are for the main process, which ends its hosts itself.
	for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => {});
	setWindowEndpoint(createWindowEndpoint(connect(createProcessChannel(process))));

	let loaded: ReturnType<typeof load>;
	process.on('message', async (message: HostMessage, socket: Socket) => {
		if ('boot' in message) {
			setBootRecord(message.boot);
			loaded = load();
		} else if ('socketRequest' in message) {
			const serve = await loaded;
			acceptPageSocket(message.socketRequest, socket, channel => {
				channel.onClosed(ignoreRejections);
				serve(connect(channel));
			});
		}
	});
}
