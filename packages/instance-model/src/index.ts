export {
	CollectionCollection,
	type CollectionMetadata,
	CollectionModel,
	type CollectionProperty,
	getCollectionProperties,
} from './collection';
export { DatabaseCollection, DatabaseModel } from './database';
export { followModel } from './follow-model';
export { type InstanceValues, type RefreshOptions, VeltoDBInstance } from './instance';
export { type FetchOptions, fetchEach, type LoadStatus } from './loads';
export { ServerType, TopologyType } from './topology';
