/*
 * Reads the two messages that a SOCKS5 client sends outside of authentication: first its greeting,
 * later its request. Both take their bytes from the socket strictly in order and leave what
 * follows unread. Anything unsupported throws, and answering the client is left to the caller.
 */
import type { Socket } from 'node:net';
import { readByte, readBytes, readText } from './read-bytes';

export const version = 5;

/**
 * A code that is not listed gives undefined, which readRequest turns into an error before it reads
 * any further.
 */
const commands: Record<number, string> = { 1: 'connect', 2: 'bind', 3: 'udp' };

async function readVersion(socket: Socket): Promise<void> {
	const given = await readByte(socket);
	if (given !== version) throw new Error(`Incompatible SOCKS protocol version: ${given}`);
}

/** The client's greeting: the methods of authentication that it offers. */
export async function readMethods(socket: Socket): Promise<Buffer> {
	await readVersion(socket);
	const count = await readByte(socket);
	if (count === 0) throw new Error('Unexpected empty methods list');
	return readBytes(socket, count);
}

export async function readRequest(socket: Socket) {
	await readVersion(socket);
	const code = await readByte(socket);
	const cmd = commands[code];
	if (!cmd) throw new Error(`Invalid request command: ${code}`);
	await readByte(socket); // reserved
	const dstAddr = await readAddress(socket);
	// Two bytes, the high one first: 105 and 137 give 105 * 256 + 137 = 27017.
	const dstPort = (await readBytes(socket, 2)).readUInt16BE();
	return { cmd, dstAddr, dstPort };
}

async function readAddress(socket: Socket): Promise<string> {
	const type = await readByte(socket);
	switch (type) {
		case 1:
			return (await readBytes(socket, 4)).join('.');
		case 3:
			return readText(socket);
		case 4:
			// Puts a colon after every four of the 32 hex digits except the last four. Zeros are
			// not shortened, so the text always has eight full groups.
			return (await readBytes(socket, 16)).toString('hex').replace(/(....)(?!$)/g, '$1:');
		default:
			throw new Error(`Invalid request address type: ${type}`);
	}
}
