/*
 * Converts values from one BSON type to another for `$convert` and its shorthands such as
 * `$toInt`. All of them end in the `conversions` table, which is keyed by type name. Numbers are
 * mostly read by way of text: `numberText` brings numbers, booleans, dates and strings into one
 * notation, and the target type parses that. Input that can't be converted raises a
 * `ConversionFailure`, the one error that `$convert` answers with `onError`. Null input is dealt
 * with before the table is reached.
 */
import { Binary, BSONType, Decimal128, Double, Int32, Long, ObjectId, Timestamp } from '@gannet/bson';
import { CommandError } from '../../errors';
import { maxLong, minLong, toNumber } from '../numbers';
import { isNullish, isNumeric, isTruthy, typeName } from '../values';
import { named, type Operator, positional } from './operator';

/**
 * The return type `never` lets callers write `return refuse(...)` whatever they return themselves,
 * or call it as a plain statement that ends the function.
 */
function refuse(value: unknown, type: string, why = ''): never {
	const found = typeName(value);
	throw new CommandError(
		'ConversionFailure',
		why || `Unsupported conversion from ${found} to ${type} in $convert with no onError value`,
	);
}

/**
 * Documents, arrays and other types without a case here are refused; binary data becomes base64.
 */
export function toText(value: unknown): string {
	if (typeof value === 'string') return value;
	if (value instanceof Date) return value.toISOString();
	if (value instanceof Binary) return value.toBase64();
	if (typeof value === 'boolean' || isNumeric(value) || value instanceof ObjectId || value instanceof Timestamp)
		return String(value);
	return refuse(value, 'string');
}

/** What `toNumber` and the like read: numbers, booleans, dates and texts. */
function numberText(value: unknown, type: string): string {
	if (isNumeric(value)) return value.toString();
	if (typeof value === 'boolean') return value ? '1' : '0';
	// A date counts as its milliseconds for long, double and decimal; for int it falls through and
	// is refused.
	if (value instanceof Date && type !== 'int') return String(value.getTime());
	if (typeof value !== 'string') return refuse(value, type);
	const isWhole = type === 'int' || type === 'long';
	// The form applies to strings only. The string '1.5' is refused for an int, while the double
	// 1.5 has returned above and is truncated later.
	const form = isWhole ? /^[-+]?\d+$/ : /^[-+]?(\d+\.?\d*|\.\d+)(e[-+]?\d+)?$|^[-+]?(infinity|inf|nan)$/i;
	if (!form.test(value)) refuse(value, type, `Failed to parse number '${value}' in $convert with no onError value`);
	return value;
}

function toWhole(value: unknown, type: 'int' | 'long'): bigint {
	const text = numberText(value, type);
	// Plain digits go straight to a bigint, so '9007199254740993' keeps its last digit, which a
	// double would lose. Texts with a fraction or an exponent take the way through a number and
	// are cut toward zero: -1.7 gives -1.
	const exact = /^[-+]?\d+$/.test(text) ? BigInt(text.replace('+', '')) : undefined;
	const number = Math.trunc(Number(text));
	const overflow = `Conversion would overflow target type in $convert with no onError value: ${text}`;
	// Must come before `BigInt(number)`, which throws a RangeError for NaN and infinities;
	// `onError` wouldn't catch that.
	if (!Number.isFinite(number)) refuse(value, type, overflow);
	const result = exact ?? BigInt(number);
	const [least, most] = type === 'int' ? [-0x80000000n, 0x7fffffffn] : [minLong, maxLong];
	return result < least || result > most ? refuse(value, type, overflow) : result;
}

function toDate(value: unknown): Date {
	if (value instanceof Date) return value;
	if (value instanceof ObjectId) return value.getTimestamp();
	if (value instanceof Timestamp) return new Date(value.t * 1000);
	// Numbers are milliseconds, cut to whole ones. An int is left out on purpose of this branch
	// and is refused by the next check, as it isn't a string either.
	if (isNumeric(value) && !(value instanceof Int32)) return new Date(Math.trunc(toNumber(value)));
	if (typeof value !== 'string') return refuse(value, 'date');
	return parseDate(value);
}

/** ISO 8601 and its common relatives; without a zone the text means UTC. */
export function parseDate(text: string): Date {
	// Recognizes a zone at the end, such as `Z`, `+02:00`, `+0200`, `GMT` or `UTC`.
	const hasZone = /(z|[+-]\d\d:?\d\d|gmt|utc)$/i.test(text.trim());
	// JavaScript reads a bare date like 2024-05-01 as UTC but takes a date with a time as local,
	// so a `Z` is added to the latter: 2024-05-01T10:00 is parsed as 10:00 UTC on any host. A text
	// without a digit fails at once.
	const time = /\d/.test(text)
		? Date.parse(hasZone || /^\d{4}(-\d\d){0,2}$/.test(text) ? text : `${text}Z`)
		: Number.NaN;
	if (!Number.isNaN(time)) return new Date(time);
	throw new CommandError('ConversionFailure', `Error parsing date string '${text}'`);
}

function toObjectId(value: unknown): ObjectId {
	if (value instanceof ObjectId) return value;
	if (typeof value !== 'string') return refuse(value, 'objectId');
	if (!/^[\da-f]{24}$/i.test(value))
		refuse(value, 'objectId', `Failed to parse objectId '${value}' in $convert with no onError value`);
	return new ObjectId(value);
}

const conversions: Record<string, (value: unknown) => unknown> = {
	// `Number` knows infinity only under its full name with a capital I, so 'inf' and '-INFINITY'
	// are rewritten first. 'nan' in any case becomes NaN by itself.
	double: value => new Double(Number(numberText(value, 'double').replace(/inf(inity)?/i, 'Infinity'))),
	string: toText,
	objectId: toObjectId,
	bool: isTruthy,
	date: toDate,
	int: value => new Int32(Number(toWhole(value, 'int'))),
	long: value => new Long(toWhole(value, 'long')),
	decimal: value =>
		value instanceof Decimal128 ? value : Decimal128.fromStringWithRounding(numberText(value, 'decimal')),
};

function convert(value: unknown, to: unknown): unknown {
	// A numeric `to` is looked up in `BSONType` by its number to get the type name. Without a
	// match the number itself becomes the name, and the error below reports it.
	const numbered = isNumeric(to) && Object.entries(BSONType).find(([, number]) => number === toNumber(to))?.[0];
	const type = numbered || String(to);
	// Looks at own keys only, so a `to` such as 'constructor' isn't answered by what every object
	// inherits.
	const conversion = Object.hasOwn(conversions, type) ? conversions[type] : undefined;
	// The code differs from `ConversionFailure`, so a wrong `to` is reported even if `onError` is
	// given.
	if (!conversion) throw new CommandError('BadValue', `Unknown type name: ${type}`);
	return conversion(value);
}

/**
 * Takes null to null without calling the conversion. There is no `onError` here, so a failure
 * reaches the caller as an error.
 */
const shorthand = (type: string) =>
	positional(1, 1, value => (isNullish(value) ? null : (conversions[type] as (value: unknown) => unknown)(value)));

export const conversion: Record<string, Operator> = {
	$toBool: shorthand('bool'),
	$toDate: shorthand('date'),
	$toDecimal: shorthand('decimal'),
	$toDouble: shorthand('double'),
	$toInt: shorthand('int'),
	$toLong: shorthand('long'),
	$toObjectId: shorthand('objectId'),
	$toString: shorthand('string'),
	$convert: named(['input', 'to'], ['onError', 'onNull', 'format', 'byteOrder'], values => {
		const { input, to, onError, onNull } = values;
		// Checked before `to`, so null input gives `onNull` even if `to` is null as well.
		if (isNullish(input)) return onNull ?? null;
		if (isNullish(to)) return null;
		try {
			return convert(input, to);
		} catch (error) {
			// Asks whether `onError` is present and not what it holds, so that null can be the
			// answer too. Errors of any other kind are passed on.
			if ('onError' in values && error instanceof CommandError && error.codeName === 'ConversionFailure')
				return onError;
			throw error;
		}
	}),
	$type: positional(1, 1, typeName),
	$isNumber: positional(1, 1, isNumeric),
};
