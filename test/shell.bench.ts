/*
 * Measures how long a script's calls take in the shell beside the bare driver's, and how soon a
 * prompt appears. For the first, the file forks itself: the child answers each message with the
 * time of one batch of calls, while the parent types the same batch into the shell's window. The
 * lowest time of each side counts. The child has to report that it is ready before the rounds
 * begin.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { fileURLToPath } from 'node:url';
import { VeltoClient } from '@gannet/driver/host';
import type { Benchmark, Comparison } from '@gannet/gannet-bench';
import { startDemoDeployment } from '@gannet/test-deployment/host';
import { connectionStep, measureFirstClicks } from './first-clicks';
import { startProgram } from './program';

const shellStep = {
	target: `//*[@data-testid='namespace-grid-controls']//button[contains(., 'Open VeltoDB shell')]`,
	answer: `//*[@data-testid='shell'][contains(., 'test')]`,
};

const calls = 10_000;

/** Runs in a process of its own, as a shell does: to reach a server in the same process costs much less. */
async function findByDriver(connectionString: string) {
	// Connecting comes before the first measurement, so no batch pays for it.
	const orders = (await new VeltoClient(connectionString).connect()).db('shop').collection('orders');
	process.on('message', async () => {
		const start = performance.now();
		for (let call = 0; call < calls; call++) await orders.findOne();
		process.send?.(performance.now() - start);
	});
	// Sent only when the listener is in place, so no request for a batch gets lost.
	process.send?.('ready');
}

/** What a script's calls cost beside the same ones of the driver alone. */
async function findBesideDriver(): Promise<Comparison> {
	const deployment = await startDemoDeployment();
	const driver = fork(fileURLToPath(import.meta.url), ['driver', deployment.connectionString]);
	// Takes `ready` off the channel, so that the messages awaited later are times.
	await once(driver, 'message');
	const program = await startProgram({ args: [deployment.connectionString] });
	// Whatever else the machine does makes some rounds look worse than they are.
	const best = { ours: Number.POSITIVE_INFINITY, beside: Number.POSITIVE_INFINITY };
	try {
		const window = await program.getWindow();
		const { host } = new URL(deployment.connectionString);
		await window.getByRole('treeitem', { name: host, exact: true, expanded: true }).click();
		await window.getByTestId('namespace-grid-controls').getByRole('button', { name: 'Open VeltoDB shell' }).click();
		const input = window.getByRole('textbox', { name: 'Shell input' });
		for (let round = 1; round <= 4; round++) {
			await input.focus();
			// `var` may be declared again in each round. An answer such as `round 2: 3100` is
			// found by its round, so the one of round 1 can't be taken for it, and its last word
			// gives 3100.
			await window.keyboard.insertText(
				`var orders = db.getSiblingDB('shop').orders, start = Date.now(); for (let i = 0; i < ${calls}; i++) orders.findOne(); 'round ${round}: ' + (Date.now() - start)`,
			);
			await window.keyboard.press('Enter');
			const answer = window.getByTestId('shell').getByText(new RegExp(`^round ${round}: \\d+$`));
			best.ours = Math.min(best.ours, Number((await answer.textContent({ timeout: 60_000 }))?.split(' ').at(-1)));
			// Sent after the shell has answered, so the two batches don't overlap.
			driver.send('again');
			const [time] = await once(driver, 'message');
			best.beside = Math.min(best.beside, time);
		}
	} finally {
		await program.stop();
		driver.kill();
		await deployment.close();
	}
	return best;
}

// The forked copy gets this argument, and its message listener keeps it alive until the parent
// kills it.
if (process.argv[2] === 'driver') await findByDriver(process.argv[3] as string);

export default [
	{ name: `shell: ${calls} calls of findOne`, against: 'the driver', aim: 1.6, run: findBesideDriver },
	{
		name: "a shell's prompt",
		against: '1.5 s',
		aim: 1,
		async run() {
			const [, prompt] = await measureFirstClicks([connectionStep, shellStep]);
			return { ours: prompt as number, beside: 1500 };
		},
	},
] satisfies Benchmark[];
