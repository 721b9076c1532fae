import type { Document } from '@gannet/bson';

/** How somebody says where to connect, as a user of the shell's own program does. */
export interface CliOptions {
	/** A connection string, a host with or without port and database, or the name of a database on this machine. */
	connectionSpecifier?: string;
	/** One host, or several after the name of their replica set: "rs0/one:27017,two". */
	host?: string;
	port?: string;
	/** No connection at all. */
	nodb?: boolean;

	username?: string;
	password?: string;
	authenticationDatabase?: string;
	authenticationMechanism?: string;
	gssapiServiceName?: string;
	sspiRealmOverride?: string;
	sspiHostnameCanonicalization?: string;
	awsIamSessionToken?: string;
	retryWrites?: boolean | string;

	tls?: boolean | string;
	tlsAllowInvalidCertificates?: boolean;
	tlsAllowInvalidHostnames?: boolean;
	tlsCAFile?: string;
	tlsCRLFile?: string;
	tlsCertificateKeyFile?: string;
	tlsCertificateKeyFilePassword?: string;

	apiVersion?: string;
	apiStrict?: boolean;
	apiDeprecationErrors?: boolean;

	keyVaultNamespace?: string;
	awsAccessKeyId?: string;
	awsSecretAccessKey?: string;
	awsSessionToken?: string;
	csfleLibraryPath?: string;
	cryptSharedLibPath?: string;

	oidcRedirectUri?: string;
	oidcTrustedEndpoint?: boolean;
	oidcFlows?: string;
	oidcIdTokenAsAccessToken?: boolean;
	oidcNoNonce?: boolean;
	browser?: string | boolean;
}

/** What a client is opened with. */
export interface ConnectionInfo {
	/** Empty when there is to be no connection. */
	connectionString: string;
	driverOptions: Document;
}
