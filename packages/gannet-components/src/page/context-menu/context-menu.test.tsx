/*
 * Opens the context menu with real clicks and keys and checks what it lists, where it stands, what
 * closes it and where the focus goes. The items come from hooks on nested elements, whose
 * listeners add their groups while the event bubbles up to the document, where the menu opens. As
 * the menu is drawn after the event, the tests poll for it before they read its entries.
 */
import { Modal } from '@gannet/kit/page';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { GannetComponentsProvider } from '../provider/provider';
import { type ContextMenuItem, useContextMenuGroups, useContextMenuItems } from './context-menu';

const rightClick = (text: string) => page.getByText(text).click({ button: 'right' });
const menu = page.getByRole('menu');
/**
 * The labels in the order of the page, with "-" for a separator, which has no text. This is a
 * snapshot: wait for the menu first.
 */
const entries = () =>
	Array.from(
		document.querySelectorAll('[role=menu] [data-text], [role=menu] [role=separator]'),
		entry => entry.textContent || '-',
	);

function List({ items = [{ label: 'Close all' }] }: { items?: ContextMenuItem[] }) {
	// The empty group must leave no trace: the menu drops it, or a separator would follow the last
	// item.
	const list = useContextMenuGroups(() => [items, []], [items]);
	const item = useContextMenuItems(() => [{ label: 'Close' }, { label: 'Duplicate' }], []);
	// 100 px high with more than 500 px inside, so that there is something to scroll.
	return (
		<div ref={list} style={{ height: 100, overflow: 'auto' }}>
			<button type="button" ref={item}>
				Tab
			</button>
			<p>Rest of the list</p>
			<div style={{ height: 500 }} />
		</div>
	);
}

test('the groups around a click are collected from the inside out', async () => {
	const onAction = vi.fn();
	const screen = await render(
		<GannetComponentsProvider>
			<p>Elsewhere</p>
			<List />
		</GannetComponentsProvider>,
	);
	await rightClick('Tab');
	await expect.element(menu).toBeVisible();
	// The button hears the event before the list around it, so its group comes first.
	expect(entries()).toEqual(['Close', 'Duplicate', '-', 'Close all']);
	await rightClick('Rest of the list');
	// The menu is already open with the former items, so its being visible would prove nothing:
	// the entries are polled until they change.
	await vi.waitFor(() => expect(entries()).toEqual(['Close all']));
	await rightClick('Elsewhere');
	// No groups and no selected text here, so the click closes the menu instead of opening an
	// empty one.
	await vi.waitFor(() => expect(menu.elements()).toEqual([]));

	// The new items are a changed dependency, so the list gets a new listener and the one with the
	// former items is removed.
	await screen.rerender(
		<GannetComponentsProvider>
			<List items={[{ label: 'Close the others', onAction }]} />
		</GannetComponentsProvider>,
	);
	await rightClick('Rest of the list');
	await menu.getByText('Close the others').click();
	expect(onAction).toHaveBeenCalledOnce();
	await vi.waitFor(() => expect(menu.elements()).toEqual([]));
});

// Each row has the content, the entries expected and those of them that are disabled. A password
// can be pasted over, but its selection counts as none, so Cut and Copy are disabled. Where
// nothing can be written, Copy stands alone.
test.each([
	['selected text of a field', <input key="" defaultValue="one" />, ['Cut', 'Copy', 'Paste'], []],
	['an empty field', <textarea key="" />, ['Cut', 'Copy', 'Paste'], ['Cut', 'Copy']],
	['a password', <input key="" type="password" defaultValue="one" />, ['Cut', 'Copy', 'Paste'], ['Cut', 'Copy']],
	['a field that is only read', <input key="" readOnly defaultValue="one" />, ['Copy'], []],
	['selected text elsewhere', <p key="">one</p>, ['Copy'], []],
])('%s can be cut, copied and pasted as far as possible', async (_, content, all, disabled) => {
	const screen = await render(<GannetComponentsProvider children={content} />);
	const element = screen.container.querySelector('input, textarea, p') as HTMLInputElement;
	// Selects the whole text, where there is one; in the empty field the selection stays empty.
	await userEvent.tripleClick(element);
	await userEvent.click(element, { button: 'right' });
	await expect.element(menu).toBeVisible();
	expect(entries()).toEqual(all);
	const isDisabled = (item: Element) => item.getAttribute('aria-disabled') === 'true';
	expect(
		menu
			.getByRole('menuitem')
			.elements()
			.filter(isDisabled)
			.map(item => item.textContent),
	).toEqual(disabled);
});

test('a field keeps the focus while an item for it is clicked', async () => {
	const onBlur = vi.fn();
	const screen = await render(<GannetComponentsProvider children={<input onBlur={onBlur} />} />);
	await screen.getByRole('textbox').click({ button: 'right' });
	await menu.getByText('Paste').click();
	await vi.waitFor(() => expect(menu.elements()).toEqual([]));
	await expect.element(screen.getByRole('textbox')).toHaveFocus();
	// Getting the focus back isn't enough: a blur in between could already have ended the editing.
	// The menu prevents the default of mousedown, which would move the focus.
	expect(onBlur).not.toHaveBeenCalled();
});

test('a menu that is opened by key takes the focus', async () => {
	await render(<GannetComponentsProvider children={<List />} />);
	(page.getByText('Tab').element() as HTMLElement).focus();
	// Opens the menu without a pointer. The event then has the button -1, by which the menu knows
	// to start on its first item.
	await userEvent.keyboard('{Shift>}{F10}{/Shift}');
	await vi.waitFor(() => expect(document.activeElement?.textContent).toBe('Close'));
	await userEvent.keyboard('{Escape}');
	await vi.waitFor(() => expect(document.activeElement?.textContent).toBe('Tab'));
});

test('the menu stands at the pointer, also when it is opened again elsewhere', async () => {
	// A fixed size leaves room for the menu beside and below the pointer, so that it needn't move
	// aside.
	await page.viewport(1000, 600);
	await render(<GannetComponentsProvider children={<List />} />);
	for (const text of ['Tab', 'Rest of the list']) {
		await rightClick(text);
		// A click lands in the middle of the element, so the menu's corner is expected at left +
		// width / 2 and top + height / 2.
		const { left, width, top, height } = page.getByText(text).element().getBoundingClientRect();
		await vi.waitFor(() => {
			const box = document.querySelector('[data-testid=pal-menu]')?.getBoundingClientRect();
			expect(Math.abs((box?.left ?? 0) - left - width / 2), text).toBeLessThan(3);
			expect(Math.abs((box?.top ?? 0) - top - height / 2), text).toBeLessThan(10);
		});
	}
});

test('scrolling anything closes the menu', async () => {
	await render(<GannetComponentsProvider children={<List />} />);
	await rightClick('Tab');
	await expect.element(menu).toBeVisible();
	// The list scrolls here, not the window. Scroll events of elements don't bubble, so the menu
	// hears of this one only because it listens in the capture phase.
	page.getByText('Tab').element().parentElement?.scrollTo({ top: 10 });
	await vi.waitFor(() => expect(menu.elements()).toEqual([]));
});

test('Escape closes the menu, not the dialog below it, and the focus is back where it was', async () => {
	const setOpen = vi.fn();
	await render(
		<GannetComponentsProvider>
			<Modal open setOpen={setOpen}>
				<h2>Dialog</h2>
				<List />
			</Modal>
		</GannetComponentsProvider>,
	);
	await rightClick('Tab');
	await expect.element(menu).toBeVisible();
	// Goes into the menu by key, so that there is a focus to give back when Escape closes it.
	await userEvent.keyboard('{ArrowDown}');
	await expect.element(menu.getByText('Duplicate')).toBeVisible();
	await userEvent.keyboard('{Escape}');
	await vi.waitFor(() => expect(menu.elements()).toEqual([]));
	expect(document.activeElement?.textContent).toBe('Tab');
	// The menu stops the key on its way down, before the dialog can take it. With the menu closed,
	// the next Escape reaches the dialog.
	expect(setOpen).not.toHaveBeenCalled();
	await userEvent.keyboard('{Escape}');
	expect(setOpen).toHaveBeenCalledOnce();
});

test('while it is disabled, clicks are left to the browser', async () => {
	const screen = await render(<GannetComponentsProvider disableContextMenus children={<List />} />);
	// dispatchEvent gives false when a listener has prevented the default, hence the negation. It
	// runs the listeners before it returns, so no waiting is needed.
	const wasPrevented = () =>
		!page
			.getByText('Tab')
			.element()
			.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
	expect(wasPrevented()).toBe(false);
	expect(menu.elements()).toEqual([]);
	// Enabling it adds the document's listener again, without mounting the list anew.
	await screen.rerender(<GannetComponentsProvider children={<List />} />);
	expect(wasPrevented()).toBe(true);
	await expect.element(menu).toBeVisible();
});

test('items without a provider are a mistake', async () => {
	// React reports errors of rendering on the console, too; this one is expected.
	vi.spyOn(console, 'error').mockImplementation(() => {});
	await expect(render(<List />)).rejects.toThrow('useContextMenu called outside of the provider');
});
