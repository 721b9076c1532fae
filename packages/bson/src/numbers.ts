import { BSONError } from './bson-error';
import { BSONValue } from './bson-value';

const readNumber = (value: number | string): number => {
	if (typeof value === 'number') return value;
	const number = value.trim() === '' ? Number.NaN : Number(value);
	if (Number.isNaN(number) && value !== 'NaN') throw new BSONError(`${JSON.stringify(value)} is not a number`);
	if (!Number.isFinite(number) && /\d/.test(value)) throw new BSONError(`${value} is too large a number`);
	return number;
};

/** Whether a plain value is written as an Int32. */
export const isInt32 = (value: unknown): value is number =>
	typeof value === 'number' && value === (value | 0) && !Object.is(value, -0);

const numberText = (value: number, radix?: number) => (Object.is(value, -0) ? '-0' : value.toString(radix));

/**
 * A double as relaxed Extended JSON has it: plain, unless reading that gives something else. A whole number of 16 to 19
 * digits would become a Long, and of another value, as JSON rounds its last digits.
 */
export function doubleToJSON(value: number): unknown {
	const looksLikeLong = Math.abs(value) > Number.MAX_SAFE_INTEGER && Math.abs(value) < 2 ** 63;
	const isPlain = Number.isFinite(value) && !Object.is(value, -0) && !looksLikeLong;
	return isPlain ? value : { $numberDouble: numberText(value) };
}

export class Double extends BSONValue {
	readonly _bsontype = 'Double';
	readonly value: number;

	constructor(value: number | string) {
		super();
		this.value = readNumber(value);
	}

	static fromString(text: string): Double {
		return new Double(text);
	}

	override valueOf(): number {
		return this.value;
	}

	override toString(radix?: number): string {
		return numberText(this.value, radix);
	}

	toJSON(): unknown {
		return doubleToJSON(this.value);
	}

	inspect(): string {
		return `new Double(${this.toString()})`;
	}
}

export class Int32 extends BSONValue {
	readonly _bsontype = 'Int32';
	readonly value: number;

	/** Drops a fraction; a number beyond 32 bits is refused. */
	constructor(value: number | string) {
		super();
		const number = Math.trunc(readNumber(value));
		this.value = number | 0;
		if (this.value !== number) throw new BSONError(`${value} is outside the range of Int32`);
	}

	static fromString(text: string): Int32 {
		return new Int32(text);
	}

	override valueOf(): number {
		return this.value;
	}

	override toString(radix?: number): string {
		return this.value.toString(radix);
	}

	toJSON(): number {
		return this.value;
	}

	inspect(): string {
		return `new Int32(${this.value})`;
	}
}
