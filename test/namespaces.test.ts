/*
 * Walks through the life of a database in the sidebar: it is created with a time series, gets a
 * second collection that is renamed and dropped, and is dropped itself. goTo presses a key until
 * the focused element has a given name, press sends keys in a row, and listCollections asks the
 * server what exists. Each step starts from the focus that the one before left behind, so none can
 * be moved or left out by itself.
 */
import { startDeployment } from '@gannet/test-deployment/host';
import { expect, onTestFinished, test } from 'vitest';
import { startProgram } from './program';

test('by keyboard alone, a database with two collections is made in the sidebar, changed and dropped', async () => {
	const deployment = await startDeployment();
	onTestFinished(() => deployment.close());
	const program = await startProgram({ args: [deployment.connectionString] });
	onTestFinished(() => program.stop());
	const window = await program.getWindow();
	const { keyboard } = window;
	const row = (name: string) => window.getByRole('treeitem', { name, exact: true });
	const dialog = window.getByRole('dialog');
	// Gives entries such as "readings: timeseries". Internal collections are left out, and sorting
	// makes the result independent of the server's order.
	const listCollections = async () => {
		const { cursor } = await deployment.run('lab', { listCollections: 1 });
		return cursor.firstBatch
			.filter(({ name }: { name: string }) => !name.startsWith('system.'))
			.map(({ name, type }: { name: string; type: string }) => `${name}: ${type}`)
			.sort();
	};

	/** Presses Tab, or another key, until it comes to what has the name. */
	async function goTo(name: string, key = 'Tab') {
		// Tries the ARIA label, then the first label of a form field, then the text. An empty ARIA
		// label counts as a name, as only null and undefined lead on to the next.
		const getName = () =>
			window.evaluate<string | undefined>(`(() => {
				const { ariaLabel, labels, textContent } = document.activeElement ?? {};
				return ariaLabel ?? labels?.[0]?.textContent ?? textContent;
			})()`);
		const passed: (string | undefined)[] = [];
		// Presses at least once, so an element that has the focus already is reached only by
		// coming round to it again.
		do {
			if (passed.length > 40) throw new Error(`There is no "${name}" among ${passed.join(', ')}`);
			await keyboard.press(key);
			// The name has to match exactly, including case: "Drop collection" is the entry of the
			// menu, "Drop Collection" the button of the dialog.
			passed.push(await getName());
		} while (passed.at(-1) !== name);
	}
	async function press(...keys: string[]) {
		for (const key of keys) await keyboard.press(key);
	}

	const connection = new URL(deployment.connectionString).host;
	await window.getByRole('treeitem', { name: connection, expanded: true }).waitFor();
	await goTo(connection);
	await goTo('Create database');
	await press('Enter');
	// Typing before the dialog has taken the focus would send the letters to the sidebar, where
	// they jump between rows.
	await dialog.locator('input:focus').waitFor();
	await keyboard.type('lab');
	await press('Tab');
	await keyboard.type('readings');
	await goTo('Time-Series');
	await press('Space');
	await goTo('timeField');
	await keyboard.type('time');
	await press('Enter');
	await window.getByRole('tab', { name: 'readings', selected: true }).waitFor();
	// The sidebar gathers changes, and follows a moment later.
	await row('lab').waitFor();
	// The type shows that the choice of a time series reached the server.
	expect(await listCollections()).toEqual(['readings: timeseries']);

	// The focus is back at the button, two steps from its row. A letter leads to the row that begins with it.
	await press('Shift+Tab', 'Shift+Tab', 'l');
	await goTo('Create collection');
	await press('Enter');
	await dialog.locator('input:focus').waitFor();
	await keyboard.type('notes');
	await press('Enter');
	await window.getByRole('tab', { name: 'notes', selected: true }).waitFor();
	await row('notes').waitFor();

	await press('Shift+Tab', 'n');
	await goTo('Show actions');
	await press('Enter');
	await goTo('Rename collection', 'ArrowDown');
	await press('Enter');
	await dialog.locator('input:focus').waitFor();
	// Selects the old name, so that typing replaces it instead of adding to it.
	await press('Control+a');
	await keyboard.type('memos');
	await press('Enter');
	// Renaming takes a second confirmation, after the name has been entered.
	await goTo('Yes, rename collection');
	await press('Enter');
	await window.getByRole('tab', { name: 'memos', selected: true }).waitFor();
	await row('memos').waitFor();
	// The new name stands in place of the old one, and the other collection is untouched.
	expect(await listCollections()).toEqual(['memos: collection', 'readings: timeseries']);

	// No Shift+Tab this time: the letter works only if the focus has returned to the tree.
	await press('m');
	await goTo('Show actions');
	await press('Enter');
	await goTo('Drop collection', 'ArrowDown');
	await press('Enter');
	await dialog.locator('input:focus').waitFor();
	// The name has to be typed again to confirm the drop.
	await keyboard.type('memos');
	await goTo('Drop Collection');
	await press('Enter');
	await row('memos').waitFor({ state: 'detached' });
	expect(await listCollections()).toEqual(['readings: timeseries']);

	await press('Home', 'l');
	await goTo('Drop database');
	await press('Enter');
	await dialog.locator('input:focus').waitFor();
	await keyboard.type('lab');
	await goTo('Drop Database');
	await press('Enter');
	await row('lab').waitFor({ state: 'detached' });
	// The database still held the time series, which has to go with it.
	expect(await listCollections()).toEqual([]);
	await window.getByRole('tab', { name: 'readings' }).waitFor({ state: 'detached' });
	// The row that had the focus is gone, so another row has to have taken it over.
	expect(await window.evaluate<string>('document.activeElement?.role')).toBe('treeitem');
});
