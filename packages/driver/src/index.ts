export * from './error-codes';
export * from './errors';
export * from './read-preference';
export * from './topology-constants';
