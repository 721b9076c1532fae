import { BSONError } from './bson-error';
import { BSONValue } from './bson-value';
import { Long } from './long';

/** The server's own moment of a change: seconds since 1970 and the change's number within the second. */
export class Timestamp extends BSONValue {
	readonly _bsontype = 'Timestamp';
	readonly t: number;
	readonly i: number;

	/** From both parts, or from the 64-bit value whose high half is `t`. */
	constructor(value: { t: number; i: number } | Long | bigint | number) {
		super();
		if (typeof value === 'object' && !(value instanceof Long)) {
			this.t = readPart('t', value.t);
			this.i = readPart('i', value.i);
			return;
		}
		const bits = BigInt.asUintN(64, Long.fromValue(value, typeof value !== 'object' && value >= 0).value);
		this.t = Number(bits >> 32n);
		this.i = Number(bits & 0xffffffffn);
	}

	static readonly MAX_VALUE = new Timestamp({ t: 0xffffffff, i: 0xffffffff });

	static fromInt(value: number): Timestamp {
		return new Timestamp(value);
	}

	static fromNumber(value: number): Timestamp {
		return new Timestamp(value);
	}

	static fromBits(low: number, high: number): Timestamp {
		return new Timestamp({ t: high >>> 0, i: low >>> 0 });
	}

	static fromString(text: string): Timestamp {
		return new Timestamp(Long.fromString(text, true));
	}

	toBigInt(): bigint {
		return (BigInt(this.t) << 32n) | BigInt(this.i);
	}

	/** The 64-bit value in decimal. */
	override toString(): string {
		return this.toBigInt().toString();
	}

	toJSON(): unknown {
		return { $timestamp: { t: this.t, i: this.i } };
	}

	inspect(): string {
		return `new Timestamp({ t: ${this.t}, i: ${this.i} })`;
	}
}

function readPart(name: 't' | 'i', part: number): number {
	const value = Number(part); // also of an Int32
	if (value !== value >>> 0)
		throw new BSONError(`The part ${name} of a Timestamp is a whole number from 0 to 4294967295`);
	return value;
}
