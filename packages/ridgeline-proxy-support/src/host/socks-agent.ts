import { lookup } from 'node:dns/promises';
import { once } from 'node:events';
import type { ClientRequest } from 'node:http';
import { connect as connectTCP, type TcpNetConnectOpts } from 'node:net';
import type { Duplex } from 'node:stream';
import type { ConnectionOptions } from 'node:tls';
import { Agent, type AgentConnectOpts } from 'agent-base';
import { SocksClient } from 'socks';
import { connectSecurely } from './connect-securely';
import { readServer } from './find-proxy';

/** The names of these two are resolved here, those of the others by the proxy. */
const localNames: Record<string, 4 | 0> = { 'socks4:': 4, 'socks5:': 0 };

/** Opens connections through a SOCKS proxy. Its options can end them with a signal while the proxy is still silent. */
export class SocksAgent extends Agent {
	readonly #proxy: URL;

	constructor(
		proxy: string,
		private readonly connectionOptions: object,
	) {
		super();
		this.#proxy = new URL(proxy);
	}

	async connect(_: ClientRequest, options: AgentConnectOpts): Promise<Duplex> {
		const { protocol } = this.#proxy;
		const { username: userId, password, ...proxy } = readServer(this.#proxy, 1080);
		const family = localNames[protocol];
		let host = options.host ?? 'localhost';
		if (family !== undefined) host = (await lookup(host, { family })).address;
		const socket = connectTCP({ ...this.connectionOptions, ...proxy } as TcpNetConnectOpts);
		await once(socket, 'connect');
		const negotiation = SocksClient.createConnection({
			command: 'connect',
			destination: { host, port: Number(options.port) },
			existing_socket: socket,
			proxy: {
				...proxy,
				type: protocol.startsWith('socks4') ? 4 : 5,
				userId,
				password,
			},
		});
		await negotiation.catch(({ message }: Error) => {
			throw new Error(message); // the library's own error holds the password
		});
		return options.secureEndpoint ? connectSecurely({ ...(options as ConnectionOptions), socket }) : socket;
	}
}
