import { EventEmitter } from 'node:events';
import type { ConnectionOptions } from '@gannet/connection-info';
import { redactConnectionString } from '@gannet/connection-string';
import type { VeltoClient, VeltoClientOptions } from '@gannet/driver/host';
import { applicationManifest, makerPage } from '@gannet/gannet-build-settings';
import {
	connectVeltoClient,
	hookLogger,
	type RidgelineConnectionState,
	type RidgelineConnectOptions,
} from '@gannet/ridgeline-connect/host';
import type { ProxyOptions } from '@gannet/ridgeline-proxy-support';
import { createSocks5Tunnel, hookLogger as hookTunnelLogger, type Tunnel } from '@gannet/ridgeline-proxy-support/host';
import type { LogWriter } from '@gannet/veltodb-log-writer';
import { getOIDCOptions } from './oidc-options';
import { runCommand } from './run-command';
import { getTunnelOptions } from './tunnel-options';

export interface OpenedClient {
	client: VeltoClient;
	/** When the user has asked for in-use encryption: encrypts what is written, and decrypts what is read. */
	encryptingClient?: VeltoClient;
	openEncryptingClient(): Promise<VeltoClient>;
	/** What further clients of the connection would share. */
	state: RidgelineConnectionState;
	/** What the client's connections go through. */
	tunnel?: Tunnel;
	/** Another process can open such a client with them. */
	options: RidgelineConnectOptions;
	/** Adds to a failure what only the tunnel knows of it. */
	explain(error: Error): Error;
}

interface OpenOptions {
	ClientClass: typeof VeltoClient;
	connectionOptions: ConnectionOptions;
	/** How the application reaches the network. */
	applicationProxy: ProxyOptions;
	signal: AbortSignal;
	log: LogWriter;
	/** Called with every client that is made, also for an attempt that fails. */
	listen(client: VeltoClient): void;
	requestReauthentication(): Promise<void>;
}

/**
 * Opens the client of a data service and makes sure that its server answers. Whatever fails, and whenever the signal
 * aborts: no client stays connected, and no tunnel open.
 */
export async function openClient({
	ClientClass,
	connectionOptions,
	applicationProxy,
	signal,
	log,
	listen,
	requestReauthentication,
}: OpenOptions): Promise<OpenedClient> {
	const { connectionString, fleOptions } = connectionOptions;
	const proxy = getTunnelOptions(connectionOptions, applicationProxy);
	const tunnel = createSocks5Tunnel(proxy, 'generate-credentials', 'veltodb://');
	const tunnelFailure = new AbortController();
	const tunnelErrors = new Set<string>();
	const stop = AbortSignal.any([signal, tunnelFailure.signal]);

	const clients: VeltoClient[] = [];
	let isOpening = true;
	// The connect helper makes several when the first attempt fails.
	class Client extends ClientClass {
		constructor(connectionString: string, options: VeltoClientOptions) {
			if (isOpening) stop.throwIfAborted();
			super(connectionString, options);
			Object.defineProperty(this, 'options', { enumerable: false }); // they hold secrets, and clients get printed
			clients.push(this);
			listen(this);
		}
	}
	const closeAll = () => {
		for (const client of clients) client.close(true).catch(() => {});
		tunnel?.close();
	};

	stop.addEventListener('abort', closeAll);
	let state: RidgelineConnectionState | undefined;
	try {
		if (tunnel) {
			hookTunnelLogger(tunnel.logger, log, 'gannet-tunnel');
			tunnel.on('forwardingError', ({ message }) => {
				if (!isOpening) tunnelErrors.clear(); // what counts later is the last one
				tunnelErrors.add(message);
			});
			tunnel.once('error', error => tunnelFailure.abort(error));
			await tunnel.listen();
		}
		const options: RidgelineConnectOptions = {
			productName: applicationManifest.productName,
			productDocsLink: makerPage('/docs/gannet/'),
			monitorCommands: true,
			autoEncryption: withCryptLibrary(fleOptions?.autoEncryption),
			proxy,
			...getOIDCOptions(connectionOptions, applicationProxy, signal, requestReauthentication),
			...tunnel?.config,
		};
		const events = new EventEmitter();
		hookLogger(events, log, 'gannet', uri => redactConnectionString(uri));
		const open = async (given: RidgelineConnectOptions) => {
			const opened = await connectVeltoClient(connectionString, { ...options, ...given, signal: stop }, events, Client);
			state ??= opened.state;
			await runCommand(opened.client.db('admin'), { ping: 1 });
			return opened.client;
		};
		const client = await open({ autoEncryption: undefined });
		const openEncryptingClient = () => open({ parentState: state });
		const encryptingClient = options.autoEncryption && (await openEncryptingClient());
		stop.throwIfAborted();
		return {
			client,
			encryptingClient,
			openEncryptingClient,
			state: state as RidgelineConnectionState,
			tunnel,
			options,
			explain: error => (error.message.includes('Socks5') ? withTunnelErrors(error, tunnelErrors, proxy) : error),
		};
	} catch (error) {
		closeAll();
		state?.destroy().catch(() => {});
		throw stop.aborted ? stop.reason : withTunnelErrors(error as Error, tunnelErrors, proxy);
	} finally {
		isOpening = false;
		stop.removeEventListener('abort', closeAll);
	}
}

/** The library that finds out what to encrypt is the one that the main process has found. */
function withCryptLibrary(autoEncryption: VeltoClientOptions['autoEncryption']) {
	const cryptSharedLibPath = process.env.GANNET_CRYPT_LIBRARY_PATH;
	if (!autoEncryption || !cryptSharedLibPath) return autoEncryption;
	return { ...autoEncryption, extraOptions: { ...autoEncryption.extraOptions, cryptSharedLibPath } };
}

/** The driver only knows that the tunnel has given up, and not why. */
function withTunnelErrors(error: Error, messages: Set<string>, { proxy }: ProxyOptions): Error {
	const news = [...messages].filter(message => !error.message.includes(message));
	const way = proxy?.startsWith('ssh:') ? 'SSH Tunnel' : 'Proxy';
	if (news.length) error.message += ` [${way} errors: ${news.join(',')}]`;
	return error;
}
