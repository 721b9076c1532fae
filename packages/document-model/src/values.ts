import { Double } from '@gannet/bson';
import { BsonTypeCaster, plainText } from '@gannet/bson-type-checker';
import { isPlainRecord } from '@gannet/gannet-utils';
import isEqual from 'lodash/isEqual';

/** The members of a record or a list as it came, from which the elements are made. */
export type Members = Record<string, unknown> | unknown[];

export const isExpandable = (value: unknown): value is Members => Array.isArray(value) || isPlainRecord(value);

/** Fields of a record count as its own even if one has the name by which BSON values are told apart. */
export const typeOf = (value: unknown) => (isPlainRecord(value) ? 'Object' : BsonTypeCaster.type(value));

/** Plain numbers get a type of their own, as all others have one. */
export const toTyped = (value: unknown) =>
	typeof value === 'number' ? BsonTypeCaster.cast(value, BsonTypeCaster.type(value)) : value;

/** Whether nothing would change with the other value. A zero has a sign. */
export const isSameValue = (one: unknown, other: unknown): boolean =>
	one instanceof Double && other instanceof Double ? Object.is(one.value, other.value) : isEqual(one, other);

/** The value with which a field of the type begins. */
export function defaultValueForType(type: string): unknown {
	switch (type) {
		case 'Array':
			return [];
		case 'Object':
			return {};
		case 'Boolean':
			return false;
		case 'Null':
			return null;
		case 'Binary':
		case 'BSONRegExp':
		case 'BSONSymbol':
		case 'Code':
		case 'ObjectId':
		case 'String':
			return BsonTypeCaster.cast('', type);
		case 'Date':
		case 'Decimal128':
		case 'Double':
		case 'Int32':
		case 'Int64':
		case 'MaxKey':
		case 'MinKey':
		case 'Timestamp':
			return BsonTypeCaster.cast(0, type);
		default:
			return undefined;
	}
}

/** A date as people write it for programs, at least the year. */
const isoDate = /^([+-]\d{6}|\d{4})(-\d\d(-\d\d)?)?$/;
const isoTime = /^(\d\d:\d\d(?::\d\d(?:\.\d+)?)?)(Z|[+-]\d\d:\d\d)?$/i;

/** Texts are read alike wherever the user lives: in the order of ISO 8601, and as UTC unless they name a zone. */
function readDate(text: string): Date {
	const [day, time] = text.trim().split(/[T ]/i);
	const [, clock, zone = 'Z'] = isoTime.exec(time) ?? [];
	const start = new Date(isoDate.test(day) ? day : Number.NaN);
	// A day that its month doesn't have is refused: the platform takes it for one of the next month.
	const isDay = !Number.isNaN(start.getTime()) && start.toISOString().startsWith(day);
	if (!isDay || (time !== undefined && !(clock && day.length >= 10))) return new Date(Number.NaN);
	return time === undefined ? start : new Date(`${day}T${clock}${zone.toUpperCase()}`);
}

export function castToDate(value: unknown): Date {
	const date = typeof value === 'string' ? readDate(value) : BsonTypeCaster.cast(value, 'Date');
	if (Number.isNaN(date.getTime())) throw new Error(`${plainText(value)} is not in a valid date format`);
	return date;
}

/** What a text becomes that was typed as a value of the type. */
export const readTyped = (text: unknown, type: string): unknown =>
	type === 'Date' ? castToDate(text) : BsonTypeCaster.cast(text, type);

/** The field that queryable encryption keeps in documents. */
export function isInternalFieldKey(key: unknown): boolean {
	return typeof key === 'string' && /^__safeContent__(\.|$)/.test(key);
}
