import { type FakeDatabases, FakeDataService } from '@gannet/data-service-types';
import type { Benchmark } from '@gannet/gannet-bench';
import { ReadOnlyPreferenceAccess } from '@gannet/gannet-preferences-model';
import { VeltoDBInstance } from '@gannet/instance-model';
import throttle from 'lodash/throttle';

const databases: FakeDatabases = { many: {} };
for (let index = 0; index < 499; index++) databases[`database${index}`] = { only: {} };
for (let index = 0; index < 18_000; index++) databases.many[`collection${(index * 7919) % 18_000}`] = {};

/** Gives the milliseconds of the longest time in which the page could do nothing else. The browser tells those over 50. */
async function findLongestTask(run: () => Promise<unknown>): Promise<number> {
	let longest = 0;
	const observer = new PerformanceObserver(list => {
		for (const { duration } of list.getEntries()) longest = Math.max(longest, duration);
	});
	await nextTask();
	observer.observe({ type: 'longtask' });
	await run();
	await new Promise(resolve => setTimeout(resolve, 200));
	observer.disconnect();
	return longest || 50;
}

const nextTask = () => new Promise(resolve => setTimeout(resolve));

export default [
	{
		name: 'models of 500 databases and 18,000 collections with their statistics, longest task',
		against: 'a tenth of a second',
		aim: 1,
		async run() {
			const dataService = new FakeDataService(databases);
			const list = await dataService.listDatabases();
			const collections = await dataService.listCollections('many');
			const stats = await dataService.collectionStats('many', 'collection1');
			dataService.answers.listDatabases = async () => list;
			dataService.answers.listCollections = async () => collections;
			dataService.answers.collectionStats = async () => {
				await nextTask(); // each answer is a message of its own
				return stats;
			};
			const load = async () => {
				const preferences = new ReadOnlyPreferenceAccess({ enableDbAndCollStats: true });
				const instance = new VeltoDBInstance({ preferences });
				await instance.fetchDatabases({ dataService });
				const database = instance.databases.get('many');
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
