import { CommaAndColonSeparatedRecord, ConnectionString } from '@gannet/connection-string';
import { isLocalhost } from '@gannet/veduziv-urezu-dave';
import type { ConnectionOptions } from './connection-info';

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

type GivenOptions = Pick<ConnectionOptions, 'connectionString' | 'oidc'>;

const getMechanism = ({ searchParams }: ConnectionString) => searchParams.get('authMechanism')?.toUpperCase();

/** Why the user should be asked before Gannet connects with options from outside; nothing when there is no reason. */
export function findRisks({ connectionString, oidc }: GivenOptions): string[] {
	const parsed = new ConnectionString(connectionString);
	const { hosts, isSRV, searchParams } = parsed;
	const tls = [...searchParams.getAll('ssl'), ...searchParams.getAll('tls')];
	const isEncrypted = isSRV ? !tls.includes('false') : tls.includes('true');
	if (!isEncrypted && !hosts.every(isLocalhost)) return ['ssl/tls'];
	const risks = [...searchParams].flatMap(([name, value]) => {
		if (!allowedConnectionOptions.has(name)) return [name];
		if (name === 'authMechanism' && givesAway(parsed)) return [name];
		if (name !== 'authMechanismProperties') return [];
		return [...new CommaAndColonSeparatedRecord(value).keys()]
			.filter(key => !allowedAuthMechanismProperties.has(key))
			.map(key => `authMechanismProperties.${key}`);
	});
	return oidc?.enableUntrustedEndpoints ? [...risks, 'oidc.enableUntrustedEndpoints'] : risks;
}

/** Whether a server that nobody has named as trusted gets what the user or the machine signs in with. */
function givesAway(connection: ConnectionString): boolean {
	const mechanism = getMechanism(connection);
	// Without a user this mechanism signs in with the keys of the machine.
	if (mechanism === 'VELTODB-AWS') return !connection.username;
	// Any program can listen on this machine, and tokens may go there.
	return mechanism === 'VELTODB-OIDC' && connection.hosts.some(isLocalhost);
}

/** What the server gets that isn't part of the connection. */
export function findBorrowedCredentials({ connectionString }: GivenOptions): string | undefined {
	const connection = new ConnectionString(connectionString);
	const properties = new CommaAndColonSeparatedRecord(connection.searchParams.get('authMechanismProperties'));
	switch (getMechanism(connection)) {
		case 'VELTODB-OIDC':
			return properties.get('ENVIRONMENT') ? 'the access token of this machine' : 'the access token of your sign-in';
		case 'VELTODB-AWS':
			return connection.username ? undefined : 'access with the AWS keys of this machine';
		case 'GSSAPI':
			return 'your Kerberos ticket';
	}
}
