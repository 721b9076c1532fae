/*
 * Tests the document editor in a real browser, with real clicks and keys, against a real document
 * model. A small Editor component holds the editing state that the document leaves to its owner,
 * and the helpers below find rows by field name. Most tests act on a row and then compare both
 * sides: what the page shows and what the model would store. The model is changed in place, so a
 * test keeps its own reference and reads it after each step.
 */
import { EJSON } from '@gannet/bson';
import { keepUndoInField } from '@gannet/desktop-runtime/page';
import { Document as DocumentModel } from '@gannet/document-model';
import { type ComponentProps, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { type Locator, page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { GannetComponentsProvider } from '../provider/provider';
import { DocumentList } from './document-list';
import { everyType } from './every-type';

const { Document, VisibleFieldsToggle } = DocumentList;

/**
 * The props come last, so a test can replace whatever is set here. The Done button is the way out
 * of editing, as the document itself has none.
 */
function Editor({ startsEdited = false, ...props }: ComponentProps<typeof Document> & { startsEdited?: boolean }) {
	const [editing, setEditing] = useState(startsEdited);
	return (
		<GannetComponentsProvider>
			<Document editable editing={editing} onEditStart={() => setEditing(true)} {...props} />
			<button type="button" onClick={() => setEditing(false)}>
				Done
			</button>
		</GannetComponentsProvider>
	);
}

const edit = (value: DocumentModel) => render(<Editor value={value} startsEdited />);
/**
 * The name is turned into a position when this is called, so the row has to be looked up again
 * after rows have come, gone or been renamed. Of two rows with one name the first is found.
 */
const row = (name: string) => page.getByTestId('ferrule-document-element').nth(rowNames().indexOf(name));
const editorOf = (name: string) => row(name).getByTestId('ferrule-document-value-editor');
const keyOf = (name: string) => row(name).getByTestId('ferrule-document-key-editor');
const typeOf = (name: string) => row(name).getByTestId('ferrule-document-type-editor');
const chooseType = async (name: string, type: string) => {
	await typeOf(name).click();
	// Without exact, a type such as Object would also match longer names that contain it.
	await typeOf(name).getByRole('option', { name: type, exact: true }).click();
};
/**
 * Read from the page at once, without waiting, in the order drawn and with the rows of open
 * records among the others.
 */
const rowNames = () =>
	[...document.querySelectorAll<HTMLElement>('[data-document-element]')].map(({ dataset }) => dataset.field);

async function addBy(name: string, item: 'child' | 'sibling') {
	await row(name).hover();
	await row(name).getByTestId('ferrule-document-add-element').click();
	const choice = page.getByTestId(`ferrule-document-add-${item}`);
	await choice.click();
	await expect.element(choice).not.toBeInTheDocument(); // or the next menu would stand beside it for a moment
}

test('blanks at the ends of a field name are seen: a filter without them finds nothing', async () => {
	await render(<Editor value={new DocumentModel({ '  name ': 1 })} />);
	// The locator ignores blanks at the ends, so the key is found by its bare name and its drawn
	// text is compared afterwards.
	const key = row('  name ').getByText('name').element() as HTMLElement;
	// biome-ignore lint/performance/useDomNodeTextContent: only this is the text as it is drawn
	expect(key.innerText).toBe('  name ');
});

test('values of each type are edited, and reverted', async () => {
	const model = new DocumentModel(everyType);
	await edit(model);
	// The typed texts are those that a detour would spoil: the largest Int64 is beyond what a
	// JavaScript number holds exactly, and 0.10 would lose its last zero as a number.
	const cases: [name: string, typed: string, stored: unknown][] = [
		['string', 'a\nb', 'a\nb'],
		['int32', '-7', { $numberInt: '-7' }],
		['int64', '9223372036854775807', { $numberLong: '9223372036854775807' }],
		['double', '1.25', { $numberDouble: '1.25' }],
		['decimal128', '0.10', { $numberDecimal: '0.10' }],
		['boolean', 'false', false],
		['date', '2020-02-29T12:00:00Z', { $date: { $numberLong: '1582977600000' } }],
		['objectId', 'aaaaaaaaaaaaaaaaaaaaaaaa', { $oid: 'aaaaaaaaaaaaaaaaaaaaaaaa' }],
	];
	// Canonical EJSON names the number types, so an Int32 that had turned into a Double would be
	// noticed; the relaxed form writes both as plain numbers.
	const stored = (name: string) =>
		JSON.parse(EJSON.stringify(model.get(name)?.generateObject(), { relaxed: false })) as unknown;
	for (const [name, typed, expected] of cases) {
		const original = stored(name);
		// Looking is no change.
		await editorOf(name).click();
		await userEvent.tab();
		expect(stored(name), name).toEqual(original);
		expect(model.isModified(), name).toBe(false);

		await editorOf(name).fill(typed);
		// Leaving the field completes the edit, so the stored value is compared after that.
		await userEvent.tab();
		expect(stored(name), name).toEqual(expected);
		await row(name).hover();
		await row(name).getByRole('button', { name: 'Revert changes' }).click();
		expect(stored(name), name).toEqual(original);
		// The model has to be unmodified again before the next type, or a leftover here would
		// spoil its first check.
		expect(model.isModified(), name).toBe(false);
	}
});

test('a click beside a value leads into its editor', async () => {
	await edit(new DocumentModel({ name: 'Ann', age: 7 }));
	for (const [name, typed] of [
		['name', 'Annx'],
		['age', '7x'],
	] as const) {
		const value = row(name).getByTestId('ferrule-document-element-value');
		const { width, height } = value.element().getBoundingClientRect();
		// Five pixels from the right edge is beyond the short text. The caret is expected at its
		// end, so the x makes 'Annx' of 'Ann' and '7x' of 7.
		await value.dblClick({ position: { x: width - 5, y: height / 2 } });
		await userEvent.keyboard('x');
		await expect.element(editorOf(name)).toHaveValue(typed);
	}
});

test('what is typed becomes a value of its type also when the editor just disappears', async () => {
	const model = new DocumentModel({ at: new Date(0) });
	const screen = await edit(model);
	await editorOf('at').fill('2020-02-29');
	// The field still has the focus here: no Tab and no click elsewhere completes the edit before
	// the editor goes.
	await screen.unmount();
	expect(model.generateObject()).toEqual({ at: new Date('2020-02-29') });
});

test('Ctrl+Z takes back what was typed in the field, and nothing elsewhere', async () => {
	keepUndoInField();
	const model = new DocumentModel({ a: 'x', b: 'y' });
	await edit(model);
	await editorOf('a').click();
	await userEvent.keyboard('{End}1');
	await editorOf('b').click();
	// Three undos are more than the two letters typed here. The one left over must not go on to
	// the 1 in the other field.
	await userEvent.keyboard('{End}23{Control>}zzz{/Control}');
	expect(model.generateObject()).toEqual({ a: 'x1', b: 'y' });
	// Both ways to redo are used, Ctrl+Shift+Z and Ctrl+Y, and together they bring back 23.
	await userEvent.keyboard('{Control>}{Shift>}z{/Shift}y{/Control}');
	expect(model.generateObject()).toEqual({ a: 'x1', b: 'y23' });
});

test('lines that nobody touched keep their ends', async () => {
	// A textarea turns every line end into \n, so the mixed ends here can't be read back from it
	// and have to be kept apart from its text.
	const model = new DocumentModel({ text: 'a\r\nb\nc\r\nd\re' });
	await edit(model);
	await editorOf('text').click();
	// First a letter in line one changes no end. Then a new line after c takes \r\n, while its
	// neighbours keep theirs. Last, Delete joins 'a' and 'b', and just the \r\n between them goes.
	for (const [keys, text] of [
		['{Control>}{Home}{/Control}1', '1a\r\nb\nc\r\nd\re'],
		['{ArrowDown}{ArrowDown}{End}{Shift>}{Enter}{/Shift}x', '1a\r\nb\nc\r\nx\r\nd\re'],
		['{Control>}{Home}{/Control}{End}{Delete}', '1ab\nc\r\nx\r\nd\re'],
	] as const) {
		await userEvent.keyboard(keys);
		expect(model.get('text')?.currentValue).toBe(text);
	}
	// Enter without Shift adds no line; it leads from the editor back to the row.
	await userEvent.keyboard('{Enter}');
	await expect.element(row('text')).toHaveFocus();
	expect(model.get('text')?.currentValue).toBe('1ab\nc\r\nx\r\nd\re');
});

test('Ctrl+Z brings the line ends back with the lines', async () => {
	keepUndoInField();
	const model = new DocumentModel({ text: 'a\r\nb\nc' });
	await edit(model);
	await editorOf('text').click();
	// Replacing the whole text by x drops all line ends. The first undo must bring back \r\n after
	// a and \n after b, though the textarea itself shows both alike.
	for (const [keys, text] of [
		['{Control>}{End}{/Control}1', 'a\r\nb\nc1'],
		['{Control>}a{/Control}x', 'x'],
		['{Control>}z{/Control}', 'a\r\nb\nc1'],
		['{Control>}z{/Control}', 'a\r\nb\nc'],
	] as const) {
		await userEvent.keyboard(keys);
		expect(model.get('text')?.currentValue).toBe(text);
	}
	// Holds only if the text is the original to the last character, line ends included.
	expect(model.isModified()).toBe(false);
});

test('a huge text is shown, but isn’t put into an input', async () => {
	// One character more than 100,000 is enough for the hint to take the place of the editor.
	const model = new DocumentModel({ huge: 'x'.repeat(100_001), small: '' });
	await edit(model);
	await expect.element(row('huge').getByText(/Too long to be edited here/)).toBeVisible();
	expect(editorOf('huge').elements()).toEqual([]);
	// What is typed or pasted doesn't lose its input on the way.
	await editorOf('small').fill('x'.repeat(100_001));
	await expect.element(editorOf('small')).toHaveFocus();
});

test('a text that doesn’t fit stays, and the input says why', async () => {
	const model = new DocumentModel({ a: 1, b: 2 });
	await edit(model);
	// The model can't take x as an Int32. The input keeps the text so that it can be corrected,
	// and 3 then clears the message.
	await editorOf('a').fill('x');
	await expect.element(page.getByRole('tooltip')).toHaveTextContent('outside the valid Int32 range');
	await expect.element(editorOf('a')).toHaveValue('x');
	await editorOf('a').fill('3');
	await expect.element(page.getByRole('tooltip')).not.toBeInTheDocument();
	expect(model.toEJSON()).toBe('{\n  "a": 3,\n  "b": 2\n}');
});

test('nothing can be typed into a field that is going to be removed, nor into what it holds', async () => {
	const model = new DocumentModel({ a: 1, size: { inner: { width: 2 } } });
	model.expand();
	await edit(model);
	const remove = async (name: string) => {
		await row(name).hover();
		await row(name).getByTestId('ferrule-document-remove').click();
	};
	// The button has this name while the row is closed, so the click can't close an open one by
	// mistake.
	const open = (name: string) => row(name).getByRole('button', { name: 'Expand field items' }).click();
	await remove('a');
	await remove('size');
	await open('inner');
	await expect.element(row('width')).toBeVisible();
	// Asked of the whole page, as every row left in it is removed or lies inside a removed one.
	await expect.element(page.getByTestId('ferrule-document-value-editor')).not.toBeInTheDocument();
	await expect.element(page.getByTestId('ferrule-document-key-editor')).not.toBeInTheDocument();
	await row('size').hover();
	await row('size').getByTestId('ferrule-document-revert').click();
	await open('inner');
	await editorOf('width').fill('3');
	// Only size was reverted; a is still to be removed and is missing from the result.
	expect(EJSON.stringify(model.generateObject())).toBe('{"size":{"inner":{"width":3}}}');
});

test('of two fields with the same name both say so, until one of them is renamed', async () => {
	// The field with an empty name is there from the start and must not count as invalid for that.
	await edit(new DocumentModel({ a: 1, b: 2, '': 3 }));
	const areInvalid = () =>
		[...document.querySelectorAll('[data-testid=ferrule-document-key-editor]')].map(key =>
			key.getAttribute('aria-invalid'),
		);
	await keyOf('b').fill('a');
	await expect.element(page.getByRole('tooltip')).toHaveTextContent(/^Duplicate key "a"$/);
	expect(areInvalid()).toEqual(['true', 'true', 'false']);
	// Two rows are called a now, and the lookup takes the first. Emptying its name ends the
	// duplicate, so the second row is valid again, but the first is not.
	await keyOf('a').fill('');
	// Its value would be lost with the name.
	await vi.waitFor(() => expect(areInvalid()).toEqual(['true', 'false', 'false']));
});

test('a new item gets the focus, and the others keep theirs and move on', async () => {
	const model = new DocumentModel({ tags: ['a', 'b'] });
	model.expand();
	await edit(model);
	// The node itself is kept, to compare it after its item has moved from 1 to 2.
	const second = editorOf('1').element();
	await addBy('0', 'sibling');
	await expect.element(editorOf('1')).toHaveFocus();
	await userEvent.keyboard('new');
	expect(rowNames()).toEqual(['tags', '0', '1', '2']);
	// The same node shows that the row was moved and not built anew, which would lose its focus
	// and caret.
	expect(editorOf('2').element()).toBe(second);
	expect(model.generateObject()).toEqual({ tags: ['a', 'new', 'b'] });
	// Items are named by their position, so they have no name to edit.
	expect(row('0').getByTestId('ferrule-document-key-editor').elements()).toEqual([]);
});

test('new fields stand inside and after others, and show on a full page too', async () => {
	const fields = Object.fromEntries(Array.from({ length: 25 }, (_, index) => [`f${index}`, index]));
	// Setting f0 again changes its value but not its place, so the record is still the first of 25
	// fields, which fill the page.
	const model = new DocumentModel({ ...fields, f0: {} });
	await edit(model);
	await addBy('f0', 'child');
	// The new field is found by its empty name. It gets a name before the next one is added, so
	// that the empty name again means one row.
	await expect.element(keyOf('')).toHaveFocus();
	await userEvent.keyboard('inner');
	await addBy('f24', 'sibling');
	await expect.element(keyOf('')).toHaveFocus();
	await userEvent.keyboard('last');
	expect(model.generateObject()).toMatchObject({ f0: { inner: '' }, last: '' });
	// The 26th field shows because adding it made the page one longer.
	expect(rowNames().at(-1)).toBe('last');
});

test('a type is chosen; a record begins with a field to fill in', async () => {
	const model = new DocumentModel({ a: '7' });
	await edit(model);
	// The text '7' can be read as a number, so the change of type keeps it as 7.
	await chooseType('a', 'Int32');
	expect(model.toEJSON()).toBe('{\n  "a": 7\n}');
	// An empty record would leave nothing to type into, so it comes with an unnamed field.
	await chooseType('a', 'Object');
	await expect.element(keyOf('')).toBeVisible();
	await chooseType('a', 'Null');
	await expect.element(row('a').getByTitle('null')).toBeVisible();
});

test('a list of types has the keys also when it opens before all types are in it', async () => {
	await edit(new DocumentModel({ a: 'x', b: 'y' }));
	await editorOf('a').click();
	// The click before gives the user activation without which showPicker throws, and it leaves
	// the focus in another row's field.
	(typeOf('b').element() as HTMLSelectElement).showPicker();
	await userEvent.keyboard('{ArrowDown}{Enter}');
	await expect.element(typeOf('b')).toHaveValue('BSONSymbol');
});

test('the id, and all inside it, can’t be changed', async () => {
	// The reference looks like a record with two fields, but is a single value with a type of its
	// own, which the last check reads.
	const model = new DocumentModel({ _id: { shop: 1 }, reference: EJSON.parse('{"$ref":"a","$id":1}') });
	model.expand();
	await edit(model);
	// The rule holds for the id itself and for what it contains, so both rows go through the same
	// checks.
	for (const name of ['_id', 'shop']) {
		await row(name).hover();
		await expect.element(typeOf(name)).toBeDisabled();
		for (const testId of ['ferrule-document-remove', 'ferrule-document-key-editor', 'ferrule-document-value-editor'])
			expect(row(name).getByTestId(testId).elements(), `${name} ${testId}`).toEqual([]);
	}
	expect(row('shop').getByTestId('ferrule-document-add-element').elements()).toEqual([]);
	await expect.element(typeOf('reference')).toHaveValue('DBRef');
});

test('a double click starts editing where it was made', async () => {
	const cases: [click: (() => Locator) | string, focused: () => Locator][] = [
		['ferrule-document-clickable-key', () => keyOf('a')],
		['ferrule-document-clickable-value', () => editorOf('a')],
	];
	for (const [testId, focused] of cases) {
		const screen = await render(<Editor value={new DocumentModel({ a: 1, none: null })} />);
		await row('a')
			.getByTestId(testId as string)
			.dblClick();
		await expect.element(focused()).toHaveFocus();
		// Rows are looked up in the whole page, so the earlier document has to go before the next
		// one is drawn.
		await screen.unmount();
	}
	// Null has no text to type, so the editing begins at the list of types instead.
	await render(<Editor value={new DocumentModel({ none: null })} />);
	await row('none').getByText('null').dblClick();
	await expect.element(typeOf('none')).toHaveFocus();
	await page.getByRole('button', { name: 'Done' }).click();
	expect(row('none').getByRole('combobox').elements()).toEqual([]);
});

test('a row opens and closes by a click on it, not by one into its inputs', async () => {
	await edit(new DocumentModel({ place: { city: 'Varna' } }));
	await row('place').getByText('Object', { exact: true }).first().click();
	expect(rowNames()).toEqual(['place', 'city']);
	// The row listens for clicks anywhere in it, so those into the name and the type must not
	// reach it as a wish to close.
	await keyOf('place').click();
	await typeOf('place').click();
	expect(rowNames()).toEqual(['place', 'city']);
	await row('place').getByRole('button', { name: 'Collapse field items' }).click();
	expect(rowNames()).toEqual(['place']);
});

test('long documents show page by page', async () => {
	const fields = (count: number) => Object.fromEntries(Array.from({ length: count }, (_, index) => [`f${index}`, 1]));
	// A page holds 25 fields, so 26 leave one to show.
	const screen = await render(<Editor value={new DocumentModel(fields(26))} />);
	await page.getByRole('button', { name: 'Show 1 more field' }).click();
	expect(rowNames()).toHaveLength(26);
	await page.getByRole('button', { name: 'Hide 1 field' }).click();
	expect(rowNames()).toHaveLength(25);
	await screen.rerender(<Editor value={new DocumentModel(fields(25))} />);
	// The one button left is Done: 25 fields fit the page, and there is nothing to show or hide.
	expect(page.getByRole('button').elements()).toHaveLength(1);

	const onSizeChange = vi.fn();
	await screen.rerender(
		<VisibleFieldsToggle currentSize={1025} totalSize={3000} parentFieldName="tags" onSizeChange={onSizeChange} />,
	);
	await page.getByRole('button', { name: 'Show 1000 more fields in tags' }).click();
	await page.getByRole('button', { name: 'Hide 1000 fields in tags' }).click();
	// The size given stays 1025, as the mock doesn't feed the answers back: 1000 more makes 2025,
	// 1000 fewer makes 25.
	expect(onSizeChange.mock.calls).toEqual([[2025], [25]]);
});

test('the context menu adds to the query, copies and opens addresses', async () => {
	// Both are replaced, so the test neither touches the real clipboard nor opens a window.
	const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
	const open = vi.spyOn(window, 'open').mockReturnValue(null);
	const onUpdateQuery = vi.fn();
	const model = new DocumentModel({
		tags: [{ name: 'a' }],
		count: 5,
		site: 'https://a.example',
		ftp: 'ftp://a.example',
	});
	model.expand();
	const props = { value: model, onUpdateQuery };
	const screen = await render(<Editor {...props} />);
	const choose = async (name: string, label: string) => {
		await row(name).click({ button: 'right' });
		await page.getByRole('menuitem', { name: label }).click();
	};
	await choose('name', 'Add to query');
	// The path leaves out the position in the array: the item's field is 'tags.name', not
	// 'tags.0.name'.
	expect(onUpdateQuery).toHaveBeenLastCalledWith('tags.name', 'a');
	// The value counts as part of the query both when it stands there alone and when it is one of
	// several in $in.
	for (const query of [{ 'tags.name': 'a' }, { 'tags.name': { $in: ['b', 'a'] } }]) {
		await screen.rerender(<Editor {...props} getQuery={() => query} />);
		await choose('name', 'Remove from query');
	}
	// One call from adding and one from each of the two removals.
	expect(onUpdateQuery).toHaveBeenCalledTimes(3);
	await choose('count', 'Copy field & value');
	expect(writeText).toHaveBeenCalledWith('count: 5');
	await choose('site', 'Open URL in browser');
	expect(open).toHaveBeenCalledWith('https://a.example', '_blank', 'noopener');
	// A dot in a name would read as a path to a nested field, so such a field isn't offered for
	// the query.
	await screen.rerender(<Editor value={new DocumentModel({ 'a.b': 1 })} onUpdateQuery={onUpdateQuery} />);
	await row('a.b').click({ button: 'right' });
	// Waiting for an entry that is there proves the menu open; otherwise the missing one would be
	// missing for the wrong reason.
	await expect.element(page.getByRole('menuitem', { name: 'Copy field & value' })).toBeVisible();
	expect(page.getByRole('menuitem', { name: 'Add to query' }).elements()).toEqual([]);
	await userEvent.keyboard('{Escape}');
	await screen.rerender(<Editor {...props} />);
	await row('ftp').click({ button: 'right' });
	await expect.element(page.getByRole('menuitem', { name: 'Copy field & value' })).toBeVisible();
	expect(page.getByRole('menuitem', { name: 'Open URL in browser' }).elements()).toEqual([]);
});
