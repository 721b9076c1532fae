/*
 * Measures what a list of 100,000 items costs while it is scrolled: the rows in the page and the
 * height updates in a frame. `drawList` mounts a list and counts both, `scroll` moves it for a
 * hundred frames and keeps the worst values. Each benchmark scrolls a list of its own and sets one
 * of the two values beside a fixed limit.
 */
import type { Benchmark } from '@gannet/gannet-bench';
import { PalisadeProvider } from '@gannet/kit/page';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { rafraf } from '../interaction/rafraf';
import { VirtualList, type VirtualListRef } from './virtual-list';

const items = Array.from({ length: 100_000 }, (_, index) => `Item ${index}`);
/**
 * 30 to 90 pixels in steps of ten, so no item ever matches the estimate of 45 and each one
 * measured is a change.
 */
const heightOf = (index: number) => 30 + (index % 7) * 10;

const nextFrame = () => new Promise(requestAnimationFrame);

/** A list whose items are all higher or lower than estimated, in a view of 1000 pixels. */
function drawList() {
	const place = document.body.appendChild(document.createElement('div'));
	place.style.height = '1000px';
	const root = createRoot(place);
	let updates = 0;
	// Wraps the method on the list's own handle, so only calls made through that handle are
	// counted.
	const countUpdates = (list: VirtualListRef | null) => {
		if (!list) return;
		const reset = list.resetAfterIndex.bind(list);
		list.resetAfterIndex = index => {
			updates++;
			reset(index);
		};
	};
	let scroller: HTMLElement | null = null;
	// Drawn synchronously, so that the refs are set before `drawList` returns.
	flushSync(() =>
		root.render(
			<PalisadeProvider>
				<VirtualList
					items={items}
					estimateItemInitialHeight={() => 45}
					renderItem={(name, ref, index) => (
						<div ref={ref} style={{ height: heightOf(index) }}>
							{name}
						</div>
					)}
					itemDataTestId="item"
					listRef={countUpdates}
					scrollableContainerRef={element => {
						scroller = element;
					}}
				/>
			</PalisadeProvider>,
		),
	);
	return {
		countRows: () => place.querySelectorAll('[data-testid=item]').length,
		countUpdates: () => updates,
		scrollBy(pixels: number) {
			if (!scroller) throw new Error('the list is not drawn');
			scroller.scrollTop += pixels;
		},
		remove() {
			root.unmount();
			place.remove();
		},
	};
}

/** The most rows there were, and the most height updates in one frame, while the list was scrolled for a hundred. */
async function scroll() {
	const list = drawList();
	// The list is measured in the first frame.
	await new Promise(rafraf);
	let rows = 0;
	let updates = 0;
	for (let frame = 0; frame < 100; frame++) {
		const before = list.countUpdates();
		// Mostly small steps, where rows follow one another, and a far jump every tenth frame,
		// where all rows are new. Together that is about a million pixels, well short of the end.
		list.scrollBy(frame % 10 === 9 ? 100_000 : 150);
		await nextFrame();
		rows = Math.max(rows, list.countRows());
		updates = Math.max(updates, list.countUpdates() - before);
	}
	list.remove();
	// Zero would mean that nothing was measured, not that the list did well.
	if (rows === 0 || updates === 0) throw new Error('nothing was drawn');
	return { rows, updates };
}

export default [
	{
		name: 'virtual list: rows in the page for a list of 100,000 items',
		against: '200 rows',
		aim: 1,
		run: async () => ({ ours: (await scroll()).rows, beside: 200 }),
	},
	{
		name: 'virtual list: height updates in a frame while it is scrolled',
		against: 'one update',
		aim: 1,
		run: async () => ({ ours: (await scroll()).updates, beside: 1 }),
	},
] satisfies Benchmark[];
