import type { LookupFunction } from 'node:net';
import type { SecureContext } from 'node:tls';
import type { Document } from '@gannet/bson';
import { CommaAndColonSeparatedRecord, ConnectionString } from '@gannet/connection-string';
import { resolveConnectionString } from '@gannet/zeduzar-uruvaza-zov/host';
import { VeltoInvalidArgumentError, VeltoMissingDependencyError, VeltoParseError } from '../errors';
import { ReadPreference, type ReadPreferenceLike, type TagSet } from '../read-preference';
import { VeltoCredentials } from './auth/credentials';
import type { BSONOptions } from './bson-options';
import { type ClientMetadata, type DriverInfo, makeClientMetadata } from './client-metadata';
import {
	ReadConcern,
	type ReadConcernLevel,
	type ReadConcernLike,
	WriteConcern,
	type WriteConcernLike,
} from './concerns';
import { HostAddress } from './host-address';
import { Compressor, type CompressorName } from './wire/compression';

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
const defaults: Defaults = {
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

type Reader = (value: unknown, name: string) => unknown;

const asIs: Reader = value => value;
const text: Reader = value => String(value);
const flag: Reader = (value, name) => {
	if (typeof value === 'boolean') return value;
	if (value === 'true') return true;
	if (value === 'false') return false;
	throw new VeltoParseError(`${name} is true or false`);
};
const count: Reader = (value, name) => {
	const number = value === '' ? Number.NaN : Number(value);
	if (!Number.isInteger(number) || number < 0) {
		throw new VeltoParseError(`${name} must be a whole number from 0 on`);
	}
	return number;
};
const positive: Reader = (value, name) => {
	const number = count(value, name);
	if (number === 0) throw new VeltoParseError(`${name} must be greater than 0`);
	return number;
};
const integer: Reader = (value, name) => {
	if (!Number.isInteger(Number(value))) throw new VeltoParseError(`${name} must be a whole number`);
	return Number(value);
};
const pairs = (value: unknown): Document =>
	typeof value === 'string' ? Object.fromEntries(new CommaAndColonSeparatedRecord(value)) : (value as Document);
/** The server's name can be looked up or not, or in a way that has a name. */
const mechanismProperties: Reader = value => {
	const properties = pairs(value);
	const canonicalize = properties.CANONICALIZE_HOST_NAME;
	if (canonicalize !== 'true' && canonicalize !== 'false') return properties;
	return { ...properties, CANONICALIZE_HOST_NAME: canonicalize === 'true' };
};
const oneOf =
	(...choices: string[]): Reader =>
	(value, name) => {
		if (choices.includes(value as string)) return value;
		throw new VeltoParseError(`${name} must be one of ${choices.join(', ')}`);
	};

/** Every option with the way to read it. */
const readers: { [name in keyof Required<VeltoClientOptions>]: Reader } & Record<string, Reader> = {
	ALPNProtocols: asIs,
	allowPartialTrustChain: flag,
	appName: text,
	auth: asIs,
	authMechanism: text,
	authMechanismProperties: mechanismProperties,
	authSource: text,
	autoEncryption: asIs,
	autoSelectFamily: flag,
	autoSelectFamilyAttemptTimeout: count,
	bsonRegExp: flag,
	ca: asIs,
	cert: asIs,
	checkKeys: flag,
	checkServerIdentity: asIs,
	ciphers: asIs,
	compressors: asIs,
	connectTimeoutMS: count,
	crl: asIs,
	directConnection: flag,
	driverInfo: asIs,
	ecdhCurve: asIs,
	enableUtf8Validation: flag,
	family: integer,
	fieldsAsRaw: asIs,
	forceServerObjectId: flag,
	heartbeatFrequencyMS: positive,
	hints: integer,
	ignoreUndefined: flag,
	journal: flag,
	keepAliveInitialDelay: count,
	key: asIs,
	loadBalanced: flag,
	localAddress: text,
	localPort: count,
	localThresholdMS: count,
	lookup: asIs,
	maxConnecting: positive,
	maxIdleTimeMS: count,
	maxPoolSize: count,
	maxStalenessSeconds: integer,
	minDHSize: count,
	minHeartbeatFrequencyMS: positive,
	minPoolSize: count,
	monitorCommands: flag,
	noDelay: flag,
	passphrase: text,
	pfx: asIs,
	pkFactory: asIs,
	promoteBuffers: flag,
	promoteLongs: flag,
	promoteValues: flag,
	proxyHost: text,
	proxyPassword: text,
	proxyPort: positive,
	proxyUsername: text,
	raw: flag,
	readConcern: asIs,
	readConcernLevel: text,
	readPreference: asIs,
	readPreferenceTags: asIs,
	rejectUnauthorized: flag,
	replicaSet: text,
	retryReads: flag,
	retryWrites: flag,
	secureContext: asIs,
	secureProtocol: asIs,
	serializeFunctions: flag,
	serverApi: asIs,
	serverMonitoringMode: oneOf('auto', 'poll', 'stream'),
	serverSelectionTimeoutMS: count,
	servername: text,
	session: asIs,
	socketTimeoutMS: count,
	srvMaxHosts: count,
	srvServiceName: text,
	ssl: flag,
	timeoutMS: count,
	tls: flag,
	tlsAllowInvalidCertificates: flag,
	tlsAllowInvalidHostnames: flag,
	tlsCAFile: text,
	tlsCRLFile: text,
	tlsCertificateKeyFile: text,
	tlsCertificateKeyFilePassword: text,
	tlsInsecure: flag,
	useBigInt64: flag,
	w: value => (/^\d+$/.test(String(value)) ? Number(value) : value),
	waitQueueTimeoutMS: count,
	writeConcern: asIs,
	wtimeoutMS: count,
	zlibCompressionLevel: integer,
	__skipPingOnConnect: flag,
};

/** Options that other drivers know or that concern logs which this driver doesn't write. */
const ignored = new Set([
	'serverSelectionTryOnce',
	'uuidRepresentation',
	'veltodbLogComponentSeverities',
	'veltodbLogMaxDocumentLength',
	'veltodbLogPath',
	'waitQueueMultiple',
]);

const canonicalNames = new Map([...Object.keys(readers), ...ignored].map(name => [name.toLowerCase(), name]));

function readString(connectionString: ConnectionString): Record<string, unknown> {
	const values: Record<string, unknown> = {};
	for (const name of new Set(connectionString.searchParams.keys())) {
		const all = connectionString.searchParams.getAll(name);
		const canonical = canonicalNames.get(name.toLowerCase());
		if (!canonical) throw new VeltoParseError(`There is no option ${name}`);
		if (canonical === 'readPreferenceTags') values[canonical] = all.map(pairs);
		else if (all.length === 1) values[canonical] = all[0];
		else throw new VeltoParseError(`The connection string gives ${canonical} more than once`);
	}
	return values;
}

export function parseOptions(text: string, record: VeltoClientOptions = {}): ClientOptions {
	const connectionString = new ConnectionString(text);
	const given = readString(connectionString);
	for (const [name, value] of Object.entries(record)) {
		if (value === undefined || value === null) continue;
		const canonical = canonicalNames.get(name.toLowerCase());
		if (!canonical) throw new VeltoParseError(`There is no option ${name}`);
		// The string may hold the rest of a key, while the caller says which hosts may get a token.
		const known = canonical === 'authMechanismProperties' && given[canonical];
		given[canonical] = known ? { ...pairs(known), ...pairs(value) } : value;
	}
	const read: VeltoClientOptions = {};
	for (const [name, value] of Object.entries(given)) {
		if (!ignored.has(name)) Object.assign(read, { [name]: readers[name]?.(value, name) });
	}
	if (read.autoEncryption) {
		throw new VeltoMissingDependencyError('Automatic encryption needs a library that this program does not include');
	}

	const {
		auth,
		authMechanism,
		authMechanismProperties,
		authSource,
		compressors,
		driverInfo,
		journal,
		maxStalenessSeconds,
		readConcern,
		readConcernLevel,
		readPreference,
		readPreferenceTags,
		serverApi,
		ssl,
		w,
		writeConcern,
		wtimeoutMS,
		autoEncryption,
		...plain
	} = read;
	const { isSRV } = connectionString;
	const database = decodeURIComponent(connectionString.pathname.replace(/^\//, ''));
	const username = auth?.username ?? decodeURIComponent(connectionString.username);
	const password = auth?.password ?? decodeURIComponent(connectionString.password);
	if (ssl !== undefined && plain.tls !== undefined && ssl !== plain.tls) {
		throw new VeltoParseError('tls and ssl are the same option, but have different values');
	}

	const options: ClientOptions = {
		...defaults,
		...plain,
		hosts: isSRV ? [] : connectionString.hosts.map(host => new HostAddress(host)),
		...(isSRV && { srvHost: connectionString.hosts[0] }),
		dbName: database || 'test',
		tls: plain.tls ?? ssl ?? isSRV,
		compressors: readCompressors(compressors),
		metadata: makeClientMetadata(plain.appName, driverInfo),
		readPreference: mergeReadPreference(readPreference, readPreferenceTags, maxStalenessSeconds),
		readConcern: ReadConcern.from(readConcern ?? readConcernLevel),
		writeConcern: WriteConcern.from(writeConcern ?? { w, journal, wtimeoutMS }),
		...(serverApi && { serverApi: typeof serverApi === 'string' ? { version: serverApi } : serverApi }),
	};
	if (username || authMechanism) {
		options.credentials = new VeltoCredentials({
			username,
			password,
			source: authSource,
			database,
			mechanism: authMechanism,
			mechanismProperties: authMechanismProperties,
		});
	}
	checkCombinations(options);
	return options;
}

/** As `parseOptions`, with the hosts and options that DNS has for a string with "veltodb+srv://". */
export async function resolveOptions(
	text: string,
	{ srvMaxHosts, srvServiceName, ...record }: VeltoClientOptions = {},
): Promise<ClientOptions> {
	const connectionString = new ConnectionString(text);
	for (const [name, value] of Object.entries({ srvMaxHosts, srvServiceName })) {
		if (value !== undefined) connectionString.searchParams.set(name, String(value));
	}
	const resolved = await resolveConnectionString(connectionString.toString());
	return { ...parseOptions(resolved, record), srvHost: connectionString.hosts[0] };
}

function readCompressors(value: string | string[] | undefined): CompressorName[] {
	const names = typeof value === 'string' ? value.split(',') : (value ?? []);
	for (const name of names) {
		if (!Object.hasOwn(Compressor, name)) {
			throw new VeltoInvalidArgumentError(`There is no compressor ${name}, only ${Object.keys(Compressor).join(', ')}`);
		}
	}
	return names as CompressorName[];
}

function mergeReadPreference(
	given: ReadPreferenceLike | undefined,
	tags: TagSet | TagSet[] | undefined,
	maxStalenessSeconds: number | undefined,
): ReadPreference | undefined {
	if (tags === undefined && maxStalenessSeconds === undefined) return ReadPreference.from(given);
	const preference = ReadPreference.from(given ?? 'primary');
	return new ReadPreference(preference.mode, tags ?? preference.tags, {
		maxStalenessSeconds: maxStalenessSeconds ?? preference.maxStalenessSeconds,
		hedge: preference.hedge,
	});
}

function checkCombinations(options: ClientOptions): void {
	const { directConnection, loadBalanced, hosts, srvHost, replicaSet, srvMaxHosts } = options;
	const refuse = (message: string) => {
		throw new VeltoParseError(message);
	};
	if (directConnection && (hosts.length > 1 || srvHost)) refuse('directConnection needs a single host');
	if (loadBalanced) {
		if (hosts.length > 1) refuse('loadBalanced needs a single host');
		if (replicaSet) refuse('loadBalanced doesn’t go with replicaSet');
		if (directConnection) refuse('loadBalanced doesn’t go with directConnection');
	}
	if (srvMaxHosts && !srvHost) refuse('srvMaxHosts is for connection strings with "veltodb+srv://"');
	if (srvMaxHosts && replicaSet) refuse('srvMaxHosts doesn’t go with replicaSet');
	if (options.tlsInsecure !== undefined) {
		for (const name of ['tlsAllowInvalidCertificates', 'tlsAllowInvalidHostnames'] as const) {
			if (options[name] !== undefined) refuse(`tlsInsecure already says what ${name} says`);
		}
	}
	if ((options.proxyPort || options.proxyUsername || options.proxyPassword) && !options.proxyHost) {
		refuse('The other options of a proxy need proxyHost');
	}
	if (Boolean(options.proxyUsername) !== Boolean(options.proxyPassword)) {
		refuse('A proxy takes a user name with a password or neither');
	}
	if (options.maxPoolSize && options.minPoolSize > options.maxPoolSize) {
		refuse('minPoolSize must not be greater than maxPoolSize');
	}
}
