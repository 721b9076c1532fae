/*
 * Tests the collection's tab in a browser, with made-up sub-tabs and a fake data service. The
 * made-up plugins note their activation in `activated` and leave their registry in `registry`, so
 * that a test can check what became active and send events as another part of the tab would. Most
 * cases open a real window and wait for what it shows; the last one calls the function for
 * pipeline hints directly.
 */
import type { CollectionTabProps } from '@gannet/collection-tab-contracts';
import { type FakeDatabases, FakeDataService } from '@gannet/data-service-types';
import type { TabRegistry } from '@gannet/gannet-app-registry';
import { registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import type { AllPreferences } from '@gannet/gannet-preferences-model';
import type { AnyWorkspacePlugin, CollectionSubtab, WorkspaceProps } from '@gannet/gannet-workspaces/page';
import type { ReactNode } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { type CollectionTabPlugin, CollectionTabsProvider, CollectionWorkspace } from '.';
import { renderTestWindow } from './render-test-window';
import { getViewInsightSignals } from './view-insight-signals';

/**
 * Overwritten by each activation, so it holds the registry that the latest sub-tab got. It isn't
 * reset between tests: open a tab before using it.
 */
let registry: TabRegistry;
let activated: string[];
beforeEach(() => {
	activated = [];
});

const createSubtab = (name: CollectionSubtab): CollectionTabPlugin => ({
	name,
	provider: registerGannetPlugin({
		name: `Test${name}`,
		component: ({ children }: CollectionTabProps & { children?: ReactNode }) => children,
		activate({ namespace }, { localAppRegistry }) {
			registry = localAppRegistry;
			activated.push(`${name} of ${namespace}`);
			return { store: {} };
		},
	}),
	header: () => name,
	useIsShown: name === 'Indexes' ? ({ isReadonly }) => !isReadonly : undefined,
	// Schema fails on purpose, to try the error boundary. The others print their pipeline as JSON,
	// which lets a test see which one reached them; without a pipeline the text ends in `""`.
	content({ pipeline }) {
		if (name === 'Schema') throw new Error('It broke');
		return <p>{`Content of ${name} ${JSON.stringify(pipeline ?? '')}`}</p>;
	},
});
const tabs = (['Documents', 'Aggregations', 'Schema', 'Indexes'] as const).map(createSubtab);

const Provider = CollectionWorkspace.provider;
const kind = {
	...CollectionWorkspace,
	// Stands around the real provider, so that these sub-tabs are found in the context by what is
	// rendered inside. Just `tabs` and `modals` are replaced; the query bar remains that of the
	// context outside.
	provider: (props: WorkspaceProps<'Collection'> & { children?: ReactNode }) => (
		<CollectionTabsProvider value={{ tabs, modals: [({ namespace }) => <p>Dialogs of {namespace}</p>] }}>
			<Provider {...props} />
		</CollectionTabsProvider>
	),
} as AnyWorkspacePlugin;

const pipeline = [{ $match: { state: 'paid' } }];
const shop: FakeDatabases = {
	shop: { orders: {}, paid: { type: 'view', readonly: true, view_on: 'orders', pipeline } },
};

function open(
	namespace: string,
	{ dataService = new FakeDataService(shop), preferences = {} as Partial<AllPreferences> } = {},
) {
	return renderTestWindow({
		workspaces: [kind],
		tabs: [{ type: 'Collection', connectionId: 'a', namespace }],
		dataService,
		preferences,
	});
}

test('all sub-tabs are active from the start, and one that fails leaves the others alone', async () => {
	// React also logs errors that a boundary catches, and the one from Schema is intended.
	vi.spyOn(console, 'error').mockImplementation(() => {});
	const screen = await open('shop.orders');
	const panel = screen.getByRole('tabpanel', { name: 'Documents', exact: true });
	await expect.element(panel.getByText('Content of Documents')).toBeVisible();
	await expect
		.element(screen.getByRole('tab', { name: 'Documents' }))
		.toHaveAttribute('aria-controls', panel.element().id);
	await expect.element(screen.getByText('Dialogs of shop.orders')).toBeVisible();
	// Only Documents has been opened so far, yet all four are active, in the order of the list,
	// because the titles are drawn with their providers.
	expect(activated).toEqual(['Documents', 'Aggregations', 'Schema', 'Indexes'].map(name => `${name} of shop.orders`));

	await screen.getByRole('tab', { name: 'Schema' }).click();
	await expect.element(screen.getByText("Schema can't be shown.")).toBeVisible();
	// Sent while the broken Schema is shown: the collection's plugin answers by selecting Indexes,
	// so the failure hasn't cut off the rest of the tab.
	registry.emit('open-create-index-modal');
	await expect.element(screen.getByText('Content of Indexes')).toBeVisible();
	// Still four: neither opening sub-tabs nor the failure has activated a plugin a second time.
	expect(activated).toHaveLength(4);
});

test('a collection that loads slowly says so; one that cannot be loaded says why, and loads when it is tried again', async () => {
	const dataService = new FakeDataService(shop);
	// Both holds are placed before the window opens. The first catches the initial load and is
	// made to fail; the second catches the retry, and without it the loading text could be gone
	// before the test looks for it.
	const [call, secondCall] = [dataService.hold('collectionInfo'), dataService.hold('collectionInfo')];
	const screen = await open('shop.orders', { dataService });
	await call.called;
	await expect.element(screen.getByText('Loading the collection')).toBeVisible();
	call.fail(new Error('connection timed out'));
	await expect.element(screen.getByText(/loading the collection: connection timed out/)).toBeVisible();
	await screen.getByRole('button', { name: 'Try again' }).click();
	await expect.element(screen.getByText('Loading the collection')).toBeVisible();
	secondCall.release();
	await expect.element(screen.getByText('Content of Documents')).toBeVisible();
});

test('the pipeline of a view is edited in a tab of its source, from where a way leads back', async () => {
	// A copy, because this test changes the view's pipeline and `shop` serves the other tests too.
	const databases = structuredClone(shop);
	const dataService = new FakeDataService(databases);
	const screen = await open('shop.paid', { dataService });
	const header = screen.getByTestId('collection-header');
	await expect.element(header.getByTestId('breadcrumbs')).toHaveTextContent('localhost:27017shoporderspaid');
	await expect.element(header.getByText('READ-ONLY')).toBeVisible();
	await expect.element(header.getByText('VIEW', { exact: true })).toBeVisible();

	// Somebody else changes it.
	const newPipeline = [{ $limit: 5 }];
	// Changed in the fake's data, past the open tab, which still has the `$match` pipeline. Seeing
	// `$limit` after the click shows that the view is read anew for editing.
	databases.shop.paid.pipeline = newPipeline;
	await screen.getByRole('button', { name: 'Edit Pipeline' }).click();
	await expect.element(screen.getByText(`Content of Aggregations ${JSON.stringify(newPipeline)}`)).toBeVisible();
	// The tab now belongs to `shop.orders`, and `paid` comes from `editViewName` instead of the
	// namespace, but the breadcrumbs must read as before.
	await expect.element(header.getByTestId('breadcrumbs')).toHaveTextContent('localhost:27017shoporderspaid');
	await screen.getByRole('button', { name: 'Return to View' }).click();
	await expect.element(header.getByText('READ-ONLY')).toBeVisible();
});

test.each(['a connection in read-only mode', 'a secondary'])('a view cannot be edited on %s', async place => {
	const dataService = new FakeDataService(shop);
	// The two cases take away the right to write in different ways: here by the topology, set
	// before the window opens, and otherwise by the `readOnly` preference.
	if (place === 'a secondary') dataService.changeTopology('Single', ['RSSecondary']);
	const screen = await open('shop.paid', {
		dataService,
		preferences: { readOnly: place === 'a connection in read-only mode' },
	});
	// Waiting for the badge comes first. Before the metadata is loaded there is no header, and the
	// check that the button is absent would pass without testing anything.
	await expect.element(screen.getByText('READ-ONLY')).toBeVisible();
	await expect.element(screen.getByRole('button', { name: 'Edit Pipeline' })).not.toBeInTheDocument();
});

test('a sub-tab says which collections have it', async () => {
	const screen = await open('shop.paid');
	await expect.element(screen.getByRole('tab', { name: 'Aggregations' })).toBeVisible();
	await expect.element(screen.getByRole('tab', { name: 'Indexes' })).not.toBeInTheDocument();
	// A hidden sub-tab is filtered out before its title and provider are drawn, so its plugin
	// doesn't become active either.
	expect(activated).not.toContain('Indexes of shop.paid');
});

test.each([
	[[{ $match: { $text: { $search: 'a' } } }], ['non-skyloft-text-regex-usage-in-view']],
	[
		[{ $lookup: {} }, { $match: { a: { $regex: 'a' } } }],
		['lookup-in-view', 'non-skyloft-text-regex-usage-in-view'],
	],
	[[{ $match: { $texts: 1 } }, { $project: { a: '$text' } }], []],
])('the pipeline %j gives the hints %j', (pipeline, signals) => {
	// The order of the hints counts as well. The last pipeline gives none: `$texts` merely starts
	// like the operator, and `'$text'` is there a value and not a key.
	expect([...getViewInsightSignals(pipeline, false)]).toEqual(signals);
});
