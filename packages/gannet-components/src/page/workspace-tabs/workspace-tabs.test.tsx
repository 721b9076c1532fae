/*
 * Tests the strip and its tabs together in a real browser, by keyboard, shortcuts, mouse and
 * context menu. A small host component keeps the names and the selected index, while mocks shared
 * by the tests record which callback was called and with which index. The last test draws a single
 * tab without the strip, to measure how its title is cut.
 */
import { useState } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ContextMenuProvider } from '../context-menu/context-menu';
import { rafraf } from '../interaction/rafraf';
import { WorkspaceTab } from './workspace-tab';
import { WorkspaceTabs } from './workspace-tabs';

const calls = {
	onSelectNextTab: vi.fn(),
	onSelectPrevTab: vi.fn(),
	onCreateNewTab: vi.fn(),
	onDuplicateTab: vi.fn(),
	onCloseTab: vi.fn(),
	onCloseAllOtherTabs: vi.fn(),
	onMoveTab: vi.fn(),
	onSelectTab: vi.fn(),
};
// The mocks live as long as the module, so without this the calls of one test would count in the
// next.
beforeEach(() => {
	vi.clearAllMocks();
});

/**
 * Only selecting and closing change the state here. Moving, duplicating, closing the others and
 * the rest are merely recorded, so the tabs stay as they were after these. The second tab is
 * selected at first.
 */
function Strip({ names: initialNames }: { names: string[] }) {
	const [names, setNames] = useState(initialNames);
	const [selected, setSelected] = useState(1);
	return (
		<ContextMenuProvider>
			<button type="button">Before</button>
			<WorkspaceTabs
				{...calls}
				aria-label="Workspaces"
				selectedTabIndex={selected}
				onSelectTab={index => {
					// This handler and the one for closing stand after the spread mocks and
					// replace them, so they have to record the call themselves.
					calls.onSelectTab(index);
					setSelected(index);
				}}
				onCloseTab={index => {
					calls.onCloseTab(index);
					setNames(names.toSpliced(index, 1));
				}}
				tabs={names.map(name => ({
					id: name,
					// Only the tab called a gets a tooltip, so that tabs with and without one are
					// both drawn.
					renderTab: props => (
						<WorkspaceTab
							{...props}
							type="Collection"
							iconGlyph="Folder"
							title={name}
							data-namespace={`shop.${name}`}
							tooltip={
								name === 'a'
									? [
											['Database', 'shop'],
											['Collection', 'a'],
										]
									: undefined
							}
						/>
					),
				}))}
			/>
		</ContextMenuProvider>
	);
}

test('the focus moves with the selection, which the keys move without wrapping around', async () => {
	const screen = await render(<Strip names={['a', 'b', 'c']} />);
	await screen.getByRole('button', { name: 'Before' }).click();
	await userEvent.tab();
	await expect.element(screen.getByRole('tab', { name: 'b' })).toHaveFocus();
	// Each key is pressed where it moves the selection and where it cannot: the second ArrowRight
	// is already at the end, ArrowLeft comes after Home.
	for (const [key, expected] of [
		['{ArrowRight}', 'c'],
		['{ArrowRight}', 'c'],
		['{Home}', 'a'],
		['{ArrowLeft}', 'a'],
		['{End}', 'c'],
		['{End}', 'c'],
	] as const) {
		await userEvent.keyboard(key);
		const tab = screen.getByRole('tab', { name: expected, selected: true });
		await expect.element(tab, { message: key }).toHaveFocus();
	}
	// From index 1, ArrowRight gives 2, Home 0 and End 2. The other three presses change nothing
	// and make no call.
	expect(calls.onSelectTab.mock.calls.flat()).toEqual([2, 0, 2]);

	// The other tabs are not in the tab order, so Tab leads from the selected tab to its own close
	// button.
	await userEvent.keyboard('{Home}');
	await userEvent.tab();
	await expect.element(screen.getByRole('button', { name: 'Close Tab' })).toHaveFocus();
	await userEvent.keyboard('{Enter}');
	expect(calls.onCloseTab.mock.calls).toEqual([[0]]);
	// Closing a leaves the selected index at 0, where b now stands, and the focus has to follow to
	// it.
	await expect.element(screen.getByRole('tab', { name: 'b', selected: true })).toHaveFocus();
	// Closes b and then c by the keyboard. When no tab is left to take the focus, it goes to the
	// button that creates one.
	for (const name of ['b', 'c']) {
		await expect.element(screen.getByRole('tab', { name, selected: true })).toHaveFocus();
		await userEvent.tab();
		await userEvent.keyboard('{Enter}');
	}
	await expect.element(screen.getByRole('button', { name: 'Create new tab' })).toHaveFocus();
});

test('without tabs the keys do nothing', async () => {
	const screen = await render(<Strip names={[]} />);
	const list = screen.getByRole('tablist').element() as HTMLElement;
	// There is no tab to have the focus, so the events are sent to the list itself.
	for (const key of ['ArrowLeft', 'ArrowRight', 'Home', 'End'])
		list.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
	expect(calls.onSelectTab).not.toHaveBeenCalled();
});

test('shortcuts work in the whole window and keep the browser from its own', async () => {
	await render(<Strip names={['a', 'b', 'c']} />);
	// Control is held for all of these. With Shift the bracket keys give braces, so the events
	// carry both the key and its code.
	for (const [key, code, shiftKey, called] of [
		['Tab', 'Tab', false, 'onSelectNextTab'],
		['Tab', 'Tab', true, 'onSelectPrevTab'],
		['}', 'BracketRight', true, 'onSelectNextTab'],
		['{', 'BracketLeft', true, 'onSelectPrevTab'],
		['w', 'KeyW', false, 'onCloseTab'],
		['t', 'KeyT', false, 'onCreateNewTab'],
	] as const) {
		vi.clearAllMocks();
		const event = new KeyboardEvent('keydown', { key, code, shiftKey, ctrlKey: true, bubbles: true, cancelable: true });
		document.body.dispatchEvent(event);
		// The key is part of both sides only so that a failure shows which one it was.
		expect([key, event.defaultPrevented]).toEqual([key, true]);
		// Gives a name for every recorded call, so a second callback or a repeated call fails as
		// well as a missing one.
		expect(Object.entries(calls).flatMap(([name, { mock }]) => mock.calls.map(() => name))).toEqual([called]);
	}
	// In an editor, too, unless that has a use for the keys
	const editor = document.body.appendChild(Object.assign(document.createElement('div'), { contentEditable: 'true' }));
	const press = () => {
		const keys = { key: 'w', code: 'KeyW', ctrlKey: true, bubbles: true, cancelable: true };
		editor.dispatchEvent(new KeyboardEvent('keydown', keys));
	};
	vi.clearAllMocks();
	press();
	// The loop has closed b at index 1, which leaves a and c with the selection still at 1. So
	// this press closes index 1 once more, now c.
	expect(calls.onCloseTab.mock.calls).toEqual([[1]]);
	// By preventing the default the editor claims the key for itself. The next press must then
	// close nothing, and the count stays at one.
	editor.addEventListener('keydown', event => event.preventDefault());
	press();
	expect(calls.onCloseTab).toHaveBeenCalledOnce();
});

test('no shortcut of the tabs does anything while a dialog is open', async () => {
	const screen = await render(<Strip names={['a', 'b']} />);
	const dialog = document.body.appendChild(document.createElement('div'));
	// The mark of a modal dialog is enough here; the element needs neither content nor a role.
	dialog.ariaModal = 'true';
	vi.clearAllMocks();
	// Control stays down for w, t and Tab, which would otherwise close, create and select.
	await userEvent.keyboard('{Control>}wt{Tab}{/Control}');
	expect(Object.values(calls).flatMap(({ mock }) => mock.calls)).toEqual([]);
	dialog.remove();
	// The same key works again once the dialog is gone, so it was the dialog that held it back.
	await userEvent.keyboard('{Control>}w{/Control}');
	expect(calls.onCloseTab).toHaveBeenCalledOnce();
	await expect.element(screen.getByRole('tab', { name: 'b' })).not.toBeInTheDocument();
});

test('the mouse selects, closes and drags tabs', async () => {
	const screen = await render(<Strip names={['a', 'b', 'c', 'd']} />);
	const tab = (name: string) => screen.getByRole('tab', { name });
	const middleOf = (name: string) => {
		const { x, y, width, height } = tab(name).element().getBoundingClientRect();
		return { clientX: x + width / 2, clientY: y + height / 2 };
	};
	// Sends a mouse event with the main button held down, then waits for rafraf so that the page
	// can react before the next step.
	const send = async (type: string, target: Element, place: { clientX: number; clientY: number }) => {
		target.dispatchEvent(new MouseEvent(type, { ...place, button: 0, buttons: 1, bubbles: true, cancelable: true }));
		await new Promise(rafraf);
	};
	// Empty as long as the tab is not moved, as the transform is set only during a drag.
	const getShift = (name: string) => (tab(name).element() as HTMLElement).style.transform;
	// The middles are taken before the drag, since the tabs shift during it. The neighbour is
	// expected to move to the left, by a negative x, so this works only for drags to the right.
	async function drag(from: string, to: string) {
		const start = middleOf(from);
		const end = middleOf(to);
		await send('mousedown', tab(from).element(), start);
		// A first move of 11 pixels begins the drag; the way to the target comes only when the tab
		// is seen to follow.
		await send('mousemove', document.body, { ...start, clientX: start.clientX + 11 });
		await expect.poll(() => getShift(from)).not.toBe(''); // the drag has begun
		await send('mousemove', document.body, end);
		if (to !== from) await expect.poll(() => getShift(to)).toMatch(/translate3d\(-[1-9]/); // it makes room
		await send('mouseup', document.body, end);
	}

	await drag('a', 'c');
	// Tab a goes from index 0 to 2. The host only records this, so the order is still a, b, c, d
	// for the steps below.
	expect(calls.onMoveTab.mock.calls).toEqual([[0, 2]]);
	// A tab dropped where it was picked up is not moved, and neither of the drags selects
	// anything.
	await drag('b', 'b');
	expect(calls.onMoveTab).toHaveBeenCalledOnce();
	expect(calls.onSelectTab).not.toHaveBeenCalled();
	// The toolkit swallows the click that follows a drop for a moment.
	await new Promise(resolve => setTimeout(resolve, 60));

	await tab('d').click();
	expect(calls.onSelectTab.mock.calls).toEqual([[3]]);
	// The close button is not displayed until the pointer is over the tab.
	await tab('a').hover();
	await tab('a').getByTestId('close-workspace-tab').click();
	expect(calls.onCloseTab.mock.calls).toEqual([[0]]);
	// The one call is still that of the click on d: a click on the close button does not select
	// its tab.
	expect(calls.onSelectTab).toHaveBeenCalledOnce();
});

test('a tooltip has a line for each pair; other attributes stand on the tab', async () => {
	const screen = await render(<Strip names={['a', 'b']} />);
	await screen.getByRole('tab', { name: 'a' }).hover();
	const tooltip = screen.getByTestId('workspace-tab-tooltip');
	await expect.element(tooltip).toBeVisible();
	expect(Array.from(tooltip.element().children, line => line.textContent)).toEqual(['Database: shop', 'Collection: a']);
	// Looks for what lies 5 pixels inside the corner of the tooltip. An element that lets pointer
	// events through is not found by elementFromPoint, so this tells that a click there reaches
	// what is below.
	const { left, top } = tooltip.element().getBoundingClientRect();
	expect(
		tooltip
			.element()
			.closest('[popover]')
			?.contains(document.elementFromPoint(left + 5, top + 5)),
	).toBe(false);
	expect(screen.getByRole('tab', { name: 'b' }).element().getAttribute('data-namespace')).toBe('shop.b');
});

test('a right click offers to close the others and to duplicate', async () => {
	const screen = await render(<Strip names={['a', 'b', 'c']} />);
	for (const [item, called] of [
		['Close all other tabs', calls.onCloseAllOtherTabs],
		['Duplicate', calls.onDuplicateTab],
	] as const) {
		// The host does not carry out either action, so c is still at index 2 in the second round.
		await screen.getByRole('tab', { name: 'c' }).click({ button: 'right' });
		await screen.getByRole('menuitem', { name: item }).click();
		expect(called.mock.calls).toEqual([[2]]);
	}
	expect(calls.onSelectTab).not.toHaveBeenCalled();
});

// The two flags say whether the title and the origin are cut. Both share a tab of at most 192
// pixels, so a long one loses its end while the short one beside it stays whole.
test.each([
	['orders', 'Alpha renamed', [false, false]],
	['orders_of_the_last_year_by_customer', 'Beta', [true, false]],
	['orders', 'a connection with a name that nobody can read', [false, true]],
])('of the title %s and its origin %s only what is too long is cut', async (title, origin, cut) => {
	const noop = () => {};
	const strip = { tabContentId: 'a', isSelected: true, isDragging: false, origin };
	const actions = { onSelect: noop, onDuplicate: noop, onClose: noop, onCloseAllOthers: noop };
	const screen = await render(
		<ContextMenuProvider>
			<div style={{ display: 'flex', width: 'max-content' }}>
				<WorkspaceTab {...strip} {...actions} type="Collection" iconGlyph="Folder" title={title} />
			</div>
		</ContextMenuProvider>,
	);
	const parts = [screen.getByText(title, { exact: true }), screen.getByText(`· ${origin}`)];
	// Text that is wider than its box has a scrollWidth above its clientWidth, even though the
	// ellipsis hides the rest.
	expect(parts.map(part => part.element()).map(part => part.scrollWidth > part.clientWidth)).toEqual(cut);
});
