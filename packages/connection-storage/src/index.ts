export type * from './connection-storage';
export { autoConnectionId } from './connection-storage';
