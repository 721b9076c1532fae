/*
 * Exercises the menu in a real browser, with the focused element as the main evidence of where the
 * keyboard stands. Most tests draw the small Example and open it through one of two helpers, which
 * aren't interchangeable: opening by key puts the focus on the first enabled row, opening by mouse
 * leaves it on the trigger. Steps that take effect after a delay are polled for, the others are
 * checked at once.
 */
import { createRef, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Menu, type MenuProps } from './menu';
import { FocusableMenuItem, MenuItem } from './menu-item';
import { SubMenu } from './sub-menu';

const press = (keys: string) => userEvent.keyboard(keys);
/**
 * An input has an empty text, not a missing one, so || is needed to fall through to its label.
 */
const focused = () => document.activeElement?.textContent || document.activeElement?.getAttribute('aria-label');
const isOpen = () => document.querySelector('[data-testid=pal-menu]') !== null;

/** Names in brackets are disabled. */
const Example = ({ items = ['A', 'B', 'C'], ...props }: MenuProps & { items?: string[] }) => (
	<>
		<Menu trigger={<button type="button">Menu</button>} {...props}>
			{items.map(item => (
				<MenuItem key={item} disabled={item.startsWith('(')}>
					{item}
				</MenuItem>
			))}
		</Menu>
		<button type="button" style={{ position: 'fixed', left: 300 }}>
			Outside
		</button>
	</>
);

/**
 * Enter on a focused button causes a click whose count is 0, which the menu takes for opening by
 * key. The first row is focused as the popover enters, hence the wait.
 */
const openByKey = async () => {
	(document.querySelector('button') as HTMLElement).focus();
	await press('{Enter}');
	await vi.waitFor(() => expect(document.activeElement?.role).toBe('menuitem'));
};
/**
 * A mouse click has a count above 0, so no row is marked and the trigger keeps the focus.
 */
const openByMouse = async (screen: Awaited<ReturnType<typeof render>>) => {
	await screen.getByText('Menu').click();
	await expect.element(screen.getByRole('menu').first()).toBeVisible();
};

// With nothing highlighted, down starts at index 0 and up at the last. In the third case up tries
// 3, which is disabled, and lands on C at 2, then B at 1, then passes 0 and 3 to reach C again.
// With all rows disabled the highlight stays unset and the focus on the trigger.
test.each([
	[['A', '(B)', 'C'], '{ArrowDown}', ['A', 'C', 'A']],
	[['(A)', 'B', '(C)'], '{ArrowDown}', ['B', 'B', 'B']],
	[['(A)', 'B', 'C', '(D)'], '{ArrowUp}', ['C', 'B', 'C']],
	[['(A)', '(B)'], '{ArrowDown}', ['Menu', 'Menu', 'Menu']],
])('the arrow keys go round the enabled ones of %o', async (items, key, expected) => {
	await openByMouse(await render(<Example items={items} />));
	const reached = [];
	for (const _ of expected) {
		await press(key);
		reached.push(focused());
	}
	expect(reached).toEqual(expected);
});

test('starts on its first row when it was opened by key', async () => {
	const screen = await render(<Example items={['(A)', 'B', 'C']} />);
	await openByKey();
	expect(focused()).toBe('B');
	// Closing also forgets that a key had opened the menu, so the mouse opening below mustn't mark
	// a row.
	await press('{Tab}');
	await vi.waitFor(() => expect([isOpen(), focused()]).toEqual([false, 'Menu']));
	await openByMouse(screen);
	// That nothing happens can't be polled for, so this leaves time for a wrong move of the focus
	// to show.
	await new Promise(resolve => setTimeout(resolve, 200));
	expect(focused()).toBe('Menu');
	// The highlight outlives the closing. B stood at index 1, and counting on from there gives C.
	await press('{ArrowDown}'); // goes on from where it was
	expect(focused()).toBe('C');
});

test('keys pressed while it opens count from the first row', async () => {
	await render(<Example />);
	const button = document.querySelector('button') as HTMLElement;
	// A click made by script has a count of 0, too.
	button.click(); // as Enter does it
	await vi.waitFor(() => expect(isOpen()).toBe(true));
	// The keys are dispatched directly, with no wait for the focus, so that they come while the
	// menu is still opening. First marks A, and two steps down lead to C; marking the first row
	// too late would undo them.
	for (const key of ['ArrowDown', 'ArrowDown']) {
		button.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
		await Promise.resolve();
	}
	await vi.waitFor(() => expect(focused()).toBe('C'));
});

test('keeps its place while rows come and go', async () => {
	const screen = await render(<Example items={['B', 'C', 'D']} />);
	await openByKey();
	await press('{ArrowDown}');
	// C moves from index 1 to 2, so the next row is D. Counting from the old index would give C
	// again.
	await screen.rerender(<Example items={['A', 'B', 'C', 'D']} />);
	await press('{ArrowDown}');
	expect(focused()).toBe('D');
	// D is now at index 1 of three, and the step leads to E.
	await screen.rerender(<Example items={['C', 'D', 'E']} />);
	await press('{ArrowDown}');
	expect(focused()).toBe('E');
});

// Each case gives the setting, the clicks that should reach the outside button, and where the
// focus should end.
test.each([
	['pass', ['Outside'], 'Outside'],
	['swallow', [], 'Menu'],
] as const)('a click outside closes it: %s', async (outsideClick, reached, focus) => {
	const clicked: string[] = [];
	const screen = await render(<Example outsideClick={outsideClick} />);
	const outside = screen.getByText('Outside');
	// A listener on the button itself shows whether the click got as far as its target.
	outside.element().addEventListener('click', () => clicked.push('Outside'));
	await openByMouse(screen);
	await outside.click();
	await vi.waitFor(() => expect(isOpen()).toBe(false));
	expect([clicked, focused()]).toEqual([reached, focus]);
});

test('stays open when it is told to', async () => {
	await render(<Example shouldClose={() => false} />);
	await openByKey();
	// A refused closing still returns the focus to the trigger. The highlight stays on A, so the
	// next step down gives B.
	await press('{Escape}');
	expect(focused()).toBe('Menu');
	await press('{ArrowDown}');
	expect([isOpen(), focused()]).toEqual([true, 'B']);
});

test('runs enabled items, keeps clicks to itself and leaves closing to its owner', async () => {
	const [onClick, around] = [vi.fn(), vi.fn()];
	const Page = () => {
		const [open, setOpen] = useState(false);
		// React events bubble along the component tree, so without the list stopping them, clicks
		// on items would arrive here.
		return (
			// biome-ignore lint/a11y: stands for whatever is around a menu
			<div onClick={around}>
				<Menu open={open} setOpen={setOpen} trigger={props => <button {...(props as object)}>Menu</button>}>
					<MenuItem onClick={onClick}>Stay</MenuItem>
					<MenuItem disabled onClick={onClick} href="#gone">
						Disabled
					</MenuItem>
					<MenuItem onClick={() => setOpen(false)}>Close</MenuItem>
				</Menu>
			</div>
		);
	};
	const screen = await render(<Page />);
	await openByMouse(screen);
	await screen.getByText('Stay').click();
	// Forced, because the click would otherwise wait for the item to become enabled. The single
	// call counted below is that of Stay.
	await screen.getByText('Disabled').click({ force: true });
	expect([onClick.mock.calls.length, isOpen(), location.hash]).toEqual([1, true, '']);
	await screen.getByText('Close').click();
	// The clicked item had the focus and goes away with the menu, which hands the focus back to
	// its trigger.
	await vi.waitFor(() => expect([isOpen(), focused()]).toEqual([false, 'Menu']));
	expect(around).toHaveBeenCalledOnce(); // the trigger
});

test('takes no more room than there is', async () => {
	const anchor = createRef<HTMLElement>();
	// Enough rows to outgrow either limit, so that the panel's height is the limit itself.
	const items = Array.from({ length: 40 }, (_, index) => `Item ${index}`);
	const Page = ({ top, maxHeight }: { top: number; maxHeight?: number }) => (
		<>
			<i ref={anchor} style={{ position: 'fixed', top, height: 10 }} />
			<Example trigger={undefined} refEl={anchor as never} initialOpen items={items} maxHeight={maxHeight} />
		</>
	);
	const height = () => (document.querySelector('[data-theme]') as HTMLElement).offsetHeight;
	const screen = await render(<Page top={100} />);
	// The anchor ends at 110 and the gap is 6, so 116 pixels are taken. A window of 600 leaves 484
	// and the default of 344 applies; one of 400 leaves 284, which does.
	expect(height()).toBe(Math.min(344, window.innerHeight - 116));
	// With so high a maximum the room alone decides.
	await screen.rerender(<Page top={100} maxHeight={5000} />);
	expect(height()).toBe(window.innerHeight - 116);
});

test('a submenu opens in place, and what is highlighted survives its closing', async () => {
	const screen = await render(
		<Menu trigger={<button type="button">Menu</button>}>
			<SubMenu title="More">
				<MenuItem>Inner</MenuItem>
			</SubMenu>
			<FocusableMenuItem>
				<input aria-label="Filter" />
			</FocusableMenuItem>
		</Menu>,
	);
	await openByKey();
	expect(focused()).toBe('More');
	await press('{ArrowRight}');
	await expect.element(screen.getByText('Inner')).toBeVisible();
	await press('{ArrowDown}');
	expect(focused()).toBe('Inner');
	await press('{ArrowDown}');
	expect(focused()).toBe('Filter');
	// Back to Inner, so that the highlighted row is one that the closing removes.
	await press('{ArrowUp}');
	await screen.getByLabelText('Close Sub-menu').click();
	await vi.waitFor(() => expect(screen.getByText('Inner').query()).toBeNull());
	expect([focused(), isOpen()]).toEqual(['More', true]);
	// Filter follows only if the highlight went to More along with the focus. Counting from
	// Inner's old index 1 in a list of two would wrap round to More.
	await press('{ArrowDown}');
	expect(focused()).toBe('Filter');
});
