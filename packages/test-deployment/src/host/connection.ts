import type { Socket } from 'node:net';
import { TLSSocket } from 'node:tls';
import { createQueue } from '@gannet/gannet-utils';
import type { User } from './access';
import { runCommand } from './commands/run';
import type { Deployment, Server } from './deployment';
import { createMessageSplitter, type Request, readRequest, writeReply } from './wire';

export interface LoginStep {
	done: boolean;
	payload: Uint8Array;
}

export interface Connection {
	id: number;
	server: Server;
	deployment: Deployment;
	user?: User;
	/** The step of the login that takes the client's next message. */
	continueLogin?: (payload: Uint8Array) => LoginStep | Promise<LoginStep>;
	/** The name in the client's certificate, when our authority has signed it. */
	certified?: string;
	/** Belongs to the deployment itself: it needs no login. */
	isInternal?: boolean;
	close?: () => void;
}

export function serveConnection(socket: Socket, server: Server, deployment: Deployment) {
	const connection: Connection = { id: ++deployment.lastId, server, deployment, close: () => socket.destroy() };
	if (socket instanceof TLSSocket && socket.authorized)
		connection.certified = `CN=${socket.getPeerCertificate().subject.CN}`;
	deployment.log.write('NETWORK', 'Connection accepted', { connectionId: connection.id });
	const enqueue = createQueue();

	async function answer(request: Request) {
		const { command, database, bytes } = request;
		const name = Object.keys(command)[0] ?? '';
		deployment.received({ name, database, command, connectionId: connection.id, server: server.address, bytes });
		const reply = await runCommand(command, database, connection);
		if (!reply || !request.wantsReply || socket.destroyed) return;
		const answer = writeReply(request, reply);
		server.usage.bytesOut += answer.length;
		socket.write(answer);
	}

	// What is no message can't be answered: the connection ends, as it does when it breaks.
	const fail = () => socket.destroy();
	const split = createMessageSplitter(message => {
		const request = readRequest(message);
		enqueue(() => answer(request)).catch(fail);
	});
	socket.setNoDelay(true);
	socket.on('error', fail);
	socket.on('data', chunk => {
		server.usage.bytesIn += chunk.length;
		try {
			split(chunk);
		} catch {
			fail();
		}
	});
}
