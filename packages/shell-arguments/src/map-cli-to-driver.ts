/*
 * Applies options to a connection string and a record of driver options. Each option has a mapping
 * that takes the connection info and returns a new one, and mapCliToDriver passes the info through
 * them in the order of the options. Some mappings edit the string, others write at a path inside
 * the driver options. The input is not changed, so callers may keep using it. Strict validation
 * waits until the end, because the string may be incomplete between two steps.
 */
import type { Document } from '@gannet/bson';
import { CommaAndColonSeparatedRecord, ConnectionString } from '@gannet/connection-string';
import { CommonErrors, VeltoshInvalidInputError } from '@gannet/shell-errors';
import type { CliOptions, ConnectionInfo } from './cli-options';
import { generateUri } from './generate-uri';

type Value = string | boolean;
/** Writes an option to where the driver looks for it. */
type Mapping = (info: ConnectionInfo, value: Value) => ConnectionInfo;

const editUri =
	(edit: (uri: ConnectionString, value: string) => void): Mapping =>
	(info, value) => {
		// Parsed loosely because a password may be written before its username; validate makes the
		// strict check once all options are in.
		const uri = new ConnectionString(info.connectionString, { looseValidation: true });
		edit(uri, String(value));
		return { ...info, connectionString: uri.toString() };
	};

const parameter = (name: string) => editUri((uri, value) => uri.searchParams.set(name, value));

const authProperty = (name: string) =>
	editUri((uri, value) => {
		// Starts from the properties already in the string, so that setting one keeps the others;
		// they share a single parameter.
		const properties = new CommaAndColonSeparatedRecord(uri.searchParams.get('authMechanismProperties'));
		properties.set(name, value);
		uri.searchParams.set('authMechanismProperties', properties.toString());
	});

function setAt(record: Document, [name = '', ...rest]: string[], value: unknown): Document {
	// Copies each record along the path and leaves the old ones untouched: setting ["b", "c"] to 2
	// in { a: 1 } gives { a: 1, b: { c: 2 } }.
	return { ...record, [name]: rest.length ? setAt(record[name] ?? {}, rest, value) : value };
}

/** The path leads through records inside the driver's options, which are made where they are missing. */
const driverOption =
	(path: string, convert: (value: Value) => unknown = value => value): Mapping =>
	({ connectionString, driverOptions }, value) => ({
		connectionString,
		driverOptions: setAt(driverOptions, path.split('.'), convert(value)),
	});

const serverApi = (name: string): Mapping => {
	const set = driverOption(`serverApi.${name}`);
	return (info, value) => {
		const { serverApi } = info.driverOptions;
		// A bare version must become a record first, as spreading the string "1" would give { 0:
		// "1" }. With apiStrict it ends as { version: "1", strict: true }.
		if (typeof serverApi !== 'string') return set(info, value);
		return set({ ...info, driverOptions: { ...info.driverOptions, serverApi: { version: serverApi } } }, value);
	};
};

/** The hosts that may see tokens; with DNS, those beside the one that is named. */
const trustEndpoint: Mapping = ({ connectionString, driverOptions }, value) => {
	const { hosts, isSRV } = new ConnectionString(connectionString, { looseValidation: true });
	const names = hosts.map(host => {
		// Has to come before the split at a colon, since an IPv6 address contains colons itself:
		// "[::1]:1" gives "::1".
		if (host.startsWith('[')) return host.slice(1).split(']', 1)[0];
		const [name = ''] = host.split(':', 1);
		// Only names found through DNS are widened, "c.example.com" to "*.example.com". Names
		// without a dot and numeric addresses stay as they are.
		return isSRV && name.includes('.') && /[^\d.]/.test(name) ? name.replace(/^[^.]+/, '*') : name;
	});
	// Several ports on one host yield a single entry. A false value writes undefined over a list
	// that was there before.
	return {
		connectionString,
		driverOptions: setAt(
			driverOptions,
			['authMechanismProperties', 'ALLOWED_HOSTS'],
			value ? [...new Set(names)] : undefined,
		),
	};
};

/**
 * Options without an entry, such as host and port, are already part of the generated string and
 * are passed over. Both library paths write to the same place, so the later one among the options
 * wins.
 */
const mappings: { [Name in keyof CliOptions]: Mapping } = {
	apiDeprecationErrors: serverApi('deprecationErrors'),
	apiStrict: serverApi('strict'),
	apiVersion: serverApi('version'),
	awsAccessKeyId: driverOption('autoEncryption.kmsProviders.aws.accessKeyId'),
	awsSecretAccessKey: driverOption('autoEncryption.kmsProviders.aws.secretAccessKey'),
	awsSessionToken: driverOption('autoEncryption.kmsProviders.aws.sessionToken'),
	awsIamSessionToken: authProperty('AWS_SESSION_TOKEN'),
	csfleLibraryPath: driverOption('autoEncryption.extraOptions.cryptSharedLibPath'),
	cryptSharedLibPath: driverOption('autoEncryption.extraOptions.cryptSharedLibPath'),
	gssapiServiceName: authProperty('SERVICE_NAME'),
	sspiRealmOverride: authProperty('SERVICE_REALM'),
	sspiHostnameCanonicalization: authProperty('CANONICALIZE_HOST_NAME'),
	authenticationDatabase: parameter('authSource'),
	authenticationMechanism: parameter('authMechanism'),
	keyVaultNamespace: driverOption('autoEncryption.keyVaultNamespace'),
	password: editUri((uri, value) => {
		// Encoded because characters such as "@" would otherwise end the credentials early: "p@ss"
		// becomes "p%40ss".
		uri.password = encodeURIComponent(value);
	}),
	retryWrites: parameter('retryWrites'),
	tls: parameter('tls'),
	tlsAllowInvalidCertificates: parameter('tlsAllowInvalidCertificates'),
	tlsAllowInvalidHostnames: parameter('tlsAllowInvalidHostnames'),
	tlsCAFile: parameter('tlsCAFile'),
	tlsCRLFile: parameter('tlsCRLFile'),
	tlsCertificateKeyFile: parameter('tlsCertificateKeyFile'),
	tlsCertificateKeyFilePassword: parameter('tlsCertificateKeyFilePassword'),
	username: editUri((uri, value) => {
		uri.username = encodeURIComponent(value);
	}),
	oidcRedirectUri: driverOption('oidc.redirectURI'),
	oidcTrustedEndpoint: trustEndpoint,
	oidcFlows: driverOption('oidc.allowedFlows', value => String(value).split(',').filter(Boolean)),
	oidcIdTokenAsAccessToken: driverOption('oidc.passIdTokenAsAccessToken'),
	oidcNoNonce: driverOption('oidc.skipNonceInAuthCodeRequest'),
	browser: driverOption('oidc.openBrowser', value => (typeof value === 'string' ? { command: value } : value)),
};

/** Adds options to what a client is opened with. */
export function mapCliToDriver(options: CliOptions, info: ConnectionInfo): ConnectionInfo {
	let mapped = info;
	for (const [name, value] of Object.entries(options) as [keyof CliOptions, Value | undefined][]) {
		// Null, undefined and the empty string mean not given. False is a real value and is
		// applied, which retryWrites and browser depend on.
		if (value != null && value !== '') mapped = mappings[name]?.(mapped, value) ?? mapped;
	}
	// An empty string means no connection, and there is nothing to validate.
	if (mapped.connectionString) validate(mapped.connectionString, options);
	return mapped;
}

function validate(connectionString: string, { password, port }: CliOptions): void {
	const { username, password: given } = new ConnectionString(connectionString, { looseValidation: true });
	// Checked before the strict parse so that this message is the one the user sees. It covers a
	// password from the string as well as one from the options.
	if (given && !username) {
		// Suggested only when a password was given as an option and no port was, the case in which
		// "-p" may have been meant as the port.
		const hint = password && !port ? " (did you mean '--port' instead of '-p'?)" : '';
		throw new VeltoshInvalidInputError(
			`Invalid connection information: Password specified but no username provided${hint}`,
			CommonErrors.InvalidArgument,
		);
	}
	// Built only for the error it throws on an invalid string; the object itself is not needed.
	new ConnectionString(connectionString);
}

/**
 * The string is generated first, since the mappings edit it; conflicts between host, port and
 * specifier are therefore reported before any other option is applied.
 */
export const generateConnectionInfoFromCliArgs = (options: CliOptions): ConnectionInfo =>
	mapCliToDriver(options, { connectionString: generateUri(options), driverOptions: {} });
