import { makerPage } from '@gannet/gannet-build-settings';

/** Pages about sharding, and about clusters with shards in several parts of the world. */
export const docs = {
	shardKeys: makerPage('/docs/manual/core/sharding-shard-key/'),
	choosingShardKey: makerPage('/docs/manual/core/sharding-shard-key/#choosing-a-shard-key'),
	zoneShardKey: makerPage('/docs/manual/core/zone-sharding/#shard-key'),
	globalClusters: makerPage('/docs/skyloft/global-clusters/'),
	advancedShardKey: makerPage('/docs/skyloft/global-clusters/#advanced-shard-key-configuration'),
};
