/*
 * Drives real select elements with keys, pointer and wheel to check what handleDrawnLists adds to
 * them. The first two tests use bare lists whose picker the page draws, and the last one the list
 * inside the file dialog. They share the listeners on the window, which are registered once.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { WindowService } from '../protocol';
import { handleDrawnLists } from './drawn-lists';
import { chooseFiles } from './file-dialog';

// Nothing removes these listeners again, so a call in each test would add further ones.
handleDrawnLists();

test('nothing around an open list gets its keys; Enter and Tab take the row under the pointer', async () => {
	document.body.innerHTML = `
		<style>select, ::picker(select) { appearance: base-select }</style>
		<div><select><option>Date</option><option>Double</option><option>String</option></select></div>`;
	const keys: string[] = [];
	const note = ({ key }: KeyboardEvent) => keys.push(key);
	// Even a capturing listener gets nothing from an open list, because the one on the window
	// comes earlier and stops the event.
	document.querySelector('div')?.addEventListener('keydown', note, { capture: true });
	onTestFinished(() => {
		document.body.innerHTML = '';
	});
	const select = page.getByRole('combobox');
	const options = select.getByRole('option');
	await select.click();
	// The arrow key moves only the focus among the rows, so Escape leaves the first value.
	await userEvent.keyboard('{ArrowDown}{Escape}');
	await expect.element(select).toHaveFocus();
	await expect.element(select).toHaveValue('Date');
	await select.click();
	await options.last().hover();
	await userEvent.keyboard('{Enter}');
	await expect.element(select).toHaveValue('String');
	const onChange = vi.fn();
	select.element().addEventListener('change', onChange);
	await select.click();
	await options.nth(1).hover();
	// With Control held, Tab takes no row, and the list stays open for the plain Tab that follows.
	await userEvent.keyboard('{Control>}{Tab}{/Control}');
	await expect.element(select).toHaveValue('String');
	await userEvent.keyboard('{Tab}');
	await expect.element(select).toHaveValue('Double');
	await expect.element(select).toHaveFocus();
	// A row taken with Tab gets its change event from our own code, and it must come once.
	expect(onChange).toHaveBeenCalledOnce();
	expect(keys).toEqual([]);
	// The list is closed now, so the key's target is no longer a row and the surrounding element
	// hears of it.
	await userEvent.keyboard('{Escape}');
	expect(keys).toEqual(['Escape']);
});

test('Enter takes the row that the wheel has brought under the pointer, not one that the arrow keys have', async () => {
	const rows = Array.from({ length: 40 }, (_, index) => `<option>${index}</option>`);
	document.body.innerHTML = `
		<style>select, ::picker(select) { appearance: base-select } ::picker(select) { max-height: 200px }</style>
		<select>${rows.join('')}</select>`;
	onTestFinished(() => {
		document.body.innerHTML = '';
	});
	const select = page.getByRole('combobox');
	await select.click();
	const row = select.getByRole('option').nth(2);
	await row.hover();
	await userEvent.wheel(row, { delta: { y: 300 } });
	let pointed = 0;
	const hasStopped = () => {
		// Scrolling may go on for a while: it is over when two polls in a row find the same row,
		// beyond the third one where the pointer began. Without a hovered row the number is NaN,
		// which passes neither comparison.
		const last = pointed;
		pointed = Number(document.querySelector('option:hover')?.textContent);
		return pointed > 5 && pointed === last;
	};
	await expect.poll(hasStopped).toBe(true);
	await userEvent.keyboard('{Enter}');
	await expect.element(select).toHaveValue(String(pointed));
	await select.click();
	// The pointer rests while these keys scroll the list, and the focus must not jump to the row
	// beneath it: from 12, nine steps lead to 21.
	await userEvent.keyboard('{ArrowDown>9/}{Enter}');
	await expect.element(select).toHaveValue(String(pointed + 9));
});

test('Escape closes the list of kinds before the dialog for files', async () => {
	const service = {
		readFolder: async (path: string) => ({ path, parent: '/', items: [] }),
		findPlace: async () => ({ path: '/home', folder: '/', kind: 'folder' }),
	} as Partial<WindowService> as WindowService;
	// The filter doesn't cover every file, so the dialog adds the kind "All files" itself.
	const chosen = chooseFiles(service, 'open', { filters: [{ name: 'Tables', extensions: ['csv'] }] });
	const kind = page.getByRole('combobox', { name: 'Kind of file' });
	await kind.click();
	await kind.getByRole('option', { name: 'All files' }).click();
	await expect.element(kind).toHaveValue('All files');
	await kind.click();
	await userEvent.keyboard('{Escape}');
	await expect.element(kind).toBeVisible();
	await userEvent.keyboard('{Escape}');
	expect(await chosen).toEqual([]);
});
