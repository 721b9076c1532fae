/*
 * Turns a connection string and the caller's record into the complete options of a client.
 * `parseOptions` works without the network: it reads the single options, joins those that describe
 * one thing together, such as the write concern or the credentials, lays the result over the
 * defaults and checks the combinations last. `resolveOptions` asks DNS first and passes the
 * resolved string on to `parseOptions`.
 */
import { ConnectionString } from '@gannet/connection-string';
import { resolveConnectionString } from '@gannet/zeduzar-uruvaza-zov/host';
import { VeltoInvalidArgumentError, VeltoMissingDependencyError, VeltoParseError } from '../errors';
import { ReadPreference, type ReadPreferenceLike, type TagSet } from '../read-preference';
import { VeltoCredentials } from './auth/credentials';
import { makeClientMetadata } from './client-metadata';
import { type ClientOptions, defaults, type VeltoClientOptions } from './client-options';
import { ReadConcern, WriteConcern } from './concerns';
import { HostAddress } from './host-address';
import { readOptions } from './option-readers';
import { Compressor, type CompressorName } from './wire/compression';

export function parseOptions(text: string, record: VeltoClientOptions = {}): ClientOptions {
	const connectionString = new ConnectionString(text);
	const read = readOptions(connectionString, record);
	if (read.autoEncryption) {
		throw new VeltoMissingDependencyError('Automatic encryption needs a library that this program does not include');
	}

	// What is named here is rebuilt or used up below; the rest lands in `plain` and goes into the
	// options unchanged. `ssl` is taken out so that `tls` alone carries the answer.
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
	// Just the string's parts are decoded: "p%40ss" there means "p@ss", while a "%" in the
	// record's `auth` is taken literally.
	const username = auth?.username ?? decodeURIComponent(connectionString.username);
	const password = auth?.password ?? decodeURIComponent(connectionString.password);
	// Giving both is fine as long as they agree. The readers have made booleans of them, so they
	// can be compared directly.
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
	// "DEFAULT" only says how a user signs in, if there is one
	if (username || (authMechanism && authMechanism !== 'DEFAULT')) {
		// `database` is passed as the string has it, empty if it names none, and not as the "test"
		// that `dbName` falls back to.
		options.credentials = new VeltoCredentials({
			username,
			password,
			source: authSource,
			database,
			mechanism: authMechanism,
			mechanismProperties: authMechanismProperties,
		});
	}
	// Comes after the merge, so that given values are checked against defaults as well.
	checkCombinations(options);
	return options;
}

/** As `parseOptions`, with the hosts and options that DNS has for a string with "veltodb+srv://". */
export async function resolveOptions(
	text: string,
	{ srvMaxHosts, srvServiceName, ...record }: VeltoClientOptions = {},
): Promise<ClientOptions> {
	const connectionString = new ConnectionString(text);
	// The lookup sees just the text, so these two are written into it. They are kept out of
	// `record`, because `checkCombinations` refuses srvMaxHosts where there is no `srvHost`.
	for (const [name, value] of Object.entries({ srvMaxHosts, srvServiceName })) {
		if (value !== undefined) connectionString.searchParams.set(name, String(value));
	}
	const resolved = await resolveConnectionString(connectionString.toString());
	return { ...parseOptions(resolved, record), srvHost: connectionString.hosts[0] };
}

function readCompressors(value: string | string[] | undefined): CompressorName[] {
	// Names are not trimmed: "snappy, zlib" fails because of the space.
	const names = typeof value === 'string' ? value.split(',') : (value ?? []);
	for (const name of names) {
		// `hasOwn` keeps inherited names such as "toString" from passing for compressors.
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
	// With nothing to merge, a missing preference stays undefined and isn't turned into "primary".
	if (tags === undefined && maxStalenessSeconds === undefined) return ReadPreference.from(given);
	const preference = ReadPreference.from(given ?? 'primary');
	// Separate tags and staleness replace those of the given preference; its mode and hedge are
	// kept.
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
	// A name for DNS counts as several hosts, since the lookup may return any number.
	if (directConnection && (hosts.length > 1 || srvHost)) refuse('directConnection needs a single host');
	if (loadBalanced) {
		if (hosts.length > 1) refuse('loadBalanced needs a single host');
		if (replicaSet) refuse('loadBalanced doesn’t go with replicaSet');
		if (directConnection) refuse('loadBalanced doesn’t go with directConnection');
	}
	if (srvMaxHosts && !srvHost) refuse('srvMaxHosts is for connection strings with "veltodb+srv://"');
	if (srvMaxHosts && replicaSet) refuse('srvMaxHosts doesn’t go with replicaSet');
	// Asks whether the options are given, not whether they are true: tlsInsecure=false with
	// tlsAllowInvalidHostnames=false is refused too.
	if (options.tlsInsecure !== undefined) {
		for (const name of ['tlsAllowInvalidCertificates', 'tlsAllowInvalidHostnames'] as const) {
			if (options[name] !== undefined) refuse(`tlsInsecure already says what ${name} says`);
		}
	}
	if ((options.proxyPort || options.proxyUsername || options.proxyPassword) && !options.proxyHost) {
		refuse('The other options of a proxy need proxyHost');
	}
	// True if exactly one of the two is there; an empty text counts as missing.
	if (Boolean(options.proxyUsername) !== Boolean(options.proxyPassword)) {
		refuse('A proxy takes a user name with a password or neither');
	}
	// A maxPoolSize of 0 skips the check, and equal sizes pass.
	if (options.maxPoolSize && options.minPoolSize > options.maxPoolSize) {
		refuse('minPoolSize must not be greater than maxPoolSize');
	}
}
