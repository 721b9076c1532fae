import type { ConnectionOptions } from '@gannet/connection-info';
import { FakeDataService } from '@gannet/data-service-types';
import { AppRegistry } from '@gannet/gannet-app-registry';
import { GannetComponentsProvider } from '@gannet/gannet-components/page';
import { expectAccessible, setSystemTheme } from '@gannet/gannet-components/test';
import { ReadOnlyPreferenceAccess } from '@gannet/gannet-preferences-model';
import { VeltoDBInstance } from '@gannet/instance-model';
import type { ComponentType } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { CreateNamespacePlugin, DropNamespacePlugin, RenameCollectionPlugin } from './dialogs';

const about = { connectionId: 'a' };

interface Options {
	version?: string;
	topology?: 'Single' | 'ReplicaSetWithPrimary';
	kmsProviders?: string[];
	/** What the connection is called */
	title?: string;
}

/** Shows the dialogs of a window that is connected to a deployment with the database "shop". */
async function renderDialogs({
	version = '7.0.0',
	topology = 'Single',
	kmsProviders = [],
	title = 'Production',
}: Options = {}) {
	const dataService = new FakeDataService({ shop: { orders: {}, people: {} } });
	const { answers } = dataService;
	const calls = {
		createCollection: vi.fn(async () => {}),
		renameCollection: vi.fn(async () => {}),
		dropCollection: vi.fn(async () => true),
		dropDatabase: vi.fn(async () => true),
		createDataKey: vi.fn(async () => 'new key'),
	};
	Object.assign(answers, calls);
	dataService.configuredKMSProviders = () => kmsProviders;
	const instance = new VeltoDBInstance({
		preferences: new ReadOnlyPreferenceAccess(),
		build: { version },
		topologyDescription: { type: topology },
	});
	await instance.fetchDatabases({ dataService });
	await instance.databases.get('shop')?.fetchCollections({ dataService });

	const globalAppRegistry = new AppRegistry();
	const told = vi.fn();
	for (const name of ['collection-created', 'collection-renamed', 'collection-dropped', 'database-dropped'] as const) {
		globalAppRegistry.on(name, (...args: unknown[]) => told(name, ...args));
	}
	const openCollectionWorkspace = vi.fn();
	const services = {
		globalAppRegistry,
		connections: { getDataServiceForConnection: () => dataService, getConnectionById: () => ({ title }) },
		instancesManager: { getVeltoDBInstanceForConnection: () => instance },
		workspaces: { openCollectionWorkspace },
		track: () => {},
		pipelineStorage: { loadAll: async () => [{ namespace: 'shop.orders' }] },
		queryStorage: undefined,
	} as never;
	const dialogs = [CreateNamespacePlugin, DropNamespacePlugin, RenameCollectionPlugin].map(
		plugin => plugin.withMockServices(services) as ComponentType,
	);
	await render(
		<GannetComponentsProvider>
			{dialogs.map((Dialog, index) => (
				<Dialog key={String(index)} />
			))}
		</GannetComponentsProvider>,
	);
	return { dataService, registry: globalAppRegistry, told, openCollectionWorkspace, ...calls };
}

const dialog = page.getByRole('dialog');
const field = (name: string) => dialog.getByRole('textbox', { name, exact: true });
const number = (name: string) => dialog.getByRole('spinbutton', { name, exact: true });
const button = (name: string) => dialog.getByRole('button', { name, exact: true });
const check = (name: string) => dialog.getByText(name, { exact: true }).click();
const choose = async (name: string, option: string) => {
	await dialog.getByRole('button', { name }).click();
	await page.getByRole('option', { name: option, exact: true }).click();
};

test.each<[kind: string, fill: () => Promise<void>, options: object]>([
	['ordinary', async () => {}, {}],
	[
		'time series',
		async () => {
			await check('Time-Series');
			await field('timeField').fill('time');
			await number('bucketMaxSpanSeconds').fill('60');
			await number('bucketRoundingSeconds').fill('60');
			await number('expireAfterSeconds').fill('3600');
		},
		{
			timeseries: { timeField: 'time', bucketMaxSpanSeconds: 60, bucketRoundingSeconds: 60 },
			expireAfterSeconds: 3600,
		},
	],
	[
		'clustered and sorted',
		async () => {
			await button('Additional preferences (e.g. Custom collation, Clustered collections)').click();
			await check('Clustered Collection');
			await check('Use Custom Collation');
			await choose('locale', 'de - German - phonebook');
			await choose('strength', '2');
			await choose('numericOrdering', 'true');
		},
		{
			clusteredIndex: { unique: true, key: { _id: 1 } },
			collation: { locale: 'de@collation=phonebook', strength: 2, numericOrdering: true },
		},
	],
])('%s: a collection is created with its options alone', async (_, fill, options) => {
	const { registry, told, createCollection, openCollectionWorkspace } = await renderDialogs();
	registry.emit('open-create-collection', { database: 'shop', collection: '' }, about);
	await field('Collection Name').fill(' new ');
	await fill();
	await button('Create Collection').click();
	await vi.waitFor(() => expect(openCollectionWorkspace).toHaveBeenCalledOnce());
	expect(createCollection.mock.calls).toEqual([['shop.new', options]]);
	expect(told.mock.calls).toEqual([['collection-created', 'shop.new', about]]);
	await expect.element(dialog).not.toBeInTheDocument();
});

test('separators between thousands make no short time of a long one', async () => {
	const { registry, createCollection } = await renderDialogs();
	registry.emit('open-create-collection', { database: 'shop', collection: '' }, about);
	await field('Collection Name').fill('new');
	await check('Time-Series');
	await field('timeField').fill('time');
	await number('expireAfterSeconds').fill('100.000');
	await button('Create Collection').click();
	await expect.element(dialog.getByText('whole numbers without separators')).toBeVisible();
	expect(createCollection).not.toHaveBeenCalled();
	await check('Time-Series');
	await button('Create Collection').click();
	await expect.poll(() => createCollection.mock.lastCall).toEqual(['shop.new', {}]);
});

test.each<[Options, string[]]>([
	[{ version: '4.4.0' }, ['Use Custom Collation']],
	[{ version: '5.0.3' }, ['Time-Series', 'Use Custom Collation']],
	[
		{ version: '6.0.0', topology: 'ReplicaSetWithPrimary', kmsProviders: ['aws'] },
		['Time-Series', 'Use Custom Collation', 'Clustered Collection', 'Queryable Encryption'],
	],
	[{ version: 'unknown', kmsProviders: ['aws'] }, ['Time-Series', 'Use Custom Collation', 'Clustered Collection']],
])('%o offers what it can do', async (options, labels) => {
	const { registry } = await renderDialogs(options);
	registry.emit('open-create-database', about);
	await dialog.getByText('Additional preferences').click();
	const boxes = dialog.getByRole('checkbox');
	await expect
		.poll(() => boxes.elements().map(box => (box as HTMLInputElement).labels?.[0].textContent))
		.toEqual(labels.map(label => expect.stringContaining(label)));
});

test('encrypted fields get their keys before the collection is created, and never go unencrypted', async () => {
	const { registry, createCollection, createDataKey } = await renderDialogs({
		topology: 'ReplicaSetWithPrimary',
		kmsProviders: ['local'],
	});
	registry.emit('open-create-database', about);
	await field('Database Name').fill('a.b');
	await field('Collection Name').fill('people');
	await button('Create Database').click();
	await expect.element(dialog.getByText('Database names may not contain a "."')).toBeVisible();
	await field('Database Name').fill('lab');
	await dialog.getByText('Additional preferences').click();
	await check('Queryable Encryption');
	const editor = dialog.getByRole('textbox', { name: 'Encrypted fields' });
	const write = async (text: string) => {
		await editor.click();
		await userEvent.keyboard('{Control>}a{/Control}{Delete}');
		await editor.fill(text);
	};
	await write('{ fields: fetch("/") }');
	await button('Create Database').click();
	await expect.element(dialog.getByText(/^Could not parse encryptedFields config: /)).toBeVisible();
	await write('{ fields: [{ path: "a" }, { path: "b", keyId: 1 }] }');
	await button('Create Database').click();
	await vi.waitFor(() => expect(createCollection).toHaveBeenCalledOnce());
	expect(createDataKey.mock.calls).toEqual([['local', { masterKey: {} }]]);
	const fields = [
		{ path: 'a', keyId: 'new key' },
		{ path: 'b', keyId: 1 },
	];
	expect(createCollection).toHaveBeenCalledWith('lab.people', { encryptedFields: { fields } });
});

test('what is refused can be tried again; what comes after the dialog was closed shows nothing', async () => {
	const { dataService, registry, createCollection } = await renderDialogs();
	registry.emit('open-create-collection', { database: 'shop', collection: '' }, about);
	await field('Collection Name').fill('orders');
	const first = dataService.hold('createCollection');
	await button('Create Collection').click();
	await expect.element(button('Create Collection')).toBeDisabled();
	first.fail(new Error('It exists'));
	await expect.element(dialog.getByText('It exists')).toBeVisible();
	const second = dataService.hold('createCollection');
	await button('Create Collection').click();
	await second.called;
	await button('Cancel').click();
	await expect.element(dialog).not.toBeInTheDocument();
	second.fail(new Error('It exists'));
	registry.emit('open-create-collection', { database: 'shop', collection: '' }, about);
	await expect.element(field('Collection Name')).toHaveValue('');
	await expect.element(dialog.getByText('It exists')).not.toBeInTheDocument();
	expect(createCollection).not.toHaveBeenCalled();
});

test.each<[name: string, open: (registry: AppRegistry) => void, text: string, event: unknown[]]>([
	[
		'Collection',
		registry => registry.emit('open-drop-collection', { database: 'shop', collection: 'a$b' }, about),
		'a$b',
		['collection-dropped', 'shop.a$b', about],
	],
	[
		'Database',
		registry => registry.emit('open-drop-database', 'shop', about),
		'shop',
		['database-dropped', 'shop', about],
	],
])('a %s is dropped when its name is typed, and nothing else', async (kind, open, text, event) => {
	const { registry, told, dropCollection, dropDatabase } = await renderDialogs();
	open(registry);
	await expect
		.element(dialog)
		.toHaveTextContent(`"${event[1]}"? It is on the connection "Production" to localhost:27017.`);
	await field(`Type "${text}" to confirm your action`).fill(text.toUpperCase());
	await expect.element(button(`Drop ${kind}`)).toBeDisabled();
	await button('Cancel').click();
	await expect.element(dialog).not.toBeInTheDocument();
	open(registry);
	await field(`Type "${text}" to confirm your action`).fill(text);
	await button(`Drop ${kind}`).click();
	await expect.element(page.getByText(`${kind} "${event[1]}" dropped`)).toBeVisible();
	expect(told.mock.calls).toEqual([event]);
	expect([dropCollection.mock.calls, dropDatabase.mock.calls]).toEqual(
		kind === 'Collection' ? [[['shop.a$b']], []] : [[], [['shop']]],
	);
});

test.each<[title: string, options: ConnectionOptions, place: string]>([
	['prod:27017', { connectionString: 'veltodb://u:SECRET@staging:27017/' }, '"prod:27017" to staging:27017.'],
	['a:1,b:2', { connectionString: 'veltodb://a:1,b:2/?replicaSet=rs0' }, '"a:1,b:2".'],
	[
		'localhost',
		{ connectionString: 'veltodb://localhost/', sshTunnel: { host: 'bastion', username: 'u', password: 'SECRET' } },
		'"localhost" to localhost through bastion.',
	],
])('the question before a drop names the server where "%s" does not', async (title, options, place) => {
	const { dataService, registry } = await renderDialogs({ title });
	dataService.getConnectionOptions = () => options;
	registry.emit('open-drop-database', 'shop', about);
	await expect.element(dialog).toHaveTextContent(`"shop"? It is on the connection ${place}Type "shop"`);
});

test('a drop that takes long or fails says so', async () => {
	const { registry, dropDatabase, told } = await renderDialogs();
	let fail = (_error: Error) => {};
	dropDatabase.mockReturnValue(
		new Promise((_resolve, reject) => {
			fail = reject;
		}),
	);
	registry.emit('open-drop-database', 'shop', about);
	await field('Type "shop" to confirm your action').fill('shop');
	await button('Drop Database').click();
	const progress = page.getByText('Dropping database "shop"…');
	await expect.element(progress).toBeVisible();
	fail(new Error('not authorized'));
	await expect.element(page.getByText('Failed to drop database "shop"')).toBeVisible();
	await expect.element(progress).not.toBeInTheDocument();
	await expect.element(page.getByText('not authorized')).toBeVisible();
	expect(told).not.toHaveBeenCalled();
	registry.emit('open-drop-collection', { database: 'shop', collection: 'orders' }, about);
	await field('Type "orders" to confirm your action').fill('orders');
	await expect.element(page.getByText('not authorized')).toBeInTheDocument();
	await button('Drop Collection').click();
	await expect.element(page.getByText('Collection "shop.orders" dropped')).toBeVisible();
	await expect.element(page.getByText('not authorized')).not.toBeInTheDocument();
});

test('a collection is renamed once, however often that is confirmed', async () => {
	const { dataService, registry, told, renameCollection } = await renderDialogs();
	registry.emit('open-rename-collection', { database: 'shop', collection: 'orders' }, about);
	const name = field('New collection name');
	await expect.element(name).toHaveValue('orders');
	await expect.element(button('Proceed to Rename')).toBeDisabled();
	await userEvent.keyboard('people');
	await expect.element(name).toHaveValue('people');
	await expect.element(dialog.getByText('This collection name already exists in this database.')).toBeVisible();
	await expect.element(button('Proceed to Rename')).toBeDisabled();
	await name.fill('sales');

	const refused = dataService.hold('renameCollection');
	await userEvent.keyboard('{Enter}');
	await expect.element(dialog.getByText('will need to be remapped to the new namespace')).toBeVisible();
	await button('Yes, rename collection').click();
	refused.fail(new Error('target namespace exists'));
	await expect.element(dialog.getByText('This collection name already exists in this database.')).toBeVisible();
	await name.fill('sold ');
	await expect.element(dialog.getByText('already exists')).not.toBeInTheDocument();

	await button('Proceed to Rename').click();
	await button('Yes, rename collection').dblClick();
	await expect.element(page.getByText('Collection renamed to sold')).toBeVisible();
	await expect.element(dialog).not.toBeInTheDocument();
	expect(renameCollection.mock.calls).toEqual([['shop.orders', 'sold']]);
	expect(told.mock.calls).toEqual([['collection-renamed', { from: 'shop.orders', to: 'shop.sold' }, about]]);
});

test.each(['light', 'dark'] as const)('the dialogs are accessible in the %s theme', async theme => {
	await setSystemTheme(theme);
	const { registry } = await renderDialogs({ topology: 'ReplicaSetWithPrimary', kmsProviders: ['aws', 'aws:sales'] });
	registry.emit('open-create-database', about);
	await dialog.getByText('Additional preferences').click();
	await check('Time-Series');
	await check('Use Custom Collation');
	await expectAccessible('a time-series collection');
	await check('Time-Series');
	await check('Clustered Collection');
	await check('Queryable Encryption');
	await expectAccessible('a clustered and encrypted collection');
	await userEvent.keyboard('{Escape}');
	await page.getByRole('button', { name: 'Close dialog' }).click();
	await expect.element(dialog).not.toBeInTheDocument();
	registry.emit('open-rename-collection', { database: 'shop', collection: 'orders' }, about);
	await field('New collection name').fill('sales');
	await expectAccessible('the new name');
	await userEvent.keyboard('{Enter}');
	await expectAccessible('the question before a collection is renamed');
});
