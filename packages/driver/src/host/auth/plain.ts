/*
 * Signs in with one command to $external, whose payload holds the username and the password, each
 * after a zero byte.
 */
import { Binary } from '@gannet/bson';
import { VeltoMissingCredentialsError } from '../../errors';
import { type AuthContext, AuthProvider } from './auth-provider';

/** Shows the server the password, which a directory service checks. */
export class Plain extends AuthProvider {
	async auth({ connection, credentials }: AuthContext): Promise<void> {
		if (!credentials) throw new VeltoMissingCredentialsError('AuthContext must provide credentials.');
		const { username, password } = credentials;
		// Nothing stands before the first zero byte: ann with the password pw gives seven bytes.
		const payload = new Binary(Buffer.from(`\0${username}\0${password}`));
		await connection.command('$external', { saslStart: 1, mechanism: 'PLAIN', payload, autoAuthorize: 1 });
	}
}
