/*
 * Merges the options of a connection string with those of the caller's record and converts each
 * value to the type the driver works with. Names are matched without regard to case and brought to
 * one spelling first, then the record is laid over the string, and last the reader of each name
 * converts what is left. Values from both sources go through the same readers, which therefore
 * have to take text as well as real booleans, numbers and objects. An unknown name or an
 * unreadable value throws.
 */
import type { Document } from '@gannet/bson';
import { CommaAndColonSeparatedRecord, type ConnectionString } from '@gannet/connection-string';
import { VeltoParseError } from '../errors';
import type { VeltoClientOptions } from './client-options';

/**
 * Gets the option's name along with the value, just for the error message.
 */
type Reader = (value: unknown, name: string) => unknown;

const asIs: Reader = value => value;
const text: Reader = value => String(value);
/**
 * Strict on purpose of clear errors: "yes", "1" and "TRUE" throw.
 */
const flag: Reader = (value, name) => {
	if (typeof value === 'boolean') return value;
	if (value === 'true') return true;
	if (value === 'false') return false;
	throw new VeltoParseError(`${name} is true or false`);
};
const count: Reader = (value, name) => {
	// `Number('')` is 0, so an option left empty would pass for a zero; NaN makes the check below
	// refuse it.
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
/** In milliseconds. A timer of more than 24 days would end at once, and some of these are added up. */
const longestWait = 1_000_000_000;
/**
 * Cuts long waits down without an error: 2000000000 becomes 1000000000, about 11.5 days. Two such
 * waits added up still fit a timer's limit of 2147483647. 0 is allowed here.
 */
const wait: Reader = (value, name) => Math.min(count(value, name) as number, longestWait);
/**
 * The same limit, but 0 is refused.
 */
const pause: Reader = (value, name) => Math.min(positive(value, name) as number, longestWait);
/**
 * Takes negative numbers, unlike `count`, so maxStalenessSeconds=-1 is read as -1.
 */
const integer: Reader = (value, name) => {
	if (!Number.isInteger(Number(value))) throw new VeltoParseError(`${name} must be a whole number`);
	return Number(value);
};
const compressionLevel: Reader = (value, name) => {
	const level = integer(value, name) as number;
	if (level < -1 || level > 9) throw new VeltoParseError(`${name} must be from -1 to 9`);
	return level;
};
/**
 * "dc:ny,rack:1" becomes { dc: 'ny', rack: '1' }. An object from the record is returned as it is,
 * not copied.
 */
const pairs = (value: unknown): Document =>
	typeof value === 'string' ? Object.fromEntries(new CommaAndColonSeparatedRecord(value)) : (value as Document);
/** The server's name can be looked up or not, or in a way that has a name. */
const mechanismProperties: Reader = value => {
	const properties = pairs(value);
	const canonicalize = properties.CANONICALIZE_HOST_NAME;
	if (canonicalize !== 'true' && canonicalize !== 'false') return properties;
	// Makes a new object, because `properties` may be the one the caller passed in.
	return { ...properties, CANONICALIZE_HOST_NAME: canonicalize === 'true' };
};
/**
 * Builds a reader for a fixed set of words. They are compared exactly, case included.
 */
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
	// The names of mechanisms are compared in capitals later, so "scram-sha-256" has to become
	// "SCRAM-SHA-256".
	authMechanism: value => String(value).toUpperCase(),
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
	connectTimeoutMS: wait,
	crl: asIs,
	directConnection: flag,
	driverInfo: asIs,
	ecdhCurve: asIs,
	enableUtf8Validation: flag,
	family: integer,
	fieldsAsRaw: asIs,
	forceServerObjectId: flag,
	heartbeatFrequencyMS: pause,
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
	minHeartbeatFrequencyMS: pause,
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
	serverSelectionTimeoutMS: wait,
	servername: text,
	session: asIs,
	socketTimeoutMS: wait,
	srvMaxHosts: count,
	srvServiceName: text,
	ssl: flag,
	timeoutMS: wait,
	tls: flag,
	tlsAllowInvalidCertificates: flag,
	tlsAllowInvalidHostnames: flag,
	tlsCAFile: text,
	tlsCRLFile: text,
	tlsCertificateKeyFile: text,
	tlsCertificateKeyFilePassword: text,
	tlsInsecure: flag,
	useBigInt64: flag,
	// Digits become a number, so "1" is read as 1, while "majority" and other names stay text.
	w: value => (/^\d+$/.test(String(value)) ? Number(value) : value),
	waitQueueTimeoutMS: wait,
	writeConcern: asIs,
	wtimeoutMS: count,
	zlibCompressionLevel: compressionLevel,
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

/**
 * From the name in lower case to its proper spelling: "maxpoolsize" leads to "maxPoolSize". The
 * ignored names are in here too, or they would be refused as unknown.
 */
const canonicalNames = new Map([...Object.keys(readers), ...ignored].map(name => [name.toLowerCase(), name]));

function readString(connectionString: ConnectionString): Record<string, unknown> {
	const values: Record<string, unknown> = {};
	// `keys()` yields a repeated name once for each time it occurs; the set makes sure that its
	// values are gathered once.
	for (const name of new Set(connectionString.searchParams.keys())) {
		const all = connectionString.searchParams.getAll(name);
		const canonical = canonicalNames.get(name.toLowerCase());
		if (!canonical) throw new VeltoParseError(`There is no option ${name}`);
		// The one option that may be repeated. Each occurrence is a tag set of its own, and their
		// order is kept.
		if (canonical === 'readPreferenceTags') values[canonical] = all.map(pairs);
		else if (all.length === 1) values[canonical] = all[0];
		else throw new VeltoParseError(`The connection string gives ${canonical} more than once`);
	}
	return values;
}

/** What the string and the record say; the record wins. */
export function readOptions(connectionString: ConnectionString, record: VeltoClientOptions): VeltoClientOptions {
	const given = readString(connectionString);
	for (const [name, value] of Object.entries(record)) {
		// An option set to undefined or null counts as not given and leaves the string's value in
		// force.
		if (value === undefined || value === null) continue;
		const canonical = canonicalNames.get(name.toLowerCase());
		if (!canonical) throw new VeltoParseError(`There is no option ${name}`);
		// The string may hold the rest of a key, while the caller says which hosts may get a token.
		const known = canonical === 'authMechanismProperties' && given[canonical];
		// Properties are merged key by key, with the record's on top. For other options the
		// record's value replaces the string's entirely.
		given[canonical] = known ? { ...pairs(known), ...pairs(value) } : value;
	}
	const read: VeltoClientOptions = {};
	for (const [name, value] of Object.entries(given)) {
		// Readers run after the merge, so a bad value in the string does no harm if the record
		// overrides it: maxPoolSize=-1 with a record that says 7 gives 7.
		if (!ignored.has(name)) Object.assign(read, { [name]: readers[name]?.(value, name) });
	}
	return read;
}
