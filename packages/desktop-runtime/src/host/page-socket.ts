import type { IncomingMessage } from 'node:http';
import type { Socket } from 'node:net';
import type { Channel } from '@gannet/ferrule-ipc';
import { WebSocketServer } from 'ws';

/** What of a page's request for a socket can go from one process to another. */
export interface SocketRequest {
	method: string;
	headers: IncomingMessage['headers'];
	/** What has come after the request already. */
	head: Uint8Array;
}

const server = new WebSocketServer({ noServer: true, perMessageDeflate: false, maxPayload: 0 });

/** Answers a page's request for a socket and hands the connection to the listener. */
export function acceptPageSocket(request: SocketRequest, socket: Socket, listener: (page: Channel) => void) {
	server.handleUpgrade(request as unknown as IncomingMessage, socket, Buffer.from(request.head), page => {
		page.on('error', () => page.terminate());
		listener({
			send: message => page.send(message),
			onMessage: listener =>
				void page.on('message', (data: Buffer, isBinary: boolean) =>
					listener(isBinary ? new Uint8Array(data.buffer, data.byteOffset, data.length) : String(data)),
				),
			onClosed: listener => void page.on('close', listener),
		});
	});
}
