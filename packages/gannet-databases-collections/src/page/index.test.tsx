import {
	type CollectionStats,
	type FakeDatabases,
	FakeDataService,
	type InstanceInfo,
} from '@gannet/data-service-types';
import { createPluginHelpers, globalAppRegistry } from '@gannet/gannet-app-registry';
import { renderTestWindow } from '@gannet/gannet-collection/test';
import { WorkspaceTab } from '@gannet/gannet-components/page';
import { ReadOnlyPreferenceAccess } from '@gannet/gannet-preferences-model';
import type { AnyWorkspacePlugin, WorkspacePlugin } from '@gannet/gannet-workspaces/page';
import { type DatabaseModel, VeltoDBInstance } from '@gannet/instance-model';
import type { ReactNode } from 'react';
import { afterEach, expect, test } from 'vitest';
import { CollectionsWorkspace, DatabasesWorkspace } from '.';
import { activateCollections } from './collections-store';
import { activateDatabases } from './databases-store';
import { formatCompactNumber } from './format-compact-number';

afterEach(() => sessionStorage.clear());

const Collection: WorkspacePlugin<'Collection'> = {
	name: 'Collection',
	provider: ({ children }: { children?: ReactNode }) => children,
	header: ({ namespace, subTab, tabId, ...props }) => (
		<WorkspaceTab {...props} type="Collection" title={namespace} iconGlyph="Folder" />
	),
	content: ({ namespace }) => <h1>{namespace}</h1>,
};
const workspaces = [DatabasesWorkspace, CollectionsWorkspace, Collection] as AnyWorkspacePlugin[];

const shop: FakeDatabases[string] = {
	orders: { document_count: 1234, avg_document_size: 1000, collation: { locale: 'de', strength: 0 } },
	people: { document_count: 5 },
	paid: { type: 'view', view_on: 'orders', readonly: true },
	prices: { type: 'timeseries' },
};

type Options = Partial<Parameters<typeof renderTestWindow>[0]>;
const openDatabases = (databases: FakeDatabases, options?: Options) =>
	renderTestWindow({
		workspaces,
		tabs: [{ type: 'Databases', connectionId: 'a' }],
		dataService: new FakeDataService(databases),
		...options,
	});
const openShop = (options?: Options) =>
	openDatabases({ shop }, { tabs: [{ type: 'Collections', connectionId: 'a', namespace: 'shop' }], ...options });

test('a click on a database shows its collections, a click on a collection opens that', async () => {
	const screen = await openDatabases({ travel: {}, shop });
	const cards = screen.getByRole('gridcell');
	await expect.element(cards.first()).toHaveTextContent(/^shopStorage size:1.23 MBCollections:4Indexes:4$/);
	await screen.getByRole('button', { name: 'SortAscending' }).click();
	await expect.element(cards.first()).toHaveTextContent(/^travel/);
	await screen.getByRole('button', { name: 'Create new tab' }).click();
	await expect.element(cards.first()).toHaveTextContent(/^shop/);
	await screen.getByRole('tab', { selected: false }).first().click();
	await expect.element(cards.first()).toHaveTextContent(/^travel/);

	await screen.getByText('shop', { exact: true }).click();
	await expect.element(screen.getByText('people', { exact: true })).toBeVisible();
	await screen.getByText('people', { exact: true }).click();
	await expect.element(screen.getByRole('heading', { name: 'shop.people' })).toBeVisible();
});

test('each kind of collection shows what is known of it', async () => {
	const screen = await openShop();
	const card = (name: string) => screen.getByRole('gridcell', { name, exact: true });
	await expect
		.element(card('orders'))
		.toHaveTextContent(
			'orderscollationStorage size:1.23 MBDocuments:1.2 KAvg. document size:1.00 kBIndexes:1Total index size:4.10 kB',
		);
	await expect.element(card('paid')).toHaveTextContent(/^paidview.*View on:orders$/);
	await expect.element(card('prices')).toHaveTextContent(/^pricestimeseriesStorage size:0 B$/);
	await card('orders').getByText('collation').hover();
	await expect.element(screen.getByRole('tooltip')).toHaveTextContent(/^locale: de$/);
});

test('whoever may see no statistics still learns what a view shows', async () => {
	const dataService = new FakeDataService({ shop });
	dataService.answers.collectionStats = async () => {
		throw new Error('not authorized');
	};
	const screen = await openShop({ dataService });
	const card = (name: string) => screen.getByRole('gridcell', { name, exact: true });
	await expect.element(card('people')).toHaveTextContent('Documents:—');
	await expect.element(card('paid')).toHaveTextContent('View on:orders');
});

test('the view that was chosen is the one that the next tab begins with', async () => {
	const screen = await openShop();
	await screen.getByRole('tab', { name: 'Grid' }).click();
	const getTops = () =>
		screen
			.getByRole('gridcell')
			.elements()
			.map(cell => cell.getBoundingClientRect().top);
	await expect.poll(() => new Set(getTops()).size).toBe(1);
	await screen.unmount();
	const next = await openShop();
	await expect.element(next.getByTestId('collection-grid-item').first()).toBeVisible();
});

test('a list that loads slowly says so below its title; one that cannot be loaded says why, and loads when it is tried again', async () => {
	const dataService = new FakeDataService({ shop });
	const [list, secondList] = [dataService.hold('listCollections'), dataService.hold('listCollections')];
	const screen = await openShop({ dataService });
	const loading = screen.getByText('Loading', { exact: false });
	await expect.element(loading).toBeVisible();
	list.fail(new Error('timed out'));
	await expect.element(screen.getByText(/timed out/)).toBeVisible();
	await screen.getByRole('button', { name: 'Try again' }).click();
	await expect.element(loading).toBeVisible();
	secondList.release();
	await expect.element(screen.getByText('people')).toBeVisible();
});

test('a refresh shows what has changed, or why it failed', async () => {
	const databases: FakeDatabases = { shop: { ...shop } };
	const dataService = new FakeDataService(databases);
	const screen = await openShop({ dataService });
	await expect.element(screen.getByText('people')).toBeVisible();
	databases.shop = { orders: {}, invoices: {} };
	await screen.getByRole('button', { name: 'Refresh' }).click();
	await expect.element(screen.getByText('invoices')).toBeVisible();
	await expect.element(screen.getByText('people')).not.toBeInTheDocument();

	// New collections are loaded a little later, too: all that asks fails until the user tries again.
	const { listCollections } = dataService.answers;
	dataService.answers.listCollections = async () => {
		throw new Error('timed out');
	};
	await screen.getByRole('button', { name: 'Refresh' }).click();
	const news = screen.getByText('An error occurred while loading collections: timed out');
	await expect.element(news).toBeVisible();
	await expect.element(screen.getByText('invoices')).toBeVisible();
	Object.assign(dataService.answers, { listCollections });
	await screen.getByRole('button', { name: 'Refresh' }).click();
	await expect.element(news).not.toBeInTheDocument();
});

test('databases that could not be listed at first get their statistics, too', async () => {
	const instance = new VeltoDBInstance({ preferences: new ReadOnlyPreferenceAccess({ enableDbAndCollStats: true }) });
	const { store } = activateDatabases({ instance, dataService: new FakeDataService({ shop }) }, createPluginHelpers());
	await expect.poll(() => store.getState().databases).toMatchObject([{ status: 'ready', index_count: 4 }]);
});

test('collections that a refresh elsewhere finds get their statistics', async () => {
	const databases: FakeDatabases = { shop: { ...shop } };
	const screen = await openShop({ dataService: new FakeDataService(databases) });
	await expect.element(screen.getByText('people')).toBeVisible();
	databases.shop = { ...shop, invoices: { document_count: 7 } };
	globalAppRegistry.emit('refresh-data');
	await expect.element(screen.getByRole('gridcell', { name: 'invoices' })).toHaveTextContent('Documents:7');
});

test('without statistics the cards only have names', async () => {
	const screen = await openShop({ preferences: { enableDbAndCollStats: false } });
	await expect.element(screen.getByRole('gridcell').first()).toHaveTextContent(/^orderscollation$/);
});

const cluster = { connection: { skyloftMetadata: { projectId: 'p', clusterName: 'c' } } };

test.each<[string, FakeDatabases, Options, boolean, string]>([
	['an emulated server', {}, cluster, false, 'Unable to display databases and collections'],
	['an empty cluster of the cloud service', {}, cluster, true, 'Looks like your cluster is empty'],
	['a server that shows the user none', {}, {}, true, 'The server names no database that you may read.'],
	['a cluster without own data', { admin: {}, local: {} }, cluster, true, 'Sample data is available for loading.'],
])('%s says what the user can do', async (_, databases, options, isGenuine, text) => {
	const dataService = new FakeDataService(databases);
	const { instance } = dataService.answers;
	dataService.answers.instance = async () =>
		({ ...(await instance?.()), genuineVeltoDB: { isGenuine, dbType: '' } }) as InstanceInfo;
	const screen = await openDatabases(databases, { dataService, ...options });
	await expect.element(screen.getByText(text)).toBeVisible();
});

test.each([
	[999, '999'],
	[1234, '1.2 K'],
	[2_000_000, '2 M'],
])('%d documents read as %s', (count, text) => {
	expect(formatCompactNumber(count)).toBe(text);
});

test('the statistics that a tab has asked for are no longer loaded once it is closed', async () => {
	const many = Object.fromEntries(Array.from({ length: 200 }, (_, index) => [`c${index}`, {}]));
	const dataService = new FakeDataService({ shop: many });
	const instance = new VeltoDBInstance({ preferences: new ReadOnlyPreferenceAccess({ enableDbAndCollStats: true }) });
	await instance.fetchDatabases({ dataService });
	const database = instance.databases.get('shop') as DatabaseModel;
	let calls = 0;
	let answer = () => {};
	const answered = new Promise<void>(resolve => (answer = resolve));
	const { collectionStats } = dataService.answers;
	dataService.answers.collectionStats = async (...args) => {
		calls++;
		await answered;
		return (await collectionStats?.(...args)) as CollectionStats;
	};
	const { deactivate } = activateCollections({ database, dataService }, createPluginHelpers());
	await expect.poll(() => calls).toBeGreaterThan(0);
	const before = calls;
	deactivate();
	answer();
	await expect.poll(() => database.collections.get('shop.c0')?.status).toBe('ready');
	await new Promise(resolve => setTimeout(resolve));
	expect(calls).toBe(before);
});

test.each<[string, Options, string[]]>([
	['who may write', {}, ['Create collection', 'Delete collection']],
	['who may only read', { preferences: { readOnly: true } }, []],
])('%s is offered what they can do', async (_, options, expected) => {
	const screen = await openShop(options);
	await expect.element(screen.getByText('people')).toBeVisible();
	const names = screen
		.getByRole('button', { name: /^(Create|Delete) collection/ })
		.elements()
		.map(button => button.ariaLabel ?? button.textContent);
	expect([...new Set(names)]).toEqual(expected);
});
