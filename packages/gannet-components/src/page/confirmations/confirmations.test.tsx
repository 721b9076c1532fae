/*
 * Asks questions in a real browser page and answers them there by click, key, abort or unmount.
 * The state behind the questions belongs to the module, so the provider is rendered before each
 * test and has to be there before the first question. A test keeps the promise, acts on the
 * dialog, and awaits the promise after that: awaited earlier, it would wait for an answer that
 * nobody gives.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { GannetComponentsProvider } from '../provider/provider';
import { findWork } from '../work/work';
import { showConfirmation } from './confirmations';
import { showErrorDetails, showPrompt } from './prompts';

const confirm = page.getByRole('button', { name: 'Confirm' });
const cancel = page.getByRole('button', { name: 'Cancel' });
/**
 * The promise can settle before the dialog has left the page, and elements() is a snapshot that
 * doesn't wait, so it is polled.
 */
const isClosed = () => vi.waitFor(() => expect(page.getByRole('dialog').elements()).toEqual([]));

let unmount: () => void | Promise<void>;

beforeEach(async () => {
	// The inner provider must not draw the questions a second time: a locator that finds two
	// matching buttons refuses to click.
	({ unmount } = await render(
		<GannetComponentsProvider>
			<GannetComponentsProvider />
		</GannetComponentsProvider>,
	));
});

describe('showConfirmation', () => {
	test('gives the answer, for each way to give it', async () => {
		const confirmed = showConfirmation({});
		await expect.element(page.getByRole('dialog', { name: 'Are you sure?' })).toBeVisible();
		await confirm.click();
		expect(await confirmed).toBe(true);
		await isClosed();

		// The button is looked up by its own label here, as buttonText replaces "Confirm".
		const cancelled = showConfirmation({ title: 'Drop it?', buttonText: 'Drop' });
		await expect.element(page.getByRole('button', { name: 'Drop' })).toBeVisible();
		await cancel.click();
		expect(await cancelled).toBe(false);

		const escaped = showConfirmation({});
		// A key press doesn't wait for a dialog as a click on a locator does: without this line
		// Escape could come before the question.
		await expect.element(confirm).toBeVisible();
		await userEvent.keyboard('{Escape}');
		expect(await escaped).toBe(false);
	});

	test('a question that opens below a double click isn’t answered by it', async () => {
		const answer = vi.fn();
		void showConfirmation({}).then(answer);
		await expect.element(confirm).toBeVisible();
		// Dispatched by hand, because detail is the click count: 2 marks the second click of a
		// double click.
		confirm.element().dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail: 2 }));
		await userEvent.keyboard('{Escape}');
		// A promise settles once. Had the click confirmed the question, the answer would be true
		// and Escape could no longer make it false.
		await vi.waitFor(() => expect(answer).toHaveBeenCalledWith(false));
	});

	test('a newer question cancels the one on the screen, whose signal has no say any more', async () => {
		const controller = new AbortController();
		const first = showConfirmation({ title: 'First', signal: controller.signal });
		const second = showConfirmation({ title: 'Second' });
		expect(await first).toBe(false);
		// The second question has answered the first with false, which also removed the first
		// one's abort listener. This abort therefore finds nothing to take back, and "Second"
		// stays.
		controller.abort();
		await expect.element(page.getByRole('dialog', { name: 'Second' })).toBeVisible();
		await confirm.click();
		expect(await second).toBe(true);
	});

	test('an abort takes the question back, also one that came before it', async () => {
		const controller = new AbortController();
		const { signal } = controller;
		const shown = showConfirmation({ hideConfirmButton: true, signal });
		await expect.element(cancel).toBeVisible();
		expect(confirm.elements()).toEqual([]);
		controller.abort(new Error('Not needed any more'));
		await expect(shown).rejects.toThrow('Not needed any more');
		await isClosed();
		// The signal is already aborted, so throwIfAborted rejects the promise before anything is
		// drawn. That is why the next line can look once, without polling.
		await expect(showConfirmation({ signal })).rejects.toThrow('Not needed any more');
		expect(page.getByRole('dialog').elements()).toEqual([]);
	});

	test('the text that has to be typed has to be exact', async () => {
		const answer = showConfirmation({ requiredInputText: 'orders' });
		const field = page.getByLabelText('Type "orders" to confirm your action');
		// One letter short of "orders": a beginning of the text isn't enough.
		await field.fill('order');
		await expect.element(confirm).toHaveAttribute('aria-disabled', 'true');
		await field.fill('orders');
		await confirm.click();
		expect(await answer).toBe(true);
	});

	test('a question is cancelled when the window around it goes', async () => {
		const answer = showConfirmation({});
		// Nobody is left to answer once the drawing ends, so the open question has to be settled
		// with false, or its caller would wait for good.
		await unmount();
		expect(await answer).toBe(false);
	});
});

test('showPrompt gives the text, or null', async () => {
	const field = page.getByRole('textbox', { name: 'Name' });
	const ask = () => showPrompt({ title: 'Rename', description: 'A better name', label: 'Name', defaultValue: 'a' });
	// Nothing is typed, so the answer is still the default value it started with.
	const untouched = ask();
	await confirm.click();
	expect(await untouched).toBe('a');

	const changed = ask();
	await field.fill('b');
	// Works because the Confirm button is the submit button of the prompt's form.
	await userEvent.keyboard('{Enter}');
	expect(await changed).toBe('b');

	const cancelled = ask();
	await field.fill('c');
	// Cancel doesn't go through shouldClose, so the prompt gives null without a second question,
	// although "c" differs from the default "a".
	await cancel.click();
	expect(await cancelled).toBeNull();
});

test('Escape loses what was typed in a prompt only when the user says so', async () => {
	const field = page.getByRole('textbox', { name: 'Name' });
	const answer = showPrompt({ title: 'Rename', label: 'Name', defaultValue: 'a' });
	// An open prompt counts as work only while its text differs from the default value.
	expect(findWork()).toEqual([]);
	await field.fill('orders of spring');
	expect(findWork()).toEqual(['what you have written in "Rename"']);
	// Escape goes through shouldClose, and the text has changed: both together make showPrompt ask
	// before it gives up the text.
	await userEvent.keyboard('{Escape}');
	await expect.element(page.getByRole('dialog', { name: 'Are you sure you want to close the dialog?' })).toBeVisible();
	// Refusing to close makes showPrompt ask its question anew, with the typed text as the field's
	// default value, so nothing is lost.
	await cancel.click();
	await expect.element(field).toHaveValue('orders of spring');
	await userEvent.keyboard('{Escape}');
	await page.getByRole('button', { name: 'Close dialog' }).click();
	expect(await answer).toBeNull();
	expect(findWork()).toEqual([]);
});

test('showErrorDetails shows the details as JSON, with one button', async () => {
	showErrorDetails({ details: { code: 121 }, closeAction: 'back to list' });
	await expect.element(page.getByTestId('error-details-json')).toHaveTextContent('"code": 121');
	// The first letter of each word is raised: "back to list" becomes "Back To List".
	await page.getByRole('button', { name: 'Back To List' }).click();
	expect(cancel.elements()).toEqual([]);
	await isClosed();
});
