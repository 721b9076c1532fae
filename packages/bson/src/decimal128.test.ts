/*
 * Tests the way of a decimal from text to 128 bits and back. The three tables cover text that
 * fits, text that the exact reading refuses, and text that the rounding reading brings to 34
 * digits or into the range of the exponent. The last two tests start from raw bits and from
 * JavaScript's own operators, which reach the value through Symbol.toPrimitive.
 */
import { expect, test } from 'vitest';
import { BSONError, Decimal128 } from './index';

const nines = '9'.repeat(34);

// The text, how it is written, and the high half of its bits.
test.each([
	['0', '0', 0x3040000000000000n],
	['-0', '-0', 0xb040000000000000n],
	['1', '1', 0x3040000000000000n],
	['+001.50', '1.50', 0x303c000000000000n],
	['.001234', '0.001234', 0x3034000000000000n],
	['0.000001', '0.000001', 0x3034000000000000n],
	['0.0000001', '1E-7', 0x3032000000000000n],
	['0.00000012345', '1.2345E-7', 0x302a000000000000n],
	['1e3', '1E+3', 0x3046000000000000n],
	['12e3', '1.2E+4', 0x3046000000000000n],
	['0E+9999', '0E+6111', 0x5ffe000000000000n],
	['0E-9999', '0E-6176', 0x0000000000000000n],
	['1E-6176', '1E-6176', 0x0000000000000000n],
	['10E-6177', '1E-6176', 0x0000000000000000n],
	[`${nines}000`, `9.${nines.slice(1)}E+36`, 0x3047ed09bead87c0n],
	[`${nines}E6111`, `9.${nines.slice(1)}E+6144`, 0x5fffed09bead87c0n],
	['1E6112', '1.0E+6112', 0x5ffe000000000000n],
	['nan', 'NaN', 0x7c00000000000000n],
	['-Inf', '-Infinity', 0xf800000000000000n],
])('%s is %s', (text, written, high) => {
	const value = new Decimal128(text);
	expect([value.toString(), value.high]).toEqual([written, high]);
	// The written form has to give the same bits again, which compares the low half too.
	expect(new Decimal128(written)).toEqual(value);
});

test.each([
	'',
	' ',
	'.',
	'-',
	'e5',
	'1e',
	'1.2.3',
	'1 2',
	'0x1',
	'1,5',
	`${nines}1`,
	'1E6145',
	'1E-6177',
	'11E-6177',
	'1E99999999999999999999',
])('%j is refused', text => {
	expect(() => Decimal128.fromString(text)).toThrow(BSONError);
});

// Halves go to the even digit: 15E-6177 loses its 5 and the odd 1 becomes 2, while 5E-6177 leaves
// the even 0.
test.each([
	[`${nines}4`, `9.${nines.slice(1)}E+34`],
	[`${nines}5`, `1.${'0'.repeat(33)}E+35`],
	[`1${'0'.repeat(33)}5`, `1.${'0'.repeat(33)}E+34`],
	[`1${'0'.repeat(33)}51`, `1.${'0'.repeat(32)}1E+35`],
	[`1${'0'.repeat(32)}15`, `1.${'0'.repeat(32)}2E+34`],
	['5E-6177', '0E-6176'],
	['15E-6177', '2E-6176'],
	['-6E-6177', '-1E-6176'],
	['1E-99999999999999999999', '0E-6176'],
	['-1E6145', '-Infinity'],
])('%s is rounded to %s', (text, rounded) => {
	expect(Decimal128.fromStringWithRounding(text).toString()).toBe(rounded);
});

test('bits that stand for no coefficient are zero', () => {
	// All 113 bits of the coefficient are set, about 1.04 × 10^34, which is more than 34 nines.
	expect(String(new Decimal128(2n ** 64n - 1n, 0x3041ffffffffffffn))).toBe('0');
	// Both bits after the sign are set, so the 1 in the low half doesn't count.
	expect(String(new Decimal128(1n, 0x6c10000000000000n))).toBe('0');
});

test('decimals compare and add as numbers, and whole ones lose no digit to a text', () => {
	const value = (text: string) => new Decimal128(text) as unknown as number;
	const [nine, ten, third] = [value('9.99'), value('10.00'), value('13.33333333333333333333333333333333')];
	const id = '12345678901234567890';
	// Compared as texts, 9.99 would come after 10.00.
	expect([nine < ten, nine > ten, nine + 1, ten * 2, `${ten}`]).toEqual([true, false, 10.99, 20, '10.00']);
	const join = (text: string, other: unknown) => text + other;
	expect([join('', ten), join('', value(id)), join('', value(`${id}.0`)), join('', value('1E+22'))]).toEqual([
		'10',
		id,
		id,
		'1e+22',
	]);
	expect([0 + third, third + third, value('9007199254740993.5') + 0]).toEqual([40 / 3, 80 / 3, 9007199254740994]);
	expect([value('1E+400') > 5, `${third}`, value('NaN') + 1]).toEqual([
		true,
		'13.33333333333333333333333333333333',
		NaN,
	]);
	// No number would be right.
	expect(() => value(id) + 1).toThrow('BigInt');
	// Here `+` gets 1.5 × 10^400 as a bigint, and JavaScript refuses to add a number to that.
	expect(() => value('1.5E+400') + 1).toThrow('BigInt');
});
