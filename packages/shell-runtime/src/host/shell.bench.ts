/*
 * Times one short typed expression from the call of `evaluate` to its result. `WorkerRuntime` gets
 * a channel pair within this thread instead of a worker, with `serveShell` at the far end, so
 * messages, rewriting and evaluation count, but no switch of threads. The deployment starts before
 * the measurement and closes after it.
 */
import { runInThisContext } from 'node:vm';
import { connect, createChannelPair } from '@gannet/ferrule-ipc';
import { type Benchmark, compare } from '@gannet/gannet-bench';
import { startDeployment } from '@gannet/test-deployment/host';
import { serveShell } from './serve-shell';
import { WorkerRuntime } from './worker-runtime';

/** Everything that a line costs beside its own work: rewriting, evaluation, and the way there and back. */
async function measureLine() {
	const deployment = await startDeployment();
	const runtime = new WorkerRuntime({
		startThread() {
			const { ends, close } = createChannelPair();
			serveShell(connect(ends[1]), {
				sloppyEval: code => runInThisContext(code),
				getContextObject: () => globalThis,
			});
			return { channel: ends[0], terminateExecution: async () => {}, terminate: close };
		},
		getConnection: async () => ({ url: deployment.connectionString, options: {} as never, database: undefined }),
		listener: { onPrint() {}, onPrompt: () => '', onClearCommand() {}, onWritten() {}, onDatabaseChange() {} },
		onUsage() {},
		onLogLine() {},
	});
	try {
		const { ours } = await compare(
			() => runtime.evaluate('[1, 2, 3].map(x => x * 2).length', { isTyped: true }),
			() => {},
			50,
		);
		// The second function given to `compare` does nothing, so `beside` is the fixed 15 that
		// `against` names.
		return { ours, beside: 15 };
	} finally {
		runtime.terminate();
		await deployment.close();
	}
}

export default [
	{ name: 'a short line in the shell', against: '15 ms', aim: 1, run: measureLine },
] satisfies Benchmark[];
