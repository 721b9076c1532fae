import type { EvaluationListener, ShellResult } from '@gannet/shell-api';
import type { Runtime } from '@gannet/shell-runtime';
import type { Shells } from '..';

export interface ShellRuntime extends Runtime {
	terminate(): void;
}

const runtimes = new Map<string, ShellRuntime>();

/** A running shell of the window. */
export const getShellRuntime = (id: string | null): ShellRuntime | undefined => runtimes.get(id ?? '');

/** Opens a shell in the window's host. */
export function openShellRuntime(
	id: string,
	shells: Shells,
	connection: Parameters<Shells['run']>[1],
	onWritten: (names: string[]) => void,
): void {
	const end = new AbortController();
	let listener: EvaluationListener | null = null;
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
			onWritten,
		},
		{ signal: end.signal },
	);
	run.catch(() => {}); // its calls fail as well
	runtimes.set(id, {
		evaluate: (code, options) => shells.evaluate(id, code, options),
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
