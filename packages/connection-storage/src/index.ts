export type * from './connection-storage';
