import { serviceName } from '@gannet/ferrule-ipc';
import type { RidgelineConnectOptions } from '@gannet/ridgeline-connect/host';
import type { EvaluationOptions, RuntimeResult, ShellListener } from '..';

/** What a shell needs to open a connection of its own. */
export interface ShellConnection {
	/** The id under which the user has saved it, for the usage statistics. */
	id: string;
	url: string;
	options: RidgelineConnectOptions;
	/** Where the shell begins, instead of the database that the connection string names. */
	database?: string;
}

/** What a shell tells whoever has started it. */
export interface ParentListener extends ShellListener {
	/** Names the database in which another shell would go on. */
	onDatabaseChange(name: string): void;
}

/** A shell in a worker thread. */
export interface ShellWorker {
	/** Comes first. The call lasts as long as the shell, so that its functions do, and fails when there is no connection. */
	run(connection: ShellConnection, listener: ParentListener, onOpen: () => void): Promise<never>;
	evaluate(code: string, options?: EvaluationOptions): Promise<RuntimeResult>;
	getCompletions(line: string): Promise<{ completion: string }[]>;
	getShellPrompt(): Promise<string>;
	/** Answers unless a script keeps the thread busy. All that was logged comes before the answer. */
	ping(): Promise<void>;
	/** Ends all evaluations, and what they have started on the server. */
	interrupt(): Promise<boolean>;
}
export const shellWorkerName = serviceName<ShellWorker>('ShellWorker');
