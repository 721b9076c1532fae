export { type CollectionMetadata, CollectionModel, type CollectionProperty } from './collection';
export { DatabaseModel } from './database';
export { followModel } from './follow-model';
export { type InstanceValues, type RefreshOptions, VeltoDBInstance } from './instance';
export { fetchEach, type LoadStatus } from './loads';
export { ServerType, TopologyType } from './topology';
