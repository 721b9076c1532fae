import type { Document } from '@gannet/bson';
import type { IndexKeyPair } from '@gannet/data-service-types';

/** An index that the cloud service builds on one member of a cluster after the other. */
export interface RollingIndex {
	readonly indexName: string;
	readonly indexType: { readonly label: string };
	readonly keys: readonly { readonly name: string; readonly value: unknown }[];
}

/** Builds indexes through the cloud service, for clusters whose connection supports "rollingIndexCreation". */
export interface RollingIndexesService {
	/** Those that are being built. */
	listRollingIndexes(namespace: string): Promise<RollingIndex[]>;
	/** Settles when the cloud service has accepted the request. */
	createRollingIndex(namespace: string, key: readonly IndexKeyPair[], options: Document): Promise<void>;
}
