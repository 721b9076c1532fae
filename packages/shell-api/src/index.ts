export type { ApiVersionInfo, AutocompleteParameters, AutocompletionContext } from './completion-sources';
export type { EvaluationListener } from './evaluation-listener';
export {
	type ClassSignature,
	type MethodSignature,
	ServerVersions,
	Topologies,
	type Topology,
} from './framework/metadata';
export type { ShellInstanceState } from './instance-state';
export type { ResultSource, ShellResult } from './shell-result';
