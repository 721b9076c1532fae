import type { CollectionTabEvents } from '@gannet/collection-tab-contracts';
import { createFeatureStore } from '@gannet/gannet-app-registry/page';

export type FromQuery = CollectionTabEvents['generate-aggregation-from-query'][0];

/** Keeps what the query bar has generated until this sub-tab is loaded and takes it. */
export const handOverStore = createFeatureStore<
	{ readonly generated?: FromQuery },
	object,
	{ type: 'gannet-aggregations/GeneratedFromQuery'; generated?: FromQuery }
>((_state, { generated }) => ({ generated }));
