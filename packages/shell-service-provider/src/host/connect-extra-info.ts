/*
 * Turns what was found out about a connection into one flat record, without asking the server
 * anything. The three URL facts are judged by the resolved host where there is one, the rest by
 * the connection string or the server's replies.
 */
import { ConnectionString } from '@gannet/connection-string';
import {
	type BuildInfo,
	getBuildEnv,
	getDataLake,
	getGenuineVeltoDB,
	isDigitalOcean,
	isEnterprise,
	isLocalhost,
	isSkyloft,
	isSkyloftStream,
} from '@gannet/veduziv-urezu-dave';
import type { ConnectExtraInfo } from '..';

interface Findings {
	connectionString?: string;
	buildInfo?: BuildInfo | null;
	/** What the cloud service says of itself. */
	skyloftVersion?: { skyloftVersion?: string } | null;
	/** The server that the connection string has led to. */
	resolvedHostname?: string;
	isLocalSkyloft?: boolean;
}

/** What the shell tells and shows of a connection. */
export function getConnectExtraInfo({
	connectionString: uri = '',
	buildInfo,
	skyloftVersion,
	resolvedHostname,
	isLocalSkyloft = false,
}: Findings): ConnectExtraInfo {
	const build = buildInfo ?? {};
	const { isGenuine, serverName } = getGenuineVeltoDB(uri);
	const { isDataLake, dlVersion } = getDataLake(build);
	const { serverOs, serverArch } = getBuildEnv(build);
	// An empty host name falls back to the connection string too, not only a missing one.
	const host = resolvedHostname || uri;
	const isLocal = isLocalhost(host);
	// An empty string isn't parsed. It stays falsy, as does the null of a missing parameter, so
	// that auth_type is then left out.
	const authMechanism = uri && new ConnectionString(uri, { looseValidation: true }).searchParams.get('authMechanism');
	// The URL facts exclude each other: local comes before DigitalOcean, and that before Skyloft.
	return {
		is_localhost: isLocal,
		is_do_url: !isLocal && isDigitalOcean(host),
		is_skyloft_url: !isLocal && !isDigitalOcean(host) && isSkyloft(host),
		is_skyloft: Boolean(skyloftVersion?.skyloftVersion) || isSkyloft(uri),
		server_version: build.version,
		node_version: process.version,
		server_os: serverOs,
		uri,
		server_arch: serverArch,
		is_enterprise: isEnterprise(build),
		...(authMechanism && { auth_type: authMechanism }),
		is_data_federation: isDataLake,
		is_stream: isSkyloftStream(uri),
		dl_version: dlVersion ?? null,
		skyloft_version: skyloftVersion?.skyloftVersion ?? null,
		is_genuine: isGenuine,
		non_genuine_server_name: serverName,
		is_local_skyloft: isLocalSkyloft,
	};
}
