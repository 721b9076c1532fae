/**
 * Describes the types of BSON values as small trees and works on them: it infers a type from a
 * value, merges two types, counts the values a type can have and follows a path into it. Types are
 * compared by structure, and the order of the members of an `anyOf` doesn't matter. The functions
 * leave their arguments unchanged, though a result may share parts with them. `any` stands for
 * what can't be told, `null` for a path that leads nowhere.
 */
type SimpleType =
	'null' | 'boolean' | 'string' | 'double' | 'int32' | 'int64' | 'decimal128' | 'date' | 'objectId' | 'any';

/** The type of a value, or of a field in many documents. */
export type BsonType =
	| { readonly kind: SimpleType }
	| { readonly kind: 'array'; readonly element: BsonType }
	| { readonly kind: 'object'; readonly fields: ReadonlyMap<string, BsonType> }
	| { readonly kind: 'anyOf'; readonly types: readonly BsonType[] };

/** Documents that stand for one value in Extended JSON, by their only field. */
export const wrapperTypes: ReadonlyMap<string, SimpleType> = new Map([
	['$numberLong', 'int64'],
	['$numberDecimal', 'decimal128'],
	['$numberDouble', 'double'],
	['$numberInt', 'int32'],
	['$oid', 'objectId'],
	['$date', 'date'],
]);

/** Objects of the driver's classes, by the name that each carries. */
const classTypes: ReadonlyMap<unknown, SimpleType> = new Map([
	['Long', 'int64'],
	['Decimal128', 'decimal128'],
	['Double', 'double'],
	['Int32', 'int32'],
	['ObjectId', 'objectId'],
]);

/**
 * Looked up by `typeof`; results such as `object` are missing and left to the later checks. A
 * number is a `double` even when it is whole, so 5 isn't an `int32`.
 */
const primitiveTypes: { readonly [Type in string]?: SimpleType } = {
	string: 'string',
	boolean: 'boolean',
	number: 'double',
	bigint: 'int64',
};

export type PlainDocument = Readonly<Record<string, unknown>>;

/**
 * Accepts objects whose prototype is null or has no prototype itself, as is the case for `{}`.
 * Instances of classes, dates among them, have a longer chain and are refused. Since nothing is
 * compared with `Object.prototype`, plain objects from another realm pass too.
 */
export function isDocument(value: unknown): value is PlainDocument {
	if (typeof value !== 'object' || value === null || Array.isArray(value)) return false;
	const prototype = Object.getPrototypeOf(value);
	return prototype === null || Object.getPrototypeOf(prototype) === null;
}

export function inferType(value: unknown): BsonType {
	const primitive = primitiveTypes[typeof value];
	if (primitive) return { kind: primitive };
	// Dates and lists have to be caught before `isDocument`, which refuses both; further down they
	// would end as `any`.
	if (value instanceof Date) return { kind: 'date' };
	// The elements aren't looked at, so even `[1, 2]` is a list of `any`.
	if (Array.isArray(value)) return { kind: 'array', element: { kind: 'any' } };
	if (!isDocument(value)) {
		// Null and undefined come here too and become `any`, like objects of classes that the
		// table doesn't know.
		return { kind: classTypes.get((value as { _bsontype?: unknown } | null)?._bsontype) ?? 'any' };
	}
	const fields = Object.entries(value);
	const [name = ''] = fields[0] ?? [];
	// `{ $numberLong: '5' }` is an `int64`. Any other single field with a dollar sign, as in `{
	// $add: [1, 2] }`, looks like an expression whose result isn't known here. An empty document
	// has no first field and becomes an object without fields.
	if (fields.length === 1 && name.startsWith('$')) return { kind: wrapperTypes.get(name) ?? 'any' };
	return { kind: 'object', fields: new Map(fields.map(([name, field]) => [name, inferType(field)])) };
}

function isSameType(a: BsonType, b: BsonType): boolean {
	if (a.kind === 'array' && b.kind === 'array') return isSameType(a.element, b.element);
	if (a.kind === 'anyOf' && b.kind === 'anyOf') {
		// Equal length and inclusion in one direction are enough because `anyOf` leaves no type in
		// twice.
		return a.types.length === b.types.length && a.types.every(type => includesType(b.types, type));
	}
	if (a.kind === 'object' && b.kind === 'object') {
		const isInBoth = ([name, type]: [string, BsonType]) => {
			const other = b.fields.get(name);
			return other !== undefined && isSameType(type, other);
		};
		return a.fields.size === b.fields.size && [...a.fields].every(isInBoth);
	}
	return a.kind === b.kind;
}

const includesType = (types: readonly BsonType[], wanted: BsonType) => types.some(type => isSameType(type, wanted));

/**
 * Treats a single type as a union of one, which keeps merged unions flat: `string` or `int32`
 * merged with `date` gives one union of three.
 */
const membersOf = (type: BsonType): readonly BsonType[] => (type.kind === 'anyOf' ? type.types : [type]);

/** Of several types, each once. */
export function anyOf(types: Iterable<BsonType>): BsonType {
	const different: BsonType[] = [];
	for (const type of types) if (!includesType(different, type)) different.push(type);
	// The union stays even if one type is left: two strings give an `anyOf` with one member, not a
	// plain `string`.
	return { kind: 'anyOf', types: different };
}

/** What holds for the values of both types. */
export function mergeTypes(a: BsonType, b: BsonType): BsonType {
	if (a.kind === 'object' && b.kind === 'object') {
		// A copy, because the map of `a` must stay as it is.
		const fields = new Map(a.fields);
		for (const [name, type] of b.fields) {
			const known = fields.get(name);
			// A field that only one side has keeps its type: `{ x: int32 }` with `{ x: string, y:
			// date }` gives `x` as either of its two types and `y` as `date`.
			fields.set(name, known ? mergeTypes(known, type) : type);
		}
		return { kind: 'object', fields };
	}
	if (a.kind === 'array' && b.kind === 'array') return { kind: 'array', element: mergeTypes(a.element, b.element) };
	return isSameType(a, b) ? a : anyOf([...membersOf(a), ...membersOf(b)]);
}

/** How many different values the type has. */
export function cardinalityOf(type: BsonType): number {
	switch (type.kind) {
		case 'null':
			return 1;
		case 'boolean':
			return 2;
		case 'anyOf':
			return Math.max(...type.types.map(cardinalityOf));
		default:
			return Number.POSITIVE_INFINITY;
	}
}

/** The type of what a path such as "address.city" leads to; null where nothing is. */
export function typeAt(type: BsonType, path: readonly string[]): BsonType {
	const [name, ...rest] = path;
	if (name === undefined) return type;
	// Each member follows the whole remaining path. If one is an object with a string `city` and
	// the other is a plain string, `city` leads to `string` or `null`.
	if (type.kind === 'anyOf') return anyOf(type.types.map(member => typeAt(member, path)));
	// A number as a name is an ordinary field in an object, but steps into the element type of a
	// list. Other names on a list lead to `null`.
	const next = type.kind === 'object' ? type.fields.get(name) : isPosition(type, name) && type.element;
	return next ? typeAt(next, rest) : { kind: 'null' };
}

/**
 * A sign is allowed, so `0` and `-1` both count. The type doesn't know the length of the list, so
 * no position is out of range.
 */
const isPosition = (type: BsonType, name: string): type is BsonType & { kind: 'array' } =>
	type.kind === 'array' && /^[+-]?\d+$/.test(name);
