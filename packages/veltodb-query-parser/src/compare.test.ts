/*
 * Runs tables of values through the comparisons that tell whether two values are equal, whether a
 * filter asks for a value and whether it covers a bucket. Typed numbers stand on either side,
 * because a filter may hold plain numbers where documents hold typed ones.
 */
import { Decimal128, Double, Int32, Long, ObjectId } from '@gannet/bson';
import { expect, test } from 'vitest';
import { bsonValuesEqual, matchesDistinctValue, valueInQueryRange } from './index';

const id = '5f0c1e2d3a4b5c6d7e8f9a0b';

test.each([
	[new ObjectId(id), new ObjectId(id), true],
	[new Long(5), 5, true],
	[new Long(5), '5', true],
	[new Long(5), null, false],
	[new Decimal128('1.0'), new Decimal128('1'), false],
	[new Int32(5), new Double(5), true],
	[new Int32(5), 5, true],
	[new Double(Number.NaN), Number.NaN, true],
	[new Int32(5), new Long(5), false],
	[5, new Long(5), true],
	[1.5, new Decimal128('1.5'), true],
	[5, new Int32(5), true],
	[5, 5, undefined],
	[{ a: 1 }, { a: 1 }, undefined],
])('bsonValuesEqual(%o, %o)', (first, second, equal) => {
	// The expected undefined is not the same as false: isEqualWith takes it as a sign to compare
	// the structure itself, while false would make equal records differ.
	expect(bsonValuesEqual(first, second)).toBe(equal);
});

test.each([
	[undefined, undefined, false],
	[{ $in: [1, 2] }, 2, true],
	[{ $in: [1, 2] }, 3, false],
	[{ $in: 5 }, 5, false],
	[{ $in: [5] }, new Int32(5), true],
	[{ a: [new Int32(1), new ObjectId(id)] }, { a: [new Double(1), new ObjectId(id)] }, true],
	[{ a: 1 }, { a: 1, b: 2 }, false],
	[new ObjectId(id), new ObjectId(id), true],
])('a filter for %o matches %o', (queryValue, value, matches) => {
	expect(matchesDistinctValue(queryValue, value)).toBe(matches);
});

test.each([
	[{ $gte: 10, $lt: 20 }, { value: 10, dx: 5 }, 'yes'],
	[{ $gte: 10, $lt: 20 }, { value: 15, dx: 10 }, 'partial'],
	[{ $gte: 10, $lt: 20 }, { value: 20, dx: 5 }, 'no'],
	[{ $gte: 10, $lt: 20 }, { value: 0, dx: 100 }, 'partial'],
	[{ $lt: 20 }, { value: 15, dx: 5 }, 'yes'],
	[{ $gte: 1_000_005, $lt: 1_000_010 }, { value: 1_000_000, dx: 5 }, 'no'],
	[{ $gte: 1_000_005, $lt: 1_000_010 }, { value: 1_000_005, dx: 5 }, 'yes'],
	[{ $gte: 1_000_005, $lt: 1_000_010 }, { value: 1_000_010, dx: 5 }, 'no'],
	[{ $gte: new Int32(10) }, { value: 10, dx: 5 }, 'yes'],
	[7, { value: 7 }, 'yes'],
	[7, { value: 8, dx: 0 }, 'no'],
	[7, { value: 5, dx: 5 }, 'partial'],
	[new ObjectId(id), { value: id, bson: new ObjectId(id) }, 'yes'],
	[{ $exists: true }, { value: 0 }, 'yes'],
	[{ $eq: 7 }, { value: 7 }, 'yes'],
	[{ $regex: 'a' }, { value: 7, dx: 1 }, 'yes'],
])('%o covers %o: %s', (queryValue, bucket, answer) => {
	// A bucket of 15 with dx 10 ends at 25, beyond $lt 20, so it is 'partial'. From 0 to 100
	// neither end fits, yet both bounds lie inside, which is 'partial' too.
	expect(valueInQueryRange(queryValue, bucket)).toBe(answer);
});
