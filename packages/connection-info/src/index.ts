export { type ConnectionCapability, connectionSupports, isConnectable } from './cloud';
export type * from './connection-info';
export { getConnectionTitle } from './title';
