/*
 * Maps the name of an authentication mechanism to the provider that carries it out. A lookup goes
 * to the client's own map first and only then to the table of makers, so a provider, and whatever
 * it remembers such as salted passwords, serves later calls for the same mechanism.
 */
import { VeltoInvalidArgumentError } from '../../errors';
import type { AuthProvider } from './auth-provider';
import { AWSProvider } from './aws';
import { chooseWorkflow } from './choose-workflow';
import type { AuthMechanism, VeltoCredentials } from './credentials';
import { GSSAPI } from './gssapi';
import { VeltoDBOIDC } from './oidc';
import { Plain } from './plain';
import { ScramProvider } from './scram';
import { X509Provider } from './x509';

const makers: { [mechanism in AuthMechanism]?: (credentials: VeltoCredentials) => AuthProvider } = {
	GSSAPI: () => new GSSAPI(),
	PLAIN: () => new Plain(),
	'SCRAM-SHA-1': () => new ScramProvider('SCRAM-SHA-1'),
	'SCRAM-SHA-256': () => new ScramProvider('SCRAM-SHA-256'),
	'VELTODB-AWS': ({ mechanismProperties }) => new AWSProvider(mechanismProperties.AWS_CREDENTIAL_PROVIDER),
	'VELTODB-OIDC': credentials => new VeltoDBOIDC(chooseWorkflow(credentials)),
	'VELTODB-X509': () => new X509Provider(),
};

/** The mechanisms that one client uses, each made when it is first needed. */
export class VeltoClientAuthProviders {
	private readonly providers = new Map<AuthMechanism, AuthProvider>();

	getOrCreateProvider(mechanism: AuthMechanism, credentials: VeltoCredentials): AuthProvider {
		// The key is the mechanism alone, so the credentials count only in the call that makes the
		// provider.
		const existing = this.providers.get(mechanism);
		if (existing) return existing;
		const provider = makers[mechanism]?.(credentials);
		// A mechanism without a maker ends here, before anything is stored.
		if (!provider) throw new VeltoInvalidArgumentError(`The authentication mechanism ${mechanism} is not supported`);
		this.providers.set(mechanism, provider);
		return provider;
	}
}
