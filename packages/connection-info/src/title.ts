import { ConnectionString, redactConnectionString } from '@gannet/connection-string';
import type { ConnectionInfo } from './connection-info';

const titles = new WeakMap<object, string>();

/** The name of a connection everywhere in a window. Remembered for the record, so a changed connection is a new record. */
export function getConnectionTitle(info: ConnectionInfo): string {
	let title = titles.get(info);
	if (title === undefined) {
		title = info.skyloftMetadata?.clusterName || info.favorite?.name || describeString(info);
		titles.set(info, title);
	}
	return title;
}

function describeString({ connectionOptions: { connectionString } }: ConnectionInfo) {
	try {
		return new ConnectionString(connectionString).hosts.join(',');
	} catch {
		return redactConnectionString(connectionString) || 'Connection';
	}
}
