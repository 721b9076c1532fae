import dns from 'node:dns/promises';
import type { Document } from '@gannet/bson';
import { raceWithAbort } from '@gannet/gannet-utils';
import { VeltoInvalidArgumentError, VeltoKerberosError, VeltoMissingCredentialsError } from '../../errors';
import { type AuthContext, AuthProvider } from './auth-provider';
import type { VeltoCredentials } from './credentials';
import type { KerberosClient } from './kerberos-client';

/** By which name Kerberos knows a server: as it is, the one that its alias stands for, or the one that its address has. */
export const GSSAPICanonicalizationValue = Object.freeze({
	on: true,
	off: false,
	none: 'none',
	forward: 'forward',
	forwardAndReverse: 'forwardAndReverse',
} as const);

async function resolveCname(host: string): Promise<string> {
	const [name = host] = await dns.resolveCname(host).catch(() => []);
	return name;
}

async function performGSSAPICanonicalizeHostName(host: string, properties: Document): Promise<string> {
	const { on, none, forwardAndReverse } = GSSAPICanonicalizationValue;
	const mode = properties.CANONICALIZE_HOST_NAME;
	if (!mode || mode === none) return host;
	if (mode !== on && mode !== forwardAndReverse) return resolveCname(host);
	const { address } = await dns.lookup(host);
	try {
		const [name = host] = await dns.reverse(address);
		return name;
	} catch {
		return resolveCname(host);
	}
}

/** The name under which the server is registered with Kerberos. */
async function findPrincipal(host: string, properties: Document): Promise<string> {
	const { SERVICE_NAME = 'veltodb', SERVICE_HOST, SERVICE_REALM } = properties;
	const canonicalHost = await performGSSAPICanonicalizeHostName(host, properties);
	const service = `${SERVICE_NAME}${process.platform === 'win32' ? '/' : '@'}${SERVICE_HOST || canonicalHost}`;
	return SERVICE_REALM === undefined ? service : `${service}@${SERVICE_REALM}`;
}

/** A network that is silent keeps the system's library busy for longer, and nothing can stop it. */
const limitMS = 30_000;
/** So often a step is tried that fails. */
const maxAttempts = 11;

interface Beginning {
	client: KerberosClient;
	token: string;
}

/** Gets a ticket for the server. When nobody waits for it any more, what was opened is closed again. */
async function begin(host: string, credentials: VeltoCredentials, signal: AbortSignal): Promise<Beginning> {
	const { username, password, mechanismProperties } = credentials;
	const principal = await findPrincipal(host, mechanismProperties);
	const { openKerberosClient } = await (process.platform === 'win32' ? import('./sspi') : import('./gssapi-client'));
	const client = await openKerberosClient(principal, username, password || undefined);
	try {
		signal.throwIfAborted();
		const token = await client.step('');
		signal.throwIfAborted();
		return { client, token };
	} catch (error) {
		client.close();
		throw error;
	}
}

async function answer(client: KerberosClient, token: string): Promise<string> {
	for (let attempt = 1; ; attempt++) {
		try {
			return await client.step(token);
		} catch (error) {
			if (attempt === maxAttempts) throw error;
		}
	}
}

function readToken({ payload }: Document): string {
	const token = typeof payload === 'string' ? payload : Buffer.from(payload?.bytes ?? []).toString('base64');
	if (!token) throw new VeltoKerberosError('The server answered without a Kerberos token');
	return token;
}

/** Signs in with a ticket, or with a password that gets one, by the library that the operating system has for it. */
export class GSSAPI extends AuthProvider {
	async auth({ connection, credentials, options: { hostAddress } }: AuthContext): Promise<void> {
		const { host } = hostAddress;
		if (!credentials) throw new VeltoMissingCredentialsError('Credentials required for GSSAPI authentication');
		if (typeof host !== 'string') {
			throw new VeltoInvalidArgumentError('Connection must have host and port and credentials defined.');
		}
		const limit = new AbortController();
		const timer = setTimeout(() => {
			limit.abort(new VeltoKerberosError(`Kerberos has given no ticket for ${host} within ${limitMS / 1000} s`));
		}, limitMS);
		const beginning = begin(host, credentials, limit.signal);
		const { client, token } = await raceWithAbort(beginning, limit.signal).finally(() => clearTimeout(timer));
		try {
			const first = await connection.command('$external', {
				saslStart: 1,
				mechanism: 'GSSAPI',
				payload: token,
				autoAuthorize: 1,
			});
			const second = await connection.command('$external', {
				saslContinue: 1,
				conversationId: first.conversationId,
				payload: await answer(client, readToken(first)),
			});
			await client.unwrap(readToken(second));
			// The connection itself protects what follows; then comes who signs in.
			const choice = Buffer.from(`\x01\0\0\0${credentials.username}`).toString('base64');
			await connection.command('$external', {
				saslContinue: 1,
				conversationId: second.conversationId,
				payload: await client.wrap(choice),
			});
		} finally {
			client.close();
		}
	}
}
