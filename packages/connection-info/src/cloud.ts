import type { ConnectionInfo } from './connection-info';

const unreachableStates = ['DELETED', 'DELETING', 'CREATING', 'PAUSED'];

/** Whether a connection can be opened: a cluster of the cloud service may be paused or gone. */
export const isConnectable = ({ skyloftMetadata }: ConnectionInfo): boolean =>
	!unreachableStates.includes(skyloftMetadata?.clusterState ?? '');

const supportFields = { rollingIndexCreation: 'rollingIndexes', globalWrites: 'globalWrites' } as const;

/** What only some clusters of the cloud service can do. */
export type ConnectionCapability = keyof typeof supportFields;

export const connectionSupports = ({ skyloftMetadata }: ConnectionInfo, capability: ConnectionCapability): boolean =>
	Boolean(skyloftMetadata?.supports?.[supportFields[capability]]);
