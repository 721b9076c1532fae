/*
 * Reports the size, latency and shard placement of a collection, and runs the commands that
 * analyse its shard key and metadata. Most figures come from the `$collStats` stage, which yields
 * one document per shard; these are then merged, summed or described shard by shard. Whether and
 * how a collection is sharded is looked up in the `config` database, where a time series is listed
 * under the namespace of its buckets. `stats` does the most: it checks its options, gathers and
 * scales the figures, and finally trims the index details.
 */
import type { Document } from '@gannet/bson';
import { ShellApiErrors, VeltoshInvalidInputError } from '@gannet/shell-errors';
import type { AggregationCursor, RunCommandCursor } from '../cursors';
import { assertArgsDefinedType } from '../helpers/arguments';
import { mergeStatistics } from '../helpers/collection-statistics';
import { toNumber } from '../helpers/driver-options';
import { commandFailed, hasCodeName, invalidArgument } from '../helpers/errors';
import { describeDistribution } from '../helpers/shard-distribution';
import {
	buildConfigChunksCollectionMatch,
	coerceToNumber,
	onlyShardedCollectionsInConfigFilter,
} from '../helpers/sharding';
import { CommandResult } from '../results';
import { CollectionAdministration } from './collection-administration';

/**
 * Key and name are two ways to pick one index, so at most one may be given. Falsy values count as
 * not given and skip the type checks.
 */
function checkStatisticsOptions({ indexDetailsKey, indexDetailsName }: Document): void {
	if (indexDetailsKey && indexDetailsName) {
		throw invalidArgument('Cannot filter indexDetails on both indexDetailsKey and indexDetailsName');
	}
	if (indexDetailsKey && typeof indexDetailsKey !== 'object') {
		throw invalidArgument(`Expected options.indexDetailsKey to be a document, got ${typeof indexDetailsKey}`);
	}
	if (indexDetailsName && typeof indexDetailsName !== 'string') {
		throw invalidArgument(`Expected options.indexDetailsName to be a string, got ${typeof indexDetailsName}`);
	}
}

/** Leaves the details of one index, of all when none is named, or none. */
function filterIndexDetails(statistics: Document, isWanted: boolean, index: string | undefined): void {
	// Changes the statistics in place, so `stats` can run it over the total and over every shard
	// without collecting results.
	if (!statistics.indexDetails) return;
	if (!isWanted) delete statistics.indexDetails;
	else if (index !== undefined) {
		// A shard may lack the named index. It then shows empty details, not those of other
		// indexes.
		const details = statistics.indexDetails[index];
		statistics.indexDetails = details === undefined ? {} : { [index]: details };
	}
}

/** The stage was refused although the collection may well have statistics. */
const mayHaveStatistics = (error: unknown) =>
	hasCodeName(error, 'StaleConfig') ||
	hasCodeName(error, 'FailedToParse') ||
	Number((error as { code?: unknown }).code) === 13388;

/** Tells how large a collection is, and where its documents lie. */
export abstract class CollectionStatistics extends CollectionAdministration {
	async _aggregateToArray(pipeline: Document[]): Promise<Document[]> {
		// The cast relies on the pipeline being run without options, so no explanation is asked
		// for that would come back as a document.
		return ((await this.aggregate(pipeline)) as AggregationCursor).toArray();
	}

	async stats(given: number | Document = {}): Promise<Document> {
		// `stats(1024)` is short for `stats({ scale: 1024 })`. An object is copied first, because
		// the defaults below are written into it and the caller's own must not change.
		const scale = toNumber(given);
		const options: Document = scale === undefined ? { ...(given as Document) } : { scale };
		checkStatisticsOptions(options);
		// `||=` replaces a 0 as well as a missing value, so the figures aren't divided by zero.
		options.scale ||= 1;
		options.indexDetails ||= false;
		this._emitCollectionApiCall('stats', { options });
		const statistics = await this._getAggregatedCollStats(options.scale);
		const index = options.indexDetailsName || (await this._findIndexName(options.indexDetailsKey));
		for (const part of [statistics, ...Object.values<Document>(statistics.shards ?? {})]) {
			filterIndexDetails(part, options.indexDetails, index);
		}
		return statistics;
	}

	async _findIndexName(key: Document | undefined): Promise<string | undefined> {
		if (!key) return undefined;
		const indexes = await this._provider.getIndexes(...this._ns, await this._database._baseOptions());
		// Comparing the JSON text makes the order of fields count, as it does for compound
		// indexes: `{ a: 1, b: 1 }` doesn't find `{ b: 1, a: 1 }`. If several indexes share the
		// key, the last one is taken.
		return indexes.findLast(index => JSON.stringify(index.key) === JSON.stringify(key))?.name;
	}

	async _getAggregatedCollStats(scale: number): Promise<Document> {
		try {
			// Asked for in bytes whatever scale the user wants, since the scale is applied later,
			// when the documents of all shards are merged.
			const documents = await this._aggregateToArray([{ $collStats: { storageStats: { scale: 1 } } }]);
			if (!documents.length) throw commandFailed(`Error running $collStats aggregation stage on ${this._fullName}`);
			// The `await` keeps a failure inside this `try`, so that the fallback below can deal
			// with it.
			return await this._aggregateAndScaleCollStats(documents, scale);
		} catch (error) {
			if (!mayHaveStatistics(error)) throw error;
			try {
				// The older command can still answer where the stage was refused. If it fails,
				// too, the first error is thrown, as that one tells why the usual way didn't work.
				return await this._database._runReadCommand({ collStats: this._name, scale });
			} catch {
				throw error;
			}
		}
	}

	async _aggregateAndScaleCollStats(documents: Document[], scale: number): Promise<Document> {
		const { bucketsNs, describe } = mergeStatistics(documents, scale);
		let sharded: boolean;
		try {
			// For a time series the cluster lists the buckets, so their namespace is looked up
			// when there is one.
			sharded = (await this._findShardedCollection(bucketsNs ?? this._fullName)) !== null;
		} catch {
			// Two documents mean two shards. A sharded collection that lies on a single shard
			// gives one document and is described as not sharded in this case.
			sharded = documents.length > 1; // not everybody may read what the cluster knows
		}
		return describe({ ns: this._fullName, sharded });
	}

	/** What a cluster knows of a collection that it has sharded. */
	async _findShardedCollection(namespace: string): Promise<Document | null> {
		const collections = this._velto.getDB('config').getCollection('collections');
		return collections.findOne({ _id: namespace, ...onlyShardedCollectionsInConfigFilter });
	}

	async dataSize(): Promise<number> {
		return this._sum('dataSize', 'size');
	}

	async storageSize(): Promise<number> {
		return this._sum('storageSize', 'storageSize');
	}

	async totalIndexSize(...args: unknown[]): Promise<number> {
		// `_sum` emits the event for this path, so the one below is only for the call that is
		// refused.
		if (!args.length) return this._sum('totalIndexSize', 'totalIndexSize');
		this._emitCollectionApiCall('totalIndexSize');
		throw invalidArgument('"totalIndexSize" takes no argument. Use db.collection.stats to get detailed information.');
	}

	async totalSize(): Promise<number> {
		return this._sum('totalSize', 'totalSize');
	}

	/** In bytes, over all shards. */
	async _sum(method: string, field: string): Promise<number> {
		this._emitCollectionApiCall(method);
		// Grouping by null adds up all shards in one document: sizes of 100 and 250 give 350. No
		// document at all is an error and not a size of 0.
		const [result] = await this._aggregateToArray([
			{ $collStats: { storageStats: {} } },
			{ $group: { _id: null, value: { $sum: `$storageStats.${field}` } } },
		]);
		if (result) return coerceToNumber(result.value);
		throw commandFailed(`Error running $collStats aggregation stage on ${this._fullName}`);
	}

	async latencyStats(options: Document = {}): Promise<Document[]> {
		this._emitCollectionApiCall('latencyStats', { options });
		return this._aggregateToArray([{ $collStats: { latencyStats: options } }]);
	}

	async getShardVersion(): Promise<Document> {
		this._emitCollectionApiCall('getShardVersion');
		return this._database._runAdminReadCommand({ getShardVersion: this._fullName });
	}

	async getShardDistribution(): Promise<CommandResult> {
		this._emitCollectionApiCall('getShardDistribution');
		const documents = await this._aggregateToArray([{ $collStats: { storageStats: {} } }]);
		// Has to come before the chunks are counted: it supplies the condition that finds them,
		// and it throws when the collection isn't sharded.
		const chunksMatch = buildConfigChunksCollectionMatch(await this._getShardedCollectionInfo(documents));
		const config = this._velto.getDB('config');
		// The shards are looked up side by side, each with its host and its chunks at once.
		// `Promise.all` keeps the order of the documents, and a shard without an entry gets a null
		// host.
		const parts = documents.map(async ({ shard, storageStats }) => {
			const [entry, chunks] = await Promise.all([
				config.getCollection('shards').findOne({ _id: shard }),
				config.getCollection('chunks').countDocuments({ ...chunksMatch, shard }),
			]);
			return { id: shard, host: entry?.host ?? null, chunks, storageStats };
		});
		return new CommandResult('StatsResult', describeDistribution(await Promise.all(parts)));
	}

	async _getShardedCollectionInfo(documents: Document[]): Promise<Document> {
		const info = await this._findShardedCollection(this._fullName);
		if (info) return info;
		// Not being listed has two meanings: the collection isn't sharded, or it is a time series
		// listed under its buckets. Only statistics with a `timeseries` part lead to the second
		// lookup.
		const timeSeries = documents.find(({ storageStats }) => storageStats?.timeseries);
		if (!timeSeries) {
			throw new VeltoshInvalidInputError(
				`Collection ${this._name} is not sharded`,
				ShellApiErrors.NotConnectedToShardedCluster,
			);
		}
		const { bucketsNs } = timeSeries.storageStats.timeseries;
		const bucketsInfo = await this._findShardedCollection(bucketsNs);
		if (bucketsInfo) return bucketsInfo;
		throw commandFailed(`Error finding collection information for ${bucketsNs}`);
	}

	async getShardLocation(): Promise<Document> {
		this._emitCollectionApiCall('getShardLocation');
		const cursor = await this._database.aggregate([
			{ $listClusterCatalog: { shards: true } },
			{ $match: { ns: this._fullName } },
			{ $project: { _id: 0, shards: 1, sharded: 1 } },
		]);
		const [location] = await (cursor as AggregationCursor).toArray();
		if (!location) throw commandFailed(`Error finding location information for ${this._fullName}`);
		const { shards, sharded } = location;
		return { shards, sharded };
	}

	async analyzeShardKey(key: Document, options: Document = {}): Promise<Document> {
		assertArgsDefinedType([key], [true], 'Collection.analyzeShardKey');
		this._emitCollectionApiCall('analyzeShardKey', { key });
		// The command's name must stay the first key, because the server takes the first field for
		// the command. Options are spread last and can replace `key`.
		return this._database._runAdminReadCommand({ analyzeShardKey: this._fullName, key, ...options });
	}

	async configureQueryAnalyzer(options: Document): Promise<Document> {
		this._emitCollectionApiCall('configureQueryAnalyzer', options);
		return this._database._runAdminCommand({ configureQueryAnalyzer: this._fullName, ...options });
	}

	async checkMetadataConsistency(options: Document = {}): Promise<RunCommandCursor> {
		this._emitCollectionApiCall('checkMetadataConsistency', { options });
		// Runs on the collection's own database, so the short name is enough; the commands sent to
		// the admin database above need the full one.
		return this._database._runCursorCommand({ checkMetadataConsistency: this._name, ...options });
	}
}
