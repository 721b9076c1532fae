/*
 * Checks in a real page what opens and closes the popover and where the keyboard focus is at each
 * step. `Opener` stands in for a caller: it holds the open state and draws the popover with a
 * button as its trigger. The focus moves a moment after a click or key, so the checks wait for the
 * expected element instead of looking once.
 */
import { Menu, MenuItem } from '@gannet/kit/page';
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Button } from '../wrappers/links';
import { InteractivePopover, type InteractivePopoverProps } from './interactive-popover';

/**
 * What a test passes is spread after the defaults and wins over them. Without children the content
 * is a text made of the name, such as "Content of First", by which the tests tell the panels
 * apart.
 */
function Opener({ name, ...props }: Partial<InteractivePopoverProps> & { name: string }) {
	const [open, setOpen] = useState(false);
	return (
		<InteractivePopover
			open={open}
			setOpen={setOpen}
			trigger={({ children, ...trigger }) => (
				<Button {...trigger}>
					{name}
					{children}
				</Button>
			)}
			{...props}
		>
			{props.children ?? `Content of ${name}`}
		</InteractivePopover>
	);
}

test.each<[string, (screen: Awaited<ReturnType<typeof render>>) => Promise<void>]>([
	['its trigger', screen => screen.getByRole('button', { name: 'First' }).click()],
	['Escape', () => userEvent.keyboard('{Escape}')],
	['its close button', screen => screen.getByRole('button', { name: 'Close' }).click()],
	['a click elsewhere', screen => screen.getByText('Elsewhere').click()],
])('%s closes it, and the focus is back where it was', async (_, close) => {
	const screen = await render(
		<>
			<Opener name="First" />
			<p style={{ marginTop: 200 }}>Elsewhere</p>
		</>,
	);
	const trigger = screen.getByRole('button', { name: 'First' });
	await trigger.click();
	// The content is plain text, so the close button is the one thing in the panel that can take
	// the focus.
	await expect.element(screen.getByRole('button', { name: 'Close' })).toHaveFocus();
	// A click on the content must not close it. The panel stops that click, which would otherwise
	// bubble through React's tree to the trigger around it.
	await screen.getByText('Content of First').click();
	await expect.element(screen.getByText('Content of First')).toBeVisible();
	await close(screen);
	await expect.element(screen.getByText('Content of First')).not.toBeInTheDocument();
	await expect.element(trigger).toHaveFocus();
});

test('whoever clicks into a field elsewhere goes on there', async () => {
	const screen = await render(
		<>
			<input aria-label="Field" style={{ marginBottom: 8 }} />
			<Opener name="First">
				<input aria-label="Inside" />
			</Opener>
		</>,
	);
	await screen.getByRole('button', { name: 'First' }).click();
	await expect.element(screen.getByLabelText('Inside')).toHaveFocus();
	// Pressing the mouse here closes the popover, and the focus would then return to the trigger,
	// but a field that has it by that time is left alone.
	await screen.getByLabelText('Field').click();
	await userEvent.keyboard('text');
	await expect.element(screen.getByLabelText('Inside')).not.toBeInTheDocument();
	// Typed once the popover is gone: if the focus had been pulled away, " more" would be missing
	// from the value.
	await userEvent.keyboard(' more');
	await expect.element(screen.getByLabelText('Field')).toHaveValue('text more');

	const trigger = screen.getByRole('button', { name: 'First' });
	await trigger.click();
	await expect.element(screen.getByLabelText('Inside')).toHaveFocus();
	// The other way out: no field elsewhere was clicked, so the trigger gets the focus back.
	await userEvent.keyboard('{Escape}');
	await expect.element(trigger).toHaveFocus();
});

test('of two popovers each keeps the focus to itself', async () => {
	// With `button` as a contained element, a click on any button counts as inside the first
	// popover, so it stays open while the second one opens.
	const screen = await render(
		<>
			<Opener name="First" containedElements={['button']} />
			<Opener name="Second" />
		</>,
	);
	await screen.getByRole('button', { name: 'First' }).click();
	await expect.element(screen.getByText('Content of First')).toBeVisible();
	await screen.getByRole('button', { name: 'Second' }).click();
	await expect.element(screen.getByText('Content of Second')).toBeVisible();
	await expect.element(screen.getByText('Content of First')).toBeVisible();
	// Both panels have a close button by the same name; the second in document order belongs to
	// the panel opened last.
	const [, closeSecond] = screen.getByRole('button', { name: 'Close' }).elements();
	await expect.element(closeSecond as HTMLElement).toHaveFocus();
	// The close button is the only stop in the second panel, so Tab comes round to it again and
	// does not reach the first panel.
	await userEvent.tab();
	await expect.element(closeSecond as HTMLElement).toHaveFocus();
});

test('a menu inside it takes Escape first', async () => {
	const screen = await render(
		<Opener name="First" hideCloseButton>
			<Menu trigger={<Button>Actions</Button>}>
				<MenuItem>Copy</MenuItem>
			</Menu>
		</Opener>,
	);
	await screen.getByRole('button', { name: 'First' }).click();
	await screen.getByRole('button', { name: 'Actions' }).click();
	await expect.element(screen.getByRole('menuitem', { name: 'Copy' })).toBeVisible();
	// While the menu is open the popover's own Escape handler is off, so this press closes the
	// menu alone and the next one closes the popover.
	await userEvent.keyboard('{Escape}');
	await expect.element(screen.getByRole('menuitem', { name: 'Copy' })).not.toBeInTheDocument();
	await expect.element(screen.getByRole('button', { name: 'Actions' })).toBeVisible();
	await userEvent.keyboard('{Escape}');
	await expect.element(screen.getByRole('button', { name: 'Actions' })).not.toBeInTheDocument();
});

test('without anything to focus inside, the panel itself has the focus', async () => {
	// Watched from before the first render, so that an error printed while drawing or while the
	// focus is being trapped counts too.
	const printError = vi.spyOn(console, 'error');
	const screen = await render(<Opener name="First" hideCloseButton />);
	await screen.getByRole('button', { name: 'First' }).click();
	// With neither a close button nor a control, the focus falls back to the panel, which
	// `tabIndex` -1 makes focusable. Its whole text is the content.
	await expect.poll(() => document.activeElement?.textContent).toBe('Content of First');
	expect(printError).not.toHaveBeenCalled();
});
