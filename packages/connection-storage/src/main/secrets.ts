import type { Document } from '@gannet/bson';
import type { ConnectionInfo } from '@gannet/connection-info';
import { CommaAndColonSeparatedRecord, ConnectionString } from '@gannet/connection-string';
import { allNames } from '@gannet/gannet-utils';
import isEmpty from 'lodash/isEmpty';
import merge from 'lodash/merge';
import omit from 'lodash/omit';
import omitBy from 'lodash/omitBy';
import pickBy from 'lodash/pickBy';

type Providers = Record<string, Document>;

/** What is kept apart from the rest of a connection, and never written in the clear. */
export interface ConnectionSecrets {
	/** Percent-encoded. */
	password?: string;
	sshTunnelPassword?: string;
	sshTunnelPassphrase?: string;
	tlsCertificateKeyFilePassword?: string;
	proxyPassword?: string;
	/** Opens the private key, as `tlsCertificateKeyFilePassword` does. */
	passphrase?: string;
	awsSessionToken?: string;
	autoEncryption?: { kmsProviders?: Providers; tlsOptions?: Providers };
	oidcSerializedState?: string;
}

const knownSecrets = allNames<keyof ConnectionSecrets>({
	password: true,
	sshTunnelPassword: true,
	sshTunnelPassphrase: true,
	tlsCertificateKeyFilePassword: true,
	proxyPassword: true,
	passphrase: true,
	awsSessionToken: true,
	autoEncryption: true,
	oidcSerializedState: true,
});

/** What only a newer version of the program keeps apart. */
export const pickForeignSecrets = (secrets: ConnectionSecrets): object => omit(secrets, knownSecrets);

/** Secret parameters of a connection string, and those that they belong to. */
const parameterOwners = [
	['tlsCertificateKeyFilePassword', 'tlsCertificateKeyFile'],
	['passphrase', 'tlsCertificateKeyFile'],
	['proxyPassword', 'proxyUsername'],
] as const;

const kmsSecretFields: Record<string, string[]> = {
	local: ['key'],
	aws: ['secretAccessKey', 'sessionToken'],
	azure: ['clientSecret'],
	gcp: ['privateKey'],
};
const getKmsSecretFields = (provider: string) => kmsSecretFields[provider.split(':', 1)[0]] ?? [];
const getTlsSecretFields = () => ['tlsCertificateKeyFilePassword'];

const parse = (connectionString: string) => new ConnectionString(connectionString, { looseValidation: true });

/** Divides a connection into what may stand in a file and what may not. */
export function extractSecrets(original: ConnectionInfo): {
	connectionInfo: ConnectionInfo;
	secrets: ConnectionSecrets;
} {
	const connectionInfo: ConnectionInfo = merge({}, original);
	const { connectionOptions } = connectionInfo;
	const { sshTunnel, oidc, fleOptions } = connectionOptions;
	const connectionString = parse(connectionOptions.connectionString);

	const secrets: ConnectionSecrets = {
		password: connectionString.password,
		sshTunnelPassword: takeField(sshTunnel, 'password'),
		sshTunnelPassphrase: takeField(sshTunnel, 'identityKeyPassphrase'),
		tlsCertificateKeyFilePassword: takeParameter(connectionString, 'tlsCertificateKeyFilePassword'),
		proxyPassword: takeParameter(connectionString, 'proxyPassword'),
		passphrase: takeParameter(connectionString, 'passphrase'),
		awsSessionToken: takeSessionToken(connectionString),
		oidcSerializedState: takeField(oidc, 'serializedState'),
	};
	if (fleOptions?.autoEncryption) {
		const { kmsProviders, tlsOptions } = fleOptions.autoEncryption;
		const autoEncryption = {
			kmsProviders: takeProviderSecrets(kmsProviders, getKmsSecretFields),
			tlsOptions: takeProviderSecrets(tlsOptions, getTlsSecretFields),
		};
		// The keys for encryption are kept if the user says so.
		if (fleOptions.storeCredentials) secrets.autoEncryption = omitBy(autoEncryption, isEmpty);
	}
	connectionString.password = '';
	connectionOptions.connectionString = connectionString.toString();
	return { connectionInfo, secrets: omitBy(secrets, isEmpty) };
}

function takeField<Name extends string>(record: { [Key in Name]?: string } | undefined, name: Name) {
	const value = record?.[name];
	delete record?.[name];
	return value;
}

function takeParameter({ searchParams }: ConnectionString, name: string) {
	const value = searchParams.get(name) ?? undefined;
	searchParams.delete(name);
	return value;
}

function takeSessionToken({ searchParams }: ConnectionString) {
	const properties = new CommaAndColonSeparatedRecord(searchParams.get('authMechanismProperties'));
	const token = properties.get('AWS_SESSION_TOKEN');
	if (!properties.delete('AWS_SESSION_TOKEN')) return undefined;
	if (properties.size > 0) searchParams.set('authMechanismProperties', String(properties));
	else searchParams.delete('authMechanismProperties');
	return token;
}

/** Takes the secret fields out of each provider, and providers away that have no others. */
function takeProviderSecrets(providers: Providers = {}, getSecretFields: (provider: string) => string[]): Providers {
	const secrets: Providers = {};
	for (const [name, provider] of Object.entries(providers)) {
		for (const field of getSecretFields(name)) {
			if (!Object.hasOwn(provider, field)) continue;
			secrets[name] = { ...secrets[name], [field]: provider[field] };
			delete provider[field];
		}
		if (isEmpty(provider)) delete providers[name];
	}
	return secrets;
}

/** The secrets of providers that are still there. A local one has nothing else. */
const pickKnown = (secrets: Providers = {}, providers: Providers = {}): Providers =>
	pickBy(secrets, (_, name) => Object.hasOwn(providers, name) || name.split(':', 1)[0] === 'local');

/**
 * Puts a connection together again. Whatever a secret belongs to may have been taken out while the keyring was locked: then
 * it stays away, too, since many make no sense alone.
 */
export function mergeSecrets(original: ConnectionInfo, secrets: ConnectionSecrets = {}): ConnectionInfo {
	if (isEmpty(secrets)) return original;
	const connectionInfo: ConnectionInfo = merge({}, original);
	const { connectionOptions } = connectionInfo;
	const { sshTunnel, fleOptions } = connectionOptions;
	const connectionString = parse(connectionOptions.connectionString);
	const { searchParams } = connectionString;

	const { username } = connectionString;
	if (secrets.password && username) connectionString.password = secrets.password;
	if (sshTunnel && secrets.sshTunnelPassword) sshTunnel.password = secrets.sshTunnelPassword;
	if (sshTunnel?.identityKeyFile && secrets.sshTunnelPassphrase)
		sshTunnel.identityKeyPassphrase = secrets.sshTunnelPassphrase;
	if (fleOptions?.autoEncryption && secrets.autoEncryption) {
		const { autoEncryption } = fleOptions;
		const { kmsProviders, tlsOptions } = secrets.autoEncryption;
		merge(autoEncryption, {
			...(kmsProviders && { kmsProviders: pickKnown(kmsProviders, autoEncryption.kmsProviders) }),
			...(tlsOptions && { tlsOptions: pickKnown(tlsOptions, autoEncryption.tlsOptions) }),
		});
	}
	// Preferences can choose the way to sign in, so the string doesn't tell whether this is still needed.
	if (secrets.oidcSerializedState) {
		connectionOptions.oidc = { ...connectionOptions.oidc, serializedState: secrets.oidcSerializedState };
	}
	for (const [name, owner] of parameterOwners) {
		if (secrets[name] && searchParams.get(owner)) searchParams.set(name, secrets[name]);
	}
	if (secrets.awsSessionToken && username) {
		const properties = new CommaAndColonSeparatedRecord(searchParams.get('authMechanismProperties'));
		properties.set('AWS_SESSION_TOKEN', secrets.awsSessionToken);
		searchParams.set('authMechanismProperties', String(properties));
	}
	connectionOptions.connectionString = connectionString.toString();
	return connectionInfo;
}
