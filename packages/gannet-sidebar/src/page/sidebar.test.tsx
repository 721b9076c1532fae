import { type FakeDatabases, FakeDataService, plainInstance } from '@gannet/data-service-types';
import { globalAppRegistry } from '@gannet/gannet-app-registry';
import { createServiceProvider } from '@gannet/gannet-app-registry/page';
import { renderTestWindow } from '@gannet/gannet-collection/test';
import { WorkspaceTab } from '@gannet/gannet-components/page';
import { expectAccessible, setSystemTheme } from '@gannet/gannet-components/test';
import { connectionsLocator } from '@gannet/gannet-connections/page';
import { type AnyWorkspacePlugin, type WorkspaceType, workspacesServiceLocator } from '@gannet/gannet-workspaces/page';
import type { ReactNode } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { GannetSidebar } from '.';

/**
 * Stands inside each tab and changes the open workspace without changing its namespace, which the
 * test on following tabs needs.
 */
const SchemaButton = createServiceProvider(function SchemaButton({ tabId }: { tabId: string }) {
	const { openCollectionWorkspaceSubtab } = workspacesServiceLocator();
	return (
		<button type="button" onClick={() => openCollectionWorkspaceSubtab(tabId, 'Schema')}>
			Schema
		</button>
	);
});

/** Tabs that only tell what they were opened with */
const workspaces = (['Databases', 'Collections', 'Collection', 'Shell'] as WorkspaceType[]).map(name => ({
	name,
	provider: ({ children }: { children?: ReactNode }) => children,
	header: ({ isSelected, isDragging, tabContentId, onSelect, onDuplicate, onClose, onCloseAllOthers }: never) => (
		<WorkspaceTab
			isSelected={isSelected}
			isDragging={isDragging}
			tabContentId={tabContentId}
			onSelect={onSelect}
			onDuplicate={onDuplicate}
			onClose={onClose}
			onCloseAllOthers={onCloseAllOthers}
			type={name}
			title={name}
			iconGlyph="Folder"
		/>
	),
	// The heading joins what the tab was given and skips what is absent: a collection tab reads
	// `Collection shop.orders`, a shell shows the code it starts with.
	content: ({ namespace, initialEvaluate, initialInput, tabId }: Record<string, string>) => (
		<>
			<h1>{[name, namespace, initialEvaluate, initialInput].filter(Boolean).join(' ')}</h1>
			<SchemaButton tabId={tabId} />
		</>
	),
})) as unknown as AnyWorkspacePlugin[];

/**
 * Three databases with one of each kind: plain collections, a view and a time series. The quotes
 * and the semicolon in two names are there for the shell test, which has to escape them.
 */
const databases: FakeDatabases = {
	shop: { orders: {}, 'the "best"': {}, paid: { type: 'view', view_on: 'orders', pipeline: [{ $limit: 1 }] } },
	'a;b': { prices: { type: 'timeseries' } },
	travel: { trips: {} },
};

type Options = Partial<Parameters<typeof renderTestWindow>[0]>;

/**
 * `options` are spread last and so replace the defaults, the data service included. A test that
 * brings its own service must give it a database `shop`, as the helper waits for that row before
 * it returns.
 */
async function openSidebar(options?: Options) {
	const dataService = new FakeDataService(databases);
	const screen = await renderTestWindow({
		workspaces,
		tabs: [],
		dataService,
		sidebar: <GannetSidebar />,
		...options,
	});
	// Exact, because a short name may be part of another one, such as `c1` in `c10`.
	const row = (name: string) => screen.getByRole('treeitem', { name, exact: true });
	await expect.element(row('shop')).toBeVisible();
	// Names in the order of the page. Rows that the virtual tree has not drawn are absent.
	const getRows = () =>
		screen
			.getByRole('treeitem')
			.elements()
			.map(element => element.ariaLabel);
	/** Of what a right click on a row shows */
	const getMenu = async (name: string) => {
		await row(name).click({ button: 'right' });
		await expect.element(page.getByRole('menuitem').first()).toBeVisible();
		const items = page
			.getByRole('menuitem')
			.elements()
			.map(({ textContent }) => textContent);
		// Closing the menu and waiting until it is gone keeps the next call from reading the
		// entries of this one.
		await userEvent.keyboard('{Escape}');
		await expect.element(page.getByRole('menuitem').first()).not.toBeInTheDocument();
		return items;
	};
	const getButtons = async (name: string) => {
		// The buttons of a row may be absent until it is hovered.
		await row(name).hover();
		return row(name)
			.getByRole('button')
			.elements()
			.map(element => element.ariaLabel);
	};
	return { screen, row, getRows, getMenu, getButtons, dataService };
}

/**
 * The title of the test connection, which is also the name of its row; its id is `a`.
 */
const connection = 'localhost:27017';

test('a filter opens what it finds and closes it again; a server that fails is asked once', async () => {
	const { screen, getRows, row, dataService } = await openSidebar();
	const search = screen.getByRole('searchbox', { name: 'Search' });
	const listCollections = vi.fn(dataService.answers.listCollections);
	// The mock is called first, so the request is counted and then fails.
	dataService.answers.listCollections = async database => {
		await listCollections(database);
		throw new Error('The server is gone');
	};
	await search.fill('orde');
	// One request for each of the three databases.
	await expect.poll(() => listCollections.mock.calls.length).toBe(3);
	// Time for a repeated request to show up. Only after it does the count of 3 prove that the
	// failed lists were not asked for again.
	await new Promise(resolve => setTimeout(resolve, 700));
	expect(listCollections).toHaveBeenCalledTimes(3);
	expect(getRows()).toEqual([]);
	await expect.element(screen.getByText('No results found in the lists that could be loaded.')).toBeVisible();

	// The service answers again, and a changed filter makes the tree ask once more. The mock
	// itself is put in place, so its original answer comes through.
	dataService.answers.listCollections = listCollections;
	await search.fill('order');
	await expect.poll(getRows).toEqual([connection, 'shop', 'orders']);
	// One database is shown, yet the row still reports the size of the whole set, 3.
	expect(row('shop').element().getAttribute('aria-setsize')).toBe('3');
	// A regular expression with an escaped dot. It finds `shop.orders`, so the filter looks at the
	// full namespace and not just at the two names.
	await search.fill('p\\.or');
	await expect.poll(getRows).toEqual([connection, 'shop', 'orders']);
	// An unclosed bracket is no valid regular expression. The tree then shows the connection with
	// its databases instead of failing.
	await search.fill('(');
	await expect.poll(getRows).toEqual([connection, 'a;b', 'shop', 'travel']);
	// Matches the title of the connection, whatever the case. Its databases stay in the list
	// although none of them matches.
	await search.fill('LOCAL');
	await expect.poll(getRows).toEqual([connection, 'a;b', 'shop', 'travel']);
	await search.fill('nothing');
	await expect.element(screen.getByText('No results found.')).toBeVisible();
	await expect.poll(getRows).toEqual([]);
	// The heading counts the connections there are, not those that the filter left.
	await expect.element(screen.getByText('Connections (1)')).toBeVisible();
});

test('a search that waits for the lists of a server does not look as if it had found nothing', async () => {
	const { screen, getRows, dataService } = await openSidebar();
	// One hold for each database, taken before the filter is filled in, so that all three requests
	// stay open until they are released.
	const lists = Object.keys(databases).map(() => dataService.hold('listCollections'));
	await screen.getByRole('searchbox', { name: 'Search' }).fill('order');
	const loading = screen.getByTestId('connections-loading');
	await expect.element(loading).toBeVisible();
	for (const list of lists) list.release();
	await expect.poll(getRows).toEqual([connection, 'shop', 'orders']);
	await expect.element(loading).not.toBeInTheDocument();
});

test('the icon turns while databases are refreshed; that it failed is said', async () => {
	const { row, dataService } = await openSidebar();
	// Set after the sidebar has loaded its databases, so it catches the refresh and not the first
	// load.
	const list = dataService.hold('listDatabases');
	await row(connection).hover();
	const refresh = row(connection).getByRole('button', { name: 'Refresh databases' });
	// Asks the browser for running animations, including those of the icon inside the button.
	const isTurning = () => refresh.element().getAnimations({ subtree: true }).length > 0;
	await expect.poll(isTurning).toBe(false);
	await refresh.click();
	await expect.poll(isTurning).toBe(true);
	list.fail(new Error('timed out'));
	const failure = page.getByTestId('toast-databases-not-refreshed--a');
	await expect.element(failure).toBeInTheDocument();
	await expect.poll(isTurning).toBe(false);
	// A failed refresh leaves the old list in place.
	await expect.element(row('shop')).toBeVisible();
	// Another attempt takes the message about the failed one away.
	await refresh.click();
	await expect.element(failure).not.toBeInTheDocument();
});

test('each row has the actions that its kind and the rights allow', async () => {
	const { dataService, row, getMenu, getButtons } = await openSidebar();
	// Three buttons, then the one that opens the menu with the rest, as `collapseAfter` is 3 here.
	expect(await getButtons(connection)).toEqual([
		...['Refresh databases', 'Create database', 'Open VeltoDB shell', 'Show actions'],
	]);
	// Two actions stay below the threshold of 3, so there is no menu button.
	expect(await getButtons('shop')).toEqual(['Create collection', 'Drop database']);
	// Collections have rows only while their database is open.
	await row('shop').getByTestId('sidebar-navigation-item-caret').click();
	await row('a;b').getByTestId('sidebar-navigation-item-caret').click();
	const shared = ['Open VeltoDB shell', 'Show connection info', 'Refresh databases', 'Disconnect'];
	const change = ['Create collection', 'Drop collection'];
	expect(await getMenu('orders')).toEqual(['Open in new tab', 'Rename collection', ...change, ...shared]);
	// The same as for `orders`, but a time series can't be renamed.
	expect(await getMenu('prices')).toEqual(['Open in new tab', ...change, ...shared]);
	expect(await getMenu('paid')).toEqual(['Open in new tab', 'Duplicate view', 'Modify view', 'Drop view', ...shared]);
	expect(await getMenu('shop')).toEqual(['Create collection', 'Create database', 'Drop database', ...shared]);
	// The connection now sees a secondary alone, which takes no writes. The menu of the database
	// shrinks to the shared entries, and polling gives the change time to arrive.
	dataService.changeTopology('Single', ['RSSecondary']);
	await expect.poll(() => getMenu('shop')).toEqual(shared);
});

test('who may only read is offered nothing else', async () => {
	// The preference turns off writes for the whole window, and the shell goes with the second
	// one.
	const { row, getMenu, getButtons } = await openSidebar({ preferences: { readOnly: true, enableShell: false } });
	await row('shop').getByTestId('sidebar-navigation-item-caret').click();
	expect(await getButtons(connection)).toEqual(['Refresh databases', 'Show actions']);
	expect(await getButtons('shop')).toEqual([]);
	expect(await getButtons('orders')).toEqual(['Open in new tab']);
	// Unlike in the next test, the management of the connection is gone as well, since the cause
	// is the preference and not the rights.
	expect(await getMenu(connection)).toEqual(['Show connection info', 'Refresh databases', 'Disconnect']);
});

test('missing rights take nothing away that concerns the connection alone', async () => {
	const dataService = new FakeDataService(databases);
	// Reading is all that is granted on `shop`, so creating and dropping are out.
	const privileges = [{ resource: { db: 'shop', collection: '' }, actions: ['find', 'hostInfo'] }];
	const auth = { ...plainInstance.auth, privileges };
	dataService.answers.instance = async () => ({ ...plainInstance, auth });
	const { getMenu } = await openSidebar({ dataService });
	const shared = ['Open VeltoDB shell', 'Show connection info', 'Refresh databases', 'Disconnect'];
	expect(await getMenu('shop')).toEqual(shared);
	// The connection belongs to the user, so editing, duplicating and removing it remain although
	// writing is not permitted.
	expect(await getMenu(connection)).toEqual([
		...['Edit connection', 'Copy connection string', 'Favorite connection'],
		...['Duplicate connection', 'Remove connection', ...shared],
	]);
});

test('where no connections may be created, none can be edited or copied', async () => {
	const { getMenu } = await openSidebar({ preferences: { enableCreatingNewConnections: false } });
	const management = ['Copy connection string', 'Favorite connection', 'Remove connection'];
	const shared = ['Open VeltoDB shell', 'Show connection info', 'Refresh databases', 'Disconnect'];
	// Editing and duplicating are gone; copying the connection string, the favorite toggle and
	// removal need no such permission.
	expect(await getMenu(connection)).toEqual([...management, ...shared]);
});

test('rows open tabs, which the tree follows; a shell begins where it was asked for', async () => {
	const { screen, row } = await openSidebar();
	const heading = (name: string) => screen.getByRole('heading', { name, exact: true });
	await row('shop').click();
	await expect.element(heading('Collections shop')).toBeVisible();
	await expect.element(row('shop')).toHaveAttribute('aria-expanded', 'true');
	// Control asks for a new tab, so the tab of the database stays and there are two.
	await row('orders').click({ modifiers: ['Control'] });
	await expect.element(heading('Collection shop.orders')).toBeVisible();
	await expect.element(row('orders')).toHaveAttribute('aria-current', 'true');
	expect(screen.getByRole('tab').elements()).toHaveLength(2);
	// The database is closed while its collection is the open tab. Changing the subtab afterwards
	// must not open it again, since the tab still shows the same collection.
	await row('shop').getByTestId('sidebar-navigation-item-caret').click();
	await screen.getByRole('button', { name: 'Schema' }).click();
	await expect.element(row('shop')).toHaveAttribute('aria-expanded', 'false');
	await row('shop').getByTestId('sidebar-navigation-item-caret').click();

	const openShell = async (name: string) => {
		await row(name).click({ button: 'right' });
		await page.getByRole('menuitem', { name: 'Open VeltoDB shell' }).click();
	};
	await openShell('the "best"');
	// The name can't stand behind a dot, so it goes in brackets as a string with its quotes
	// escaped.
	await expect.element(heading('Shell use shop; db["the \\"best\\""].find()')).toBeVisible();
	await openShell('a;b');
	// A semicolon would end the short form `use a;b`, so this database is passed as a quoted
	// argument.
	await expect.element(heading('Shell use("a;b");')).toBeVisible();
});

test('what changes a deployment is asked of its dialogs', async () => {
	const { row } = await openSidebar();
	const asked = vi.fn();
	for (const name of ['open-drop-collection', 'open-create-view', 'open-create-database'] as const) {
		// Puts the name of the event in front of its arguments, so one mock records all three
		// kinds in the order they came.
		const listener = (...args: unknown[]) => asked(name, ...args);
		globalAppRegistry.on(name, listener);
		// The registry is shared by the tests, so a listener left behind would also hear the later
		// ones.
		onTestFinished(() => void globalAppRegistry.removeListener(name, listener));
	}
	const choose = async (name: string, action: string, isByKey = false) => {
		// The key comes to the row, a click to what is in it.
		const click = new MouseEvent('contextmenu', { bubbles: true, cancelable: true, button: -1 });
		// Sent to the row itself. It works only if the row listens, and not just the element
		// within it that a mouse would hit.
		if (isByKey) row(name).element().dispatchEvent(click);
		else await row(name).click({ button: 'right' });
		await page.getByRole('menuitem', { name: action }).click();
	};
	await row('shop').getByTestId('sidebar-navigation-item-caret').click();
	await choose('orders', 'Drop collection');
	await choose('paid', 'Duplicate view');
	await choose('shop', 'Create database', true);
	const about = { connectionId: 'a' };
	// Each event carries the id of its connection as the last argument. Creating a database needs
	// nothing else.
	expect(asked.mock.calls).toEqual([
		['open-drop-collection', expect.objectContaining({ database: 'shop', collection: 'orders' }), about],
		['open-create-view', { duplicateOf: 'shop.paid' }, about],
		['open-create-database', about],
	]);
});

test('Tab leads to one row, which keeps the focus when it is scrolled away and hands it on when it goes', async () => {
	// Far more rows than fit on the screen, so that a row scrolled away would normally be taken
	// out of the page.
	const many = Object.fromEntries(Array.from({ length: 500 }, (_, index) => [`c${index}`, {}]));
	const own: FakeDatabases = { shop: many, travel: {} };
	const { screen, row } = await openSidebar({ dataService: new FakeDataService(own) });
	const isFocused = (name: string) => expect.element(row(name)).toHaveFocus();
	screen.getByRole('button', { name: 'Filter connections' }).element().focus();
	await userEvent.keyboard('{Tab}');
	await isFocused(connection);
	// The letter moves the focus to `shop`, the arrow opens it.
	await userEvent.keyboard('s{ArrowRight}');
	await expect.element(row('c0')).toBeVisible();
	// The last row is `travel`, so one step up is the last collection. Names are sorted as text,
	// which puts `c99` after `c499`.
	await userEvent.keyboard('{End}{ArrowUp}');
	await isFocused('c99');
	// Moves the focused row out of sight without touching the focus. The next key then has to
	// count from `c99`, not from the rows on the screen.
	screen.getByRole('tree').element().parentElement?.parentElement?.scrollTo(0, 0);
	await expect.element(row('c1')).toBeVisible();
	await userEvent.keyboard('{ArrowUp}');
	await isFocused('c98');
	// Removes the focused row on the server. After the refresh the focus moves to the row before
	// it, `c97`, instead of being lost.
	delete many.c98;
	globalAppRegistry.emit('refresh-databases', { connectionId: 'a' });
	await isFocused('c97');
	// One step back leaves the tree, so no second row or button in it takes a Tab stop.
	await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
	await expect.element(screen.getByRole('button', { name: 'Filter connections' })).toHaveFocus();
});

test('a new connection is scrolled to', async () => {
	// Copies the connection from outside the sidebar, as the tree has to react to a new connection
	// wherever it comes from.
	const CopyButton = createServiceProvider(function CopyButton() {
		const connections = connectionsLocator();
		return (
			<button type="button" onClick={() => connections.duplicateConnection('a', { autoDuplicate: true })}>
				Copy
			</button>
		);
	});
	const many = Object.fromEntries(Array.from({ length: 100 }, (_, index) => [`c${index}`, {}]));
	const { screen, row } = await openSidebar({
		dataService: new FakeDataService({ shop: many }),
		modals: <CopyButton />,
	});
	// With 100 collections at 28 pixels each, the copy starts about 2800 pixels further down, out
	// of view unless the tree scrolls.
	await row('shop').getByTestId('sidebar-navigation-item-caret').click();
	await expect.element(row('c1')).toBeVisible();
	await screen.getByRole('button', { name: 'Copy' }).click();
	await expect.element(row(`${connection} (1)`)).toBeInViewport();
});

test.each(['light', 'dark'] as const)('the sidebar is accessible in the %s theme', async theme => {
	// Set before rendering, so that the first draw already has the colours to be checked.
	await setSystemTheme(theme);
	// A coloured favorite, because its text has to be readable on the colour of the row and not
	// just on the plain background.
	const { row } = await openSidebar({ connection: { favorite: { name: 'Mine', color: 'color3' } } });
	await row('shop').click();
	// Brings in the hover colour and the buttons, while `shop` is the active row.
	await row('Mine').hover();
	await expectAccessible('the tree');
});
