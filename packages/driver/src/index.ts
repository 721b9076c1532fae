export * as BSON from '@gannet/bson';
export { kDecorateResult } from '@gannet/bson';
export * from './error-codes';
export * from './errors';
export * from './read-preference';
export * from './topology-constants';
export * from './write-effect';
