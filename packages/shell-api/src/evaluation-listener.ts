import type { Document } from '@gannet/bson';
import type { ShellResult } from './shell-result';

/** How a shell reaches the program around it, which may leave out what it can't do. */
export interface EvaluationListener {
	onPrint?(values: ShellResult[], kind: 'print' | 'printjson'): Promise<void> | void;
	/** Asks the user, and gives what they type. */
	onPrompt?(question: string, kind: 'password'): Promise<string> | string;
	onClearCommand?(): Promise<void> | void;
	/** Hears which database is the current one from now on. */
	onDatabaseChange?(name: string): Promise<void> | void;
	/** Doesn't come back where the program can end. */
	onExit?(code?: number): Promise<never>;
	/** Finds a script for `load`. */
	onLoad?(filename: string): Promise<{ resolvedFilename: string; evaluate(): Promise<void> }>;
	/** Null or undefined stands for the setting's default. */
	getConfig?(key: string): Promise<unknown> | unknown;
	/** Gives "success" when the setting was changed. */
	setConfig?(key: string, value: unknown): Promise<string> | string;
	resetConfig?(key: string): Promise<string> | string;
	/** Says what is wrong with a value. */
	validateConfig?(key: string, value: unknown): Promise<string | null> | string | null;
	listConfigOptions?(): Promise<string[]> | string[] | undefined;
	/** Further options for the automatic encryption of a new connection. */
	getCryptLibraryOptions?(): Promise<Document> | Document;
	getLogPath?(): string | undefined;
}
