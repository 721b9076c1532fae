import { FakeDataService, plainInstance } from '@gannet/data-service-types';
import { AppRegistry, createPluginHelpers, scopeToConnection } from '@gannet/gannet-app-registry';
import type { ConnectionsEvents } from '@gannet/gannet-connections/page';
import { createNoopLogger } from '@gannet/gannet-logging';
import { createPreferencesAccess, InMemoryStorage, Preferences } from '@gannet/gannet-preferences-model';
import { Emitter } from '@gannet/gannet-utils';
import { expect, test, vi } from 'vitest';
import { activateInstanceStore } from './instance-store';
import { followInstances } from './instances-manager';

const content = () => ({ shop: { orders: { documents: [{ _id: 1 }] }, users: {} }, logs: { lines: {} } });

async function connect({ connectionString = 'veltodb://localhost:27017', hold = false } = {}) {
	const logger = createNoopLogger();
	const warn = vi.spyOn(logger.log, 'warn');
	const stored = new Preferences({ logger, preferencesStorage: new InMemoryStorage({ enableDbAndCollStats: true }) });
	const preferences = createPreferencesAccess(() => stored);
	const dataService = new FakeDataService(content(), connectionString);
	const connections = Object.assign(new Emitter<ConnectionsEvents>(), {
		getDataServiceForConnection: () => dataService,
	});
	const registry = new AppRegistry();
	const openToast = vi.fn();
	const closeToast = vi.fn();
	const helpers = createPluginHelpers();
	const { store } = activateInstanceStore(
		{ connections, globalAppRegistry: registry, logger, preferences, openToast, closeToast },
		helpers,
	);
	const { instancesManager } = store.state;
	const held = hold ? dataService.hold('listDatabases') : undefined;
	connections.emit('connected', 'one', { id: 'one', connectionOptions: { connectionString } }, plainInstance);
	const instance = instancesManager.getVeltoDBInstanceForConnection('one');
	if (!hold) await vi.waitFor(() => expect(instance.refreshingStatus).toBe('ready'));
	const names = (database = 'shop') => instance.databases.get(database)?.collections.map(({ name }) => name);
	const { emit } = scopeToConnection(registry, () => 'one');
	return {
		connections,
		dataService,
		emit,
		registry,
		helpers,
		held,
		instance,
		instancesManager,
		names,
		openToast,
		closeToast,
		preferences,
		warn,
	};
}

test.each([
	['veltodb://[::1]:27017,b:2', { _id: '[::1]:27017', hostname: '::1', port: 27017 }],
	['veltodb://localhost', { _id: 'localhost', hostname: 'localhost', port: undefined }],
	['veltodb+srv://c0.example.net', { _id: 'c0.example.net', hostname: 'c0.example.net', port: undefined }],
])('the instance of %s', async (connectionString, address) => {
	const { dataService, instance } = await connect({ connectionString });
	expect(instance).toMatchObject({ ...address, status: 'ready', isWritable: true, databasesStatus: 'ready' });
	expect(instance.databases.map(({ document_count }) => document_count)).toEqual([0, 1]);
	dataService.changeTopology('ReplicaSetNoPrimary', ['RSSecondary']);
	expect(instance.isWritable).toBe(false);
});

test('the tree follows what features say that they changed', async () => {
	const { dataService, emit, instance, names, warn } = await connect();
	emit('sidebar-expand-database', 'shop');
	await vi.waitFor(() => expect(names()).toEqual(['orders', 'users']));

	emit('collection-renamed', { from: 'shop.orders', to: 'shop.sales' });
	expect(names()).toEqual(['sales', 'users']);

	const { shop } = dataService.databases;
	delete shop?.users;
	emit('collection-dropped', 'shop.users');
	await vi.waitFor(() => expect(instance.databases.get('shop')).toMatchObject({ collection_count: 1 }));
	emit('collection-dropped', 'shop.sales');
	expect(instance.databases.map(({ name }) => name)).toEqual(['logs']);

	dataService.databases.new = { first: { clustered: true, documents: [{ _id: 1 }] } };
	emit('collection-created', 'new.first');
	const first = () => instance.databases.get('new')?.collections.get('new.first');
	await vi.waitFor(() => expect(first()).toMatchObject({ clustered: true, document_count: 1 }));
	dataService.databases.new.first.documents?.push({ _id: 2 });
	emit('import-finished', { ns: 'new.first' });
	await vi.waitFor(() => expect(first()?.document_count).toBe(2));
	// The list of this database was never loaded, so there may be more in it.
	emit('collection-dropped', 'new.first');
	expect(instance.databases.get('new')?.collections.length).toBe(0);

	// A pipeline has failed after it had made its collection, another one before.
	dataService.databases.part = { merged: { documents: [{ _id: 1 }] } };
	for (const ns of ['part.merged', 'part.missing', 'none.missing']) emit('documents-written', { ns });
	await vi.waitFor(() => expect(names('part')).toEqual(['merged']));
	expect(instance.databases.get('none')).toBeUndefined();

	emit('database-dropped', 'new');
	expect(instance.databases.get('new')).toBeUndefined();
	delete dataService.databases.shop;
	emit('refresh-databases');
	await vi.waitFor(() => expect(names('logs')).toEqual(['lines']));
	expect(warn).not.toHaveBeenCalled();
});

test('a user who may not see the details of collections learns the kind of a new one beside its name', async () => {
	const { dataService, emit, instance } = await connect();
	dataService.answers.collectionInfo = async () => null;
	dataService.databases.shop = { recent: { type: 'view', readonly: true }, metrics: { type: 'timeseries' } };
	emit('view-created', 'shop.recent');
	emit('collection-created', 'shop.metrics');
	const list = () => instance.databases.get('shop')?.collections.map(({ name, type }) => [name, type]);
	await vi.waitFor(() =>
		expect(list()).toEqual([
			['metrics', 'timeseries'],
			['recent', 'view'],
		]),
	);
});

test.each(['refresh-databases', 'refresh-data'] as const)('%s brings new databases and new statistics', async event => {
	const { dataService, registry, instance } = await connect();
	const count = (name: string) => instance.databases.get(name)?.document_count;
	dataService.databases.shop?.orders?.documents?.push({ _id: 2 });
	dataService.databases.fresh = { first: { documents: [{ _id: 1 }] } };
	registry.emit(event, { connectionId: 'one' });
	await vi.waitFor(() => expect([count('shop'), count('fresh')]).toEqual([2, 1]));
});

test('the lists are fetched again when nobody knows what a write has done', async () => {
	const { dataService, instance } = await connect();
	delete dataService.databases.shop;
	dataService.emit('writeUnsure');
	await vi.waitFor(() => expect(instance.databases.map(({ name }) => name)).toEqual(['logs']));
});

test('a database whose collections can’t be listed doesn’t just look empty', async () => {
	const { dataService, emit, openToast, closeToast } = await connect();
	dataService.hold('listCollections').fail(new Error('interrupted'));
	emit('sidebar-expand-database', 'shop');
	await vi.waitFor(() => expect(openToast).toHaveBeenCalledOnce());
	expect(openToast.mock.calls[0]?.[1]).toMatchObject({
		title: expect.stringContaining('shop'),
		description: 'interrupted',
	});
	emit('sidebar-expand-database', 'logs');
	expect(closeToast).not.toHaveBeenLastCalledWith(openToast.mock.calls[0]?.[0]);
	emit('sidebar-expand-database', 'shop');
	expect(closeToast).toHaveBeenLastCalledWith(openToast.mock.calls[0]?.[0]);
});

test('a reaction that fails is logged and nothing more', async () => {
	const { dataService, emit, connections, warn } = await connect();
	dataService.hold('listDatabases').fail(new Error('refused'));
	emit('refresh-databases');
	await vi.waitFor(() => expect(warn).toHaveBeenCalledOnce());
	expect(warn.mock.calls[0]?.slice(1)).toEqual([
		'Instance Store',
		'Failed to refresh databases',
		{ message: 'refused', connectionId: 'one' },
	]);
	connections.emit('disconnected', 'two', undefined);
	expect(warn).toHaveBeenCalledTimes(2);
});

test('the user hears of a first load that fails, until the next one and unless they have disconnected', async () => {
	const { connections, held, instance, emit, openToast, closeToast } = await connect({ hold: true });
	held?.fail(new TypeError('refused'));
	await vi.waitFor(() => expect(openToast).toHaveBeenCalledOnce());
	expect(openToast.mock.calls[0]).toMatchObject(['instance-refresh-failed', { description: 'TypeError: refused' }]);
	expect(instance.databasesStatus).toBe('error');

	const load = (id: string) => {
		const info = { id, connectionOptions: { connectionString: 'veltodb://localhost:27017' } };
		connections.emit('connected', id, info, plainInstance);
	};
	load('two');
	expect(closeToast).not.toHaveBeenCalled();
	load('one');
	expect(closeToast).toHaveBeenCalledExactlyOnceWith('instance-refresh-failed');
	emit('refresh-databases');
	expect(closeToast).toHaveBeenCalledTimes(2);

	const second = await connect({ hold: true });
	const removed = vi.fn();
	second.instancesManager.on('instance-removed', removed);
	second.connections.emit('disconnected', 'one', undefined);
	expect(removed).toHaveBeenCalledWith('one');
	second.held?.fail(new Error('closed'));
	await vi.waitFor(() => expect(second.instance.refreshingStatus).toBe('error'));
	expect(second.openToast).not.toHaveBeenCalled();
	expect(() => second.instancesManager.getVeltoDBInstanceForConnection('one')).toThrow(
		'connectionId - one not present',
	);
});

test('what follows a deployment ends with its connection, or with the window', async () => {
	const { connections, helpers, instance, instancesManager, preferences } = await connect();
	const followed = new Map<unknown, AbortSignal>();
	followInstances(instancesManager, helpers, (_id, model, { signal }) => followed.set(model, signal));
	const second = instancesManager.createVeltoDBInstanceForConnection('two', { preferences });
	expect([...followed.keys()]).toEqual([instance, second]);
	const listEnded = () => [...followed.values()].map(({ aborted }) => aborted);
	connections.emit('disconnected', 'one', undefined);
	expect(listEnded()).toEqual([true, false]);
	helpers.cleanup();
	expect(listEnded()).toEqual([true, true]);
});

test('statistics that are switched on are loaded for all, until the window lets go', async () => {
	const { emit, helpers, instance, preferences, dataService } = await connect();
	await preferences.savePreferences({ enableDbAndCollStats: false });
	dataService.databases.shop?.orders?.documents?.push({ _id: 2 });
	await preferences.savePreferences({ enableDbAndCollStats: true });
	await vi.waitFor(() => expect(instance.databases.get('shop')?.document_count).toBe(2));
	const listener = vi.fn();
	instance.on('change', listener);
	helpers.cleanup();
	emit('database-dropped', 'shop');
	dataService.changeTopology('Unknown', []);
	expect(instance.databases.length).toBe(2);
	expect(listener).not.toHaveBeenCalled();
});
