/*
 * Shows what tests may rely on in the fake data service: answers that follow changes to its
 * databases, and calls that stay pending until the test settles them. A held call can be released,
 * failed or aborted, in whatever order the test needs.
 */
import { expect, test } from 'vitest';
import { FakeDataService } from './index';

test('the fake answers from its databases as they are at the moment', async () => {
	const dataService = new FakeDataService({
		shop: { orders: { documents: [{ _id: 1 }, { _id: 2 }] }, recent: { type: 'view', view_on: 'orders' } },
	});
	expect(await dataService.find('shop.orders', { _id: 2 })).toEqual([{ _id: 2 }]);
	dataService.databases.logs = { 'system.profile': {} };
	expect(await dataService.listDatabases()).toMatchObject([{ _id: 'shop', document_count: 2 }, { _id: 'logs' }]);
	expect(await dataService.listCollections('logs')).toMatchObject([{ _id: 'logs.system.profile', special: true }]);
	expect(await dataService.collectionInfo('shop', 'recent')).toMatchObject({ type: 'view', view_on: 'orders' });
	await expect(dataService.find('shop.orders', { _id: { $gt: 1 } })).rejects.toThrow('operators');
	// An operation without an answer rejects and names the one to set, instead of resolving to
	// nothing.
	await expect(dataService.top()).rejects.toThrow('set answers.top');
});

test('calls that are held back settle when and how the test says', async () => {
	const dataService = new FakeDataService({ shop: {} });
	// Each hold catches one call, in the order of the calls: the third belongs to "shop.c".
	const [first, second, third] = [1, 2, 3].map(() => dataService.hold('find'));
	const settled: string[] = [];
	const cancel = new AbortController();
	const calls = [
		dataService.find('shop.a', {}).then(() => settled.push('first')),
		dataService.find('shop.b', {}).catch(error => settled.push(error.message)),
		dataService.find('shop.c', {}, {}, { abortSignal: cancel.signal }).catch(error => settled.push(error.name)),
	];
	expect(await third.called).toEqual(['shop.c', {}, {}, { abortSignal: cancel.signal }]);
	// Aborting settles the held call by itself, without `release` or `fail`.
	cancel.abort();
	await calls[2];
	second.fail(new Error('second'));
	await calls[1];
	first.release();
	await calls[0];
	expect(settled).toEqual(['AbortError', 'second', 'first']);

	const disconnect = dataService.hold('disconnect');
	// Awaiting this at once would hang, as it settles only after the release below. Until then the
	// service still counts as connected.
	const end = dataService.disconnect();
	expect(dataService.isConnected()).toBe(true);
	disconnect.release();
	await end;
	await expect(dataService.find('shop.a', {})).rejects.toThrow('not yet initialized');
});
