import { serviceName } from '@gannet/ferrule-ipc';
import type { RidgelineConnectOptions } from '@gannet/ridgeline-connect/host';
import type { EvaluationOptions, RuntimeResult, ShellListener } from '..';

/** What a shell needs to open a connection of its own. */
export interface ShellConnection {
	url: string;
	options: RidgelineConnectOptions;
	/** Where the shell begins, if not in the database that the connection string names. */
	database: string | undefined;
}

/** What a shell tells whoever has started it. What it writes it names at once: it may end at any time. */
export interface ParentListener extends ShellListener {
	/** Records a usage event: from its own process, a shell can't. */
	onUsage(event: string, properties: Record<string, unknown>): void;
}

/** A shell in a worker thread. */
export interface ShellWorker {
	/** Opens the connection, before all other calls. Lasts as long as the shell, which calls the given functions until then. */
	run(connection: ShellConnection, listener: ParentListener, onOpen: () => void): Promise<never>;
	evaluate(code: string, options?: EvaluationOptions): Promise<RuntimeResult>;
	getCompletions(line: string): Promise<{ completion: string }[]>;
	getShellPrompt(): Promise<string>;
	/** Answers unless a script keeps the thread busy. All that was logged comes before the answer. */
	ping(): Promise<void>;
	/** Ends all evaluations, and what they have started on the server. */
	interrupt(): Promise<boolean>;
	/** The same for a shell that is about to end, and needs no connection afterwards. */
	leave(): Promise<void>;
}
export const shellWorkerName = serviceName<ShellWorker>('ShellWorker');
