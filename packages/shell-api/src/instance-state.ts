import type { ErrorPlugin, InterruptFlag } from '@gannet/shell-errors';
import type { MessageBus } from '@gannet/shell-logging';
import type { ConnectionInfo, ServiceProvider } from '@gannet/shell-service-provider';
import type { ApiVersionInfo, AutocompleteParameters, AutocompletionContext } from './completion-sources';
import type { EvaluationListener } from './evaluation-listener';

/** The state of one running shell. */
export declare class ShellInstanceState {
	/** Only `nodb` counts: such a shell starts without a connection. */
	constructor(initialServiceProvider: ServiceProvider, messageBus?: MessageBus, cliOptions?: { nodb?: boolean });

	readonly messageBus: MessageBus;
	readonly initialServiceProvider: ServiceProvider;
	readonly interrupted: InterruptFlag;
	/** The functions that scripts call by name alone; those with `isDirectShellCommand` can be called as in "use test". */
	readonly shellApi: object;
	context: Record<string, unknown>;
	evaluationListener: EvaluationListener;
	isInteractive: boolean;

	/** Puts everything that scripts can name into the global object in which they run. */
	setCtx(context: object): void;
	setEvaluationListener(listener: EvaluationListener): void;
	registerPlugin(plugin: ErrorPlugin): void;
	/** What a script gets to see in place of an error; anything else comes back as it is. */
	transformError(error: unknown): unknown;
	printWarning(text: string): Promise<void>;

	/** Stops whatever runs. Until execution is resumed every call fails. */
	onInterruptExecution(): Promise<boolean>;
	onResumeExecution(): Promise<boolean>;
	close(force: boolean): Promise<void>;

	fetchConnectionInfo(): Promise<ConnectionInfo | undefined>;
	cachedConnectionInfo(): ConnectionInfo | undefined;
	apiVersionInfo(): ApiVersionInfo | undefined;
	getDefaultPrompt(): Promise<string>;
	getAutocompleteParameters(): AutocompleteParameters;
	getAutocompletionContext(): AutocompletionContext;
}
