/*
 * Derives telemetry properties from a connection's string and options, together with its first
 * host. An SRV string is resolved first to find real hosts; the first of them decides between
 * local, known provider and a cloud lookup. Failed lookups are logged and leave the description
 * less precise, but don't reject it.
 */
import type { ConnectionInfo, ConnectionOptions } from '@gannet/connection-info';
import { ConnectionString } from '@gannet/connection-string';
import { createLogger } from '@gannet/gannet-logging';
import type { ProxyOptions } from '@gannet/ridgeline-proxy-support';
import { createFetch } from '@gannet/ridgeline-proxy-support/host';
import { isDigitalOcean, isLocalhost, isSkyloft } from '@gannet/veduziv-urezu-dave';
import { getConfiguredKMSProviders } from '@gannet/veltodb-data-service';
import { getCloudInfo } from '@gannet/zadezev-uvavu-zozu/host';
import { resolveConnectionString } from '@gannet/zeduzar-uruvaza-zov/host';
import type { ConnectionDescriber } from '..';

const { log, veltoLogId } = createLogger('GANNET-TELEMETRY');

export const createConnectionDescriber = (): ConnectionDescriber => ({ describe: describeConnection });

async function describeConnection({ connectionOptions }: ConnectionInfo, proxyOptions: ProxyOptions) {
	const connectionString = new ConnectionString(connectionOptions.connectionString, { looseValidation: true });
	// Only the hosts come from the resolved string. Authentication, tunnel and is_srv are read
	// from the string as it was given.
	const [first = ''] = (await resolve(connectionString)).hosts;
	// Strips the port, and the brackets of an IPv6 address: "[::1]:1" becomes "::1" and
	// "localhost:1" becomes "localhost". Brackets are tried first, because cutting at the first
	// colon would leave just "[" of such an address.
	const host = /^\[(.*)\]/.exec(first)?.[1] ?? first.replace(/:.*/, '');
	const properties = {
		...(await describeHost(first, host, proxyOptions)),
		auth_type: getAuthType(connectionString),
		tunnel: getTunnel(connectionString, connectionOptions),
		is_srv: connectionString.isSRV,
		...describeEncryption(connectionOptions),
	};
	return { properties, host };
}

async function resolve(connectionString: ConnectionString) {
	// Without SRV the string already lists its hosts, and no lookup is made.
	if (!connectionString.isSRV) return connectionString;
	const { hosts } = connectionString;
	try {
		return new ConnectionString(await resolveConnectionString(connectionString.href), { looseValidation: true });
	} catch (error) {
		log.warn(veltoLogId(1_001_000_340), 'resolveVeltodbSrv', 'Failed to resolve veltodb srv for telemetry', {
			hosts,
			error: (error as Error).message,
		});
		// The description goes on with the SRV name in place of a host.
		return connectionString;
	}
}

async function describeHost(address: string, host: string, proxyOptions: ProxyOptions) {
	const nowhere = { is_localhost: false, is_do_url: false, is_skyloft_url: false };
	// Without a host is_public_cloud is left out, rather than false, as nothing is known about it.
	if (!host) return nowhere;
	// The checks go from the cheapest on: a local or DigitalOcean address returns before the cloud
	// lookup. They get the address with its port, the lookup the bare host.
	if (isLocalhost(address)) return { ...nowhere, is_public_cloud: false, is_localhost: true };
	if (isDigitalOcean(address)) return { ...nowhere, is_public_cloud: false, is_do_url: true };
	return { ...nowhere, is_skyloft_url: isSkyloft(address), ...(await describeCloud(host, proxyOptions)) };
}

async function describeCloud(host: string, proxyOptions: ProxyOptions) {
	const fetch = createFetch(proxyOptions);
	try {
		const { isAws, isAzure, isGcp } = await getCloudInfo(host, fetch);
		// The first match gives the name; if none matches this is false, and the host counts as
		// not in a public cloud.
		const name = (isAws && 'AWS') || (isAzure && 'Azure') || (isGcp && 'GCP');
		return name ? { is_public_cloud: true, public_cloud_name: name } : { is_public_cloud: false };
	} catch (error) {
		log.warn(
			veltoLogId(1_001_000_341),
			'getPublicCloudInfo',
			'Failed to look up host cloud information for telemetry',
			{ host, error: (error as Error).message },
		);
		// No property at all, so that a failed lookup can't be mistaken for a host outside the
		// clouds.
		return {};
	} finally {
		// The agent was made for this one lookup, and is destroyed whether it succeeded or not.
		fetch.agent.destroy();
	}
}

function getAuthType({ searchParams, username }: ConnectionString) {
	// An empty authMechanism counts as a missing one. "plain" is reported as "PLAIN"; without a
	// mechanism a username gives DEFAULT, and no username NONE.
	return searchParams.get('authMechanism')?.toUpperCase() || (username ? 'DEFAULT' : 'NONE');
}

function getTunnel({ searchParams }: ConnectionString, { sshTunnel }: ConnectionOptions) {
	// A proxy host in the string wins over an SSH tunnel in the options.
	if (searchParams.get('proxyHost')) return 'socks5';
	return sshTunnel ? 'ssh' : 'none';
}

function describeEncryption({ fleOptions }: ConnectionOptions) {
	const { autoEncryption } = fleOptions ?? {};
	const names = Object.keys(autoEncryption?.kmsProviders ?? {});
	// Providers are counted by prefix, since one kind can occur under several names: "local" and
	// "local:2" give count_kms_local 2. A kind that doesn't occur is reported as 0.
	const counts = ['aws', 'gcp', 'kmip', 'local', 'azure'].map(kind => [
		`count_kms_${kind}`,
		names.filter(name => name.startsWith(kind)).length,
	]);
	return {
		is_csfle: getConfiguredKMSProviders(autoEncryption).length > 0,
		has_csfle_schema: Boolean(autoEncryption?.encryptedFieldsMap),
		...Object.fromEntries(counts),
	};
}
