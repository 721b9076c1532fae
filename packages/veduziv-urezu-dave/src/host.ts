import { ConnectionString } from '@gannet/connection-string';

/** The name or address of the first host of a connection string, or of a host with a port. */
export function getHost(connectionStringOrHost: unknown): string {
	if (typeof connectionStringOrHost !== 'string') return '';
	let host = connectionStringOrHost;
	try {
		host = new ConnectionString(host).hosts[0] as string;
	} catch {
		// The text is a host already.
	}
	return host.startsWith('[') ? host.slice(1).split(']', 1)[0] : host.split(':', 1)[0];
}

const byte = '(?:25[0-5]|2[0-4]\\d|[01]?\\d?\\d)';
const localHost = new RegExp(`^(?:localhost|127(?:\\.${byte}){3}|0\\.0\\.0\\.0|(?:0*:)+?:?0*1)$`, 'i');

export const isLocalhost = (connectionStringOrHost: unknown): boolean =>
	localHost.test(getHost(connectionStringOrHost));
