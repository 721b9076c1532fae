export { type ConnectionAttempt, createConnectionAttempt } from './connection-attempt';
export { type ConnectFunction, createDataServiceConnector } from './connector';
export { getConfiguredKMSProviders } from './kms-providers';
export { readOnlyMessage } from './refuse-writes';
