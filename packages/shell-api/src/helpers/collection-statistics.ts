import type { Document } from '@gannet/bson';
import { coerceToNumber, scaleIndividualShardStatistics } from './sharding';

/** Of these the first shard's value stands for all. */
const keptFirst: ReadonlySet<string> = new Set([
	'userFlags',
	'capped',
	'max',
	'paddingFactorNote',
	'indexDetails',
	'wiredTiger',
]);
const counts = ['count', 'numOrphanDocs'];
const sizes = ['size', 'storageSize', 'totalIndexSize', 'totalSize'];
const summed: ReadonlySet<string> = new Set([...counts, ...sizes]);

/** A weighted mean of which the server gives the parts. */
const mean = (weightedSum: number, count = 0) => (count > 0 ? weightedSum / count : 0);

const scaleAll = (record: Record<string, number>, scale: number, isScaled = (_: string) => true) =>
	Object.fromEntries(Object.entries(record).map(([name, value]) => [name, isScaled(name) ? value / scale : value]));

/** The numbers of a time series, summed, and the collection that holds its documents. */
class TimeSeriesStatistics {
	bucketsNs?: string;
	readonly #sums: Record<string, number> = {};
	#bucketBytes = 0;

	add(statistics: Document): void {
		for (const [name, value] of Object.entries(statistics)) {
			if (typeof value === 'string') this.bucketsNs ??= value;
			else if (name === 'avgBucketSize') {
				this.#bucketBytes += coerceToNumber(value) * coerceToNumber(statistics.bucketCount ?? 0);
			} else add(this.#sums, name, value);
		}
	}

	get merged(): Document | undefined {
		const { bucketsNs } = this;
		if (!bucketsNs || !Object.keys(this.#sums).length) return undefined;
		return { ...this.#sums, avgBucketSize: mean(this.#bucketBytes, this.#sums.bucketCount), bucketsNs };
	}
}

function add(sums: Record<string, number>, name: string, value: unknown): void {
	sums[name] = (sums[name] ?? 0) + coerceToNumber(value);
}

interface MergedStatistics {
	/** Where a cluster keeps the documents of a time series, which is what it shards. */
	bucketsNs?: string;
	/** The record that users get. */
	describe(details: { ns: string; sharded: boolean }): Document;
}

/** Makes one record of what each shard says of a collection. Sizes are in units of so many bytes, means are in bytes. */
export function mergeStatistics(documents: Document[], scale: number): MergedStatistics {
	const first: Document = {};
	const shards: Document = {};
	const sums: Record<string, number> = {};
	const indexSizes: Record<string, number> = {};
	const timeSeries = new TimeSeriesStatistics();
	let objectBytes = 0;
	let maxSize = 0;
	let nindexes = 0;

	for (const { shard, storageStats = {} } of documents) {
		for (const [name, value] of Object.entries<unknown>(storageStats)) {
			if (keptFirst.has(name)) first[name] ??= value;
			else if (summed.has(name)) add(sums, name, value);
			else if (name === 'avgObjSize') objectBytes += coerceToNumber(value) * coerceToNumber(storageStats.count ?? 0);
			else if (name === 'maxSize') maxSize = Math.max(maxSize, coerceToNumber(value));
			else if (name === 'nindexes') nindexes = Math.max(nindexes, coerceToNumber(value));
			else if (name === 'timeseries') timeSeries.add(value as Document);
			else if (name === 'indexSizes') {
				for (const [index, size] of Object.entries(value as Document)) add(indexSizes, index, size);
			}
		}
		if (shard) shards[shard] = scaleIndividualShardStatistics(storageStats, scale);
	}

	const { merged: timeseries } = timeSeries;
	return {
		bucketsNs: timeSeries.bucketsNs,
		describe: ({ ns, sharded }) => ({
			ok: 1,
			...first,
			...(documents[0]?.shard && { shards }),
			sharded,
			...scaleAll(sums, scale, name => sizes.includes(name)),
			...(timeseries && { timeseries }),
			indexSizes: scaleAll(indexSizes, scale),
			avgObjSize: mean(objectBytes, sums.count),
			...(first.capped && { maxSize: maxSize / scale }),
			ns,
			nindexes,
			...(documents[0]?.storageStats?.scaleFactor !== undefined && { scaleFactor: scale }),
		}),
	};
}
