/*
 * Types into the save dialog while stub services answer for the file system, and checks the path
 * it fulfils with. One test is about the selected part of the name, the other about a start that
 * is slower than the user.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { FilePlace, WindowService } from '../protocol';
import { chooseFiles } from './file-dialog';

const readFolder = async (path: string) => ({ path, parent: '/', items: [] });

test('what is typed over the suggested name leaves its ending, and is taken whole', async () => {
	const findPlace = async (_folder: string, name: string): Promise<FilePlace> => ({
		path: `/exports/${name}`,
		folder: '/exports',
		kind: 'missing',
	});
	const service = { findPlace, readFolder } as Partial<WindowService> as WindowService;
	// Only "shop.orders" is selected, up to the last dot, so typing "mine" gives "mine.csv".
	const chosen = chooseFiles(service, 'save', { defaultPath: 'shop.orders.csv' });
	await userEvent.keyboard('mi');
	// With this key an input method accepts a word.
	const accept = new KeyboardEvent('keydown', { key: 'Enter', isComposing: true, bubbles: true, composed: true });
	// Were this Enter taken for a choice, the dialog would end with "mi.csv".
	document.activeElement?.shadowRoot?.activeElement?.dispatchEvent(accept);
	await userEvent.keyboard('ne{Enter}');
	expect(await chosen).toEqual(['/exports/mine.csv']);
});

test('a file that is named before the dialog shows its folder goes there all the same', async () => {
	localStorage.setItem('gannet-last-folder', '/exports');
	let answer = () => {};
	const isAsked = new Promise<void>(resolve => (answer = resolve));
	const findPlace = vi.fn(async (folder: string, name: string): Promise<FilePlace> => {
		// A name that is looked up before the folder is known would end up in "/home".
		if (name) return { path: `${folder || '/home'}/${name}`, folder, kind: 'missing' };
		await isAsked;
		return { path: folder, folder: '/', kind: 'folder' };
	});
	const chosen = chooseFiles({ findPlace, readFolder } as Partial<WindowService> as WindowService, 'save', {});
	await userEvent.keyboard('orders.json{Enter}');
	// Only now does the dialog learn its folder, for which the save has been waiting.
	answer();
	expect(await chosen).toEqual(['/exports/orders.json']);
});
