import { EventEmitter } from 'node:events';
import { type AddressInfo, connect, createServer, isIPv4, type Socket } from 'node:net';
import type { AuthenticationHandler } from './authentication';
import { readMethods, readRequest, version } from './request';

/** A client's wish to be connected with a server. */
export interface ConnectRequest {
	srcAddr: string | undefined;
	srcPort: number | undefined;
	dstAddr: string;
	dstPort: number;
}

interface ServerEvents {
	listening: [];
	/**
	 * Somebody may answer the request in place of the server, once. `accept` tells the client that it is connected and
	 * gives its connection, or nothing when the client has left meanwhile.
	 */
	connection: [request: ConnectRequest, accept: () => Socket | undefined, deny: () => void];
	error: [Error];
	close: [];
}

const Reply = { SUCCESS: 0, GENFAIL: 1, DISALLOW: 2, NETUNREACH: 3, HOSTUNREACH: 4, CONNREFUSED: 5, CMDUNSUPP: 7 };

const replies: Record<string, number> = {
	ENOENT: Reply.HOSTUNREACH,
	ENOTFOUND: Reply.HOSTUNREACH,
	ETIMEDOUT: Reply.HOSTUNREACH,
	EHOSTUNREACH: Reply.HOSTUNREACH,
	ENETUNREACH: Reply.NETUNREACH,
	ECONNREFUSED: Reply.CONNREFUSED,
};

/** Whatever the client still sends has to be read, else its connection would never close. */
const sendAway = (client: Socket) => void client.end().resume();

const refuse = (client: Socket, reply: number) => {
	if (client.writable) client.write(Buffer.of(version, reply));
	sendAway(client);
};

/** Lets clients that speak SOCKS5 connect to other servers. */
export class Server extends EventEmitter<ServerEvents> {
	readonly #authentications: AuthenticationHandler[] = [];
	readonly #clients = new Set<Socket>();
	readonly #listener = createServer({ noDelay: true }, socket => this.#serve(socket));

	constructor() {
		super();
		this.#listener
			.on('listening', () => this.emit('listening'))
			.on('error', error => this.emit('error', error))
			.on('close', () => this.emit('close'));
	}

	/** The first one that a client offers, too, is used. */
	useAuth(handler: AuthenticationHandler): this {
		this.#authentications.push(handler);
		return this;
	}

	listen(port: number, host: string): this {
		this.#listener.listen(port, host);
		return this;
	}

	address(): AddressInfo {
		return this.#listener.address() as AddressInfo;
	}

	/** Ends the connections of all clients, too. */
	async close(): Promise<void> {
		const closed = new Promise(resolve => this.#listener.close(resolve));
		for (const client of this.#clients) client.destroy();
		await closed;
	}

	async #serve(client: Socket): Promise<void> {
		this.#clients.add(client);
		client.once('close', () => this.#clients.delete(client));
		client.on('error', () => {}); // its "close" follows
		try {
			const methods = await readMethods(client);
			const authentication = this.#authentications.find(({ METHOD }) => methods.includes(METHOD));
			client.write(Buffer.of(version, authentication?.METHOD ?? 255));
			if (await authentication?.server(client)) await this.#answer(client);
			else sendAway(client);
		} catch {
			sendAway(client); // whoever doesn't keep to the protocol gets no answer
		}
	}

	async #answer(client: Socket): Promise<void> {
		const { cmd, dstAddr, dstPort } = await readRequest(client);
		if (cmd !== 'connect') return refuse(client, Reply.CMDUNSUPP);
		const request = { srcAddr: client.remoteAddress, srcPort: client.remotePort, dstAddr, dstPort };
		if (!this.listenerCount('connection')) return connectClient(client, request);

		let isAnswered = false;
		const canAnswer = () => {
			const isOpen = !isAnswered && client.writable;
			isAnswered = true;
			return isOpen;
		};
		const accept = () => {
			if (!canAnswer()) return;
			client.write(Buffer.of(version, Reply.SUCCESS, 0, 1, 0, 0, 0, 0, 0, 0));
			return client;
		};
		const deny = () => {
			if (canAnswer()) refuse(client, Reply.DISALLOW);
		};
		this.emit('connection', request, accept, deny);
	}
}

function connectClient(client: Socket, { dstAddr, dstPort }: ConnectRequest): void {
	const server = connect({ host: dstAddr, port: dstPort });
	let isConnected = false;
	server.once('connect', () => {
		isConnected = true;
		client.write(Buffer.concat([Buffer.of(version, Reply.SUCCESS, 0), formatAddress(server)]));
		client.pipe(server).pipe(client);
	});
	server.on('error', ({ code = '' }: NodeJS.ErrnoException) => {
		if (isConnected) client.destroy();
		else refuse(client, replies[code] ?? Reply.GENFAIL);
	});
	client.once('close', () => server.destroy());
}

/** The connection's own end, with the kind of its address before and its port after it. */
function formatAddress({ localAddress = '127.0.0.1', localPort = 0 }: Socket): Buffer {
	const port = Buffer.of(localPort >> 8, localPort & 255);
	return Buffer.concat([Buffer.of(isIPv4(localAddress) ? 1 : 4), Buffer.from(ipToBytes(localAddress)), port]);
}

function ipToBytes(address: string): number[] {
	if (isIPv4(address)) return address.split('.').map(Number);
	// The URL parser writes an address as groups, of which only the longest row of zeros is left out.
	const [plain = ''] = address.split('%');
	const [head, tail] = new URL(`http://[${plain}]`).hostname
		.slice(1, -1)
		.split('::')
		.map(part => part.split(':').filter(Boolean));
	const zeros = Array(8 - (head?.length ?? 0) - (tail?.length ?? 0)).fill('0');
	return [...(head ?? []), ...zeros, ...(tail ?? [])].flatMap(group => {
		const value = Number.parseInt(group, 16);
		return [value >> 8, value & 255];
	});
}
