/*
 * Runs the indexes tab in a browser, inside a test window with a collection tab for shop.orders. A
 * fake data service answers from lists in memory, so that a change made in the tab shows up when
 * the tab reads the indexes again. The tests cover sorting, hiding and dropping, read-only mode,
 * unsaved text in the dialogs, accessibility in both themes, and rolling builds through a test
 * cloud. Each test calls open first, which has its own lists.
 */
import type { Document } from '@gannet/bson';
import { FakeDataService, type IndexDefinition, type SearchIndex } from '@gannet/data-service-types';
import { renderTestWindow } from '@gannet/gannet-collection/test';
import { findWork } from '@gannet/gannet-components/page';
import { expectAccessible, setSystemTheme } from '@gannet/gannet-components/test';
import { setCodemirrorEditorValue } from '@gannet/gannet-editor/page';
import type { AllPreferences } from '@gannet/gannet-preferences-model';
import { type CloudServices, CloudServicesProvider } from '@gannet/skyloft-service/page';
import { type CloudRequest, createTestCloud } from '@gannet/skyloft-service/test';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { IndexesTab } from '.';

/**
 * A regular index of 1500 bytes on the one field it is named after. The month counts from 0, so
 * the date is the 1st of January, in local time as the tab shows it.
 */
const describeIndex = (name: string, changes: Partial<IndexDefinition> = {}): IndexDefinition => ({
	ns: 'shop.orders',
	name,
	key: {},
	version: 2,
	extra: {},
	usageHost: '',
	usageSince: new Date(2027, 0, 1),
	type: 'regular',
	cardinality: 'single',
	properties: [],
	size: 1500,
	relativeSize: 50,
	usageCount: 0,
	fields: [{ field: name, value: 1 }],
	...changes,
});

/**
 * Opens the tab with three indexes that differ in what the tests look at: a unique one, a large
 * hidden one with a TTL, and one whose size and usage are unknown. With a cloud, the connection
 * also gets the project p1 and cluster m1 that appear in the requests. Returns the data service,
 * so that a test can hold its answers.
 */
async function open(preferences: Partial<AllPreferences> = {}, cloud?: CloudServices) {
	const dataService = new FakeDataService({ shop: { orders: { index_count: 2 } } });
	// Replaced as a whole on a change, not altered in place, so that a list that was already
	// handed out stays as it was.
	let indexes = [
		describeIndex('_id_', { properties: ['unique'] }),
		describeIndex('big', { size: 3000, extra: { hidden: true, expireAfterSeconds: 5 }, properties: ['ttl'] }),
		describeIndex('small', { size: undefined, usageCount: undefined }),
	];
	let searchIndexes: SearchIndex[] = [];
	Object.assign(dataService.answers, {
		indexes: async () => indexes,
		dropIndex: async (_ns: string, dropped: string) => {
			indexes = indexes.filter(({ name }) => name !== dropped);
			return {};
		},
		// The rest of extra is kept: "big" still has its expireAfterSeconds after it is shown
		// again.
		updateCollection: async (_ns: string, { index: { name, hidden } }: Document) => {
			indexes = indexes.map(index => (index.name === name ? { ...index, extra: { ...index.extra, hidden } } : index));
			return {};
		},
		isListSearchIndexesSupported: async () => true,
		getSearchIndexes: async () => searchIndexes,
		createSearchIndex: async (
			_ns: string,
			{ name, type, definition }: { name: string; type: 'search'; definition: object },
		) => {
			// The dialog turns this error into its own message about a name in use, which the
			// accessibility test looks for.
			if (searchIndexes.some(index => index.name === name)) throw new Error('IndexAlreadyExists');
			searchIndexes = [
				...searchIndexes,
				{ name, type, status: 'READY', queryable: true, latestDefinition: definition },
			];
			return name;
		},
	});
	await renderTestWindow({
		collectionTabs: { tabs: [IndexesTab] },
		services: tabs => <CloudServicesProvider value={cloud}>{tabs}</CloudServicesProvider>,
		tabs: [{ type: 'Collection', connectionId: 'a', namespace: 'shop.orders', initialSubtab: 'Indexes' }],
		dataService,
		connection: cloud && {
			skyloftMetadata: { projectId: 'p1', metricsId: 'm1', supports: { rollingIndexes: true } },
		},
		preferences,
	});
	// Waits for the list to load. The tests can then look for absent buttons with query(), which
	// does not wait.
	await expect.element(page.getByRole('row', { name: 'small' })).toBeVisible();
	return dataService;
}

/**
 * Reads the names in the order of the rows on the page. It looks once without waiting, so checks
 * of a change go through expect.poll.
 */
const readNames = () =>
	[...document.querySelectorAll('[data-testid^=index-row-]')].map(row => row.querySelector('td')?.textContent);
/**
 * The exact name keeps "Create" from matching "Create Index". Several rows may have a button of
 * the same name, such as "Expand row", and the first is taken.
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).first().click();

test('indexes are sorted, opened, and dropped by whoever types their name', async () => {
	const dataService = await open();
	const row = page.getByRole('row', { name: 'big' });
	// The 3000 bytes of "big" become 3.0 KB, and its hidden state and TTL show as badges in the
	// same row.
	for (const text of ['3.0 KB', '0 (since Fri Jan 01 2027)', 'ttl', 'HIDDEN', 'Ready']) {
		await expect.element(row).toHaveTextContent(text);
	}
	// The texts of neighbouring cells are joined without a space.
	await expect.element(page.getByRole('row', { name: 'small' })).toHaveTextContent('UnavailableUsage data unavailable');
	await press('Sort by Size');
	// The largest comes first, with 3000 before 1500, and the unknown size last. Two more presses
	// lead back to this order.
	await expect.poll(readNames).toEqual(['big', '_id_', 'small']);
	await press('Sort by Size');
	await press('Sort by Size');
	await expect.poll(readNames).toEqual(['big', '_id_', 'small']);
	await row.getByRole('button', { name: 'Expand row' }).click();
	await expect.element(page.getByTestId('index-keys')).toHaveTextContent('big');
	// The index on _id has no button to drop it, while the other rows do.
	expect(page.getByRole('button', { name: 'Drop Index _id_' }).query()).toBeNull();
	// "big" starts hidden and "small" visible, so each gets the action it offers. The opposite
	// button appearing shows that the change went through the data service and back.
	for (const [action, name] of [
		['Unhide', 'big'],
		['Hide', 'small'],
	]) {
		await press(`${action} Index ${name}`);
		await page.getByRole('dialog').getByRole('button', { name: 'Confirm' }).click();
		const other = action === 'Hide' ? 'Unhide' : 'Hide';
		await expect.element(page.getByRole('button', { name: `${other} Index ${name}` })).toBeVisible();
	}
	await expect.element(page.getByTestId('index-row-big')).not.toHaveTextContent('HIDDEN');
	await expect.element(page.getByTestId('index-row-small')).toHaveTextContent('HIDDEN');

	// Holds the answer back, so that the row can be seen while the index is being dropped.
	const drop = dataService.hold('dropIndex');
	await press('Drop Index big');
	const question = page.getByRole('dialog', { name: 'Drop Index' });
	const confirm = question.getByRole('button', { name: 'Drop', exact: true });
	// A part of the name is not enough: the button stays disabled until the whole of "big" is
	// typed.
	await question.getByRole('textbox').fill('bi');
	await expect.element(confirm).toHaveAttribute('aria-disabled', 'true');
	await question.getByRole('textbox').fill('big');
	await confirm.click();
	const dropped = page.getByTestId('index-row-big');
	await expect.element(dropped).toHaveTextContent('Dropping');
	await expect
		.element(dropped.getByRole('button', { name: 'Drop Index big' }))
		.toHaveAttribute('aria-disabled', 'true');
	drop.release();
	await expect.poll(readNames).toEqual(['_id_', 'small']);
	// The button that had the focus went away with its row, so the focus must move to an element
	// around the table instead of being lost.
	await expect.poll(() => document.activeElement?.querySelector('table')).toBeTruthy();
});

test('nobody can change indexes in read-only mode', async () => {
	await open({ readOnly: true });
	expect(page.getByRole('button', { name: 'Drop Index big' }).query()).toBeNull();
	expect(page.getByRole('button', { name: 'Create', exact: true }).query()).toBeNull();
});

// An untouched dialog closes on Escape at once. With a field filled in, Escape brings up a
// question, and its Cancel leads back to the dialog with the text in place.
test('an index that is being described is not thrown away by Escape', async () => {
	await open();
	const dialog = page.getByTestId('create-index-modal');
	const create = async () => {
		await press('Create');
		await page.getByRole('menuitem', { name: 'Index', exact: true }).click();
		await expect.element(dialog).toBeVisible();
	};
	await create();
	await userEvent.keyboard('{Escape}');
	await expect.element(dialog).not.toBeInTheDocument();
	await create();
	await dialog.getByRole('combobox', { name: 'Index fields' }).getByRole('textbox').fill('size');
	await userEvent.keyboard('{Enter}');
	// The open list of options would take the next Escape for itself, so it has to be gone first.
	await expect.element(page.getByRole('listbox')).not.toBeInTheDocument();
	await userEvent.keyboard('{Escape}');
	await page
		.getByRole('dialog', { name: /close the dialog/ })
		.getByRole('button', { name: 'Cancel' })
		.click();
	await expect.element(dialog.getByRole('textbox').first()).toHaveValue('size');

	// A notice can open another tab meanwhile.
	(page.getByRole('button', { name: 'Create new tab' }).element() as HTMLElement).click();
	// The dialog leaves the page with its tab, yet its text still counts as unfinished work that
	// closing would lose.
	await expect.element(dialog).not.toBeInTheDocument();
	expect(findWork()).toEqual(['what you have written in "Create Index"']);
});

test('the definition of a search index is still there after a look at another tab', async () => {
	await open();
	await press('Create');
	await page.getByRole('menuitem', { name: 'Search Index', exact: true }).click();
	const dialog = page.getByTestId('search-index-modal');
	const editor = dialog.getByRole('textbox', { name: 'Index Definition' });
	await expect.element(editor).toBeVisible();
	// The braces are left open on purpose: the text has to survive as it was typed, not as a
	// parsed definition.
	await setCodemirrorEditorValue(editor.element().closest('[data-codemirror]') as HTMLElement, '{ mappings: { mine');
	// Clicked through the DOM, as the open dialog may cover the button for a pointer.
	(page.getByRole('button', { name: 'Create new tab' }).element() as HTMLElement).click();
	await expect.element(dialog).not.toBeInTheDocument();
	expect(findWork()).toEqual(['what you have written in "Create Skyloft Search Index"']);
	await page.getByRole('tab').first().click();
	await expect.element(editor).toHaveTextContent('{ mappings: { mine');
	// Coming back takes up the same work and does not add a second entry.
	expect(findWork()).toHaveLength(1);
});

// Walks through the tab and its dialogs and checks each state on the way, including those with
// error messages, as these have colours of their own.
test.each(['light', 'dark'] as const)('every part of the tab is accessible in the %s theme', async theme => {
	await setSystemTheme(theme);
	await open({ enableIndexesGuidanceExp: true, showIndexesGuidanceVariant: true });
	await press('Expand row');
	await expectAccessible('indexes');
	const create = async (name: string) => {
		await press('Create');
		await page.getByRole('menuitem', { name, exact: true }).click();
	};

	await create('Index');
	const dialog = page.getByTestId('create-index-modal');
	// A quote in the name tests the generated code, which has to put the key in single quotes: {
	// 'a"b': -1}.
	await dialog.getByRole('combobox', { name: 'Index fields' }).getByRole('textbox').fill('a"b');
	await userEvent.keyboard('{Enter}');
	await dialog.getByRole('button', { name: 'Type' }).click();
	await page.getByRole('option', { name: '-1 (desc)' }).click();
	await press('Show covered queries');
	await dialog.getByRole('switch', { name: 'Toggle Code Equivalent' }).click();
	await expect
		.element(dialog.getByTestId('index-code'))
		.toHaveTextContent(`db.getSiblingDB('shop').getCollection('orders').createIndex({ 'a"b': -1});`);
	await press('Index Options');
	// The collation is switched on but left empty, so that creating the index fails and the dialog
	// stays open with its message.
	for (const name of ['Create TTL', 'Use Custom Collation']) await dialog.getByText(name, { exact: true }).click();
	await dialog.getByRole('button', { name: 'Create Index' }).click();
	await expect.element(dialog.getByText('You must provide a valid collation object')).toBeVisible();
	await expectAccessible('a new index');
	await dialog.getByText('Start with a Query').click();
	await expectAccessible('a new index for a query');
	await dialog.getByRole('button', { name: 'Cancel' }).click();

	await create('Search Index');
	const searchDialog = page.getByTestId('search-index-modal');
	await expect.element(searchDialog.getByRole('textbox', { name: 'Name of Search Index' })).toHaveValue('default');
	const editor = searchDialog.getByRole('textbox', { name: 'Index Definition' });
	const write = (text: string) =>
		setCodemirrorEditorValue(editor.element().closest('[data-codemirror]') as HTMLElement, text);
	// A definition that does not parse disables the button. The complete one below enables it
	// again.
	await write('{ mappings: ');
	await expect
		.element(searchDialog.getByRole('button', { name: 'Create Search Index' }))
		.toHaveAttribute('aria-disabled', 'true');
	await expectAccessible('a new search index');
	await write('{ mappings: { dynamic: true } }');
	await searchDialog.getByRole('button', { name: 'Create Search Index' }).click();
	// The fake service reports a new search index as READY at once, so no build has to be waited
	// for.
	await expect.element(page.getByRole('row', { name: 'default' })).toHaveTextContent('SearchREADYAggregate');
	await expectAccessible('search indexes');
	// The dialog proposes the name "default" again, which is now taken.
	await create('Search Index');
	await searchDialog.getByRole('button', { name: 'Create Search Index' }).click();
	await expect.element(searchDialog.getByText('This index name is already in use.')).toBeVisible();
});

// The index is created through the cloud, not through the data service. Until the data service
// lists it, the tab has to show it from the statistics that the cloud returns.
test('the cloud service builds an index on one member of its cluster after the other', async () => {
	const requestType = 'listIndexStats';
	let built: object[] = [];
	const requests: CloudRequest[] = [];
	// Every request gets the same kind of answer, with the list as it is at that moment: empty at
	// first, and two indexes once the creation was posted.
	const cloud = createTestCloud(request => {
		requests.push(request);
		if (request.what === 'POST /explorer/v1/groups/p1/clusters/m1/index') {
			const rolling = { indexName: '2_1', indexType: { label: 'regular' }, keys: [{ name: '2', value: 1 }] };
			built = [
				{ ...rolling, status: 'rolling build' },
				{ ...rolling, indexName: 'finished', status: 'exists' },
			];
		}
		return { _id: 'r1', requestType, response: built };
	});
	// Without search indexes, "Create Index" is a button of its own and not an entry in a menu.
	await open({ enableRollingIndexes: true, enableSkyloftSearchIndexes: false }, cloud);
	await press('Create Index');
	const dialog = page.getByRole('dialog');
	await dialog.getByRole('combobox', { name: 'Index fields' }).getByRole('textbox').fill('2');
	await userEvent.keyboard('{Enter}');
	await dialog.getByRole('button', { name: 'Type' }).click();
	await page.getByRole('option', { name: '1 (asc)', exact: true }).click();
	await dialog.getByRole('button', { name: 'Options' }).click();
	for (const name of ['Create unique index', 'Build in rolling process', 'Use Custom Collation']) {
		await dialog.getByText(name, { exact: true }).click();
	}
	const collation = dialog.getByRole('textbox', { name: 'Use Custom Collation' }).element();
	// Written with an unquoted key and single quotes, but expected as strict JSON in the request.
	await setCodemirrorEditorValue(collation.closest('[data-codemirror]') as HTMLElement, "{ locale: 'fr' }");
	await dialog.getByRole('button', { name: 'Create Index' }).click();
	const row = page.getByRole('row', { name: '2_1' });
	await expect.element(row).toHaveTextContent('Building');
	// An index that is still being built has no size or usage yet, and the row must not claim a
	// size of zero or an error.
	await expect.element(row).not.toHaveTextContent(/0 B|unavailable/);
	// The cloud reports this one as existing, not as building, so the tab leaves it to the data
	// service, which does not list it.
	expect(readNames()).not.toContain('finished');
	// Found by the end of its path, as requests for statistics end in their type. Unique goes into
	// the options, while the collation is sent apart from them, and the choice of a rolling build
	// shows in the path alone.
	expect(requests.find(({ what }) => what.endsWith('/index'))?.body).toEqual({
		clusterId: 'm1',
		db: 'shop',
		collection: 'orders',
		keys: '{"2":1}',
		options: '{"unique":true}',
		collationOptions: '{"locale":"fr"}',
	});
	// The statistics are asked for as soon as the tab opens, before any index is created.
	expect(requests[0]).toEqual({
		what: `POST /explorer/v1/groups/p1/requests/${requestType}`,
		body: { clusterId: 'm1', db: 'shop', collection: 'orders' },
	});
});
