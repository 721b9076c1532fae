import type { FailedWrite } from '@gannet/driver';
import { LostCallError } from '@gannet/ferrule-ipc';
import type { EvaluationListener, ShellResult } from '@gannet/shell-api';
import type { Runtime, ShellListener } from '@gannet/shell-runtime';
import type { Shells } from '..';

interface ShellRuntime extends Runtime {
	terminate(): void;
	/** Whether something that the user has typed is being evaluated. */
	isRunning(): boolean;
}

const runtimes = new Map<string, ShellRuntime>();

/** A running shell of the window. */
export const getShellRuntime = (id: string | null): ShellRuntime | undefined => runtimes.get(id ?? '');

/** Opens a shell in the window's host. */
export function openShellRuntime(
	id: string,
	shells: Shells,
	connection: Parameters<Shells['run']>[1],
	/** Asked before each evaluation. */
	hidesSecrets: () => boolean,
	followers: Pick<ShellListener, 'onWritten' | 'onDatabaseChange'>,
): void {
	const end = new AbortController();
	let listener: EvaluationListener | null = null;
	let running = 0;
	const run = shells.run(
		id,
		connection,
		{
			onPrint: async values => void (await listener?.onPrint?.(values as ShellResult[], 'print')),
			async onPrompt(question, kind) {
				if (!listener?.onPrompt) throw new Error('There is nobody to ask');
				return listener.onPrompt(question, kind);
			},
			onClearCommand: async () => void (await listener?.onClearCommand?.()),
			...followers,
		},
		{ signal: end.signal },
	);
	run.catch(() => {}); // its calls fail as well
	runtimes.set(id, {
		async evaluate(code, options) {
			const step = options?.isTyped ? 1 : 0;
			running += step;
			try {
				return await shells.evaluate(id, code, { ...options, hidesSecrets: hidesSecrets() });
			} catch (error) {
				// Any command may have written before the window's host was gone.
				if (error instanceof LostCallError) (error as FailedWrite).effect = 'unsure';
				throw error;
			} finally {
				running -= step;
			}
		},
		isRunning: () => running > 0,
		getCompletions: line => shells.getCompletions(id, line),
		getShellPrompt: () => shells.getShellPrompt(id),
		interrupt: () => shells.interrupt(id),
		setEvaluationListener(next) {
			const previous = listener;
			listener = next;
			return previous;
		},
		terminate() {
			runtimes.delete(id);
			end.abort();
		},
	});
}
