/*
 * Checks the controls that draw a list of actions as buttons, as a menu or as both, and the menu
 * button that stands alone in a toolbar. The tests share one list of three actions and cut slices
 * from it, so that the number of actions alone decides between buttons and a menu. Choices are
 * followed from a click or a key to `onAction`, which gets the action's key.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { WorkspaceContainer } from '../workspace-container/workspace-container';
import { type ExpandedActionProps, type ItemAction, splitBySeparator } from './actions';
import { DropdownMenuButton } from './dropdown-menu-button';
import { ItemActionControls } from './item-action-controls';

/**
 * The second action is disabled and says why, so a slice of two or more also shows how a disabled
 * entry is written in a menu.
 */
const actions: ItemAction[] = [
	{ action: 'open', label: 'Open', icon: 'OpenNewTab' },
	{ action: 'copy', label: 'Copy', icon: 'Copy', isDisabled: true, disabledDescription: 'Nothing to copy' },
	{ action: 'drop', label: 'Drop', icon: 'Trash', variant: 'destructive' },
];
/**
 * Reads what is there at this moment and doesn't wait, so a list that appears after a click has to
 * be read inside `vi.waitFor`.
 */
const names = (role: 'button' | 'menuitem') =>
	page
		.getByRole(role)
		.elements()
		.map(element => element.ariaLabel ?? element.textContent);

test('actions are cut into groups without empty ones', () => {
	const [a, b] = [{ action: 'a' }, { action: 'b' }];
	const separator = { separator: true } as const;
	// Separators at the start, at the end and side by side would each leave an empty group; only
	// `[a]` and `[b]` remain.
	expect(splitBySeparator([separator, a, separator, separator, b, separator])).toEqual([[a], [b]]);
});

test('few actions are buttons, more are a menu, and some can stay outside of it', async () => {
	const screen = await render(<ItemActionControls actions={actions.slice(0, 1)} onAction={vi.fn()} />);
	expect(names('button')).toEqual(['Open']);
	// Two actions already make a menu by default, while a threshold of 3 leaves the same two as
	// buttons.
	await screen.rerender(<ItemActionControls actions={actions.slice(0, 2)} onAction={vi.fn()} />);
	expect(names('button')).toEqual(['Show actions']);
	await screen.rerender(
		<ItemActionControls actions={actions.slice(0, 2)} onAction={vi.fn()} collapseToMenuThreshold={3} />,
	);
	expect(names('button')).toEqual(['Open', 'Copy']);
	// The first action stays a button and the other two go into the menu.
	await screen.rerender(<ItemActionControls actions={actions} onAction={vi.fn()} collapseAfter={1} />);
	expect(names('button')).toEqual(['Open', 'Show actions']);
	await screen.getByRole('button', { name: 'Show actions' }).click();
	// `textContent` joins the label and the reason for being disabled without a space.
	await vi.waitFor(() => expect(names('menuitem')).toEqual(['CopyNothing to copy', 'Drop']));
});

test('an open menu keeps the controls on the screen, a row around them hears no click', async () => {
	const [onAction, onRowClick] = [vi.fn(), vi.fn()];
	const row = (isVisible: boolean) => (
		// biome-ignore lint/a11y: it only listens
		<div onClick={onRowClick}>
			<ItemActionControls actions={actions} onAction={onAction} isVisible={isVisible} data-testid="row" />
		</div>
	);
	const screen = await render(row(true));
	await screen.getByTestId('row-show-actions').click();
	// The controls are told to hide while their menu is open. They must stay until the choice is
	// made, or the item to be clicked would go with them.
	await screen.rerender(row(false));
	await page.getByTestId('row-drop-action').click();
	expect(onAction.mock.calls).toEqual([['drop']]);
	// With the menu closed nothing holds the controls any more, so the row becomes empty.
	await vi.waitFor(() => expect(screen.container.textContent).toBe(''));
	// React events bubble along the component tree, even out of a portal, so a click in the menu
	// would reach the row if nothing stopped it.
	expect(onRowClick).not.toHaveBeenCalled();
});

test('a long menu is shown whole where the window has room for it', async () => {
	const many = Array.from({ length: 10 }, (_, index) => ({ action: `${index}`, label: `Action ${index}` }));
	const screen = await render(<ItemActionControls actions={many} onAction={vi.fn()} />);
	await screen.getByRole('button', { name: 'Show actions' }).click();
	// The ratio of 1 asks for the whole of the last item, not just an edge of it.
	await expect.element(page.getByRole('menuitem', { name: 'Action 9' })).toBeInViewport({ ratio: 1 });
});

test('an action can be drawn by a component of its own, and explained by a tooltip', async () => {
	// Both buttons share one `onClick`; the `data-action` of the one that was clicked decides
	// which action is reported.
	const Connect = ({ label, action, onClick }: ExpandedActionProps) => (
		<>
			<button type="button" data-action={action} onClick={onClick}>
				{label}
			</button>
			<button type="button" data-action="connect-elsewhere" onClick={onClick}>
				Elsewhere
			</button>
		</>
	);
	const onAction = vi.fn();
	const connect: ItemAction = {
		action: 'connect',
		label: 'Connect',
		expandedAs: Connect,
		tooltip: 'Opens its databases',
	};
	const screen = await render(<ItemActionControls actions={[connect]} onAction={onAction} />);
	await screen.getByText('Connect').click();
	await screen.getByText('Elsewhere').click();
	expect(onAction.mock.calls).toEqual([['connect'], ['connect-elsewhere']]);
	await expect.element(page.getByRole('tooltip')).toHaveTextContent('Opens its databases');
});

test('a menu button tells the choice by key, and loses its text in a narrow toolbar', async () => {
	await page.viewport(1000, 600);
	const onAction = vi.fn();
	const toolbar = <DropdownMenuButton actions={actions} onAction={onAction} buttonText="Export" activeAction="drop" />;
	const screen = await render(<WorkspaceContainer toolbar={toolbar} />);
	const text = screen.getByText('Export');
	await expect.element(text).toBeVisible();
	// Focused rather than clicked, so that the menu is opened by the keyboard and puts the focus
	// on its first item. The active action is only marked by `aria-current`; the second Enter
	// therefore chooses `open`, not `drop`.
	(screen.getByRole('button').element() as HTMLElement).focus();
	await userEvent.keyboard('{Enter}');
	await expect.element(page.getByRole('menuitem', { name: 'Drop' })).toHaveAttribute('aria-current', 'true');
	await expect.element(page.getByRole('menuitem', { name: 'Open' })).toHaveFocus();
	await userEvent.keyboard('{Enter}');
	expect(onAction).toHaveBeenCalledWith('open');
	// At 1000 pixels the text was visible, at 899 it is hidden, but the button must keep its
	// accessible name.
	await page.viewport(899, 600);
	await expect.element(text).not.toBeVisible();
	await expect.element(screen.getByRole('button', { name: 'Export' })).toBeVisible();
});
