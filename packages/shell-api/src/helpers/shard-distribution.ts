import type { Document } from '@gannet/bson';
import { coerceToNumber, dataFormat } from './sharding';

/** One shard's part of a collection. */
interface ShardPart {
	id: string;
	/** Nothing for a shard that the cluster doesn't list. */
	host: string | null;
	chunks: number;
	storageStats: Document;
}

const perChunk = (value: number, chunks: number) => (chunks ? value / chunks : 0);
/** Two decimals, cut and not rounded. */
const percentOf = (part: number, total: number) => (total ? Math.trunc((part / total) * 10_000) / 100 : 0);

/** How the documents of a collection are spread over the shards, as users get to see it. */
export function describeDistribution(parts: ShardPart[]): Document {
	const measured = parts.map(({ id, host, chunks, storageStats }) => {
		const { size, numOrphanDocs = 0, avgObjSize = 0, count } = storageStats;
		const data = coerceToNumber(size) - coerceToNumber(numOrphanDocs) * coerceToNumber(avgObjSize);
		return { id, host, chunks, data, docs: coerceToNumber(count), avgObjSize: coerceToNumber(avgObjSize) };
	});
	const total = (name: 'data' | 'docs' | 'chunks') => measured.reduce((sum, part) => sum + part[name], 0);
	const totals = { data: total('data'), docs: total('docs'), chunks: total('chunks') };

	const shards = measured.map(({ id, host, data, docs, chunks }) => [
		`Shard ${id} at ${host}`,
		{
			data: dataFormat(data),
			docs,
			chunks,
			'estimated data per chunk': dataFormat(perChunk(data, chunks)),
			'estimated docs per chunk': Math.trunc(perChunk(docs, chunks)),
		},
	]);
	const shares = measured.map(({ id, data, docs, avgObjSize }) => [
		`Shard ${id}`,
		[
			`${percentOf(data, totals.data)} % data`,
			`${percentOf(docs, totals.docs)} % docs in cluster`,
			`${dataFormat(avgObjSize)} avg obj size on shard`,
		],
	]);
	return {
		...Object.fromEntries(shards),
		Totals: { ...totals, data: dataFormat(totals.data), ...Object.fromEntries(shares) },
	};
}
