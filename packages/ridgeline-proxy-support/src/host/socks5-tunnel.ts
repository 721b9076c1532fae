import { randomBytes } from 'node:crypto';
import { EventEmitter, once } from 'node:events';
import type { Socket } from 'node:net';
import type { Duplex } from 'node:stream';
import { type ConnectRequest, Server, UserPasswordAuthentication } from '@gannet/socks5-server/host';
import type { ProxyOptions } from '../proxy-options';
import { describeFailure } from './describe-failure';
import { getSocks5OnlyProxyOptions, type Socks5Options } from './find-proxy';
import { ProxyAgent, useOrCreateAgent } from './proxy-agent';

interface TunnelEvents {
	/** A connection couldn't be opened or was lost. Others aren't concerned. */
	forwardingError: [Error];
	/** The tunnel itself can't take further connections. */
	error: [Error];
}

/** A way for the driver, which knows no other proxies than those that speak SOCKS5. */
export interface Tunnel extends EventEmitter<TunnelEvents> {
	/** Hears what happens, in the events that `hookLogger` writes down. */
	readonly logger: EventEmitter;
	/** The driver's options, complete when the tunnel listens. */
	readonly config: Socks5Options;
	listen(): Promise<void>;
	close(): Promise<void>;
}

/** The environment can name a proxy for the database alone. */
const protocol = 'veltodb:';

/** Gives nothing when no proxy concerns the database. */
export function createSocks5Tunnel(source: ProxyAgent | ProxyOptions): Tunnel | undefined {
	const options = source instanceof ProxyAgent ? source.proxyOptions : source;
	const config = getSocks5OnlyProxyOptions(options, `${protocol}//`);
	if (config) return new PassThroughSocks5Tunnel(config);
	const agent = useOrCreateAgent(source, `${protocol}//`);
	return agent && new Socks5Tunnel(agent);
}

/** The proxy speaks SOCKS5 itself. */
class PassThroughSocks5Tunnel extends EventEmitter<TunnelEvents> implements Tunnel {
	readonly logger = new EventEmitter();

	constructor(readonly config: Socks5Options) {
		super();
	}

	async listen(): Promise<void> {}
	async close(): Promise<void> {}
}

/** A SOCKS5 proxy on this machine that opens its connections through an agent, for those who know its password. */
class Socks5Tunnel extends EventEmitter<TunnelEvents> implements Tunnel {
	readonly config = {
		proxyHost: '127.0.0.1',
		proxyPort: 0,
		proxyUsername: randomBytes(32).toString('base64url'),
		proxyPassword: randomBytes(32).toString('base64url'),
	};
	readonly logger: EventEmitter;
	readonly #server = new Server();
	#closing?: Promise<void>;

	constructor(private readonly agent: ProxyAgent) {
		super();
		this.logger = agent.logger;
		this.on('error', () => {}); // it ends nothing by itself, and not everybody listens
		this.#server
			.useAuth(UserPasswordAuthentication((username, password) => this.#authenticate(username, password)))
			.on('connection', (request, accept, deny) => this.#forward(request, accept, deny))
			.on('error', error => this.emit('error', error));
	}

	async listen(): Promise<void> {
		const { proxyHost, proxyPort } = this.config;
		this.logger.emit('socks5:start-listening', { proxyHost, proxyPort });
		try {
			await once(this.#server.listen(proxyPort, proxyHost), 'listening');
			this.config.proxyPort = this.#server.address().port;
			await this.agent.initialize().catch(error => {
				this.#tell('socks5:forwarding-error', error);
				throw error;
			});
		} catch (error) {
			await this.close();
			throw error;
		}
		this.logger.emit('socks5:agent-initialized');
	}

	close(): Promise<void> {
		this.#closing ??= this.#end();
		return this.#closing;
	}

	async #end(): Promise<void> {
		this.logger.emit('socks5:closing-tunnel');
		this.agent.destroy();
		await this.#server.close();
	}

	#tell(event: string, error: Error, request?: ConnectRequest) {
		if (this.#closing) return; // closing breaks connections on purpose
		this.logger.emit(event, { ...request, error: describeFailure(error) });
		this.emit('forwardingError', error);
	}

	#authenticate(username: string, password: string): boolean {
		const success = username === this.config.proxyUsername && password === this.config.proxyPassword;
		this.logger.emit('socks5:authentication-complete', { success });
		return success;
	}

	async #forward(request: ConnectRequest, accept: () => Socket | undefined, deny: () => void): Promise<void> {
		this.logger.emit('socks5:got-forwarding-request', request);
		let channel: Duplex;
		try {
			channel = await this.agent.openConnection(request.dstAddr, request.dstPort, protocol);
		} catch (error) {
			this.#tell('socks5:failed-forwarding-request', error as Error, request);
			return deny();
		}
		const client = accept();
		if (!client) return void channel.destroy();
		this.logger.emit('socks5:accepted-forwarding-request', request);

		const fail = (error: Error) => {
			client.end();
			channel.end();
			this.#tell('socks5:forwarding-error', error, request);
		};
		channel.on('error', fail).once('close', () => client.destroySoon());
		client.on('error', fail).once('close', () => {
			channel.destroy();
			this.logger.emit('socks5:forwarded-socket-closed', request);
		});
		client.pipe(channel).pipe(client);
	}
}
