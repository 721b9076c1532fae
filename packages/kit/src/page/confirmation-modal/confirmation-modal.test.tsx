/*
 * Checks in a real browser when the confirmation modal lets its action through: the required text,
 * the initial focus, the ways to cancel and the props that govern the confirm button. Each test
 * draws the modal through draw, which supplies mock callbacks and helpers for the button.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ConfirmationModal, type ConfirmationModalProps } from './confirmation-modal';

const draw = async (props: ConfirmationModalProps = {}) => {
	const [onConfirm, onCancel] = [vi.fn(), vi.fn()];
	// The changed props come last, so a rerender can override open while the rest stays as drawn.
	const Page = (changed: ConfirmationModalProps) => (
		<ConfirmationModal open title="Drop it?" onConfirm={onConfirm} onCancel={onCancel} {...props} {...changed} />
	);
	const screen = await render(<Page />);
	const confirm = screen.getByTestId('pal-confirmation_modal-footer-confirm_button');
	const isEnabled = () => confirm.element().getAttribute('aria-disabled') !== 'true';
	// Clicks the element directly, so a disabled button can be tried without waiting for it to
	// become enabled.
	const click = () => (confirm.element() as HTMLElement).click();
	return { screen, Page, confirm, isEnabled, click, onConfirm, onCancel };
};

test('confirms only what was typed exactly, each time anew', async () => {
	const { screen, Page, isEnabled, click, onConfirm } = await draw({ requiredInputText: 'stars' });
	const field = screen.getByLabelText('Type "stars" to confirm your action');
	await expect.element(field).toHaveFocus();
	click();
	expect(onConfirm).not.toHaveBeenCalled();
	const enabled = [];
	// Wrong capitals and a trailing blank both count as a mismatch.
	for (const text of ['Stars', 'stars ', 'stars']) {
		await field.fill(text);
		enabled.push(isEnabled());
	}
	expect(enabled).toEqual([false, false, true]);
	click();
	// Confirming takes the permission back although the field still reads "stars"; only a new
	// change can grant it again.
	await vi.waitFor(() => expect(isEnabled()).toBe(false));
	expect(onConfirm).toHaveBeenCalledOnce();

	// Enter does nothing while the text is one letter short, and confirms once the "s" completes
	// it.
	await field.fill('star');
	await userEvent.keyboard('{Enter}');
	expect(onConfirm).toHaveBeenCalledOnce();
	await userEvent.keyboard('s{Enter}');
	expect(onConfirm).toHaveBeenCalledTimes(2);

	// The field still holds "stars" here, and filling in the same text again would not count as a
	// change, so it is emptied first.
	await field.fill('');
	await field.fill('stars');
	expect(isEnabled()).toBe(true);
	await screen.rerender(<Page open={false} />);
	await vi.waitFor(() => expect(document.querySelector('[role=dialog]')).toBeNull());
	await screen.rerender(<Page open />);
	await expect.element(field).toHaveValue('');
	expect(isEnabled()).toBe(false);
});

test('a text with several blanks and line breaks can be read and typed', async () => {
	// The line break becomes one blank, while the two blanks in a row stay and have to be typed.
	const { screen, isEnabled } = await draw({ requiredInputText: 'north  pole\nstars' });
	const label = screen.getByText(/^Type/).element();
	expect(label.textContent).toContain('"north  pole stars"');
	expect(getComputedStyle(label).whiteSpace).toBe('pre-wrap');
	await screen.getByRole('textbox').fill('north  pole stars');
	expect(isEnabled()).toBe(true);
});

test('a key that is held down does not confirm what is dangerous', async () => {
	const { screen, onConfirm, onCancel } = await draw({ variant: 'danger' });
	await expect.element(screen.getByRole('button', { name: 'Cancel' })).toHaveFocus();
	await userEvent.keyboard('{Enter}');
	expect([onCancel.mock.calls.length, onConfirm.mock.calls.length]).toEqual([1, 0]);
});

// The modal stays open after each cancel because its open prop doesn't change, so one drawing
// serves all three ways.
test('every way out is a cancel', async () => {
	const { screen, onConfirm, onCancel } = await draw();
	await screen.getByText('Cancel').click();
	await screen.getByLabelText('Close modal').click();
	await userEvent.keyboard('{Escape}');
	expect([onCancel.mock.calls.length, onConfirm.mock.calls.length]).toEqual([3, 0]);
});

// A given submitDisabled beats the button's own disabled, even when it is false, and buttonText
// beats the button's children.
test.each<[ConfirmationModalProps, boolean, string]>([
	[{}, true, 'Confirm'],
	[{ confirmButtonProps: { disabled: true, children: 'Go' } }, false, 'Go'],
	[{ submitDisabled: false, confirmButtonProps: { disabled: true }, buttonText: 'Drop' }, true, 'Drop'],
	[{ submitDisabled: true }, false, 'Confirm'],
])('the confirm button of %o', async (props, enabled, text) => {
	const { confirm, isEnabled } = await draw(props);
	expect([isEnabled(), confirm.element().textContent]).toEqual([enabled, text]);
});
