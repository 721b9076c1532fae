import { EventEmitter, once, setMaxListeners } from 'node:events';
import type { ClientRequest } from 'node:http';
import { connect as connectTCP, isIPv6, type TcpNetConnectOpts } from 'node:net';
import type { Duplex } from 'node:stream';
import type { ConnectionOptions } from 'node:tls';
import { Agent, type AgentConnectOpts } from 'agent-base';
import createDebug from 'debug';
import { type ProxyOptions, redactUrl } from '../proxy-options';
import { extractProxySecrets } from '../proxy-secrets';
import { connectSecurely, waitUntilSecure } from './connect-securely';
import { proxyForUrl } from './find-proxy';
import { ProxyScript } from './proxy-script';
import { SSHAgent } from './ssh-agent';
import { mergeCA, systemCA } from './system-ca';

const debug = createDebug('ridgeline-proxy-support');

type AgentClass = new (proxy: string, options: object) => Agent;

const loadForwarding = async (): Promise<AgentClass> => (await import('http-proxy-agent')).HttpProxyAgent;
const loadTunnelling = async (): Promise<AgentClass> => (await import('https-proxy-agent')).HttpsProxyAgent;
const loadSocks = async (): Promise<AgentClass> => (await import('./socks-agent')).SocksAgent;

/** How to speak with a proxy: for plain HTTP requests, and for everything else. */
const protocols: Record<string, [plain: () => Promise<AgentClass>, other: () => Promise<AgentClass>]> = {
	'http:': [loadForwarding, loadTunnelling],
	'https:': [loadForwarding, loadTunnelling],
	'socks:': [loadSocks, loadSocks],
	'socks4:': [loadSocks, loadSocks],
	'socks4a:': [loadSocks, loadSocks],
	'socks5:': [loadSocks, loadSocks],
	'socks5h:': [loadSocks, loadSocks],
};

/** So many agents are kept. Each proxy has one or two, so more come only from an environment that keeps naming others. */
const maxProtocolAgents = 20;

/** Opens connections in the way that the options ask for: straight, or through a proxy or an SSH server. */
export class ProxyAgent extends Agent {
	/** Hears of the SSH connection. */
	readonly logger = new EventEmitter();
	#authorities?: Promise<string>;
	readonly #sshAgent?: SSHAgent;
	/** Agents for single proxies, in the order of their last use. */
	readonly #protocolAgents = new Map<string, Promise<Agent>>();
	readonly #scripts = new Map<string, Promise<ProxyScript>>();
	readonly #destruction = new AbortController();

	constructor(readonly proxyOptions: ProxyOptions) {
		super();
		setMaxListeners(0, this.#destruction.signal); // each connection listens
		if (debug.enabled) {
			const { env, ca, ...described } = extractProxySecrets(proxyOptions).proxyOptions;
			debug('Creating new ProxyAgent instance: %o', described);
		}
		if (proxyOptions.proxy?.startsWith('ssh:')) this.#sshAgent = new SSHAgent(proxyOptions, this.logger);
	}

	/** Completes when connections can be opened. */
	async initialize(): Promise<void> {
		await this.#sshAgent?.initialize();
	}

	/** Called for every HTTP request. */
	async connect(request: ClientRequest, options: AgentConnectOpts): Promise<Duplex> {
		const scheme = request.getHeader('upgrade') === 'websocket' ? 'ws' : 'http';
		const origin = `${scheme}${options.secureEndpoint ? 's' : ''}://${request.getHeader('host')}`;
		return this.#open(request, options, new URL(request.path, origin));
	}

	/** Opens a connection for another protocol than HTTP, for which the environment can name a proxy of its own. */
	async openConnection(host: string, port: number, protocol?: string): Promise<Duplex> {
		const request = new TunnelRequest();
		const url = new URL(`ws://${isIPv6(host) ? `[${host}]` : host}:${port}/`);
		const options = { host, port, secureEndpoint: false } as const;
		const connection = await this.#open(request as unknown as ClientRequest, options, url, protocol);
		if (!request.refusal) return connection;
		connection.destroy();
		throw new Error(`The proxy doesn't connect with ${host}:${port}: ${request.refusal}`);
	}

	/** Ends all connections, also those that are being made. */
	override destroy(): void {
		this.#destruction.abort(new Error('Disconnected.'));
		this.#sshAgent?.destroy();
		super.destroy();
	}

	/** The options' own fields for connections. Those with TLS also need the authorities, which take long to read on some systems. */
	async #getConnectionOptions(hasTLS: boolean): Promise<ConnectionOptions & { signal: AbortSignal }> {
		const { proxy, noProxyHosts, useEnvironmentVariableProxies, env, sshOptions, ca, ...own } = this.proxyOptions;
		const options = { ...own, allowPartialTrustChain: true, noDelay: true, signal: this.#destruction.signal };
		if (!hasTLS) return options;
		this.#authorities ??= systemCA({ ca }).then(merged => merged.ca);
		return { ...options, ca: await this.#authorities };
	}

	async #open(request: ClientRequest, given: AgentConnectOpts, url: URL, protocol?: string): Promise<Duplex> {
		const ours = await this.#getConnectionOptions(given.secureEndpoint);
		this.#destruction.signal.throwIfAborted();
		const { ca } = given as ConnectionOptions;
		const options = { ...ours, ...given, ca: ca ? mergeCA(ours.ca, ca) : ours.ca };
		if (this.#sshAgent) {
			const channel = await this.#sshAgent.openChannel(options.host ?? 'localhost', Number(options.port));
			return given.secureEndpoint ? connectSecurely({ ...options, socket: channel }) : channel;
		}
		debug('Request URL: %o', url.href);
		const found = proxyForUrl(this.proxyOptions, url.href, protocol);
		// The driver has a SOCKS5 proxy look up the databases' names. With exceptions the way leads through here instead.
		const proxy = protocol ? found.replace(/^socks5:/i, 'socks5h:') : found;
		const ways = proxy.startsWith('pac+') ? await this.#askScript(proxy, url) : [proxy];
		const failures: unknown[] = [];
		for (const way of ways) {
			try {
				return await this.#connectThrough(way, request, options as AgentConnectOpts, url);
			} catch (error) {
				failures.push(error);
			}
		}
		throw failures[0];
	}

	async #askScript(address: string, url: URL): Promise<string[]> {
		const known = this.#scripts.get(address);
		const options = () => this.#getConnectionOptions(address.startsWith('pac+https:'));
		const script = known ?? options().then(options => new ProxyScript(address, options));
		this.#scripts.set(address, script);
		return (await script).findProxies(url);
	}

	async #connectThrough(proxy: string, request: ClientRequest, options: AgentConnectOpts, url: URL): Promise<Duplex> {
		if (proxy) {
			debug('Proxy URL: %o', redactUrl(proxy));
			const agent = await this.#getProtocolAgent(proxy, url.protocol === 'http:');
			return waitUntilSecure((await agent.connect(request, options)) as Duplex);
		}
		debug('Proxy not enabled for URL: %o', url.href);
		if (options.secureEndpoint) return connectSecurely(options);
		const socket = connectTCP(options as TcpNetConnectOpts);
		await once(socket, 'connect');
		return socket;
	}

	#getProtocolAgent(proxy: string, isPlain: boolean): Promise<Agent> {
		const key = `${isPlain}+${proxy}`;
		const known = this.#protocolAgents.get(key);
		if (known) debug('Cache hit for proxy URL: %o', redactUrl(proxy));
		const agent = known ?? this.#createProtocolAgent(proxy, isPlain);
		this.#protocolAgents.delete(key);
		this.#protocolAgents.set(key, agent);
		const [oldest] = this.#protocolAgents.keys();
		if (this.#protocolAgents.size > maxProtocolAgents) this.#protocolAgents.delete(oldest as string);
		return agent;
	}

	async #createProtocolAgent(proxy: string, isPlain: boolean): Promise<Agent> {
		const { protocol } = new URL(proxy);
		const loaders = protocols[protocol];
		if (!loaders) throw new Error(`Unsupported protocol for proxy URL: ${redactUrl(proxy)}`);
		const AgentClass = await loaders[isPlain ? 0 : 1]();
		return new AgentClass(proxy, await this.#getConnectionOptions(protocol.endsWith('https:')));
	}
}

/** Agents expect an HTTP request. One that asks for another protocol makes proxies connect and keep out of it. */
class TunnelRequest extends EventEmitter {
	readonly path = '/';
	/** What the proxy has answered in place of a connection. */
	refusal?: string;

	constructor() {
		super();
		this.on('proxyConnect', ({ statusCode, statusText }) => {
			this.refusal = statusCode === 200 ? undefined : `${statusCode} ${statusText}`;
		});
	}

	getHeader(name: string): string | undefined {
		return name === 'upgrade' ? 'websocket' : undefined;
	}
}

export const createAgent = (options: ProxyOptions): ProxyAgent => new ProxyAgent(options);

export const getProxyOptions = (source: ProxyAgent | ProxyOptions): ProxyOptions =>
	source instanceof ProxyAgent ? source.proxyOptions : source;

/** The given agent or one for the given options; none when what they ask for doesn't concern the target. */
export function useOrCreateAgent(source: ProxyAgent | ProxyOptions, target?: string): ProxyAgent | undefined {
	if (target && !proxyForUrl(getProxyOptions(source), target)) return undefined;
	return source instanceof ProxyAgent ? source : createAgent(source);
}
