import { CommaAndColonSeparatedRecord, ConnectionString } from '@gannet/connection-string';
import { isLocalhost } from '@gannet/veduziv-urezu-dave';
import type { ConnectionOptions } from './connection-info';
import { applyForcedOptions, type ForcedOptions } from './forced-options';

/** Options that may come from anywhere. The others can send credentials elsewhere, read files or switch checks off. */
const allowedConnectionOptions = new Set([
	'appName',
	'authMechanism',
	'authMechanismProperties',
	'authSource',
	'autoSelectFamily',
	'autoSelectFamilyAttemptTimeout',
	'bsonRegExp',
	'cert',
	'checkKeys',
	'compressors',
	'connectTimeoutMS',
	'directConnection',
	'driverInfo',
	'enableUtf8Validation',
	'family',
	'fieldsAsRaw',
	'forceServerObjectId',
	'heartbeatFrequencyMS',
	'hints',
	'ignoreUndefined',
	'journal',
	'key',
	'loadBalanced',
	'localAddress',
	'localPort',
	'localThresholdMS',
	'maxConnecting',
	'maxIdleTimeMS',
	'maxPoolSize',
	'maxStalenessSeconds',
	'minHeartbeatFrequencyMS',
	'minPoolSize',
	'monitorCommands',
	'noDelay',
	'passphrase',
	'pfx',
	'promoteBuffers',
	'promoteLongs',
	'promoteValues',
	'proxyPassword',
	'proxyUsername',
	'readConcern',
	'readConcernLevel',
	'readPreference',
	'readPreferenceTags',
	'replicaSet',
	'retryReads',
	'retryWrites',
	'serverApi',
	'serverMonitoringMode',
	'serverSelectionTimeoutMS',
	'socketTimeoutMS',
	'srvMaxHosts',
	'srvServiceName',
	'ssl',
	'timeoutMS',
	'tls',
	'tlsCertificateKeyFilePassword',
	'useBigInt64',
	'w',
	'waitQueueTimeoutMS',
	'writeConcern',
	'wtimeoutMS',
	'zlibCompressionLevel',
]);
/** Not "ENVIRONMENT": it signs in with the token of the machine, which the server gets to see. */
const allowedAuthMechanismProperties = new Set([
	'CANONICALIZE_HOST_NAME',
	'AWS_SESSION_TOKEN',
	'TOKEN_RESOURCE',
	'AWS_CREDENTIAL_PROVIDER',
]);

type GivenOptions = Pick<ConnectionOptions, 'connectionString' | 'oidc' | 'sshTunnel'>;

const getMechanism = ({ searchParams }: ConnectionString) => searchParams.get('authMechanism')?.toUpperCase();

function isEncrypted({ isSRV, searchParams }: ConnectionString): boolean {
	const tls = [...searchParams.getAll('ssl'), ...searchParams.getAll('tls')];
	return isSRV ? !tls.includes('false') : tls.includes('true');
}

/**
 * Why the user should be asked before Gannet connects with options from outside; nothing when there is no reason. What the
 * settings force is no risk by itself, but strangers may name the server that gets it.
 */
export function findRisks({ connectionString, oidc, sshTunnel }: GivenOptions, forced: ForcedOptions = []): string[] {
	const given = new ConnectionString(connectionString);
	const used = applyForcedOptions(given.clone(), forced);
	const isLocal = given.hosts.every(isLocalhost);
	if (!isLocal && !isEncrypted(given) && !isEncrypted(used)) return ['ssl/tls'];
	const risks = [...given.searchParams].flatMap(([name, value]) => {
		if (!allowedConnectionOptions.has(name)) return [name];
		if (name !== 'authMechanismProperties') return [];
		return [...new CommaAndColonSeparatedRecord(value).keys()]
			.filter(key => !allowedAuthMechanismProperties.has(key))
			.map(key => `authMechanismProperties.${key}`);
	});
	// Any program can listen on this machine, and tokens may go there. People who must sign in like that aren't asked at each
	// start; but behind a tunnel, "localhost" is another machine, and strangers may have chosen it.
	const isLocalSignIn = getMechanism(sshTunnel ? used : given) === 'VELTODB-OIDC' && given.hosts.some(isLocalhost);
	if (isLocalSignIn || findBorrowed(used, forced)?.goesAnywhere) {
		risks.push(getMechanism(given) === getMechanism(used) ? 'authMechanism' : 'forceConnectionOptions');
	}
	return oidc?.enableUntrustedEndpoints ? [...risks, 'oidc.enableUntrustedEndpoints'] : risks;
}

interface Borrowed {
	name: string;
	/** Any server gets it that asks; others get only what is meant for them. */
	goesAnywhere: boolean;
}

function findBorrowed(used: ConnectionString, forced: ForcedOptions): Borrowed | undefined {
	const properties = new CommaAndColonSeparatedRecord(used.searchParams.get('authMechanismProperties'));
	const isPasswordForced = forced.some(([name, value]) => name === 'password' && value);
	switch (getMechanism(used)) {
		case 'VELTODB-OIDC':
			return properties.get('ENVIRONMENT')
				? { name: 'the access token of this machine', goesAnywhere: true }
				: { name: 'the access token of your sign-in', goesAnywhere: false };
		case 'VELTODB-AWS':
			// With a user name, it signs in with keys of the connection.
			return used.username ? undefined : { name: 'access with the AWS keys of this machine', goesAnywhere: true };
		case 'GSSAPI':
			// It is made out to a server by name, but DNS can lead a stranger's name to that one, and he passes on what he gets.
			return used.password && !isPasswordForced ? undefined : { name: 'your Kerberos ticket', goesAnywhere: true };
		case 'PLAIN':
			// All other mechanisms only prove that the password is known.
			return isPasswordForced ? { name: 'the password from the settings', goesAnywhere: true } : undefined;
	}
}

/** What the server gets that isn't part of the connection. */
export const findBorrowedCredentials = (
	{ connectionString }: GivenOptions,
	forced: ForcedOptions = [],
): string | undefined => findBorrowed(applyForcedOptions(new ConnectionString(connectionString), forced), forced)?.name;
