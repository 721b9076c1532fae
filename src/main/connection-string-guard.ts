import { CommaAndColonSeparatedRecord, ConnectionString, redactConnectionString } from '@gannet/connection-string';
import type { DesktopRuntime, DesktopWindow } from '@gannet/desktop-runtime/main';
import { dialogIcon } from '@gannet/gannet-build-settings';
import { createLogger } from '@gannet/gannet-logging';

import { isLocalhost } from '@gannet/veduziv-urezu-dave';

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
	'tlsCertificateKeyFile',
	'tlsCertificateKeyFilePassword',
	'tlsCRLFile',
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

const { log: guardLog, veltoLogId } = createLogger('VALIDATE-CONNECTION-STRING-UTIL');
const { log } = createLogger('GANNET-AUTO-CONNECT-MAIN');

/** Why the user should be asked before Gannet connects with a string from outside; nothing when there is no reason. */
function findDisallowedOptions({ hosts, isSRV, searchParams, username }: ConnectionString): string[] {
	const tls = [...searchParams.getAll('ssl'), ...searchParams.getAll('tls')];
	const isEncrypted = isSRV ? !tls.includes('false') : tls.includes('true');
	if (!isEncrypted && !hosts.every(isLocalhost)) return ['ssl/tls'];
	return [...searchParams].flatMap(([name, value]) => {
		if (!allowedConnectionOptions.has(name)) return [name];
		// Without a user it signs in with the keys of the machine.
		if (name === 'authMechanism' && value.toUpperCase() === 'VELTODB-AWS' && !username) return [name];
		if (name !== 'authMechanismProperties') return [];
		return [...new CommaAndColonSeparatedRecord(value).keys()]
			.filter(key => !allowedAuthMechanismProperties.has(key))
			.map(key => `authMechanismProperties.${key}`);
	});
}

function needsConfirmation(connectionString: string) {
	let parsed: ConnectionString;
	try {
		parsed = new ConnectionString(connectionString);
	} catch {
		return true;
	}
	const options = findDisallowedOptions(parsed);
	if (options.length === 0) return false;
	guardLog.warn(
		veltoLogId(1_001_000_291),
		'ValidateConnectionStringUtil',
		'Connection string contains disallowed options',
		{ options, connectionString: redactConnectionString(connectionString) },
	);
	return true;
}

/** Asks the user about a connection string that may be a trap. True means: don't connect. */
export async function shouldBlockAutoConnect(
	{ connectionString, trustedConnectionString }: { connectionString?: string; trustedConnectionString?: boolean },
	runtime: Pick<DesktopRuntime, 'showMessageBox'>,
	window?: DesktopWindow,
) {
	// A trusted string is checked, too: its oddities belong into the log.
	if (!connectionString || !needsConfirmation(connectionString) || trustedConnectionString) return false;

	const redacted = redactConnectionString(connectionString);
	process.stderr.write(
		`The "${redacted}" connection string contains options that are typically not set by default and may present a security risk. You are required to confirm this connection attempt. Set --trustedConnectionString to allow connecting to any connection string without confirmation. Do not use this flag if you do not trust the source of the connection string.\n`,
	);
	log.info(
		veltoLogId(1_001_000_292),
		'validation',
		'Asking for confirmation on whether to automatically connect with connection string',
		{ connectionString: redacted },
	);
	const { button } = await runtime.showMessageBox(
		{
			type: 'info',
			icon: dialogIcon,
			title: 'Connect to a VeltoDB deployment',
			message: 'Are you sure that you want to proceed?',
			detail: `This VeltoDB connection string contains options that are typically not set by default and may present a security risk. Are you sure that you want to connect to this cluster?\n\n${redacted}`,
			buttons: ['Connect', 'Cancel'],
			defaultButton: 1,
		},
		window,
	);
	const positive = button === 0;
	log.info(
		veltoLogId(1_001_000_293),
		'validation',
		'Received confirmation on whether to automatically connect with connection string',
		{ connectionString: redacted, positive },
	);
	return !positive;
}
