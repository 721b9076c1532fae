import type { Page } from 'playwright';

/** Gives what tells the milliseconds in which the page's thread has worked. Those in which the machine did something else don't count. */
export async function startWorkClock(window: Page): Promise<() => Promise<number>> {
	const session = await window.context().newCDPSession(window);
	await session.send('Performance.enable', { timeDomain: 'threadTicks' });
	return async () => {
		const { metrics } = await session.send('Performance.getMetrics');
		const work = metrics.find(({ name }) => name === 'TaskDuration');
		if (!work) throw new Error('The browser does not tell how long it has worked');
		return work.value * 1000;
	};
}
