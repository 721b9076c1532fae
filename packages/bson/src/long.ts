/*
 * Holds a 64-bit integer as a bigint within the range of its kind, signed or unsigned. The
 * constructor refuses a single value out of range, while a pair of 32-bit halves is joined bit by
 * bit. Arithmetic and bit operations turn the other operand into a bigint, compute without a
 * limit, and wrap the result into a new Long of the left one's kind. Conversion to JSON gives a
 * plain number only where that is exact.
 */
import { BSONError } from './bson-error';
import { BSONValue } from './bson-value';

type LongLike = Long | bigint | number | string;

/**
 * The kind and the range of the operand don't matter here: 2n ** 70n may be added, and only the
 * result is wrapped.
 */
const toBigInt = (value: LongLike): bigint => (value instanceof Long ? value.value : readInteger(value));

function readInteger(value: bigint | number | string): bigint {
	if (typeof value === 'number' && Number.isFinite(value)) return BigInt(Math.trunc(value));
	if (typeof value === 'bigint') return value;
	// Takes spaces around and drops a fraction: " 12.75 " gives 12. NaN and Infinity, which were
	// passed over above, match nothing and throw, as does "1e3".
	const integer = /^\s*([-+]?\d+)(\.\d*)?\s*$/.exec(String(value))?.[1];
	if (integer === undefined) throw new BSONError(`${JSON.stringify(value)} is not an integer`);
	return BigInt(integer);
}

function wrap(value: bigint, unsigned: boolean): bigint {
	// As unsigned, -1 becomes 2^64 - 1; as signed, 2^63 becomes -2^63.
	return unsigned ? BigInt.asUintN(64, value) : BigInt.asIntN(64, value);
}

/** The result of an operation on a Long is of the same kind as that Long. */
const wrapped = ({ unsigned }: Long, value: bigint) => new Long(wrap(value, unsigned), undefined, unsigned);

const exactNumber = (value: bigint) => {
	// Testing the rounded number is enough: 2^53 + 1 rounds to 2^53, which is no safe integer
	// either.
	const number = Number(value);
	return Number.isSafeInteger(number) ? number : value;
};

/** A 64-bit integer. Arithmetic wraps around at 64 bits. */
export class Long extends BSONValue {
	readonly _bsontype = 'Long';
	readonly value: bigint;
	readonly unsigned: boolean;

	/** From the low and the high half, or from one value that holds all. */
	constructor(value: bigint | number | string, high?: number, unsigned = false) {
		super();
		this.unsigned = unsigned;
		if (typeof value === 'number' && high !== undefined) {
			// The low half is made unsigned, or its sign would fill the high half: low -1 with
			// high 0 gives 4294967295, not -1.
			this.value = wrap((BigInt(high | 0) << 32n) | BigInt(value >>> 0), unsigned);
			return;
		}
		this.value = typeof value === 'bigint' ? value : readInteger(value);
		// A value that wrapping would change is out of range: 2^63 throws as signed and passes as
		// unsigned.
		if (wrap(this.value, unsigned) !== this.value) throw new BSONError(`${value} is outside the range of Long`);
	}

	static readonly ZERO = new Long(0n);
	static readonly ONE = new Long(1n);
	static readonly NEG_ONE = new Long(-1n);
	static readonly UZERO = new Long(0n, undefined, true);
	static readonly UONE = new Long(1n, undefined, true);
	static readonly MIN_VALUE = new Long(-(2n ** 63n));
	static readonly MAX_VALUE = new Long(2n ** 63n - 1n);
	static readonly MAX_UNSIGNED_VALUE = new Long(2n ** 64n - 1n, undefined, true);
	static readonly TWO_PWR_24 = new Long(2n ** 24n);

	static isLong(value: unknown): value is Long {
		return value instanceof Long;
	}

	static fromBigInt(value: bigint, unsigned?: boolean): Long {
		return new Long(value, undefined, unsigned);
	}

	static fromNumber(value: number, unsigned?: boolean): Long {
		return new Long(value, undefined, unsigned);
	}

	static fromInt(value: number, unsigned?: boolean): Long {
		return new Long(value | 0, undefined, unsigned);
	}

	static fromValue(value: Long | bigint | number | string, unsigned?: boolean): Long {
		// A Long comes back as it is, whatever the second argument says.
		return value instanceof Long ? value : new Long(value, undefined, unsigned);
	}

	/** Reads a decimal text and drops a fraction. */
	static fromString(text: string, unsigned?: boolean): Long {
		return new Long(text, undefined, unsigned);
	}

	/** Reads a text that is an integer and nothing else. */
	static fromStringStrict(text: string, unsigned?: boolean): Long {
		if (!/^[-+]?\d+$/.test(text)) throw new BSONError(`${JSON.stringify(text)} is not an integer`);
		return new Long(text, undefined, unsigned);
	}

	static fromBits(low: number, high: number, unsigned?: boolean): Long {
		return new Long(low, high, unsigned);
	}

	static fromBytes(bytes: Uint8Array, unsigned?: boolean, littleEndian = false): Long {
		// The offset matters where the bytes are part of a larger buffer. Fewer than 8 bytes throw
		// a RangeError below.
		const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
		return new Long(
			unsigned ? view.getBigUint64(0, littleEndian) : view.getBigInt64(0, littleEndian),
			undefined,
			unsigned,
		);
	}

	static fromBytesLE(bytes: Uint8Array, unsigned?: boolean): Long {
		return Long.fromBytes(bytes, unsigned, true);
	}

	static fromBytesBE(bytes: Uint8Array, unsigned?: boolean): Long {
		return Long.fromBytes(bytes, unsigned, false);
	}

	add(other: LongLike): Long {
		return wrapped(this, this.value + toBigInt(other));
	}

	subtract(other: LongLike): Long {
		return wrapped(this, this.value - toBigInt(other));
	}

	multiply(other: LongLike): Long {
		return wrapped(this, this.value * toBigInt(other));
	}

	/** Rounds towards zero. */
	divide(other: LongLike): Long {
		// Division of bigints truncates, and a zero divisor throws a RangeError.
		return wrapped(this, this.value / toBigInt(other));
	}

	modulo(other: LongLike): Long {
		// The sign follows this value: -7 modulo 3 is -1.
		return wrapped(this, this.value % toBigInt(other));
	}

	negate(): Long {
		// MIN_VALUE has no positive counterpart in 64 signed bits and wraps to itself.
		return wrapped(this, -this.value);
	}

	and(other: LongLike): Long {
		return wrapped(this, this.value & toBigInt(other));
	}

	or(other: LongLike): Long {
		return wrapped(this, this.value | toBigInt(other));
	}

	xor(other: LongLike): Long {
		return wrapped(this, this.value ^ toBigInt(other));
	}

	not(): Long {
		return wrapped(this, ~this.value);
	}

	shiftLeft(bits: number): Long {
		// The count is taken modulo 64, so a shift by 64 changes nothing.
		return wrapped(this, this.value << BigInt(bits & 63));
	}

	shiftRight(bits: number): Long {
		return wrapped(this, this.value >> BigInt(bits & 63));
	}

	shiftRightUnsigned(bits: number): Long {
		// Read as unsigned first, so that zeros come in from the left: a signed -1 shifted by 1
		// gives 2^63 - 1.
		return wrapped(this, BigInt.asUintN(64, this.value) >> BigInt(bits & 63));
	}

	equals(other: LongLike): boolean {
		// Values are compared and kinds are not; a text that is no integer throws instead of being
		// unequal.
		return this.value === toBigInt(other);
	}

	/** Negative when this one is smaller, positive when it is greater. */
	compare(other: LongLike): -1 | 0 | 1 {
		const value = toBigInt(other);
		return this.value < value ? -1 : this.value > value ? 1 : 0;
	}

	toBigInt(): bigint {
		return this.value;
	}

	/** The nearest number: exact up to 2^53. */
	toNumber(): number {
		return Number(this.value);
	}

	/** The low 32 bits. */
	toInt(): number {
		return Number(BigInt.asIntN(32, this.value));
	}

	override toString(radix?: number): string {
		return this.value.toString(radix);
	}

	/** Comparisons with `<` and the like stay exact; arithmetic on what no number holds exactly fails. */
	[Symbol.toPrimitive](hint: string): string | number | bigint {
		return hint === 'string' ? this.toString() : exactNumber(this.value);
	}

	toJSON(): unknown {
		const value = exactNumber(this.value);
		return typeof value === 'number' ? value : { $numberLong: this.toString() };
	}

	inspect(): string {
		return `new Long("${this.value}"${this.unsigned ? ', undefined, true' : ''})`;
	}
}
