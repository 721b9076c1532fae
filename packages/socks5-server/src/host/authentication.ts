import type { Socket } from 'node:net';
import { readByte, readText } from './read-bytes';

/** One of the ways in which a client can show who it is. */
export interface AuthenticationHandler {
	/** The number by which client and server choose it. */
	METHOD: number;
	/** Speaks with the client and tells whether it may go on. */
	server(connection: Socket): Promise<boolean>;
}

export const NoAuthentication = (): AuthenticationHandler => ({ METHOD: 0, server: async () => true });

export function UserPasswordAuthentication(
	isValid: (username: string, password: string) => boolean,
): AuthenticationHandler {
	return {
		METHOD: 2,
		async server(connection) {
			const version = await readByte(connection);
			if (version !== 1) throw new Error(`Unsupported auth request version: ${version}`);
			const username = await readText(connection);
			if (!username) throw new Error('Bad username length (0)');
			const password = await readText(connection);
			if (!password) throw new Error('Bad password length (0)');
			const isAccepted = isValid(username, password);
			connection.write(Buffer.of(1, isAccepted ? 0 : 1));
			return isAccepted;
		},
	};
}
