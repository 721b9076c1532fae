/*
 * Drives the split button first with the menu's state kept inside, then with an owner that holds
 * it. The first test sends the calls of both halves and of the menu to one mock, so that their
 * order can be compared. The second shows that a wish to open or close is reported but changes
 * nothing until the prop does.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { MenuItem } from '../menu/menu-item';
import { SplitButton } from './split-button';

test('runs its command, or one of the menu, which closes then', async () => {
	const run = vi.fn();
	const menuItems = ['here', 'there'].map(place => (
		<MenuItem key={place} onClick={() => run(place)}>
			Connect {place}
		</MenuItem>
	));
	const Example = ({ disabled = false }) => (
		<SplitButton
			disabled={disabled}
			menuItems={menuItems}
			triggerAriaLabel="More"
			title="To the server"
			onClick={() => run('main')}
			setOpen={open => run(open)}
		>
			Connect
		</SplitButton>
	);
	const screen = await render(<Example />);
	const [main, trigger] = [screen.getByTitle('To the server'), screen.getByRole('button', { name: 'More' })];
	await main.click();
	await trigger.click();
	await screen.getByRole('menuitem', { name: 'Connect there' }).click();
	await expect.element(screen.getByRole('menu')).not.toBeInTheDocument();
	await expect.element(trigger).toHaveFocus();
	await trigger.click();
	await main.click();
	// The first click on main adds no false, as the menu is shut. Choosing 'there' runs the
	// command before the closing is told, and so does the last click on main, which finds the menu
	// open.
	expect(run.mock.calls.flat()).toEqual(['main', true, 'there', false, true, 'main', false]);

	await screen.rerender(<Example disabled />);
	// Forced, so that the clicks aren't held back merely because the buttons are disabled.
	for (const half of [main, trigger]) await half.click({ force: true });
	expect(run).toHaveBeenCalledTimes(7);
});

test('leaves it to its owner whether the menu is open', async () => {
	const setOpen = vi.fn();
	const Example = ({ open }: { open: boolean }) => (
		<SplitButton label="Connect" open={open} setOpen={setOpen} menuItems={[<MenuItem key="a">Here</MenuItem>]} />
	);
	const screen = await render(<Example open={false} />);
	await screen.getByRole('button', { name: 'More options' }).click();
	expect(setOpen).toHaveBeenLastCalledWith(true);
	expect(screen.getByRole('menu').elements()).toEqual([]);
	await screen.rerender(<Example open />);
	await expect.element(screen.getByRole('menuitem')).toBeVisible();
	await userEvent.keyboard('{Escape}');
	expect(setOpen).toHaveBeenLastCalledWith(false);
	// Escape only asked for closing; the prop is still true.
	await expect.element(screen.getByRole('menuitem')).toBeVisible();
});
