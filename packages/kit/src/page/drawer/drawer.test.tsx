/*
 * Checks the drawer in a real browser, since widths, focus, animations and media queries are what
 * matters here. Most cases render the same layout, 900 pixels wide with three toolbar items, and
 * act through its buttons; the last renders a drawer alone. Sizes and texts that settle after an
 * animation or a timer are polled.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Drawer } from './drawer';
import { DrawerLayout, type DrawerLayoutProps } from './drawer-layout';
import type { DrawerToolbarItem } from './drawer-toolbar';

// On narrow screens the drawer is smaller.
beforeAll(() => page.viewport(1000, 600));

/**
 * A label that is a component: the button's name has to come from what it renders, not from a
 * string.
 */
const Word = () => <b>Third</b>;
/**
 * Shared by the tests and not reset. The first one expects a single call, and a later one clicks
 * the same button again.
 */
const run = vi.fn();
const items: DrawerToolbarItem[] = [
	{ id: 'one', glyph: 'Cloud', label: 'First', title: 'Number one', content: <button type="button">Of one</button> },
	{ id: 'two', glyph: 'Cloud', label: 'Second', title: <i>Number two</i>, content: 'Text of two' },
	{ id: 'three', glyph: 'Refresh', label: <Word />, onClick: run },
];

const Example = (props: DrawerLayoutProps) => (
	<div style={{ width: 900, height: 300 }}>
		<DrawerLayout displayMode="embedded" toolbarData={items} {...props}>
			Page
		</DrawerLayout>
	</div>
);
const pause = (milliseconds: number) => new Promise(resolve => setTimeout(resolve, milliseconds));

test('its buttons have one tab stop, which the arrow keys and clicks move', async () => {
	const screen = await render(<Example />);
	const button = (name: string) => screen.getByRole('button', { name });
	await userEvent.tab();
	await expect.element(button('First')).toHaveFocus();
	// Up from the first button wraps round to the last. From there, down twice passes the first
	// and ends at the second.
	await userEvent.keyboard('{ArrowUp}');
	await expect.element(button('Third')).toHaveFocus();
	await userEvent.keyboard('{ArrowDown}{ArrowDown}');
	await expect.element(button('Second')).toHaveFocus();
	await button('Third').click();
	expect(run).toHaveBeenCalledOnce();
	expect(
		screen
			.getByTestId(/^pal-drawer-toolbar-icon_button-\d$/)
			.elements()
			.map(each => (each as HTMLElement).tabIndex),
	).toEqual([-1, -1, 0]);
});

test('closed and opened again at once, it keeps its content', async () => {
	const screen = await render(<Example />);
	const drawer = screen.getByTestId('pal-drawer');
	await expect.element(drawer).toHaveAttribute('aria-hidden', 'true');
	await screen.getByRole('button', { name: 'First' }).click();
	await expect.element(screen.getByRole('heading', { name: 'Number one' })).toBeVisible();
	// Waits for the full width, so that closing starts from a drawer that is completely open.
	await expect.poll(() => drawer.element().getBoundingClientRect().width).toBe(432);

	// Clicks the element directly, as the next click has to come while the drawer is still sliding
	// out.
	(screen.getByRole('button', { name: 'Close drawer' }).element() as HTMLElement).click();
	await expect.element(drawer).toHaveAttribute('aria-hidden', 'true');
	expect(drawer.element().textContent).toContain('Of one');
	(screen.getByRole('button', { name: 'Second' }).element() as HTMLElement).click();
	// Gives the timer of the first closing time to fire, had reopening not cancelled it.
	await pause(350);
	expect(drawer.element().textContent).toBe('Number twoText of two');
	await screen.getByRole('button', { name: 'Close drawer' }).click();
	// Title and content go together when the timer clears the shown item.
	await expect.poll(() => drawer.element().textContent).toBe('');
	await expect.poll(() => drawer.element().getBoundingClientRect().width).toBe(0);
});

test('an item that goes takes its button, also beside one of the same glyph, and the drawer that showed it', async () => {
	const screen = await render(<Example />);
	const names = () =>
		screen
			.getByRole('toolbar')
			.getByRole('button')
			.elements()
			.map(button => button.getAttribute('aria-label'));
	await screen.getByRole('button', { name: 'First' }).click();
	// This item has no content, so the drawer goes on showing the first one, but the tab stop
	// moves here.
	await screen.getByRole('button', { name: 'Third' }).click();
	// Leaves the second item alone: the one shown and the one with the tab stop both go, and the
	// stop has to pass to the button that remains.
	await screen.rerender(<Example toolbarData={items.slice(1, 2)} />);
	expect(names()).toEqual(['Second']);
	expect(screen.getByRole('button', { name: 'Second' }).element()).toHaveProperty('tabIndex', 0);
	await expect.element(screen.getByTestId('pal-drawer')).toHaveAttribute('aria-hidden', 'true');
	// An empty list still renders the drawer, but no toolbar, and the page gets all 900 pixels
	// back once the column has shrunk.
	await screen.rerender(<Example toolbarData={[]} />);
	expect(screen.getByRole('toolbar').elements()).toEqual([]);
	await expect.poll(() => screen.getByText('Page').element().clientWidth).toBe(900);
});

test('over the page it leaves the page its width', async () => {
	const screen = await render(<Example displayMode="overlay" />);
	await screen.getByRole('button', { name: 'First' }).click();
	const dialog = screen.getByRole('dialog', { name: 'Number one' });
	await expect.poll(() => dialog.element().getBoundingClientRect().width).toBe(432);
	// The toolbar's 48 pixels are all the page gives up; beside the page, the open drawer would
	// take another 432.
	expect(screen.getByText('Page').element().clientWidth).toBe(900 - 48);
});

test('its shadow falls on the page, which is above it on small screens', async () => {
	const screen = await render(<Drawer open title="Details" />);
	const frame = screen.getByTestId('pal-drawer').element().firstElementChild as Element;
	// The computed value starts with the color, as in `rgba(…) -8px 0px 16px 0px`. Cutting up to
	// the bracket leaves the lengths, whatever the theme's color.
	const getShadow = () => getComputedStyle(frame, '::before').boxShadow.replace(/^.*\) /, '');
	expect(getShadow()).toBe('-8px 0px 16px 0px');
	// 390 is the widest window that still counts as a small screen.
	await page.viewport(390, 600);
	expect(getShadow()).toBe('0px -8px 16px 0px');
	// The size was set once for the whole file, so it has to be put back.
	await page.viewport(1000, 600);
});
