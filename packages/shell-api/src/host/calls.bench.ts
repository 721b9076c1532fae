/*
 * Three measurements of a shell, each giving its time as `ours` next to a yardstick as `beside`.
 * `withShell` starts a deployment and a shell for one run and closes both afterwards, so neither
 * the documents inserted nor the methods replaced in one run reach the next.
 */
import { type Benchmark, compare } from '@gannet/gannet-bench';
import { startDeployment } from '@gannet/test-deployment/host';
import { startShell, type TestShell } from './test-shell';

async function withShell<T>(use: (shell: TestShell) => Promise<T>): Promise<T> {
	const deployment = await startDeployment();
	const shell = await startShell(deployment);
	try {
		return await use(shell);
	} finally {
		await shell.close();
		await deployment.close();
	}
}

const calls = 10_000;

export default [
	{
		name: 'shell: what goes on around a call (µs)',
		against: '20 µs',
		aim: 1,
		run: () =>
			withShell(async ({ context }) => {
				const cursor = await context.db.crew.find();
				const unwrapped = { closed: false, hasNext: async () => true };
				// The inner cursor becomes a stub that answers at once, so the loop times what the
				// shell adds and no server work.
				Object.defineProperty(cursor, '_cursor', { value: unwrapped });
				const { ours, beside } = await compare(
					async () => {
						for (let call = 0; call < calls; call++) await cursor.hasNext();
					},
					async () => {
						for (let call = 0; call < calls; call++) await unwrapped.hasNext();
					},
				);
				// The bare loop is taken off and the rest shared out: 50 ms more over 10,000 calls
				// are 5 µs for one.
				return { ours: ((ours - beside) * 1000) / calls, beside: 20 };
			}),
	},
	{
		name: 'shell: toArray of 100,000 documents (ms)',
		against: 'the driver',
		aim: 1.1,
		run: () =>
			withShell(async ({ context, state }) => {
				const documents = Array.from({ length: 100_000 }, (_, _id) => ({ _id, name: `sailor ${_id}`, rank: _id % 5 }));
				await context.db.crew.insertMany(documents);
				const { initialServiceProvider: provider } = state;
				return compare(
					async () => (await context.db.crew.find({})).toArray(),
					() => provider.find('test', 'crew', {}).toArray(),
					9,
				);
			}),
	},
	{
		name: 'shell: names for completion while the server hangs (ms)',
		against: '200 ms',
		aim: 1.1, // timers are a little late
		run: () =>
			withShell(async ({ state }) => {
				const provider = state.initialServiceProvider;
				// This promise never settles, so the names can only come back once the shell stops
				// waiting by itself.
				provider.listCollections = () => new Promise(() => {});
				const start = performance.now();
				await state.getAutocompleteParameters().getCollectionCompletionsForCurrentDb('');
				return { ours: performance.now() - start, beside: 200 };
			}),
	},
] satisfies Benchmark[];
