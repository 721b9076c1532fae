import { once } from 'node:events';
import type { Duplex } from 'node:stream';
import { type ConnectionOptions, connect } from 'node:tls';

/** Gives a connection when the server has shown who it is. */
export async function connectSecurely(options: ConnectionOptions): Promise<Duplex> {
	const socket = connect(options);
	await once(socket, 'secureConnect');
	return socket;
}
