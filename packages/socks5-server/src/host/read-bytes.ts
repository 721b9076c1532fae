import type { Socket } from 'node:net';

const whenChanged = (socket: Socket) =>
	new Promise<void>(resolve => {
		const done = () => {
			socket.off('readable', done).off('close', done);
			resolve();
		};
		socket.on('readable', done).on('close', done);
	});

/** Waits for exactly so many bytes. What follows them stays in the connection for its next reader. */
export async function readBytes(socket: Socket, length: number): Promise<Buffer> {
	const chunks: Buffer[] = [];
	for (let missing = length; missing > 0; ) {
		// Taking all there is makes "readable" wait for more; it would come again at once otherwise.
		const chunk: Buffer | null = socket.readableLength ? socket.read(Math.min(missing, socket.readableLength)) : null;
		if (chunk) {
			chunks.push(chunk);
			missing -= chunk.length;
		} else if (socket.readableEnded || socket.destroyed) {
			throw new Error('The connection ended in the middle of a message');
		} else await whenChanged(socket);
	}
	return Buffer.concat(chunks);
}

export const readByte = async (socket: Socket): Promise<number> => (await readBytes(socket, 1)).readUInt8();

/** A byte with the length, then the text. */
export async function readText(socket: Socket): Promise<string> {
	return (await readBytes(socket, await readByte(socket))).toString();
}
