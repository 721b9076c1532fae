/*
 * Sorts values of any type against each other by ranking their types first and looking at content
 * only when the ranks agree. Lists and documents call the same comparison for what they hold and
 * pass the collation on, so text inside them sorts like text outside. The result is negative, zero
 * or positive, and zero is also what counts as equality.
 */
import type { Binary, BSONRegExp, Code, ObjectId, Timestamp } from '@gannet/bson';
import { type Collation, compareText } from './collation';
import { compareNumbers } from './numbers';
import { type Numeric, type TypeName, typeName } from './values';

/** Values of different types sort by type; types with the same rank compare by value. */
const ranks: Record<TypeName, number> = {
	minKey: -1,
	missing: 0,
	undefined: 0,
	null: 5,
	int: 10,
	long: 10,
	double: 10,
	decimal: 10,
	string: 15,
	symbol: 15,
	object: 20,
	array: 25,
	binData: 30,
	objectId: 35,
	bool: 40,
	date: 45,
	timestamp: 47,
	regex: 50,
	dbPointer: 55,
	javascript: 60,
	javascriptWithScope: 65,
	maxKey: 127,
};

export const rankOf = (value: unknown) => ranks[typeName(value)];

/**
 * Takes bigint and boolean as well, where subtracting would not give a usable number; false sorts
 * before true.
 */
const order = <T extends number | bigint | boolean>(a: T, b: T) => (a < b ? -1 : a > b ? 1 : 0);

/** The order in which the server sorts any two values. */
export function compare(a: unknown, b: unknown, collation?: Collation): number {
	const type = typeName(a);
	const difference = ranks[type] - rankOf(b);
	if (difference) return Math.sign(difference);
	// The type of `a` is enough here: equal ranks mean that `b` has the same type or one handled
	// by the same case, such as int 10 and double 10.
	switch (type) {
		case 'int':
		case 'long':
		case 'double':
		case 'decimal':
			return compareNumbers(a as Numeric, b as Numeric);
		case 'string':
		case 'symbol':
			return (collation?.compare ?? compareText)(String(a), String(b));
		case 'object':
			return compareDocuments(a as object, b as object, collation);
		case 'array':
			return compareLists(a as unknown[], b as unknown[], collation);
		case 'binData':
			return compareBinaries(a as Binary, b as Binary);
		case 'objectId':
			return compareText((a as ObjectId).hex, (b as ObjectId).hex);
		case 'bool':
			return order(a as boolean, b as boolean);
		case 'date':
			return order((a as Date).getTime(), (b as Date).getTime());
		case 'timestamp':
			return order((a as Timestamp).toBigInt(), (b as Timestamp).toBigInt());
		case 'regex':
			return (
				compareText((a as BSONRegExp).pattern, (b as BSONRegExp).pattern) ||
				compareText((a as BSONRegExp).options, (b as BSONRegExp).options)
			);
		case 'javascript':
		case 'javascriptWithScope':
			return compareText((a as Code).code, (b as Code).code) || compare((a as Code).scope, (b as Code).scope);
		// Types without content to compare are equal once their ranks agree, as two nulls are.
		default:
			return 0;
	}
}

export const isEqual = (a: unknown, b: unknown, collation?: Collation) => compare(a, b, collation) === 0;

function compareLists(a: unknown[], b: unknown[], collation?: Collation): number {
	for (let index = 0; index < a.length && index < b.length; index++) {
		const difference = compare(a[index], b[index], collation);
		if (difference) return difference;
	}
	// With no difference in the shared part the shorter list comes first: `[1, 2]` before `[1, 2,
	// 3]`.
	return order(a.length, b.length);
}

/** Field by field in their order: first the types, then the names, then the values. */
function compareDocuments(a: object, b: object, collation?: Collation): number {
	const [x, y] = [Object.entries(a), Object.entries(b)];
	for (let index = 0; index < x.length && index < y.length; index++) {
		const [[xName, xValue], [yName, yValue]] = [x[index] as [string, unknown], y[index] as [string, unknown]];
		// The type outweighs the name: `{b: 1}` sorts before `{a: 'x'}`, since 10 is less than 15.
		const difference =
			order(rankOf(xValue), rankOf(yValue)) || compareText(xName, yName) || compare(xValue, yValue, collation);
		if (difference) return difference;
	}
	return order(x.length, y.length);
}

function compareBinaries(a: Binary, b: Binary): number {
	// Length decides before content, so a longer value sorts last even when its bytes are smaller.
	return order(a.bytes.length, b.bytes.length) || order(a.subtype, b.subtype) || Buffer.compare(a.bytes, b.bytes);
}
