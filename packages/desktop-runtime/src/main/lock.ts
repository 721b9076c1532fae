import { createHash } from 'node:crypto';
import { mkdirSync, rmSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { isAbsolute, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

/**
 * A local address that only one process can listen on. Linux and Windows free it themselves when the process dies, unless
 * it is a file in a folder.
 */
function addressOf(name: string, folder: string | undefined) {
	const id = `gannet-${createHash('sha256').update(name).digest('hex').slice(0, 32)}`;
	if (process.platform === 'win32') return `\\\\.\\pipe\\${id}`;
	if (folder) return join(folder, id.slice(0, 16)); // the whole path may have some hundred letters
	return process.platform === 'linux' ? `\0${id}` : join(tmpdir(), id);
}

const listen = (address: string) =>
	new Promise<Server | undefined>((resolve, reject) => {
		const server = createServer(socket => socket.destroy());
		server
			.once('error', (error: NodeJS.ErrnoException) => {
				if (error.code === 'EADDRINUSE') resolve(undefined);
				else reject(error);
			})
			.listen(address, () => resolve(server.unref()));
	});

/** Whether somebody listens on a local address. */
export const isAnswering = (address: string) =>
	new Promise<boolean>(resolve => {
		const socket = connect(address, () => {
			socket.destroy();
			resolve(true);
		}).once('error', () => resolve(false));
	});

/**
 * Takes a lock that ends with this process at the latest. Gives the function that frees it, or nothing when another
 * process has it. On Linux any user can take it, unless it stands in a folder that only one may write to.
 */
export async function takeLock(name: string, folder?: string): Promise<(() => void) | undefined> {
	const address = addressOf(name, folder);
	if (folder) mkdirSync(folder, { recursive: true, mode: 0o700 });
	let server = await listen(address);
	if (!server && isAbsolute(address) && process.platform !== 'win32' && !(await isAnswering(address))) {
		rmSync(address, { force: true }); // left behind by a process that was killed
		server = await listen(address);
	}
	return server && (() => void server.close());
}

/**
 * Takes a lock as soon as it is free. The process that has it may hang, so after the given milliseconds this gives up, and
 * gives no function to free the lock.
 */
export async function waitForLock(name: string, patience: number, folder?: string): Promise<(() => void) | undefined> {
	const start = performance.now();
	for (;;) {
		const unlock = await takeLock(name, folder);
		if (unlock || performance.now() - start > patience) return unlock;
		await wait(10);
	}
}
