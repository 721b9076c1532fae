import type { Document } from '@gannet/bson';

/** A connection that the user saved, or one that exists for this window only. Never changed in place. */
export interface ConnectionInfo {
	/** A UUID. */
	id: string;
	connectionOptions: ConnectionOptions;
	favorite?: { name: string /** A code of the palette, such as "color1". */; color?: string };
	/** A connection without it counts as recent. */
	savedConnectionType?: 'favorite' | 'recent';
	/** When the last connect succeeded. */
	lastUsed?: Date;
	/** Its passwords couldn't be read, because the keyring was locked. Saving it leaves those that are stored. */
	lacksSecrets?: boolean;
	/** Somebody else may have written it, and it hasn't been used since it came from that file. */
	isFromFile?: boolean;
	/** Describes a deployment of the cloud service. */
	skyloftMetadata?: SkyloftMetadata;
}

export interface ConnectionOptions {
	connectionString: string;
	sshTunnel?: SSHTunnelOptions;
	useSystemCA?: boolean;
	/** Connects through the proxy that the application's settings name. */
	useApplicationLevelProxy?: boolean;
	oidc?: OIDCOptions;
	fleOptions?: {
		/** Whether the secrets of the key management services are saved. */
		storeCredentials: boolean;
		autoEncryption?: AutoEncryptionOptions;
	};
}

export interface SSHTunnelOptions {
	host: string;
	/** 22 when absent. */
	port?: number;
	username: string;
	password?: string;
	identityKeyFile?: string;
	identityKeyPassphrase?: string;
}

type OIDCFlow = 'auth-code' | 'device-auth';

export interface OIDCOptions {
	redirectURI?: string;
	allowedFlows?: OIDCFlow[];
	enableUntrustedEndpoints?: boolean;
	passIdTokenAsAccessToken?: boolean;
	skipNonceInAuthCodeRequest?: boolean;
	shareProxyWithConnection?: boolean;
	/** The tokens of the last sign-in. */
	serializedState?: string;
	/** Functions, and the command that opens the browser, are added right before connecting and never saved. */
	openBrowser?: { command: string };
	notifyDeviceFlow?(info: { verificationUrl: string; userCode: string }): void;
	/** Keeps other windows from renewing the tokens until `unlockSignIn`. */
	lockSignIn?(): Promise<string | undefined>;
	unlockSignIn?(serializedState?: string): Promise<void>;
}

/** How the driver encrypts and decrypts fields; options that the form doesn't know stay as they are. */
export interface AutoEncryptionOptions {
	keyVaultNamespace?: string;
	/** By name of the provider, such as "aws" or "aws:backup". */
	kmsProviders?: Record<string, Document>;
	tlsOptions?: Record<string, Document>;
	/** By namespace. */
	schemaMap?: Document;
	encryptedFieldsMap?: Document;
	[option: string]: unknown;
}

export interface SkyloftMetadata {
	projectId?: string;
	clusterName?: string;
	clusterUniqueId?: string;
	clusterState?: string;
	metricsId?: string;
	metricsType?: string;
	supports?: { rollingIndexes?: boolean; globalWrites?: boolean };
}
