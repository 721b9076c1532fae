/*
 * Runs the My Queries workspace in a test window and checks it by what the page shows. `open`
 * saves the given items in a memory backend, hands that same backend to the plugin through its
 * provider, and gives back the screen with the means to interfere. The tests then go through
 * unreadable files, sorting and searching, deleting, opening and accessibility. As the page loads
 * its items asynchronously, they wait for a result before they act on it.
 */
import { type FakeDatabases, FakeDataService } from '@gannet/data-service-types';
import { renderTestWindow } from '@gannet/gannet-collection/test';
import { WorkspaceTab } from '@gannet/gannet-components/page';
import { expectAccessible, setSystemTheme } from '@gannet/gannet-components/test';
import type { FileBackend } from '@gannet/gannet-user-data';
import type { AnyWorkspacePlugin, WorkspacePlugin } from '@gannet/gannet-workspaces/page';
import { FavoriteQueryStorage, MyQueriesStorageProvider, PipelineStorage } from '@gannet/my-queries-storage/page';
import { createMemoryBackend } from '@gannet/my-queries-storage/test';
import type { ReactNode } from 'react';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { MyQueriesWorkspace } from '.';

/**
 * A minimal Collection tab, whose heading is the filter it was opened with. `{ paid: false }`
 * gives `{"paid":false}`, so a test can read from the page which query was passed on.
 */
const Collection: WorkspacePlugin<'Collection'> = {
	name: 'Collection',
	provider: ({ children }: { children?: ReactNode }) => children,
	// These four are taken out so that `props` holds only what goes on to `WorkspaceTab`. The
	// namespace becomes the title by which a test finds the tab.
	header: ({ namespace, subTab, tabId, initialQuery, ...props }) => (
		<WorkspaceTab {...props} type="Collection" title={namespace} iconGlyph="Folder" />
	),
	content: ({ initialQuery }) => <h1>{JSON.stringify(initialQuery?.filter)}</h1>,
};

interface Item {
	name: string;
	namespace: string;
	/** Of a query; everything else is a pipeline. */
	filter?: object;
}

const Provider = MyQueriesWorkspace.provider;

/**
 * By default only `shop.orders` exists on the server. So "Arrears" can be opened at once, while
 * the namespace of "Regulars" is missing and has to be asked for.
 */
async function open(
	items: Item[],
	databases: FakeDatabases = { shop: { orders: {} } },
	files = new Map<string, string>(),
	failures: Partial<FileBackend> = {},
) {
	// `failures` comes last, so its methods replace the working ones. The page uses this very
	// object too, which is why a test can still exchange `remove` after rendering.
	const backend = { ...createMemoryBackend(files), ...failures };
	const pipelines = new PipelineStorage(backend);
	const queries = new FavoriteQueryStorage(backend);
	for (const { name, namespace, filter } of items) {
		if (filter) await queries.saveQuery({ _name: name, _ns: namespace, filter });
		else await pipelines.create({ id: name, name, namespace, pipelineText: '[{ $match: { vip: true } }]' });
	}
	// Only the provider differs from the real plugin: it is wrapped so that the storages inside
	// read the backend filled above.
	const workspace: WorkspacePlugin<'My Queries'> = {
		...MyQueriesWorkspace,
		provider: props => (
			<MyQueriesStorageProvider backend={backend}>
				<Provider {...props} />
			</MyQueriesStorageProvider>
		),
	};
	const dataService = new FakeDataService(databases);
	const screen = await renderTestWindow({
		workspaces: [workspace, Collection] as AnyWorkspacePlugin[],
		tabs: [{ type: 'My Queries' }],
		dataService,
	});
	// Names in the order of the page, which the checks of sorting depend on.
	const getNames = () =>
		screen
			.getByRole('gridcell')
			.elements()
			.map(cell => cell.querySelector('p')?.textContent);
	return { screen, dataService, backend, getNames };
}

/**
 * One pipeline and two queries, deliberately not in alphabetical order: a list that kept this
 * order would fail the first check of sorting.
 */
const items = [
	{ name: 'Regulars', namespace: 'crm.people' },
	{ name: 'Arrears', namespace: 'shop.orders', filter: { paid: false } },
	{ name: 'Unsent', namespace: 'shop.parcels', filter: { sent: null } },
];

test('files that can’t be read are told', async () => {
	// One broken pipeline and two broken queries cover both the singular and the plural message.
	// The text breaks off in the middle of a string, so it is no valid JSON.
	const files = ['SavedPipelines/a.json', 'FavoriteQueries/a.json', 'FavoriteQueries/b.json'];
	const { screen } = await open([], undefined, new Map(files.map(file => [file, '{"id": "a", "na'])));
	await expect.element(screen.getByText('A saved pipeline can’t be read')).toBeVisible();
	await expect.element(screen.getByText('2 saved queries can’t be read')).toBeVisible();
});

test('a folder that can’t be read is told, and doesn’t pass for an empty one', async () => {
	// Reading fails for pipelines and queries alike, so the reason can be on the page more than
	// once; hence `first()` below.
	const { screen } = await open([], undefined, undefined, {
		readAll: () => Promise.reject(new Error('No permission')),
	});
	await expect.element(screen.getByText('The saved queries can’t be read')).toBeVisible();
	await expect.element(screen.getByText('No permission').first()).toBeVisible();
});

test('items are sorted, filtered, and found by what they are and hold, also after a look at another tab', async () => {
	const { screen, getNames } = await open(items);
	await expect.poll(getNames).toEqual(['Arrears', 'Regulars', 'Unsent']);
	await screen.getByRole('button', { name: 'SortAscending' }).click();
	await expect.poll(getNames).toEqual(['Unsent', 'Regulars', 'Arrears']);

	const search = screen.getByRole('searchbox', { name: 'Search' });
	// "x" is below the two characters a search needs, so it leaves all items. "pipeline" and
	// "find" are found by type, "vip" in the text of the pipeline, and "arears" in spite of the
	// misspelling.
	for (const [text, names] of [
		['x', ['Regulars', 'Unsent', 'Arrears']],
		['pipeline', ['Regulars']],
		['vip', ['Regulars']],
		['find', ['Unsent', 'Arrears']],
		['arears', ['Arrears']],
	] as const) {
		await search.fill(text);
		await expect.poll(getNames, { message: text }).toEqual(expect.arrayContaining([...names]));
		// `arrayContaining` ignores the order and accepts further names; the length rules those
		// out.
		expect(getNames()).toHaveLength(names.length);
	}
	await search.fill('xyzzy');
	await expect.element(screen.getByText('No results found.')).toBeVisible();
	await search.fill('');

	const choose = async (label: string, name: string) => {
		await screen.getByRole('button', { name: label }).click();
		await screen.getByRole('option', { name }).click();
	};
	await choose('Database', 'shop');
	await choose('Collection', 'parcels');
	await expect.poll(getNames).toEqual(['Unsent']);
	// "parcels" was still chosen as the collection. "Regulars" can only appear if another database
	// drops that choice.
	await choose('Database', 'crm');
	await expect.poll(getNames).toEqual(['Regulars']);

	await screen.getByRole('button', { name: 'Create new tab' }).click();
	await expect.poll(getNames).toHaveLength(3); // another tab of the same kind
	await screen.getByRole('tab').first().click();
	await expect.poll(getNames).toEqual(['Regulars']);
});

test('a deleted item leaves the focus to the next one; one that is still there is kept', async () => {
	const { screen, backend, getNames } = await open(items);
	// Works on the item whose cell has the focus: Tab goes on to the button of its menu and Enter
	// opens that. A cell must have the focus before each call.
	const remove = async () => {
		await userEvent.keyboard('{Tab}{Enter}');
		await screen.getByRole('menuitem', { name: 'Delete' }).click();
		await screen.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
	};
	await expect.element(screen.getByRole('gridcell').first()).toBeVisible();
	// Focused directly, because a click would open the item.
	(screen.getByRole('gridcell', { name: 'Arrears' }).element() as HTMLElement).focus();
	await remove();
	await expect.poll(getNames).toEqual(['Regulars', 'Unsent']);
	await expect.element(screen.getByRole('gridcell', { name: 'Regulars' })).toHaveFocus();

	const removeFile = backend.remove;
	backend.remove = async () => {
		throw new Error('The disk is read-only');
	};
	// Needs no new focus: the deletion before has left it on "Regulars".
	await remove();
	const failure = screen.getByText('Regulars could not be deleted');
	await expect.element(failure).toBeVisible();
	expect(getNames()).toEqual(['Regulars', 'Unsent']);
	backend.remove = removeFile;
	(screen.getByRole('gridcell', { name: 'Regulars' }).element() as HTMLElement).focus();
	await remove();
	await expect.poll(getNames).toEqual(['Unsent']);
	// The message of the failed attempt has to go once the deletion succeeds.
	await expect.element(failure).not.toBeInTheDocument();
});

test('a saved query opens in a tab of its collection, also when it is clicked twice', async () => {
	const { screen, dataService } = await open(items);
	// Holds back the answer of the server until both clicks are done, so the second one comes
	// while the first is still looking for the namespace.
	const lookup = dataService.hold('listCollections');
	await screen.getByRole('gridcell', { name: 'Arrears' }).dblClick();
	lookup.release();
	await expect.element(screen.getByRole('heading', { name: '{"paid":false}' })).toBeVisible();
	expect(screen.getByRole('tab', { name: 'shop.orders' }).elements()).toHaveLength(1);
});

test.each(['light', 'dark'] as const)('everybody can use the tab and its dialogs in the %s theme', async theme => {
	await setSystemTheme(theme);
	const empty = await open([]);
	await expect.element(empty.screen.getByText('No saved queries yet.')).toBeVisible();
	await expectAccessible('nothing saved');
	// Removed before the next window opens, so that later lookups and checks meet one window only.
	await empty.screen.unmount();

	const { screen } = await open(items);
	// `crm.people` isn't on the server, so the click leads to the dialog instead of a tab.
	await screen.getByRole('gridcell', { name: 'Regulars' }).click();
	await expect.element(screen.getByRole('dialog', { name: 'Select a Namespace' })).toBeVisible();
	await expectAccessible('a pipeline whose namespace is missing');
	await userEvent.keyboard('{Escape}');
	await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument();
	await expectAccessible('the list');
	await screen.getByRole('gridcell', { name: 'Regulars' }).hover();
	await screen.getByRole('gridcell', { name: 'Regulars' }).getByRole('button').click();
	await screen.getByRole('menuitem', { name: 'Rename' }).click();
	await expect.element(screen.getByRole('textbox', { name: 'Name' })).toHaveFocus();
	await expectAccessible('a new name');
});
