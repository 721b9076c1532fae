import dns from 'node:dns/promises';
import type { Document } from '@gannet/bson';
import { VeltoInvalidArgumentError, VeltoMissingCredentialsError, VeltoMissingDependencyError } from '../../errors';
import { type AuthContext, AuthProvider } from './auth-provider';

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

/** Kerberos takes a library of the operating system's that this program can't reach: it gets as far as the server's name. */
export class GSSAPI extends AuthProvider {
	async auth({ credentials, options: { hostAddress } }: AuthContext): Promise<void> {
		if (!credentials) throw new VeltoMissingCredentialsError('Credentials required for GSSAPI authentication');
		if (typeof hostAddress.host !== 'string') {
			throw new VeltoInvalidArgumentError('Connection must have host and port and credentials defined.');
		}
		const principal = await findPrincipal(hostAddress.host, credentials.mechanismProperties);
		throw new VeltoMissingDependencyError(
			`Signing in to ${principal} with Kerberos needs the module "kerberos", which this program does not include`,
		);
	}
}
