/*
 * Pins down how the statistics of several shards are merged and how their distribution is
 * displayed. Small shard records go through the merge, which hands back a function that builds the
 * final record, or straight to the description of the distribution. The weights differ between
 * shards, so a plain mean in place of a weighted one would fail.
 */
import { Long } from '@gannet/bson';
import { expect, test } from 'vitest';
import { mergeStatistics } from './collection-statistics';
import { describeDistribution } from './shard-distribution';

test('what the shards say of a collection becomes one record, with means by their weights', () => {
	const shared = { ns: 'a.b', ok: 1, scaleFactor: 1 };
	// One size is a Long, which has to be coerced before it is summed, and "other" belongs to no
	// known group, so it must be missing from the result.
	const documents = [
		{
			shard: 'one',
			storageStats: {
				...shared,
				size: Long.fromNumber(1000),
				count: 10,
				avgObjSize: 100,
				numOrphanDocs: 1,
				storageSize: 4096,
				capped: true,
				maxSize: 2048,
				nindexes: 2,
				indexSizes: { _id_: 512 },
				wiredTiger: { uri: 1 },
				other: 1,
			},
		},
		{
			shard: 'two',
			storageStats: {
				...shared,
				size: 6000,
				count: 30,
				avgObjSize: 200,
				numOrphanDocs: 0,
				storageSize: 4096,
				capped: true,
				maxSize: 1024,
				nindexes: 3,
				indexSizes: { _id_: 512, a_1: 256 },
				wiredTiger: { uri: 2 },
			},
		},
	];
	const { shards, ...merged } = mergeStatistics(documents, 1024).describe({ ns: 'a.b', sharded: true });
	// Comparing entries as a list fixes the order of the fields too. The mean is (10 * 100 + 30 *
	// 200) / 40 = 175 bytes, unscaled; maxSize is the larger one, 2048 / 1024 = 2.
	expect(Object.entries(merged)).toEqual([
		['ok', 1],
		['capped', true],
		['wiredTiger', { uri: 1 }],
		['sharded', true],
		['size', 7000 / 1024],
		['count', 40],
		['numOrphanDocs', 1],
		['storageSize', 8],
		['indexSizes', { _id_: 1, a_1: 0.25 }],
		['avgObjSize', 175],
		['maxSize', 2],
		['ns', 'a.b'],
		['nindexes', 3],
		['scaleFactor', 1024],
	]);
	expect(shards).toMatchObject({ one: { size: 1000 / 1024, count: 10 }, two: { indexSizes: { a_1: 0.25 } } });
});

test('a time series has numbers of its own', () => {
	const partOf = (bucketCount: number, avgBucketSize: number) => ({
		storageStats: { timeseries: { bucketsNs: 'a.system.buckets.b', bucketCount, avgBucketSize, numCommits: 5 } },
	});
	const { bucketsNs, describe } = mergeStatistics([partOf(1, 100), partOf(3, 200)], 1);
	expect(bucketsNs).toBe('a.system.buckets.b');
	// Buckets weigh their mean: (1 * 100 + 3 * 200) / 4 = 175. Without a document count avgObjSize
	// is 0, not NaN.
	expect(describe({ ns: 'a.b', sharded: false })).toEqual({
		ok: 1,
		sharded: false,
		timeseries: { bucketCount: 4, numCommits: 10, avgBucketSize: 175, bucketsNs },
		indexSizes: {},
		avgObjSize: 0,
		ns: 'a.b',
		nindexes: 0,
	});
});

test('how documents are spread over shards is shown in whole units and cut shares', () => {
	const partOf = (id: string, host: string | null, chunks: number, size: number, count: number) => ({
		id,
		host,
		chunks,
		storageStats: { size, count, avgObjSize: 512 },
	});
	// 1536 bytes show as 1KiB, yet shares come from the bytes: 1536 / 2048 = 75 %. A shard without
	// chunks gets 0 per chunk.
	expect(describeDistribution([partOf('one', 'a:1', 1, 1536, 3), partOf('two', null, 0, 512, 1)])).toEqual({
		'Shard one at a:1': {
			data: '1KiB',
			docs: 3,
			chunks: 1,
			'estimated data per chunk': '1KiB',
			'estimated docs per chunk': 3,
		},
		'Shard two at null': {
			data: '512B',
			docs: 1,
			chunks: 0,
			'estimated data per chunk': '0B',
			'estimated docs per chunk': 0,
		},
		Totals: {
			data: '2KiB',
			docs: 4,
			chunks: 1,
			'Shard one': ['75 % data', '75 % docs in cluster', '512B avg obj size on shard'],
			'Shard two': ['25 % data', '25 % docs in cluster', '512B avg obj size on shard'],
		},
	});
});
