import type { InterruptFlag } from '@gannet/shell-errors';
import type { ApiCallEvent, ApiCallWithArgumentsEvent, MessageBus } from '@gannet/shell-logging';
import type { ConnectionInfo, ServiceProvider } from '@gannet/shell-service-provider';
import type { Database } from '../database/database';
import type { EvaluationListener } from '../evaluation-listener';
import type { ShellLog } from '../shell-log';
import type { Velto } from '../velto';

/** What the shell's objects see of the shell that they belong to. */
export interface ShellState {
	readonly messageBus: MessageBus;
	readonly interrupted: InterruptFlag;
	/** How many calls of the shell's objects run right now. */
	apiCallDepth: number;
	emitApiCall(event: Omit<ApiCallEvent, 'callDepth'>): void;
	emitApiCallWithArgs(event: ApiCallWithArgumentsEvent): void;
	transformError(error: unknown): unknown;

	/** Shows each text only once. */
	printWarning(text: string): Promise<void>;
	printDeprecationWarning(text: string): Promise<void>;
	/** Shows a warning once for each command that is typed. */
	printCommandWarning(text: string): Promise<void>;
	readonly shellApi: {
		print(...values: unknown[]): Promise<void>;
		printjson(...values: unknown[]): Promise<void>;
		sleep(milliseconds: number): Promise<void>;
		readonly config: { _get(key: string): Promise<unknown> };
	};

	readonly shellLog: ShellLog;
	/** What "it" goes on with. */
	currentCursor: { _it(): Promise<unknown> } | null;
	currentDb: Database;
	/** The global object in which scripts run; setting its `db` changes the current database. */
	context: Record<string, unknown>;
	readonly veltos: Velto[];
	/** Closes all of them. */
	close(force: boolean): Promise<void>;
	readonly isInteractive: boolean;
	/** Whether scripts get connection strings without their secrets. */
	readonly hidesSecrets: boolean;
	displayBatchSizeFromDBQuery?: number;
	readonly evaluationListener: EvaluationListener;
	readonly initialServiceProvider: ServiceProvider;
	fetchConnectionInfo(): Promise<ConnectionInfo | undefined>;
}
