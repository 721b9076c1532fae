/*
 * Tests the way from stored values to bars, from bars to changes of the filter, and from a filter
 * back to marked bars. typeOf runs values through the real schema parser, so the bars are built
 * from the same analysis that the charts receive. The edits are compared as pairs of kind and
 * payload, without drawing anything. Much of the data is chosen for its edge cases: integers
 * beyond the exact range of doubles, NaN, infinity, cut texts, invalid dates and open outer
 * ranges.
 */
import { Decimal128, Double, Int32, Long, ObjectId } from '@gannet/bson';
import { type AnalyzedType, parseSchema } from '@gannet/veltodb-schema';
import { expect, test } from 'vitest';
import { type Bar, countBooleans, countHours, countNumbers, getCoverage, toMarks, toTextBars } from './bars';
import { getClickEdit, getDragEdit } from './edits';
import { createPercentFormat } from './percentages';

/**
 * Puts each value into the field x of its own document and returns only the first type found
 * there, so the values passed in should share one BSON type.
 */
async function typeOf(values: unknown[], storedValuesLengthLimit = 100): Promise<AnalyzedType> {
	const { fields } = await parseSchema(
		values.map(x => ({ x })),
		{ storedValuesLengthLimit, countTexts: true },
	);
	return fields[0].types[0];
}
const range = (count: number) => Array.from({ length: count }, (_, index) => index);
/**
 * The first 8 hex digits of an ObjectId are its seconds and the other 16 tell apart ids of one
 * second: id(5, 'b') is 00000005 followed by 000000000000000b.
 */
const id = (second: number, end = '0') => new ObjectId(second.toString(16).padStart(8, '0') + end.padStart(16, '0'));

/**
 * Leaves out the ends, which only matter for captions.
 */
const numbers = (type: AnalyzedType) => countNumbers(type).bars;
/** Half of the lower half, then one by one: 0 to 100 in 20 bars. */
const spread = range(201).map(index => index / 2);
const days = ['2024-01-01T10:00:00Z', '2024-01-02T11:00:00Z', '2024-01-03T12:00:00Z'].map(text => new Date(text));
/**
 * Belongs to plain clicks and to toggling with Shift, which undo themselves when repeated; ranges
 * made with Shift and drags don't carry it.
 */
const unset = { unsetIfSet: true };

// Each row lists four expected edits in the order of the calls in the test body, without the
// field, which is added there. Bar 1 is the one acted on: for the Int32 row the bars are 1, 2 and
// 3, so a click sets 2, Shift from bar 0 gives 1 to 2, and a drag to the end gives 2 to 3. Texts
// stand by falling count, a, b and c, and Shift toggles b whatever the anchor is.
test.each<[name: string, values: unknown[], toBars: (type: AnalyzedType) => Bar[], isRange: boolean, edits: unknown[]]>(
	[
		[
			'Int32',
			[3, 1, 1, 2].map(value => new Int32(value)),
			numbers,
			true,
			[
				['setValue', { value: new Int32(2), ...unset }],
				['setRangeValues', { min: new Int32(1), max: new Int32(2), maxInclusive: true }],
				['setRangeValues', { min: new Int32(2), max: new Int32(3), maxInclusive: true }],
				['setValue', { value: new Int32(2) }],
			],
		],
		[
			'Long that no number is exact enough for',
			[9007199254740997n, 9007199254740993n, 9007199254740995n, 9007199254740995n].map(value => new Long(value)),
			numbers,
			true,
			[
				['setValue', { value: new Long(9007199254740995n), ...unset }],
				['setRangeValues', { min: new Long(9007199254740993n), max: new Long(9007199254740995n), maxInclusive: true }],
				['setRangeValues', { min: new Long(9007199254740995n), max: new Long(9007199254740997n), maxInclusive: true }],
				['setValue', { value: new Long(9007199254740995n) }],
			],
		],
		[
			'Double in ranges, of which the outer ones are open',
			spread.map(value => new Double(value)),
			numbers,
			true,
			[
				['setRangeValues', { min: 5, max: 10, maxInclusive: false, ...unset }],
				['setRangeValues', { min: undefined, max: 10, maxInclusive: false }],
				['setRangeValues', { min: 5, max: undefined, maxInclusive: false }],
				['setRangeValues', { min: 5, max: 10, maxInclusive: false }],
			],
		],
		[
			'Decimal128 in ranges',
			spread.map(value => new Decimal128(String(value))),
			numbers,
			true,
			[
				['setRangeValues', { min: new Decimal128('5'), max: new Decimal128('10'), maxInclusive: false, ...unset }],
				['setRangeValues', { min: undefined, max: new Decimal128('10'), maxInclusive: false }],
				['setRangeValues', { min: new Decimal128('5'), max: undefined, maxInclusive: false }],
				['setRangeValues', { min: new Decimal128('5'), max: new Decimal128('10'), maxInclusive: false }],
			],
		],
		[
			'String',
			['a', 'b', 'b', 'c', 'a', 'a'],
			toTextBars,
			false,
			[
				['setValue', { value: 'b', ...unset }],
				['toggleDistinctValue', { value: 'b', ...unset }],
				['setDistinctValues', { value: ['b', 'c'] }],
				['setDistinctValues', { value: ['b'] }],
			],
		],
		[
			'Boolean',
			[false, false, true],
			countBooleans,
			false,
			[
				['setValue', { value: false, ...unset }],
				['toggleDistinctValue', { value: false, ...unset }],
				['setDistinctValues', { value: [false] }],
				['setDistinctValues', { value: [false] }],
			],
		],
		[
			'Date',
			[days[2], days[0], days[1]],
			toMarks,
			true,
			[
				['setValue', { value: days[1], ...unset }],
				['setRangeValues', { min: days[0], max: days[1], maxInclusive: true }],
				['setRangeValues', { min: days[1], max: days[2], maxInclusive: true }],
				['setValue', { value: days[1] }],
			],
		],
		[
			'ObjectId of one second',
			[id(5, 'b'), id(5, 'c'), id(5, 'a')],
			toMarks,
			true,
			[
				['setValue', { value: id(5, 'b'), ...unset }],
				['setRangeValues', { min: id(5, 'a'), max: id(5, 'b'), maxInclusive: true }],
				['setRangeValues', { min: id(5, 'b'), max: id(5, 'c'), maxInclusive: true }],
				['setValue', { value: id(5, 'b') }],
			],
		],
	],
)('clicks, Shift-clicks and drags on values of type %s', async (_name, values, toBars, isRange, edits) => {
	const bars = toBars(await typeOf(values));
	const field = { field: 'x', isRange };
	// A plain click, a Shift-click with bar 0 as the anchor, a drag from bar 1 to the last bar,
	// and a drag over bar 1 alone, which becomes a single value where that bar has one.
	const done = [
		getClickEdit(field, bars, 1),
		getClickEdit(field, bars, 1, { shiftKey: true, anchor: 0 }),
		getDragEdit(field, bars.slice(1)),
		getDragEdit(field, [bars[1]]),
	];
	expect(done).toEqual((edits as [string, object][]).map(([kind, payload]) => [kind, { field: 'x', ...payload }]));
	// A drag that covers no bar takes the condition off the field.
	expect(getDragEdit(field, [])).toEqual(['clearValue', { field: 'x' }]);
});

test('numbers are counted one by one, or in ranges that leave none out', async () => {
	// Few distinct values get a bar each, with NaN in front of the numbers.
	const few = countNumbers(await typeOf([3, Number.NaN, 1, 1, 2].map(value => new Double(value))));
	expect(few.bars.map(({ label, count }) => [label, count])).toEqual([
		['NaN', 1],
		['1', 2],
		['2', 1],
		['3', 1],
	]);
	// Servers find NaN in no range that begins or ends with another number.
	const field = { field: 'x', isRange: true };
	const range = { field: 'x', min: new Double(1), max: new Double(2), maxInclusive: true };
	// The drag covers NaN, 1 and 2; NaN is dropped before the bounds are taken, so the range
	// begins at 1. The Shift-click below goes through the same step.
	expect(getDragEdit(field, few.bars.slice(0, 3))).toEqual(['setRangeValues', range]);
	expect(getClickEdit(field, few.bars, 2, { shiftKey: true, anchor: 0 })).toEqual(['setRangeValues', range]);
	// Only bars that are ranges come with ends.
	expect(few.ends).toBeUndefined();
	// The 199 halves from 0.5 to 99.5, Infinity and NaN make 201 values, of which the bars hold
	// 200.
	const values = [...spread.slice(1, -1), Number.POSITIVE_INFINITY, Number.NaN].map(value => new Double(value));
	const { bars, ends } = countNumbers(await typeOf(values));
	// Both outer bars are open. As the last one gives no upper bound, toRange fills the missing
	// lower one with -Infinity.
	const all = { field: 'x', min: Number.NEGATIVE_INFINITY, max: undefined, maxInclusive: false };
	expect(getDragEdit(field, bars)).toEqual(['setRangeValues', all]);
	expect([bars[0].label, bars[1].label, bars.at(-1)?.label]).toEqual(['< 10', '10-15', '≥ 90']);
	// The ends are the least and greatest finite values, although Infinity is among the data.
	expect(ends).toEqual(['0.5', '99.5']);
	expect(bars.reduce((sum, { count }) => sum + count, 0)).toBe(200);
});

test('texts of which only the beginning is known are counted apart and cannot be chosen', async () => {
	// With a limit of 9 characters both long texts are stored as the same beginning, yet they keep
	// their own counts of 2 and 1.
	const bars = toTextBars(await typeOf(['long text 1', 'long text 2', 'long text 2', 'short'], 9));
	expect(bars.map(({ label, count }) => [label, count])).toEqual([
		['long text…', 2],
		['long text…', 1],
		['short', 1],
	]);
	// A bar of a cut text has no choice, so a click on it gives no edit, and a drag passes over
	// it.
	expect(getClickEdit({ field: 'x', isRange: false }, bars, 0)).toBeUndefined();
	expect(getDragEdit({ field: 'x', isRange: false }, bars)).toEqual([
		'setDistinctValues',
		{ field: 'x', value: ['short'] },
	]);
});

test('charts mark what the filter selects', async () => {
	const cover = (bars: Bar[], condition: unknown) => bars.map(bar => getCoverage(condition, bar));
	const single = numbers(await typeOf([1, 2, 3].map(value => new Long(value))));
	// A plain number also matches a Long of the same value.
	expect(cover(single, 2)).toEqual(['no', 'yes', 'no']);
	expect(cover(single, { $in: [new Long(1), 3] })).toEqual(['yes', 'no', 'yes']);
	expect(cover(single, { $gte: new Long(2), $lte: new Long(3) })).toEqual(['no', 'yes', 'yes']);
	// A condition on the type names no values, so nothing is marked although every value is a
	// Long.
	expect(cover(single, { $type: 'long' })).toEqual(['no', 'no', 'no']);
	// These lie above 2 to the power of 53, where doubles go in steps of 2. As doubles the middle
	// and the greatest would both end in 996, and the range up to the middle would wrongly cover
	// the greatest.
	const [least, middle, greatest] = [3n, 5n, 7n].map(digit => new Long(9007199254740990n + digit));
	const close = numbers(await typeOf([least, middle, greatest]));
	expect(cover(close, { $gte: least, $lte: middle })).toEqual(['yes', 'yes', 'no']);
	// The four bars are below 5, 5 to 10, 10 to 15 and 15 to 20. From 7 to 15 the filter takes
	// part of the second and all of the third.
	const ranges = numbers(await typeOf(spread.map(value => new Decimal128(String(value))))).slice(0, 4);
	expect(cover(ranges, { $gte: new Decimal128('7'), $lt: new Decimal128('15') })).toEqual([
		'no',
		'partial',
		'yes',
		'no',
	]);
	expect(cover(ranges, 7)).toEqual(['no', 'partial', 'no', 'no']);
	// A list marks no range, not even the one that a lone 7 marks in part.
	expect(cover(ranges, { $in: [7] })).toEqual(['no', 'no', 'no', 'no']);
	// Ticks from 5 to 95: the outer bars hold more than lies between these.
	const outer = numbers(await typeOf(spread.slice(1, -1).map(value => new Double(value))));
	// Picks the bars labelled < 10, 10-15 and ≥ 90.
	const getOuter = (condition: unknown) => cover([outer[0], outer[1], outer.at(-1) as Bar], condition);
	expect([getOuter(0.5), getOuter(3), getOuter(99.5)]).toEqual([
		['partial', 'no', 'no'],
		['partial', 'no', 'no'],
		['no', 'no', 'partial'],
	]);
	// Below 10 fills the first bar. From 5 on takes only part of it, because it also holds 0.5 to
	// 4.5.
	expect([getOuter({ $lt: 10 }), getOuter({ $gte: 5 }), getOuter({ $gt: 97 })]).toEqual([
		['yes', 'no', 'no'],
		['partial', 'yes', 'yes'],
		['no', 'no', 'partial'],
	]);
	expect(cover(toMarks(await typeOf(days)), { $gte: days[1] })).toEqual(['no', 'yes', 'yes']);
	const ids = toMarks(await typeOf([id(1), id(2), id(3)]));
	expect(cover(ids, { $gte: id(1), $lte: id(2) })).toEqual(['yes', 'yes', 'no']);
});

test('times are named in UTC and counted by the local clock', async () => {
	// The invalid date gets no mark.
	const marks = toMarks(await typeOf([days[0], new Date(Number.NaN)]));
	expect(marks.map(({ label }) => label)).toEqual(['2024-01-01 10:00:00']);
	// The counts are indexed by local hour; taking the index from getHours lets the test pass in
	// any time zone.
	expect(countHours(marks)[days[0].getHours()].count).toBe(1);
});

test('shares are as exact as the largest of them', () => {
	// The largest share is rounded to 38, so shares above 1 have no decimals, while 0.4 gets one
	// and doesn't become 0%.
	const format = createPercentFormat(37.5);
	expect([format(37.5), format(12.3), format(0.4)]).toEqual(['38%', '12%', '0.4%']);
	// In a legend shares are scaled to the rounded largest: 18.75 is half of 37.5 and so reads
	// 19%, half of 38%.
	expect([37.5, 18.75, 0].map(share => format(share, true))).toEqual(['38%', '19%', '0%']);
});
