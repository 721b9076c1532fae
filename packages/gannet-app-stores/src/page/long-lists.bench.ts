/*
 * Measures how long the page is blocked at a stretch while very long lists load. One benchmark has
 * ten connections list the collections of 10,000 databases, with a simulated host answering
 * message by message. The other fills the models of a single deployment directly from a fake data
 * service. Both take the best of three rounds and set it beside a fixed number of milliseconds,
 * which with an aim of 1 is the limit.
 */
import { type DataService, type FakeDatabases, FakeDataService, plainInstance } from '@gannet/data-service-types';
import { connect } from '@gannet/ferrule-ipc';
import { AppRegistry, createPluginHelpers } from '@gannet/gannet-app-registry';
import type { Benchmark } from '@gannet/gannet-bench';
import type { ConnectionsEvents } from '@gannet/gannet-connections/page';
import { createNoopLogger } from '@gannet/gannet-logging';
import { ReadOnlyPreferenceAccess } from '@gannet/gannet-preferences-model';
import { Emitter } from '@gannet/gannet-utils';
import { VeltoDBInstance } from '@gannet/instance-model';
import { createDataServiceConnector } from '@gannet/veltodb-data-service';
import throttle from 'lodash/throttle';
import { activateInstanceStore } from './instance-store';

const databases: FakeDatabases = { many: {} };
for (let index = 0; index < 499; index++) databases[`database${index}`] = { only: {} };
// 7919 and 18,000 have no common factor, so each number from 0 to 17,999 comes up once, but out of
// order: 0, 7919, 15838, 5757 and so on. The models thus get a list that isn't sorted.
for (let index = 0; index < 18_000; index++) databases.many[`collection${(index * 7919) % 18_000}`] = {};

/** Gives the milliseconds of the longest time in which the page could do nothing else. The browser tells those over 50. */
async function findLongestTask(run: () => Promise<unknown>): Promise<number> {
	let longest = 0;
	const observer = new PerformanceObserver(list => {
		for (const { duration } of list.getEntries()) longest = Math.max(longest, duration);
	});
	// Ends the task that did the preparations, so that their time isn't counted with that of
	// `run`.
	await nextTask();
	observer.observe({ type: 'longtask' });
	await run();
	// Entries arrive some time after the task they tell of, and `disconnect` would drop those
	// still on their way.
	await new Promise(resolve => setTimeout(resolve, 200));
	observer.disconnect();
	// No entry means that no task took longer than 50 ms, so 50 stands as the upper bound. A
	// result is therefore never below 50, which beside 70 gives about 0.71.
	return longest || 50;
}

const nextTask = () => new Promise(resolve => setTimeout(resolve));

/** The window's end of a connection to a host that lists the databases. Each answer is a message of its own. */
async function connectToHost(databases: FakeDatabases) {
	const dataService = new FakeDataService(databases);
	// Keyed by the operation's name. The collections of one database can answer for all, since
	// `openMany` gives each database the same content.
	const answers: Record<string, unknown> = {
		instance: plainInstance,
		listDatabases: [await dataService.listDatabases()], // in one piece
		listCollections: [await dataService.listCollections('database1')],
	};
	// Does nothing until `connect` hands over its listener. The timer below reads the variable
	// when it fires, so it finds the listener set by then.
	let receive = (_message: string) => {};
	return connect({
		send(message) {
			// Just two parts of the request matter here: its id, which the answer must repeat, and
			// the operation, the third item of the nested list.
			const [, id, , [, , operation]] = JSON.parse(message as string);
			setTimeout(() => receive(JSON.stringify(['answer', id, answers[operation]])));
		},
		onMessage(listener) {
			receive = listener;
		},
		onClosed() {},
	});
}

/** A window with connections to 10 deployments of 1,000 databases each; gives what the sidebar's filter does at first. */
async function openMany() {
	const manyDatabases: FakeDatabases = {};
	for (let index = 0; index < 1000; index++) manyDatabases[`database${index}`] = { only: {} };
	const connectTo = createDataServiceConnector(await connectToHost(manyDatabases));
	const connectionOptions = { connectionString: 'veltodb://localhost' };
	const { signal } = new AbortController();
	const dataServices = new Map<string, DataService>();
	const connections = Object.assign(new Emitter<ConnectionsEvents>(), {
		getDataServiceForConnection: (id: string) => dataServices.get(id) as DataService,
	});
	const globalAppRegistry = new AppRegistry();
	const preferences = new ReadOnlyPreferenceAccess({ enableDbAndCollStats: false });
	const toasts = { openToast() {}, closeToast() {} };
	const services = { connections, globalAppRegistry, preferences, logger: createNoopLogger(), ...toasts };
	// The store has to be active before the first 'connected' below, since an event without a
	// listener is lost.
	const { store, deactivate } = activateInstanceStore(services, createPluginHelpers());
	for (let index = 0; index < 10; index++) {
		const info = { id: `connection${index}`, connectionOptions };
		// Entered before the event goes out, so that whoever hears of the connection can get its
		// data service.
		dataServices.set(info.id, await connectTo({ connectionOptions, proxyOptions: {}, signal }));
		connections.emit('connected', info.id, info, plainInstance);
	}
	const instances = [...store.state.instancesManager.listVeltoDBInstances().values()];
	// Read anew on each call, because the databases arrive bit by bit; the ten instances
	// themselves are fixed by now.
	const databases = () => instances.flatMap(instance => [...instance.databases]);
	// 10 connections with 1,000 databases each. Waiting for them here keeps the loading of
	// databases out of what `listAll` is measured for.
	while (databases().length < 10_000) await nextTask();
	return {
		async listAll() {
			globalAppRegistry.emit('sidebar-filter-navigation-list');
			// The event returns no promise, so the end of the loading shows only in the status of
			// the databases.
			while (databases().some(({ collectionsStatus }) => collectionsStatus !== 'ready')) await nextTask();
		},
		deactivate,
	};
}

export default [
	{
		name: 'collections of 10,000 databases for the sidebar’s filter, longest task',
		against: '70 ms',
		aim: 1,
		async run() {
			const rounds: number[] = [];
			for (let round = 0; round < 3; round++) {
				// Each round needs a new window: once the collections are ready, `listAll` would
				// find nothing left to wait for.
				const { listAll, deactivate } = await openMany();
				rounds.push(await findLongestTask(listAll));
				deactivate();
			}
			return { ours: Math.min(...rounds), beside: 70 };
		},
	},
	{
		name: 'models of 500 databases and 18,000 collections with their statistics, longest task',
		against: 'a tenth of a second',
		aim: 1,
		async run() {
			const dataService = new FakeDataService(databases);
			const list = await dataService.listDatabases();
			const collections = await dataService.listCollections('many');
			const stats = await dataService.collectionStats('many', 'collection1');
			// From here on the service hands out answers made beforehand, so the time measured is
			// that of the models and not of the fake. The statistics of one collection serve for
			// all 18,000.
			dataService.answers.listDatabases = async () => list;
			dataService.answers.listCollections = async () => collections;
			dataService.answers.collectionStats = async () => {
				await nextTask(); // each answer is a message of its own
				return stats;
			};
			const load = async () => {
				const preferences = new ReadOnlyPreferenceAccess({ enableDbAndCollStats: true });
				// A new instance for each round, so that none profits from lists already loaded.
				const instance = new VeltoDBInstance({ preferences });
				await instance.fetchDatabases({ dataService });
				const database = instance.databases.get('many');
				// Plays a listener that reads the whole list when a status changes. Without the
				// throttle each such event would copy all 18,000 collections; with it that happens
				// at most once in 300 ms.
				instance.on(
					'change:collections.status',
					throttle(() => database?.collections.toJSON(), 300),
				);
				await database?.fetchCollectionsDetails({ dataService });
			};
			// Whatever else the machine does makes some rounds look worse than they are.
			const rounds = [await findLongestTask(load), await findLongestTask(load), await findLongestTask(load)];
			return { ours: Math.min(...rounds), beside: 100 };
		},
	},
] satisfies Benchmark[];
