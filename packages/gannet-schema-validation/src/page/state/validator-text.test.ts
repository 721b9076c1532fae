/*
 * Checks that validators survive the way from document to text and back, and which texts count as
 * invalid or empty.
 */
import { BSONRegExp, Decimal128, type Document, Double, Int32, Long, ObjectId, serialize } from '@gannet/bson';
import { expect, test } from 'vitest';
import { isEmptyValidator, printValidator, readValidator } from './validator-text';

test('rules read back as the same documents, whatever values are in them', () => {
	// 9007199254740993 is 2^53 + 1, which a JavaScript number can't hold exactly, and `Double(2)`
	// would turn into an integer if it were printed as a bare 2.
	const validator: Document = {
		at: { $gte: new Date('2024-01-01') },
		owner: new ObjectId('65920080a1b2c3d4e5000001'),
		price: { $gt: new Decimal128('1.50'), $lt: new Long(9007199254740993n), $ne: new Double(2) },
		name: { $regex: new BSONRegExp('^a', 'i') },
		'a.b': [null, true, "it's"],
	};
	const read = readValidator(printValidator(validator));
	// Compares the BSON bytes, in which numeric types differ even when their values are equal. A
	// read that fails gives false and so fails the test.
	expect('validator' in read && serialize(read.validator)).toEqual(serialize(validator));
	expect(printValidator({ size: { $in: [new Int32(1), new Double(1.5)] } }).replace(/\s+/g, ' ')).toBe(
		'{ size: { $in: [ 1, 1.5 ] } }',
	);
});

test.each([
	['', 'The validator must be an object.'],
	['{ a: foo }', 'The validator must be an object.'],
	['[{ a: 1 }]', 'The validator must be an object.'],
	['5', 'The validator must be an object.'],
	['{ a: ', /./],
])('%j is no validator', (text, message) => {
	const read = readValidator(text);
	expect('error' in read && read.error.message).toEqual(
		typeof message === 'string' ? message : expect.stringMatching(message),
	);
});

// The last text has no rules either, but its comment makes `JSON.parse` throw, which counts as not
// empty.
test('only a text without anything in it is empty', () => {
	expect(['', '{}', ' { } ', '{ a: 1 }', '// later\n{}'].map(isEmptyValidator)).toEqual([
		true,
		true,
		true,
		false,
		false,
	]);
});
