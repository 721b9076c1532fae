import type { Document } from '@gannet/bson';
import type { Connection } from '../connection/connection';
import type { HostAddress } from '../host-address';
import type { VeltoCredentials } from './credentials';

/** What a mechanism needs to sign a connection in. */
export interface AuthContext {
	connection: Pick<Connection, 'command' | 'address'>;
	credentials?: VeltoCredentials;
	options: { hostAddress: HostAddress };
	/** The server's answer to the handshake, once it is there. */
	response?: Document;
	/** The server has asked an open connection to sign in again. */
	reauthenticating: boolean;
	/** The random text that the client has begun the conversation with. */
	nonce?: string;
}

export abstract class AuthProvider {
	/** May put the first step of the conversation into the handshake, which saves a round trip. */
	async prepare(handshake: Document, _context: AuthContext): Promise<Document> {
		return handshake;
	}

	/** Completes when the server has accepted the credentials. */
	abstract auth(context: AuthContext): Promise<void>;
}
