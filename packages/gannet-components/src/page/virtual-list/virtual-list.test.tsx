/*
 * Checks in a real browser where the list puts its items when their heights differ from the
 * estimate, change later or belong to new items. `draw` mounts a list in a view of 400 pixels,
 * with items that are 50 pixels high as estimated unless a test says otherwise. The tests compare
 * places on the screen, not the list's own numbers, and poll them because measured heights are
 * applied with a later frame.
 */
import { createRef } from 'react';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { useTextSearch } from './text-search';
import { VirtualList, type VirtualListProps, type VirtualListRef } from './virtual-list';

const names = Array.from({ length: 1000 }, (_, index) => `Item ${index}`);

async function draw({
	heightOf = () => 50,
	...props
}: Partial<VirtualListProps<string>> & { heightOf?: (index: number) => number } = {}) {
	const scroller = createRef<HTMLDivElement>();
	const list = createRef<VirtualListRef>();
	const toElement = (more: Partial<VirtualListProps<string>> = {}) => (
		<div style={{ height: 400 }}>
			<VirtualList
				items={names}
				estimateItemInitialHeight={() => 50}
				renderItem={(name, ref, index) => (
					<div ref={ref} style={{ boxSizing: 'border-box', border: '1px solid', height: heightOf(index) }}>
						{name}
					</div>
				)}
				scrollableContainerRef={scroller}
				listRef={list}
				itemDataTestId="item"
				{...props}
				{...more}
			/>
		</div>
	);
	const screen = await render(toElement());
	await expect.poll(() => screen.getByTestId('item').length).toBeGreaterThan(0);
	/** The items' places below the top of the view. */
	const places = () =>
		Object.fromEntries(
			screen
				.getByTestId('item')
				.elements()
				.map(row => [
					row.textContent,
					row.getBoundingClientRect().top - (scroller.current as Element).getBoundingClientRect().top,
				]),
		);
	const element = (name: string) => screen.getByText(name, { exact: true }).element() as HTMLElement;
	// The refs are read through functions, at the time of the call, so a test gets what is mounted
	// then.
	return {
		screen,
		scroller: () => scroller.current as HTMLDivElement,
		list: () => list.current as VirtualListRef,
		places,
		element,
		rerender: (more: Partial<VirtualListProps<string>>) => screen.rerender(toElement(more)),
	};
}

test('items are as high as their content, with gaps between them', async () => {
	const { places, screen } = await draw({ heightOf: index => 30 + index * 10, rowGap: 8, items: names.slice(0, 4) });
	// Heights of 30, 40, 50 and 60 with gaps of 8: item 2 begins at 30 + 8 + 40 + 8 = 86. The
	// whole is 180 + 3 × 8 = 204, with no gap after the last item.
	await expect.poll(places).toEqual({ 'Item 0': 0, 'Item 1': 38, 'Item 2': 86, 'Item 3': 144 });
	const inner = screen.getByTestId('virtual-list-inner-container').element();
	expect(inner.getBoundingClientRect().height).toBe(204);
});

test('an item that grows pushes the following ones down, all changes of a frame at once', async () => {
	const { places, element, list } = await draw();
	const reset = vi.spyOn(list(), 'resetAfterIndex');
	element('Item 1').style.height = '90px';
	element('Item 3').style.height = '70px';
	await expect.poll(places).toMatchObject({ 'Item 1': 50, 'Item 2': 140, 'Item 3': 190, 'Item 4': 260 });
	// Two items grew, yet there is one call, with the lower index: everything behind item 1 has to
	// move anyway.
	expect(reset.mock.calls).toEqual([[1]]);
});

test('what is in view stays where it is while items above it turn out higher', async () => {
	const heightOf = (index: number) => (index % 3 === 0 ? 200 : 80);
	const { places, scroller } = await draw({ heightOf, initialScrollTop: 10_000 });
	// Nothing above has been measured, so 10,000 / 50 puts item 200 at the top. It is 80 pixels
	// high.
	await expect.poll(places).toMatchObject({ 'Item 200': 0, 'Item 201': 80 });
	// The true top of an item if all heights were known: three items take 200 + 80 + 80 = 360
	// pixels.
	const topOf = (index: number) => 360 * Math.floor(index / 3) + [0, 200, 280][index % 3];
	for (let scrolled = 40; scrolled <= 1200; scrolled += 40) {
		scroller().scrollTop -= 40;
		await vi.waitFor(() => {
			// Items that begin above the view are left out. The others must have moved by exactly
			// what was scrolled, though new items above turn out to be 200 or 80 pixels high
			// instead of 50.
			const inView = Object.entries(places()).filter(([, place]) => place >= 0);
			expect(inView.length).toBeGreaterThan(0);
			const expected = inView.map(([name]) => [name, topOf(Number(name.slice(5))) - topOf(200) + scrolled]);
			expect(inView).toEqual(expected);
		});
	}
});

test('an item that the user writes in stays in view when it becomes longer than the view', async () => {
	const { element, scroller } = await draw();
	const edited = element('Item 1');
	edited.tabIndex = 0;
	edited.focus();
	edited.style.height = '1200px';
	// Item 1 now reaches from 50 to 1250, so its end is still in view. By its old height it would
	// have ended at 100, far above.
	scroller().scrollTop = 850;
	// The list was 1000 × 50 pixels high; more than that shows that the growth has been taken in.
	// Only then do the checks below mean anything.
	await expect.poll(() => scroller().scrollHeight).toBeGreaterThan(50_000);
	expect(scroller().scrollTop).toBe(850);
	expect(document.activeElement).toBe(edited);
	expect(edited.getBoundingClientRect().bottom).toBeGreaterThan(scroller().getBoundingClientRect().top);
});

test('items that are added or replaced are measured anew', async () => {
	const { places, rerender } = await draw({ rowGap: 10, items: ['a', 'b'] });
	await expect.poll(places).toEqual({ a: 0, b: 60 });
	await rerender({ items: ['a', 'b', 'c'] });
	await expect.poll(places).toEqual({ a: 0, b: 60, c: 120 });
	await rerender({
		items: ['x', 'y', 'z'],
		// The key gives each name a new element. Heights of 20 with gaps of 10 must replace the 50
		// remembered for the same indexes.
		renderItem: (name, ref) => (
			<div key={name} ref={ref} style={{ height: 20 }}>
				{name}
			</div>
		),
	});
	await expect.poll(places).toEqual({ x: 0, y: 30, z: 60 });
});

test('while text is searched, a page of items is drawn and stays', async () => {
	const { screen, scroller } = await draw({ items: names.slice(0, 100) });
	const count = () => screen.getByTestId('item').length;
	expect(count()).toBeLessThan(20);
	const Search = () => {
		useTextSearch();
		return null;
	};
	// Mounted apart from the list: the search is a state of the whole module, not handed down
	// through the tree.
	const search = await render(<Search />);
	await expect.poll(count).toBe(100);
	const first = screen.getByText('Item 0', { exact: true }).element();
	// 4000 / 50 brings item 80 to the top. Item 0 must keep its element, or a match found there
	// would be lost.
	scroller().scrollTop = 4000;
	await expect.element(screen.getByText('Item 80', { exact: true })).toBeInViewport();
	expect(first.isConnected).toBe(true);
	// Ending the search brings back the usual number of rows at once, so no poll is needed.
	await search.unmount();
	expect(count()).toBeLessThan(20);
});
