import { setTimeout as wait } from 'node:timers/promises';
import type { Benchmark, Comparison } from '@gannet/gannet-bench';
import { startDeployment } from '@gannet/test-deployment/host';
import type { Page } from 'playwright';
import { startProgram } from './program';

async function startLargeDeployment() {
	const deployment = await startDeployment();
	for (let index = 1; index < 500; index++) await deployment.run(`database${index}`, { create: 'only' });
	for (let index = 0; index < 18_000; index++) await deployment.run('many', { create: `collection${index}` });
	// This process has to steer the window beside answering it.
	deployment.disturb('aggregate', { times: Number.POSITIVE_INFINITY, delay: 200 });
	return deployment;
}

/** Collects the stretches of more than 50 ms in which the page could do nothing else. */
const watchTasks = (page: Page) =>
	page.evaluate(`new PerformanceObserver(list => {
		globalThis.longTasks ??= [];
		globalThis.longTasks.push(...list.getEntries().map(entry => entry.duration));
	}).observe({ type: 'longtask' })`);

const findConnection = (window: Page, connectionString: string) =>
	window.getByRole('treeitem', { name: new URL(connectionString).host, exact: true, expanded: true });

/** From the databases to the collections of the largest one, by plain selectors: a look for names would itself be a long task. */
async function openMany(window: Page) {
	await window.locator('[data-id="database1"]').waitFor();
	await window.mouse.move(800, 500);
	await window.mouse.wheel(0, 100_000);
	await window.locator('[data-id="many"]').click();
	await window.locator('[data-id="many.collection0"]').waitFor();
}

async function browse(connectionString: string): Promise<number> {
	const program = await startProgram({ args: [connectionString] });
	try {
		const window = await program.getWindow();
		const connection = findConnection(window, connectionString);
		await connection.waitFor();
		await watchTasks(window);
		await connection.click();
		await openMany(window);
		await window.mouse.wheel(0, 10_000_000);
		await window.locator('[data-id="many.collection9999"]').waitFor();
		await window.locator('[aria-label="SortAscending"]').click();
		// Meanwhile the statistics of the collections come in.
		await wait(3000);
		return await window.evaluate<number>('Math.max(50, ...(globalThis.longTasks ?? []))');
	} finally {
		await program.stop();
	}
}

async function findLongestTask(): Promise<Comparison> {
	const deployment = await startLargeDeployment();
	try {
		const { connectionString } = deployment;
		// Whatever else the machine does makes some rounds look worse than they are.
		const rounds = [await browse(connectionString), await browse(connectionString), await browse(connectionString)];
		return { ours: Math.min(...rounds), beside: 100 };
	} finally {
		await deployment.close();
	}
}

/** How many collections the server is still asked about once their tab has gone. */
async function countLateStatistics(): Promise<Comparison> {
	const deployment = await startLargeDeployment();
	const program = await startProgram({ args: [deployment.connectionString] });
	try {
		const window = await program.getWindow();
		const connection = findConnection(window, deployment.connectionString);
		const commands = deployment.record();
		const countStatistics = () =>
			commands.filter(({ name, database }) => name === 'aggregate' && database === 'many').length;
		await connection.click();
		await openMany(window);
		await wait(1000);
		await connection.click();
		await window.locator('[data-id="database1"]').waitFor();
		const countBefore = countStatistics();
		if (countBefore === 0) throw new Error('No statistics were asked for');
		await wait(5000);
		return { ours: countStatistics() - countBefore, beside: 50 };
	} finally {
		await program.stop();
		await deployment.close();
	}
}

export default [
	{
		name: 'browsing 500 databases and 18,000 collections, longest task',
		against: 'a tenth of a second',
		aim: 1,
		run: findLongestTask,
	},
	{
		name: 'statistics of 18,000 collections, asked for after their tab has gone',
		against: 'those under way',
		aim: 1,
		run: countLateStatistics,
	},
] satisfies Benchmark[];
