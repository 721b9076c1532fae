/*
 * Measures how much the analysis of a schema adds to the decoding of the same documents. Both
 * sides of the comparison decode all 1,000 documents anew, so their difference is the analysis.
 */
import { type Document, deserialize, Int32, Long, ObjectId, serialize } from '@gannet/bson';
import { type Benchmark, compare } from '@gannet/gannet-bench';
import { analyzeDocuments } from '@gannet/veltodb-schema';

/** 300 fields, flat and nested. */
const makeDocument = (seed: number): Document => {
	// A group counts as 10 fields: itself, its six members and the three in `address`. With 29
	// groups, nine plain fields and `_id` that makes 300.
	const group = (index: number) => ({
		name: `name ${seed % 97} ${index}`,
		count: new Int32(seed % (index + 2)),
		total: seed * 1.07,
		at: new Date(1.7e12 + seed * 60_000),
		address: { city: `city ${seed % 50}`, zip: new Long(10_000 + (seed % 500)), open: seed % 3 === 0 },
		state: 'paid',
	});
	return {
		_id: new ObjectId(seed),
		...Object.fromEntries(Array.from({ length: 29 }, (_, index) => [`group${index}`, group(index)])),
		...Object.fromEntries(Array.from({ length: 9 }, (_, index) => [`plain${index}`, seed % (index + 2)])),
	};
};
/**
 * Serialized once, outside what is timed.
 */
const bytes = Array.from({ length: 1000 }, (_, seed) => serialize(makeDocument(seed)));
const decode = () => bytes.map(each => deserialize(each, { promoteValues: false }));

export default [
	{
		name: 'schema: 1,000 documents of 300 fields decoded and analysed',
		against: 'decoding them alone',
		aim: 8,
		run: () =>
			compare(
				() =>
					analyzeDocuments(decode(), {
						storedValuesLengthLimit: 100,
						countTexts: true,
						distinctFieldsAbortThreshold: 1000,
					}),
				decode,
			),
	},
] satisfies Benchmark[];
