/*
 * Plays one long session with the keyboard and checks what a screen reader would tell on the way.
 * The script in listen runs in the page and gathers the told texts in a global list; goTo moves
 * the focus, and hear waits for a text in that list and remembers how far it has come. A separate
 * client looks into the database to confirm what the window claims. The steps form a chain: the
 * document inserted halfway changes the counts expected later, and the pipeline left unsaved
 * brings up the warnings near the end.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { VeltoClient } from '@gannet/driver/host';
import { startDemoDeployment } from '@gannet/test-deployment/host';
import type { Locator, Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { startProgram } from './program';

/**
 * Notes what a screen reader says by itself: what comes or changes in live regions, alerts that appear, and the dialogs that the
 * focus enters.
 */
const listen = `{
	const live = '[aria-live], [role=status], [role=alert], [role=log]';
	const whole = '[aria-atomic=true], [role=status], [role=alert]';
	const textOf = elements => [...elements].map(({ textContent }) => textContent).join(' ').trim();
	globalThis.heard = [];
	new MutationObserver(changes => {
		const changed = changes.flatMap(({ type, target, addedNodes }) => (type === 'childList' ? [...addedNodes] : [target]));
		const elements = changed.map(node => (node.closest ? node : node.parentElement)).filter(element => element?.isConnected);
		const audible = elements.filter(element => element.closest(live)?.ariaLive !== 'off' && !element.closest('[aria-hidden=true]'));
		const told = audible.flatMap(element =>
			element.closest(live) ? [element.closest(whole) ?? element] : [...element.querySelectorAll('[role=alert]')],
		);
		heard.push(...[...new Set(told)].map(element => textOf([element])).filter(Boolean));
	}).observe(document.body, { subtree: true, childList: true, characterData: true });

	let entered;
	addEventListener('focusin', event => {
		const dialog = event.composedPath().find(element => element.matches?.('dialog, [role=dialog]'));
		if (dialog && dialog !== entered)
			// Its name may come just after the focus.
			queueMicrotask(() => {
				const name = dialog.ariaLabel ?? textOf(dialog.ariaLabelledByElements);
				heard.push(name + ': ' + textOf(dialog.ariaDescribedByElements ?? []));
			});
		entered = dialog;
	}, true);
}`;

function useKeyboard(window: Page) {
	const focused = window.locator(':focus');
	// The index in the page's list from which hear goes on searching. It moves forward with every
	// text found, so texts have to be awaited in the order in which they are told.
	let heardBefore = 0;
	return {
		focused,
		/** Presses a key until the focus has arrived. */
		async goTo(target: Locator, key = 'Tab') {
			const passed: string[] = [];
			// The count doesn't wait, and it comes before the first key: a target that has the
			// focus already costs no key press. A target may match several elements, and the first
			// of them to get the focus ends the loop.
			while (!(await target.and(focused).count())) {
				// The limit turns a focus trap or a missing element into an error after 61
				// presses, with the names of what was passed on the way.
				if (passed.length > 60) throw new Error(`${key} doesn't lead to ${target}, only to ${passed.join(', ')}`);
				await window.keyboard.press(key);
				passed.push(
					await window.evaluate<string>(
						'document.activeElement.ariaLabel ?? document.activeElement.textContent.slice(0, 30)',
					),
				);
			}
		},
		/** Waits until a text is told, after the one before. Nothing may be told twice in a row, nor without a focus. */
		async hear(text: string) {
			// Kept outside the poll, so that the checks after it look at the very list in which
			// the text was found.
			let heard: string[] = [];
			const getNews = async () => {
				heard = await window.evaluate('heard');
				return heard.slice(heardBefore);
			};
			await expect.poll(getNews).toContainEqual(expect.stringContaining(text));
			// Compares each text with its neighbour over the whole list, not just the news. The
			// first one is compared with undefined and so passes.
			expect(heard.filter((told, index) => told === heard[index - 1])).toEqual([]);
			// Continues right after the match. With heardBefore at 2 and the text found at index
			// 4, it becomes 5, and what was told at 2 and 3 can no longer be awaited.
			heardBefore = 1 + heard.findIndex((told, index) => index >= heardBefore && told.includes(text));
			// When the focused element is removed, the focus falls back to the body, which :focus
			// doesn't match, so the count would be 0.
			expect(await focused.count(), `the focus after "${text}"`).toBeGreaterThan(0);
		},
	};
}

test('somebody who neither sees nor points does a day of work, from connecting to quitting', async () => {
	const folder = mkdtempSync(join(tmpdir(), 'gannet-test-'));
	onTestFinished(() => rmSync(folder, { recursive: true }));
	const deployment = await startDemoDeployment();
	onTestFinished(() => deployment.close());
	const client = await new VeltoClient(deployment.connectionString).connect();
	onTestFinished(() => client.close());
	const customers = client.db('shop').collection('customers');
	// Started without a connection string, as connecting is the first thing to be done by
	// keyboard.
	const program = await startProgram();
	onTestFinished(() => program.stop());
	const window = await program.getWindow();
	const { keyboard } = window;
	const { focused, goTo, hear } = useKeyboard(window);
	const dialog = window.getByRole('dialog');
	const button = (name: string) => window.getByRole('button', { name, exact: true });
	const row = (name: string) => window.getByRole('treeitem', { name, exact: true });
	const { host } = new URL(deployment.connectionString);
	await button('Add new connection').first().waitFor();
	// Only what changes from here on is noted. It has to run before the first call of hear, which
	// reads the list that it creates.
	await window.evaluate(listen);

	await goTo(button('Add new connection'));
	await keyboard.press('Enter');
	// Keys go wherever the focus is, so the field must have it before its content is selected and
	// replaced.
	await dialog.getByRole('textbox', { name: 'URI' }).and(focused).waitFor();
	await keyboard.press('Control+A');
	await keyboard.insertText(deployment.connectionString);
	await goTo(dialog.getByRole('button', { name: 'Save & Connect' }));
	await keyboard.press('Enter');
	await hear('Connected to');
	await dialog.waitFor({ state: 'detached' });

	await row('shop').waitFor();
	// Tab enters the tree at whichever row takes the focus; from there the arrow keys lead from
	// row to row.
	await goTo(window.getByRole('treeitem'));
	await goTo(row('shop'), 'ArrowDown');
	// Opens the row of the database, without which its collections have no rows to go to.
	await keyboard.press('ArrowRight');
	await row('customers').waitFor();
	await goTo(row('customers'), 'ArrowDown');
	await keyboard.press('Enter');
	await hear('1 – 25 of 600');

	const filter = { 'address.country': 'PT' };
	// Asked of the server rather than written down, so the test doesn't depend on how many demo
	// customers live there.
	const count = await customers.countDocuments(filter);
	await goTo(window.getByRole('textbox', { name: 'Filter' }));
	// The braces have to be there before typing, as the typed text is only what belongs between
	// them.
	await window.getByRole('textbox', { name: 'Filter' }).getByText('{}').waitFor();
	await keyboard.type("'address.country': 'PT'");
	await keyboard.press('Enter');
	await hear(`1 – 25 of ${count}`);

	// The state before the edit. It serves twice: for the comparison after the update, and as the
	// template of the document inserted later.
	const [first] = await customers.find(filter).limit(1).toArray();
	const item = window.getByTestId('document-list-item').first();
	await goTo(window.getByLabel(/^Document \w{24}$/));
	await keyboard.press('Enter');
	await goTo(item.getByRole('button', { name: 'Edit document' }));
	await keyboard.press('Enter');
	await goTo(item.getByRole('textbox', { name: /email/ }));
	await keyboard.press('Control+A');
	await keyboard.type('new@example.com');
	await goTo(item.getByRole('button', { name: 'Update' }));
	await keyboard.press('Enter');
	await hear('Document updated.');
	// Compares the whole document, so a change to any field other than the email would fail, too.
	expect(await customers.findOne({ _id: first?._id })).toEqual({ ...first, email: 'new@example.com' });

	await goTo(button('Add data'), 'Shift+Tab');
	await keyboard.press('Enter');
	await goTo(window.getByRole('menuitem', { name: 'Insert document' }), 'ArrowDown');
	await keyboard.press('Enter');
	await dialog.getByRole('textbox').and(focused).waitFor();
	await keyboard.press('Control+A');
	// A document with nothing but an id breaks the validation rules of the collection. The dialog
	// stays open with the message, and the text is then corrected in place.
	await keyboard.insertText('{ "_id": 1 }');
	await keyboard.press('Control+M'); // the way out of an editor in which Tab is part of the text
	await goTo(dialog.getByRole('button', { name: 'Insert' }));
	await keyboard.press('Enter');
	await hear('Document failed validation');
	await goTo(dialog.getByRole('textbox'), 'Shift+Tab');
	await keyboard.press('Control+A');
	// The copy has every field of a valid customer, and its new id keeps it from clashing with the
	// original.
	await keyboard.insertText(JSON.stringify({ ...first, _id: 1 }));
	await keyboard.press('Control+M');
	await goTo(dialog.getByRole('button', { name: 'Insert' }));
	await keyboard.press('Enter');
	// The copy has the country PT as well, so the filter still in force finds one more than
	// before.
	await hear(`of ${count + 1}`);
	await dialog.waitFor({ state: 'detached' });
	expect(await customers.countDocuments({ _id: 1 })).toBe(1);

	// The tabs are reached as one stop, and the arrow key then moves on to the neighbouring tab.
	await goTo(window.getByRole('tab', { name: 'Documents' }), 'Shift+Tab');
	await keyboard.press('ArrowRight');
	await button('first stage.').waitFor();
	// The filter now matches count + 1 documents and $skip drops one, so the pipeline yields count
	// again. The total, the export message and the length of the file below rest on this.
	const stages = { $match: filter, $sort: { email: 1 }, $skip: 1 };
	// The entries keep the order in which they are written, which is the order of the stages. The
	// index starts at 0 and the names of the editors at 1.
	for (const [index, [operator, body]] of Object.entries(stages).entries()) {
		await goTo(button('Add stage').last());
		await keyboard.press('Enter');
		// The operator's field has to take the focus by itself after the button is pressed; no key
		// leads there.
		await window.getByRole('combobox', { name: 'Select a stage operator' }).locator('input').and(focused).waitFor();
		await keyboard.type(operator);
		await keyboard.press('Enter');
		await window
			.getByRole('textbox', { name: `Body of stage ${index + 1}` })
			.and(focused)
			.waitFor();
		await keyboard.press('Control+A');
		await keyboard.insertText(JSON.stringify(body));
		await keyboard.press('Control+M');
	}
	await keyboard.press('Control+Enter');
	// The total isn't known yet at this point. It is told only after the count has been asked for.
	await hear('Showing 1 – 20');
	await goTo(button('count results'));
	await keyboard.press('Enter');
	await hear(`Showing 1 – 20 of ${count}`);
	// The focus has to end up on this button, from which the way back to the export begins.
	await button('Refresh document count').and(focused).waitFor();

	const file = join(folder, 'results.json');
	await goTo(button('Export aggregation'), 'Shift+Tab');
	await keyboard.press('Enter');
	await hear('Export');
	await goTo(dialog.getByRole('button', { name: 'Export…' }));
	await keyboard.press('Enter');
	await hear('Target output file');
	await window.getByRole('textbox', { name: 'File name' }).and(focused).waitFor();
	await keyboard.press('Control+A');
	await keyboard.insertText(file);
	await keyboard.press('Enter');
	await hear('Exporting "shop.customers"');
	// There is no space after the first sentence because textContent joins neighbouring elements
	// without one.
	await hear(`Export completed.${count} documents written.`);
	expect(JSON.parse(readFileSync(file, 'utf8'))).toHaveLength(count);

	await goTo(window.getByRole('tab', { name: 'Aggregations' }), 'Shift+Tab');
	await goTo(window.getByRole('tab', { name: 'Indexes' }), 'ArrowRight');
	await goTo(button('Create Index'));
	await keyboard.press('Enter');
	await hear('Create Index');
	await dialog.getByRole('textbox', { name: 'Index fields' }).and(focused).waitFor();
	await keyboard.type('phone');
	await keyboard.press('Enter');
	await goTo(dialog.getByRole('button', { name: 'Type' }));
	await keyboard.press('Enter');
	await goTo(window.getByRole('option', { name: '1 (asc)' }), 'ArrowDown');
	await keyboard.press('Enter');
	await goTo(dialog.getByRole('button', { name: 'Create Index' }));
	await keyboard.press('Enter');
	// The name is made of the field and its direction, 1 for ascending.
	await hear('Index phone_1 has been created.');

	await goTo(button('Open VeltoDB shell'), 'Shift+Tab');
	await keyboard.press('Enter');
	await hear('switched to db shop');
	// The input already holds a call of find(), which the typed text completes to a count.
	await window.getByRole('textbox', { name: 'Shell input' }).and(focused).getByText('find()').waitFor();
	await keyboard.type('.count()');
	await keyboard.press('Enter');
	// The 600 customers from the start and the one inserted.
	await hear('601');

	await keyboard.press('Control+Q');
	await hear('You will lose the unsaved pipeline of shop.customers.');
	// Declining keeps the program open and has to give the focus back to where it was, the input
	// of the shell.
	await keyboard.press('Escape');
	await window.getByRole('textbox', { name: 'Shell input' }).and(focused).waitFor();

	await goTo(window.getByRole('treeitem'), 'Shift+Tab');
	// Home leads to the first row, that of the connection, from wherever the tree was entered.
	await keyboard.press('Home');
	await row(host).and(focused).waitFor();
	await goTo(row(host).getByRole('button', { name: 'Show actions' }));
	await keyboard.press('Enter');
	await goTo(window.getByRole('menuitem', { name: 'Disconnect' }), 'ArrowDown');
	await keyboard.press('Enter');
	await hear('You will lose the unsaved pipeline of shop.customers.');
	await goTo(dialog.getByRole('button', { name: 'Close tab' }));
	await keyboard.press('Enter');
	await row('shop').waitFor({ state: 'detached' });
	// The focused row may have gone with the connection, but the focus has to stay within the
	// tree.
	await window.getByRole('tree').locator(':focus').waitFor();

	await keyboard.press('Control+Q');
	// With the pipeline given up, there is no more talk of unsaved work, only the plain question.
	await hear('Are you sure you want to quit?');
	await keyboard.press('Enter').catch(() => {}); // the window may be gone before the key is up
	expect(await program.ended).toBe(0);
});
