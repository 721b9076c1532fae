/*
 * Wraps a fake data service with `limitTimes` and notes which `maxTimeMS` reaches its answers.
 */
import { FakeDataService } from '@gannet/data-service-types';
import { expect, test } from 'vitest';
import { limitTimes } from './limit-time';

test('whatever reads documents is held to the upper limit, and no write is', async () => {
	const dataService = new FakeDataService({ shop: { orders: {} } });
	const limits: unknown[] = [];
	const note = async (...args: unknown[]) => {
		// The options are the third argument of all four operations noted here.
		limits.push((args[2] as { maxTimeMS?: number } | undefined)?.maxTimeMS);
		return [];
	};
	Object.assign(dataService.answers, { find: note, aggregate: note, sample: note, explainFind: note });
	// A call without a limit gets min(60000, 5000) = 5000, 100 stays, and 10000 is cut to 5000.
	limitTimes(dataService, (maxTimeMS = 60_000) => Math.min(maxTimeMS, 5000));
	const ns = 'shop.orders';
	await dataService.find(ns, {});
	await dataService.find(ns, {}, { maxTimeMS: 100 });
	await dataService.sample(ns);
	await dataService.explainFind(ns, {}, { maxTimeMS: 10_000 });
	await dataService.aggregate(ns, [{ $count: 'count' }]);
	// `$merge` makes this a write, so its arguments pass unchanged and undefined is noted.
	await dataService.aggregate(ns, [{ $merge: 'copy' }]);
	expect(limits).toEqual([5000, 100, 5000, 5000, 5000, undefined]);
});
