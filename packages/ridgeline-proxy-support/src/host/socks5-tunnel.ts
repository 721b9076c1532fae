import { randomBytes } from 'node:crypto';
import { EventEmitter, once } from 'node:events';
import type { Duplex } from 'node:stream';
import {
	type ConnectionListener,
	NoAuthentication,
	Server,
	UserPasswordAuthentication,
} from '@gannet/socks5-server/host';
import type { ProxyOptions } from '../proxy-options';
import { describeFailure } from './describe-failure';
import { getSocks5OnlyProxyOptions, type Socks5Options } from './find-proxy';
import { getProxyOptions, type ProxyAgent, useOrCreateAgent } from './proxy-agent';

interface TunnelEvents {
	listening: [];
	close: [];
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

/**
 * Gives nothing when no proxy concerns the target, such as "veltodb://". The tunnel is for everybody on this machine unless it has a
 * user name and a password.
 */
export function createSocks5Tunnel(
	source: ProxyAgent | ProxyOptions,
	options: Partial<Socks5Options> | 'generate-credentials',
	target?: string,
): Tunnel | undefined {
	const config = getSocks5OnlyProxyOptions(getProxyOptions(source), target);
	if (config) return new PassThroughSocks5Tunnel(config);
	const agent = useOrCreateAgent(source, target);
	const ownOptions = options === 'generate-credentials' ? generateCredentials() : options;
	return agent && new Socks5Tunnel(agent, ownOptions, target && new URL(target).protocol);
}

const generateCredentials = () => ({
	proxyUsername: randomBytes(32).toString('base64url'),
	proxyPassword: randomBytes(32).toString('base64url'),
});

/** The proxy speaks SOCKS5 itself. */
class PassThroughSocks5Tunnel extends EventEmitter<TunnelEvents> implements Tunnel {
	readonly logger = new EventEmitter();

	constructor(readonly config: Socks5Options) {
		super();
	}

	async listen(): Promise<void> {}
	async close(): Promise<void> {}
}

/** A SOCKS5 proxy on this machine that opens its connections through an agent. */
class Socks5Tunnel extends EventEmitter<TunnelEvents> implements Tunnel {
	readonly config: Socks5Options;
	readonly logger: EventEmitter;
	readonly #server = new Server();
	#closing?: Promise<void>;

	constructor(
		private readonly agent: ProxyAgent,
		options: Partial<Socks5Options>,
		/** The environment can name a proxy for it alone. */
		private readonly protocol?: string,
	) {
		super();
		this.config = { proxyHost: '127.0.0.1', proxyPort: 0, ...options };
		this.logger = agent.logger;
		this.on('error', () => {}); // it ends nothing by itself, and not everybody listens
		this.#server
			.on('connection', this.#forward)
			.on('listening', () => this.emit('listening'))
			.on('close', () => this.emit('close'))
			.on('error', error => this.emit('error', error));
	}

	async listen(): Promise<void> {
		const { proxyHost, proxyPort, proxyUsername } = this.config;
		if (proxyUsername) this.#server.useAuth(UserPasswordAuthentication(this.#authenticate));
		else {
			this.logger.emit('socks5:skip-auth-setup');
			this.#server.useAuth(NoAuthentication());
		}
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

	#tell(event: string, error: Error, attributes?: object) {
		if (this.#closing) return; // closing breaks connections on purpose
		this.logger.emit(event, { ...attributes, error: describeFailure(error) });
		this.emit('forwardingError', error);
	}

	readonly #authenticate = (username: string, password: string): boolean => {
		const success = username === this.config.proxyUsername && password === this.config.proxyPassword;
		this.logger.emit('socks5:authentication-complete', { success });
		return success;
	};

	readonly #forward: ConnectionListener = async ({ cmd, ...request }, accept, deny) => {
		this.logger.emit('socks5:got-forwarding-request', request);
		let channel: Duplex;
		try {
			channel = await this.agent.openConnection(request.dstAddr, request.dstPort, this.protocol);
		} catch (error) {
			this.#tell('socks5:failed-forwarding-request', error as Error, request);
			return deny(error as Error);
		}
		const client = accept(true);
		if (!client) return void channel.destroy();
		this.logger.emit('socks5:accepted-forwarding-request', request);

		const fail = (error: Error & { origin?: string }) => {
			error.origin ??= 'connection';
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
	};
}
