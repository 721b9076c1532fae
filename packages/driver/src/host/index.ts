export { Admin } from './admin';
export { loadAzureCredentials } from './auth/azure-key-vault';
export { AuthMechanism } from './auth/credentials';
export { GSSAPICanonicalizationValue } from './auth/gssapi';
export { VeltoClientAuthProviders } from './auth/providers';
export { type BSONOptions, pluckBSONSerializeOptions } from './bson-options';
export { BatchType } from './bulk/batch';
export {
	type BulkOperation,
	type FindOperators,
	OrderedBulkOperation,
	UnorderedBulkOperation,
} from './bulk/bulk-operation';
export type { BulkWriteResult } from './bulk/bulk-write-result';
export { CancellationToken } from './cancellation-token';
export { ChangeStream, ChangeStreamCursor } from './change-stream';
export { VeltoClient } from './client';
export { ClientEncryption } from './client-encryption';
export type { ClientOptions, ServerApi, VeltoClientOptions } from './client-options';
export { Collection } from './collection';
export {
	CommandFailedEvent,
	CommandStartedEvent,
	CommandSucceededEvent,
	SENSITIVE_COMMANDS,
} from './command-events';
export { ReadConcern, ReadConcernLevel, WriteConcern } from './concerns';
export { AbstractCursor, CURSOR_FLAGS } from './cursor/abstract-cursor';
export { AggregationCursor } from './cursor/aggregation-cursor';
export { ExplainableCursor } from './cursor/explainable-cursor';
export { FindCursor } from './cursor/find-cursor';
export { ListCollectionsCursor, ListIndexesCursor, RunCommandCursor } from './cursor/list-cursors';
export { Db } from './db';
export * from './event-names';
export * from './events';
export { ExplainVerbosity } from './explain';
export { GridFSBucket, GridFSBucketReadStream, GridFSBucketWriteStream } from './gridfs';
export type { DbOptions } from './inherit';
export { AutoEncryptionLoggerLevel, SeverityLevel, VeltoLoggableComponent } from './log-levels';
export { ProfilingLevel } from './operations/databases';
export { ReturnDocument } from './operations/find-and-modify';
export { makeDeleteStatement, makeUpdateStatement } from './operations/statements';
export { configureExplicitResourceManagement, configureResourceManagement } from './resource-management';
export { ClientSession, type ClientSessionOptions } from './session';
export { formatSort } from './sort';
export { CursorTimeoutMode } from './timeout-context';
export type { ServerDescription } from './topology/server-description';
export type { TopologyDescription } from './topology/topology-description';
export type { TransactionOptions } from './transaction';
export type * from './types';
export { Compressor } from './wire/compression';
