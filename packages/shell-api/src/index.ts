export { Collection } from './collection/collection';
export type { ApiVersionInfo, AutocompleteParameters, AutocompletionContext } from './completion-sources';
export { AggregationCursor, Cursor, RunCommandCursor } from './cursors';
export { Database } from './database/database';
export type { EvaluationListener } from './evaluation-listener';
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
export { ShellApi, VELTOSH_VERSION } from './shell-api';
export type { ResultSource, ShellResult } from './shell-result';
export {
	CliUserConfig,
	CliUserConfigValidator,
	ShellUserConfig,
	ShellUserConfigValidator,
	SnippetShellUserConfig,
	SnippetShellUserConfigValidator,
	TimingCategories,
	type TimingCategory,
} from './user-config';
export { Velto } from './velto';
