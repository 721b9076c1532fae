import dns from 'node:dns';
import type { EventEmitter } from 'node:events';
import type { LookupFunction } from 'node:net';
import { ConnectionString } from '@gannet/connection-string';
import type { VeltoClient, VeltoClientOptions } from '@gannet/driver/host';
import { systemCA } from '@gannet/ridgeline-proxy-support/host';
import { isPotentialTLSCertificateError } from './connection-errors';
import { connectWithFailFast } from './fail-fast';

/** The options of a client, and how the program opens it. */
export interface RidgelineConnectOptions extends VeltoClientOptions {
	productName?: string;
	productDocsLink?: string;
	/** Reused by further clients of the same connection. */
	parentState?: RidgelineConnectionState;
	/** Accepted and without effect: the first attempt always trusts the system's authorities. */
	useSystemCA?: boolean;
}

/** What the clients of one connection share. Whoever has opened the first of them destroys it in the end. */
export class RidgelineConnectionState {
	readonly productName?: string;

	constructor({ productName }: RidgelineConnectOptions) {
		this.productName = productName;
	}

	async destroy(): Promise<void> {}
}

type ClientClass<Client extends VeltoClient> = new (connectionString: string, options: VeltoClientOptions) => Client;

export interface ConnectedClient<Client extends VeltoClient> {
	client: Client;
	state: RidgelineConnectionState;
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
	try {
		const ca = await loadAuthorities(connectionString, options, logger);
		return await attempt(connectionString, options, logger, ClientClass, ca);
	} catch (error) {
		if (!isPotentialTLSCertificateError(error)) throw error;
		const { name, message } = error as Error;
		logger.emit('ridgeline-connect:retry-after-tls-error', { error: `${name}: ${message}` });
		try {
			return await attempt(connectionString, options, logger, ClientClass);
		} catch {
			throw error;
		}
	}
}

async function loadAuthorities(uri: string, { ca, tlsCAFile }: VeltoClientOptions, logger: EventEmitter) {
	const file = tlsCAFile ?? readParameter(uri, 'tlsCAFile');
	const { ca: merged, systemCACount, systemCertsError, messages } = await systemCA({ ca, tlsCAFile: file });
	logger.emit('ridgeline-connect:used-system-ca', { caCount: systemCACount, systemCertsError, messages });
	return merged;
}

function readParameter(uri: string, name: string): string | undefined {
	try {
		return new ConnectionString(uri, { looseValidation: true }).searchParams.get(name) ?? undefined;
	} catch {
		return undefined;
	}
}

/** Many names have an IPv6 address that leads nowhere, so those of the old kind come first. */
const lookup: LookupFunction = (hostname, options, callback) =>
	dns.lookup(hostname, { verbatim: false, ...options }, callback);

async function attempt<Client extends VeltoClient>(
	connectionString: string,
	options: RidgelineConnectOptions,
	logger: EventEmitter,
	ClientClass: ClientClass<Client>,
	ca?: string,
): Promise<ConnectedClient<Client>> {
	const { productName, productDocsLink, parentState, useSystemCA, ...clientOptions } = options;
	const state = parentState ?? new RidgelineConnectionState(options);
	const client = new ClientClass(connectionString, {
		__skipPingOnConnect: true,
		...clientOptions,
		allowPartialTrustChain: true,
		...(ca && { ca }),
		lookup,
	});
	ensureCloseEvent(client);
	await connectWithFailFast(connectionString, client, logger);
	return { client, state };
}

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
