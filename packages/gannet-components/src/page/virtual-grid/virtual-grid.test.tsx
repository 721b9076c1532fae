/*
 * Checks the grid in a real browser: its layout, the keys, the Tab key, the mouse and scrolling.
 * `draw` puts it between two buttons, so that a test can enter it by Tab from one side and leave
 * it on the other. What has the focus is then read from the page, mostly by polling, as the grid
 * moves the focus in an effect after its state has changed.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { VirtualGrid, type VirtualGridProps } from './virtual-grid';

/** 300 pixels a column, 100 a row, 400 pixels in view. */
async function draw(props: Partial<VirtualGridProps> = {}, width = 1000) {
	// Serves the first drawing and `rerender` alike, so that new properties reach the grid that is
	// already mounted. `more` comes last and wins over `props`.
	const toElement = (more: Partial<VirtualGridProps> = {}) => (
		<>
			<button type="button">Before</button>
			<div style={{ width, height: 400 }}>
				<VirtualGrid
					data-testid="container"
					itemMinWidth={300}
					itemHeight={100}
					itemsCount={10}
					renderItem={({ index, ...cell }) => (
						<div {...cell}>
							{index}
							<button type="button" tabIndex={-1}>
								Open {index}
							</button>
						</div>
					)}
					{...props}
					{...more}
				/>
			</div>
			<button type="button">After</button>
		</>
	);
	const screen = await render(toElement());
	await expect.poll(() => screen.getByRole('row').length).toBeGreaterThan(0);
	// The scrolling element has no test id of its own; it is the container's first child.
	const scroller = screen.getByTestId('container').element().firstElementChild as HTMLElement;
	return { screen, scroller, rerender: (more: Partial<VirtualGridProps>) => screen.rerender(toElement(more)) };
}

/** Index of the cell that has the focus itself. */
const focused = () => {
	// Cell 0 gives the string "0", which counts as true, so it is returned as a number. Outside a
	// cell the result is the text of the focused element, such as "After" or "Open 4".
	const index = document.activeElement?.getAttribute('data-vlist-item-idx');
	return index ? Number(index) : document.activeElement?.textContent;
};
const enterGrid = async (screen: Awaited<ReturnType<typeof draw>>['screen']) => {
	(screen.getByRole('button', { name: 'Before' }).element() as HTMLElement).focus();
	// Tab lands on the grid's element, which then passes the focus on to its active cell.
	await userEvent.tab();
};

test('as many columns as fit, the last row filled up', async () => {
	const { screen } = await draw({ 'aria-label': 'Databases' });
	await expect.element(screen.getByRole('grid', { name: 'Databases' })).toBeVisible();
	const rows = () => screen.getByRole('row').elements();
	// 1000 / 300 gives three columns, so ten items need four rows. The last has item 9 and two
	// fillers, which are no grid cells to a screen reader.
	await expect.poll(() => rows().map(row => row.childElementCount)).toEqual([3, 3, 3, 3]);
	expect(rows().map(row => row.querySelectorAll('[role=gridcell]').length)).toEqual([3, 3, 3, 1]);
	await screen.unmount();

	// A container narrower than one column still counts as 300 pixels wide: one column, two rows,
	// and cells that keep their full width.
	const narrow = await draw({ itemsCount: 2 }, 200);
	const [cell] = narrow.screen.getByRole('gridcell').elements();
	expect(narrow.screen.getByRole('row').length).toBe(2);
	expect(cell?.getBoundingClientRect().width).toBe(300);
});

// Each step goes on from the cell where the one before ended. 22 items make eight rows, with item
// 21 alone in the last. A key whose target lies outside the items does nothing: End on 21 aims at
// 21 + 2 = 23 and stays. Page keys move three rows at most, so PageUp goes from 21 to 12. In a
// single row the up and down arrows move by one cell.
test.each<[string, Partial<VirtualGridProps>, [string, number][]]>([
	[
		'three columns, one cell in the last row',
		{ itemsCount: 22 },
		[
			['{ArrowLeft}', 0],
			['{ArrowRight}', 1],
			['{ArrowDown}', 4],
			['{Home}', 3],
			['{End}', 5],
			['{ArrowUp}', 2],
			['{ArrowUp}', 2],
			['{PageDown}', 11],
			['{PageUp}', 2],
			['{ArrowLeft}', 1],
			['{Control>}{End}{/Control}', 21],
			['{End}', 21],
			['{ArrowDown}', 21],
			['{PageUp}', 12],
			['{PageDown}', 21],
			['{ArrowUp}', 18],
			['{Control>}{Home}{/Control}', 0],
		],
	],
	[
		'one column',
		{ itemsCount: 100, colCount: 1 },
		[
			['{ArrowDown}', 1],
			['{ArrowUp}', 0],
			['{PageDown}', 3],
			['{Control>}{End}{/Control}', 99],
		],
	],
	[
		'one row',
		{ itemsCount: 3 },
		[
			['{ArrowDown}', 1],
			['{ArrowUp}', 0],
		],
	],
])('keys with %s', async (_, props, steps) => {
	const { screen } = await draw(props);
	await enterGrid(screen);
	await expect.poll(focused).toBe(0);
	for (const [index, [key, expected]] of steps.entries()) {
		await userEvent.keyboard(key);
		await expect.poll(focused, { message: `${index}: ${key}` }).toBe(expected);
		// The grid focuses without scrolling and scrolls in a step of its own, so the focus alone
		// doesn't prove that the cell can be seen.
		await expect.element(screen.getByText(`Open ${expected}`, { exact: true })).toBeInViewport();
	}
});

test.each([true, false])('one stop of the Tab key (begins anew: %s)', async resetActiveItemOnBlur => {
	const { screen } = await draw({ resetActiveItemOnBlur });
	await enterGrid(screen);
	await userEvent.keyboard('{ArrowRight}');
	await expect.poll(focused).toBe(1);
	// The buttons in the cells have a tab index of −1, and so has the grid while the focus is
	// inside. The next stop is therefore behind the grid.
	await userEvent.tab();
	expect(focused()).toBe('After');
	await userEvent.tab({ shift: true });
	await expect.poll(focused).toBe(resetActiveItemOnBlur ? 0 : 1);
});

test('the mouse focuses cells and the controls in them, but nothing between them', async () => {
	const { screen } = await draw();
	await screen.getByRole('button', { name: 'Open 4' }).click();
	// A fixed wait, as a poll would pass at once: the effect must have had its chance to take the
	// focus from the button.
	await new Promise(resolve => setTimeout(resolve, 50));
	expect(focused()).toBe('Open 4');
	// The keys work only when the cell itself has the focus, so that a control in it can use them.
	await userEvent.keyboard('{ArrowRight}');
	expect(focused()).toBe('Open 4');
	// This point lies beside the cell's button, so the cell itself is hit.
	await screen
		.getByRole('gridcell')
		.nth(5)
		.click({ position: { x: 200, y: 5 } });
	expect(focused()).toBe(5);
	// With ten items the last row ends in fillers. Pressing the mouse there takes the focus away
	// and gives it to nothing.
	const fillers = screen.getByRole('row').last().element().lastElementChild as HTMLElement;
	await userEvent.click(fillers, { force: true });
	expect(document.activeElement).toBe(document.body);
});

test('the focused cell stays when it is scrolled away, and the keys go on from it', async () => {
	const { screen, scroller } = await draw({ itemsCount: 3000 });
	await enterGrid(screen);
	await expect.poll(focused).toBe(0);
	// Row 500 is now on top, with 500 × 3 = 1500 as its first item. Eleven rows are drawn around
	// the view, and row 0 besides, because it holds the focus.
	scroller.scrollTop = 50_000;
	await expect.element(screen.getByText('Open 1500', { exact: true })).toBeInViewport();
	expect(screen.getByRole('row').length).toBeLessThan(15);
	expect(focused()).toBe(0);
	await userEvent.keyboard('{ArrowRight}');
	await expect.poll(focused).toBe(1);
	expect(scroller.scrollTop).toBe(0);
});

test('the header scrolls with the rows, and stays when there are none', async () => {
	const { screen, scroller, rerender } = await draw({
		itemsCount: 100,
		headerHeight: 250,
		renderHeader: () => 'Header',
		renderEmptyList: () => 'Nothing here',
	});
	await expect.element(screen.getByText('Header')).toBeInViewport();
	// Scrolls by just the header's height, so row 0 is at the top: the header's pixels are taken
	// off before rows are counted.
	scroller.scrollTop = 250;
	await expect.element(screen.getByText('Header')).not.toBeInViewport();
	await expect.element(screen.getByText('Open 0', { exact: true })).toBeInViewport();
	// Without rows the content is lower than the view, so the browser scrolls back to the top and
	// the header shows again.
	await rerender({ itemsCount: 0 });
	await expect.element(screen.getByText('Header')).toBeInViewport();
	await expect.element(screen.getByText('Nothing here')).toBeInViewport();
});
