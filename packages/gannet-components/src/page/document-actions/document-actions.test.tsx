/*
 * Runs the footer and the action buttons in a browser against real document models. Many steps
 * call the model's own update methods, as an owner would while saving, and then read the footer's
 * `data-status` or message. An event of the model reaches the page only after React has drawn
 * again, so such reads wait, unless an awaited render or rerender came between.
 */
import { Document } from '@gannet/document-model';
import type { ComponentProps } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { DocumentList } from '../document-editor/document-list';
import { PerformanceSignals } from '../insights/performance-signals';
import { KeylineCard } from '../keyline-card/keyline-card';
import { GannetComponentsProvider } from '../provider/provider';

const { DocumentActionsGroup, DocumentEditActionsFooter } = DocumentList;

const footer = page.getByTestId('document-footer');
const status = () => footer.element().getAttribute('data-status');
const message = () => page.getByTestId('document-footer-message').element().textContent;
const button = (name: string) => page.getByRole('button', { name });

type FooterProps = Partial<ComponentProps<typeof DocumentEditActionsFooter>>;

/**
 * Later spreads win: the spies come first, then the props of the test, then those of one `update`.
 * A prop that an `update` leaves out therefore falls back to the test's first props, not to those
 * of the update before. The card has the role by which the footer finds where to listen for keys,
 * and its `tabIndex` lets a test focus it.
 */
async function showFooter(document: Document, props: FooterProps = {}) {
	const calls = { onUpdate: vi.fn(), onDelete: vi.fn(), onCancel: vi.fn() };
	const draw = (more: FooterProps) => (
		<GannetComponentsProvider>
			<KeylineCard role="group" tabIndex={-1}>
				<div>
					<DocumentEditActionsFooter doc={document} editing deleting={false} {...calls} {...props} {...more} />
				</div>
			</KeylineCard>
		</GannetComponentsProvider>
	);
	const screen = await render(draw({}));
	return { ...calls, update: (more: FooterProps) => screen.rerender(draw(more)) };
}

afterEach(() => {
	vi.useRealTimers();
});

test('the footer follows a change from the first letter to its end', async () => {
	vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
	const document = new Document({ a: 1, b: 2 });
	const { onUpdate, update } = await showFooter(document, { editing: false });
	expect(footer.elements()).toEqual([]);
	await update({ editing: true });
	expect(status()).toBe('Editing');
	await expect.element(button('Update')).toHaveAttribute('aria-disabled', 'true');

	const [a, b] = document.elements;
	a.edit(5);
	await vi.waitFor(() => expect(status()).toBe('Modified'));
	// Two fields are made invalid so that mending one isn't enough: the status is asked of the
	// whole document and stays "ContainsErrors" until `b` is reverted too. The edit of `a` then
	// still counts, which gives "Modified" and not "Editing".
	a.setInvalid('x', 'Int32', 'no number');
	b.setInvalid('y', 'Int32', 'no number');
	await vi.waitFor(() => expect(message()).toBe('Update not permitted while document contains errors.'));
	a.edit(5);
	await vi.waitFor(() => expect(status()).toBe('ContainsErrors'));
	b.revert();
	await vi.waitFor(() => expect(status()).toBe('Modified'));

	await button('Update').click();
	expect(onUpdate).toHaveBeenLastCalledWith(false);
	document.onUpdateStart();
	// A late change doesn't let the same update start twice.
	b.edit(7);
	await vi.waitFor(() => expect(status()).toBe('UpdateStart'));
	await expect.element(button('Update')).toHaveAttribute('aria-disabled', 'true');
	// A blocked update turns the button into "Replace", and the same click handler now passes
	// `true`.
	document.onUpdateBlocked();
	await button('Replace').click();
	expect(onUpdate).toHaveBeenLastCalledWith(true);

	document.startEditing();
	document.onUpdateSuccess({ a: 5 });
	// The owner ends the editing while the success is on show. The notice has to outlive that, as
	// a stored status goes before `editing`.
	await update({ editing: false });
	expect(message()).toBe('Document updated.');
	const height = () => page.getByRole('group').element().clientHeight;
	const withNotice = height();
	// One millisecond short of the two seconds. The check that follows doesn't wait, because
	// `vi.waitFor` moves a faked clock on by itself and could end the notice early.
	vi.advanceTimersByTime(1999);
	expect(footer.getByRole('button').elements()).toEqual([]);
	vi.advanceTimersByTime(1);
	await vi.waitFor(() => expect(footer.elements()).toEqual([]));
	// Or the button of the next document would move away from under the pointer.
	expect(height()).toBe(withNotice);
});

test('Ctrl+Enter updates from anywhere in the card, but overwrites nothing that others have written', async () => {
	const document = new Document({ a: 1 });
	const { onUpdate } = await showFooter(document);
	// Focus goes to the card itself, outside the footer, so the key has to be caught by the
	// listener on the card.
	const press = (keys: string) => {
		(page.getByRole('group').element() as HTMLElement).focus();
		return userEvent.keyboard(keys);
	};
	await press('{Control>}{Enter}{/Control}');
	document.get('a')?.edit(5);
	await vi.waitFor(() => expect(status()).toBe('Modified'));
	await press('{Enter}');
	expect(onUpdate).not.toHaveBeenCalled();
	// Enter is held for three keydowns. The first one updates, the two repeats are swallowed.
	await press('{Control>}{Enter>3/}{/Control}');
	document.onUpdateBlocked();
	await vi.waitFor(() => expect(status()).toBe('UpdateBlocked'));
	await press('{Control>}{Enter}{/Control}');
	// One call from three presses with Ctrl: the first came before there was a change, the last
	// while the update was blocked.
	expect(onUpdate.mock.calls).toEqual([[false]]);
});

test('what others have written is replaced only by a press of its own', async () => {
	const document = new Document({ a: 1 });
	const { onUpdate } = await showFooter(document);
	// Blocks at once, so "Replace" appears in the place of "Update" while the user may still be
	// clicking or holding the key.
	onUpdate.mockImplementation(() => document.onUpdateBlocked());
	document.get('a')?.edit(2);
	await button('Update').click();
	// A `detail` of 2 marks the second click of a double click, which began on "Update" and must
	// not count for "Replace".
	const secondClick = new MouseEvent('click', { bubbles: true, cancelable: true, detail: 2 });
	button('Replace').element().dispatchEvent(secondClick);

	// A change takes back the blocked state, so "Update" is offered again for the second half,
	// with a held key.
	document.get('a')?.edit(3);
	await expect.element(button('Update')).toBeVisible();
	(button('Update').element() as HTMLElement).focus();
	await userEvent.keyboard('{Enter>3/}');
	await expect.element(button('Replace')).toBeVisible();
	// One `false` for the click and one for the key. A `true` would mean that the same gesture had
	// gone on to overwrite.
	expect(onUpdate.mock.calls).toEqual([[false], [false]]);
});

test('a new update within two seconds of the last keeps the footer', async () => {
	vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
	const document = new Document({ a: 1 });
	await showFooter(document, { editing: false, initialStatus: 'UpdateSuccess' });
	document.onUpdateStart();
	await vi.waitFor(() => expect(status()).toBe('UpdateStart'));
	// Well past the two seconds of the success. Had its timer not been cleared when the status
	// changed, the footer would vanish in the middle of the update.
	vi.advanceTimersByTime(5000);
	expect(message()).toBe('Updating document…');
});

test('errors are told with their details', async () => {
	const document = new Document({ a: 1 });
	await showFooter(document);
	document.onUpdateError(new Error('not authorized'));
	await vi.waitFor(() => expect(message()).toBe('not authorized'));
	// The button depends on details, which the first error lacks and the second carries as
	// `errInfo`.
	expect(button('VIEW ERROR DETAILS').elements()).toEqual([]);
	document.onUpdateError(Object.assign(new Error('failed validation'), { errInfo: { failingDocumentId: 7 } }));
	await button('VIEW ERROR DETAILS').click();
	const dialog = page.getByRole('dialog', { name: 'Error details' });
	await expect.element(dialog.getByTestId('error-details-json')).toHaveTextContent('"failingDocumentId": 7');
	await dialog.getByRole('button', { name: 'Close', exact: true }).click();
});

test('what the owner knows of the text hides neither a running update nor a deletion', async () => {
	const document = new Document({ a: 1 });
	const { update, onDelete, onCancel } = await showFooter(document, { alwaysForceUpdate: true });
	const shown: (string | null)[] = [];
	const show = async (props: FooterProps) => {
		await update(props);
		shown.push(status());
	};
	// The model itself is never changed here, so "Modified" and "ContainsErrors" come from the
	// props alone. Known mistakes replace a failed update, a mere modification doesn't, and
	// neither replaces a running one.
	await show({ modified: true });
	await expect.element(button('Replace')).toBeVisible();
	await show({ modified: true, containsErrors: true });
	document.onUpdateStart();
	await show({ modified: true });
	document.onUpdateError(new Error('no'));
	await show({ modified: true });
	await show({ modified: true, containsErrors: true });
	expect(shown).toEqual(['Modified', 'ContainsErrors', 'UpdateStart', 'UpdateError', 'ContainsErrors']);

	document.finishEditing();
	document.cancel();
	await button('Cancel').click();
	// Both flags of the owner stay set, yet the deletion is what the footer tells of.
	const deletion = { editing: false, deleting: true, modified: true, containsErrors: true };
	await update(deletion);
	expect(message()).toBe('Document flagged for deletion.');
	await button('Delete').click();
	expect(onDelete).toHaveBeenCalledOnce();
	const cancelled = vi.fn();
	// The model is no longer being edited, so taking back the deletion cancels it as well. During
	// editing that call is left out to keep the edits.
	document.on('Document::Cancel', cancelled);
	await button('Cancel').click();
	expect(cancelled).toHaveBeenCalledOnce();
	expect(onCancel).toHaveBeenCalledTimes(2);
});

test('errors are still known after the card was out of view', async () => {
	const document = new Document({ a: 1 });
	// Set before the footer exists, so no event can tell of it: the status must be read from the
	// document.
	document.get('a')?.setInvalid('x', 'Int32', 'no number');
	await showFooter(document);
	expect(status()).toBe('ContainsErrors');
});

/**
 * The style that hides a button sits on the wrapper around it. The button's own computed opacity
 * would stay 1.
 */
const opacityOf = (name: string) =>
	getComputedStyle(button(name).element().closest('[data-action-item]') as Element).opacity;

test('the actions show under the pointer and for the keyboard, insights always', async () => {
	localStorage.setItem('gannet_guide_cues', '[{"cueId":"insights"}]');
	await render(
		<>
			<p>Elsewhere</p>
			<div style={{ position: 'relative', height: 100 }}>
				<DocumentActionsGroup
					onEdit={vi.fn()}
					onClone={vi.fn()}
					insights={PerformanceSignals.get('bloated-document')}
				/>
				<p style={{ paddingTop: 50 }}>Card</p>
			</div>
		</>,
	);
	// The pointer may still lie over the card, which asks for `:hover` when it is mounted.
	await page.getByText('Elsewhere').hover();
	await vi.waitFor(() => expect(opacityOf('Edit document')).toBe('0'));
	await expect.element(page.getByTestId('insight-badge-button')).toBeVisible();
	await page.getByText('Card').hover();
	await vi.waitFor(() => expect(opacityOf('Edit document')).toBe('1'));
	await page.getByText('Elsewhere').hover();
	await vi.waitFor(() => expect(opacityOf('Edit document')).toBe('0'));
	// The group reacts to focus only if it matches `:focus-visible`, which focus set by a script
	// need not do without this option. Focus on one button shows its neighbours too.
	(button('Clone document').element() as HTMLElement).focus({ focusVisible: true } as FocusOptions);
	await vi.waitFor(() => expect(opacityOf('Edit document')).toBe('1'));
});

test('copying is told when it happened, and when it didn’t', async () => {
	const onCopy = vi.fn<() => Promise<void>>();
	await render(
		<div style={{ position: 'relative', height: 100 }}>
			<DocumentActionsGroup onCopy={onCopy} />
		</div>,
	);
	const tooltip = page.getByRole('tooltip');
	for (const [settle, outcome] of [
		['resolve', 'Copied!'],
		['reject', "Couldn't copy"],
	] as const) {
		// Keeps the promise open until the test settles it, so that the check between the click
		// and the end can prove that nothing is told too soon.
		let settleWriting = () => {};
		onCopy.mockReturnValueOnce(
			new Promise((resolve, reject) => {
				settleWriting = settle === 'resolve' ? resolve : () => reject(new Error('no access'));
			}),
		);
		await button('Copy document to clipboard').click();
		expect(tooltip.elements().map(element => element.textContent)).not.toContain(outcome);
		settleWriting();
		await expect.element(tooltip).toHaveTextContent(outcome);
		// The outcome goes after 1200 milliseconds of real time, and the next round begins without
		// it.
		await expect.element(tooltip).not.toHaveTextContent(outcome);
	}
});
