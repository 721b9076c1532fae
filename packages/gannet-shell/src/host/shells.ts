/*
 * Runs shells for the page, each for as long as its call of run lasts. run puts a runtime into the
 * map and waits for the signal; the other methods find that runtime by the shell's id and pass the
 * call on. When the host closes, whatever is still in the map is terminated.
 */
import { onHostClose } from '@gannet/desktop-runtime/host';
import { windowEndpoint } from '@gannet/ferrule-ipc';
import { track } from '@gannet/gannet-telemetry';
import { startShellProcess, WorkerRuntime } from '@gannet/shell-runtime/host';
import type { DataServices } from '@gannet/veltodb-data-service/host';
import type { Shells } from '../shells';

/** Each shell has a process, which runs the given script. */
export function createShells(dataServices: DataServices, script: string): Shells {
	const runtimes = new Map<string, WorkerRuntime>();
	const get = (id: string) => {
		const runtime = runtimes.get(id);
		if (!runtime) throw new Error('The shell has ended');
		return runtime;
	};
	onHostClose(() => Promise.all(Array.from(runtimes.values(), runtime => runtime.terminate())));
	return {
		async run(id, { dataServiceId, connectionId, database }, listener, { signal }) {
			const runtime = new WorkerRuntime({
				startThread: () => startShellProcess(script),
				async getConnection() {
					// Asked for when the runtime wants a connection, so a connection closed in the
					// meantime shows as an error here.
					const connection = await dataServices.get(dataServiceId).getVeltoClientConnectionOptions();
					if (!connection) throw new Error('The connection is closed');
					return { ...connection, database };
				},
				listener,
				onUsage: (event, properties) => track(event, properties, { id: connectionId }),
				onLogLine: line => windowEndpoint?.send('gannet:log', { line }),
			});
			runtimes.set(id, runtime);
			await new Promise<void>(resolve => {
				// A signal that is already aborted sends no more events, so waiting for one would
				// never end.
				if (signal.aborted) resolve();
				else signal.addEventListener('abort', () => resolve());
			});
			// The entry stays until the process has ended. run itself returns without waiting for
			// that.
			void runtime.terminate().then(() => runtimes.delete(id));
		},
		// Being async, these methods turn the error for an ended shell into a rejected promise.
		evaluate: async (id, code, options) => get(id).evaluate(code, options),
		getCompletions: async (id, line) => get(id).getCompletions(line),
		getShellPrompt: async id => get(id).getShellPrompt(),
		interrupt: async id => get(id).interrupt(),
	};
}
