/*
 * Measures how long the table view takes from the click on its button to its first cell, once the
 * list of documents is drawn. Each run draws a window of its own over a fake data service and
 * takes it away again. The time is returned beside a fixed 300.
 */
import { FakeDataService } from '@gannet/data-service-types';
import type { Benchmark } from '@gannet/gannet-bench';
import { TestWindow } from '@gannet/gannet-collection/test-window';
import { QueryBarPlugin } from '@gannet/gannet-query-bar/page';
import { createRoot } from 'react-dom/client';
import { DocumentsTab } from '..';

/**
 * Looks once per animation frame and has no time limit: a selector that never matches keeps the
 * run waiting.
 */
async function find(selector: string): Promise<HTMLElement> {
	for (;;) {
		const element = document.querySelector<HTMLElement>(selector);
		if (element) return element;
		await new Promise(requestAnimationFrame);
	}
}

/** Milliseconds from the click on the table's button to its first cell. Its code isn't loaded before. */
async function openFirstTable(): Promise<number> {
	const dataService = new FakeDataService({ shop: { orders: {} }, config: { collections: {} } });
	dataService.answers.find = async ns => (ns === 'shop.orders' ? [{ _id: 1 }] : []);
	dataService.answers.aggregate = async () => [{ count: 1 }];
	const place = document.body.appendChild(document.createElement('div'));
	const root = createRoot(place);
	root.render(
		<TestWindow
			collectionTabs={{ queryBar: QueryBarPlugin, tabs: [DocumentsTab] }}
			tabs={[{ type: 'Collection', connectionId: 'a', namespace: 'shop.orders' }]}
			dataService={dataService}
		/>,
	);
	// The window's own start has to be over before the clock starts.
	await find('[data-card]');
	const button = await find('[aria-label="Table View"]');
	const start = performance.now();
	button.click();
	await find('[role=gridcell]');
	const time = performance.now() - start;
	// What stayed in the page would be found at once by the next run.
	root.unmount();
	place.remove();
	return time;
}

export default [
	{
		name: 'documents: the first look at the table, in ms',
		against: '300 ms',
		aim: 1,
		run: async () => ({ ours: await openFirstTable(), beside: 300 }),
	},
] satisfies Benchmark[];
