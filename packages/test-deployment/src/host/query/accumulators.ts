/*
 * Computes the result of an accumulator from all values of a group at once. accumulate picks the
 * function by name, which must be a key of the table, and passes on the values, settings and
 * collation. Functions for numbers first drop everything else, those for extremes drop null and
 * missing values, and what remains may be empty, so each has its own answer for that.
 */
import { Decimal128, type Document, Double, Int32 } from '@gannet/bson';
import { setField } from '@gannet/gannet-utils';
import { CommandError } from '../errors';
import type { Collation } from './collation';
import { compare } from './compare';
import { keyOf } from './key';
import { add, divide, toNumber } from './numbers';
import { isDocument, isNullish, isNumeric, type Numeric } from './values';

/** Takes all values of a group in their order. `settings` are the accumulator's other arguments. */
type Accumulator = (values: unknown[], settings: Document, collation?: Collation) => unknown;

const numbersOf = (values: unknown[]) => values.filter(isNumeric);

/** Adds doubles with the rounding errors kept aside, so that the order of the values hardly matters. */
function sum(values: Numeric[]): Numeric {
	const doubles = values.filter(value => value instanceof Double);
	// Starts from an Int32 of 0, which is thus the sum of no numbers.
	const others = values.filter(value => !(value instanceof Double)).reduce(add, new Int32(0));
	if (!doubles.length) return others;
	let [total, rest] = [0, 0];
	// Next to a decimal the doubles are summed alone and join it at the end; otherwise the other
	// numbers join as one more double.
	for (const { value } of others instanceof Decimal128 ? doubles : [...doubles, new Double(toNumber(others))]) {
		const next = total + value;
		// Keeps what rounding lost: 1e16 + 1 gives 1e16 and a rest of 1, so adding -1e16 still
		// ends at 1. An infinite total is skipped, since its difference would be NaN.
		if (Number.isFinite(next)) rest += Math.abs(total) >= Math.abs(value) ? total - next + value : value - next + total;
		total = next;
	}
	const exact = new Double(Number.isFinite(total) ? total + rest : total);
	return others instanceof Decimal128 ? add(others, exact) : exact;
}

function average(values: unknown[]): unknown {
	const numbers = numbersOf(values);
	if (!numbers.length) return null;
	return divide(sum(numbers), new Int32(numbers.length));
}

function deviation(values: unknown[], isSample: boolean): unknown {
	const numbers = numbersOf(values).map(toNumber);
	// A sample divides by one less, so a single value gives null there but 0 for a population.
	const count = numbers.length - Number(isSample);
	if (count < 1) return null;
	const mean = numbers.reduce((total, value) => total + value, 0) / numbers.length;
	return new Double(Math.sqrt(numbers.reduce((total, value) => total + (value - mean) ** 2, 0) / count));
}

function extreme(values: unknown[], sign: 1 | -1, collation?: Collation): unknown {
	const present = values.filter(value => !isNullish(value));
	return present.length
		? present.reduce((best, value) => (compare(value, best, collation) * sign > 0 ? value : best))
		: null;
}

function countOf({ n }: Document): number {
	const count = isNumeric(n) ? toNumber(n) : Number.NaN;
	if (Number.isInteger(count) && count > 0) return count;
	throw new CommandError(5787908, `'n' must be greater than 0, found ${n}`);
}

const extremes = (values: unknown[], sign: 1 | -1, settings: Document, collation?: Collation) =>
	values
		.filter(value => !isNullish(value))
		.sort((a, b) => compare(b, a, collation) * sign)
		.slice(0, countOf(settings));

function percentiles(values: unknown[], wanted: number[]): unknown[] {
	const sorted = numbersOf(values)
		.map(toNumber)
		.sort((a, b) => a - b);
	// Takes the value at the nearest rank, without averaging: for four values and p = 0.5, ceil(2)
	// - 1 is index 1, the second. For p = 0 the index would be -1 and is raised to 0.
	return wanted.map(p =>
		sorted.length ? new Double(sorted[Math.max(0, Math.ceil(p * sorted.length) - 1)] as number) : null,
	);
}

export const accumulators: Record<string, Accumulator> = {
	$sum: values => sum(numbersOf(values)),
	$avg: average,
	$min: (values, _, collation) => extreme(values, -1, collation),
	$max: (values, _, collation) => extreme(values, 1, collation),
	$minN: (values, settings, collation) => extremes(values, -1, settings, collation),
	$maxN: (values, settings, collation) => extremes(values, 1, settings, collation),
	$first: values => values[0],
	$last: values => values.at(-1),
	$firstN: (values, settings) => values.slice(0, countOf(settings)).map(value => value ?? null),
	$lastN: (values, settings) => values.slice(-countOf(settings)).map(value => value ?? null),
	$push: values => values.filter(value => value !== undefined),
	$addToSet(values, _, collation) {
		const present = values.filter(value => value !== undefined);
		// A Map keeps a key's first place but its latest value. Going backwards, then reversing,
		// keeps the first of equal values at the place of the last: [1, 2, 1] gives [2, 1].
		return [...new Map(present.toReversed().map(value => [keyOf(value, collation), value])).values()].reverse();
	},
	$stdDevPop: values => deviation(values, false),
	$stdDevSamp: values => deviation(values, true),
	$median: values => percentiles(values, [0.5])[0],
	$percentile: (values, { p }) => percentiles(values, (p as Numeric[]).map(toNumber)),
	$mergeObjects(values) {
		const result: Document = {};
		for (const value of values.filter(isDocument))
			for (const [name, field] of Object.entries(value)) setField(result, name, field);
		return result;
	},
};

export function accumulate(name: string, values: unknown[], settings: Document, collation?: Collation): unknown {
	return (accumulators[name] as Accumulator)(values, settings, collation);
}
