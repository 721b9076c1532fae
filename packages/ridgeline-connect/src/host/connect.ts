import dns from 'node:dns';
import type { EventEmitter } from 'node:events';
import { createRequire } from 'node:module';
import type { LookupFunction } from 'node:net';
import { kDecorateResult } from '@gannet/bson';
import type { VeltoClient, VeltoClientOptions } from '@gannet/driver/host';
import { createSocks5Tunnel, getProxyOptions, ProxyAgent, systemCA } from '@gannet/ridgeline-proxy-support/host';
import { isPotentialTLSCertificateError } from './connection-errors';
import { type ConnectionStateOptions, RidgelineConnectionState } from './connection-state';
import { isHumanOidcFlow, readOption, usesTLS } from './connection-string-options';
import { requireEnterprise } from './enterprise';
import { connectWithFailFast } from './fail-fast';
import { forwardEvents } from './forward-events';
import { resolveSrv } from './resolve-srv';

/** The options of a client, and how the program opens it. */
export interface RidgelineConnectOptions extends VeltoClientOptions, ConnectionStateOptions {
	/** Reused by further clients of the same connection. */
	parentState?: RidgelineConnectionState;
	/** Aborts when nobody wants the connection any more. Whoever aborts it closes the clients. */
	signal?: AbortSignal;
	/** Accepted and without effect: the first attempt always trusts the system's authorities. */
	useSystemCA?: boolean;
}

type ClientClass<Client extends VeltoClient> = new (connectionString: string, options: VeltoClientOptions) => Client;

export interface ConnectedClient<Client extends VeltoClient> {
	client: Client;
	state: RidgelineConnectionState;
}

/** Parts that such a program can have, and this one lacks: what only the system knows takes a package that may be missing. */
function findMissingModules(): string[] {
	const missing = ['veltodb-client-encryption'];
	try {
		createRequire(import.meta.url).resolve('koffi');
		return process.platform === 'win32' ? missing : [...missing, 'os-dns-native'];
	} catch {
		return [...missing, 'os-dns-native', 'kerberos'];
	}
}

/**
 * Opens a client under the program's policies: it trusts the operating system's certificate authorities unless that is what
 * fails, and doesn't wait for servers that can't answer. Tells the logger what happens.
 */
export async function connectVeltoClient<Client extends VeltoClient>(
	connectionString: string,
	options: RidgelineConnectOptions,
	logger: EventEmitter,
	ClientClass: ClientClass<Client>,
): Promise<ConnectedClient<Client>> {
	for (const name of findMissingModules()) {
		const error = new Error(`${name} is not part of this program`);
		logger.emit('ridgeline-connect:missing-optional-dependency', { name, error });
	}
	const authorities = usesTLS(connectionString, options)
		? await loadAuthorities(connectionString, options, logger)
		: undefined;
	try {
		return await attempt(connectionString, options, logger, ClientClass, authorities, true);
	} catch (error) {
		if (!isPotentialTLSCertificateError(error)) throw error;
		const { name, message } = error as Error;
		logger.emit('ridgeline-connect:retry-after-tls-error', { error: `${name}: ${message}` });
		const proxy = options.proxy && getProxyOptions(options.proxy); // an agent has ended with the first attempt
		try {
			return await attempt(connectionString, { ...options, proxy }, logger, ClientClass, authorities, false);
		} catch {
			throw error;
		}
	}
}

async function loadAuthorities(uri: string, { ca, tlsCAFile, signal }: RidgelineConnectOptions, logger: EventEmitter) {
	const file = tlsCAFile ?? readOption(uri, 'tlsCAFile');
	const { ca: merged, systemCACount, systemCertsError, messages } = await systemCA({ ca, tlsCAFile: file, signal });
	logger.emit('ridgeline-connect:used-system-ca', { caCount: systemCACount, systemCertsError, messages });
	return merged;
}

/** Many names have an IPv6 address that leads nowhere, so those of the old kind come first. */
const lookup: LookupFunction = (hostname, options, callback) =>
	dns.lookup(hostname, { verbatim: false, ...options }, callback);

async function attempt<Client extends VeltoClient>(
	uri: string,
	options: RidgelineConnectOptions,
	logger: EventEmitter,
	ClientClass: ClientClass<Client>,
	/** Those to trust on every way but that to the servers, which is tried without them, too. */
	authorities: string | undefined,
	trustsAuthorities: boolean,
): Promise<ConnectedClient<Client>> {
	const {
		productName,
		productDocsLink,
		oidc,
		parentState,
		parentHandle,
		proxy,
		applyProxyToOIDC,
		useSystemCA,
		signal,
		...given
	} = options;
	const hasProxy = given.proxyHost ?? given.proxyPort ?? readOption(uri, 'proxyHost') ?? readOption(uri, 'proxyPort');
	const source = proxy instanceof ProxyAgent ? proxy : { ...proxy, ca: [proxy?.ca ?? [], authorities ?? []].flat() };
	const tunnel = hasProxy ? undefined : createSocks5Tunnel(source, 'generate-credentials', 'veltodb://');
	const state = parentState ?? new RidgelineConnectionState({ ...options, ca: authorities }, logger);
	const open = async (resolved: string, options: VeltoClientOptions): Promise<Client> => {
		const client = new ClientClass(resolved, options);
		ensureCloseEvent(client);
		closeWithFailedSignIn(client, state);
		await connectWithFailFast(uri, client, logger);
		return client;
	};
	try {
		if (tunnel) forwardEvents(tunnel.logger, logger);
		await tunnel?.listen();
		const clientOptions = {
			__skipPingOnConnect: true,
			...given,
			...tunnel?.config,
			...(isHumanOidcFlow(uri, given) && withPlugin(given, state)),
			allowPartialTrustChain: true,
			...(trustsAuthorities && authorities && { ca: authorities }),
			lookup,
		};
		if (needsEnterprise(given)) {
			const probe = await open(uri, { ...clientOptions, autoEncryption: undefined, serverApi: undefined });
			await requireEnterprise(probe).finally(() => probe.close());
		}
		const resolved = uri.startsWith('veltodb+srv://') ? await resolveSrv(uri, logger) : uri;
		const client = await open(resolved, clientOptions);
		client.once('close', () => tunnel?.close());
		if (client.autoEncrypter) Object.assign(client.autoEncrypter, { [kDecorateResult]: true });
		return { client, state };
	} catch (error) {
		await tunnel?.close();
		if (!parentState) await state.destroy();
		throw error;
	}
}

const needsEnterprise = ({ autoEncryption }: VeltoClientOptions) =>
	autoEncryption && !autoEncryption.bypassAutoEncryption && !autoEncryption.bypassQueryAnalysis;

/** Lets the plugin sign the user in; what else the caller says about that stays. */
const withPlugin = ({ authMechanismProperties }: VeltoClientOptions, { oidcPlugin }: RidgelineConnectionState) => ({
	authMechanismProperties: {
		...authMechanismProperties,
		...oidcPlugin.veltoClientOptions.authMechanismProperties,
	},
});

/** What belongs to a client ends with its event "close", which must therefore come however the client is closed. */
function ensureCloseEvent(client: VeltoClient): void {
	const close = client.close.bind(client);
	client.close = async force => {
		let wasEmitted = false;
		const note = () => {
			wasEmitted = true;
		};
		client.once('close', note);
		await close(force);
		client.off('close', note);
		if (!wasEmitted) client.emit('close');
	};
}

function closeWithFailedSignIn(client: VeltoClient, { oidcPlugin }: RidgelineConnectionState): void {
	// A moment later: whoever waits for the sign-in is to hear why it failed, not that the client was closed.
	const close = () => setImmediate(() => client.close().catch(() => {}));
	oidcPlugin.logger.once('veltodb-oidc-plugin:auth-failed', close);
	client.once('close', () => oidcPlugin.logger.off('veltodb-oidc-plugin:auth-failed', close));
}
