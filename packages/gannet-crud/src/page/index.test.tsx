/*
 * Drives the Documents tab in a real browser, from the query bar through the list, the texts and
 * the table to the dialogs for bulk changes and inserts. Most tests build a fake data service,
 * open a window on shop.orders with it, and then act by mouse and keyboard as a user would. Writes
 * from elsewhere are played by events on the global registry, and slow answers by calls that are
 * held until the test releases them. What a test pushes into its array of documents is found by
 * the next read, since the service keeps that same array.
 */
import { Double } from '@gannet/bson';
import { FakeDataService } from '@gannet/data-service-types';
import { findInPage, stopFindInPage } from '@gannet/desktop-runtime/page';
import { globalAppRegistry } from '@gannet/gannet-app-registry';
import type { CollectionTabPlugin } from '@gannet/gannet-collection/page';
import { renderTestWindow } from '@gannet/gannet-collection/test';
import { expectAccessible, setSystemTheme } from '@gannet/gannet-components/test';
import { setCodemirrorEditorValue } from '@gannet/gannet-editor/page';
import { QueryBarComponent, QueryBarPlugin } from '@gannet/gannet-query-bar/page';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { type Locator, page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { DocumentsTab } from '.';
import { InlineSaveQueryModal } from './bulk/inline-save-query-modal';

// What one test leaves in the storage of the page would otherwise shape the window of the next.
beforeEach(() => localStorage.clear());

/** Another sub-tab with the same query bar. */
const SchemaTab: CollectionTabPlugin = {
	name: 'Schema',
	provider: ({ children }) => children,
	header: () => 'Schema',
	content: () => <QueryBarComponent source="schema" buttonLabel="Analyze" />,
};

/**
 * Answers that a test has set before stay as they are, and the others get a default. The default
 * count is 100 however many documents there are, which is why a single document reads "1 – 1 of
 * 100" in several tests.
 */
async function open(dataService: FakeDataService, preferences = {}) {
	dataService.answers.aggregate ??= async () => [{ count: 100 }];
	dataService.answers.explainFind ??= async () => ({ queryPlanner: { winningPlan: { stage: 'IXSCAN' } } });
	const screen = await renderTestWindow({
		collectionTabs: { queryBar: QueryBarPlugin, tabs: [DocumentsTab, SchemaTab] },
		tabs: [{ type: 'Collection', connectionId: 'a', namespace: 'shop.orders' }],
		dataService,
		preferences,
	});
	return {
		screen,
		/** Writes an option of the query and presses Find. */
		async find(option: string, text: string) {
			await write(screen.getByRole('textbox', { name: option }), text);
			await screen.getByRole('button', { name: 'Find' }).click();
		},
	};
}

/**
 * The text box lies inside the editor, while the helper takes the element around it. The whole
 * text is replaced in one go, so nothing is completed or closed as it would be while typing.
 */
const write = (field: Locator, text: string) =>
	setCodemirrorEditorValue(field.element().closest('[data-codemirror]') as HTMLElement, text);

/** Leaves the first document's text half-written. */
async function beginText(screen: Awaited<ReturnType<typeof open>>['screen']) {
	await screen.getByLabelText('E-JSON View').click();
	const card = screen.getByTestId('editable-json').first();
	await card.hover();
	await card.getByRole('button', { name: 'Edit' }).click();
	// The open quotation mark makes this no document in any reading, so it can't be saved and
	// lives on as mere text.
	await write(card.getByRole('textbox'), '{ "_id": 0, "half');
	return card;
}

/**
 * Any filter gives the same documents, so a test tells queries apart by the calls and not by the
 * results. The second argument is laid over the collection's description, as with a type or a
 * collation.
 */
const createDataService = (
	documents = Array.from({ length: 100 }, (_, _id) => ({ _id, size: new Double(1) })),
	type = {},
) => {
	const dataService = new FakeDataService({ shop: { orders: { documents, ...type } }, config: { collections: {} } });
	// The array is cut anew at each call: skip 25 and limit 25 give the _ids 25 to 49 of the
	// default documents. Without a limit the slice is empty.
	dataService.answers.find = async (ns, _filter, { skip = 0, limit = 0 } = {}) =>
		ns === 'shop.orders' ? documents.slice(skip, skip + limit) : [];
	return dataService;
};

test('documents of which only some fields were read cannot be edited', async () => {
	const { screen, find } = await open(createDataService());
	// The button is seen first, so that its absence at the end is due to the projection and not to
	// a window that is still loading.
	await expect.element(screen.getByRole('button', { name: 'Add data' })).toBeVisible();
	await screen.getByRole('button', { name: 'More Options' }).click();
	await find('Project', '{ size: 1 }');
	await expect.element(screen.getByTestId('readonly-document').first()).toBeVisible();
	expect(screen.getByTestId('editable-document').length).toBe(0);
	expect(screen.getByRole('button', { name: 'Add data' }).length).toBe(0);
});

test('documents of a time series can be copied and cloned, not changed', async () => {
	// Passing undefined takes the default documents, and sets only the type of the collection.
	const { screen } = await open(createDataService(undefined, { type: 'timeseries' }));
	const card = screen.getByTestId('readonly-document').first();
	await card.hover();
	await expect.element(card.getByRole('button', { name: 'Clone document' })).toBeVisible();
	await userEvent.click(card, { button: 'right' });
	await expect.element(screen.getByRole('menuitem', { name: 'Clone document...' })).toBeVisible();
	// The menu is drawn by now, as its clone item was awaited above. Asked earlier, this would
	// also hold for a menu that isn't open.
	expect(screen.getByRole('menuitem', { name: /^(Edit|Delete) document$/ }).length).toBe(0);
	await userEvent.keyboard('{Escape}');

	// In the table whoever wants to copy a value selects it.
	await screen.getByLabelText('Table View').click();
	// The code of the table is loaded when it is first shown, so the first cell gets more time
	// than the usual wait.
	await expect.poll(() => findCell('size'), { timeout: 10_000 }).not.toBeNull();
	// The position lies at the left edge of the text, where the digit stands. A double click there
	// selects it, and the selection may bring white space along, which is trimmed below.
	await page
		.elementLocator(findCell('size'))
		.getByText('1')
		.dblClick({ position: { x: 3, y: 8 } });
	expect(String(getSelection()).trim()).toBe('1');
});

test('files are exported from every collection, and imported where documents can be written', async () => {
	const opened: unknown[] = [];
	const note = (request: object) => void opened.push(request);
	globalAppRegistry.on('open-import', note).on('open-export', note);
	// Opens the context menu of the toolbar and returns the locator of its import item, which may
	// match nothing. The export item is awaited because it is there with and without write access,
	// so a missing import item then means something.
	const getMenu = async ({ screen }: Awaited<ReturnType<typeof open>>) => {
		await userEvent.click(screen.getByTestId('documents-toolbar'), { button: 'right', position: { x: 3, y: 3 } });
		await expect.element(screen.getByRole('menuitem', { name: 'Export query results...' })).toBeVisible();
		return screen.getByRole('menuitem', { name: 'Import JSON or CSV file' });
	};
	// An empty collection offers the import in its place for documents as well, which gives the
	// first request its origin 'empty-state'.
	const writable = await open(createDataService([]));
	await writable.screen.getByRole('button', { name: 'Import data' }).click();
	await (await getMenu(writable)).click();
	// The click before has closed the menu, so it is opened again for the export. Taking the
	// element throws if the import item is missing.
	await (await getMenu(writable)).element();
	await writable.screen.getByRole('menuitem', { name: 'Export full collection...' }).click();
	// The order counts too: the button of the empty state, the item of the toolbar's menu, and the
	// full export, which leaves the filter empty.
	expect(opened).toMatchObject([
		{ namespace: 'shop.orders', origin: 'empty-state' },
		{ namespace: 'shop.orders', origin: 'crud-toolbar' },
		{ namespace: 'shop.orders', exportFullCollection: true, query: { filter: {} } },
	]);
	// With two windows in the page the locators of the second part would match twice, and the
	// listeners on the shared registry would outlive this test.
	await writable.screen.unmount();
	globalAppRegistry.removeListener('open-import', note).removeListener('open-export', note);

	const readOnly = await open(createDataService(), { readOnly: true });
	await expect.element(await getMenu(readOnly)).not.toBeInTheDocument();
});

test('where nobody can write nothing is begun, and what is being edited stays', async () => {
	const dataService = createDataService([
		{ _id: 0, size: new Double(1) },
		{ _id: 1, size: new Double(1) },
	]);
	const { screen } = await open(dataService);
	// Locators look their element up at each use, so these two go on working when a card is drawn
	// anew as read-only.
	const [first, second] = [0, 1].map(index => screen.getByRole('group', { name: `Document ${index}` }));
	await first.hover();
	await first.getByRole('button', { name: 'Edit document' }).click();
	// Changes what the server is and waits until the window has followed, for which the "Add data"
	// button serves as the sign. Without that wait the next checks could still meet the old state.
	const elect = async (type: 'ReplicaSetNoPrimary' | 'ReplicaSetWithPrimary', canWrite: boolean) => {
		dataService.changeTopology(type, [canWrite ? 'RSPrimary' : 'RSSecondary']);
		const add = screen.getByRole('button', { name: 'Add data' });
		await expect.poll(() => add.element().ariaDisabled !== 'true').toBe(canWrite);
	};
	await elect('ReplicaSetNoPrimary', false);
	// The two cards differ from here on: the untouched one turns read-only, and the one being
	// edited keeps its buttons.
	await expect.element(second.getByTestId('readonly-document')).toBeVisible();
	await expect.element(first.getByRole('button', { name: 'Cancel' })).toBeVisible();
	await userEvent.click(screen.getByTestId('documents-toolbar'), { button: 'right', position: { x: 3, y: 3 } });
	await expect.element(screen.getByRole('menuitem', { name: 'Export query results...' })).toBeVisible();
	// The export item was awaited first, so the menu is open and these are truly absent from it.
	expect(screen.getByRole('menuitem', { name: /^(Import|Insert|Bulk)/ }).length).toBe(0);
	await userEvent.keyboard('{Escape}');

	await elect('ReplicaSetWithPrimary', true);
	await first.getByRole('button', { name: 'Cancel' }).click();
	await screen.getByLabelText('Table View').click();
	await expect.poll(() => findCell('size'), { timeout: 10_000 }).not.toBeNull();
	await page.elementLocator(findCell('size')).dblClick();
	const editor = screen.getByRole('textbox', { name: /^Value of/ });
	await editor.fill('27');
	// The same once more for the table: the buttons that begin an edit go, while the open cell
	// keeps its editor and the typed 27.
	await elect('ReplicaSetNoPrimary', false);
	expect(screen.getByRole('button', { name: 'Edit Document' }).length).toBe(0);
	await expect.element(editor).toHaveValue('27');
});

test('documents of another query are told to be outdated, and a long fetch can be stopped', async () => {
	const dataService = createDataService();
	const { screen, find } = await open(dataService);
	await expect.element(screen.getByTestId('documents-count-display')).toHaveTextContent('1 – 25 of 100');
	// This call is never released. The bulk buttons therefore come back through the query for b,
	// whose documents do arrive.
	const call = dataService.hold('find');
	await find('Filter', '{ a: 1 }');
	await call.called;
	/** What changes all documents of the query waits until they are those on the screen. */
	const canChangeAll = () =>
		screen
			.getByTestId(/^crud-bulk-(update|delete)$/)
			.elements()
			.map(button => button.getAttribute('aria-disabled') !== 'true');
	// Comparing with two values also checks that both buttons are there, as an empty list would
	// not be equal.
	expect(canChangeAll()).toEqual([false, false]);
	await find('Filter', '{ b: 1 }');
	await expect.poll(canChangeAll).toEqual([true, true]);
	// Both sub-tabs share the query bar. The query for c is run by the other one, so the documents
	// here still belong to the query for b and are marked as outdated.
	await screen.getByRole('tab', { name: 'Schema' }).click();
	await write(screen.getByRole('textbox', { name: 'Filter' }), '{ c: 1 }');
	await screen.getByRole('button', { name: 'Analyze' }).click();
	await screen.getByRole('tab', { name: 'Documents' }).click();
	await expect.element(screen.getByTestId('documents-outdated')).toBeVisible();
	expect(canChangeAll()).toEqual([false, false]);

	// The fetch must still be under way when "Stop" is pressed, so it is held and not released.
	// The stopped query leaves an error behind, and the bulk buttons stay off until a later one
	// succeeds.
	const second = dataService.hold('find');
	await screen.getByRole('button', { name: 'Find' }).click();
	await second.called;
	await screen.getByRole('button', { name: 'Stop' }).click();
	await expect.element(screen.getByTestId('documents-error')).toHaveTextContent('This operation was aborted');
	expect(canChangeAll()).toEqual([false, false]);
	await screen.getByRole('button', { name: 'Find' }).click();
	await expect.element(screen.getByTestId('editable-document').first()).toBeVisible();
	expect(screen.getByTestId(/documents-(error|outdated)/).length).toBe(0);
	expect(canChangeAll()).toEqual([true, true]);
	// A limit of 5 keeps the bulk buttons off even after its documents have arrived, as these may
	// be fewer than the query matches.
	await screen.getByRole('button', { name: 'More Options' }).click();
	await screen.getByRole('textbox', { name: 'Limit' }).fill('5');
	await screen.getByRole('button', { name: 'Find' }).click();
	await expect.poll(canChangeAll).toEqual([false, false]);
});

test('the server works no longer on the query of a tab that is closed', async () => {
	const dataService = createDataService();
	const find = dataService.hold('find');
	const { screen } = await open(dataService);
	// The signal is in the fourth argument, behind namespace, filter and options. As the find is
	// held, the query is still running when the tab closes, and only the closing can abort it.
	const [, , , { abortSignal }] = (await find.called) as [string, object, object, { abortSignal: AbortSignal }];
	await screen.getByTestId('workspace-tab-button').hover();
	await screen.getByRole('button', { name: 'Close Tab' }).click();
	await expect.poll(() => abortSignal.aborted).toBe(true);
});

test('who begins to edit by the keyboard goes on in the document', async () => {
	const { screen } = await open(createDataService());
	const tree = screen.getByTestId('editable-document').first();
	await expect.element(tree).toBeVisible();
	// A row under the pointer has buttons before its name.
	await screen.getByTestId('documents-toolbar').hover();
	// The focus is set by script so that no pointer touches the row. Enter then presses the button
	// as it does for somebody at the keyboard.
	(tree.getByRole('button', { name: 'Edit document' }).element() as HTMLElement).focus();
	await userEvent.keyboard('{Enter}');
	await expect.element(tree.getByRole('button', { name: 'Cancel' })).toBeVisible();
	// If the focus were lost with the button that vanished, Tab would start from somewhere else in
	// the page and not reach the first field.
	await userEvent.tab();
	await expect.element(tree.getByRole('textbox', { name: 'Field name' }).first()).toHaveFocus();
	await tree.getByRole('button', { name: 'Cancel' }).click();

	await screen.getByLabelText('E-JSON View').click();
	const text = screen.getByTestId('editable-json').first();
	await text.hover();
	// In the text view the editor itself takes the focus, without another Tab.
	(text.getByRole('button', { name: 'Edit' }).element() as HTMLElement).focus();
	await userEvent.keyboard('{Enter}');
	await expect.element(text.getByRole('textbox')).toHaveFocus();
});

test('the documents are one stop for Tab, and whoever acts on one stays there', async () => {
	const dataService = createDataService();
	dataService.answers.deleteOne = async () => ({ acknowledged: true, deletedCount: 1 });
	const { screen } = await open(dataService);
	// Names are matched in part unless told otherwise: "Document 1" would also find "Document 10"
	// to "Document 19".
	const card = (id: number) => screen.getByRole('group', { name: `Document ${id}`, exact: true });
	await expect.element(card(0)).toBeVisible();
	(screen.getByLabelText('Document list').element() as HTMLElement).focus();
	await userEvent.keyboard('{Tab}{ArrowDown}');
	await expect.element(card(1)).toHaveFocus();
	// Enter leads into the card and Escape from its inside back to the card itself, so the arrows
	// can go on from there.
	await userEvent.keyboard('{Enter}{ArrowDown}{Tab}{Escape}');
	await expect.element(card(1)).toHaveFocus();
	// Enter edits the field, ends that, and begins it again.
	await userEvent.keyboard('{Enter}{ArrowDown}{Enter}');
	const editor = card(1).getByRole('textbox', { name: 'Value of size' });
	await expect.element(editor).toHaveFocus();
	await userEvent.keyboard('{Enter}');
	await expect.element(editor).not.toHaveFocus();
	await userEvent.keyboard('{Enter}');
	await expect.element(editor).toHaveFocus();
	await card(1).getByRole('button', { name: 'Cancel' }).click();
	await expect.element(card(1)).toHaveFocus();
	// One Shift+Tab has to leave the whole list, and the Tab back has to find the second card
	// again, not the first.
	await userEvent.tab({ shift: true });
	expect(document.activeElement?.closest('[data-card]')).toBeNull();
	await userEvent.tab();
	await expect.element(card(1)).toHaveFocus();

	// The focused button is replaced by those of the deletion. The focus goes to "Cancel", where
	// another Enter deletes nothing, and its description tells what has happened.
	(card(1).getByRole('button', { name: 'Remove document' }).element() as HTMLElement).focus();
	await userEvent.keyboard('{Enter}');
	const cancel = card(1).getByRole('button', { name: 'Cancel' });
	await expect.element(cancel).toHaveFocus();
	await expect.element(cancel).toHaveAccessibleDescription('Document flagged for deletion.');
	// The card with the focus goes away with its document, so the next one takes the focus over.
	// The status tells the deletion to those who don't see the card vanish.
	await card(1).getByRole('button', { name: 'Delete' }).click();
	await expect.element(card(2)).toHaveFocus();
	await expect.element(screen.getByTestId('documents-status')).toHaveTextContent('Document deleted.');
});

test('Tab leads from the buttons of a row out of the table, past those of the other rows', async () => {
	const { screen } = await open(createDataService());
	await screen.getByLabelText('Table View').click();
	// Each row has these buttons, and the first row is enough: between them and the end of the
	// table lie the buttons of all the other rows, which Tab has to pass over.
	const focusFirst = async (name: string) => {
		const button = screen.getByRole('button', { name }).first();
		await expect.element(button).toBeVisible();
		(button.element() as HTMLElement).focus();
	};
	await focusFirst('Edit Document');
	// Backwards the way leads into the cells, and forwards out of the rows altogether.
	await userEvent.tab({ shift: true });
	expect(document.activeElement?.role).toBe('gridcell');
	await focusFirst('Delete Document');
	await userEvent.tab();
	expect(document.activeElement?.closest('[role=row]')).toBeNull();
});

test('"Find" leads to cells and names of the table that are out of view', async () => {
	// With more than 60 columns most cells aren't in the page at all, so the search can't rely on
	// the elements that are drawn.
	const names = Array.from({ length: 60 }, (_, index) => `field${index}`);
	const documents = Array.from({ length: 100 }, (_, _id) => ({
		_id,
		size: new Double(1),
		...Object.fromEntries(names.map(name => [name, `${name} of ${_id}`])),
	}));
	const { screen } = await open(createDataService(documents));
	await screen.getByLabelText('Table View').click();
	await expect.element(screen.getByText('field0 of 0')).toBeVisible();
	const getMarked = () => document.querySelector<HTMLElement>('.found-text-current');
	// The text shows that the right place is marked, and the view check that the table has
	// scrolled to it in both directions.
	const expectMarked = async (text: string) => {
		await expect.poll(() => getMarked()?.textContent).toContain(text);
		await expect.element(getMarked()).toBeInViewport();
	};

	expect(findInPage('field50 of 2')).toBe(true);
	await expectMarked('field50 of 2');
	// The text searched for also begins "field50 of 20", and the first page has the _ids 0 to 24.
	// After the row with _id 2 the next match is therefore that with _id 20.
	findInPage('field50 of 2', { findNext: true });
	await expectMarked('field50 of 20');
	// Names are found whatever their case. The match is the head of the column, where the type
	// follows the name.
	findInPage('FIELD3');
	await expectMarked('field3 String');
	// No _id reaches 200, so nothing is found, and the mark of the search before has to go as
	// well.
	expect(findInPage('field50 of 200')).toBe(false);
	await expect.poll(getMarked).toBeNull();
	// The search belongs to the whole page, and would otherwise go on into the next test.
	stopFindInPage();
});

test('inside of a list and back outside the table begins with its first column', async () => {
	// The same 20 texts serve as fields and as items of the list, so that the table is wider than
	// its view outside and inside.
	const list = Array.from({ length: 20 }, (_, index) => `item ${index}`);
	const fields = Object.fromEntries(list.map(text => [text, text]));
	const documents = [{ _id: 1, size: new Double(1), ...fields, list }];
	const { screen } = await open(createDataService(documents));
	await screen.getByLabelText('Table View').click();
	await expect.element(screen.getByText('item 0', { exact: true })).toBeVisible();
	const getScrolled = () => document.querySelector('.ag-body-horizontal-scroll-viewport')?.scrollLeft;
	// The list is the last field. Finding its cell scrolls the table to the right, without which a
	// scroll position of 0 afterwards would prove nothing.
	findInPage('20 elements');
	await expect.poll(getScrolled).toBeGreaterThan(0);
	await screen.getByRole('button', { name: 'Expand', exact: true }).click();
	await expect.poll(getScrolled).toBe(0);
	// Inside the list the table is scrolled again before the way back, for the same reason.
	findInPage('item 19');
	await expect.poll(getScrolled).toBeGreaterThan(0);
	await screen.getByTestId('table-view-path').getByRole('button').first().click();
	await expect.poll(getScrolled).toBe(0);
	stopFindInPage();
});

test('a half-written text survives that its card is scrolled away, and its tab asks before it closes', async () => {
	const { screen } = await open(createDataService());
	const card = await beginText(screen);
	await expect.element(card.getByText('Update not permitted while document contains errors.')).toBeVisible();

	// The inner container has the height of the whole list, and its parent is what scrolls.
	const scroller = screen.getByTestId('virtual-list-inner-container').element().parentElement as HTMLElement;
	scroller.scrollTop = 2000;
	// Waiting for the text to leave the page proves that its card was really taken out. The text
	// that comes back below must then have been kept with the document and not in the editor.
	await expect.poll(() => screen.getByText('"half').length).toBe(0);
	scroller.scrollTop = 0;
	await expect.element(screen.getByText('"half')).toBeVisible();

	await screen.getByTestId('workspace-tab-button').hover();
	await screen.getByRole('button', { name: 'Close Tab' }).click();
	const question = screen.getByRole('dialog');
	// The question names the collection and the _id, so that the user knows what would be lost.
	await expect.element(question).toHaveTextContent('unsaved documents of shop.orders (_id 0)');
	await question.getByRole('button', { name: 'Cancel' }).click();
	// Cancelling drops the begun text, and the card shows the stored fields again.
	await card.getByRole('button', { name: 'Cancel' }).click();
	await expect.element(card.getByText('"size"')).toBeVisible();
});

test('a text goes on as text in the list of trees, and a deletion that is taken back costs no edits', async () => {
	const { screen } = await open(createDataService());
	const card = await beginText(screen);
	await screen.getByLabelText('Table View').click();
	await expect.poll(() => findCell('size'), { timeout: 10_000 }).not.toBeNull();
	// The table can't show half a text as cells. It shows the stored values, but neither saves
	// them nor lets a cell be edited, as that would compete with the text.
	await expect.element(screen.getByTestId('update-button')).toHaveAttribute('aria-disabled', 'true');
	await page.elementLocator(findCell('size')).dblClick();
	expect(screen.getByTestId('table-view-cell-editor').length).toBe(0);
	await screen.getByLabelText('Document list').click();
	await expect.element(card.getByText('"half')).toBeVisible();
	await card.getByRole('button', { name: 'Cancel' }).click();
	// After the cancel nothing is left to be shown as text, and the document is a tree again like
	// the others.
	await expect.poll(() => screen.getByTestId('editable-json').length).toBe(0);

	const tree = screen.getByTestId('editable-document').first();
	// The caret stands behind the 1, so the typed 7 makes it 17.
	await tree.getByText('1', { exact: true }).dblClick();
	await userEvent.keyboard('7');
	await userEvent.click(tree, { button: 'right', position: { x: 5, y: 5 } });
	await screen.getByRole('menuitem', { name: 'Delete document' }).click();
	// This button takes back the deletion and not the edit: the document is still modified
	// afterwards, with the 17 in its field.
	await tree.getByRole('button', { name: 'Cancel' }).click();
	await expect.element(tree.getByText('Document modified.')).toBeVisible();
	await expect.element(tree.getByRole('textbox', { name: 'Value of size' })).toHaveValue('17');
});

test('nothing can be typed into what is being saved', async () => {
	// Strength 2 compares without regard to case, which makes the collection's own collation too
	// loose for finding the document as it was seen.
	const dataService = createDataService(undefined, { collation: { locale: 'en', strength: 2 } });
	dataService.answers.findOneAndUpdate = async () => {
		throw new Error('not authorized');
	};
	const { screen } = await open(dataService);
	const card = screen.getByTestId('editable-document').first();
	await card.getByText('1', { exact: true }).dblClick();
	await userEvent.keyboard('7');
	// The update is held so that the time of saving lasts as long as the checks need it, and fails
	// once it is released.
	const call = dataService.hold('findOneAndUpdate');
	await card.getByRole('button', { name: 'Update' }).click();
	// What the user has seen is looked for letter by letter, though the collection ignores case.
	expect((await call.called).at(-1)).toMatchObject({ collation: { locale: 'simple' } });
	// The element itself is kept, not a locator: the checks below are to show that the same input
	// lives through the saving, and wasn't drawn anew.
	const input = document.querySelector('[data-testid=ferrule-document-value-editor]') as HTMLInputElement;
	await expect.poll(() => input.closest('[inert]')).not.toBeNull();
	call.release();
	await expect.element(card.getByText(/not authorized/)).toBeVisible();
	// After the failure the field can be typed into again and still holds the 17, so the user can
	// try once more.
	expect(input.closest('[inert]')).toBeNull();
	expect(input.value).toBe('17');
});

test('whoever edits keeps their field while others write, and sees what these wrote afterwards', async () => {
	// This very array is cut by the service at each find, so a push further down counts as a write
	// by others.
	const documents = [{ _id: 0, size: new Double(1) }];
	const dataService = createDataService(documents);
	const { screen } = await open(dataService);
	const card = screen.getByTestId('editable-document').first();
	await expect.element(card).toBeVisible();
	// The read has to begin before the edit and answer after it. The write starts the read, the
	// double click opens the field meanwhile, and only then is the answer released.
	const call = dataService.hold('find');
	const write = () => globalAppRegistry.emit('documents-written', { ns: 'shop.orders' }, { connectionId: 'a' });
	write();
	await call.called;
	await new Promise(resolve => setTimeout(resolve, 250));
	await card.getByText('1', { exact: true }).dblClick();
	call.release();
	await expect.element(screen.getByTestId('documents-status')).toHaveTextContent('1 – 1 of 100');
	// The key goes to whatever has the focus. A 17 in the field shows that the arriving documents
	// took neither the focus nor the value.
	await userEvent.keyboard('7');
	await expect.element(card.getByRole('textbox', { name: 'Value of size' })).toHaveValue('17');

	documents.push({ _id: 1, size: new Double(2) });
	write();
	// While the edit lasts, the second document is merely announced.
	await expect.element(screen.getByTestId('documents-status')).toHaveTextContent('There are newer documents.');
	await card.getByRole('button', { name: 'Cancel' }).click();
	// Checked right after the cancel: the new document mustn't push itself in while the user looks
	// at what became of the edit. It comes after a pause of two seconds, for which the next wait
	// leaves four.
	expect(screen.getByTestId('editable-document').length).toBe(1);
	await expect.poll(() => screen.getByTestId('editable-document').length, { timeout: 4000 }).toBe(2);
});

test('documents that take long to read follow what the user has written elsewhere in the window', async () => {
	const documents = [{ _id: 0, size: new Double(1) }];
	const dataService = createDataService(documents);
	// Taken before the answer is replaced, since the new one calls it. Read inside the function,
	// it would call itself.
	const { find } = dataService.answers;
	// The true clock is bound first, as the spy takes its place below and needs it to go on
	// counting.
	const getTime = performance.now.bind(performance);
	let delay = 0;
	const now = vi.spyOn(performance, 'now').mockImplementation(() => getTime() + delay);
	onTestFinished(() => void now.mockRestore());
	dataService.answers.find = async (...args) => {
		// Each read puts the clock three seconds ahead. It looks slow to whoever measures it,
		// while the test waits for nothing.
		delay += 3000;
		return find?.(...args) ?? [];
	};
	const { screen } = await open(dataService);
	const [ns, about] = ['shop.orders', { connectionId: 'a' }];
	// Three ways of writing elsewhere in the window: an import, a pipeline that writes its
	// results, and an edited view. The first passes an object, the others the bare namespace.
	const writes = [
		() => globalAppRegistry.emit('import-finished', { ns }, about),
		() => globalAppRegistry.emit('agg-pipeline-out-executed', ns, about),
		() => globalAppRegistry.emit('view-edited', ns, about),
	];
	// A write by others is only announced, as reading takes long. The event of the user's own work
	// then brings the documents in without a click. The loop begins with 1, 2 and 3 documents, and
	// the last round leaves 4.
	for (const write of writes) {
		await expect.poll(() => screen.getByTestId('editable-document').length).toBe(documents.length);
		documents.push({ _id: documents.length, size: new Double(1) });
		globalAppRegistry.emit('documents-written', { ns }, about);
		await expect.element(screen.getByTestId('documents-status')).toHaveTextContent('There are newer documents.');
		write();
	}
	await expect.poll(() => screen.getByTestId('editable-document').length).toBe(4);
});

test('what is typed while documents come or go before it stays, in the list and inside a record of the table', async () => {
	const documents = [1, 2, 3].map(_id => ({ _id, place: { city: 'Ruse', zip: '7000' } }));
	const dataService = createDataService(documents as never);
	const { screen } = await open(dataService);
	const card = screen.getByRole('group', { name: 'Document 3', exact: true });
	const count = screen.getByTestId('documents-count-display');
	// Types on both sides of a reload: 12 while the find is held, and 34 after its answer is
	// shown. Both are found in the field only if it keeps its text, its focus and its caret.
	const typeDuringReload = async (change: () => void) => {
		const call = dataService.hold('find');
		globalAppRegistry.emit('refresh-data');
		await call.called;
		await userEvent.keyboard('{End}12');
		change();
		call.release();
		// The number of documents has changed with each call, so this text shows that the new ones
		// are drawn. It reads "1 – 2 of" after the shift and "1 – 3 of" after the unshift.
		await expect.element(count).toHaveTextContent(`1 – ${documents.length} of`);
		await userEvent.keyboard('34');
	};
	await card.getByRole('button', { name: 'Expand field items' }).click();
	await card.getByText('"Ruse"').dblClick();
	// The first document goes, so the edited one moves up from the third place to the second.
	await typeDuringReload(() => documents.shift());
	await expect.element(card.getByRole('textbox', { name: 'Value of city' })).toHaveValue('Ruse1234');
	await card.getByRole('button', { name: 'Cancel' }).click();

	await screen.getByLabelText('Table View').click();
	await expect.poll(() => findCell('place'), { timeout: 10_000 }).not.toBeNull();
	// The first row is now the document with _id 2. Its inner record is opened, and the cells are
	// those of its fields.
	await screen.getByRole('button', { name: 'Expand' }).first().click();
	await expect.poll(() => findCell('city')).not.toBeNull();
	await page.elementLocator(findCell('city')).dblClick();
	const value = screen.getByRole('textbox', { name: 'Value of city' });
	await expect.element(value).toHaveFocus();
	// The new document takes the first place in front of the record that is open, so a table that
	// went by the row's number would show Varna here.
	await typeDuringReload(() => documents.unshift({ _id: 0, place: { city: 'Varna', zip: '9000' } }));
	await expect.element(value).toHaveValue('Ruse1234');
	await userEvent.keyboard('{Enter}');
	await expect.element(screen.getByText('"Ruse1234"')).toBeVisible();
});

test('a new item of an inner list stands behind the others, whatever the outer one holds', async () => {
	// The outer list has three items and the first inner one two. A new item that took its place
	// from the outer list would come to stand at 3 and not at 2.
	const dataService = createDataService([
		{
			_id: 0,
			grid: [['first', 'b'], ['c', 'd'], ['e']],
		},
	] as never);
	const { screen } = await open(dataService);
	await screen.getByLabelText('Table View').click();
	await expect.poll(() => findCell('grid'), { timeout: 10_000 }).not.toBeNull();
	await screen.getByRole('button', { name: 'Expand' }).click();
	await expect.poll(() => findCell('1')).not.toBeNull();
	// Inside the list the columns are named by the positions of its items, so this is 'first' in
	// the row of the first inner list.
	await page.elementLocator(findCell('0')).dblClick();
	await screen.getByRole('button', { name: 'Add array element to Array 0' }).click();
	await expect.element(screen.getByRole('textbox', { name: 'Value of String 2' })).toHaveFocus();
	await userEvent.keyboard('new{Enter}');
	await expect.poll(() => findCell('2')?.textContent).toBe('"new"');
	expect(findCell('0').textContent).toBe('"first"');
	// The column of the _id stays beside the items with its name and type, and still tells to
	// which document the row belongs.
	expect(document.querySelector('[col-id="$_id"][role=columnheader]')?.textContent).toContain('_id Int32');
});

test('the place in a list is found again, and another page begins at its top', async () => {
	const { screen } = await open(createDataService());
	const getScroller = () => screen.getByTestId('virtual-list-inner-container').element().parentElement as HTMLElement;
	await expect.element(screen.getByTestId('editable-document').first()).toBeVisible();
	// The position is saved when the list leaves the page and read when it comes back. The view
	// between has a place of its own and mustn't overwrite this one.
	getScroller().scrollTop = 500;
	await screen.getByLabelText('E-JSON View').click();
	await expect.element(screen.getByTestId('editable-json').first()).toBeVisible();
	await screen.getByLabelText('Document list').click();
	await expect.poll(() => getScroller().scrollTop).toBe(500);
	await screen.getByRole('button', { name: 'Next Page' }).click();
	await expect.element(screen.getByTestId('documents-count-display')).toHaveTextContent('26 – 50 of 100');
	// Read at once: the scrolling happens before the new page is painted, so it is over when the
	// range can be seen.
	expect(getScroller().scrollTop).toBe(0);

	const refresh = screen.getByRole('button', { name: 'Refresh documents' });
	// Refreshing leads back to the first page. The button is taken out while documents load, so
	// the focus has to find its way back to the new one.
	(refresh.element() as HTMLElement).focus();
	await userEvent.keyboard('{Enter}');
	await expect.element(screen.getByTestId('documents-count-display')).toHaveTextContent('1 – 25 of 100');
	await expect.element(refresh).toHaveFocus();
});

test('whoever saves or cancels in the table goes on in the same place', async () => {
	// These fields make the table wider than its view. The size stands behind them, and can be
	// reached only by scrolling.
	const fields = Object.fromEntries(Array.from({ length: 20 }, (_, index) => [`field${index}`, index]));
	const dataService = createDataService(
		Array.from({ length: 100 }, (_, _id) => ({ _id, ...fields, size: new Double(1) })),
	);
	// The answer to an update is the document as it is stored then. Its _id is that of the second
	// row, which is the one edited in the loop below.
	dataService.answers.findOneAndUpdate = async () => ({ _id: 1, ...fields, size: 5 });
	const { screen } = await open(dataService);
	await screen.getByLabelText('Table View').click();
	await expect.poll(() => findCell('_id'), { timeout: 10_000 }).not.toBeNull();
	const scroller = document.querySelector('.ag-body-horizontal-scroll-viewport') as Element;
	await expect
		.poll(() => {
			scroller.scrollLeft = 9999; // it has nothing to scroll until the columns are laid out
			return findCell('size');
		})
		.not.toBeNull();
	// Kept to show that the edit begins in a cell that is already in sight, and doesn't pull the
	// table back to its first column.
	const end = scroller.scrollLeft;
	await screen.getByRole('button', { name: 'Edit Document' }).first().click();
	await expect.poll(() => document.activeElement?.getAttribute('col-id')).toMatch('field:');
	expect(scroller.scrollLeft).toBe(end);
	await screen.getByTestId('cancel-button').click();

	// The place is read from the focused element: the row around it and the column of its cell. If
	// the focus fell back to the body, both would be missing.
	const getPlace = () => [
		document.activeElement?.closest('[row-index]')?.getAttribute('row-index'),
		document.activeElement?.getAttribute('col-id'),
	];
	// Cancelling and saving both remove the buttons that were clicked, so in either case the focus
	// must return to the cell that was edited.
	for (const button of ['cancel-button', 'update-button']) {
		await userEvent.dblClick(document.querySelector('[row-index="1"] [col-id="field:size"]') as Element);
		await userEvent.keyboard('5{Enter}');
		await screen.getByTestId(button).click();
		await expect.poll(getPlace).toEqual(['1', 'field:size']);
	}

	// The first document stays in sight, too.
	await userEvent.dblClick(findCell('size'));
	await userEvent.keyboard('6{Enter}{ArrowDown}{Enter}');
	await expect.poll(getPlace).toEqual(['0', 'field:size']);
	const header = document.querySelector('.ag-header') as Element;
	// The distance from the head of the table to the focused cell. A cell that has slipped under
	// the head gives a negative number, of which less than 5 pixels are let pass.
	const getGap = () =>
		(document.activeElement?.getBoundingClientRect().top ?? 0) - header.getBoundingClientRect().bottom;
	await expect.poll(getGap).toBeGreaterThan(-5);

	// The buttons of the editing are gone at once, and with them nobody's focus.
	await userEvent.dblClick(findCell('size'));
	await userEvent.keyboard('{Enter}');
	await screen.getByTestId('cancel-button').click();
	// The deletion begins right after the cancel. If the old buttons were still there, two
	// "Cancel" buttons would be in the page and the focus might go with the one that leaves.
	(screen.getByRole('button', { name: 'Delete Document' }).first().element() as HTMLElement).focus();
	await userEvent.keyboard('{Enter}');
	await expect.element(screen.getByTestId('cancel-button')).toHaveFocus();
	expect(document.querySelectorAll('[data-testid=cancel-button]')).toHaveLength(1);
});

test('in the table a late count closes no editor, and a field keeps its value when its name is taken', async () => {
	const dataService = createDataService([{ _id: 0, size: new Double(1) }]);
	const { screen } = await open(dataService);
	// Held after the window is open, so that the next "Find" asks for a count which arrives late,
	// in the middle of the edit.
	const count = dataService.hold('aggregate');
	await expect.element(screen.getByTestId('editable-document').first()).toBeVisible();
	await screen.getByRole('button', { name: 'Find' }).click();
	await count.called;
	await screen.getByLabelText('Table View').click();
	await expect.poll(() => findCell('size'), { timeout: 10_000 }).not.toBeNull();
	await page.elementLocator(findCell('size')).dblClick();
	const editor = screen.getByTestId('table-view-cell-editor');
	await editor.getByLabelText('Value of size').fill('2');
	count.release();
	// The text shows that the count has arrived. Only then does the untouched value below say that
	// drawing it left the editor alone.
	await expect.element(screen.getByTestId('documents-count-display')).toHaveTextContent('1 – 1 of 100');
	await expect.element(editor.getByLabelText('Value of size')).toHaveValue('2');
	const keys: string[] = [];
	// Listens at the window, where keys arrive that nobody has stopped on their way. Shortcuts
	// such as Ctrl+K get there, while the keys that move and type stay with the editor. The 4 is
	// deleted again, so the value remains 2.
	const note = ({ key }: KeyboardEvent) => keys.push(key);
	window.addEventListener('keydown', note);
	onTestFinished(() => window.removeEventListener('keydown', note));
	await userEvent.keyboard('{Control>}k{ArrowLeft}{/Control}4{Backspace}');
	expect(keys).toEqual(['k']);
	await expect.element(editor.getByLabelText('Value of size')).toHaveValue('2');

	await editor.getByRole('button', { name: 'Add field after size' }).click();
	// The name is taken, so Enter doesn't end the cell. The value typed meanwhile has to be there
	// still when another name is given.
	await editor.getByLabelText('Field Name').fill('_id');
	await editor.getByLabelText(/^Value of/).fill('kept');
	await userEvent.keyboard('{Enter}');
	await expect.element(editor.getByText('Duplicate key "_id"')).toBeVisible();
	await editor.getByLabelText('Field Name').fill('name');
	await userEvent.keyboard('{Enter}');
	await expect.poll(() => findCell('name').textContent).toContain('"kept"');
	// The new field has a column of its own by now, and the focus goes on in its cell and not in
	// that of the field before.
	await expect.poll(() => document.activeElement).toBe(findCell('name'));
	expect(findCell('size').textContent).toContain('2');

	// Tab leads through the controls of the editor, and then out of it.
	await page.elementLocator(findCell('size')).dblClick();
	await editor.getByLabelText('Value of size').fill('3');
	// The number of controls is left open: the loop ends when Tab has led out and the editor has
	// closed. That way of leaving has to keep the 3, just as Enter does.
	while (editor.length > 0) await userEvent.tab();
	await expect.poll(() => findCell('size').textContent).toContain('3');

	// What was typed into a field that is going to be removed would be lost.
	await page.elementLocator(findCell('size')).dblClick();
	await editor.getByRole('button', { name: 'Remove size' }).click();
	// The editor was used for removing the field itself, so the cell shows the removal, and a
	// double click on it opens nothing.
	await expect.poll(() => findCell('size').textContent).toBe('Deleted field');
	await page.elementLocator(findCell('size')).dblClick();
	expect(editor.length).toBe(0);
	await page.elementLocator(findCell('size')).getByRole('button', { name: 'Undo' }).click();
	// Undo leads back to the stored value and not to the 3 that was typed before the removal.
	await expect.poll(() => findCell('size').textContent).toBe('1');

	// A text keeps its lines.
	await page.elementLocator(findCell('name')).dblClick();
	await userEvent.keyboard('one{Shift>}{Enter}{/Shift}two{Enter}');
	await page.elementLocator(findCell('name')).dblClick();
	await expect.element(editor.getByLabelText('Value of name')).toHaveValue('one\ntwo');
	await userEvent.keyboard('kept{Enter}');

	// A refresh asks the server anew, and loses nothing.
	await screen.getByRole('button', { name: 'Refresh documents' }).click();
	// The added field exists nowhere but in this edit. It is still there after the documents were
	// read again, and goes with its column when the edit is cancelled.
	await expect.poll(() => findCell('name')?.textContent).toContain('"kept"');
	await screen.getByTestId('cancel-button').click();
	await expect.poll(() => findCell('name')).toBeNull();
});

test('the table keeps all that is typed and pasted, as what it is', async () => {
	const { screen } = await open(
		createDataService([{ _id: 0, size: new Double(1), text: 'a', lines: 'a\r\nb' }] as never),
	);
	await screen.getByLabelText('Table View').click();
	await expect.poll(() => findCell('size'), { timeout: 10_000 }).not.toBeNull();
	const editor = screen.getByTestId('table-view-cell-editor');
	await userEvent.click(findCell('size'));
	// Typing into a cell that merely has the focus opens the editor and replaces the value, unlike
	// the double clicks elsewhere, which add to it.
	await userEvent.keyboard('1234');
	const type = editor.getByLabelText('Type of size');
	// Measured before the choice, since a narrower or wider type name would otherwise shift the
	// controls beside it under the pointer.
	const { width } = type.element().getBoundingClientRect();
	await type.click();
	await type.getByRole('option', { name: 'Int32' }).click();
	expect(type.element().getBoundingClientRect().width).toBe(width);
	await expect.element(type).toHaveFocus();
	await userEvent.keyboard('{Enter}');
	await expect.poll(() => findCell('size').textContent).toBe('1234');

	// The key that accepts a word of an input method doesn't end the cell.
	await userEvent.dblClick(findCell('lines'));
	const lines = editor.getByLabelText('Value of lines');
	await expect.element(lines).toHaveFocus();
	// An event made by hand, as such input can't be typed here. dispatchEvent returns true when
	// nobody has prevented the default, so the key was left to the input method.
	const accept = new KeyboardEvent('keydown', { key: 'Enter', isComposing: true, bubbles: true, cancelable: true });
	expect(lines.element().dispatchEvent(accept)).toBe(true);
	// A text area turns \r\n into \n. The cell shows that the line ends of the stored text are put
	// back, even after a text in between that had no lines at all.
	await lines.fill('x');
	await lines.fill('a\nbc');
	await userEvent.keyboard('{Enter}');
	await expect.poll(() => findCell('lines').textContent).toBe('"a\r\nbc"');

	const paste = async (name: string, text: string) => {
		// The paste is sent as an event with data of its own, so the clipboard of the system stays
		// out of it. It needs the focused field, hence the wait.
		const clipboardData = new DataTransfer();
		clipboardData.setData('text/plain', text);
		const field = editor.getByLabelText(`Value of ${name}`);
		await expect.element(field).toHaveFocus();
		field.element().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
	};
	await userEvent.dblClick(findCell('text'));
	// In a text the pasted JSON remains a text, letter by letter. In the number further down the
	// same paste becomes an object, with a button to open it.
	await paste('text', '{ "b": 1 }');
	await expect.element(editor.getByLabelText('Value of text')).toHaveValue('{ "b": 1 }');
	// The context menu is opened by the keyboard as well, and Escape gives the focus back to the
	// field without closing the editor.
	await userEvent.keyboard('{Shift>}{F10}{/Shift}');
	await expect.element(screen.getByRole('menuitem', { name: 'Paste' })).toHaveFocus();
	await userEvent.keyboard('{Escape}');
	await expect.element(editor.getByLabelText('Value of text')).toHaveFocus();
	await userEvent.keyboard('{Enter}');
	await userEvent.dblClick(findCell('size'));
	await paste('size', '{ "b": 1 }');
	await expect.element(editor.getByRole('button', { name: 'Expand size' })).toHaveFocus();

	await editor.getByRole('button', { name: 'Add field after size' }).click();
	await editor.getByLabelText(/^Value of/).fill('kept');
	// This leaves a field with a value but without a name. It isn't dropped, but it holds up the
	// saving until somebody names it.
	await userEvent.keyboard('{Escape}');
	const update = screen.getByTestId('update-button');
	await expect.element(update).toHaveAttribute('aria-disabled', 'true');
	// The column of a field without a name has the bare prefix as its id, so the empty name finds
	// it.
	await userEvent.dblClick(findCell(''));
	await editor.getByLabelText('Field Name').fill('name');
	await userEvent.keyboard('{Enter}');
	await expect.element(update).not.toHaveAttribute('aria-disabled', 'true');
	expect([findCell('text').textContent, findCell('name').textContent]).toEqual(['"{ "b": 1 }"', '"kept"']);
});

/**
 * Gives the first such cell in the page, that of the topmost row. It is null when the column isn't
 * drawn, whatever the type says, which is why the tests poll for it before they use it.
 */
const findCell = (column: string) => document.querySelector(`[col-id="field:${column}"][role=gridcell]`) as Element;

test.each(['light', 'dark'] as const)('all views and dialogs are accessible in the %s theme', async theme => {
	await setSystemTheme(theme);
	// One field for each of several kinds of values, as each kind may have a colour that has to
	// stand out from its ground.
	const dataService = createDataService([
		{ _id: 0, size: new Double(1), text: 'a', place: { city: 'Varna' }, tags: [1], at: new Date(0), none: null },
	] as never);
	// The preview has a changed type, a change inside a record and an added list, so that its
	// colours are checked as well.
	const changes = [{ before: { _id: 0, a: 1, b: { c: 1 } }, after: { _id: 0, a: 'x', b: { c: 2 }, d: [1, 'x'] } }];
	dataService.answers.previewUpdate = async () => ({ changes });
	dataService.changeTopology('ReplicaSetWithPrimary', ['RSPrimary']);
	const { screen } = await open(dataService);
	await expect.element(screen.getByTestId('editable-document')).toBeVisible();
	// A row under the pointer has a ground of its own.
	await screen.getByTestId('documents-toolbar').hover();
	await expectAccessible('list');
	await screen.getByLabelText('E-JSON View').click();
	await expect.element(screen.getByTestId('editable-json')).toBeVisible();
	await expectAccessible('texts');
	await screen.getByLabelText('Table View').click();
	await expect.poll(() => findCell('text'), { timeout: 10_000 }).not.toBeNull();
	await expectAccessible('table');
	await page.elementLocator(findCell('text')).dblClick();
	await expect.element(screen.getByTestId('table-view-cell-editor')).toBeVisible();
	await expectAccessible('edited cell');
	// Escape leaves the cell and the button ends the edit, so that the dialogs below open over a
	// table at rest.
	await userEvent.keyboard('{Escape}');
	await screen.getByTestId('cancel-button').click();

	await screen.getByRole('button', { name: 'Update', exact: true }).click();
	await expect.element(screen.getByTestId('change-view')).toBeVisible();
	await expectAccessible('update');
	await userEvent.keyboard('{Escape}');
	await screen.getByRole('button', { name: 'Delete', exact: true }).click();
	await expect.element(screen.getByTestId('bulk-delete-modal')).toBeVisible();
	await expectAccessible('deletion');
	await userEvent.keyboard('{Escape}');
	await screen.getByRole('button', { name: 'More Options' }).click();
	await write(screen.getByRole('textbox', { name: 'Sort' }), '{ a: x }');
	// The mark of the mistake is awaited, or else the check could run before it is drawn.
	await expect.element(screen.getByRole('textbox', { name: 'Sort' })).toHaveAttribute('aria-invalid', 'true');
	await expectAccessible('query with a mistake');
});

test('a bulk update says what it is for and what nobody knows, takes what is typed at once, and Escape throws no text away', async () => {
	const dataService = createDataService();
	// An empty list of changes would look like an update that does nothing. The reason given with
	// it lets the dialog say that the server didn't get to an answer.
	dataService.answers.previewUpdate = async () => ({ changes: [], untried: 'timeout' });
	dataService.changeTopology('ReplicaSetWithPrimary', ['RSPrimary']);
	const { screen } = await open(dataService);
	await expect.element(screen.getByTestId('editable-document').first()).toBeVisible();
	// The filter is written but not run. The dialog goes on with the 100 documents of the query
	// that was, and says that the bar has changed.
	await write(screen.getByRole('textbox', { name: 'Filter' }), '{ a: ');
	await screen.getByTestId('crud-bulk-update').click();
	const dialog = screen.getByRole('dialog', { name: 'Update 100 documents' });
	await expect.element(dialog.getByText(/The query bar says something else by now/)).toBeVisible();
	await expect.element(dialog.getByText(/took too long/)).toBeVisible();
	const update = dialog.getByTestId('update-button');
	await expect.element(update).not.toHaveAttribute('aria-disabled', 'true');
	// A double click on a saved update opens the dialog, and may end on this button.
	const updateMany = vi.spyOn(dataService, 'updateMany');
	// The detail of a click is its number in a row of clicks, so 2 is the second half of a double
	// click. The button must pass it over, as nobody has read the dialog by then.
	update.element().dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail: 2 }));
	expect(updateMany).not.toHaveBeenCalled();
	// Nothing was typed, so Escape closes at once. After the typing below the same key leads to a
	// question first.
	await userEvent.keyboard('{Escape}');
	await expect.element(dialog).not.toBeInTheDocument();

	await screen.getByTestId('crud-bulk-update').click();
	await expect.element(dialog.getByRole('textbox')).toHaveFocus();
	await userEvent.keyboard('a: 1{Escape}');
	const question = screen.getByRole('dialog', { name: 'Are you sure you want to close the dialog?' });
	await question.getByRole('button', { name: 'Cancel' }).click();
	await expect.element(question).not.toBeInTheDocument();
	// What was typed right after the opening stands inside the braces of $set, and is still there
	// after the question was answered with "Cancel".
	await expect.element(dialog.getByRole('textbox')).toHaveTextContent('$set: {a: 1 }');
});

test('a preview that cannot be shown leaves the dialog as it is, and that of the next update is shown', async () => {
	// React reports an error that occurs while drawing to the console, where this expected one
	// would only be in the way.
	vi.spyOn(console, 'error').mockImplementation(() => {});
	const dataService = createDataService();
	// A value that breaks when the preview writes it out, so the failure lies in the drawing and
	// not in the answer of the server.
	const broken = Object.assign(new Double(1), {
		inspect() {
			throw new Error('Out of order');
		},
	});
	dataService.answers.previewUpdate = async (_ns, _filter, update) => {
		// One service gives both previews: the broken value for an update that contains "bad", and
		// a plain one for the next.
		const isBroken = JSON.stringify(update).includes('bad');
		return { changes: [{ before: { a: isBroken ? broken : 1 }, after: { a: 2 } }] };
	};
	dataService.changeTopology('ReplicaSetWithPrimary', ['RSPrimary']);
	const { screen } = await open(dataService);
	await screen.getByTestId('crud-bulk-update').click();
	const dialog = screen.getByRole('dialog', { name: 'Update 100 documents' });
	const editor = dialog.getByRole('textbox');
	await write(editor, '{ $set: { bad: 1 } }');
	await expect.element(dialog.getByText("The preview can't be shown.")).toBeVisible();
	await expect.element(dialog.getByTestId('update-button')).toBeVisible();
	// The dialog must not remain in its failed state: another update gives another preview, and
	// the message goes.
	await write(editor, '{ $set: { a: 2 } }');
	await expect.element(dialog.getByTestId('change-view')).toBeVisible();
	await expect.element(dialog.getByText("The preview can't be shown.")).not.toBeInTheDocument();
});

test('the name for a saved update outlives Escape, and goes when it is used', async () => {
	const onSave = vi.fn();
	// Drawn alone, without the window around it, since all it needs is the function that takes the
	// name.
	const screen = await render(<InlineSaveQueryModal onSave={onSave} />);
	const opener = screen.getByTestId('inline-save-query-modal-opener');
	const name = screen.getByRole('textbox', { name: 'Saved query name' });
	await opener.click();
	await name.fill('spring sale');
	await userEvent.keyboard('{Escape}');
	// The field leaves the page with Escape, so the name that comes back is kept outside of it.
	await expect.element(name).not.toBeInTheDocument();
	await opener.click();
	await expect.element(name).toHaveValue('spring sale');
	await userEvent.keyboard('{Enter}');
	// One call with the name as its only argument. After it the field starts empty, or the next
	// update would be offered the old name.
	expect(onSave.mock.calls).toEqual([['spring sale']]);
	await opener.click();
	await expect.element(name).toHaveValue('');
});

test('whoever fills an empty collection goes on in its first document', async () => {
	const dataService = createDataService([]);
	const { screen } = await open(dataService);
	await expect.element(screen.getByRole('button', { name: 'Import data' })).toBeVisible();
	// This button is part of the empty state and vanishes with it. The focus would fall back to
	// the body if nobody led it on to the new card.
	(screen.getByRole('button', { name: 'Import data' }).element() as HTMLElement).focus();
	// Changed only now, so that the window has first seen the collection empty. The event below
	// then makes it read again.
	dataService.answers.find = async () => [{ _id: 1 }];
	globalAppRegistry.emit('documents-written', { ns: 'shop.orders' }, { connectionId: 'a' });
	await expect.element(screen.getByRole('group', { name: 'Document 1' })).toHaveFocus();
});

test('the dialog inserts only what is a document', async () => {
	const dataService = createDataService([]);
	const { screen } = await open(dataService);
	await expect.element(screen.getByText('This collection has no data')).toBeVisible();
	await screen.getByRole('button', { name: 'Add data' }).click();
	await screen.getByRole('menuitem', { name: 'Insert document' }).click();
	const dialog = screen.getByRole('dialog');
	const insert = dialog.getByRole('button', { name: 'Insert' });
	const text = dialog.getByRole('textbox');
	await expect.element(text).toHaveTextContent('/** * Paste one or more documents here*/{ "_id": {');

	// What the user pastes takes the place of the document that stands there.
	await expect.element(text).toHaveFocus();
	// A doubled bracket is how userEvent writes a single one, so the keys are [ and ]. They
	// replace the suggested document because it is selected, while the comment above it stays.
	await userEvent.keyboard('[[]');
	await expect.element(text).toHaveTextContent('/** * Paste one or more documents here*/[]');
	for (const invalid of [
		'{ "a": ',
		'[{ "a": 1, "b": { "a": 2 }, "\\u0061": 3 }]',
		'{ "a": 1 }\n/* and */\n{ "b": 2 }',
	]) {
		await write(text, invalid);
		await expect.element(insert).toHaveAttribute('aria-disabled', 'true');
	}
	// As a text several documents are fine, but the view with fields can show a single one, and
	// says so.
	await write(text, '[{ "a": 1 }, { "a": 2 }]');
	await dialog.getByLabelText('Document list').click();
	await expect.element(dialog.getByText(/not supported for multiple documents/)).toBeVisible();
	await dialog.getByLabelText('E-JSON View').click();

	dataService.answers.insertOne = async () => {
		// The details are apart from the message, so the dialog shows the message first and the
		// reason after a click.
		throw Object.assign(new Error('Document failed validation'), { errInfo: { reason: 'no name' } });
	};
	// A comment before the document does no harm: the insert further down gets as far as the
	// server.
	await write(text, '/* mine\n*/\n{ "a": 1 }');
	await userEvent.keyboard('{Escape}');
	const question = screen.getByRole('dialog', { name: 'Are you sure you want to close the dialog?' });
	await question.getByRole('button', { name: 'Cancel' }).click();
	await expect.element(question).not.toBeInTheDocument();
	await text.click();
	// The shortcut works from within the editor. The answer above refuses the insert, which keeps
	// the dialog open with its error.
	await userEvent.keyboard('{Control>}{Enter}{/Control}');
	await expect.element(dialog.getByText('Document failed validation')).toBeVisible();
	await dialog.getByRole('button', { name: 'VIEW ERROR DETAILS' }).click();
	await expect.element(screen.getByText('"no name"')).toBeVisible();
});

test('where one of several documents is refused, the dialog says that those before it are stored', async () => {
	const dataService = createDataService();
	dataService.answers.insertMany = async () => {
		// The index counts from 0, so the second of three documents is refused. The one before it
		// is stored, and the third was not tried.
		const writeErrors = [{ index: 1, code: 11000, errmsg: 'duplicate key' }];
		throw Object.assign(new Error('duplicate key'), { name: 'VeltoBulkWriteError', writeErrors });
	};
	const { screen } = await open(dataService);
	await screen.getByRole('button', { name: 'Add data' }).click();
	await screen.getByRole('menuitem', { name: 'Insert document' }).click();
	const dialog = screen.getByRole('dialog');
	await write(dialog.getByRole('textbox'), '[{ "_id": 8 }, { "_id": 2 }, { "_id": 9 }]');
	await dialog.getByRole('button', { name: 'Insert' }).click();
	// The stored document leaves the text. Otherwise the next "Insert" would send it again, and it
	// would be refused for its own _id.
	await expect.element(dialog.getByRole('textbox')).not.toHaveTextContent('"_id": 8');
	await expect.element(dialog.getByText(/^duplicate key \(1 of 3 documents were inserted before/)).toBeVisible();
});
