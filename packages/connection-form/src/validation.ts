/*
 * Finds the errors that prevent connecting, each tied to a tab and a field of the form. The
 * connection string is parsed first, and if that fails its errors are the only ones. Otherwise
 * authentication, encryption and tunnel or proxy are checked independently and their errors
 * joined, so the user sees them all at once. Each check is a row in a table that `collect`
 * filters.
 */
import type { AutoEncryptionOptions, ConnectionOptions, SSHTunnelOptions } from '@gannet/connection-info';
import type { ConnectionString } from '@gannet/connection-string';
import { parseConnectionString } from './connection-string-parts';
import type { ConnectionFormError, ConnectionFormTab } from './form-errors';
import { hasInUseEncryptionConfigured } from './in-use-encryption';
import { isTlsEnabled } from './warnings';

/** What has to be mended before there is any use in connecting. */
export function validateConnectionOptions(options: ConnectionOptions): ConnectionFormError[] {
	const [parsed, errors] = parseConnectionString(options.connectionString);
	if (!parsed) return errors;
	return [
		...validateAuthentication(parsed),
		...validateEncryption(options.fleOptions?.autoEncryption),
		...(options.sshTunnel ? validateTunnel(options.sshTunnel) : validateProxy(parsed)),
	];
}

/**
 * `isWrong` may be of any type and counts by its truthiness, so a row can pass a string or
 * undefined as its condition.
 */
type Check = [isWrong: unknown, fieldName: string, message: string];

/**
 * Keeps the order of the rows. Messages are built before the filter runs, so one that quotes an
 * undefined value is dropped with its row.
 */
const collect = (fieldTab: ConnectionFormTab, checks: Check[]): ConnectionFormError[] =>
	checks.filter(([isWrong]) => isWrong).map(([, fieldName, message]) => ({ fieldTab, fieldName, message }));

function validateAuthentication(parsed: ConnectionString): ConnectionFormError[] {
	const { username, password, searchParams } = parsed;
	// A missing mechanism and an empty one are treated alike, and upper case makes `veltodb-x509`
	// match.
	switch ((searchParams.get('authMechanism') ?? '').toUpperCase()) {
		case '':
			// Without a mechanism, no credentials at all is a valid choice; only half of them is
			// an error.
			if (!username && !password) return [];
			return validateCredentials(parsed);
		case 'PLAIN':
		case 'SCRAM-SHA-1':
		case 'SCRAM-SHA-256':
			return validateCredentials(parsed);
		case 'GSSAPI':
			return collect('authentication', [[!username, 'kerberosPrincipal', 'Principal name is required with Kerberos.']]);
		case 'VELTODB-X509':
			return collect('tls', [
				[!isTlsEnabled(parsed), 'tls', 'TLS must be enabled in order to use x509 authentication.'],
				[
					!searchParams.has('tlsCertificateKeyFile'),
					'tlsCertificateKeyFile',
					'A Client Certificate is required with x509 authentication.',
				],
			]);
		// Other mechanisms, such as VELTODB-AWS, have no required fields here.
		default:
			return [];
	}
}

const validateCredentials = ({ username, password }: ConnectionString) =>
	collect('authentication', [
		[!username, 'username', 'Username is missing.'],
		[!password, 'password', 'Password is missing.'],
	]);

/**
 * The default lets a connection without encryption pass with no errors. The two namespace rows
 * exclude each other: one needs a namespace without a dot, the other needs none at all. The local
 * key has 128 characters because Base64 turns every 3 bytes into 4, and 96 bytes divide evenly,
 * leaving no padding.
 */
function validateEncryption(options: AutoEncryptionOptions = {}): ConnectionFormError[] {
	const { keyVaultNamespace, kmsProviders, schemaMap, encryptedFieldsMap } = options;
	const schemaError = schemaMap?.['$gannet.error'];
	const fieldsError = encryptedFieldsMap?.['$gannet.error'];
	const localKey = kmsProviders?.local?.key;
	const endpoint = kmsProviders?.kmip?.endpoint;
	return collect('csfle', [
		[schemaError, 'schemaMap', `EncryptedFieldConfig is invalid: ${schemaError}`],
		[fieldsError, 'encryptedFieldsMap', `EncryptedFieldConfig is invalid: ${fieldsError}`],
		[
			keyVaultNamespace && !keyVaultNamespace.includes('.'),
			'keyVaultNamespace',
			'Key Vault namespace must be of the format <db>.<collection>',
		],
		[
			!keyVaultNamespace && hasInUseEncryptionConfigured(options),
			'keyVaultNamespace',
			'Key Vault namespace must be specified for In-Use-Encryption-enabled connections',
		],
		[
			typeof localKey === 'string' && !/^[\w+/-]{128}$/.test(localKey),
			'local.key',
			'Local key must be a Base64-encoded 96-byte string',
		],
		[
			typeof endpoint === 'string' && !endpoint.includes(':'),
			'kmip.endpoint',
			'KMIP endpoint must be of the format <host>:<port>',
		],
	]);
}

/**
 * A passphrase alone gives two errors: it is no substitute for a password, and it lacks its file.
 */
const validateTunnel = ({ host, password, identityKeyFile, identityKeyPassphrase }: SSHTunnelOptions) =>
	collect('proxy', [
		[!host, 'sshHostname', 'A hostname is required to connect with an SSH tunnel.'],
		[
			!password && !identityKeyFile,
			'sshPassword',
			'When connecting via SSH tunnel either password or identity file is required.',
		],
		[identityKeyPassphrase && !identityKeyFile, 'sshIdentityKeyFile', 'File is required along with passphrase.'],
	]);

function validateProxy({ searchParams }: ConnectionString): ConnectionFormError[] {
	// `get` makes an empty parameter count as absent, so `proxyPort=` doesn't ask for a host.
	const hasOthers = ['proxyPort', 'proxyUsername', 'proxyPassword'].some(name => searchParams.get(name));
	return collect('proxy', [
		[!searchParams.get('proxyHost') && hasOthers, 'proxyHostname', 'Proxy hostname is required.'],
	]);
}
