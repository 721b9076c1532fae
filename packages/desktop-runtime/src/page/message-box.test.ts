/*
 * Asks questions in a browser page and answers them by key or click, to check which button a key
 * means, where the focus goes and how a long text is laid out. Each question is started without
 * awaiting it, because its promise settles only once the dialog is answered.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { showMessageBox } from './message-box';

test('the keyboard answers, and what lies below hears nothing of it', async () => {
	const heard: string[] = [];
	// The box stops keys at the window, which captures before the document, so nothing arrives
	// here.
	document.addEventListener('keydown', event => heard.push(event.key), { capture: true });
	const ask = async (...keys: string[]) => {
		const answer = showMessageBox({ message: 'Quit?', buttons: ['Quit', 'Cancel'], checkbox: 'Do not ask again' });
		await expect.element(page.getByRole('alertdialog')).toBeVisible();
		for (const key of keys) await userEvent.keyboard(`{${key}}`);
		return answer;
	};
	expect(await ask('Enter')).toEqual({ button: 0, checkbox: false });
	expect(await ask('Tab', 'Enter')).toEqual({ button: 1, checkbox: false });
	expect(await ask('Escape')).toEqual({ button: 1, checkbox: false });
	expect(heard).toEqual([]);
});

test('a question may begin with its harmless button, and the focus comes back after the answer', async () => {
	const input = document.body.appendChild(document.createElement('input'));
	input.focus();
	const answer = showMessageBox({ message: 'Replace?', buttons: ['Replace', 'Cancel'], defaultButton: 1 });
	expect(document.activeElement?.shadowRoot?.activeElement?.textContent).toBe('Cancel');
	// Cancel is drawn first as the default, so Tab moves on to Replace, whose index is still 0.
	await userEvent.keyboard('{Tab}{Enter}');
	expect(await answer).toMatchObject({ button: 0 });
	expect(document.activeElement).toBe(input);
});

test('question and buttons stay in sight around a long list of what would be lost', async () => {
	const answer = showMessageBox({ message: 'Quit?', detail: 'a document\n'.repeat(200) });
	const button = page.getByRole('button', { name: 'OK' });
	expect(page.getByText('Quit?').element().getBoundingClientRect().top).toBeGreaterThan(0);
	expect(button.element().getBoundingClientRect().bottom).toBeLessThan(innerHeight);
	await button.click();
	await answer;
});
