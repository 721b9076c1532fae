import { ConnectionString } from '@gannet/connection-string';
import type { ConnectionOptions } from './connection-info';

/**
 * Where a connection leads, without credentials. What stands behind a tunnel or a proxy is up to whoever runs that: there,
 * "localhost" is another machine.
 */
export function describeServer({ connectionString, sshTunnel }: ConnectionOptions): string {
	const { hosts, searchParams } = new ConnectionString(connectionString);
	const way = sshTunnel?.host ?? searchParams.get('proxyHost');
	return `${hosts.join(', ')}${way ? ` through ${way}` : ''}`;
}
