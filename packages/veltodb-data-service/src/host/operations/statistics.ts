/*
 * Reads the storage figures of a database with the `dbStats` command and those of a collection
 * with a `$collStats` aggregation, and reshapes both into records for the caller. The pipeline
 * already folds the documents of all shards into one summary, so `run` has a single document to
 * map. Views and collections that don't exist give a record without figures instead of a failed
 * call.
 */
import type { Document } from '@gannet/bson';
import { type OperationTable, withResult } from '../operation';
import { runCommand } from '../run-command';
import { listingReadPreference, toCount, toDatabaseStats } from './listings';

/** A sharded collection has one document of statistics for each shard. */
const sumOverShards = [
	{ $collStats: { storageStats: {} } },
	{
		$group: {
			_id: null,
			capped: { $first: '$storageStats.capped' },
			count: { $sum: '$storageStats.count' },
			size: { $sum: { $toDouble: '$storageStats.size' } },
			storageSize: { $sum: { $toDouble: '$storageStats.storageSize' } },
			totalIndexSize: { $sum: { $toDouble: '$storageStats.totalIndexSize' } },
			freeStorageSize: { $sum: { $toDouble: '$storageStats.freeStorageSize' } },
			unscaledCollSize: {
				$sum: { $multiply: [{ $toDouble: '$storageStats.avgObjSize' }, { $toDouble: '$storageStats.count' }] },
			},
			nindexes: { $max: '$storageStats.nindexes' },
		},
	},
	{
		$addFields: {
			avgObjSize: { $cond: [{ $ne: ['$count', 0] }, { $divide: ['$unscaledCollSize', '$count'] }, 0] },
		},
	},
];

export const statistics = {
	databaseStats: {
		logId: 1_001_000_057,
		async run(service, database) {
			// `runCommand` spreads these after its own default, so a `readPreference` in them wins
			// over `primaryPreferred`.
			const options = { enableUtf8Validation: false, ...listingReadPreference(service) };
			return toDatabaseStats(database, await runCommand(service.client.db(database), { dbStats: 1 }, options));
		},
	},
	collectionStats: {
		logId: 1_001_000_178,
		describe: withResult((database, collection) => ({ ns: `${database}.${collection}` })),
		async run(service, database, name) {
			const ns = `${database}.${name}`;
			// Errors are told apart by the text of their message alone; whatever matches none of
			// these reasons is thrown on.
			const hasNoStatistics = ({ message }: Error) =>
				[
					'not valid for Data Lake',
					'is a view, not a collection',
					`Database [${database}] not found`,
					`Collection [${ns}] not found`,
				].some(reason => message.includes(reason));

			// The average is weighted by count: shards with 10 documents of 100 bytes and 30 of
			// 200 give 7000 / 40 = 175, not 150.
			const stats = await service
				.collection(ns)
				.aggregate(sumOverShards, { enableUtf8Validation: false })
				.toArray()
				.then(([summary]) => {
					// Grouping no documents yields no summary. This error passes through the
					// `catch` below, which throws it on.
					if (!summary) throw new Error(`Error running $collStats aggregation stage on ${ns}`);
					return summary;
				})
				.catch((error): Document => {
					if (!hasNoStatistics(error)) throw error;
					return {};
				});
			return {
				ns,
				name,
				database,
				is_capped: stats.capped,
				document_count: toCount(stats.count),
				document_size: stats.size,
				avg_document_size: toCount(stats.avgObjSize),
				storage_size: toCount(stats.storageSize),
				free_storage_size: toCount(stats.freeStorageSize),
				index_count: toCount(stats.nindexes),
				index_size: toCount(stats.totalIndexSize),
			};
		},
	},
} satisfies Partial<OperationTable>;
