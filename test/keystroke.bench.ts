import type { Benchmark, Comparison } from '@gannet/gannet-bench';
import { startDemoDeployment } from '@gannet/test-deployment/host';
import type { CDPSession } from 'playwright';
import { startProgram } from './program';

const letters = 10;

/** Milliseconds in which the page's thread has worked. Those in which the machine did something else don't count. */
async function getWorkTime(session: CDPSession): Promise<number> {
	const { metrics } = await session.send('Performance.getMetrics');
	const work = metrics.find(({ name }) => name === 'TaskDuration');
	if (!work) throw new Error('The browser does not tell how long it has worked');
	return work.value * 1000;
}

/** Types into a filter above a page of documents: with the completion and the painting that this brings. */
async function measureKeystroke(): Promise<Comparison> {
	const deployment = await startDemoDeployment();
	const program = await startProgram({ args: [deployment.connectionString] });
	try {
		const window = await program.getWindow();
		await window.getByRole('button', { name: new URL(deployment.connectionString).host, exact: true }).click();
		for (const name of ['shop', 'orders']) await window.getByRole('gridcell', { name, exact: true }).click();
		await window.getByText('of 5000').waitFor();
		const filter = window.getByRole('textbox', { name: 'Filter' });
		await filter.click();
		await filter.getByText('{}').waitFor();
		await window.keyboard.type("'shipping.country': { $in: ['DE', 'FR', 'IT'] }, status: '", { delay: 20 });

		const session = await window.context().newCDPSession(window);
		await session.send('Performance.enable', { timeDomain: 'threadTicks' });
		const typeLetters = async () => {
			const start = await getWorkTime(session);
			await window.keyboard.type('a'.repeat(letters), { delay: 50 });
			return ((await getWorkTime(session)) - start) / letters;
		};
		// What else runs on the machine slows some of them down.
		const rounds: number[] = [];
		while (rounds.length < 6) rounds.push(await typeLetters());
		await filter.getByText('a'.repeat(6 * letters)).waitFor();
		return { ours: Math.min(...rounds), beside: 1000 / 60 };
	} finally {
		await program.stop();
		await deployment.close();
	}
}

export default [
	{ name: 'a keystroke in the filter', against: 'a frame', aim: 1, run: measureKeystroke },
] satisfies Benchmark[];
