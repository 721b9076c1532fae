import { createHash } from 'node:crypto';
import { rmSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** A local address that only one process can listen on. Linux and Windows free it themselves when the process dies. */
function addressOf(name: string) {
	const id = `gannet-${createHash('sha256').update(name).digest('hex').slice(0, 32)}`;
	if (process.platform === 'linux') return `\0${id}`;
	return process.platform === 'win32' ? `\\\\.\\pipe\\${id}` : join(tmpdir(), id);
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
 * process has it.
 */
export async function takeLock(name: string): Promise<(() => void) | undefined> {
	const address = addressOf(name);
	let server = await listen(address);
	if (!server && process.platform === 'darwin' && !(await isAnswering(address))) {
		rmSync(address, { force: true }); // left behind by a process that was killed
		server = await listen(address);
	}
	return server && (() => void server.close());
}
