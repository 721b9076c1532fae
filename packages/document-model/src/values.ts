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

export function castToDate(value: unknown): Date {
	const date = BsonTypeCaster.cast(value, 'Date');
	if (Number.isNaN(date.getTime())) throw new Error(`${plainText(value)} is not in a valid date format`);
	return date;
}

/**
 * What a text becomes that was typed as a value of the type. It is read as a whole or refused: where a change of the type
 * cuts off a fraction or makes a new id, a typed text is a mistake.
 */
export function readTyped(text: unknown, type: string): unknown {
	switch (type) {
		case 'Date':
			return castToDate(text);
		case 'Double': {
			const double = BsonTypeCaster.cast(text, type);
			if (Number.isNaN(double.value) && plainText(text).trim() !== 'NaN')
				throw new Error(`${plainText(text)} is not a valid double format`);
			return double;
		}
		case 'Int32':
		case 'Int64': {
			const integer = BsonTypeCaster.cast(text, type);
			if (!isWhole(plainText(text).trim()))
				throw new Error(`${plainText(text)} is not a whole number, as a value of the type ${type} has to be`);
			return integer;
		}
		case 'ObjectId':
			if (text === '') throw new Error('An ObjectId is 24 hexadecimal digits');
	}
	return BsonTypeCaster.cast(text, type);
}

/** 5.00 is five, but not 5.000: many languages write five thousand so. */
const isWhole = (text: string) => !/\.(\d*[1-9]|\d{3}$)/.test(text) && Number.isInteger(Number(text));

/** The field that queryable encryption keeps in documents. */
export function isInternalFieldKey(key: unknown): boolean {
	return typeof key === 'string' && /^__safeContent__(\.|$)/.test(key);
}
