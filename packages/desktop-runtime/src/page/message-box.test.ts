import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { showMessageBox } from './message-box';

test('the keyboard answers, and what lies below hears nothing of it', async () => {
	const heard: string[] = [];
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
