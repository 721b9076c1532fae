import { VeltoMissingCredentialsError, VeltoMissingDependencyError } from '../../errors';
import { type AuthContext, AuthProvider } from './auth-provider';

/** Kerberos takes a library of the operating system's that this program can't reach. */
export class GSSAPI extends AuthProvider {
	async auth({ credentials }: AuthContext): Promise<void> {
		if (!credentials) throw new VeltoMissingCredentialsError('Credentials required for GSSAPI authentication');
		throw new VeltoMissingDependencyError(
			'Signing in with Kerberos needs the module "kerberos", which this program does not include',
		);
	}
}
