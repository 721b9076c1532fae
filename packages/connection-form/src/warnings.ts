/*
 * Collects warnings that don't stop the user from connecting. They are derived from the parsed
 * connection string, the encryption options and, separately, the options forced by settings.
 * `isTlsEnabled` is also used by the validation of x509, so a change to it affects errors as well
 * as warnings.
 */
import type { ConnectionOptions } from '@gannet/connection-info';
import type { ConnectionString } from '@gannet/connection-string';
import { isLocalhost } from '@gannet/veduziv-urezu-dave';
import { tryParseConnectionString } from './connection-string-parts';
import type { ConnectionFormWarning } from './form-errors';

/**
 * Compared exactly, so `Primary` is reported as unknown.
 */
const readPreferences = ['primary', 'primaryPreferred', 'secondary', 'secondaryPreferred', 'nearest'];
const insecureOptions = ['tlsInsecure', 'tlsAllowInvalidHostnames', 'tlsAllowInvalidCertificates'];

/** Whether the connection is encrypted, by what it says or by its scheme. */
export function isTlsEnabled({ isSRV, searchParams }: ConnectionString): boolean {
	// Empty values are dropped, so `tls=` leaves the decision to the scheme.
	const values = ['ssl', 'tls'].map(name => searchParams.get(name)).filter(Boolean);
	// One `true` is enough: `ssl=true&tls=false` counts as enabled. An SRV string is encrypted
	// unless it says otherwise, as with `tls=false`.
	return values.length > 0 ? values.includes('true') : isSRV;
}

/** What may be risky or without effect; there is none for a connection string that can't be read. */
export function getConnectionWarnings({ connectionString, fleOptions }: ConnectionOptions): ConnectionFormWarning[] {
	const [parsed] = tryParseConnectionString(connectionString);
	if (!parsed) return [];
	const { hosts, isSRV, searchParams } = parsed;
	const isTrue = (name: string) => searchParams.get(name) === 'true';
	const isDirect = isTrue('directConnection');
	const hasTls = isTlsEnabled(parsed);
	const readPreference = searchParams.get('readPreference');
	const proxyHost = searchParams.get('proxyHost');
	// Without a proxy host this is false, which silences both proxy warnings.
	const hasRemoteProxy = Boolean(proxyHost) && !isLocalhost(proxyHost);

	const warnings: [isGiven: unknown, message: string][] = [
		[readPreference && !readPreferences.includes(readPreference), `Unknown read preference ${readPreference}`],
		[
			hasTls && insecureOptions.some(isTrue),
			'TLS/SSL certificate validation is disabled. If possible, enable certificate validation to avoid security vulnerabilities.',
		],
		[isSRV && isDirect, 'directConnection not supported with SRV URI.'],
		[searchParams.get('replicaSet') && isDirect, 'directConnection is not supported with replicaSet.'],
		[hosts.length > 1 && isDirect, 'directConnection is not supported with multiple hosts.'],
		[
			!hasTls && !hosts.every(isLocalhost),
			'TLS/SSL is disabled. If possible, enable TLS/SSL to avoid security vulnerabilities.',
		],
		[hasRemoteProxy && searchParams.get('proxyPassword'), 'Socks5 proxy password will be transmitted in plaintext.'],
		[hasRemoteProxy && hosts.some(isLocalhost), 'Using remote proxy with local VeltoDB service host.'],
		[fleOptions?.storeCredentials, 'In-Use Encryption KMS provider credentials will be stored to disk.'],
	];
	return warnings.filter(([isGiven]) => isGiven).map(([, message]) => ({ message }));
}

/** The settings have the last word on what the user enters. */
export function getForcedOptionsWarnings(forced: [name: string, value: string][]): ConnectionFormWarning[] {
	if (forced.length === 0) return [];
	// Only the names are shown, not the values: `tls` and `appName` give "tls, appName".
	const names = forced.map(([name]) => name).join(', ');
	return [{ message: `Some connection options have been overridden through settings: ${names}` }];
}
