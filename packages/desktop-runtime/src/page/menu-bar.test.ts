/*
 * Drives one menu bar with real keys and clicks and checks that it borrows the focus unseen. The
 * bar is made once for the module, and `choose` is a mock that looks at the page at the moment a
 * command runs. The test goes through an input by keyboard, then through an editable paragraph by
 * mouse and Escape.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { MenuEntry } from '../protocol';
import { createMenuBar } from './menu-bar';

const createItem = (label: string, more: Partial<MenuEntry> = {}): MenuEntry => ({
	id: 0,
	label,
	enabled: true,
	isNative: false,
	isSeparator: false,
	...more,
});

/**
 * The document's active element is just the shadow host. The first child of an item is its label,
 * without the accelerator.
 */
const getFocusedItem = () => document.activeElement?.shadowRoot?.activeElement?.firstChild?.textContent;

const choose = vi.fn();
createMenuBar({ minWidth: 0, minHeight: 0, choose }).setMenu([
	createItem('&File', { submenu: [createItem('&New', { accelerator: 'CmdOrCtrl+N' }), createItem('Close')] }),
	createItem('&Edit', { submenu: [createItem('Undo', { enabled: false }), createItem('Copy')] }),
]);

test('an open menu has the focus, and the page gets it back with its selection before the command runs', async () => {
	document.body.innerHTML = '<input value="some text"><p contenteditable="true">an editor</p>';
	const [input, editor] = document.body.children as unknown as [HTMLInputElement, HTMLElement];
	const heard: string[] = [];
	for (const type of ['focusin', 'focusout', 'keydown'])
		document.addEventListener(type, event => heard.push(event.type), { capture: true });

	input.focus();
	input.setSelectionRange(5, 9);
	await userEvent.keyboard('{F10}');
	// F10 itself still reaches the page, as no menu is open yet.
	heard.length = 0;
	expect(getFocusedItem()).toBe('New');
	await expect.element(page.getByRole('menuitem', { name: 'File', expanded: true })).toBeVisible();
	choose.mockImplementationOnce(() => {
		expect(document.activeElement).toBe(input);
		expect([input.selectionStart, input.selectionEnd]).toEqual([5, 9]);
	});
	// Right opens Edit at Copy, since the disabled Undo is skipped.
	await userEvent.keyboard('{ArrowRight}{Enter}');
	expect(choose.mock.lastCall).toMatchObject([{ label: 'Copy' }]);
	expect(heard).toEqual([]);

	editor.focus();
	getSelection()?.selectAllChildren(editor);
	// Opened by mouse, a menu has no active item, so its entry in the bar holds the focus.
	await page.getByRole('menuitem', { name: 'File' }).click();
	expect(getFocusedItem()).toBe('File');
	await userEvent.keyboard('{Escape}');
	expect([document.activeElement, String(getSelection())]).toEqual([editor, 'an editor']);
});
