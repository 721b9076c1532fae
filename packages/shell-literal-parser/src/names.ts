import {
	Binary,
	BSONRegExp,
	BSONSymbol,
	Code,
	DBRef,
	Decimal128,
	Double,
	fromHex,
	Int32,
	Long,
	MaxKey,
	MinKey,
	ObjectId,
	Timestamp,
	UUID,
} from '@gannet/bson';
import { ISODate } from './iso-date';

// biome-ignore lint/suspicious/noExplicitAny: whoever types a call decides what it gets
export type Callable = (...args: any[]) => unknown;

/** The only names that a text may use as values. */
export const GLOBALS: Record<string, unknown> = {
	Infinity: Number.POSITIVE_INFINITY,
	NaN: Number.NaN,
	undefined,
};

const PLAIN_CALL_FUNCTIONS: Record<string, Callable> = {
	Date: () => Date(),
};

const NEW_CALL_FUNCTIONS: Record<string, Callable> = {
	Date: (...args: []) => new Date(...args),
};

/** Functions that do the same with and without `new`. */
const BSON_CONSTRUCTORS: Record<string, Callable> = {
	RegExp: (pattern, flags) => new RegExp(pattern, flags),
	// Patterns may have options that only the server understands, such as "x".
	BSONRegExp: (pattern, options) => new BSONRegExp(pattern, options),
	Binary: (bytes, subtype = Binary.SUBTYPE_DEFAULT) => {
		if (!Array.isArray(bytes)) throw new TypeError('Binary takes a list of bytes; BinData takes Base64 text');
		return new Binary(bytes.map(toByte), toByte(subtype));
	},
	BinData: (subtype, base64) => Binary.createFromBase64(base64, toByte(subtype)),
	UUID: text => (text === undefined ? new UUID() : new Binary(fromHex(text.replaceAll('-', '')), Binary.SUBTYPE_UUID)),
	Code: (code, scope) => new Code(code, scope),
	DBRef: (collection, id, database, fields) => new DBRef(collection, id, database, fields),
	Decimal128: value => new Decimal128(String(value)),
	NumberDecimal: value => new Decimal128(String(value)),
	Double: value => new Double(value),
	Int32: value => new Int32(value),
	NumberInt: value => {
		const integer = Number.parseInt(value, 10);
		if (Number.isNaN(integer)) throw new TypeError(`${JSON.stringify(value)} is not a number`);
		return integer;
	},
	Long: (low, high) => new Long(low, high),
	NumberLong: value => Long.fromValue(value),
	Int64: value => Long.fromValue(value),
	Map: entries => new Map(entries),
	MaxKey: () => new MaxKey(),
	MinKey: () => new MinKey(),
	ObjectID: id => new ObjectId(id),
	ObjectId: id => new ObjectId(id),
	BSONSymbol: text => new BSONSymbol(String(text)),
	Symbol: text => new BSONSymbol(String(text)),
	Timestamp: (first, second) => new Timestamp(second === undefined ? first : { t: first, i: second }),
	ISODate,
};

/** A number that isn't one would be cut down to a byte when it is written. */
function toByte(value: unknown): number {
	const byte = Number(value);
	if (byte !== (byte & 255)) throw new RangeError(`A byte is a whole number from 0 to 255, not ${value}`);
	return byte;
}

/** These take a number of many digits as it is written, and keep what they can. */
export const EXACT_NUMBER_FUNCTIONS = ['Decimal128', 'NumberDecimal', 'NumberLong', 'Int64', 'Double'];

/** The only names that a text may call. */
export const GLOBAL_FUNCTIONS = [BSON_CONSTRUCTORS, NEW_CALL_FUNCTIONS, PLAIN_CALL_FUNCTIONS].flatMap(Object.keys);

export function getScopeFunction(name: string, hasNew: boolean): Callable {
	const table = [hasNew ? NEW_CALL_FUNCTIONS : PLAIN_CALL_FUNCTIONS, BSON_CONSTRUCTORS].find(table =>
		Object.hasOwn(table, name),
	);
	if (!table) throw new Error(`Attempted to access scope property '${name}' that doesn't exist`);
	return table[name];
}

interface AllowedMethods {
	/** Receives the calls of the form Name.method(…). */
	class: unknown;
	/** Names of its static methods and of those that its values have, or the name of another entry with the same ones. */
	allowedMethods: ReadonlySet<string> | string;
}

const METHOD_ALLOW_LIST: Record<string, AllowedMethods> = {
	Math: {
		class: Math,
		allowedMethods: new Set(
			`abs acos acosh asin asinh atan atan2 atanh cbrt ceil clz32 cos cosh exp expm1 floor fround hypot imul log log10
			log1p log2 max min pow random round sign sin sinh sqrt tan tanh trunc`.split(/\s+/),
		),
	},
	Date: {
		class: Date,
		allowedMethods: new Set([
			...['now', 'parse', 'UTC', 'getTime', 'valueOf', 'getTimezoneOffset', 'getDay', 'getUTCDay', 'setTime'],
			...['FullYear', 'Month', 'Date', 'Hours', 'Minutes', 'Seconds', 'Milliseconds'].flatMap(part => [
				`get${part}`,
				`getUTC${part}`,
				`set${part}`,
				`setUTC${part}`,
			]),
			...['toString', 'toDateString', 'toTimeString', 'toISOString', 'toUTCString', 'toJSON'],
		]),
	},
	ISODate: { class: Date, allowedMethods: 'Date' },
	ObjectId: {
		class: ObjectId,
		allowedMethods: new Set(['createFromTime', 'createFromHexString', 'getTimestamp', 'toHexString', 'toString']),
	},
	ObjectID: { class: ObjectId, allowedMethods: 'ObjectId' },
	Binary: { class: Binary, allowedMethods: new Set(['createFromBase64', 'createFromHexString']) },
	Long: { class: Long, allowedMethods: new Set(['fromBits', 'fromNumber', 'fromString']) },
	Decimal128: { class: Decimal128, allowedMethods: new Set(['fromString']) },
};

export function isMethodWhitelisted(className: string, method: string): boolean {
	if (!Object.hasOwn(METHOD_ALLOW_LIST, className)) return false;
	const { allowedMethods } = METHOD_ALLOW_LIST[className];
	return typeof allowedMethods === 'string' ? isMethodWhitelisted(allowedMethods, method) : allowedMethods.has(method);
}

export function getClass(name: string): unknown {
	if (!Object.hasOwn(METHOD_ALLOW_LIST, name))
		throw new Error(`Attempted to access member '${name}' that doesn't exist`);
	return METHOD_ALLOW_LIST[name].class;
}
