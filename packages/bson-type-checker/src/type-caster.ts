import {
	Binary,
	BSONRegExp,
	BSONSymbol,
	Code,
	Decimal128,
	Double,
	Int32,
	Long,
	MaxKey,
	MinKey,
	ObjectId,
	Timestamp,
} from '@gannet/bson';
import { isPlainRecord } from '@gannet/gannet-utils';
import { readDate } from './date-text';
import { plainText, textForm } from './text';

/** The name of a value's BSON type. A plain number has the smallest type that holds it. */
export function type(value: unknown): string {
	if (typeof value === 'number') return numberType(value);
	if (typeof value === 'object' && value !== null && '_bsontype' in value && typeof value._bsontype === 'string')
		return tagType(value._bsontype);
	return Array.isArray(value) ? 'Array' : Object.prototype.toString.call(value).slice('[object '.length, -1);
}

function numberType(value: number): string {
	if (value === (value | 0)) return 'Int32';
	return Number.isSafeInteger(value) ? 'Int64' : 'Double';
}

function tagType(tag: string): string {
	switch (tag) {
		case 'Long':
			return 'Int64';
		case 'ObjectID':
			return 'ObjectId';
		case 'Symbol':
			return 'BSONSymbol';
		default:
			return tag;
	}
}

/** Each type that values can be converted to, in the order in which menus list them. */
const conversions = {
	Array: (value: unknown): unknown[] => (Array.isArray(value) ? value : isPlainRecord(value) ? [] : [value]),
	Binary: (value: unknown) =>
		new Binary(value instanceof Uint8Array ? value.slice() : new TextEncoder().encode(textForm(value))),
	Boolean: toBoolean,
	Code: (value: unknown) => new Code(plainText(value)),
	Date: (value: unknown) => (isNumeric(value) ? new Date(Number(value)) : readDate(plainText(value))),
	Decimal128: (value: unknown) => new Decimal128(plainText(value)),
	Double: toDouble,
	Int32: toInt32,
	Int64: toInt64,
	MaxKey: () => new MaxKey(),
	MinKey: () => new MinKey(),
	Null: () => null,
	Object: (value: unknown): Record<string, unknown> => (isPlainRecord(value) ? value : {}),
	ObjectId: (value: unknown) => (typeof value === 'string' && value ? new ObjectId(value) : new ObjectId()),
	BSONRegExp: (value: unknown) => new BSONRegExp(plainText(value)),
	String: textForm,
	BSONSymbol: (value: unknown) => new BSONSymbol(plainText(value)),
	Timestamp: toTimestamp,
	Undefined: () => undefined,
};

export type CastableType = keyof typeof conversions;

/** Converts a value to the type of that name, or throws with a message for the user. */
export function cast<Name extends CastableType>(value: unknown, type: Name): ReturnType<(typeof conversions)[Name]>;
export function cast(value: unknown, type: string): unknown;
export function cast(value: unknown, type: string): unknown {
	if (!Object.hasOwn(conversions, type)) return value;
	const result = conversions[type as CastableType](value);
	return result === '[object Object]' && result !== value ? '' : result;
}

/** The names of the types that `cast` converts to. */
export function castableTypes(highPrecisionSupport = false): CastableType[] {
	const names = Object.keys(conversions) as CastableType[];
	return highPrecisionSupport === true ? names : names.filter(name => name !== 'Decimal128');
}

const isBSONNumber = (value: unknown) =>
	value instanceof Int32 || value instanceof Double || value instanceof Long || value instanceof Decimal128;

const isNumeric = (value: unknown) =>
	value === null ||
	typeof value === 'number' ||
	typeof value === 'boolean' ||
	value instanceof Date ||
	isBSONNumber(value);

/** The number that a value or its text stands for, else NaN. */
function readNumber(value: unknown): number {
	return Number(isNumeric(value) ? value : plainText(value));
}

/** The whole number that a value or its text stands for, without a fraction. Ids have more digits than a number holds. */
function readInteger(value: unknown): bigint | undefined {
	const text = plainText(value).trim();
	if (/^0(x[\da-f]+|o[0-7]+|b[01]+)$/i.test(text)) return BigInt(text);
	const [, sign, whole, fraction = '', power = 0] = /^([-+]?)(\d+)(?:\.(\d*))?(?:e([-+]?\d{1,3}))?$/i.exec(text) ?? [];
	if (whole) {
		const length = Math.max(whole.length + Number(power), 0);
		return BigInt(`${sign}0${(whole + fraction).slice(0, length).padEnd(length, '0')}`);
	}
	const number = readNumber(value);
	return Number.isFinite(number) ? BigInt(Math.trunc(number)) : undefined;
}

/** Refuses what stands in a number's field before its first digit is typed: the platform reads blanks as 0. */
function refuseUnfinished(value: unknown, type: string) {
	if (typeof value === 'string' && /^\s*-?\s*$/.test(value))
		throw new Error(`Value '${value}' is not a valid ${type} value`);
}

function toBoolean(value: unknown): boolean {
	if (typeof value !== 'string') return Boolean(isBSONNumber(value) ? Number(value) : value);
	const text = value.toLowerCase();
	if (text !== 'true' && text !== 'false') throw new Error(`'${value}' is not a valid boolean string`);
	return text === 'true';
}

function toDouble(value: unknown): Double {
	refuseUnfinished(value, 'Double');
	if (typeof value === 'string' && value.endsWith('.'))
		throw new Error('Please enter at least one digit after the decimal');
	const number = readNumber(value);
	// Words become NaN, but digits would be lost.
	if (!Number.isFinite(number) && /\p{Nd}/u.test(plainText(value))) {
		const text = plainText(value);
		const isTooLarge = !Number.isNaN(number);
		throw new Error(
			isTooLarge ? `Value ${text} is outside the valid Double range` : `${text} is not a valid double format`,
		);
	}
	return new Double(number);
}

function toInt32(value: unknown): Int32 {
	refuseUnfinished(value, 'Int32');
	const number = readNumber(value);
	if (!(number >= -(2 ** 31) && number <= 2 ** 31 - 1))
		throw new Error(`Value ${number} is outside the valid Int32 range`);
	return new Int32(number);
}

function toInt64(value: unknown): Long {
	refuseUnfinished(value, 'Int64');
	const integer = value === null ? undefined : readInteger(value);
	if (integer === undefined || BigInt.asIntN(64, integer) !== integer)
		throw new Error(`Value ${plainText(value)} is outside the valid Int64 range`);
	return new Long(integer);
}

/** What is no timestamp becomes 0: timestamps can't be edited as text, so nobody could mend a failure. */
function toTimestamp(value: unknown): Timestamp {
	const integer = readInteger(value) ?? 0n;
	return new Timestamp(BigInt.asUintN(64, integer) === integer ? integer : 0n);
}
