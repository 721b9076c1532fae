import { randomBytes } from 'node:crypto';
import { ADDRCONFIG } from 'node:dns';
import { lookup } from 'node:dns/promises';
import { once } from 'node:events';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { networkInterfaces } from 'node:os';
import { raceWithAbort } from '@gannet/gannet-utils';
import { VeltoDBOIDCError } from './errors';
import type { Emit } from './options';

/** What the browser is to be told. */
export interface RedirectServerRequest {
	req: IncomingMessage;
	res: ServerResponse;
	result: 'redirecting' | 'accepted' | 'rejected' | 'unknown-url';
	/** The status of the HTTP response. */
	status: number;
	/** Where to go, for "redirecting". */
	location?: string;
	/** What is known of the reason, for "rejected". */
	error?: string;
	errorDescription?: string;
	errorURI?: string;
}

export type RedirectServerRequestHandler = (request: RedirectServerRequest) => void;

/** Tells the browser in plain text how the sign-in went. */
const answerInText: RedirectServerRequestHandler = ({ res, result, status, location, ...rejection }) => {
	const { error, errorDescription, errorURI } = rejection;
	res.writeHead(status, { 'Content-Type': 'text/plain', ...(location && { Location: location }) });
	if (result === 'redirecting') return res.end('Redirecting...');
	if (result === 'accepted') return res.end('Authentication successful! You can close this window now.');
	if (result === 'unknown-url') return res.end('Not found');
	const lines = ['Authentication failed!'];
	if (error !== undefined) lines.push(`Error: ${error}`);
	if (errorDescription !== undefined) lines.push(`Details: ${errorDescription}`);
	if (errorURI !== undefined) lines.push(`More information: ${errorURI}`);
	res.end(lines.map(line => `${line}\n`).join(''));
};

interface Interface {
	address: string;
	family: number;
}

const loopback: readonly Interface[] = [
	{ address: '127.0.0.1', family: 4 },
	{ address: '::1', family: 6 },
];

/**
 * Every address of a name, of the kinds that this machine has. For "localhost" browsers try both of its own, whatever the system
 * says: another user who listens at the one that is left out would get the user's sign-in.
 */
async function getAllInterfaces(hostname: string): Promise<Interface[]> {
	const found: Interface[] = await lookup(hostname, { all: true, hints: ADDRCONFIG });
	if (/(^|\.)localhost\.?$/.test(hostname)) {
		const existing = Object.values(networkInterfaces()).flatMap(list => list?.map(({ address }) => address));
		found.push(...loopback.filter(({ address }) => existing.includes(address)));
	}
	return [...new Map(found.map(entry => [entry.address, entry])).values()];
}

const randomId = () => randomBytes(16).toString('hex');
const maxBodyLength = 100_000;

/** A short address on this machine that leads to a long one elsewhere. */
export interface LocalRedirect {
	localUrl: string;
	/** Fulfils with the browser's first visit. */
	onAccessed: Promise<void>;
}

interface ServerOptions {
	redirectUrl: string;
	/** Shows that an answer belongs to this sign-in. */
	oidcStateParam: string;
	redirectServerRequestHandler?: RedirectServerRequestHandler;
	emit: Emit;
}

/**
 * Listens on this machine for the browser that comes back from the identity provider (RFC 8252). The browser is sent there
 * by a short local address, so that no long one has to pass through a command line.
 */
export class RFC8252HTTPServer {
	readonly #redirectUrl: URL;
	readonly #options: ServerOptions;
	readonly #answer: RedirectServerRequestHandler;
	/** One for each address of the host. */
	#servers: Server[] = [];
	readonly #redirects = new Map<string, { targetUrl: string; onAccessed: () => void; cookie?: string }>();
	/** The address with which the browser came back. */
	#oidcParams?: string;
	#accept!: (callbackUrl: string) => void;
	#reject!: (error: Error) => void;
	readonly #result = new Promise<string>((resolve, reject) => {
		this.#accept = resolve;
		this.#reject = reject;
	});

	constructor(options: ServerOptions) {
		this.#options = options;
		this.#redirectUrl = new URL(options.redirectUrl);
		this.#answer = options.redirectServerRequestHandler ?? answerInText;
		this.#result.catch(() => {}); // it may come when nobody waits for it any more
	}

	async listen(): Promise<void> {
		const { emit } = this.#options;
		const { href: url, protocol, hostname: host, port } = this.#redirectUrl;
		if (this.listeningPort !== undefined) {
			throw new VeltoDBOIDCError(`Already listening on ${url}`, { codeName: 'InvalidServerStateAlreadyListening' });
		}
		if (protocol !== 'http:') {
			throw new VeltoDBOIDCError(`Cannot handle listening on non-HTTP URL, got ${protocol}`, {
				codeName: 'InvalidRedirectURLProtocol',
			});
		}
		const urlPort = port === '' ? 80 : Number(port);
		emit('local-listen-started', { url, urlPort });
		const hostname = host.replace(/^\[|]$/g, '');
		const interfaces = await getAllInterfaces(hostname);
		const [first, ...others] = interfaces;
		emit('local-listen-resolved-hostname', { url, urlPort, hostname, interfaces });
		if (!first) {
			throw new VeltoDBOIDCError(`DNS query for ${host} returned no results`, {
				codeName: 'LocalEndpointResolutionFailedNoResults',
			});
		}
		try {
			await this.#listenOnAll(first, others, urlPort);
		} catch (error) {
			this.close();
			emit('local-listen-failed', { url, error: (error as Error).message });
			throw error;
		}
		emit('local-listen-succeeded', { url: this.listeningRedirectUrl, interfaces });
	}

	/** The port that is in use; nothing while the server doesn't listen. */
	get listeningPort(): number | undefined {
		const addresses = this.#servers.map(server => server.address()).filter(address => address !== null);
		const [port, ...others] = new Set(addresses.map(address => (address as AddressInfo).port));
		if (!others.length) return port;
		const found = addresses.map(address => JSON.stringify(address)).join(',');
		throw new VeltoDBOIDCError(`Server is listening in inconsistent state: ${found}`, {
			codeName: 'InvalidServerStatePortMismatch',
		});
	}

	/** The redirect URI with the port that is in use. */
	get listeningRedirectUrl(): string | undefined {
		const { listeningPort } = this;
		if (listeningPort === undefined) return undefined;
		const url = new URL(this.#redirectUrl);
		url.port = String(listeningPort);
		return url.href;
	}

	addRedirect(targetUrl: string): LocalRedirect {
		const { listeningRedirectUrl } = this;
		if (!listeningRedirectUrl) throw new Error('Cannot add redirect URL before server is listening');
		const id = randomId();
		const onAccessed = new Promise<void>(resolve => {
			this.#redirects.set(id, { targetUrl, onAccessed: resolve });
		});
		return { localUrl: new URL(`/redirect/${id}`, listeningRedirectUrl).href, onAccessed };
	}

	/** Gives the address with which the browser came back, once it shows the user how it went. */
	async waitForOIDCParamsAndClose({ signal }: { signal: AbortSignal }): Promise<string> {
		try {
			return await raceWithAbort(this.#result, signal);
		} finally {
			this.close();
		}
	}

	close(): void {
		this.#options.emit('local-server-close', { url: this.#redirectUrl.href });
		this.#stopListening();
	}

	#stopListening(): void {
		for (const server of this.#servers) {
			server.close();
			server.closeAllConnections();
		}
		this.#servers = [];
	}

	/** A port that the system has chosen for the first address may be taken on another one: then it chooses again. */
	async #listenOnAll(first: Interface, others: Interface[], port: number): Promise<void> {
		for (let triesLeft = port === 0 ? 9 : 0; ; triesLeft--) {
			const chosen = await this.#createServerAndListen(first, port);
			try {
				await Promise.all(others.map(other => this.#createServerAndListen(other, chosen)));
				return;
			} catch (error) {
				this.#stopListening();
				if (!triesLeft) throw error;
			}
		}
	}

	/** Gives the port. */
	async #createServerAndListen({ address, family }: Interface, port: number): Promise<number> {
		const server = createServer((request, response) => {
			this.#serve(request, response).catch(() => {
				if (!response.headersSent) response.statusCode = 500;
				response.end();
			});
		});
		this.#servers.push(server);
		await once(server.listen({ host: address, port, ipv6Only: family === 6 }), 'listening');
		const bound = server.address();
		if (typeof bound === 'object' && bound) return bound.port;
		throw new VeltoDBOIDCError(`Listening on ${address} (family = ${family}) did not return a port`, {
			codeName: 'LocalEndpointResolutionFailedNoPort',
		});
	}

	async #serve(req: IncomingMessage, res: ServerResponse): Promise<void> {
		const { emit } = this.#options;
		const { method, url: path = '/' } = req;
		const { listeningRedirectUrl } = this;
		if (!listeningRedirectUrl) {
			throw new VeltoDBOIDCError('Received HTTP request while not listening', {
				codeName: 'InvalidRequestNotListening',
			});
		}
		// Resolved as an address, a path that begins with two slashes would lead to another host.
		const url = new URL(path.replace(/^\/*/, '/'), listeningRedirectUrl);
		emit('inbound-http-request', { url: url.href });
		res.setHeader('Content-Security-Policy', "default-src 'self'");
		res.setHeader('Referrer-Policy', 'no-referrer');

		const [, folder, id = ''] = /^\/(redirect|success)\/([^/]+)$/.exec(url.pathname) ?? [];
		const redirect = this.#redirects.get(id);
		if (method === 'GET' && folder === 'redirect' && redirect) {
			emit('local-redirect-accessed', { id });
			// The browser that came first may come again, as when its user reloads a slow page.
			const cookies = req.headers.cookie?.split('; ') ?? [];
			if (redirect.cookie && !cookies.includes(redirect.cookie)) return this.#refuseStranger(req, res);
			redirect.cookie ??= `visitor=${randomId()}`;
			res.setHeader('Set-Cookie', `${redirect.cookie}; Path=${url.pathname}; HttpOnly; SameSite=Lax`);
			redirect.onAccessed();
			this.#answer({ req, res, result: 'redirecting', status: 307, location: redirect.targetUrl });
		} else if (url.pathname === this.#redirectUrl.pathname) {
			await this.#receiveCallback(req, res, url);
		} else if (method === 'GET' && folder === 'success' && this.#oidcParams !== undefined) {
			const callbackUrl = this.#oidcParams;
			res.once('close', () => this.#accept(callbackUrl)); // the server ends with the sign-in, and the page must be out by then
			this.#answer({ req, res, result: 'accepted', status: 200 });
		} else {
			emit('unknown-url-accessed', { method, path });
			this.#answer({ req, res, result: 'unknown-url', status: 404 });
		}
	}

	/**
	 * Ends the sign-in when a second browser comes: other users of this machine can read the address among its processes, and
	 * whoever of the two came first may be one.
	 */
	#refuseStranger(req: IncomingMessage, res: ServerResponse): void {
		const errorDescription =
			'The address that leads to the sign-in was opened twice, perhaps by somebody else on this machine. Please sign in again.';
		const failure = new VeltoDBOIDCError(errorDescription, { codeName: 'LocalRedirectUsedTwice' });
		res.once('close', () => this.#reject(failure));
		this.#answer({ req, res, result: 'rejected', status: 409, error: 'already_used', errorDescription });
	}

	async #receiveCallback(req: IncomingMessage, res: ServerResponse, url: URL): Promise<void> {
		const { method } = req;
		const fields = await readFields(req);
		const hasBody = fields.size > 0;
		const isPostWithBody = method === 'POST' && hasBody;
		if (isPostWithBody) url.search = fields.toString();
		/** Anybody on this machine can send something here. Only with the right state does it end the sign-in. */
		let isAcceptedOIDCResponse = false;
		const reject = (status: number, error: string, errorDescription?: string, errorURI?: string) => {
			this.#options.emit('oidc-callback-rejected', { method, hasBody, errorCode: error, isAcceptedOIDCResponse });
			if (isAcceptedOIDCResponse) {
				const failure = new VeltoDBOIDCError(`${error}: ${errorDescription ?? '[no details]'}`, {
					codeName: 'IDPRejectedAuthCodeFlow',
				});
				res.once('close', () => this.#reject(failure));
			}
			this.#answer({ req, res, result: 'rejected', status, error, errorDescription, errorURI });
		};

		if (method !== 'GET' && !isPostWithBody) return reject(405, 'invalid_method', 'Invalid HTTP Method');
		const parameters = url.searchParams;
		if (parameters.get('state') !== this.#options.oidcStateParam) return reject(403, 'state_mismatch', '');
		isAcceptedOIDCResponse = true;
		this.#oidcParams ??= url.href;
		if (this.#oidcParams !== url.href) {
			const description = 'A different authentication code was already received by the application';
			return reject(409, 'already_received_code', description);
		}
		const errorCode = parameters.get('error') || undefined;
		this.#options.emit('oidc-callback-accepted', { method, hasBody, errorCode });
		if (errorCode !== undefined) {
			const uri = parameters.get('error_uri') ?? '';
			return reject(
				200,
				readMessage(errorCode) ?? 'invalid_error_param',
				readMessage(parameters.get('error_description')),
				URL.canParse(uri) ? uri : undefined,
			);
		}
		// The browser is led on, so that the code doesn't stay in its address bar.
		res.writeHead(303, { Location: `/success/${randomId()}` }).end();
	}
}

/** What an identity provider has sent as a form or as JSON instead of in the address. */
async function readFields(request: IncomingMessage): Promise<URLSearchParams> {
	const [, type] =
		/^application\/(json|x-www-form-urlencoded) *(;|$)/i.exec(request.headers['content-type'] ?? '') ?? [];
	if (!type) return new URLSearchParams();
	let body = '';
	for await (const chunk of request.setEncoding('utf8')) {
		body += chunk;
		if (body.length > maxBodyLength) throw new Error('The body is too long');
	}
	const isJSON = type.toLowerCase() === 'json';
	return new URLSearchParams(isJSON ? Object.entries<string>(JSON.parse(body || '{}')) : body);
}

/** Text of an identity provider, without characters that have no place in its errors (RFC 6749). */
const readMessage = (text: string | null): string | undefined =>
	// biome-ignore lint/suspicious/noControlCharactersInRegex: these are what it looks for
	text && !/[\x00-\x1f"\\\x7f]/.test(text) ? text : undefined;
