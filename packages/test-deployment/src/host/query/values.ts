/*
 * Sorts the values found in documents into kinds, by prototype and class, since numbers, dates and
 * ids are objects too. Other code relies on these tests to decide what to descend into, what to
 * calculate with and which type to name in an error.
 */
import {
	Binary,
	BSONRegExp,
	BSONSymbol,
	type BSONType,
	Code,
	Decimal128,
	type Document,
	Double,
	Int32,
	Long,
	MaxKey,
	MinKey,
	ObjectId,
	Timestamp,
} from '@gannet/bson';

export type TypeName = keyof typeof BSONType | 'missing';

export function isDocument(value: unknown): value is Document {
	// The prototype check leaves out lists, dates and instances of BSON classes, which count as
	// single values.
	return typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype;
}

export type Numeric = Int32 | Long | Double | Decimal128;

export function isNumeric(value: unknown): value is Numeric {
	return value instanceof Int32 || value instanceof Double || value instanceof Long || value instanceof Decimal128;
}

export const isNullish = (value: unknown): value is null | undefined => value === null || value === undefined;

export function typeName(value: unknown): TypeName {
	switch (typeof value) {
		case 'string':
			return 'string';
		case 'boolean':
			return 'bool';
		case 'undefined':
			return 'missing';
	}
	if (value === null) return 'null';
	if (Array.isArray(value)) return 'array';
	if (value instanceof Date) return 'date';
	if (value instanceof Int32) return 'int';
	if (value instanceof Double) return 'double';
	if (value instanceof ObjectId) return 'objectId';
	// Tested before `Long`, so an instance of both is named a timestamp.
	if (value instanceof Timestamp) return 'timestamp';
	if (value instanceof Long) return 'long';
	if (value instanceof Decimal128) return 'decimal';
	if (value instanceof Binary) return 'binData';
	if (value instanceof BSONRegExp) return 'regex';
	if (value instanceof BSONSymbol) return 'symbol';
	if (value instanceof Code) return value.scope ? 'javascriptWithScope' : 'javascript';
	if (value instanceof MinKey) return 'minKey';
	if (value instanceof MaxKey) return 'maxKey';
	// Plain documents end here, as does whatever no test above recognised.
	return 'object';
}

/** The field's value, or undefined where the document has no such field of its own. */
export function fieldOf(document: Document, name: string): unknown {
	return Object.hasOwn(document, name) ? document[name] : undefined;
}

export function isTruthy(value: unknown): boolean {
	if (isNullish(value) || value === false) return false;
	if (value instanceof Int32 || value instanceof Double || value instanceof Long) return Number(value.value) !== 0;
	// Zero has many spellings as a decimal: '0', '-0.00' and '0E+3' are all false, while '0.10' is
	// true.
	if (value instanceof Decimal128) return !/^-?0(\.0*)?(E.*)?$/.test(value.toString());
	// Empty strings and empty lists count as true.
	return true;
}
