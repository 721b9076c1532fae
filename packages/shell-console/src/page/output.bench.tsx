/*
 * Measures how the shell copes with a long output. It mounts a `Shell` with 1,000 cursor results
 * of 20 documents each, scrolls upwards through them frame by frame, and records the longest task
 * and the heap in use. Both benchmarks do a full run of their own and take one of the two figures
 * from it.
 */
import { Decimal128, ObjectId } from '@gannet/bson';
import type { Benchmark } from '@gannet/gannet-bench';
import { GannetComponentsProvider } from '@gannet/gannet-components/page';
import type { Runtime } from '@gannet/shell-runtime';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { Shell, type ShellOutputEntry } from '.';

const entries = 1000;

const createDocument = (number: number) => ({
	_id: new ObjectId(),
	number,
	placed: new Date(number * 1e9),
	status: 'sent',
	items: [1, 2, 3].map(quantity => ({ product: `P-${number}`, price: new Decimal128('2.65'), quantity })),
});

const createOutput = () =>
	Array.from({ length: entries }, (_, key): ShellOutputEntry => {
		// Numbers run on across entries: entry 2 holds 40 to 59, so no two documents are alike.
		const documents = Array.from({ length: 20 }, (_, index) => createDocument(key * 20 + index));
		return { key, format: 'output', type: 'Cursor', value: { documents, cursorHasMore: true } };
	});

const runtime: Runtime = {
	evaluate: async () => ({ type: null, printable: undefined }),
	getCompletions: async () => [],
	getShellPrompt: async () => 'test>',
	setEvaluationListener: () => null,
};

const nextFrame = () => new Promise(requestAnimationFrame);

interface Measured {
	/** The longest task while scrolling, in milliseconds. */
	task: number;
	/** In megabytes. */
	memory: number;
}

async function scrollThroughOutput(): Promise<Measured> {
	const place = document.body.appendChild(document.createElement('div'));
	place.style.height = '800px';
	const root = createRoot(place);
	flushSync(() =>
		root.render(
			<GannetComponentsProvider>
				<Shell runtime={runtime} history={[]} output={createOutput()} />
			</GannetComponentsProvider>,
		),
	);
	// Twenty frames let the first drawing settle before observing starts, so that mounting isn't
	// counted as scrolling.
	for (let i = 0; i < 20; i++) await nextFrame();

	// The zero keeps `Math.max` from giving -Infinity when no long task is seen; browsers report
	// only tasks of more than 50 ms.
	const tasks = [0];
	const observer = new PerformanceObserver(list => tasks.push(...list.getEntries().map(({ duration }) => duration)));
	observer.observe({ type: 'longtask' });
	const scroller = place.querySelector('[data-testid="shell"]') as HTMLElement;
	for (let i = 0; i < 300; i++) {
		scroller.scrollTop -= 400;
		await nextFrame();
	}
	// Entries reach the observer with a delay, and disconnecting at once would lose the last ones.
	await new Promise(resolve => setTimeout(resolve, 100));
	observer.disconnect();
	// Read before unmounting, so that the output still counts. Only Chromium has
	// `performance.memory`, which the DOM types lack.
	const { memory } = performance as unknown as { memory: { usedJSHeapSize: number } };
	const measured = { task: Math.max(...tasks), memory: memory.usedJSHeapSize / 1e6 };
	root.unmount();
	place.remove();
	return measured;
}

export default [
	{
		name: 'scrolling through 1,000 results of 20 documents: the longest task',
		against: '50 ms',
		aim: 1,
		run: async () => ({ ours: (await scrollThroughOutput()).task, beside: 50 }),
	},
	{
		name: '1,000 results of 20 documents: memory',
		against: '300 MB',
		aim: 1,
		run: async () => ({ ours: (await scrollThroughOutput()).memory, beside: 300 }),
	},
] satisfies Benchmark[];
