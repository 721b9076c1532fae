/*
 * Runs the workspaces plugin in a real browser page, with stub kinds of workspaces and a fake data
 * service. A test calls `openWindow` first, since rendering is what activates `Spy` and fills the
 * module variables `workspaces` and `connections`; `DataSpy` does the same for the data service
 * once a collection's content is drawn. The test then acts through these services, the app
 * registry or the page itself, and polls the titles in the strip. Stub plugins write their start
 * and end to `activated` and `deactivated`, which shows how long a tab's plugins live.
 */
import { ConnectionStorageProvider } from '@gannet/connection-storage/page';
import { type DataService, type FakeDatabases, FakeDataService } from '@gannet/data-service-types';
import { type ConnectionScopedAppRegistry, globalAppRegistry, scopeToConnection } from '@gannet/gannet-app-registry';
import { AppRegistryProvider, registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { GannetInstanceStore } from '@gannet/gannet-app-stores/page';
import {
	DrawerSection,
	findWork,
	GannetComponentsProvider,
	protectWork,
	WorkspaceTab,
} from '@gannet/gannet-components/page';
import {
	type ConnectionsService,
	connectionScopedAppRegistryLocator,
	connectionsLocator,
	dataServiceLocator,
	GannetConnections,
} from '@gannet/gannet-connections/page';
import type { ReactNode } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import {
	useTabState,
	type WorkspaceLoaders,
	type WorkspaceProps,
	WorkspacesPlugin,
	WorkspacesProvider,
	type WorkspacesService,
	type WorkspaceTabHeaderProps,
	type WorkspaceType,
	workspacesServiceLocator,
} from '.';

/** What the tests look at and take part in. */
let workspaces: WorkspacesService;
/**
 * Like `workspaces`, this is set when `Spy` activates, so it must not be used before `openWindow`
 * has rendered.
 */
let connections: ConnectionsService;
let activated: string[];
let deactivated: string[];
/**
 * What the fake server holds: databases, and in them collections. Tests change its properties in
 * place, because an open connection was given this very object and wouldn't notice a new one in
 * the variable.
 */
let databases: FakeDatabases;
/** Of the collection that was opened last. */
let dataService: DataService;
/**
 * The registry as the content of a collection's tab sees it. Events emitted here pass through the
 * scope of that tab, unlike those emitted on `globalAppRegistry`.
 */
let windowRegistry: ConnectionScopedAppRegistry;
/**
 * Shared by all tests of the module, so its calls are cleared before each.
 */
const onActiveWorkspaceTabChange = vi.fn();
beforeEach(async () => {
	await page.viewport(1200, 700);
	activated = [];
	deactivated = [];
	// Built anew for each test, because some delete from it. `shop.unsaved` is the collection
	// whose stub plugin claims to have unsaved work.
	databases = { shop: { orders: {}, people: {}, unsaved: {} }, travel: { trips: {} } };
	onActiveWorkspaceTabChange.mockClear();
});

/**
 * Draws nothing and exists for its `activate`, which gets the services through locators. It sits
 * in the sidebar, outside the tabs.
 */
const Spy = registerGannetPlugin(
	{
		name: 'Spy',
		component: () => null,
		activate: (_props, services) => {
			({ workspaces, connections } = services);
			return { store: {} };
		},
	},
	{ workspaces: workspacesServiceLocator, connections: connectionsLocator },
);

/**
 * Drawn inside the content of collections, so the locators resolve to the services of that tab.
 * The variables hold those of the content that activated last.
 */
const DataSpy = registerGannetPlugin(
	{
		name: 'DataSpy',
		component: () => null,
		activate: (_props, services) => {
			({ dataService, windowRegistry } = services);
			return { store: {} };
		},
	},
	{ dataService: dataServiceLocator, windowRegistry: connectionScopedAppRegistryLocator },
);

/**
 * Partial, because the same stubs serve kinds that have no namespace at all.
 */
type Props = Partial<WorkspaceProps<'Collection'>>;

/** A kind of workspace whose tab counts clicks and can refuse to go. */
function createKind(name: WorkspaceType, parts: object = {}) {
	// Gives `shop` for a database, `shop.orders` for a collection and the name of the kind for
	// tabs such as Welcome.
	const getTitle = ({ namespace }: Props) => namespace ?? name;
	const provider = registerGannetPlugin(
		{
			name,
			// Passes its children through, so the provider adds no markup around header and
			// content.
			component: ({ children }: Props & { children?: ReactNode }) => children,
			activate(props, { workspaces }, { addCleanup, cleanup }) {
				const title = getTitle(props);
				activated.push(title);
				// Registered under the id of the tab, so that closing this tab asks about it. As a
				// cleanup, the release runs when the plugin ends, and the work is no longer found
				// after that.
				if (title === 'shop.unsaved') {
					addCleanup(protectWork(() => 'a changed text', workspaces.tabId));
				}
				addCleanup(() => deactivated.push(title));
				// Handing `cleanup` over as `deactivate` is what runs the functions added above;
				// the log of ended plugins depends on it.
				return { store: {}, deactivate: cleanup };
			},
		},
		{ workspaces: workspacesServiceLocator },
	);
	// Takes out what belongs to the collection and passes on the strip's props, among them
	// `origin`, which tells equal titles apart.
	const header = ({ namespace, subTab, tabId, ...props }: Props & WorkspaceTabHeaderProps) => (
		<WorkspaceTab {...props} type={name} title={getTitle({ namespace })} iconGlyph="Folder" />
	);
	const content = (props: Props) => {
		// Kept for the tab, not for the component: the content is unmounted when another tab is
		// selected, and a plain `useState` would start at 0 again.
		const [clicks, setClicks] = useTabState('clicks', 0);
		return (
			<>
				<h1>{`Content of ${getTitle(props)}`}</h1>
				{name === 'Collection' && <DataSpy />}
				<button type="button" onClick={() => setClicks(count => count + 1)}>
					Clicked {clicks} times
				</button>
			</>
		);
	};
	// The parts come last, so a kind can replace its header or content. The function has the form
	// of a loader, as `WorkspacesProvider` expects.
	return async () => ({ name, provider, header, content, ...parts });
}

/**
 * Throws while rendering, which is where an error boundary can catch it.
 */
const Failing = () => {
	throw new Error('It broke');
};

const WithDetails = () => (
	<DrawerSection id="details" title="Details" label="Details" glyph="InfoWithCircle" autoOpen>
		Of the diagram
	</DrawerSection>
);

const infos = ['one', 'two'].map(id => ({ id, connectionOptions: { connectionString: `veltodb://${id}/` } }));

/**
 * Created once for all tests. Loaded components are remembered by loader, so a kind loaded in one
 * test is there at once in the next. There are no loaders for `Shell` and `My Queries`, and a tab
 * of these kinds would fail.
 */
const kinds = {
	Welcome: createKind('Welcome'),
	Databases: createKind('Databases'),
	Performance: createKind('Performance', { header: Failing, content: Failing }),
	'Data Modeling': createKind('Data Modeling', { content: WithDetails }),
	Collections: createKind('Collections'),
	Collection: createKind('Collection'),
} as unknown as WorkspaceLoaders;

/**
 * The storage is empty and saves nothing, since the connections come preloaded. `connectFn` reads
 * `databases` at the moment of connecting, so each test gets its own data.
 */
function TestWindow() {
	return (
		<GannetComponentsProvider>
			<AppRegistryProvider>
				<ConnectionStorageProvider value={{ loadAll: async () => [], save: async () => {} } as never}>
					<GannetConnections
						preloadStorageConnectionInfos={infos}
						connectFn={async () => new FakeDataService(databases)}
					>
						<GannetInstanceStore>
							<WorkspacesProvider value={kinds}>
								<WorkspacesPlugin
									initialWorkspaceTabs={[{ type: 'Welcome' }]}
									onActiveWorkspaceTabChange={onActiveWorkspaceTabChange}
									renderSidebar={() => <Spy />}
								/>
							</WorkspacesProvider>
						</GannetInstanceStore>
					</GannetConnections>
				</ConnectionStorageProvider>
			</AppRegistryProvider>
		</GannetComponentsProvider>
	);
}

/**
 * Connects the given ids after rendering, because `connections` is set only by then. They connect
 * one after the other in the order of `infos`, whatever the order of the arguments.
 */
async function openWindow(...connectionIds: string[]) {
	const screen = await render(
		<div style={{ height: 600 }}>
			<TestWindow />
		</div>,
	);
	for (const info of infos) if (connectionIds.includes(info.id)) await connections.connect(info);
	const getTabs = () =>
		screen
			.getByRole('tab')
			.all()
			.map(tab => tab.element().textContent);
	// Polls, because the strip changes some time after a call or event. The comparison covers
	// order and number of tabs, so one tab too many fails as well.
	return { screen, getTabs, expectTabs: (...titles: string[]) => expect.poll(getTabs).toEqual(titles) };
}

test('a tab gives way until it is used, and its plugins end when it leaves, not before', async () => {
	const { screen, expectTabs } = await openWindow('one');
	// Compares the whole list of calls, so a second report at the start would fail here.
	expect(onActiveWorkspaceTabChange.mock.calls).toEqual([[expect.objectContaining({ type: 'Welcome' }), null, false]]);
	workspaces.openCollectionsWorkspace('one', 'shop');
	await expectTabs('shop');
	expect(activated).toEqual(['Welcome', 'shop']);
	expect(deactivated).toEqual(['Welcome']);

	// The click makes the tab a used one. That is why the next collection opens beside `shop`,
	// while `shop` itself took the place of Welcome.
	await screen.getByText('Clicked 0 times').click();
	// The inner callback runs one frame after the outer one, so whatever the click has put off to
	// the next frame is done before another tab opens.
	await new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(resolve)));
	workspaces.openCollectionWorkspace('one', 'shop.orders');
	await expectTabs('shop', 'shop.orders');
	await expect.element(screen.getByText('Clicked 0 times')).toBeVisible();
	await screen.getByRole('tab', { name: 'shop', exact: true }).click();
	await expect.element(screen.getByText('Clicked 1 times')).toBeVisible();
	// Selecting another tab has unmounted the content of `shop`, but its plugin must go on.
	expect(deactivated).toEqual(['Welcome']);

	await screen.getByRole('tab', { name: 'shop', exact: true }).hover();
	await screen.getByRole('button', { name: 'Close Tab' }).click();
	await expectTabs('shop.orders');
	expect(deactivated).toEqual(['Welcome', 'shop']);
	workspaces.openCollectionsWorkspace('one', 'shop', { newTab: true });
	// The count belonged to the closed tab and its id, so a new tab of the same database starts at
	// 0.
	await expect.element(screen.getByText('Clicked 0 times')).toBeVisible();
});

test('the keyboard goes on in the next tab when its place has gone with the last one', async () => {
	const { screen, expectTabs } = await openWindow('one');
	const focusContent = () => (screen.getByText(/^Clicked/).element() as HTMLElement).focus();
	const panel = (name: string) => screen.getByRole('tabpanel', { name, exact: true });
	// Nothing takes the focus on the first render; it moves when the active tab changes.
	expect(document.activeElement).toBe(document.body);
	focusContent();
	workspaces.openCollectionWorkspace('one', 'shop.unsaved');
	await expect.element(panel('shop.unsaved')).toHaveFocus();
	workspaces.openCollectionWorkspace('one', 'shop.orders', { newTab: true });
	await expect.element(panel('shop.orders')).toHaveFocus();

	// Selects the previous tab, going from `shop.orders` back to `shop.unsaved`.
	await userEvent.keyboard('{Control>}{Shift>}{Tab}{/Shift}{/Control}');
	await expect.element(panel('shop.unsaved')).toHaveFocus();
	await expect.element(screen.getByText('Content of shop.unsaved')).toBeVisible();
	focusContent();
	await userEvent.keyboard('{Control>}w{/Control}');
	// `shop.unsaved` has protected work, so the shortcut leads to a question first. `exact` also
	// compares case, which keeps this button apart from "Close Tab" in the strip.
	await screen.getByRole('button', { name: 'Close tab', exact: true }).click();
	await expectTabs('shop.orders');
	await expect.element(panel('shop.orders')).toHaveFocus();
});

test('a tab that fails leaves the others alive', async () => {
	// React reports errors to the console even when a boundary catches them, and here they are
	// intended.
	vi.spyOn(console, 'error').mockImplementation(() => {});
	const { screen, expectTabs } = await openWindow('one');
	workspaces.openPerformanceWorkspace('one', { newTab: true });
	await expect.element(screen.getByText("Performance can't be shown.")).toBeVisible();
	// Header and content both throw. The title still appears, because the fallback header uses the
	// type of the tab.
	await expectTabs('Welcome', 'Performance');
	await screen.getByRole('tab', { name: 'Welcome' }).click();
	await expect.element(screen.getByText('Content of Welcome')).toBeVisible();
	vi.restoreAllMocks();
});

test('a tab can show details in a drawer beside it, which goes with the tab', async () => {
	const { screen } = await openWindow();
	// This kind is opened in a new tab without being asked to, so Welcome stays beside it.
	workspaces.openDataModelingWorkspace();
	await expect.element(screen.getByText('Of the diagram')).toBeVisible();
	await screen.getByRole('tab', { name: 'Data Modeling' }).hover();
	await screen.getByRole('button', { name: 'Close Tab' }).click();
	await expect.element(screen.getByText('Of the diagram')).not.toBeInTheDocument();
	// With the last section gone, the bar of the drawer has to go too, not just its content.
	expect(screen.getByRole('toolbar').elements()).toEqual([]);
});

test('tabs follow the deployment that they show, and no other', async () => {
	const { screen, expectTabs } = await openWindow('one', 'two');
	// Makes three tabs for each connection, seven together with Welcome. The last one,
	// `shop.people` on `two`, stays active.
	for (const id of ['one', 'two']) {
		workspaces.openCollectionsWorkspace(id, 'travel', { newTab: true });
		workspaces.openCollectionWorkspace(id, 'shop.orders', { newTab: true });
		workspaces.openCollectionWorkspace(id, 'shop.people', { newTab: true });
	}
	const shown = ['travel', 'shop.orders', 'shop.people'];
	// Equal titles are told apart for as long as there are several.
	await expectTabs('Welcome', ...shown.map(title => `${title} · one`), ...shown.map(title => `${title} · two`));
	await expect.element(screen.getByText('Content of shop.people')).toBeVisible();

	// Emits as if the events came from connection `two`; the tabs of `one` with the same names
	// must not react.
	const { emit } = scopeToConnection(globalAppRegistry, () => 'two');
	emit('database-dropped', 'travel');
	emit('collection-dropped', 'shop.orders');
	emit('collection-renamed', { from: 'shop.people', to: 'shop.customers' });
	// Of the seven tabs the two dropped ones go, and the renamed one keeps its place at the end.
	// The three of `one` lose their suffix, as no other tab has their title now.
	await expectTabs('Welcome', 'travel', 'shop.orders', 'shop.people', 'shop.customers');
	await expect.element(screen.getByText('Content of shop.customers')).toBeVisible();

	// Takes along the three tabs of `one`. Welcome has no connection and stays.
	await connections.disconnect('one');
	await expectTabs('Welcome', 'shop.customers');
});

test('what was typed into the tab of a collection stays when that is renamed, and nothing is saved from there', async () => {
	const { screen, expectTabs } = await openWindow('one');
	workspaces.openCollectionWorkspace('one', 'shop.unsaved');
	await screen.getByText('Clicked 0 times').click();
	const banner = screen.getByTestId('lost-collection');
	await expect.element(banner).not.toBeInTheDocument();
	// Shows that the service answers before the rename, so that the refusal below can be put down
	// to the rename.
	expect(await dataService.listDatabases()).toHaveLength(2);

	const { emit } = scopeToConnection(globalAppRegistry, () => 'one');
	emit('collection-renamed', { from: 'shop.unsaved', to: 'shop.sales' });
	// The tab has unsaved work and so can't simply follow the collection to its new name. It stays
	// under the old one, with the banner above.
	await expect.element(banner).toHaveTextContent('shop.unsaved was renamed to shop.sales.');
	await expect.element(screen.getByText('Clicked 1 times')).toBeVisible();
	await expect(dataService.listDatabases()).rejects.toThrow('was renamed to shop.sales');
	expect(dataService.isConnected()).toBe(false); // nobody reads anew what can only fail
	const onExport = vi.fn();
	globalAppRegistry.on('open-export', onExport);
	// Goes through the scope of the lost tab, which answers with a toast instead of passing the
	// event on.
	windowRegistry.emit('open-export', { namespace: 'shop.unsaved', origin: 'test' });
	await expect.element(screen.getByTestId('toast-connection-scope-obstacle')).toHaveTextContent('was renamed to');
	globalAppRegistry.emit('open-active-namespace-export');
	// Covers both ways to an export: the event from inside the tab, and the menu's event for the
	// active namespace.
	expect(onExport).not.toHaveBeenCalled();
	expect(deactivated).toEqual(['Welcome']);
	// Opens the renamed collection in a tab of its own; the lost one stays, since it holds what
	// was typed.
	await banner.getByRole('button', { name: 'Open shop.sales' }).click();
	await expectTabs('shop.unsaved', 'shop.sales');
	await expect.element(banner).not.toBeInTheDocument();
	await screen.getByRole('tab', { name: 'shop.unsaved' }).click();
	await expect.element(banner).toBeVisible();
	await expect.element(screen.getByText('Clicked 1 times')).toBeVisible();
	await screen.getByRole('tab', { name: 'shop.sales' }).click();
	// The scope of the new tab works, although the lost tab on the same connection is cut off.
	expect(dataService.isConnected()).toBe(true);
	expect(await dataService.listDatabases()).toHaveLength(2);
});

test('a collection that another program has dropped is missed when the user comes back', async () => {
	const { screen, expectTabs } = await openWindow('one');
	for (const name of ['orders', 'people', 'unsaved']) {
		// Each content is awaited before the next tab opens, so the plugin of `shop.unsaved` has
		// registered its work by the time the collection vanishes.
		workspaces.openCollectionWorkspace('one', `shop.${name}`, { newTab: true });
		await expect.element(screen.getByText(`Content of shop.${name}`)).toBeVisible();
	}
	// Drops `orders` and `unsaved` behind the application's back. Nothing is noticed until the
	// window gets the focus.
	databases.shop = { people: {} };
	window.dispatchEvent(new FocusEvent('focus'));
	// `shop.orders` had nothing to lose and is closed, while `shop.unsaved` stays because of its
	// protected work.
	await expectTabs('Welcome', 'shop.people', 'shop.unsaved');
	const banner = screen.getByTestId('lost-collection');
	await expect.element(banner).toHaveTextContent('shop.unsaved was dropped');

	// It comes back, also with a database that was gone as a whole, and what was typed can be saved.
	await screen.getByText('Clicked 0 times').click();
	const onWritten = vi.fn();
	globalAppRegistry.on('documents-written', onWritten);
	databases.shop = { people: {}, unsaved: {} };
	window.dispatchEvent(new FocusEvent('focus'));
	await expect.element(banner).not.toBeInTheDocument();
	// The return is announced exactly once, with the namespace and its connection.
	expect(onWritten.mock.calls).toEqual([[{ ns: 'shop.unsaved' }, { connectionId: 'one' }]]);
	expect(await dataService.listDatabases()).toHaveLength(2);
	// Now the whole database goes, and the explicit refresh event finds out instead of the focus.
	// `shop.people` is closed with it.
	delete databases.shop;
	globalAppRegistry.emit('refresh-databases', { connectionId: 'one' });
	await expectTabs('Welcome', 'shop.unsaved');
	await expect.element(banner).toBeVisible();
	databases.shop = { unsaved: {} };
	window.dispatchEvent(new FocusEvent('focus'));
	await expect.element(banner).not.toBeInTheDocument();
	// The click from before the first return is still counted, so the tab was neither closed nor
	// rebuilt in between.
	await expect.element(screen.getByText('Clicked 1 times')).toBeVisible();
	// Must find the existing tab again. `isSameWorkspace` ignores just the id and the sub-tab, so
	// a `lost` field left on the record would make the two differ.
	workspaces.openCollectionWorkspace('one', 'shop.unsaved');
	await expectTabs('Welcome', 'shop.unsaved');
});

test('a tab whose collection is missing shows the database instead', async () => {
	const { screen, expectTabs } = await openWindow('one');
	// `shop` exists without this collection, so one step back is expected. The database of
	// `gone.gone` is missing as well, which makes it two steps, to the list of databases.
	workspaces.openCollectionWorkspace('one', 'shop.gone');
	await expect.element(screen.getByText('Content of shop')).toBeVisible();
	await expectTabs('shop');
	workspaces.openCollectionWorkspace('one', 'gone.gone');
	await expect.element(screen.getByText('Content of Databases')).toBeVisible();
	await expectTabs('Databases');
});

test('unsaved content is asked for before it goes', async () => {
	const { screen, expectTabs } = await openWindow('one');
	workspaces.openCollectionWorkspace('one', 'shop.unsaved', { newTab: true });
	await expect.element(screen.getByText('Content of shop.unsaved')).toBeVisible();
	// Asks for no new tab and gets one all the same: a tab with protected work doesn't give way,
	// even if nobody has clicked in it.
	workspaces.openCollectionWorkspace('one', 'shop.orders');
	await expectTabs('Welcome', 'shop.unsaved', 'shop.orders');
	expect(findWork()).toEqual(['a changed text']);

	const closeOthers = async () => {
		await screen.getByRole('tab', { name: 'shop.orders' }).click({ button: 'right' });
		await screen.getByRole('menuitem', { name: 'Close all other tabs' }).click();
	};
	// A locator is looked up anew at each use, so it can be made before the dialog is there and
	// serve for every question in this test.
	const question = screen.getByRole('dialog', { name: 'Are you sure you want to close the tab?' });
	await closeOthers();
	// The tab in question is brought to the front, so the user sees what would be lost before
	// answering.
	await expect.element(screen.getByText('Content of shop.unsaved')).toBeVisible();
	await expect.element(question).toHaveTextContent('You will lose a changed text.');
	await question.getByRole('button', { name: 'Cancel' }).click();
	// Cancelling saves the tab with the work; Welcome had none and is gone already.
	await expectTabs('shop.unsaved', 'shop.orders');
	await expect.element(screen.getByText('Content of shop.orders')).toBeVisible();

	await closeOthers();
	await question.getByRole('button', { name: 'Close tab' }).click();
	await expectTabs('shop.orders');
	expect(deactivated).toEqual(['Welcome', 'shop.unsaved']);
	expect(findWork()).toEqual([]);

	workspaces.openCollectionWorkspace('one', 'shop.unsaved', { newTab: true });
	await expectTabs('shop.orders', 'shop.unsaved');
	// Puts the other tab in front, so that the question has to bring `shop.unsaved` back on the
	// screen.
	await screen.getByRole('tab', { name: 'shop.orders' }).click();
	for (const [answer, isClosed] of [
		['Cancel', false],
		['Close tab', true],
	] as const) {
		// Not awaited yet: the promise settles with the answer to the dialog, and waiting here
		// would block the click that gives it.
		const disconnected = connections.disconnect('one');
		await expect.element(screen.getByText('Content of shop.unsaved')).toBeVisible();
		await question.getByRole('button', { name: answer }).click();
		// The result says whether the connection was closed: false after Cancel, which leaves
		// everything open for the second round.
		expect(await disconnected).toBe(isClosed);
	}
	// Both tabs belonged to `one`, so the strip ends up empty.
	await expectTabs();

	await connections.connect(infos[0]);
	// Registered under the id of the connection instead of a tab. No tab is open now, so the
	// question is about disconnecting.
	const release = protectWork(() => 'the import of "cities.csv"', 'one');
	const disconnected = connections.disconnect('one');
	const farewell = screen.getByRole('dialog', { name: 'Are you sure you want to disconnect?' });
	await expect.element(farewell).toHaveTextContent('You will lose the import of "cities.csv".');
	await farewell.getByRole('button', { name: 'Cancel' }).click();
	expect(await disconnected).toBe(false);
	// Once the work is released, disconnecting goes through without a question.
	release();
	expect(await connections.disconnect('one')).toBe(true);
});

test('the menu acts on the collection on the screen', async () => {
	const { screen } = await openWindow('one');
	const onExport = vi.fn();
	globalAppRegistry.on('open-export', onExport);
	// Welcome is active and has no namespace, so this first event must lead to nothing. The single
	// call expected below proves it.
	globalAppRegistry.emit('open-active-namespace-export');
	workspaces.openCollectionWorkspace('one', 'shop.orders');
	await expect.element(screen.getByText('Content of shop.orders')).toBeVisible();
	globalAppRegistry.emit('open-active-namespace-export');
	expect(onExport.mock.calls).toEqual([
		[{ exportFullCollection: true, namespace: 'shop.orders', origin: 'menu' }, { connectionId: 'one' }],
	]);
	// Polls the last call, because what is known about the collection may be reported later than
	// the change of tab.
	await expect
		.poll(() => onActiveWorkspaceTabChange.mock.lastCall)
		.toEqual([
			expect.objectContaining({ namespace: 'shop.orders' }),
			expect.objectContaining({ isReadonly: false, isTimeSeries: false }),
			true,
		]);
});
