/*
 * Compares `parseSchema` with a bare recursive walk over the same documents, so that the cost of
 * the analysis is seen relative to that of merely reaching every value.
 */
import { type Document, deserialize, Int32, Long, ObjectId, serialize } from '@gannet/bson';
import { type Benchmark, compare } from '@gannet/gannet-bench';
import { parseSchema } from '.';

/** 200 fields at four levels, with the kinds of value that most documents hold. */
const makeDocument = (seed: number): Document => {
	const group = (index: number) => ({
		name: `name ${seed % 97} ${index}`,
		count: new Int32(seed % (index + 2)),
		total: seed * 1.07,
		at: new Date(1.7e12 + seed * 60_000),
		address: { city: `city ${seed % 50}`, zip: new Long(10_000 + (seed % 500)), open: seed % 3 === 0 },
		tags: ['new', `tag ${seed % 7}`],
		lines: [{ sku: `SKU-${seed}`, price: (seed % 500) + 0.99, note: null }],
	});
	// Each group brings 13 fields: 7 of its own, 3 in `address` and 3 in `lines`. With 14 groups
	// that is 182, and the 18 at the top make 200.
	return {
		_id: new ObjectId(seed),
		...Object.fromEntries(Array.from({ length: 14 }, (_, index) => [`group${index}`, group(index)])),
		last: seed,
		lastButOne: 1,
		lastButTwo: 'two',
	};
};
/**
 * Built once on loading, so neither making the documents nor their trip through BSON falls within
 * `run`.
 */
const documents = Array.from({ length: 1000 }, (_, seed) =>
	deserialize(serialize(makeDocument(seed)), { promoteValues: false }),
);

function countValues(value: unknown): number {
	if (Array.isArray(value)) return value.reduce((sum, element) => sum + countValues(element), 1);
	// BSON values and dates count as one value each; without this the walk would go on into their
	// inner properties.
	if (typeof value !== 'object' || value === null || '_bsontype' in value || value instanceof Date) return 1;
	return Object.values(value).reduce((sum, field) => sum + countValues(field), 1);
}

export default [
	{
		name: '1,000 sampled documents of 200 fields analysed',
		against: 'a plain walk over them',
		aim: 20,
		run: () =>
			compare(
				() => parseSchema(documents),
				() => documents.map(countValues),
			),
	},
] satisfies Benchmark[];
