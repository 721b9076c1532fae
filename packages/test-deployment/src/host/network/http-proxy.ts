import { once } from 'node:events';
import { createServer, request as sendRequest } from 'node:http';
import { type AddressInfo, connect, type Socket } from 'node:net';
import { pipeline } from 'node:stream';

/** A proxy for HTTP that connects its clients with any server, too. */
export interface HttpProxy {
	/** With the credentials that it asks for. */
	url: string;
	/** What it was asked for, such as "CONNECT 127.0.0.1:27017". */
	requests: string[];
	connectionCount(): number;
	/** Takes connections, but never answers. Gives the function that ends it. */
	hang(): () => void;
	close(): Promise<void>;
}

export async function startHttpProxy(): Promise<HttpProxy> {
	const authorization = `Basic ${Buffer.from('ann:s/cret').toString('base64')}`;
	const requests: string[] = [];
	const sockets = new Set<Socket>();
	const keep = (socket: Socket) => {
		sockets.add(socket);
		socket.on('error', () => {}).once('close', () => sockets.delete(socket));
	};
	let hangs = false;

	const server = createServer((request, response) => {
		const { method, url = '', headers } = request;
		requests.push(`${method} ${url}`);
		if (headers['proxy-authorization'] !== authorization) return response.writeHead(407).end();
		const outgoing = sendRequest(url, { method, headers }, answer => {
			response.writeHead(answer.statusCode ?? 500, answer.headers);
			pipeline(answer, response, () => {});
		});
		outgoing.on('error', () => response.destroy());
		request.pipe(outgoing);
	});
	server.on('connection', keep);
	server.on('connect', ({ method, url = '', headers }, client: Socket) => {
		requests.push(`${method} ${url}`);
		if (hangs) return client.resume().once('end', () => client.end());
		if (headers['proxy-authorization'] !== authorization) {
			return client.end('HTTP/1.1 407 Proxy Authentication Required\r\n\r\n');
		}
		const { hostname, port } = new URL(`tcp://${url}`);
		const target = connect(Number(port), hostname.replace(/^\[(.*)\]$/, '$1'), () => {
			client.write('HTTP/1.1 200 Connection established\r\n\r\n');
			client.pipe(target).pipe(client);
		});
		keep(target);
		target.once('close', () => client.destroy());
		client.once('close', () => target.destroy());
	});
	await once(server.listen(0, '127.0.0.1'), 'listening');
	return {
		url: `http://ann:s%2Fcret@127.0.0.1:${(server.address() as AddressInfo).port}`,
		requests,
		connectionCount: () => sockets.size,
		hang() {
			hangs = true;
			return () => {
				hangs = false;
			};
		},
		async close() {
			const closed = new Promise(resolve => server.close(resolve));
			for (const socket of sockets) socket.destroy();
			await closed;
		},
	};
}
