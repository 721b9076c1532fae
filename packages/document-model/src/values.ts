import { BsonTypeCaster, plainText } from '@gannet/bson-type-checker';
import { isPlainRecord } from '@gannet/gannet-utils';

/** The members of a record or a list as it came, from which the elements are made. */
export type Members = Record<string, unknown> | unknown[];

export const isExpandable = (value: unknown): value is Members => Array.isArray(value) || isPlainRecord(value);

/** Fields of a record count as its own even if one has the name by which BSON values are told apart. */
export const typeOf = (value: unknown) => (isPlainRecord(value) ? 'Object' : BsonTypeCaster.type(value));

/** Plain numbers get a type of their own, as all others have one. */
export const toTyped = (value: unknown) =>
	typeof value === 'number' ? BsonTypeCaster.cast(value, BsonTypeCaster.type(value)) : value;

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

/** The field that queryable encryption keeps in documents. */
export function isInternalFieldKey(key: unknown): boolean {
	return typeof key === 'string' && /^__safeContent__(\.|$)/.test(key);
}
