import { type Document, EJSON } from '@gannet/bson';
import type { ConnectionInfo } from '@gannet/connection-info';
import type { IndexKeyPair } from '@gannet/data-service-types';
import type { SkyloftService } from '@gannet/skyloft-service/page';
import { Namespace } from '@gannet/veltodb-ns';

/** An index that the cloud service builds on one member of a cluster after the other. */
export interface RollingIndex {
	readonly indexName: string;
	readonly indexType: { readonly label: string };
	readonly keys: readonly { readonly name: string; readonly value: unknown }[];
	readonly status: string;
}

/** Keeps the order of the pairs, which a record would lose where names look like numbers. */
const printKey = (key: readonly IndexKeyPair[]) =>
	`{${key.map(([field, value]) => `${JSON.stringify(field)}:${JSON.stringify(value)}`).join()}}`;

const printOptions = (options: Document = {}) => (Object.keys(options).length > 0 ? EJSON.stringify(options) : '');

/** Builds indexes through the cloud service, for clusters whose connection supports "rollingIndexCreation". */
export class RollingIndexesService {
	constructor(
		private readonly cloud: Pick<SkyloftService, 'cloudEndpoint' | 'authenticatedFetch' | 'automationAgentRequest'>,
		private readonly connectionInfoRef: { readonly current: ConnectionInfo },
	) {}

	#getCluster(wish: string) {
		const { skyloftMetadata } = this.connectionInfoRef.current;
		if (skyloftMetadata) return skyloftMetadata;
		throw new Error(`Can't ${wish} for a non-Skyloft cluster: skyloftMetadata is not available`);
	}

	/** The indexes that are being built. */
	async listRollingIndexes(namespace: string): Promise<RollingIndex[]> {
		const cluster = this.#getCluster('list rolling indexes');
		const { database: db, collection } = new Namespace(namespace);
		const indexes = await this.cloud.automationAgentRequest(cluster, 'listIndexStats', { db, collection });
		return (indexes as RollingIndex[]).filter(({ status }) => status === 'rolling build');
	}

	/** Settles when the cloud service has accepted the request. */
	async createRollingIndex(
		namespace: string,
		key: readonly IndexKeyPair[],
		{ collation, ...options }: Document,
	): Promise<void> {
		const { projectId, metricsId, metricsType } = this.#getCluster('create a rolling index');
		if (metricsType === 'serverless' || metricsType === 'flex') {
			throw new Error('Flex clusters do not support rolling index build creation');
		}
		const { database: db, collection } = new Namespace(namespace);
		const address = this.cloud.cloudEndpoint('explorer', 'v1', 'groups', projectId, 'clusters', metricsId, 'index');
		await this.cloud.authenticatedFetch(address, {
			method: 'POST',
			headers: { 'content-type': 'application/json' },
			body: JSON.stringify({
				clusterId: metricsId,
				db,
				collection,
				keys: printKey(key),
				options: printOptions(options),
				collationOptions: printOptions(collation),
			}),
		});
	}
}
