/*
 * Holds the numeric expression operators in a table from operator name to implementation. Entries
 * are wrapped by `strict` or `positional` with their least and greatest number of arguments, and
 * operands are checked through `asNumeric` or `asWhole` before they are computed with. Sums,
 * products and remainders keep the type rules of the shared number functions, while roots,
 * logarithms and trigonometry go through plain JavaScript numbers. Helpers such as `functionOf`
 * and `bitwise` return name and operator as a pair, ready for `Object.fromEntries`.
 */
import { Decimal128, Double, Int32, Long } from '@gannet/bson';
import { CommandError } from '../../errors';
import { add, compareNumbers, divide, integer, modulo, multiply, negate, subtract, toNumber } from '../numbers';
import { isNullish, isNumeric, type Numeric, typeName } from '../values';
import { asNumeric, asWhole, type Operator, positional, strict } from './operator';

const isWhole = (value: Numeric): value is Int32 | Long => value instanceof Int32 || value instanceof Long;

/**
 * The function works on a double even for a decimal, whose result has the decimal type but only a
 * double's precision. Ints and longs give a double: `$sqrt` of int 4 is double 2.
 */
const functionOf = (name: string, apply: (value: number) => number): [string, Operator] => [
	name,
	strict(1, 1, value => {
		const result = apply(toNumber(asNumeric(value, name)));
		return value instanceof Decimal128 ? Decimal128.fromString(String(result)) : new Double(result);
	}),
];

/**
 * `start` must be neutral for `apply`, as it joins every calculation and is the result when there
 * are no operands: -1 has all bits set for `$bitAnd`, and 0 has none for the other two.
 */
const bitwise = (name: string, start: bigint, apply: (a: bigint, b: bigint) => bigint): [string, Operator] => [
	name,
	strict(0, Number.POSITIVE_INFINITY, (...values) => {
		const numbers = values.map(value => {
			const number = asNumeric(value, name);
			if (!isWhole(number)) throw new CommandError('TypeMismatch', `${name} only supports int and long operands.`);
			return number;
		});
		// The operands are passed along as types, so one long makes the result long: int 12 and
		// long 10 give long 8 for `$bitAnd`.
		return integer(numbers.map(number => BigInt(number.toString())).reduce(apply, start), ...numbers);
	}),
];

/** Whole numbers are round already, unless tens are to be rounded; a double goes through its decimal text. */
function toPlaces(value: Numeric, places: number, round: (value: number) => number): Numeric {
	const number = toNumber(value);
	// NaN and infinities have no digits to move. Returning whole numbers untouched also spares
	// large longs the way through a double, which would change their last digits.
	if (!Number.isFinite(number) || (isWhole(value) && places >= 0)) return value;
	// Moves the decimal point in the text, as multiplying adds binary noise: 1.005 * 100 is
	// 100.49999999999999, but `1.005e2` reads as exactly 100.5.
	const shift = (by: number, of: number) => {
		const [digits, exponent = '0'] = String(of).split('e');
		return Number(`${digits}e${Number(exponent) + by}`);
	};
	const result = shift(-places, round(shift(places, number)));
	// Reached only with negative places: 1250 at -2 becomes 12.5, then 12 with halves to even,
	// then 1200. An int that outgrows its type turns into a long, as 2147483647 at -1 does with
	// 2147483650.
	if (isWhole(value)) return integer(result, value);
	return value instanceof Decimal128 ? Decimal128.fromString(String(result)) : new Double(result);
}

/** Halves go to the even neighbour. */
function roundHalfEven(value: number): number {
	const floor = Math.floor(value);
	// 2.5 has the even floor 2 and stays there, 3.5 goes up to 4, and -2.5 with the floor -3 goes
	// to -2. `Math.round` alone would take 2.5 to 3.
	if (value - floor !== 0.5) return Math.round(value);
	return floor % 2 === 0 ? floor : floor + 1;
}

function addAll(...values: unknown[]): unknown {
	// Comes before the type checks, so a null next to a text gives null and no error.
	if (values.some(isNullish)) return null;
	const dates = values.filter(value => value instanceof Date);
	if (dates.length > 1) throw new CommandError(16612, 'only one date allowed in an $add expression');
	// The date is set aside and the numbers are added on their own, so it may stand at any place
	// among the operands. Starting from int 0 leaves the type to the operands, and no operands at
	// all give int 0.
	const sum = values
		.filter(value => !(value instanceof Date))
		.reduce<Numeric>((total, value) => {
			if (!isNumeric(value))
				throw new CommandError('TypeMismatch', `$add only supports numeric or date types, not ${typeName(value)}`);
			return add(total, value);
		}, new Int32(0));
	// The sum counts as milliseconds and is rounded, because a date holds no fraction of one.
	return dates[0] ? new Date(dates[0].getTime() + Math.round(toNumber(sum))) : sum;
}

function difference(a: unknown, b: unknown): unknown {
	// Two dates give the milliseconds between them as a long. A number can be taken from a date,
	// but a date can't be taken from a number and ends in the error below.
	if (a instanceof Date && b instanceof Date) return Long.fromNumber(a.getTime() - b.getTime());
	if (a instanceof Date && isNumeric(b)) return new Date(a.getTime() - Math.round(toNumber(b)));
	if (isNumeric(a) && isNumeric(b)) return subtract(a, b);
	throw new CommandError('TypeMismatch', `can't $subtract ${typeName(b)} from ${typeName(a)}`);
}

function power(base: unknown, exponent: unknown): Numeric {
	const [a, b] = [asNumeric(base, '$pow'), asNumeric(exponent, '$pow')];
	if (toNumber(a) === 0 && toNumber(b) < 0)
		throw new CommandError(28764, '$pow cannot take a base of 0 and a negative exponent');
	const result = toNumber(a) ** toNumber(b);
	// The double result only tells whether the power fits a long; if so, it is computed again
	// exactly, since 3 to the power of 39 has more digits than a double holds. Negative exponents
	// must stay out, as a bigint power throws on them: 2 to the power of -1 is double 0.5.
	if (isWhole(a) && isWhole(b) && toNumber(b) >= 0 && Math.abs(result) < 2 ** 63)
		return integer(BigInt(a.toString()) ** BigInt(b.toString()), a, b);
	return new Double(result);
}

function logarithm(name: string, value: unknown, base: number): Numeric {
	const number = toNumber(asNumeric(value, name));
	if (number <= 0) throw new CommandError(28766, `${name}'s argument must be a positive number, but is ${number}`);
	// `Math.log10` is used for base 10 because the quotient is slightly off: for 1000 it gives
	// 2.9999999999999996 instead of 3.
	const result = base === 10 ? Math.log10(number) : Math.log(number) / Math.log(base);
	return new Double(result);
}

const inRadians = Math.PI / 180;

/**
 * `$multiply` starts from int 1, which is thus its result without operands, and the widest operand
 * type decides the type of the product.
 */
export const arithmetic: Record<string, Operator> = {
	$add: positional(0, Number.POSITIVE_INFINITY, addAll),
	$subtract: strict(2, 2, difference),
	$multiply: strict(0, Number.POSITIVE_INFINITY, (...values) =>
		values.reduce<Numeric>((product, value) => multiply(product, asNumeric(value, '$multiply')), new Int32(1)),
	),
	$divide: strict(2, 2, (a, b) => divide(asNumeric(a, '$divide'), asNumeric(b, '$divide'))),
	$mod: strict(2, 2, (a, b) => modulo(asNumeric(a, '$mod'), asNumeric(b, '$mod'))),
	$pow: strict(2, 2, power),
	$abs: strict(1, 1, value => {
		const number = asNumeric(value, '$abs');
		// Negating the least int, -2147483648, gives a long, as the positive value doesn't fit an
		// int.
		return compareNumbers(number, new Int32(0)) < 0 ? negate(number) : number;
	}),
	$ceil: strict(1, 1, value => toPlaces(asNumeric(value, '$ceil'), 0, Math.ceil)),
	$floor: strict(1, 1, value => toPlaces(asNumeric(value, '$floor'), 0, Math.floor)),
	$round: strict(1, 2, (value, places = new Int32(0)) =>
		toPlaces(asNumeric(value, '$round'), asWhole(places, '$round'), roundHalfEven),
	),
	$trunc: strict(1, 2, (value, places = new Int32(0)) =>
		toPlaces(asNumeric(value, '$trunc'), asWhole(places, '$trunc'), Math.trunc),
	),
	$ln: strict(1, 1, value => logarithm('$ln', value, Math.E)),
	$log10: strict(1, 1, value => logarithm('$log10', value, 10)),
	$log: strict(2, 2, (value, base) => logarithm('$log', value, toNumber(asNumeric(base, '$log')))),
	...Object.fromEntries([
		functionOf('$exp', Math.exp),
		functionOf('$sqrt', value => {
			// Without this check `Math.sqrt` would quietly return NaN.
			if (value < 0) throw new CommandError(28714, "$sqrt's argument must be greater than or equal to 0");
			return Math.sqrt(value);
		}),
		...(['sin', 'cos', 'tan', 'asin', 'acos', 'atan', 'sinh', 'cosh', 'tanh', 'asinh', 'acosh', 'atanh'] as const).map(
			name => functionOf(`$${name}`, Math[name]),
		),
		functionOf('$degreesToRadians', value => value * inRadians),
		functionOf('$radiansToDegrees', value => value / inRadians),
		bitwise('$bitAnd', -1n, (a, b) => a & b),
		bitwise('$bitOr', 0n, (a, b) => a | b),
		bitwise('$bitXor', 0n, (a, b) => a ^ b),
	]),
	$atan2: strict(
		2,
		2,
		(y, x) => new Double(Math.atan2(toNumber(asNumeric(y, '$atan2')), toNumber(asNumeric(x, '$atan2')))),
	),
	$bitNot: strict(1, 1, value => integer(~BigInt(asWhole(value, '$bitNot')), asNumeric(value, '$bitNot'))),
};
