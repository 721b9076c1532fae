import type { LookupFunction } from 'node:net';
import type { SecureContext } from 'node:tls';
import type { Document } from '@gannet/bson';
import type { ReadPreference, ReadPreferenceLike, TagSet } from '../read-preference';
import type { VeltoCredentials } from './auth/credentials';
import type { BSONOptions } from './bson-options';
import type { ClientMetadata, DriverInfo } from './client-metadata';
import type { ReadConcern, ReadConcernLevel, ReadConcernLike, WriteConcern, WriteConcernLike } from './concerns';
import type { HostAddress } from './host-address';
import type { CompressorName } from './wire/compression';

export interface ServerApi {
	version: string;
	strict?: boolean;
	deprecationErrors?: boolean;
}

/** Options of the TLS library that are handed on to it. */
interface TLSOptions {
	ALPNProtocols?: string[];
	allowPartialTrustChain?: boolean;
	ca?: string | Uint8Array | (string | Uint8Array)[];
	cert?: string | Uint8Array;
	checkServerIdentity?: (host: string, certificate: unknown) => Error | undefined;
	ciphers?: string;
	crl?: string | Uint8Array | (string | Uint8Array)[];
	ecdhCurve?: string;
	key?: string | Uint8Array;
	minDHSize?: number;
	passphrase?: string;
	pfx?: string | Uint8Array;
	rejectUnauthorized?: boolean;
	secureContext?: SecureContext;
	secureProtocol?: string;
	servername?: string;
	session?: Uint8Array;
}

/** Options of the socket that are handed on to it. */
interface SocketOptions {
	autoSelectFamily?: boolean;
	autoSelectFamilyAttemptTimeout?: number;
	family?: number;
	hints?: number;
	keepAliveInitialDelay?: number;
	localAddress?: string;
	localPort?: number;
	lookup?: LookupFunction;
	noDelay?: boolean;
}

interface PlainOptions extends BSONOptions, TLSOptions, SocketOptions {
	appName?: string;
	connectTimeoutMS?: number;
	directConnection?: boolean;
	forceServerObjectId?: boolean;
	checkKeys?: boolean;
	heartbeatFrequencyMS?: number;
	loadBalanced?: boolean;
	localThresholdMS?: number;
	maxConnecting?: number;
	maxIdleTimeMS?: number;
	maxPoolSize?: number;
	minHeartbeatFrequencyMS?: number;
	minPoolSize?: number;
	monitorCommands?: boolean;
	/** Makes the `_id` of documents that have none. */
	pkFactory?: { createPk(): unknown };
	proxyHost?: string;
	proxyPort?: number;
	proxyUsername?: string;
	proxyPassword?: string;
	replicaSet?: string;
	retryReads?: boolean;
	retryWrites?: boolean;
	serverMonitoringMode?: 'auto' | 'poll' | 'stream';
	serverSelectionTimeoutMS?: number;
	socketTimeoutMS?: number;
	srvMaxHosts?: number;
	srvServiceName?: string;
	timeoutMS?: number;
	tls?: boolean;
	tlsAllowInvalidCertificates?: boolean;
	tlsAllowInvalidHostnames?: boolean;
	tlsCAFile?: string;
	tlsCRLFile?: string;
	tlsCertificateKeyFile?: string;
	tlsCertificateKeyFilePassword?: string;
	tlsInsecure?: boolean;
	waitQueueTimeoutMS?: number;
	zlibCompressionLevel?: number;
}

/** What a client is built with, beside its connection string; an option given here wins over the string's. */
export interface VeltoClientOptions extends PlainOptions {
	auth?: { username?: string; password?: string };
	authMechanism?: string;
	authMechanismProperties?: Document;
	authSource?: string;
	autoEncryption?: Document;
	compressors?: string | string[];
	driverInfo?: DriverInfo;
	journal?: boolean;
	maxStalenessSeconds?: number;
	readConcern?: ReadConcernLike;
	readConcernLevel?: ReadConcernLevel;
	readPreference?: ReadPreferenceLike;
	readPreferenceTags?: TagSet | TagSet[];
	serverApi?: ServerApi | string;
	ssl?: boolean;
	w?: number | string;
	writeConcern?: WriteConcernLike;
	wtimeoutMS?: number;
	/** The first operation connects, so no ping is needed to find out whether the server answers. */
	__skipPingOnConnect?: boolean;
}

/** What holds where nobody says otherwise. */
type Defaults = {
	connectTimeoutMS: number;
	heartbeatFrequencyMS: number;
	localThresholdMS: number;
	maxConnecting: number;
	maxIdleTimeMS: number;
	maxPoolSize: number;
	minHeartbeatFrequencyMS: number;
	minPoolSize: number;
	retryReads: boolean;
	retryWrites: boolean;
	serverMonitoringMode: 'auto' | 'poll' | 'stream';
	serverSelectionTimeoutMS: number;
	socketTimeoutMS: number;
	waitQueueTimeoutMS: number;
};
export const defaults: Defaults = {
	connectTimeoutMS: 30_000,
	heartbeatFrequencyMS: 10_000,
	localThresholdMS: 15,
	maxConnecting: 2,
	maxIdleTimeMS: 0,
	maxPoolSize: 100,
	minHeartbeatFrequencyMS: 500,
	minPoolSize: 0,
	retryReads: true,
	retryWrites: true,
	serverMonitoringMode: 'auto',
	serverSelectionTimeoutMS: 30_000,
	socketTimeoutMS: 0,
	waitQueueTimeoutMS: 0,
};

/** All that a client goes by, with the string and the options merged. */
export interface ClientOptions extends Omit<PlainOptions, keyof Defaults>, Defaults {
	hosts: HostAddress[];
	/** The name to resolve, when the string has one in place of hosts. */
	srvHost?: string;
	dbName: string;
	tls: boolean;
	credentials?: VeltoCredentials;
	compressors: CompressorName[];
	metadata: ClientMetadata;
	/** Absent when neither string nor options give one. */
	readPreference?: ReadPreference;
	readConcern?: ReadConcern;
	writeConcern?: WriteConcern;
	serverApi?: ServerApi;
	autoEncryption?: Document;
	__skipPingOnConnect?: boolean;
}
