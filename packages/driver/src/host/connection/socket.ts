/*
 * Opens the socket that a connection runs on: TCP, a Unix socket or a tunnel through a SOCKS
 * proxy, with TLS on top when a secure context is given. One signal, joined from the caller's and
 * the time limit's, goes through every stage, so an abort ends whichever is under way. Failures
 * come out as network errors, except that a caller's abort comes out with its own reason. The
 * secure context is made beforehand and passed in, and its presence alone decides here whether TLS
 * is spoken.
 */
import { once } from 'node:events';
import { connect as connectTCP, isIP, type Socket } from 'node:net';
import { connect as connectTLS, createSecureContext, type SecureContext } from 'node:tls';
import { readNamedFile } from '@gannet/gannet-utils/host';
import { VeltoNetworkError, VeltoNetworkTimeoutError } from '../../errors';
import type { ClientOptions } from '../client-options';
import type { HostAddress } from '../host-address';

/** Reads the certificates that the options name. Made once for each client: the list of authorities can be long. */
export async function loadSecureContext(
	options: ClientOptions,
	signal: AbortSignal,
): Promise<SecureContext | undefined> {
	if (!options.tls) return undefined;
	if (options.secureContext) return options.secureContext;
	const read = (path: string | undefined) => (path === undefined ? undefined : readNamedFile(path, signal));
	// A value given directly wins, and its file isn't read then. One file that can't be read fails
	// the whole call.
	const [ca, crl, certificateKey] = await Promise.all([
		options.ca ?? read(options.tlsCAFile),
		options.crl ?? read(options.tlsCRLFile),
		read(options.tlsCertificateKeyFile),
	]);
	const { allowPartialTrustChain, ciphers, ecdhCurve, minDHSize, pfx, secureProtocol } = options;
	// The one key file serves as both certificate and key; an explicit `cert` or `key` replaces
	// only its own half.
	const settings = {
		allowPartialTrustChain,
		ca,
		cert: options.cert ?? certificateKey,
		ciphers,
		crl,
		ecdhCurve,
		key: options.key ?? certificateKey,
		minDHSize,
		passphrase: options.passphrase ?? options.tlsCertificateKeyFilePassword,
		pfx,
		secureProtocol,
	};
	return createSecureContext(settings as Parameters<typeof createSecureContext>[0]);
}

/** The failure that the driver reports: its message names the system's code, by which callers judge it. */
export function networkError(cause: unknown, address: string): VeltoNetworkError {
	if (cause instanceof VeltoNetworkError) return cause;
	const { message, code } = cause as NodeJS.ErrnoException;
	// When several addresses of a host were tried, the failure holds one error for each, so their
	// texts are joined.
	const messages = cause instanceof AggregateError ? cause.errors.map(error => error.message) : [message];
	let text = messages.filter(Boolean).join(', ') || code || `The connection to ${address} failed`;
	// Often it isn't the certificate that is wrong.
	if (code === 'CERT_HAS_EXPIRED' || code === 'CERT_NOT_YET_VALID')
		text += ` (for this computer it is ${new Date().toUTCString()})`;
	// A text that already holds the code stays as it is; otherwise "certificate has expired"
	// becomes "CERT_HAS_EXPIRED: certificate has expired (…)".
	return new VeltoNetworkError(code && !text.includes(code) ? `${code}: ${text}` : text, { cause });
}

/** Gives the socket when it can be used; whatever comes before destroys it. */
async function whenReady(socket: Socket, event: 'connect' | 'secureConnect', signal: AbortSignal): Promise<Socket> {
	try {
		await once(socket, event, { signal });
		return socket;
	} catch (error) {
		socket.destroy();
		// On an abort `once` rejects with a general AbortError; the signal's reason says whether
		// time ran out or the caller gave up.
		throw signal.aborted ? signal.reason : error;
	}
}

async function openThroughProxy(
	{ host, port }: HostAddress,
	options: ClientOptions,
	signal: AbortSignal,
): Promise<Socket> {
	const { SocksClient } = await import('socks'); // nearly all connections go without a proxy
	const { proxyHost, proxyPort = 1080, proxyUsername, proxyPassword } = options;
	const socket = await whenReady(connectTCP({ host: proxyHost, port: proxyPort }), 'connect', signal);
	// `whenReady` has stopped listening by now and the SOCKS client gets no signal, so destroying
	// the socket is what ends its negotiation.
	const stop = () => socket.destroy();
	signal.addEventListener('abort', stop);
	try {
		await SocksClient.createConnection({
			command: 'connect',
			destination: { host: host as string, port: port as number },
			existing_socket: socket,
			proxy: { host: proxyHost, port: proxyPort, type: 5, userId: proxyUsername, password: proxyPassword },
			timeout: options.connectTimeoutMS || undefined,
		});
		return socket;
	} finally {
		signal.removeEventListener('abort', stop);
	}
}

async function open(address: HostAddress, options: ClientOptions, signal: AbortSignal): Promise<Socket> {
	// A Unix socket has no host and is opened directly even when a proxy is set.
	if (options.proxyHost && address.host) return openThroughProxy(address, options, signal);
	const { autoSelectFamily, autoSelectFamilyAttemptTimeout, family, hints, localAddress, localPort, lookup } = options;
	const socket = connectTCP(
		address.socketPath
			? { path: address.socketPath }
			: {
					host: address.host,
					port: address.port as number,
					autoSelectFamily: autoSelectFamily ?? true,
					autoSelectFamilyAttemptTimeout,
					family,
					hints,
					localAddress,
					localPort,
					lookup,
				},
	);
	return whenReady(socket, 'connect', signal);
}

async function secure(
	socket: Socket,
	{ host }: HostAddress,
	options: ClientOptions,
	secureContext: SecureContext,
	signal: AbortSignal,
): Promise<Socket> {
	const { tlsInsecure, tlsAllowInvalidCertificates, tlsAllowInvalidHostnames, checkServerIdentity } = options;
	// SNI allows no IP addresses, so `servername` stays unset for them. An explicit
	// `rejectUnauthorized` outweighs the two lax flags. The last spread wins, so a lax host name
	// option also replaces a caller's own `checkServerIdentity`.
	const secured = connectTLS({
		socket,
		host,
		secureContext,
		servername: options.servername ?? (host && !isIP(host) ? host : undefined),
		rejectUnauthorized: options.rejectUnauthorized ?? !(tlsInsecure || tlsAllowInvalidCertificates),
		ALPNProtocols: options.ALPNProtocols,
		session: options.session as Buffer | undefined,
		...(checkServerIdentity && { checkServerIdentity }),
		...((tlsInsecure || tlsAllowInvalidHostnames) && { checkServerIdentity: () => undefined }),
	});
	return whenReady(secured, 'secureConnect', signal);
}

export async function connectSocket(
	address: HostAddress,
	options: ClientOptions,
	secureContext: SecureContext | undefined,
	signal?: AbortSignal,
): Promise<Socket> {
	const limit = new AbortController();
	// One limit covers all stages together: of 10,000 ms, a TCP connect of 9,000 leaves TLS 1,000.
	// With 0 there is no limit.
	const timer = options.connectTimeoutMS
		? setTimeout(() => {
				const message = `Connecting to ${address} took longer than ${options.connectTimeoutMS} ms`;
				limit.abort(new VeltoNetworkTimeoutError(message));
			}, options.connectTimeoutMS)
		: undefined;
	const either = signal ? AbortSignal.any([signal, limit.signal]) : limit.signal;
	try {
		let socket = await open(address, options, either);
		if (secureContext) socket = await secure(socket, address, options, secureContext, either);
		socket.setNoDelay(options.noDelay ?? true);
		socket.setKeepAlive(true, options.keepAliveInitialDelay ?? 120_000);
		return socket;
	} catch (error) {
		// Comes before the wrapping, so that the caller gets back the very reason it aborted with.
		if (signal?.aborted) throw signal.reason;
		throw networkError(error, String(address));
	} finally {
		// A timer left running would keep the process alive until it fired.
		clearTimeout(timer);
	}
}
