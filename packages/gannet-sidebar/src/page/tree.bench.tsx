import { type FakeDatabases, FakeDataService } from '@gannet/data-service-types';
import type { Benchmark } from '@gannet/gannet-bench';
import { TestWindow } from '@gannet/gannet-collection/test-window';
import { rafraf } from '@gannet/gannet-components/page';
import { createRoot } from 'react-dom/client';
import { GannetSidebar } from '.';

const databases: FakeDatabases = {};
for (let index = 0; index < 100; index++) {
	const collections = Array.from({ length: 99 }, (_, collection) => [`collection${collection}`, {}]);
	databases[`database${String(index).padStart(2, '0')}`] = Object.fromEntries(collections);
}

const nextFrame = () => new Promise(rafraf);

async function find<Element extends HTMLElement>(selector: string): Promise<Element> {
	let element: Element | null = null;
	while (!element) {
		await nextFrame();
		element = document.querySelector<Element>(selector);
	}
	return element;
}

/** A window whose tree has a row for each of 10,000 databases and collections, and what is done there. */
async function openTree() {
	const place = document.body.appendChild(document.createElement('div'));
	const root = createRoot(place);
	const dataService = new FakeDataService(databases);
	root.render(<TestWindow workspaces={[]} tabs={[]} dataService={dataService} sidebar={<GannetSidebar />} />);
	await find('[aria-level="2"]');
	const input = await find<HTMLInputElement>('[type=search]');
	const type = (text: string) => {
		// As the browser does it, or React doesn't notice.
		Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(input, text);
		input.dispatchEvent(new InputEvent('input', { bubbles: true }));
	};
	// A filter that all collections pass opens all databases.
	type('collection');
	const tree = await find('[role=tree]');
	while (tree.offsetHeight < 10_000 * 28) await nextFrame();
	return {
		type,
		tree,
		remove() {
			root.unmount();
			place.remove();
		},
	};
}

/** Milliseconds of the longest task while the tree is scrolled in small and in large steps. */
async function scroll(): Promise<number> {
	const { tree, remove } = await openTree();
	let longest = 0;
	const observer = new PerformanceObserver(list => {
		for (const { duration } of list.getEntries()) longest = Math.max(longest, duration);
	});
	observer.observe({ type: 'longtask' });
	for (let frame = 0; frame < 100; frame++) {
		(tree.parentElement?.parentElement as HTMLElement).scrollTop += frame % 10 === 9 ? 20_000 : 150;
		await nextFrame();
	}
	if (!document.querySelector('[aria-label="collection50"]')) throw new Error('The tree was not scrolled');
	await new Promise(resolve => setTimeout(resolve, 200));
	observer.disconnect();
	remove();
	return longest; // the browser tells those of more than 50 ms
}

/** Milliseconds from a key in the filter until the rows that pass are painted, the longest of several. */
async function filter(): Promise<number> {
	const { type, remove } = await openTree();
	let longest = 0;
	for (const text of ['collection1', 'collection', 'collectio', 'database', 'collection', '']) {
		const start = performance.now();
		type(text);
		await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
		longest = Math.max(longest, performance.now() - start);
	}
	remove();
	return longest;
}

/** Whatever else the machine does makes some rounds look worse than they are. */
const findBest = async (run: () => Promise<number>) => Math.min(await run(), await run(), await run());

export default [
	{
		name: 'sidebar with 10,000 rows: longest task while it is scrolled',
		against: '50 ms',
		aim: 1,
		run: async () => ({ ours: await findBest(scroll), beside: 50 }),
	},
	{
		name: 'sidebar with 10,000 rows: a key in the filter',
		against: '100 ms',
		aim: 1,
		run: async () => ({ ours: await findBest(filter), beside: 100 }),
	},
] satisfies Benchmark[];
