/*
 * Converts values to Extended JSON and back. Writing walks a value into a tree of plain JSON
 * values, wrapping what JSON can't tell apart in objects such as { $date: ... }, and leaves the
 * text to JSON.stringify. Reading starts from JSON.parse, which runs a second time if long
 * integers had to be shielded from rounding, and then replaces wrappers by the values they stand
 * for. Both walks pass the relaxed flag and a depth down, and the depth bounds the nesting.
 */
import { setField } from '@gannet/gannet-utils';
import type { AnyBSONValue } from './any-bson-value';
import { Binary, UUID } from './binary';
import { BSONError } from './bson-error';
import { BSONValue } from './bson-value';
import { Decimal128 } from './decimal128';
import { dateOf, timeOf } from './distant-dates';
import type { Document } from './document';
import { checkDepth } from './limits';
import { Long } from './long';
import { Double, doubleToJSON, Int32 } from './numbers';
import { ObjectId } from './object-id';
import { BSONRegExp, BSONSymbol, Code, DBRef, MaxKey, MinKey } from './other-values';
import { isRealDay } from './real-day';
import { Timestamp } from './timestamp';
import { typeName } from './type-name';
import { isDouble } from './typed-integer';
import { asItWasRead, wholeDoublesOf } from './whole-doubles';

export interface EJSONOptions {
	/**
	 * Relaxed, the default, has plain numbers and readable dates. Canonical keeps every type: in texts each number says
	 * what it is, and plain numbers read back become Int32 where they fit, else Long, else Double, or Decimal128 for more digits.
	 */
	relaxed?: boolean;
}

/** Whatever it is: its reader knows, as with `JSON.parse`. */
type Value = Document[string];

type Replacer = ((this: unknown, name: string, value: unknown) => unknown) | (string | number)[] | null;

export function parse(text: string, options?: EJSONOptions): Value {
	// Parsing first makes malformed text fail here, so the rewriting below sees valid JSON only.
	// This result is used unless a long integer was quoted.
	const value = JSON.parse(text);
	const exact = longInteger.test(text) ? quoteLongIntegers(text, options?.relaxed ?? true) : text;
	return deserialize(exact === text ? value : JSON.parse(exact), options);
}

/** Takes what `JSON.stringify` takes, and the options last. */
export function stringify(value: unknown, options?: EJSONOptions): string;
export function stringify(value: unknown, replacer?: Replacer, space?: string | number, options?: EJSONOptions): string;
export function stringify(
	value: unknown,
	second?: Replacer | EJSONOptions,
	space?: string | number,
	options?: EJSONOptions,
) {
	// A falsy second argument counts as an absent replacer, so stringify(value, null, 2, options)
	// takes its options from the fourth place. An object that is no array is the options.
	const isReplacer = !second || typeof second === 'function' || Array.isArray(second);
	const tree = serialize(value, isReplacer ? options : second);
	return JSON.stringify(tree, (isReplacer ? second : undefined) as (string | number)[], space);
}

/** The plain JSON values that stand for a value. */
export function serialize(value: unknown, { relaxed = true }: EJSONOptions = {}): Value {
	return write(value, relaxed, 0);
}

/** The value that plain JSON values stand for. */
export function deserialize(value: unknown, { relaxed = true }: EJSONOptions = {}): Value {
	return read(value, relaxed, 0);
}

function write(value: unknown, relaxed: boolean, depth: number): unknown {
	switch (typeof value) {
		case 'number':
			return relaxed ? doubleToJSON(value) : writeNumber(plainNumber(value), relaxed);
		case 'bigint':
			return writeNumber(new Long(value), relaxed);
		case 'object':
			return value === null ? null : writeObject(value, relaxed, depth);
		case 'undefined':
			// JSON.stringify leaves out a field that is undefined and writes null for one in an
			// array.
			return relaxed ? undefined : { $undefined: true };
		default:
			return value;
	}
}

function writeNumber(number: Int32 | Long | Double, relaxed: boolean): unknown {
	if (relaxed) return number.toJSON();
	switch (number._bsontype) {
		case 'Int32':
			return { $numberInt: number.toString() };
		case 'Long':
			return { $numberLong: number.toString() };
		case 'Double': {
			const text = number.toString();
			// A whole double keeps a fraction in its text, so that 5 gives "5.0" and can't be
			// taken for an integer; "1e+21" and "NaN" stay as they are.
			return { $numberDouble: /^-?\d+$/.test(text) ? `${text}.0` : text };
		}
	}
}

function writeObject(object: object, relaxed: boolean, depth: number): unknown {
	checkDepth(depth);
	if (Array.isArray(object)) {
		const typed = relaxed ? undefined : wholeDoublesOf(object);
		return object.map((item, index) => write(typed ? asItWasRead(typed, index, item) : item, relaxed, depth + 1));
	}
	if (object instanceof BSONValue) return writeBSONValue(object as AnyBSONValue, relaxed, depth);
	const prototype = Object.getPrototypeOf(object);
	if (prototype === Object.prototype || prototype === null) return writeFields(object, relaxed, depth);
	// Has to come before the look for toJSON: a Date has that method too, and it would give a bare
	// text without the type.
	switch (typeName(object)) {
		case 'Date':
			return { $date: writeDate(object as Date, relaxed) };
		case 'RegExp':
			return BSONRegExp.fromRegExp(object as RegExp).toJSON();
		case 'Uint8Array':
			return new Binary(object as Uint8Array).toJSON();
		case 'Map':
			// Keys become property names: 1 and "1" fall together, and the later entry wins.
			return writeFields(Object.fromEntries(object as Map<string, unknown>), relaxed, depth);
	}
	if ('toJSON' in object && typeof object.toJSON === 'function') return write(object.toJSON(), relaxed, depth);
	return writeFields(object, relaxed, depth);
}

function writeBSONValue(value: AnyBSONValue, relaxed: boolean, depth: number): unknown {
	switch (value._bsontype) {
		case 'Int32':
		case 'Long':
		case 'Double':
			return writeNumber(value, relaxed);
		// What these two give may hold further values, such as those in a scope, so their fields
		// are written in turn. The types below give the same JSON in both modes.
		case 'DBRef':
		case 'Code':
			return writeFields(value.toJSON(), relaxed, depth);
		default:
			return value.toJSON();
	}
}

function writeFields(object: Document, relaxed: boolean, depth: number): Document {
	const document: Document = {};
	const typed = relaxed ? undefined : wholeDoublesOf(object);
	for (const name of Object.keys(object)) {
		const value = typed ? asItWasRead(typed, name, object[name]) : object[name];
		setField(document, name, write(value, relaxed, depth + 1));
	}
	return document;
}

export const lastReadableDate = Date.UTC(9999, 11, 31, 23, 59, 59, 999);

function writeDate(date: Date, relaxed: boolean): unknown {
	const time = timeOf(date);
	if (time === undefined) throw new BSONError('An invalid date has no Extended JSON');
	// A time that only a bigint holds lies outside these bounds, so toISOString, which throws for
	// an invalid date, isn't reached with one. The time 0 gives "1970-01-01T00:00:00Z", and -1
	// gives { $numberLong: "-1" }.
	return relaxed && time >= 0 && time <= lastReadableDate
		? date.toISOString().replace('.000Z', 'Z')
		: { $numberLong: String(time) };
}

/** The type that a plain number has where types are kept. */
function plainNumber(value: number): Int32 | Long | Double {
	if (!Number.isInteger(value) || Object.is(value, -0)) return new Double(value);
	if (value === (value | 0)) return new Int32(value);
	// The upper bound is exclusive, as 2^63 is one more than a signed Long holds. So 5 has become
	// Int32 above, 2^31 becomes Long, and 2^63 Double.
	return value >= -(2 ** 63) && value < 2 ** 63 ? new Long(value) : new Double(value);
}

function read(value: unknown, relaxed: boolean, depth: number): unknown {
	if (typeof value === 'number') {
		// JSON has no infinity: this is what it makes of 1e400.
		if (Math.abs(value) === Number.POSITIVE_INFINITY) throw new BSONError('A number is too large to be stored');
		return relaxed ? value : plainNumber(value);
	}
	if (typeof value !== 'object' || value === null) return value;
	checkDepth(depth);
	if (Array.isArray(value)) return value.map(item => read(item, relaxed, depth + 1));
	const names = Object.keys(value);
	// The first name alone decides: { a: 1, $oid: "..." } is an ordinary document.
	if (names[0]?.startsWith('$')) {
		const special = readWrapper(value, names, relaxed, depth);
		if (special !== notSpecial) return special;
	}
	const document: Document = {};
	for (const name of names) setField(document, name, read((value as Document)[name], relaxed, depth + 1));
	return DBRef.fromDocument(document);
}

/**
 * A mark of its own, as undefined is a proper result: { $undefined: true } reads as that.
 */
const notSpecial = Symbol();

/** Reads a document that stands for a value of another type. */
function readWrapper(wrapper: Document, names: string[], relaxed: boolean, depth: number): unknown {
	const [name] = names;
	const content = wrapper[name];
	// The one wrapper that may have two fields, and in this order: with $scope first it remains a
	// document.
	if (
		name === '$code' &&
		typeof content === 'string' &&
		(names.length === 1 || (names.length === 2 && names[1] === '$scope'))
	)
		return new Code(content, names.length === 2 ? (read(wrapper.$scope, relaxed, depth + 1) as Document) : null);
	if (names.length > 1) return notSpecial;
	const refuse = (): never => {
		throw new BSONError(`${JSON.stringify(wrapper)} is not valid Extended JSON`);
	};
	const text = (value: unknown = content): string => (typeof value === 'string' ? value : refuse());
	switch (name) {
		case '$oid':
			return new ObjectId(text());
		case '$numberInt':
			// Int32 itself would drop the fraction of "1.5" and take "1e3", so the text is checked
			// first.
			return promote(new Int32(/^[-+]?\d+$/.test(text()) ? content : refuse()), relaxed);
		case '$numberDouble':
			return promote(new Double(text()), relaxed);
		case '$numberLong':
			return promote(Long.fromStringStrict(text()), relaxed);
		case '$numberDecimal':
			return new Decimal128(text());
		case '$date':
			return readDate(content) ?? refuse();
		case '$binary':
			// Checked before parseInt, which would read "4z" as 4.
			if (!/^[\da-f]{1,2}$/i.test(text(content?.subType))) refuse();
			return Binary.createFromBase64(text(content.base64), Number.parseInt(content.subType, 16));
		case '$uuid':
			return new UUID(text());
		case '$timestamp':
			return new Timestamp(typeof content?.t === 'number' ? content : refuse());
		case '$regularExpression':
			return BSONRegExp.fromStored(text(content?.pattern), text(content?.options));
		case '$symbol':
			return new BSONSymbol(text());
		case '$minKey':
			return content === 1 ? new MinKey() : refuse();
		case '$maxKey':
			return content === 1 ? new MaxKey() : refuse();
		case '$dbPointer':
			return read(content, relaxed, depth + 1);
		case '$undefined':
			return content === true ? undefined : refuse();
		default:
			// Unknown names stay documents, as { $gt: 5 } does.
			return notSpecial;
	}
}

/**
 * Relaxed reading unwraps numbers, but a Long only as far as a number is exact: "42" gives 42,
 * while "9007199254740993" stays a Long.
 */
const promote = (number: Int32 | Long | Double, relaxed: boolean) => {
	if (!relaxed) return number;
	const plain = number instanceof Long ? number.toNumber() : number.value;
	return number instanceof Long && !Number.isSafeInteger(plain) ? number : plain;
};

/**
 * Captures the day and the zone, if any. A zone needs a time before it, and years beyond four
 * digits need a sign and six.
 */
const isoDate = /^((?:\d{4}|[+-]\d{6})-\d\d-\d\d)(?:T\d\d:\d\d(?::\d\d(?:\.\d+)?)?(Z|[+-]\d\d:?\d\d)?)?$/;

/** Texts are read as UTC unless they name a zone. */
function readDate(content: unknown): Date | undefined {
	const milliseconds = (content as Document | null)?.$numberLong;
	// Goes through dateOf, which remembers milliseconds beyond the range of a Date; a text that is
	// no integer throws.
	if (typeof milliseconds === 'string') return dateOf(Long.fromStringStrict(milliseconds).value);
	const time = typeof content === 'string' ? readISODate(content) : content;
	return typeof time !== 'number' || Number.isNaN(time) ? undefined : new Date(time);
}

function readISODate(text: string): number {
	const [, day, zone] = isoDate.exec(text) ?? [];
	if (!day || !isRealDay(day)) return Number.NaN;
	// Date.parse takes a day alone as UTC but a time without a zone as local, so only the latter
	// gets a Z: "2024-05-01T10:00" becomes "2024-05-01T10:00Z".
	return Date.parse(text.includes('T') && !zone ? `${text}Z` : text);
}

/** Finds whole numbers alone: large documents are full of coordinates and ids, and reading them twice takes long. */
const longInteger = /(?<![\w".])\d{16,}(?![\w".])/;

/**
 * Numbers of more digits than a number holds would change in `JSON.parse`. Those that fit into 64 bits become Long, and the
 * others Decimal128 where types are kept.
 */
function quoteLongIntegers(text: string, relaxed: boolean): string {
	let isText = false;
	// An escaped quote is matched first as one token, so that it doesn't flip the flag inside a
	// text. A number is matched whole, so the digits before the point in 12345678901234567.5
	// aren't taken for an integer.
	return text.replace(/\\.|"|-?\d[\d.eE+-]*/g, token => {
		if (token === '"') isText = !isText;
		// Sixteen digits may still be exact: 1234567890123456 stays, while 9007199254740993 goes
		// on to be quoted.
		if (isText || !/^-?\d{16,}$/.test(token) || Number.isSafeInteger(Number(token))) return token;
		const value = BigInt(token);
		// A value that the cut to 64 bits leaves unchanged fits; 9223372036854775808 would turn
		// negative.
		if (BigInt.asIntN(64, value) === value) return `{"$numberLong":"${token}"}`;
		return relaxed || isDouble(token) ? token : `{"$numberDecimal":"${token}"}`;
	});
}
