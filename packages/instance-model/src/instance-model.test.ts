/*
 * Tests the instance with its databases and collections as one tree, against a fake data service
 * and real preferences kept in memory. The first tests deal with values derived from topology,
 * settings and rights, the later ones with loading: what is requested, what survives a reload and
 * what a failure leaves behind. Many of them replace functions in `dataService.answers` to record,
 * delay or refuse requests, and then look at the statuses of the models.
 */
import {
	FakeDataService,
	type InstanceInfo,
	plainInstance,
	type TopologyDescription,
} from '@gannet/data-service-types';
import { VeltoServerError } from '@gannet/driver';
import { createNoopLogger } from '@gannet/gannet-logging';
import { createPreferencesAccess, InMemoryStorage, Preferences } from '@gannet/gannet-preferences-model';
import { expect, test, vi } from 'vitest';
import { type CollectionModel, type InstanceValues, TopologyType, VeltoDBInstance } from './index';

/**
 * `values` come last and so override the plain instance. The status begins as "ready", as if the
 * instance had been loaded already.
 */
function createInstance(values: Partial<InstanceValues> = {}, enableDbAndCollStats = true) {
	const stored = new Preferences({
		logger: createNoopLogger(),
		preferencesStorage: new InMemoryStorage({ enableDbAndCollStats }),
	});
	const preferences = createPreferencesAccess(() => stored);
	const instance = new VeltoDBInstance({
		_id: 'localhost:27017',
		status: 'ready',
		preferences,
		...plainInstance,
		...values,
	});
	return Object.assign(instance, { preferences });
}

/**
 * A function, since tests change the service they get. `shop` has five entries, of which the
 * models list four: `system.views` is filtered out, `system.profile` stays.
 */
const shop = () =>
	new FakeDataService({
		shop: {
			users: { documents: [{ _id: 1 }, { _id: 2 }] },
			orders: {},
			open: { type: 'view', view_on: 'orders', pipeline: [{ $match: {} }], readonly: true },
			'system.views': {},
			'system.profile': {},
		},
		logs: {},
	});

// A single connection is judged by its server, so a secondary isn't writable and a standalone is.
// The other rows are judged by the type of the topology, and the last one has no server at all.
test.each<[TopologyDescription['type'], string | undefined, boolean, string]>([
	['Single', 'RSSecondary', false, 'Single connection to server type: Secondary is not writable'],
	['Single', 'Standalone', true, 'Single connection to server type: Standalone is writable'],
	['ReplicaSetNoPrimary', 'RSSecondary', false, 'Topology type: Replica Set (No Primary) is not writable'],
	['Sharded', 'Veltos', true, 'Topology type: Sharded Cluster is writable'],
	['Unknown', undefined, false, 'Topology type: Unknown is not writable'],
])('a %s topology of %s', (type, server, isWritable, description) => {
	const instance = createInstance();
	instance.set({
		topologyDescription: { type, servers: server ? [{ address: 'a:1', type: server as never, tags: {} }] : [] },
	});
	expect(instance).toMatchObject({ isWritable, description });
});

test('whether the user may write depends on the deployment, its kind and the settings', async () => {
	const instance = createInstance({ topologyDescription: { type: 'Sharded' } });
	const describe = () => [instance.canWrite, instance.writeObstacle];
	const changes = vi.fn();
	instance.on('change:canWrite', changes);
	expect(describe()).toEqual([true, null]);
	for (const readOnly of [true, false]) await instance.preferences.savePreferences({ readOnly });
	for (const isDataLake of [true, false]) instance.set({ dataLake: { isDataLake } });
	// Listeners get the model first, then the new value. Each of the four changes flips canWrite,
	// so exactly four events come.
	expect(changes.mock.calls.map(([, canWrite]) => canWrite)).toEqual([false, true, false, true]);
	instance.set({ topologyDescription: { type: 'ReplicaSetNoPrimary' } });
	expect(describe()).toEqual([false, 'Topology type: Replica Set (No Primary) is not writable']);
	await instance.preferences.savePreferences({ readOnly: true });
	// The read-only setting hides the obstacle of the topology, so an obstacle of null doesn't
	// mean that the user may write.
	expect(describe()).toEqual([false, null]);
});

test('whoever has only rights to read is told so, as far as the rights are known', () => {
	const instance = createInstance({ topologyDescription: { type: 'Sharded' }, host: {} });
	const granted = (...actions: string[]) => {
		const resource = { db: 'shop', collection: '' };
		// One privilege for each action, with `find` beside it. Without arguments the list is
		// empty.
		instance.set({ auth: { privileges: actions.map(action => ({ resource, actions: ['find', action] })) } });
		return instance.canWrite;
	};
	// An empty list means that the rights are unknown, which forbids nothing.
	expect(granted()).toBe(true);
	for (const action of ['anyAction', 'insert', 'createIndex', 'dropCollection']) expect(granted(action)).toBe(true);
	expect(granted('listCollections', 'createUser')).toBe(false);
	expect(instance.writeObstacle).toBe('You have no right to change anything here.');
	instance.set({ host: { os: 'Linux' } });
	expect(instance.canWrite).toBe(true); // the server checks no rights, else it had kept that to itself
	// With the right to `hostInfo`, seeing the host's details no longer proves that rights go
	// unchecked, so the privileges count again.
	expect(granted('hostInfo')).toBe(false);
	// On a server that isn't genuine, the privileges are not held against the user.
	instance.set({ genuineVeltoDB: { isGenuine: false, dbType: 'other' } });
	expect(instance.canWrite).toBe(true);
});

test('a right that was granted meanwhile counts after the databases were refreshed', async () => {
	const privilege = { resource: { db: 'shop', collection: '' }, actions: ['find'] };
	const instance = createInstance({ topologyDescription: { type: 'Sharded' }, host: {} });
	const dataService = shop();
	const info = { ...plainInstance, host: {} as InstanceInfo['host'] };
	// `find` alone leaves a reader. The step to `insert` shows that refreshDatabases loads the
	// privileges again too, not just the databases.
	for (const action of ['find', 'insert']) {
		const privileges = [privilege, { ...privilege, actions: [action] }];
		dataService.answers.instance = async () => ({ ...info, auth: { ...info.auth, privileges } });
		await instance.refreshDatabases({ dataService });
		expect(instance.canWrite).toBe(action === 'insert');
	}
});

test('the environment tells the cloud service and its data lakes', () => {
	const dataLake = { isDataLake: true };
	// A data lake alone doesn't change the environment: it counts only together with a Skyloft
	// flag, be it the local one.
	expect(createInstance({ dataLake }).env).toBe('on-prem');
	expect(createInstance({ isSkyloft: true }).env).toBe('skyloft');
	expect(createInstance({ isLocalSkyloft: true, dataLake }).env).toBe('qdl');
	// Without a primary, the read preference `primary` finds no server to read from.
	expect(TopologyType.isReadable('ReplicaSetNoPrimary', 'primary')).toBe(false);
});

test('a refresh loads what it is asked for and what has been loaded before', async () => {
	const instance = createInstance();
	const dataService = shop();
	const calls: string[] = [];
	for (const name of ['instance', 'listDatabases', 'databaseStats', 'listCollections', 'collectionStats'] as const) {
		const answer = dataService.answers[name] as (...args: unknown[]) => Promise<never>;
		// Notes the name with its string arguments, such as `collectionStats shop users`, and
		// still gives the real answer. Options are objects and are left out.
		dataService.answers[name] = (...args: unknown[]) => {
			calls.push([name, ...args.filter(arg => typeof arg === 'string')].join(' '));
			return answer(...args);
		};
	}
	await instance.refresh({ dataService, firstRun: true });
	expect(calls.splice(0)).toEqual([]);
	await instance.refresh({ dataService, firstRun: true, fetchDatabases: true, fetchDbStats: true });
	expect(calls.splice(0)).toEqual(['listDatabases', 'databaseStats logs', 'databaseStats shop']);

	const users = (await instance.getNamespace({
		dataService,
		database: 'shop',
		collection: 'users',
	})) as CollectionModel;
	await users.fetch({ dataService });
	// Forgets the requests that only prepared the refresh.
	calls.length = 0;
	// Two refreshes at the same time share their requests, so each appears once. The collections
	// of `logs` were not listed before, and in `shop` only `users` had loaded its statistics, so
	// nothing more is requested.
	await Promise.all([instance.refresh({ dataService }), instance.refresh({ dataService })]);
	expect(calls.splice(0)).toEqual([
		'instance',
		'listDatabases',
		'listCollections shop',
		'databaseStats logs',
		'databaseStats shop',
		'collectionStats shop users',
	]);
	expect(instance.refreshingStatus).toBe('ready');
	expect(await instance.getNamespace({ dataService, database: 'none', collection: 'users' })).toBeNull();
});

test('the list of collections', async () => {
	const instance = createInstance();
	const dataService = shop();
	// The instance starts without databases, so getNamespace has to load their list and that of
	// the collections on its way.
	const open = await instance.getNamespace({ dataService, database: 'shop', collection: 'open' });
	const database = instance.databases.get('shop');
	expect(database?.collections.map(({ name }) => name)).toEqual(['open', 'orders', 'system.profile', 'users']);
	// `view_on` holds just `orders`. With the name of the database before it, it becomes the key
	// under which `source` looks in the list.
	expect(open).toMatchObject({ sourceName: 'shop.orders', properties: [{ id: 'view' }, { id: 'read-only' }] });
	expect(open?.source).toBe(database?.collections.get('shop.orders'));
	expect(await open?.fetchMetadata({ dataService })).toMatchObject({
		namespace: 'shop.open',
		isReadonly: true,
		isSearchIndexesSupported: false,
		serverVersion: '7.0.0',
		sourceName: 'shop.orders',
		sourcePipeline: [{ $match: {} }],
	});
});

test('a list that is loaded again keeps the statistics of what is still there', async () => {
	const instance = createInstance();
	const dataService = shop();
	await instance.fetchDatabases({ dataService });
	const database = instance.databases.get('shop');
	await database?.fetch({ dataService });
	// Both numbers come from the statistics, which count `system.views`. Once the list is loaded,
	// the length is four.
	expect(database).toMatchObject({ collection_count: 5, collectionsLength: 5 });
	await database?.fetchCollectionsDetails({ dataService });
	expect(database?.toJSON()).toMatchObject({ collectionsLength: 4, document_count: 2 });
	const users = database?.collections.get('shop.users');
	expect(users).toMatchObject({ status: 'ready', document_count: 2, calculated_storage_size: 200 });

	delete dataService.databases.logs;
	dataService.databases.shop = { users: {}, new: {} };
	await instance.refresh({ dataService });
	expect(instance.databases.map(({ name }) => name)).toEqual(['shop']);
	expect(instance.databases.get('shop')).toBe(database);
	// `new` sorts before `users` and has never loaded statistics, so the refresh leaves it
	// "initial". `users` is still the same object, but its count falls from 2 to 0.
	expect(database?.collections.map(({ status }) => status)).toEqual(['initial', 'ready']);
	expect(database?.collections.at(1)).toBe(users);
	expect(users?.document_count).toBe(0);
});

test('a list from before a collection was created and another one dropped changes neither', async () => {
	const instance = createInstance();
	const dataService = shop();
	await instance.fetchDatabases({ dataService });
	const database = instance.databases.get('shop');
	await database?.fetchCollections({ dataService });
	const { listCollections } = dataService.answers;
	const old = await dataService.listCollections('shop', {}, {});
	// The promise runs its callback at once, so `answer` has its real function before it is
	// called.
	let answer = () => {};
	const answered = new Promise<typeof old>(resolve => {
		answer = () => resolve(old);
	});
	// Holds the old list back until `answer()`, so that the creation and the drop fall between the
	// request and its answer.
	dataService.answers.listCollections = () => answered;
	const refresh = database?.fetchCollections({ dataService, force: true });
	dataService.databases.shop = { users: {}, new: {} };
	database?.collections.add({ _id: 'shop.new' });
	database?.collections.remove('shop.orders');
	// Requests from here on get the current list.
	dataService.answers.listCollections = listCollections;
	answer();
	await refresh;
	// `open` and `system.profile` are in the old list. That they are gone too shows that it was
	// discarded and a newer one loaded.
	expect(database?.collections.map(({ name }) => name)).toEqual(['new', 'users']);
});

test('without statistics only the details are loaded, until the preference changes', async () => {
	const instance = createInstance({}, false);
	const dataService = shop();
	const stats = vi.spyOn(dataService.answers, 'collectionStats');
	const users = await instance.getNamespace({ dataService, database: 'shop', collection: 'users' });
	await instance.databases.get('shop')?.fetch({ dataService });
	await users?.fetch({ dataService });
	expect(instance.databases.get('shop')).toMatchObject({ status: 'ready', document_count: undefined });
	// Without both sizes the calculated one stays undefined, which tells "not known" from zero.
	expect(users).toMatchObject({ status: 'ready', type: 'collection', calculated_storage_size: undefined });
	expect(stats).not.toHaveBeenCalled();

	await instance.preferences.savePreferences({ enableDbAndCollStats: true });
	// `force` is needed, since the load without statistics ended as "ready".
	await users?.fetch({ dataService, force: true });
	expect(users?.document_count).toBe(2);
	// This also ends the instance's own listening to the preferences, so the value stays true
	// although the setting changes.
	instance.removeAllListeners();
	await instance.preferences.savePreferences({ enableDbAndCollStats: false });
	expect(instance.shouldFetchDbAndCollStats).toBe(true);
});

test('what is known from privileges only exists once it has been loaded', async () => {
	const instance = createInstance();
	const dataService = shop();
	dataService.answers.listDatabases = async () => [{ _id: 'shop', name: 'shop', is_non_existent: true }] as never;
	const users = await instance.getNamespace({ dataService, database: 'shop', collection: 'users' });
	users?.set({ is_non_existent: true });
	// Finding the details proves that the collection exists, and it then clears the mark on its
	// database as well.
	await users?.fetch({ dataService });
	expect([users?.is_non_existent, instance.databases.get('shop')?.is_non_existent]).toEqual([false, false]);
});

test('a view is known as one also to whom the server refuses statistics', async () => {
	const instance = createInstance();
	const dataService = shop();
	const database = instance.databases.add({ _id: 'shop', name: 'shop' });
	// Known by its namespace only, so its type is still the default, `collection`.
	const view = database.collections.add({ _id: 'shop.open' });
	dataService.answers.collectionStats = async () => {
		throw new VeltoServerError({ errmsg: 'not authorized', code: 13 });
	};
	// The details are set before the refused statistics make the load fail, and fetchMetadata
	// tolerates a refusal, so the kind and source of the view are known.
	expect(await view.fetchMetadata({ dataService })).toMatchObject({ isReadonly: true, sourceName: 'shop.orders' });
});

test('what the server refuses of some databases fails no refresh, and leaves the others', async () => {
	const instance = createInstance();
	const dataService = shop();
	const refused = async () => {
		throw new VeltoServerError({ errmsg: 'not authorized', code: 13 });
	};
	const { databaseStats } = dataService.answers;
	dataService.answers.databaseStats = refused;
	// A refusal ends up in the status of the database concerned, while the refresh itself
	// succeeds.
	await instance.refreshDatabases({ dataService });
	expect(instance.databases.map(({ status }) => status)).toEqual(['error', 'error']);

	Object.assign(dataService.answers, { databaseStats, listCollections: refused });
	await instance.refresh({ dataService });
	expect(instance.databases.map(({ status, collectionsStatus }) => [status, collectionsStatus])).toEqual(
		Array.from({ length: 2 }, () => ['ready', 'error']),
	);

	// A plain Error doesn't count as a refusal, so it reaches the caller.
	dataService.answers.databaseStats = dataService.answers.listCollections = async () => {
		throw new Error('connection closed');
	};
	await expect(instance.refreshDatabases({ dataService })).rejects.toThrow('connection closed');
});

test('a failed load says so, keeps what there is and fails for the caller', async () => {
	const instance = createInstance();
	const dataService = shop();
	const users = await instance.getNamespace({ dataService, database: 'shop', collection: 'users' });
	const statuses: unknown[] = [];
	users?.on('change:status', (_model, status) => statuses.push(status));
	await users?.fetch({ dataService });
	dataService.answers.collectionStats = async () => {
		throw new VeltoServerError({ message: 'not authorized' });
	};
	await expect(users?.fetch({ dataService, force: true })).rejects.toThrow('not authorized');
	expect(users).toMatchObject({ statusError: 'not authorized', document_count: 2 });
	// A load after a successful one is "refreshing" instead of "fetching", and its failure changes
	// the status but not the values.
	expect(statuses).toEqual(['fetching', 'ready', 'refreshing', 'error']);
	// The status "error" doesn't hold back the next fetch, so the server refuses once more, and
	// fetchMetadata answers with what is known.
	expect(await users?.fetchMetadata({ dataService })).toMatchObject({ namespace: 'shop.users' });
	dataService.answers.collectionStats = async () => {
		throw new Error('timed out');
	};
	await expect(users?.fetchMetadata({ dataService })).rejects.toThrow('timed out');

	dataService.answers.listDatabases = async () => {
		throw new Error('gone');
	};
	await expect(instance.refresh({ dataService })).rejects.toThrow('gone');
	expect(instance).toMatchObject({
		databasesStatus: 'error',
		refreshingStatus: 'error',
		refreshingStatusError: 'gone',
	});
	// Both databases stay, although their list couldn't be loaded again.
	expect(instance.databases.length).toBe(2);
});
