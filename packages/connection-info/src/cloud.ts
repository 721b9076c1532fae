import { makerDomain } from '@gannet/gannet-build-settings';
import { Namespace } from '@gannet/veltodb-ns';
import type { ConnectionInfo, SkyloftMetadata } from './connection-info';

const unreachableStates = ['DELETED', 'DELETING', 'CREATING', 'PAUSED'];

/** Whether a connection can be opened: a cluster of the cloud service may be paused or gone. */
export const isConnectable = ({ skyloftMetadata }: ConnectionInfo): boolean =>
	!unreachableStates.includes(skyloftMetadata?.clusterState ?? '');

const supportFields = { rollingIndexCreation: 'rollingIndexes', globalWrites: 'globalWrites' } as const;

/** What only some clusters of the cloud service can do. */
export type ConnectionCapability = keyof typeof supportFields;

export const connectionSupports = ({ skyloftMetadata }: ConnectionInfo, capability: ConnectionCapability): boolean =>
	Boolean(skyloftMetadata?.supports?.[supportFields[capability]]);

const consoleOrigin = `https://cloud.${makerDomain}`;

/** The page of the cloud service that draws charts of a cluster, a database or a collection. */
export function buildVisualizeUrl({ projectId, clusterName = '' }: SkyloftMetadata, namespace = ''): string {
	const { database, collection } = new Namespace(namespace);
	const query = new URLSearchParams({
		sourceType: 'cluster',
		name: clusterName,
		...(database && { database }),
		...(collection && { collection }),
	});
	return `${consoleOrigin}/plotwell/${projectId}?${query}`;
}

/** The page of the cloud service that loads sample data into a cluster. */
export const buildSampleDataUrl = ({ projectId, clusterName = '' }: SkyloftMetadata): string =>
	`${consoleOrigin}/v2/${projectId}#/addData/${encodeURIComponent(clusterName)}/load`;

/** The page of the cloud service that gives advice about a cluster's indexes and schemas. */
export function buildAdvisorUrl(metadata: SkyloftMetadata): string {
	const { projectId, metricsType = '', metricsId = '', clusterName = '' } = metadata;
	const isServerless = metricsType === 'serverless' || metricsType === 'flex';
	const route = isServerless
		? [metricsType, 'advisor', clusterName, 'createIndexes']
		: ['metrics', metricsType, metricsId, 'advisor'];
	return `${consoleOrigin}/v2/${projectId}#/${route.map(encodeURIComponent).join('/')}`;
}

/** The page of the cloud service that has the search indexes of a collection. */
export function buildSearchIndexesUrl({ projectId, clusterName = '' }: SkyloftMetadata, namespace: string): string {
	const { database, collection } = new Namespace(namespace);
	const query = new URLSearchParams({ database, collectionName: collection });
	const route = `#/clusters/skyloftSearch/${encodeURIComponent(clusterName)}`;
	return `${consoleOrigin}/v2/${projectId}${route}${database && collection ? `?${query}` : ''}`;
}

/** The page of the cloud service that says which zone of a cluster a location belongs to. */
export const buildClusterConfigurationUrl = ({ projectId, clusterName = '' }: SkyloftMetadata): string =>
	`${consoleOrigin}/v2/${projectId}#/clusters/edit/${encodeURIComponent(clusterName)}`;

/** A list of all locations that the cloud service knows. */
export const locationCodesUrl = `${consoleOrigin}/static/skyloft/country_iso_codes.txt`;
