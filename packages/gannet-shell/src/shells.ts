import { serviceName } from '@gannet/ferrule-ipc';
import type { EvaluationOptions, RuntimeResult, ShellListener } from '@gannet/shell-runtime';

/** The running shells of a window, by the ids that the page gives them. */
export interface Shells {
	/**
	 * Opens a shell on the connection of a data service, in the given database or that of the connection string. The call lasts
	 * as long as the shell: until the signal aborts.
	 */
	run(
		id: string,
		connection: { dataServiceId: number; connectionId: string; database?: string },
		listener: ShellListener,
		execution: { signal: AbortSignal },
	): Promise<void>;
	evaluate(id: string, code: string, options?: EvaluationOptions): Promise<RuntimeResult>;
	getCompletions(id: string, line: string): Promise<{ completion: string }[]>;
	getShellPrompt(id: string): Promise<string>;
	interrupt(id: string): Promise<boolean>;
}
export const shellsName = serviceName<Shells>('Shells');
