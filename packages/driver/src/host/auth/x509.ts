/*
 * Signs in with a single authenticate command, since the certificate was shown already when the
 * connection was made. The same command can travel in the handshake, where it also names its
 * database.
 */
import type { Document } from '@gannet/bson';
import { VeltoMissingCredentialsError } from '../../errors';
import { type AuthContext, AuthProvider } from './auth-provider';
import type { VeltoCredentials } from './credentials';

/** The certificate of the TLS connection says who the user is. */
export class X509Provider extends AuthProvider {
	override async prepare(handshake: Document, { credentials }: AuthContext): Promise<Document> {
		return { ...handshake, speculativeAuthenticate: { ...authenticate(credentials), db: '$external' } };
	}

	async auth({ connection, credentials, response, reauthenticating }: AuthContext): Promise<void> {
		// There is no second round, so any reply to the handshake's command ends the sign-in.
		if (response?.speculativeAuthenticate && !reauthenticating) return;
		await connection.command('$external', authenticate(credentials));
	}
}

function authenticate(credentials: VeltoCredentials | undefined): Document {
	if (!credentials) throw new VeltoMissingCredentialsError('AuthContext must provide credentials.');
	const { username } = credentials;
	// An empty or missing name is left out of the command.
	return { authenticate: 1, mechanism: 'VELTODB-X509', ...(username && { user: username }) };
}
