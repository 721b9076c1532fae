import { EventEmitter } from 'node:events';
import { type AddressInfo, connect, createServer as createListener, isIPv4, type Socket } from 'node:net';
import type { AuthenticationHandler } from './authentication';
import { ipToBytes } from './ip-to-bytes';
import { readMethods, readRequest, version } from './request';

/** A client's wish to be connected with a server. */
export interface ConnectRequest {
	cmd: 'connect';
	srcAddr: string | undefined;
	srcPort: number | undefined;
	dstAddr: string;
	dstPort: number;
}

/**
 * Decides about a request, once. `accept` lets the server connect the client. With `takeOver` it only tells the client that it
 * is connected and gives its connection for somebody else to serve, or nothing when the client has left meanwhile.
 */
type ConnectionArguments = [
	request: ConnectRequest,
	accept: (takeOver?: boolean) => Socket | undefined,
	/** A reason tells the client what has failed; without one it hears that it isn't allowed. */
	deny: (reason?: NodeJS.ErrnoException) => void,
];
export type ConnectionListener = (...args: ConnectionArguments) => void;

interface ServerEvents {
	listening: [];
	connection: ConnectionArguments;
	error: [Error];
	close: [];
}

export interface ServerOptions {
	auths?: AuthenticationHandler[];
	/** Hears why a client failed to show who it is, unless it was only refused. */
	debug?: (text: string) => void;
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

const replyTo = ({ code = '' }: NodeJS.ErrnoException) => replies[code] ?? Reply.GENFAIL;

/** Whatever the client still sends has to be read, else its connection would never close. */
const sendAway = (client: Socket) => void client.end().resume();

/** No address, in a reply that needs none. */
const noAddress = [0, 1, 0, 0, 0, 0, 0, 0];

const refuse = (client: Socket, reply: number) => {
	if (client.writable) client.write(Buffer.of(version, reply, ...noAddress));
	sendAway(client);
};

/** Lets clients that speak SOCKS5 connect to other servers. */
export class Server extends EventEmitter<ServerEvents> {
	/** Further clients are sent away. */
	maxConnections = Number.POSITIVE_INFINITY;
	readonly #authentications: AuthenticationHandler[] = [];
	readonly #debug?: ServerOptions['debug'];
	readonly #clients = new Set<Socket>();
	readonly #listener = createListener({ noDelay: true }, socket => this.#serve(socket));

	constructor(options: ServerOptions | ConnectionListener = {}, listener?: ConnectionListener) {
		super();
		const { auths = [], debug } = typeof options === 'function' ? {} : options;
		const onConnection = typeof options === 'function' ? options : listener;
		for (const handler of auths) this.useAuth(handler);
		this.#debug = debug;
		if (onConnection) this.on('connection', onConnection);
		this.#listener
			.on('listening', () => this.emit('listening'))
			.on('error', error => this.emit('error', error))
			.on('close', () => this.emit('close'));
	}

	/** The first one that a client offers, too, is used. */
	useAuth(handler: AuthenticationHandler): this {
		if (typeof handler?.server !== 'function') throw new Error('Invalid authentication handler');
		if (this.#authentications.length === 255) {
			throw new Error('Too many authentication handlers (limited to 255).');
		}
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

	getConnections(callback: (error: Error | null, count: number) => void): void {
		this.#listener.getConnections(callback);
	}

	/** As for timers: whether the server alone keeps the process alive. */
	ref(): this {
		this.#listener.ref();
		return this;
	}

	unref(): this {
		this.#listener.unref();
		return this;
	}

	/** Ends the connections of all clients, too. */
	async close(): Promise<void> {
		const closed = new Promise(resolve => this.#listener.close(resolve));
		for (const client of this.#clients) client.destroy();
		await closed;
	}

	async #serve(client: Socket): Promise<void> {
		if (this.#clients.size >= this.maxConnections) return void client.destroy();
		this.#clients.add(client);
		client.once('close', () => this.#clients.delete(client));
		client.on('error', () => {}); // its "close" follows
		try {
			const methods = await readMethods(client);
			const authentication = this.#authentications.find(({ METHOD }) => methods.includes(METHOD));
			client.write(Buffer.of(version, authentication?.METHOD ?? 255));
			if (await this.#authenticate(client, authentication)) await this.#answer(client);
			else sendAway(client);
		} catch {
			sendAway(client); // whoever doesn't keep to the protocol gets no answer
		}
	}

	async #authenticate(client: Socket, authentication?: AuthenticationHandler): Promise<boolean | undefined> {
		try {
			return await authentication?.server?.(client);
		} catch (error) {
			this.#debug?.(`Error: ${(error as Error).message}`);
			throw error;
		}
	}

	async #answer(client: Socket): Promise<void> {
		const { cmd, dstAddr, dstPort } = await readRequest(client);
		if (cmd !== 'connect') return refuse(client, Reply.CMDUNSUPP);
		const request: ConnectRequest = {
			cmd,
			srcAddr: client.remoteAddress,
			srcPort: client.remotePort,
			dstAddr,
			dstPort,
		};
		if (!this.listenerCount('connection')) return connectClient(client, request);

		let isAnswered = false;
		const canAnswer = () => {
			const isOpen = !isAnswered && client.writable;
			isAnswered = true;
			return isOpen;
		};
		const accept = (takeOver = false) => {
			if (!canAnswer()) return;
			if (!takeOver) return void connectClient(client, request);
			client.write(Buffer.of(version, Reply.SUCCESS, ...noAddress));
			return client;
		};
		const deny = (reason?: NodeJS.ErrnoException) => {
			if (canAnswer()) refuse(client, reason ? replyTo(reason) : Reply.DISALLOW);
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
	server.on('error', error => {
		if (isConnected) client.destroy();
		else refuse(client, replyTo(error));
	});
	client.once('close', () => server.destroy());
}

/** The connection's own end, with the kind of its address before and its port after it. */
function formatAddress({ localAddress = '127.0.0.1', localPort = 0 }: Socket): Buffer {
	const port = Buffer.of(localPort >> 8, localPort & 255);
	return Buffer.concat([Buffer.of(isIPv4(localAddress) ? 1 : 4), Buffer.from(ipToBytes(localAddress)), port]);
}

export const createServer = (options?: ServerOptions | ConnectionListener, listener?: ConnectionListener): Server =>
	new Server(options, listener);
