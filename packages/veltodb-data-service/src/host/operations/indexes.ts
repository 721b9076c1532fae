/*
 * Lists a collection's indexes with their usage and size, and creates and drops ordinary and
 * search indexes. The listing joins three parallel reads by index name: the descriptions, which
 * have to succeed, and two statistics pipelines, which count as empty when the server refuses
 * them. `describeIndex` then derives type, cardinality and properties from the key and the
 * remaining fields of a description.
 */
import { type Document, deserialize, deserializeToMap } from '@gannet/bson';
import type { IndexDefinition, IndexProperty, IndexType, SearchIndex } from '@gannet/data-service-types';
import type { CreateIndexesOptions, IndexDirection, ListIndexesOptions } from '@gannet/driver/host';
import { type OperationTable, withResult } from '../operation';
import { readListing } from '../read-listing';
import { isRefusal } from './instance';

const usagePipeline = [
	{ $indexStats: {} },
	// The numbers of all shards are added: each counts for itself.
	{
		$group: {
			_id: '$name',
			usageHost: { $first: '$host' },
			usageCount: { $sum: '$accesses.ops' },
			usageSince: { $min: '$accesses.since' },
		},
	},
];
/**
 * The sizes arrive as one object keyed by index name. It is taken apart into one document per
 * index, so that the sizes of the same index on several shards can be added.
 */
const sizePipeline = [
	{ $collStats: { storageStats: {} } },
	{ $project: { indexSizes: { $objectToArray: '$storageStats.indexSizes' } } },
	{ $unwind: '$indexSizes' },
	{ $group: { _id: '$indexSizes.k', size: { $sum: { $toDouble: '$indexSizes.v' } } } },
];

export const indexes = {
	indexes: {
		logId: 1_001_000_047,
		async run(service, ns, options) {
			const collection = service.collection(ns);
			const readStatistics = (pipeline: Document[]) =>
				readListing(collection.aggregate(pipeline, { raw: true }), deserialize).catch(nothingIfRefused);
			const [descriptions, usages, sizes] = await Promise.all([
				readListing(collection.listIndexes({ ...(options as ListIndexesOptions), raw: true }), readDescription),
				readStatistics(usagePipeline),
				readStatistics(sizePipeline),
			]);
			const usageByName = new Map(usages.map(({ _id, ...usage }) => [_id, usage]));
			const sizeByName = new Map(sizes.map(({ _id, size }) => [_id, size]));
			// Without sizes this is `-Infinity`, but then `describeSize` gets `undefined` for each
			// index and never divides by it.
			const largest = Math.max(...sizeByName.values());
			return descriptions.map(description => {
				const { name } = description;
				return {
					...describeIndex(ns, description, usageByName.get(name)),
					...describeSize(sizeByName.get(name), largest),
				};
			});
		},
	},
	createIndex: {
		logId: 1_001_000_037,
		describe: withResult((ns, spec, options) => ({ ns, spec, options })),
		// The map keeps the fields in the order of the given pairs, even when a name looks like a
		// number.
		run: async (service, ns, spec, options) =>
			service.collection(ns).createIndex(new Map<string, IndexDirection>(spec), options as CreateIndexesOptions),
	},
	dropIndex: {
		logId: 1_001_000_182,
		describe: withResult((ns, name) => ({ ns, name })),
		run: async (service, ns, name) => service.collection(ns).dropIndex(name),
	},

	isListSearchIndexesSupported: {
		logId: 1_001_000_237,
		// Any failure counts as unsupported, not only a refusal, so this call doesn't reject when
		// the listing does.
		run: async (service, ns) =>
			service.getSearchIndexes(ns).then(
				() => true,
				() => false,
			),
	},
	getSearchIndexes: {
		logId: 1_001_000_238,
		run: async (service, ns) =>
			readListing(
				service.collection(ns).listSearchIndexes(undefined, { raw: true }),
				bytes => deserialize(bytes) as SearchIndex,
			),
	},
	createSearchIndex: {
		logId: 1_001_000_239,
		run: async (service, ns, description) => service.collection(ns).createSearchIndex(description),
	},
	updateSearchIndex: {
		logId: 1_001_000_240,
		run: async (service, ns, name, definition) => service.collection(ns).updateSearchIndex(name, definition),
	},
	dropSearchIndex: {
		logId: 1_001_000_241,
		run: async (service, ns, name) => service.collection(ns).dropSearchIndex(name),
	},
} satisfies Partial<OperationTable>;

/**
 * The largest index stands at 100: sizes of 50 and 200 give 25 and 100. A size of 0 stays 0, where
 * dividing could mean 0 / 0 and give `NaN`. An unknown size leaves both fields out.
 */
const describeSize = (size: number | undefined, largest: number) =>
	size === undefined ? {} : { size, relativeSize: size && (size / largest) * 100 };

/** Services that emulate VeltoDB lack these stages, and say so in words of their own. */
function nothingIfRefused(error: Error): Document[] {
	if (isRefusal(error) || /unrecognized pipeline stage name|not supported/i.test(error.message)) return [];
	throw error;
}

/** Reads an index with its key as a map: a record would lose the order of fields that are named like numbers. */
function readDescription(bytes: Uint8Array): IndexDescription {
	const { name, ...description } = deserialize(bytes);
	return { ...description, name, key: deserializeToMap(bytes).get('key') as Map<string, unknown> };
}

interface IndexDescription extends Document {
	name: string;
	key: ReadonlyMap<string, unknown>;
}

/**
 * The description's own `ns` is taken out so that it doesn't end up in `extra`; the argument is
 * used instead. An index without statistics gets an empty host, an undefined count and the epoch
 * as its start.
 */
export function describeIndex(
	ns: string,
	{ ns: _, name, key: keyMap, v: version, ...extra }: IndexDescription,
	{ usageHost = '', usageCount, usageSince = new Date(0) }: Document = {},
): IndexDefinition {
	const key: Document = Object.fromEntries(keyMap);
	// Built from the map, not from the record above: for the fields `b`, `1` the record would put
	// `1` first, while this list keeps `b` before it.
	const fields = Array.from(keyMap, ([field, value]) => ({ field, value }));
	const type = getIndexType(key, extra);
	// A text index has the key fields `_fts` and `_ftsx` however many fields it covers, so the
	// weights are counted instead. With weights for `a` alone it is single, with weights for `a`
	// and `b` compound. A further key field makes three and is compound, too.
	const isTextOfOneField = type === 'text' && fields.length === 2 && Object.keys(extra.weights ?? {}).length === 1;
	return {
		ns,
		name,
		key,
		version,
		fields,
		extra,
		usageHost,
		usageCount,
		usageSince,
		type,
		cardinality: fields.length === 1 || isTextOfOneField ? 'single' : 'compound',
		properties: getProperties(name, extra),
	};
}

function getIndexType(key: Document, extra: Document): IndexType {
	const values = Object.values(key);
	// The first match wins, so the order of these checks decides for mixed keys: `{ a: '2d', b:
	// 'hashed' }` is geospatial. Clustered comes last and is told from regular by its flag alone.
	if (extra['2dsphereIndexVersion'] || values.includes('2d') || values.includes('geoHaystack')) return 'geospatial';
	if (values.includes('hashed')) return 'hashed';
	if (extra.textIndexVersion) return 'text';
	if (values.includes('columnstore')) return 'columnstore';
	if (Object.keys(key).some(name => name === '$**' || name.includes('.$**'))) return 'wildcard';
	return extra.clustered ? 'clustered' : 'regular';
}

function getProperties(name: string, extra: Document): IndexProperty[] {
	// The order of these entries is the order of the result, and the record type demands one for
	// each property. The index `_id_` counts as unique even where its description doesn't say so.
	// An expiry of 0 seconds is still a `ttl`, while a missing one becomes `NaN`, which fails the
	// comparison.
	const applies: Record<IndexProperty, boolean> = {
		unique: name === '_id_' || Boolean(extra.unique),
		sparse: Boolean(extra.sparse),
		partial: Boolean(extra.partialFilterExpression),
		ttl: Number(extra.expireAfterSeconds) > -1,
		collation: Boolean(extra.collation),
	};
	return (Object.keys(applies) as IndexProperty[]).filter(property => applies[property]);
}
