import { once } from 'node:events';
import type { Duplex } from 'node:stream';
import { type ConnectionOptions, connect, TLSSocket } from 'node:tls';

/** Gives a connection when the server has shown who it is. */
export const connectSecurely = (options: ConnectionOptions): Promise<Duplex> => waitUntilSecure(connect(options));

/**
 * An agent must not hand over a connection any earlier: the server's part of the TLS handshake may lie in it unread, and
 * Node refuses to send a request where something lies unread.
 */
export async function waitUntilSecure(connection: Duplex): Promise<Duplex> {
	const isNew = connection instanceof TLSSocket && connection.getFinished() === undefined;
	if (isNew) await once(connection, 'secureConnect');
	return connection;
}
