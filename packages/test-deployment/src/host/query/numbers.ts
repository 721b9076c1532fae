import { Decimal128, Double, Int32, Long } from '@gannet/bson';
import { CommandError } from '../errors';
import type { Numeric } from './values';

/** digits × 10^exponent; what isn't finite stays a plain number. */
interface FiniteDecimal {
	digits: bigint;
	exponent: number;
}
type Decimal = FiniteDecimal | number;

export const minLong = -(2n ** 63n);
export const maxLong = 2n ** 63n - 1n;
const precision = 34;

export function toNumber(value: Numeric): number {
	return Number(value instanceof Decimal128 ? value.toString() : value.value);
}

/** Without its fraction; undefined for what isn't finite. */
export function toWhole(value: Numeric): bigint | undefined {
	if (isInteger(value)) return BigInt(value.value);
	const number = Math.trunc(toNumber(value));
	return Number.isFinite(number) ? BigInt(number) : undefined;
}

/** Whole numbers get the smallest type that `types` allows and that can hold them. */
export function integer(value: bigint | number, ...types: Numeric[]): Numeric {
	const canBeInt = types.every(type => type instanceof Int32);
	if (canBeInt && value >= -0x80000000 && value <= 0x7fffffff) return new Int32(Number(value));
	const exact = BigInt(value);
	return exact >= minLong && exact <= maxLong ? Long.fromBigInt(exact) : new Double(Number(value));
}

const isInteger = (value: Numeric): value is Int32 | Long => value instanceof Int32 || value instanceof Long;
const toBigInt = (value: Int32 | Long) => BigInt(value.value);

function parseDecimal(text: string): Decimal {
	const [, sign, whole, fraction = '', exponent = '0'] = /^(-?)(\d+)(?:\.(\d*))?(?:[Ee]([+-]?\d+))?$/.exec(text) ?? [];
	if (whole === undefined) return Number(text);
	return { digits: BigInt(`${sign}${whole}${fraction}`), exponent: Number(exponent) - fraction.length };
}

function toDecimal(value: Numeric): Decimal {
	if (value instanceof Decimal128) return parseDecimal(value.toString());
	if (isInteger(value)) return { digits: toBigInt(value), exponent: 0 };
	// A double is only good for 15 digits; what follows them is noise of its binary form.
	return parseDecimal(Number.isFinite(value.value) ? value.value.toPrecision(15) : String(value.value));
}

function fromDecimal(value: Decimal): Decimal128 {
	if (typeof value === 'number') return Decimal128.fromString(String(value));
	return Decimal128.fromStringWithRounding(`${value.digits}E${value.exponent}`);
}

function align(a: FiniteDecimal, b: FiniteDecimal): [a: bigint, b: bigint, exponent: number] {
	const exponent = Math.min(a.exponent, b.exponent);
	return [a.digits * 10n ** BigInt(a.exponent - exponent), b.digits * 10n ** BigInt(b.exponent - exponent), exponent];
}

const approximate = (value: Decimal) =>
	typeof value === 'number' ? value : Number(`${value.digits}E${value.exponent}`);

interface Operation {
	double(a: number, b: number): number;
	integer(a: bigint, b: bigint): bigint;
	decimal(a: FiniteDecimal, b: FiniteDecimal): Decimal;
}

/** The result has the wider of the two types: int, long, double, decimal. */
function combine(a: Numeric, b: Numeric, operation: Operation): Numeric {
	if (a instanceof Decimal128 || b instanceof Decimal128) {
		const [x, y] = [toDecimal(a), toDecimal(b)];
		const areFinite = typeof x !== 'number' && typeof y !== 'number';
		return fromDecimal(areFinite ? operation.decimal(x, y) : operation.double(approximate(x), approximate(y)));
	}
	if (isInteger(a) && isInteger(b)) return integer(operation.integer(toBigInt(a), toBigInt(b)), a, b);
	return new Double(operation.double(toNumber(a), toNumber(b)));
}

const addition: Operation = {
	double: (a, b) => a + b,
	integer: (a, b) => a + b,
	decimal(a, b) {
		const [x, y, exponent] = align(a, b);
		return { digits: x + y, exponent };
	},
};
const multiplication: Operation = {
	double: (a, b) => a * b,
	integer: (a, b) => a * b,
	decimal: (a, b) => ({ digits: a.digits * b.digits, exponent: a.exponent + b.exponent }),
};
const remainder: Operation = {
	double: (a, b) => a % b,
	integer: (a, b) => a % b,
	decimal(a, b) {
		const [x, y, exponent] = align(a, b);
		return { digits: x % y, exponent };
	},
};

export function add(a: Numeric, b: Numeric): Numeric {
	if (a instanceof Int32 && b instanceof Int32) return integer(a.value + b.value, a, b);
	return combine(a, b, addition);
}
export const multiply = (a: Numeric, b: Numeric) => combine(a, b, multiplication);
export const negate = (value: Numeric) => multiply(value, new Int32(-1));
export const subtract = (a: Numeric, b: Numeric) => add(a, negate(b));

function refuseZero(divisor: Numeric, message: string) {
	if (toNumber(divisor) === 0) throw new CommandError('BadValue', message);
}

export function modulo(a: Numeric, b: Numeric): Numeric {
	refuseZero(b, "can't $mod by zero");
	return combine(a, b, remainder);
}

export function divide(a: Numeric, b: Numeric): Numeric {
	refuseZero(b, "can't $divide by zero");
	if (!(a instanceof Decimal128 || b instanceof Decimal128)) return new Double(toNumber(a) / toNumber(b));
	const [x, y] = [toDecimal(a), toDecimal(b)];
	if (typeof x === 'number' || typeof y === 'number') return fromDecimal(approximate(x) / approximate(y));
	// Digits enough for the full precision, and a last one that tells whether anything follows them.
	const shift = precision + 2 + String(y.digits).length;
	const scaled = x.digits * 10n ** BigInt(shift);
	const quotient = scaled / y.digits;
	const exponent = x.exponent - y.exponent - shift;
	if (scaled % y.digits !== 0n)
		return fromDecimal({ digits: quotient * 10n + (quotient < 0n ? -1n : 1n), exponent: exponent - 1 });
	return fromDecimal(withoutZeros({ digits: quotient, exponent }, x.exponent - y.exponent));
}

/** Drops zeros at the end as long as the exponent stays below `ideal`. */
function withoutZeros({ digits, exponent }: FiniteDecimal, ideal: number): FiniteDecimal {
	while (exponent < ideal && digits % 10n === 0n) {
		digits /= 10n;
		exponent++;
	}
	return { digits, exponent };
}

/** Exact, also where a long or a decimal holds what no double can. NaN comes before every other number. */
export function compareNumbers(a: Numeric, b: Numeric): number {
	if (a instanceof Decimal128 || b instanceof Decimal128) return compareDecimals(exactDecimal(a), exactDecimal(b));
	if (a.value < b.value) return -1;
	if (a.value > b.value) return 1;
	return Number(Number.isNaN(b.value)) - Number(Number.isNaN(a.value));
}

function compareDecimals(a: Decimal, b: Decimal): number {
	if (typeof a === 'number' || typeof b === 'number') return compareNumbers(new Double(clamp(a)), new Double(clamp(b)));
	const [x, y] = align(a, b);
	return x < y ? -1 : x > y ? 1 : 0;
}

/** Only the side of infinity matters here, and a large decimal must not reach infinity by rounding. */
const clamp = (value: Decimal) => (typeof value === 'number' ? value : 0);

/** The double's whole binary value, unlike what arithmetic takes of it. */
function exactDecimal(value: Numeric): Decimal {
	if (!(value instanceof Double) || !Number.isFinite(value.value)) return toDecimal(value);
	let { value: rest } = value;
	let halvings = 0;
	while (!Number.isInteger(rest)) {
		rest *= 2;
		halvings++;
	}
	return { digits: BigInt(rest) * 5n ** BigInt(halvings), exponent: -halvings };
}

/** One text for all numbers that are equal, whatever their type. */
export function numberKey(value: Numeric): string {
	if (isInteger(value)) return String(value.value);
	if (value instanceof Double && (Number.isSafeInteger(value.value) || !Number.isFinite(value.value)))
		return String(value.value + 0); // -0 becomes 0
	const decimal = exactDecimal(value);
	if (typeof decimal === 'number') return String(decimal);
	if (decimal.digits === 0n) return '0';
	const { digits, exponent } = withoutZeros(decimal, Number.POSITIVE_INFINITY);
	return exponent >= 0 && exponent < 40 ? String(digits * 10n ** BigInt(exponent)) : `${digits}E${exponent}`;
}
