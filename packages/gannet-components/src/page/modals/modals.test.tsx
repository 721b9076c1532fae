/*
 * Checks the form and message dialogs in a real browser: how they are submitted and closed, how
 * tall content behaves, when closing is questioned, and what happens if their content throws. The
 * callbacks of most tests are mocks that leave `open` as it is, so one dialog can be closed in
 * several ways in a row and the calls counted.
 */
import { type ComponentProps, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ErrorBoundary } from '../error-boundary/error-boundary';
import { GannetComponentsProvider } from '../provider/provider';
import { findWork } from '../work/work';
import { TextInput } from '../wrappers/text-input';
import { FormModal } from './form-modal';
import { InfoModal } from './info-modal';

/**
 * The given props come after the defaults and override them. The body is 2000 pixels tall, more
 * than the dialog has room for.
 */
async function renderForm(props: Partial<ComponentProps<typeof FormModal>> = {}) {
	const [onSubmit, onCancel] = [vi.fn(), vi.fn()];
	const screen = await render(
		<GannetComponentsProvider stackedElementsZIndex={20}>
			<FormModal
				open
				isEdited={false}
				size="large"
				title="Create"
				submitButtonText="Create"
				onSubmit={onSubmit}
				onCancel={onCancel}
				data-testid="create"
				{...props}
			>
				<TextInput label="Title" defaultValue="orders" />
				<div style={{ height: 2000 }} data-testid="tall" />
			</FormModal>
		</GannetComponentsProvider>,
	);
	return { screen, onSubmit, onCancel };
}

test('a form is submitted once by Enter and by its button, and cancelled in three ways', async () => {
	await page.viewport(1200, 800);
	const { screen, onSubmit, onCancel } = await renderForm();
	const dialog = screen.getByRole('dialog', { name: 'Create' });
	// `size` is "large" here, but `Modal` gives all dialogs the same width.
	expect(dialog.element().clientWidth).toBe(600);
	expect(getComputedStyle(screen.getByTestId('create').element()).zIndex).toBe('20');
	await screen.getByRole('textbox').click();
	// Enter in a text field submits the form as a click on its submit button would.
	await userEvent.keyboard('{Enter}');
	expect(onSubmit).toHaveBeenCalledTimes(1);
	await screen.getByTestId('submit-button').click();
	expect(onSubmit).toHaveBeenCalledTimes(2);
	await screen.getByTestId('cancel-button').click();
	await screen.getByRole('button', { name: 'Close modal' }).click();
	await userEvent.keyboard('{Escape}');
	// The button, the icon and Escape, once each; the dialog is still open because the mock
	// doesn't close it.
	expect(onCancel).toHaveBeenCalledTimes(3);
});

test('while it is disabled, neither Enter nor the button submits', async () => {
	const { screen, onSubmit } = await renderForm({ submitDisabled: true, variant: 'danger' });
	await screen.getByRole('textbox').click();
	// A browser doesn't submit a form by Enter while its default button is disabled.
	await userEvent.keyboard('{Enter}');
	// Forced, as the click would otherwise wait for the button to become enabled.
	await screen.getByTestId('submit-button').click({ force: true });
	expect(onSubmit).not.toHaveBeenCalled();
});

test('tall content scrolls inside the dialog, unless it may stand out of it', async () => {
	const bodyHeight = async (scroll: boolean) => {
		const { screen } = await renderForm({ scroll });
		// The children lie directly in the element of `ModalBody`, so the parent is the one that
		// scrolls.
		const body = screen.getByTestId('tall').element().parentElement as HTMLElement;
		const { overflowY } = getComputedStyle(body);
		// The second form would otherwise be drawn beside the first, and the test id would match
		// two elements.
		await screen.unmount();
		return overflowY;
	};
	expect([await bodyHeight(true), await bodyHeight(false)]).toEqual(['auto', 'visible']);
});

test('a message closes by its button, its icon and Escape', async () => {
	const onClose = vi.fn();
	function Message() {
		const [showCloseButton, setShowCloseButton] = useState(true);
		const close = () => {
			onClose();
			// Takes the button away after the first closing, so the icon and Escape are tried on a
			// dialog without a footer.
			setShowCloseButton(false);
		};
		return <InfoModal open title="Imported" showCloseButton={showCloseButton} onClose={close} />;
	}
	const screen = await render(<Message />);
	await screen.getByTestId('close-button').click();
	expect(screen.getByTestId('close-button').elements()).toEqual([]);
	await screen.getByRole('button', { name: 'Close modal' }).click();
	await userEvent.keyboard('{Escape}');
	expect(onClose).toHaveBeenCalledTimes(3);
});

test('what was written is asked for before Escape or the icon closes the dialog, and named to whoever ends its tab', async () => {
	const { screen, onCancel } = await renderForm({ isEdited: true });
	await expect.element(screen.getByRole('dialog', { name: 'Create' })).toBeVisible();
	// The name comes from the heading that is found in the dialog.
	expect(findWork()).toEqual(['what you have written in "Create"']);
	expect(findWork('a tab')).toEqual([]);
	const question = screen.getByRole('dialog', { name: 'Are you sure you want to close the dialog?' });
	// `Modal` refuses to close at once and asks instead; Cancel in the question leaves the dialog
	// open and `onCancel` uncalled.
	await userEvent.keyboard('{Escape}');
	await question.getByRole('button', { name: 'Cancel' }).click();
	await expect.element(question).not.toBeInTheDocument();
	expect(onCancel).not.toHaveBeenCalled();
	await screen.getByRole('button', { name: 'Close modal' }).click();
	await question.getByRole('button', { name: 'Close dialog' }).click();
	// Waited for, because the dialog is closed only after the answer's promise has resolved.
	await vi.waitFor(() => expect(onCancel).toHaveBeenCalledOnce());
	// The form's own Cancel button calls `onCancel` without a question, which makes the second
	// call.
	await screen.getByTestId('cancel-button').click();
	expect(onCancel).toHaveBeenCalledTimes(2);
	await screen.unmount();
	// A dialog that is gone has no work to protect any more.
	expect(findWork()).toEqual([]);
});

test('a dialog over another goes by its own title', async () => {
	const { screen } = await renderForm();
	await render(
		<InfoModal open title="Help" onClose={() => {}}>
			Text
		</InfoModal>,
	);
	// Hidden elements are included because the dialog below may be hidden from assistive
	// technology while another is over it.
	for (const name of ['Create', 'Help'])
		await expect.element(screen.getByRole('dialog', { name, includeHidden: true })).toBeInTheDocument();
});

test('a dialog that fails can be closed or tried again, and what is around it stays', async () => {
	vi.spyOn(console, 'error').mockImplementation(() => {});
	const onError = vi.fn();
	// Throws while rendering, which is what an error boundary catches.
	const Content = ({ isBroken }: { isBroken: boolean }) => {
		if (isBroken) throw new Error('Out of order');
		return 'Works';
	};
	const draw = (open: boolean, isBroken: boolean) => (
		<ErrorBoundary onError={onError}>
			<p>Rest</p>
			<InfoModal open={open} title="Help" onClose={onClose}>
				<Content isBroken={isBroken} />
			</InfoModal>
		</ErrorBoundary>
	);
	// Declared after `draw` but before its first call, which is when it is read.
	const onClose = vi.fn();
	const screen = await render(draw(true, true));
	const dialog = screen.getByRole('dialog');
	await expect.element(dialog.getByText("This dialog can't be shown.")).toBeVisible();
	// The outer boundary hears of the error although the one inside the dialog shows it, and
	// "Rest" isn't replaced.
	expect(onError).toHaveBeenCalledOnce();
	await userEvent.keyboard('{Escape}');
	expect(onClose).toHaveBeenCalledOnce();
	// Mended content isn't drawn by itself: the message stays until "Try again" is clicked.
	await screen.rerender(draw(true, false));
	await dialog.getByRole('button', { name: 'Try again' }).click();
	await expect.element(dialog.getByText('Works')).toBeVisible();

	// Closes the dialog and breaks its content in one step. While it fades out the fallback is
	// null, so no message flashes up; this has to be checked before the dialog leaves the
	// document.
	await screen.rerender(draw(false, true));
	expect(dialog.element()).not.toHaveTextContent("can't be shown");
	await expect.element(dialog).not.toBeInTheDocument();
	// Opened again, the dialog starts without the earlier error and needs no "Try again".
	await screen.rerender(draw(true, false));
	await expect.element(dialog.getByText('Works')).toBeVisible();
	await expect.element(screen.getByText('Rest')).toBeInTheDocument();
});
