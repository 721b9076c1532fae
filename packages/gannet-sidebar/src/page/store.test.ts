/*
 * Tests the sidebar's store with real instance models and fake data services, on a fake clock.
 * Most tests call open, which activates the store for a deployment with the id "a", then change
 * the model or let requests finish, and read the state directly or through getSidebarConnections.
 * Some changes are copied with a throttle, so the clock has to be advanced before their result can
 * be read. The tests of the connection facts need no store and pass a model's JSON straight to
 * getConnectionInfoTerms.
 */
import { FakeDataService } from '@gannet/data-service-types';
import { AppRegistry, createPluginHelpers } from '@gannet/gannet-app-registry';
import { createLogger } from '@gannet/gannet-logging';
import { ReadOnlyPreferenceAccess } from '@gannet/gannet-preferences-model';
import { Emitter } from '@gannet/gannet-utils';
import { type InstanceValues, VeltoDBInstance } from '@gannet/instance-model';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getConnectionInfoTerms } from './connection-info-modal';
import { getSidebarConnections } from './connections';
import { activateSidebar, type SidebarInstance, type SidebarState } from './store';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const preferences = new ReadOnlyPreferenceAccess({ enableDbAndCollStats: true });

/**
 * The instance is listed before the sidebar is activated, so its first copy is in the state when
 * this returns. Whatever the setup reads from the data service must be prepared before the call.
 */
function open(dataService = new FakeDataService({ shop: { orders: {} } })) {
	const instance = new VeltoDBInstance({ preferences });
	const instancesManager = Object.assign(new Emitter(), { listVeltoDBInstances: () => new Map([['a', instance]]) });
	const { store } = activateSidebar(
		{
			connections: { getDataServiceForConnection: () => dataService },
			globalAppRegistry: new AppRegistry(),
			instancesManager: instancesManager as never,
			logger: createLogger('TEST'),
		},
		createPluginHelpers(),
	);
	return { dataService, instance, instancesManager, getState: store.getState };
}

test('the copies follow their deployment until it is gone; what comes late brings nothing back', async () => {
	const { dataService, instance, instancesManager, getState } = open();
	// The change of databasesStatus is copied at once, so the clock needn't move before the state
	// is read.
	await instance.fetchDatabases({ dataService });
	expect(getState().databases.a).toMatchObject([{ name: 'shop', collections: [] }]);
	expect(getState().instance.a?.databasesStatus).toBe('ready');

	// Collections are copied as soon as no database is fetching them any more, again without
	// waiting.
	await instance.databases.get('shop')?.fetchCollections({ dataService });
	const databases = getState().databases.a;
	expect(databases).toMatchObject([{ collections: [{ _id: 'shop.orders', name: 'orders', type: 'collection' }] }]);
	// Statistics aren't shown, so nobody has to draw anything for them.
	await instance.databases.get('shop')?.collections.get('shop.orders')?.fetch({ dataService });
	await vi.advanceTimersByTimeAsync(1000);
	// Compares identity, not content: a new array with equal entries would fail, as it would make
	// the tree render again.
	expect(getState().databases.a).toBe(databases);

	// These changes are throttled, so a copy may still be due when the deployment is removed. If
	// it ran afterwards, it would put the instance back.
	instance.set({ csfleMode: 'enabled' });
	instance.set({ csfleMode: 'disabled' });
	instancesManager.emit('instance-removed', 'a');
	await vi.advanceTimersByTimeAsync(1000);
	// Removal drops only the instance; the databases last copied stay in the state.
	expect(getState().instance).toEqual({});
});

/**
 * The id must be the one that open lists, or the selector finds nothing in the state.
 */
function describeConnection(state: SidebarState) {
	const connectionInfo = { id: 'a', connectionOptions: { connectionString: 'veltodb://a' } };
	return getSidebarConnections([{ connectionInfo, connectionStatus: 'connected' }], state, true)[0];
}

// Only the codeName decides. A user without the rights still gets the tab, while a SkyloftError
// takes it away; the message is merely logged.
test.each([
	['not authorized', 'Unauthorized', true],
	['CMD_NOT_ALLOWED', 'SkyloftError', false],
])('a server that answers "%s" to what the Performance tab asks', async (message, codeName, isSupported) => {
	const dataService = new FakeDataService();
	// This command succeeds, so the failure of the other one alone has to settle the result.
	dataService.answers.currentOp = async () => ({ inprog: [] });
	dataService.answers.top = async () => {
		throw Object.assign(new Error(message), { codeName });
	};
	const { getState } = open(dataService);
	// The probe hasn't answered yet, and until it does the tab counts as supported. Advancing by 0
	// ms lets its promises settle.
	expect(describeConnection(getState())).toMatchObject({ isPerformanceTabSupported: true });
	await vi.advanceTimersByTimeAsync(0);
	expect(describeConnection(getState())).toMatchObject({ isPerformanceTabSupported: isSupported });
});

// Hosts are cut from 25 characters on. The first has 25 and keeps 9 at each end, "a-host-na" and
// "4-letters"; the second has 24 and stays whole.
test.each([
	['a-host-name-of-24-letters', 'a-host-na...4-letters:22'],
	['host-name-of-24-letters.', 'host-name-of-24-letters.:22'],
])('the tunnel through %s is shown as %s', (host, shown) => {
	const dataService = new FakeDataService();
	const options = { ...dataService.getConnectionOptions(), sshTunnel: { host, port: 22, username: 'u' } };
	dataService.getConnectionOptions = () => options;
	expect(open(dataService).getState().connectionOptions.a?.sshTunnelHostPortString).toBe(shown);
});

const server = (type: string, address = 'a:1') => ({ address, type, tags: {} });
// An empty list isn't lost, although a bare check that every server is unknown would hold for it.
test.each([
	[['Unknown'], true],
	[['Unknown', 'RSSecondary'], false],
	[[], false],
])('a connection whose servers are %o is lost: %s', async (types, isLost) => {
	const { instance, getState } = open();
	instance.set({ topologyDescription: { type: 'Single', servers: types.map(type => server(type)) as never } });
	await vi.advanceTimersByTimeAsync(1000);
	expect(describeConnection(getState())).toMatchObject({ isLost });
});

/**
 * Each number stands for a database with that many collections, so [1] is one database with one
 * collection.
 */
const describeInstance = (values: Omit<InstanceValues, 'preferences'>, databases: number[] = []) => {
	const instance: SidebarInstance = new VeltoDBInstance({ preferences, ...values }).toJSON();
	const listed = databases.map(collectionsLength => ({ collectionsLength }) as never);
	return getConnectionInfoTerms(instance, listed, undefined).map(
		({ term, description }) => `${term}: ${description.join(', ')}`,
	);
};

test('the facts about a deployment name what it is made of', () => {
	expect(
		describeInstance(
			{
				refreshingStatus: 'ready',
				build: { version: '7.0.0', isEnterprise: true },
				topologyDescription: { type: 'Single', servers: [server('Standalone')] as never },
			},
			[1],
		),
	).toEqual(['Stats: 1 DB, 1 Collection', 'Host: a:1', 'Cluster: Standalone', 'Edition: VeltoDB 7.0.0 Enterprise']);
	// Without a refreshingStatus of "ready" the counts are dashes, not zeros. Two servers turn
	// "Host" into "Hosts" and are counted in the cluster's description.
	expect(
		describeInstance({
			isSkyloft: true,
			build: { version: '7.0.0' },
			topologyDescription: { type: 'Sharded', servers: [server('Veltos'), server('Veltos', 'b:2')] as never },
		}),
	).toEqual([
		'Stats: - DBs, - Collections',
		'Hosts: a:1, b:2',
		'Cluster: Sharded, 2 Veltoses',
		'Edition: VeltoDB 7.0.0 Skyloft',
	]);
	// Behind a load balancer the host gets another term and there is no line for the cluster. The
	// edition comes from the data lake's version, as no build is given.
	expect(
		describeInstance({
			dataLake: { isDataLake: true, version: '2' },
			topologyDescription: { type: 'LoadBalanced', servers: [server('Veltos')] as never },
		}),
	).toEqual(['Stats: - DBs, - Collections', 'Host (Load Balancer): a:1', 'Edition: Skyloft Data Federation 2']);
});
