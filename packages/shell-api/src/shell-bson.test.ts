import { calculateObjectSize, Decimal128, deserialize, Long, serialize } from '@gannet/bson';
import { beforeEach, expect, test } from 'vitest';
import { toShellResult } from '.';
import { constructShellBson } from './shell-bson';

const warnings: string[] = [];
// biome-ignore lint/suspicious/noExplicitAny: scripts call these without types
const bson = constructShellBson(undefined, text => warnings.push(text)) as Record<string, any>;
beforeEach(() => {
	warnings.length = 0;
});

test.each([
	['NumberLong', ['9223372036854775807'], '9223372036854775807', 0],
	['NumberLong', [123], '123', 1],
	['NumberLong', [null], '0', 0],
	['NumberInt', ['1.9'], '1', 0],
	['NumberInt', ['12abc'], '12', 0],
	['NumberInt', [5], '5', 0],
	['NumberInt', [new Decimal128('1E+3')], '1000', 0],
	['Int32', [new Decimal128('1E+3')], '1000', 0],
	['Int32', [new Long(5n)], '5', 0],
	['Double', [new Decimal128('0.1')], '0.1', 0],
	['Double', [new Long(5n)], '5', 0],
	['Decimal128', [new Long(2n ** 53n + 1n)], '9007199254740993', 0],
	['Decimal128', [0.1], '0.1', 1],
	['NumberDecimal', [], '0', 0],
	['NumberDecimal', [0.1], '0.1', 1],
	['Timestamp', [5, 6], '21474836486', 0],
	['Timestamp', [5], '21474836480', 0],
	['Timestamp', [{ t: 5, i: 6 }], '21474836486', 0],
	['UUID', ['01234567-89ab-cdef-0123-456789abcdef'], '01234567-89ab-cdef-0123-456789abcdef', 0],
	['BinData', [0, 'AAE='], 'AAE=', 0],
	['HexData', [0, '0001'], 'AAE=', 0],
])('%s(%j) is %s, with and without "new"', (name, args, text, count) => {
	const value = bson[name](...args);
	expect(String(value)).toBe(text);
	expect(new bson[name](...args)).toEqual(value);
	expect(value).toBeInstanceOf(bson[name]);
	expect(warnings).toHaveLength(2 * count);
});

test.each([
	['2020-01-02', '2020-01-02T00:00:00.000Z'],
	['20200102T0304', '2020-01-02T03:04:00.000Z'],
	['2020-01-02T03:04:05.678+01:00', '2020-01-02T02:04:05.678Z'],
	['2020-01-02 03+01', '2020-01-02T02:00:00.000Z'],
	['2020-02-29', '2020-02-29T00:00:00.000Z'],
	['2020-01-02Z', undefined],
	['2020-1-2', undefined],
	['2021-02-29', undefined],
	['0000-01-01T00:00+01', undefined],
])('ISODate("%s") is %s', (text, expected) => {
	if (expected) expect(bson.ISODate(text).toISOString()).toBe(expected);
	else expect(() => bson.ISODate(text)).toThrow(`[COMMON-10001] "${text}" is not a valid ISODate`);
});

test('arguments are checked', () => {
	expect(() => bson.NumberDecimal(null)).toThrow(
		'Argument at position 0 must be of type string or number or Long or Int32 or Decimal128, got object instead (NumberDecimal)',
	);
	expect(() => bson.DBRef('a', 1, 'b', 'c')).toThrow('position 3');
	expect(() => bson.HexData(0, 'xyz')).toThrow();
	for (const name of ['Double', 'Int32', 'Decimal128']) expect(() => bson[name]()).toThrow('"undefined" is not a');
});

test('scripts see a few static members, and the help of each', async () => {
	expect(bson.ObjectId.isValid('x')).toBe(false);
	expect(bson.ObjectId.createFromHexString('0'.repeat(24))).toBeInstanceOf(bson.ObjectId);
	expect(bson.Timestamp.MAX_VALUE).toBeInstanceOf(bson.Timestamp);
	expect(bson.Binary.BUFFER_SIZE).toBe(256);
	expect(bson.Binary.generate).toBeUndefined();
	expect(await toShellResult(bson.UUID.help)).toMatchObject({ type: 'Help', printable: { help: expect.any(String) } });
	expect(await toShellResult(bson.ObjectId().help())).toMatchObject({ type: 'Help' });
	const document = { a: bson.MaxKey, b: bson.MaxKey() };
	const { a, b } = deserialize(serialize(document));
	expect(a).toEqual(b);
	expect(bson.bsonsize(document)).toBe(calculateObjectSize(document));
});
