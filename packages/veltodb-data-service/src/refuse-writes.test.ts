/*
 * Switches a wrapped fake data service to read-only halfway and checks that the same writes which
 * passed before are refused, while reading goes on.
 */
import { FakeDataService } from '@gannet/data-service-types';
import { expect, test } from 'vitest';
import { readOnlyMessage, refuseWrites } from './refuse-writes';

test('from the moment on at which the user wants only to read, nothing is written', async () => {
	const dataService = new FakeDataService({ shop: { orders: { documents: [{ _id: 1 }] } } });
	const { answers } = dataService;
	answers.insertOne = async () => ({ acknowledged: true, insertedId: 2 });
	answers.aggregate = async () => [{ _id: 1 }];
	// The wrapper asks for this at each call, so changing it later works without wrapping again.
	let isReadOnly = false;
	refuseWrites(dataService, () => isReadOnly);
	const insert = () => dataService.insertOne('shop.orders', {});
	const run = (stage: object) => dataService.aggregate('shop.orders', [{ $match: {} }, stage]);
	expect(await insert()).toMatchObject({ insertedId: 2 });
	await run({ $out: 'copy' });
	isReadOnly = true;
	const kill = () => dataService.killOp(5);
	for (const write of [insert, kill, () => run({ $out: 'copy' }), () => run({ $merge: 'copy' })]) {
		await expect(write()).rejects.toThrow(readOnlyMessage);
	}
	// An aggregation is judged by its stages: without `$out` or `$merge` this one still runs.
	expect(await run({ $limit: 1 })).toEqual([{ _id: 1 }]);
});
