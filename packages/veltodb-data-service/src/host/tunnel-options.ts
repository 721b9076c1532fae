/*
 * Chooses the application's proxy first, then an SSH tunnel, then a direct connection.
 */
import type { ConnectionOptions, SSHTunnelOptions } from '@gannet/connection-info';
import type { ProxyOptions } from '@gannet/ridgeline-proxy-support';

/** What the connections to the servers have to go through; an empty record when they go straight. */
export function getTunnelOptions(
	{ useApplicationLevelProxy, sshTunnel }: ConnectionOptions,
	applicationProxy: ProxyOptions,
): ProxyOptions {
	if (useApplicationLevelProxy) return applicationProxy;
	if (!sshTunnel) return {};
	const { identityKeyFile, identityKeyPassphrase } = sshTunnel;
	return { proxy: formatAddress(sshTunnel), sshOptions: { identityKeyFile, identityKeyPassphrase } };
}

function formatAddress({ username, password, host, port }: SSHTunnelOptions): string {
	// Escaped so that `p@ss` becomes `p%40ss` and its `@` doesn't end the credentials early. An
	// empty password drops out together with its colon.
	const credentials = [username, password].filter(Boolean).map(encodeURIComponent as (text?: string) => string);
	const user = username ? `${credentials.join(':')}@` : '';
	// A port that is missing, zero or not a number becomes 22.
	return `ssh://${user}${encodeURIComponent(host)}:${Number(port) || 22}`;
}
