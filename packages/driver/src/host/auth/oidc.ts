/*
 * Signs a connection in by handing the work to the workflow given at construction; the provider
 * itself keeps no token. A first attempt can travel inside the handshake, and when its reply says
 * it is done, the later sign-in has nothing left to do.
 */
import type { Document } from '@gannet/bson';
import { VeltoInvalidArgumentError, VeltoMissingCredentialsError } from '../../errors';
import { type AuthContext, AuthProvider } from './auth-provider';
import type { VeltoCredentials } from './credentials';
import type { Workflow } from './oidc-workflows';

/** Signs in with a token from an identity provider. */
export class VeltoDBOIDC extends AuthProvider {
	constructor(private readonly workflow: Workflow) {
		super();
		if (!workflow) throw new VeltoInvalidArgumentError('No workflow provided to the OIDC auth provider.');
	}

	override async prepare(handshake: Document, context: AuthContext): Promise<Document> {
		const credentials = requireCredentials(context);
		return { ...handshake, ...(await this.workflow.speculativeAuth(context.connection, credentials)) };
	}

	async auth(context: AuthContext): Promise<void> {
		const { connection, response, reauthenticating } = context;
		// A reauthentication goes past this test even when the handshake was done, because that
		// reply tells only of the first sign-in. An unfinished reply goes on to execute.
		if (response?.speculativeAuthenticate?.done && !reauthenticating) return;
		const credentials = requireCredentials(context);
		if (reauthenticating) await this.workflow.reauthenticate(connection, credentials);
		else await this.workflow.execute(connection, credentials, response);
	}
}

function requireCredentials({ credentials }: AuthContext): VeltoCredentials {
	if (!credentials) throw new VeltoMissingCredentialsError('AuthContext must provide credentials.');
	return credentials;
}
