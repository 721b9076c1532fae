import type { Socket } from 'node:net';
import { readByte, readText } from './read-bytes';

/** One of the ways in which a client can show who it is, for either end. */
export interface AuthenticationHandler {
	/** The number by which client and server choose it. */
	METHOD: number;
	/** Speaks with the client and tells whether it may go on. */
	server?(connection: Socket): Promise<boolean>;
	/** Speaks with the server and tells whether that lets us in. */
	client?(connection: Socket): Promise<boolean>;
}

type Authenticator = (username: string, password: string) => boolean | Promise<boolean>;

export const NoAuthentication = (): AuthenticationHandler => ({
	METHOD: 0,
	server: async () => true,
	client: async () => true,
});

const version = 1;

async function readVersion(connection: Socket): Promise<void> {
	const given = await readByte(connection);
	if (given !== version) throw new Error(`Unsupported auth request version: ${given}`);
}

/** With a function for the server, or with what the client presents. */
export function UserPasswordAuthentication(isValid: Authenticator): AuthenticationHandler;
export function UserPasswordAuthentication(username: string, password: string): AuthenticationHandler;
export function UserPasswordAuthentication(first: Authenticator | string, password?: string): AuthenticationHandler {
	if (typeof first === 'function') return { METHOD: 2, server: connection => checkPassword(connection, first) };
	if (typeof first !== 'string' || typeof password !== 'string') throw new Error('Wrong arguments');
	const request = Buffer.concat([Buffer.of(version), encode('Username', first), encode('Password', password)]);
	return {
		METHOD: 2,
		async client(connection) {
			connection.write(request);
			await readVersion(connection);
			return (await readByte(connection)) === 0;
		},
	};
}

function encode(name: string, text: string): Buffer {
	const bytes = Buffer.from(text);
	if (bytes.length > 255) throw new Error(`${name} too long (limited to 255 bytes)`);
	return Buffer.concat([Buffer.of(bytes.length), bytes]);
}

async function checkPassword(connection: Socket, isValid: Authenticator): Promise<boolean> {
	await readVersion(connection);
	const username = await readText(connection);
	if (!username) throw new Error('Bad username length (0)');
	const password = await readText(connection);
	if (!password) throw new Error('Bad password length (0)');
	const isAccepted = await isValid(username, password);
	connection.write(Buffer.of(version, isAccepted ? 0 : 1));
	return isAccepted;
}
