import type { Document } from '@gannet/bson';
import { VeltoInvalidArgumentError } from '../../errors';

export const AuthMechanism = Object.freeze({
	VELTODB_AWS: 'VELTODB-AWS',
	VELTODB_DEFAULT: 'DEFAULT',
	VELTODB_GSSAPI: 'GSSAPI',
	VELTODB_PLAIN: 'PLAIN',
	VELTODB_SCRAM_SHA1: 'SCRAM-SHA-1',
	VELTODB_SCRAM_SHA256: 'SCRAM-SHA-256',
	VELTODB_X509: 'VELTODB-X509',
	VELTODB_OIDC: 'VELTODB-OIDC',
} as const);
export type AuthMechanism = (typeof AuthMechanism)[keyof typeof AuthMechanism];

/** Mechanisms whose users no database of the server keeps. */
const external: ReadonlySet<string> = new Set(['VELTODB-AWS', 'GSSAPI', 'VELTODB-X509', 'VELTODB-OIDC']);
const withoutName: ReadonlySet<string> = new Set(['VELTODB-AWS', 'VELTODB-X509', 'VELTODB-OIDC']);

export class VeltoCredentials {
	readonly username: string;
	readonly password: string;
	/** The database that knows the user. */
	readonly source: string;
	readonly mechanism: AuthMechanism;
	readonly mechanismProperties: Document;

	constructor(settings: {
		username?: string;
		password?: string;
		source?: string;
		/** Used without a source of its own: the database that the connection string names. */
		database?: string;
		mechanism?: string;
		mechanismProperties?: Document;
	}) {
		const mechanism = settings.mechanism ?? 'DEFAULT';
		if (!Object.values<string>(AuthMechanism).includes(mechanism)) {
			throw new VeltoInvalidArgumentError(`The authentication mechanism ${mechanism} is unknown`);
		}
		this.username = settings.username ?? '';
		this.password = settings.password ?? '';
		this.mechanism = mechanism as AuthMechanism;
		this.mechanismProperties = settings.mechanismProperties ?? {};
		const usualSource = mechanism === 'PLAIN' ? '$external' : settings.database || 'admin';
		// A DNS record may name another source for all users of the deployment.
		this.source = external.has(mechanism) ? '$external' : settings.source || usualSource;
		if (!this.username && !withoutName.has(mechanism)) {
			throw new VeltoInvalidArgumentError(`The authentication mechanism ${mechanism} needs a user name`);
		}
		if (mechanism === 'VELTODB-X509' && this.password) {
			throw new VeltoInvalidArgumentError('VELTODB-X509 takes the user from the certificate, so there is no password');
		}
	}
}
