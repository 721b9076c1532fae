/*
 * Edits, inserts and deletes documents through the window, then reads the collection with a
 * separate client to see what was really stored. `openCollection` prepares 60 documents, the
 * client and the program; `press` and `write` work the cards and editors. Several tests also
 * disturb the server or change a document behind the program's back, to check that nothing is
 * lost, doubled or silently overwritten. Each test has its own deployment, so none depends on
 * another.
 */
import { type Document, Double, Int32 } from '@gannet/bson';
import { VeltoClient } from '@gannet/driver/host';
import { startDeployment } from '@gannet/test-deployment/host';
import type { Locator, Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { connect, startProgram } from './program';

/**
 * Ids run from 0 to 59; even ones are blue and odd ones red, 30 of each. Numbers have explicit
 * types, so a double that comes back as an integer is noticed.
 */
const documents: Document[] = Array.from({ length: 60 }, (_, index) => ({
	_id: new Int32(index),
	color: index % 2 ? 'red' : 'blue',
	price: new Double(2),
	sizes: [new Double(1)],
	stock: [{ place: 'Varna', counts: [new Int32(3), new Int32(4)] }],
}));

async function openCollection() {
	const deployment = await startDeployment();
	onTestFinished(() => deployment.close());
	// Without promotion numbers arrive as `Int32` and `Double` objects. As plain numbers, 2 as a
	// double and 2 as an integer would look the same.
	const client = await new VeltoClient(deployment.connectionString, { promoteValues: false }).connect();
	onTestFinished(() => client.close());
	const collection = client.db('shop').collection('shirts');
	await collection.insertMany(documents);

	const program = await startProgram({ args: [deployment.connectionString] });
	onTestFinished(() => program.stop());
	const window = await program.getWindow();
	await window.getByText('shop', { exact: true }).click();
	await window.getByRole('gridcell', { name: 'shirts', exact: true }).click();
	// Sorted by id, so results can be compared as lists whatever order the server would choose.
	return { deployment, collection, window, readAll: () => collection.find({}, { sort: { _id: 1 } }).toArray() };
}

async function press(card: Locator, name: string) {
	await card.hover();
	// Without `exact`, the name Edit would also match a button called Edit document.
	await card.getByRole('button', { name, exact: true }).click();
}

/** Writes another text into an editor. */
async function write(editor: Locator, change: (text: string) => string) {
	// Asks the editor's state for the text, because the page holds only the lines near the visible
	// part of a long one.
	const text = await editor.locator('[data-codemirror]').evaluate(element => {
		return (element as unknown as { _cm: { state: { doc: object } } })._cm.state.doc.toString();
	});
	await editor.locator('.cm-content').click();
	// An empty filter gets its braces two frames later, which would stand around the text.
	await editor.page().evaluate('new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done)))');
	// Selects everything first, so the new text takes the place of the old one.
	await editor.page().keyboard.press('Control+A');
	await editor.page().keyboard.insertText(change(text));
}

test('what the user does to documents is what the deployment holds', async () => {
	const { window, readAll } = await openCollection();
	// A model of the collection, changed along with each action in the window. A Map keeps its
	// order when a key is set again, and the new ids are larger than the old ones, so its values
	// stay sorted like those of `readAll`.
	const expected = new Map(documents.map(document => [document._id.value, { ...document }]));
	const expectStored = () => expect.poll(readAll).toStrictEqual([...expected.values()]);
	const shown = window.getByTestId('documents-count-display');
	const expectShown = (text: string) => expect.poll(() => shown.textContent()).toBe(text);

	await expectShown('1 – 25 of 60');
	await window.getByRole('button', { name: 'Next Page' }).click();
	await expectShown('26 – 50 of 60');
	await write(window.getByTestId('query-bar'), () => "{ color: 'red' }");
	await window.getByRole('button', { name: 'Find' }).click();
	// The count starts at 1 again, so a new filter also leads back from the second page to the
	// first.
	await expectShown('1 – 25 of 30');

	const card = window.getByTestId('document-list-item').first();
	await press(card, 'Edit document');
	await card.locator('textarea').fill('green');
	await press(card, 'Update');
	await card.getByText('Document updated.').waitFor();
	// Document 1 is the first red one. It's green now, yet its card stays in the list until the
	// next search, which is why it can be cloned below.
	expected.set(1, { ...expected.get(1), color: 'green' });
	await expectStored();

	const dialog = window.getByRole('dialog');
	await press(card, 'Clone document');
	// `replace` with a string changes just the first match, here the brace that opens the
	// document.
	await write(dialog, text => text.replace('{', '{ "_id": 100,'));
	await dialog.getByRole('button', { name: 'Insert' }).click();
	await dialog.waitFor({ state: 'detached' });
	expected.set(100, { ...expected.get(1), _id: new Int32(100) });
	await expectStored();

	await window.getByRole('button', { name: 'Add data' }).click();
	await window.getByRole('menuitem', { name: 'Insert document' }).click();
	// A list inserts several documents at once, and plain integers are expected to be stored as
	// `Int32`.
	await write(dialog, () => '[{ "_id": 101 }, { "_id": 102, "color": "red" }]');
	await dialog.getByRole('button', { name: 'Insert' }).click();
	await dialog.waitFor({ state: 'detached' });
	expected.set(101, { _id: new Int32(101) }).set(102, { _id: new Int32(102), color: 'red' });
	await expectStored();

	// The first red one is another by now.
	await card.locator('[data-field=_id]').getByText('3', { exact: true }).waitFor();
	await press(card, 'Remove document');
	await press(card, 'Delete');
	// Document 1 has turned green, so the list of red ones now begins with 3.
	expected.delete(3);
	await expectStored();
});

test('all documents of a filter are updated and deleted, as the preview has shown', async () => {
	const { window, readAll } = await openCollection();
	await write(window.getByTestId('query-bar'), () => "{ color: 'red' }");
	await window.getByRole('button', { name: 'Find' }).click();
	await expect.poll(() => window.getByTestId('documents-count-display').textContent()).toBe('1 – 25 of 30');

	await window.getByRole('button', { name: 'Update', exact: true }).click();
	const dialog = window.getByRole('dialog');
	await write(dialog, () => '{ $set: { sold: true }, $unset: { sizes: 1 } }');
	// The preview comes some time after the text, so the count of its documents has to wait for
	// it.
	await dialog.getByTestId('change-view').first().getByText('sold').waitFor();
	expect(await dialog.getByTestId('change-view').count()).toBe(3);
	// Showing the preview must not write anything: the collection still equals the original
	// documents.
	expect(await readAll()).toStrictEqual(documents);
	await dialog.getByRole('button', { name: 'Update 30 documents' }).click();
	await window.getByText('30 documents have been updated.').waitFor();
	// Red documents gain `sold` and lose `sizes`; the blue ones are put together again as they
	// were.
	const updated = documents.map(
		({ sizes, ...others }): Document => (others.color === 'red' ? { ...others, sold: true } : { ...others, sizes }),
	);
	expect(await readAll()).toEqual(updated);

	await window.getByRole('button', { name: 'Delete', exact: true }).click();
	await dialog.getByRole('button', { name: 'Delete 30 documents' }).click();
	// Both dialogs have a button with this label, so the second one is found by its title.
	const question = window.getByRole('dialog', { name: 'Are you absolutely sure?' });
	await question.getByRole('button', { name: 'Delete 30 documents' }).click();
	await window.getByText('30 documents have been deleted.').waitFor();
	// Only the 30 blue documents are left, which shows that the deletion kept to the filter.
	expect(await readAll()).toEqual(updated.filter(({ color }) => color === 'blue'));
});

test('what a server fails to confirm or to understand is neither lost nor stored twice', async () => {
	const { deployment, window, readAll } = await openCollection();
	const dialog = window.getByRole('dialog');
	const insert = async (text: string) => {
		await window.getByRole('button', { name: 'Add data' }).click();
		await window.getByRole('menuitem', { name: 'Insert document' }).click();
		await write(dialog, () => text);
		await dialog.getByRole('button', { name: 'Insert' }).click();
	};
	// Counts stored documents instead of looking for certain ones, so a document stored twice
	// shows as well.
	const countAdded = async () => (await readAll()).filter(({ added }) => added).length;

	// The driver tries once more by itself.
	deployment.disturb('insert', { close: 'after', times: 2 });
	// With two disturbances the driver's own second attempt fails too, and the error reaches the
	// dialog.
	await insert('[{ "added": 1 }, { "added": 2 }]');
	await dialog.getByText(/connection/i).waitFor();
	await dialog.getByRole('button', { name: 'Insert' }).click();
	await dialog.waitFor({ state: 'detached' });
	// Two and not four: pressing Insert again must not add documents that an earlier attempt has
	// already stored.
	expect(await countAdded()).toBe(2);

	const writeConcernError = { code: 64, codeName: 'WriteConcernTimeout', errmsg: 'waiting for replication timed out' };
	// A write concern error says that the write was done but not confirmed in time by enough
	// members. The dialog therefore has to close, since another Insert could store the document
	// twice.
	deployment.disturb('insert', { reply: { writeConcernError } });
	await insert('{ "added": 3 }');
	await window.getByText(/^The change is stored in/).waitFor();
	await dialog.waitFor({ state: 'detached' });
	expect(await countAdded()).toBe(3);

	// As servers before 5.0 answer
	const errmsg = "Unrecognized expression '$setField'";
	// The first Replace meets this error and shows the advice about the version. The second one is
	// answered normally and goes through, so the text in the editor must have survived the
	// failure.
	deployment.disturb('findAndModify', { error: { code: 168, codeName: 'InvalidPipelineOperator', errmsg } });
	await window.getByLabel('E-JSON View').click();
	const card = window.getByTestId('document-json-item').first();
	await press(card, 'Edit');
	// The `$` ties the match to the end of the text, so the brace of the document is replaced and
	// not that of `stock`.
	await write(card, text => text.replace(/\}$/, ', "a.b": 1 }'));
	await press(card, 'Replace');
	await card.getByText(/VeltoDB\s5.0 or above/).waitFor();
	await press(card, 'Replace');
	await card.getByText('Document updated.').waitFor();
	expect((await readAll())[0]).toStrictEqual({ ...documents[0], 'a.b': new Int32(1) });
});

test('a value deep in a list is edited in the table, by the keyboard alone', async () => {
	const { window, readAll } = await openCollection();
	const { keyboard } = window;
	// Going into a value puts another table in place of this one, so the same locator serves every
	// level; the name of the column tells them apart.
	const cell = (column: string) => window.locator(`[row-index="0"] [role=gridcell][col-id="field:${column}"]`);
	/** Presses a key until the focus has arrived. */
	async function pressUntil(key: string, selector: string) {
		// Looks before it presses, so no key is spent if the focus is already there. That happens
		// in the second round below, where column `0` has had the focus since the first. The limit
		// ends a search in which the focus only goes round.
		for (let presses = 0; presses < 20; presses++) {
			if (await window.locator(`${selector}:focus`).count()) return;
			await keyboard.press(key);
		}
		throw new Error(`${key} doesn't lead to ${selector}`);
	}
	await window.getByLabel('Table View').focus();
	await keyboard.press('Space');
	await cell('_id').waitFor();
	await pressUntil('Tab', '[role=columnheader]');
	// From the header down into the first row, which is document 0.
	await keyboard.press('ArrowDown');
	// Each round goes one level deeper: into the list `stock`, into its element 0, then into the
	// list `counts`. The second name is the column that has the focus on arrival.
	for (const [column, first] of [
		['stock', '0'],
		['0', 'place'],
		['counts', '0'],
	] as const) {
		await pressUntil('ArrowRight', `[col-id="field:${column}"]`);
		await keyboard.press('Enter');
		await window.getByTestId('table-view-cell-editor').waitFor();
		// The first Enter opens the editor of the cell, the second goes into the value it holds.
		await keyboard.press('Enter');
		// Waits for the focus as well as the cell, or the next key could still go to the table
		// just left.
		await cell(first).and(window.locator(':focus')).waitFor();
	}
	// Moves from element 0 of `counts`, the 3, to element 1, the 4.
	await keyboard.press('ArrowRight');
	await keyboard.press('Enter');
	await window.getByLabel('Value of').and(window.locator(':focus')).waitFor();
	// The result is 7 and not 47, so the editor has to put the typed digit in place of the old
	// value.
	await keyboard.type('7');
	await keyboard.press('Enter');
	await window.getByText('Document modified.').waitFor();
	// The focus must return to the edited cell, as a user without a mouse has no other way to go
	// on.
	await cell('1').and(window.locator(':focus')).waitFor();
	await keyboard.press('ArrowDown');
	await pressUntil('Tab', '[data-testid=update-button]');
	await keyboard.press('Enter');
	// The message goes away once the update is done, so the collection can be read without
	// polling.
	await window.getByText('Document modified.').waitFor({ state: 'detached' });
	const [first] = await readAll();
	// The 7 is still an `Int32`: typing a new value keeps the type of the old one.
	expect(first.stock).toStrictEqual([{ place: 'Varna', counts: [new Int32(3), new Int32(7)] }]);
});

test('the JSON view never writes over what somebody else has changed, unless the user wants that', async () => {
	const { collection, window, readAll } = await openCollection();
	await window.getByLabel('E-JSON View').click();
	const card = window.getByTestId('document-json-item').first();
	await press(card, 'Edit');
	await write(card, text => text.replace('"blue"', '"black"'));
	// Changes another field than the user does, while the editor is open. The two changes don't
	// conflict, so a single Replace has to keep both.
	await collection.updateOne({ _id: 0 }, { $set: { sizes: [7] } });
	await press(card, 'Replace');
	await card.getByText('Document updated.').waitFor();
	const merged = { ...documents[0], color: 'black', sizes: [new Int32(7)] };
	expect((await readAll())[0]).toStrictEqual(merged);

	await press(card, 'Edit');
	await write(card, text => text.replace('"black"', '"white"'));
	// Now both sides change `color`, so the first Replace must stop and say so.
	await collection.updateOne({ _id: 0 }, { $set: { color: 'grey' } });
	await press(card, 'Replace');
	await card.getByText('Document was modified in the background').waitFor();
	// Read before the second Replace, to show that the refused one has left the other change
	// alone.
	expect((await readAll())[0]).toStrictEqual({ ...merged, color: 'grey' });
	// Pressing Replace again after the warning is the user's decision to overwrite, and only then
	// does white win.
	await press(card, 'Replace');
	await card.getByText('Document updated.').waitFor();
	expect((await readAll())[0]).toStrictEqual({ ...merged, color: 'white' });

	// A text with its fields in a new order replaces the whole document.
	await press(card, 'Edit');
	// Moves `color` to the end. The `s` flag lets the dot match line breaks, and the greedy group
	// reaches to the last brace, so `{ "_id": 0, "color": "white", "price": 2 }` would become `{
	// "_id": 0, "price": 2, "color": "white" }`.
	await write(card, text => text.replace(/("color": "white"),(.*)\}/s, '$2, $1 }'));
	// A query for `color: 'white'` also matches a list that contains white. A simple comparison
	// with the old value would therefore take this document for unchanged.
	await collection.updateOne({ _id: 0 }, { $set: { color: ['white', 'red'] } });
	await press(card, 'Replace');
	await card.getByText('Document was modified in the background').waitFor();
	expect((await readAll())[0]).toStrictEqual({ ...merged, color: ['white', 'red'] });
});

test('a document can be edited and removed although the fields of its id have numbers for names', async () => {
	const { collection, window } = await openCollection();
	// A Map keeps the order b, 10, 2. A plain object would put the names that look like integers
	// first, as 2, 10, b, and an id with its fields in another order is another id.
	const _id = new Map<string, unknown>(['b', '10', '2'].map(name => [name, new Int32(1)]));
	await collection.insertOne({ _id, color: 'odd' });
	// Searches by id and not by color, so it still finds the document when the color has changed.
	const findOdd = () => collection.find({ _id }).toArray();
	await write(window.getByTestId('query-bar'), () => "{ color: 'odd' }");
	await window.getByRole('button', { name: 'Find' }).click();
	// No `first` is needed, as a single document matches this filter.
	const card = window.getByTestId('document-list-item');
	await card.getByText('"odd"').waitFor();

	await press(card, 'Edit document');
	// `color` follows the id in the document, so its input is the last one.
	await card.locator('textarea').last().fill('even');
	await press(card, 'Update');
	await card.getByText('Document updated.').waitFor();
	expect(await findOdd()).toMatchObject([{ color: 'even' }]);

	await press(card, 'Remove document');
	await press(card, 'Delete');
	// Polled, because the card gives no message here that tells when the document is gone.
	await expect.poll(findOdd).toEqual([]);
});

test('another window shows what is written in this one, and loses nothing when writing ends', async () => {
	const deployment = await startDeployment();
	onTestFinished(() => deployment.close());
	await deployment.run('shop', { insert: 'shirts', documents: [{ _id: 1, color: 'red' }] });
	// Starts without a connection, because this one is to be saved under a name and opened again
	// from its menu.
	const program = await startProgram();
	onTestFinished(() => program.stop());
	const first = await program.getWindow();
	await first.getByRole('tabpanel').getByRole('button', { name: 'Add new connection' }).click();
	// Typing goes to whatever has the focus, so the text field must have it first.
	await first.locator('textarea:focus').waitFor();
	await first.keyboard.type(deployment.connectionString);
	await first.getByRole('textbox', { name: 'Name' }).fill('Prod');
	await first.getByRole('button', { name: 'Save', exact: true }).click();
	await first.getByRole('treeitem', { name: 'Prod' }).hover();
	await first.getByRole('button', { name: 'see more connection options' }).click();
	await first.getByRole('menuitem', { name: 'In New Window' }).click();
	const second = await program.getWindow(1);
	// Only the first window is connected by hand; the second is expected to open its connection by
	// itself.
	await connect(first, 'Prod');

	const openCard = async (window: Page) => {
		await window.getByRole('navigation').getByText('shop', { exact: true }).click();
		await window.getByRole('gridcell', { name: 'shirts', exact: true }).click();
		const card = window.getByTestId('document-list-item').first();
		await card.getByText('red').waitFor();
		return card;
	};
	const card = await openCard(first);
	// Opened before the change and never refreshed by the test, so green can only appear if the
	// second window learns of the write.
	const otherCard = await openCard(second);
	await press(card, 'Edit document');
	await card.locator('textarea').fill('green');
	await press(card, 'Update');
	await otherCard.getByText('green').waitFor();

	await press(otherCard, 'Edit document');
	// Left unsaved on purpose: the other window switches to read-only mode while this edit is
	// open.
	await otherCard.locator('textarea').fill('blue');
	await first.keyboard.press('Control+,');
	await first.getByText('Set Read-Only Mode').click();
	await first.getByRole('dialog').getByRole('button', { name: 'Save' }).click();
	// When this button is gone, the setting has taken effect, and the attempt below meets
	// read-only mode.
	await first.getByTestId('documents-toolbar').getByRole('button', { name: 'Add data' }).waitFor({ state: 'detached' });
	await press(otherCard, 'Update');
	await otherCard.getByText('Nothing can be written while Gannet is in read-only mode.').waitFor();
	// The refused text is still in its field, so the user can copy it or try again later.
	expect(await otherCard.locator('textarea').inputValue()).toBe('blue');
});
