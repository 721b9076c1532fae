export { Bulk, BulkFindOp } from './bulk';
export { ChangeStreamCursor } from './change-stream-cursor';
export { ClientEncryption } from './client-encryption';
export { Collection } from './collection/collection';
export type { ApiVersionInfo, AutocompleteParameters, AutocompletionContext } from './completion-sources';
export { AggregationCursor, Cursor, RunCommandCursor } from './cursors';
export { Database } from './database/database';
export { api } from './declarations';
export type { EvaluationListener } from './evaluation-listener';
export { Explainable, ExplainableCursor } from './explainable';
export { Help } from './framework/help';
export { getShellApiType } from './framework/markers';
export {
	type ClassSignature,
	type MethodSignature,
	ServerVersions,
	Topologies,
	type Topology,
} from './framework/metadata';
export { signatures } from './framework/register-class';
export { toShellResult } from './framework/to-shell-result';
export { ShellInstanceState } from './instance-state';
export { KeyVault } from './key-vault';
export { PlanCache } from './plan-cache';
export { ReplicaSet } from './replica-set';
export {
	BulkWriteResult,
	ClientBulkWriteResult,
	CommandResult,
	CursorIterationResult,
	DeleteResult,
	InsertManyResult,
	InsertOneResult,
	UpdateResult,
} from './results';
export { Session } from './session';
export { Shard } from './shard';
export { ShellApi, VELTOSH_VERSION } from './shell-api';
export { ShellLog } from './shell-log';
export type { ResultSource, ShellResult } from './shell-result';
export { StreamProcessor } from './stream-processor';
export { Streams } from './streams';
export {
	CliUserConfig,
	CliUserConfigValidator,
	ShellUserConfig,
	ShellUserConfigValidator,
	SnippetShellUserConfig,
	SnippetShellUserConfigValidator,
	TimingCategories,
} from './user-config';
export { Velto } from './velto';
