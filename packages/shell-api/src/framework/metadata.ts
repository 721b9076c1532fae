import type { AutocompleteParameters, AutocompletionContext } from '../completion-sources';

export const ServerVersions = Object.freeze({ earliest: '0.0.0', latest: '999.999.999' } as const);

export const Topologies = Object.freeze({
	ReplSet: 'ReplSet',
	Standalone: 'Standalone',
	Sharded: 'Sharded',
	LoadBalanced: 'LoadBalanced',
} as const);
export type Topology = keyof typeof Topologies;

export const ALL_SERVER_VERSIONS: [string, string] = [ServerVersions.earliest, ServerVersions.latest];
/** For what has come with a version of the server. */
export const since = (version: string): [string, string] => [version, ServerVersions.latest];
export const ALL_API_VERSIONS: [number, number] = [0, Number.POSITIVE_INFINITY];
export const ALL_TOPOLOGIES: Topology[] = ['ReplSet', 'Sharded', 'LoadBalanced', 'Standalone'];
export const ALL_PLATFORMS = ['Gannet', 'Browser', 'CLI'];
export const ADMIN_DB = 'admin';

/** Gives what can stand for the last of the words typed, of which the first is the command. */
type CommandCompleter<Sources> = (sources: Sources, words: string[]) => Promise<string[] | undefined>;

/** What completion and help know of a method. None of it keeps the method from being called. */
export interface MethodSignature {
	type: 'function';
	/** The first and the last version of the server that has what the method needs. */
	serverVersions: [string, string];
	/** The same for versions of the stable API; 0 to 0 for what isn't part of it. */
	apiVersions: [number, number];
	topologies: Topology[];
	/** The name of the class of what the method gives. */
	returnType: string | { type: 'unknown'; attributes: Record<string, never> };
	/** Scripts needn't wait for the result themselves. */
	returnsPromise: boolean;
	deprecated: boolean;
	platforms: string[];
	/** Can be called as in "use test". */
	isDirectShellCommand: boolean;
	/** Such a command gets all that follows its name as one text. */
	acceptsRawInput: boolean;
	shellCommandCompleter?: CommandCompleter<AutocompleteParameters>;
	newShellCommandCompleter?: CommandCompleter<AutocompletionContext>;
	/** Stands only with methods that another class declares. */
	inherited?: true;
}

export interface ClassSignature {
	type: string;
	returnsPromise: boolean;
	deprecated: boolean;
	attributes: Record<string, MethodSignature>;
}
