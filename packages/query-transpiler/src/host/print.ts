/*
 * Reduces the values that a program hands to its driver to plain data that JSON can hold. Special
 * classes are tested before general ones: dates, patterns and numbers, then arrays and plain
 * objects, and last the objects with a `_bsontype`, whose constructor arguments are collected by a
 * helper and printed in turn.
 */
import {
	Binary,
	BSONRegExp,
	type BSONValue,
	Code,
	DBRef,
	Double,
	Int32,
	Long,
	MaxKey,
	MinKey,
	Timestamp,
	UUID,
} from '@gannet/bson';

/** How the modules in place of the driver print a value. */
export function print(value: unknown): unknown {
	if (value instanceof Date) return { $date: value.getTime() };
	if (value instanceof RegExp) return { $BSONRegExp: [value.source, value.flags].filter(Boolean) };
	// Beyond the safe range a JSON number would lose digits, so 9007199254740993 is printed as a
	// string.
	if (value instanceof Long) return Number.isSafeInteger(Number(value)) ? Number(value) : String(value);
	if (value instanceof Int32 || value instanceof Double) return value.value;
	if (Array.isArray(value)) return value.map(print);
	// Undefined turns into null here, while false, 0 and '' stay as they are.
	if (!value || typeof value !== 'object') return value ?? null;
	const { _bsontype: type } = value as BSONValue & { _bsontype?: string };
	if (!type) return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, print(member)]));
	return { [`$${value instanceof UUID ? 'UUID' : type}`]: getArguments(value).map(print) };
}

function getArguments(value: object): unknown[] {
	if (value instanceof BSONRegExp) return [value.pattern, value.options].filter(Boolean);
	if (value instanceof Code) return value.scope ? [value.code, value.scope] : [value.code];
	if (value instanceof DBRef) return value.db ? [value.collection, value.oid, value.db] : [value.collection, value.oid];
	if (value instanceof Timestamp) return [value.t, value.i];
	if (value instanceof Binary && !(value instanceof UUID)) return [value.toBase64(), value.subtype];
	return value instanceof MinKey || value instanceof MaxKey ? [] : [String(value)];
}
