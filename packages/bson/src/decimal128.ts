import { BSONError } from './bson-error';
import { BSONValue } from './bson-value';

// A finite value is coefficient × 10^exponent with up to 34 digits; the exponent is stored with an offset.
const maxDigits = 34;
const minExponent = -6176;
const maxExponent = 6111;
const coefficientBits = 113n;
const maxCoefficient = 10n ** 34n - 1n;

const negativeBit = 1n << 127n;
const infinityBits = 0x78n << 120n;
const notANumberBits = 0x7cn << 120n;

/** A decimal floating-point number of 34 digits. It keeps trailing zeros: 1.50 isn't 1.5. */
export class Decimal128 extends BSONValue {
	readonly _bsontype = 'Decimal128';
	readonly low: bigint;
	readonly high: bigint;

	/** From a text that fits exactly, or from the two halves of the bits. */
	constructor(value: string | bigint, high?: bigint) {
		super();
		if (typeof value === 'string') {
			const bits = parse(value, false);
			this.low = BigInt.asUintN(64, bits);
			this.high = bits >> 64n;
		} else {
			this.low = BigInt.asUintN(64, value);
			this.high = BigInt.asUintN(64, high ?? value >> 64n);
		}
	}

	/** Refuses a text with more digits than fit. */
	static fromString(text: string): Decimal128 {
		return new Decimal128(text);
	}

	/** Rounds a text with more digits than fit, halves to the even digit. */
	static fromStringWithRounding(text: string): Decimal128 {
		return new Decimal128(parse(text, true));
	}

	override toString(): string {
		const bits = (this.high << 64n) | this.low;
		const sign = bits & negativeBit ? '-' : '';
		if ((bits & notANumberBits) === notANumberBits) return 'NaN';
		if ((bits & notANumberBits) === infinityBits) return `${sign}Infinity`;
		// Two high bits set mean a coefficient of more than 34 digits, which counts as 0.
		const large = (bits & (0x60n << 120n)) === 0x60n << 120n;
		const exponent = Number((bits >> (large ? 111n : coefficientBits)) & 0x3fffn) + minExponent;
		const coefficient = large ? 0n : BigInt.asUintN(Number(coefficientBits), bits);
		return sign + scientific(coefficient > maxCoefficient ? 0n : coefficient, exponent);
	}

	/** Compares and calculates as the nearest number. A whole one that no number holds may be an id: `+` keeps its digits. */
	[Symbol.toPrimitive](hint: string): string | number | bigint {
		const text = this.toString();
		if (hint === 'string') return text;
		return (hint === 'default' && readLargeWhole(text)) || Number(text);
	}

	toJSON(): unknown {
		return { $numberDecimal: this.toString() };
	}

	inspect(): string {
		return `new Decimal128("${this}")`;
	}
}

/** The value of a whole number, unless a number holds it. */
function readLargeWhole(text: string): bigint | undefined {
	const [, whole, fraction = '', power] = /^(-?\d+)(?:\.(\d+))?(?:E\+(\d+))?$/.exec(text) ?? [];
	if (whole === undefined || (!power && /[1-9]/.test(fraction))) return undefined;
	const value = power ? BigInt(whole + fraction) * 10n ** BigInt(Number(power) - fraction.length) : BigInt(whole);
	const number = Number(text);
	return Number.isFinite(number) && BigInt(number) === value ? undefined : value;
}

/** Plain digits while the exponent is close to the digits, else a power of ten. */
function scientific(coefficient: bigint, exponent: number): string {
	const digits = coefficient.toString();
	const power = exponent + digits.length - 1;
	if (exponent > 0 || power < -6) {
		const fraction = digits.length > 1 ? `.${digits.slice(1)}` : '';
		return `${digits[0]}${fraction}E${power < 0 ? '' : '+'}${power}`;
	}
	if (exponent === 0) return digits;
	const padded = digits.padStart(1 - exponent, '0');
	return `${padded.slice(0, exponent)}.${padded.slice(exponent)}`;
}

function parse(text: string, round: boolean): bigint {
	const match = /^([-+]?)(?:(nan)|(inf(?:inity)?)|(\d*)(?:\.(\d*))?(?:e([-+]?\d+))?)$/i.exec(text.trim());
	const [, sign, notANumber, infinity, whole = '', fraction = '', power = '0'] = match ?? [];
	if (!match || (!notANumber && !infinity && !whole && !fraction))
		throw new BSONError(`${JSON.stringify(text)} is not a Decimal128`);
	const negative = sign === '-' ? negativeBit : 0n;
	if (notANumber) return notANumberBits;
	if (infinity) return negative | infinityBits;

	let digits = (whole + fraction).replace(/^0+(?=\d)/, '');
	let exponent = Math.min(Math.max(Number(power), -1e9), 1e9) - fraction.length;
	const refuse = (): never => {
		throw new BSONError(`${JSON.stringify(text)} doesn't fit into a Decimal128`);
	};

	const excess = Math.max(digits.length - maxDigits, minExponent - exponent);
	if (excess > 0 && digits !== '0') {
		const kept = digits.length > excess ? digits.slice(0, -excess) : '0';
		const dropped = digits.length >= excess ? digits.slice(-excess) : `0${digits}`;
		if (/[1-9]/.test(dropped) && !round) refuse();
		const up =
			dropped > `5${'0'.repeat(dropped.length - 1)}` || (/^50*$/.test(dropped) && Number(kept.at(-1)) % 2 === 1);
		digits = (BigInt(kept) + (up ? 1n : 0n)).toString();
		exponent += excess;
		if (digits.length > maxDigits) {
			digits = digits.slice(0, -1);
			exponent++;
		}
	}
	if (digits === '0') exponent = Math.min(Math.max(exponent, minExponent), maxExponent);
	if (exponent > maxExponent) {
		if (digits.length + exponent - maxExponent > maxDigits) return round ? negative | infinityBits : refuse();
		digits = digits.padEnd(digits.length + exponent - maxExponent, '0');
		exponent = maxExponent;
	}
	return negative | (BigInt(exponent - minExponent) << coefficientBits) | BigInt(digits);
}
