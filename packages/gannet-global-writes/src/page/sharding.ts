/** What decides on which shard of a cluster a document is kept. */
export interface ShardKey {
	/** In the order of the key. */
	readonly fields: readonly { readonly name: string; readonly type: 'RANGE' | 'HASHED' }[];
	readonly isUnique: boolean;
}

/** What the user chooses about the shard key of a collection. Its first field is always the location. */
export interface CreateShardKeyData {
	readonly customShardKey: string;
	readonly isShardKeyUnique: boolean;
	readonly isCustomShardKeyHashed: boolean;
	readonly presplitHashedZones: boolean;
	/** On each shard. */
	readonly numInitialChunks: number | null;
}

/** A collection whose documents the cloud service places by their location. */
export interface ManagedNamespace extends Partial<CreateShardKeyData> {
	readonly db: string;
	readonly collection: string;
}

/** A country or a part of one, and the zone of the cluster that its documents go to. */
export interface ShardZone {
	readonly zoneId: string;
	readonly country: string;
	readonly readableName: string;
	/** Of a country, or of a part of one such as "US-NY". */
	readonly isoCode: string;
	/** Of the country. */
	readonly typeOneIsoCode: string;
	readonly zoneName: string;
	readonly zoneLocations: readonly string[];
}
