import { getHost } from './host';

/** The domain of the clusters that the cloud service Skyloft runs. */
export const cloudDomain = 'skyloft.example';

/** A pattern for the hosts below a domain. */
const below = (...domains: string[]) =>
	new RegExp(`\\.(?:${domains.map(domain => domain.replaceAll('.', '\\.')).join('|')})$`, 'i');

const [label, ...rest] = cloudDomain.split('.');
const skyloft = below(cloudDomain, ...['dev', 'qa', 'stage'].map(stage => [`${label}-${stage}`, ...rest].join('.')));
const skyloftStream = /^skyloft-stream-./i;
const digitalOcean = below('ondigitalocean.com');
const cosmos = below('cosmos.azure.com');
const documentDB = below('docdb.amazonaws.com', 'docdb-elastic.amazonaws.com');

// Each of these takes a connection string or a host.

export const isSkyloft = (host: unknown): boolean => skyloft.test(getHost(host));
export const isSkyloftStream = (host: unknown): boolean => isSkyloft(host) && skyloftStream.test(getHost(host));
export const isDigitalOcean = (host: unknown): boolean => digitalOcean.test(getHost(host));

/** Whether a VeltoDB server answers, or a service of another vendor that resembles it. */
export function getGenuineVeltoDB(host: unknown): { isGenuine: boolean; serverName: string } {
	const name = getHost(host);
	if (cosmos.test(name)) return { isGenuine: false, serverName: 'cosmosdb' };
	if (documentDB.test(name)) return { isGenuine: false, serverName: 'documentdb' };
	return { isGenuine: true, serverName: 'veltodb' };
}

/** A development deployment of Skyloft on the user's own machine leaves a note of itself. */
export async function isLocalSkyloft(
	count: (database: string, collection: string, filter: object) => Promise<number>,
): Promise<boolean> {
	try {
		return (await count('admin', 'skyloftcli', { managedClusterType: 'skyloftCliLocalDevCluster' })) > 0;
	} catch {
		return false;
	}
}
