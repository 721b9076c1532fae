/*
 * Runs axe over the page in light and in dark colours, with the menu, a message box and the file
 * dialog open in turn. A table pairs what opens each element with the key that closes it, so one
 * loop treats them alike. A stub service answers the file dialog with a fixed folder.
 */
import axe from 'axe-core';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { MenuEntry, WindowService } from '../protocol';
import { chooseFiles } from './file-dialog';
import { createMenuBar } from './menu-bar';
import { showMessageBox } from './message-box';

const createItem = (label: string, submenu?: MenuEntry[]): MenuEntry => ({
	id: 0,
	label,
	accelerator: submenu ? undefined : 'CmdOrCtrl+N',
	enabled: true,
	isNative: false,
	isSeparator: false,
	submenu,
});
const folder = { path: '/home', parent: '/', items: [{ name: 'notes.txt', path: '/home/notes.txt', isFolder: false }] };
const service = {
	readFolder: async () => folder,
	findPlace: async () => ({ path: '/home', folder: '/', kind: 'folder' }),
} as unknown as WindowService;

/** What opens each element of the runtime, and the keys that close it */
const elements: Record<string, [open: () => unknown, close: string]> = {
	menu: [() => userEvent.keyboard('{F10}'), '{Escape}'],
	question: [
		() => void showMessageBox({ title: 'Quit', message: 'Sure?', detail: 'Really?', checkbox: 'Never ask again' }),
		'{Escape}',
	],
	'file dialog': [() => void chooseFiles(service, 'save', { defaultPath: 'a.json' }), '{Escape}'],
};

test.each(['light', 'dark'])("axe finds nothing in the runtime's own elements, %s", async theme => {
	// Axe also reports a page that lacks a title, a language or a main landmark, so the page has
	// them.
	document.title = 'Gannet';
	document.documentElement.lang = 'en';
	document.body.innerHTML = '<main><h1>Connections</h1></main>';
	if (theme === 'light')
		createMenuBar({ minWidth: 0, minHeight: 0, choose() {} }).setMenu([createItem('&File', [createItem('&New')])]);
	for (const [name, [open, close]] of Object.entries(elements)) {
		await open();
		// The theme is set after opening, as an element's host may not exist before.
		for (const element of document.documentElement.children)
			if (element.shadowRoot) (element as HTMLElement).style.colorScheme = theme;
		const { violations } = await axe.run();
		// The name stands on both sides so that a failure tells which element it concerns.
		expect([name, violations.map(({ id, nodes }) => [id, nodes.map(({ html }) => html)])]).toEqual([name, []]);
		await userEvent.keyboard(close);
	}
});
