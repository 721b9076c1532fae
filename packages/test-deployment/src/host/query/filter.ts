/*
 * Compiles a query filter into a predicate on documents. Top-level operators combine whole
 * filters, while each operator of a field becomes a test of single values that `matchesAt` applies
 * along the path. Malformed operators are refused while compiling, before any document is looked
 * at. Negated operators negate the outcome for the whole path rather than the test of one value,
 * which matters as soon as arrays are involved.
 */
import { Binary, BSONRegExp, BSONType, type Document, MaxKey, MinKey } from '@gannet/bson';
import { CommandError } from '../errors';
import { compare, isEqual, rankOf } from './compare';
import { compileExpression, type QueryContext } from './expressions';
import { compileGeoTest } from './geo';
import { keyOf } from './key';
import { toNumber, toWhole } from './numbers';
import { matchesAt } from './paths';
import { compileRegex } from './regex';
import { compileSchema } from './schema';
import { isDocument, isNullish, isNumeric, isTruthy, type Numeric, typeName } from './values';

export type Predicate = (document: Document) => boolean;
/**
 * Judges one value found at a path, where undefined stands for a missing field; a `Predicate`
 * judges the whole document.
 */
type Test = (value: unknown) => boolean;

export function compileFilter(filter: Document, context: QueryContext): Predicate {
	if (!isDocument(filter)) throw new CommandError('TypeMismatch', `A filter must be an object: ${String(filter)}`);
	const predicates = Object.entries(filter).map(([name, condition]) =>
		name.startsWith('$') ? compileTopLevel(name, condition, context) : compileField(name, condition, context),
	);
	// An empty filter has no predicates and takes the line below, where `every` on an empty list
	// is true, so it matches every document.
	if (predicates.length === 1) return predicates[0] as Predicate;
	return document => predicates.every(predicate => predicate(document));
}

function compileTopLevel(name: string, argument: unknown, context: QueryContext): Predicate {
	switch (name) {
		case '$and':
		case '$or':
		case '$nor': {
			const predicates = compileClauses(name, argument, context);
			if (name === '$and') return document => predicates.every(predicate => predicate(document));
			const isAny: Predicate = document => predicates.some(predicate => predicate(document));
			return name === '$or' ? isAny : document => !isAny(document);
		}
		case '$expr': {
			const expression = compileExpression(argument, context);
			// Here the context's variables serve as values, too, not just as names to check.
			return document => isTruthy(expression(document, context.variables));
		}
		case '$jsonSchema': {
			const schema = compileSchema(argument);
			// The compiled schema returns a list, and an empty one means that the document
			// conforms.
			return document => schema(document).length === 0;
		}
		case '$comment':
			return () => true;
		case '$text':
			throw new CommandError('IndexNotFound', 'text index required for $text query');
		case '$where':
			throw new CommandError('BadValue', '$where needs a JavaScript engine, which this server runs without');
		default:
			throw new CommandError('BadValue', `unknown top level operator: ${name}`);
	}
}

function compileClauses(name: string, argument: unknown, context: QueryContext): Predicate[] {
	if (!Array.isArray(argument)) throw new CommandError('BadValue', `${name} must be an array`);
	if (!argument.length) throw new CommandError('BadValue', '$and/$or/$nor must be a nonempty array');
	return argument.map(clause => {
		if (!isDocument(clause)) throw new CommandError('BadValue', '$or/$and/$nor entries need to be full objects');
		return compileFilter(clause, context);
	});
}

export const isOperators = (condition: unknown): condition is Document => {
	const first = isDocument(condition) ? Object.keys(condition)[0] : undefined;
	// The first name decides for the whole object. `$ref`, `$id` and `$db` are the fields of a
	// reference, which is a value to compare with; an empty object is a value as well.
	return first?.startsWith('$') === true && !['$ref', '$id', '$db'].includes(first);
};

function compileField(name: string, condition: unknown, context: QueryContext): Predicate {
	const path = name.split('.');
	// Without operators the condition is compared as a whole: `{a: {b: 1}}` does not match an `a`
	// that has further fields.
	if (!isOperators(condition)) {
		const test = condition instanceof BSONRegExp ? regexTest(condition) : equalityTest(condition, context);
		return document => matchesAt(document, path, test);
	}
	// `$options` is no test of its own; `$regex` reads it from its siblings.
	const predicates = Object.entries(condition)
		.filter(([operator]) => operator !== '$options')
		.map(([operator, argument]) => compileOperator(path, operator, argument, condition, context));
	// Each operator searches the path by itself, so different elements of an array may satisfy
	// them: `{$gt: 3, $lt: 2}` matches `[0, 5]`. `$elemMatch` is the way to ask for one element
	// that meets them all.
	return document => predicates.every(predicate => predicate(document));
}

function compileOperator(
	path: string[],
	operator: string,
	argument: unknown,
	siblings: Document,
	context: QueryContext,
): Predicate {
	const some =
		(test: Test): Predicate =>
		document =>
			matchesAt(document, path, test);
	// Negates the search, not the test: `$ne: 1` must fail for `[1, 2]`, although the 2 differs
	// from 1.
	const none =
		(test: Test): Predicate =>
		document =>
			!matchesAt(document, path, test);
	/** For operators that look at an array as a whole. */
	const someWhole =
		(test: Test): Predicate =>
		document =>
			matchesAt(document, path, test, false);

	switch (operator) {
		case '$eq':
			return some(equalityTest(argument, context));
		case '$ne':
			return none(equalityTest(argument, context));
		case '$gt':
		case '$gte':
		case '$lt':
		case '$lte':
			return some(comparisonTest(operator, argument, context));
		case '$in':
			return some(membershipTest(operator, argument, context));
		case '$nin':
			return none(membershipTest(operator, argument, context));
		case '$exists': {
			// A field that holds null exists.
			const exists: Test = value => value !== undefined;
			return isTruthy(argument) ? some(exists) : none(exists);
		}
		case '$type':
			return some(typeTest(argument));
		case '$regex':
			return some(regexTest(toRegex(argument, siblings.$options)));
		case '$not': {
			if (argument instanceof BSONRegExp) return none(regexTest(argument));
			if (!isOperators(argument)) throw new CommandError('BadValue', '$not needs a regex or a document');
			// The path is joined because `compileField` splits it again. All operators inside are
			// negated together, so `{$not: {$gt: 5}}` also matches text, which `$gt: 5` does not
			// find.
			const predicate = compileField(path.join('.'), argument, context);
			return document => !predicate(document);
		}
		case '$size': {
			// NaN for anything that is no number lets the check below refuse it along with
			// fractions.
			const size = isNumeric(argument) ? toNumber(argument) : Number.NaN;
			if (!Number.isInteger(size) || size < 0)
				throw new CommandError('BadValue', `Failed to parse $size. Expected a non-negative integer`);
			return someWhole(value => Array.isArray(value) && value.length === size);
		}
		case '$elemMatch': {
			const test = elementTest(argument, context);
			return someWhole(value => Array.isArray(value) && value.some(test));
		}
		case '$all': {
			if (!Array.isArray(argument)) throw new CommandError('BadValue', '$all needs an array');
			// Each item is searched for separately, so the elements may satisfy them in any order,
			// and one element may serve several items.
			const predicates = argument.map(item =>
				isDocument(item) && '$elemMatch' in item
					? compileField(path.join('.'), item, context)
					: some(item instanceof BSONRegExp ? regexTest(item) : equalityTest(item, context)),
			);
			// `every` on an empty list would be true; the check of the length makes an empty
			// `$all` match nothing.
			return document => predicates.length > 0 && predicates.every(predicate => predicate(document));
		}
		case '$mod': {
			const [divisor, remainder] = Array.isArray(argument) ? argument : [];
			if (!isNumeric(divisor) || !isNumeric(remainder))
				throw new CommandError('BadValue', 'malformed mod, needs to be an array of two numbers');
			const [by, wanted] = [toWhole(divisor), toWhole(remainder)];
			if (!by) throw new CommandError('BadValue', 'divisor cannot be 0');
			return some(value => {
				const whole = isNumeric(value) ? toWhole(value) : undefined;
				// The remainder takes the sign of the value: -5 with the divisor 3 gives -2, so
				// `[3, -2]` matches and `[3, 1]` does not.
				return whole !== undefined && whole % by === wanted;
			});
		}
		case '$bitsAllSet':
		case '$bitsAllClear':
		case '$bitsAnySet':
		case '$bitsAnyClear':
			return some(bitsTest(operator, argument));
		case '$geoWithin':
		case '$geoIntersects':
		case '$near':
		case '$nearSphere':
			return someWhole(compileGeoTest(operator, argument));
		case '$comment':
			return () => true;
		default:
			throw new CommandError('BadValue', `unknown operator: ${operator}`);
	}
}

function equalityTest(operand: unknown, { collation }: QueryContext): Test {
	// Null and missing values have different ranks in `compare`, so equality alone would not let
	// `{a: null}` find documents without `a`.
	if (isNullish(operand)) return isNullish;
	return value => isEqual(value, operand, collation);
}

/** Only values of the operand's own kind compare, so that `$gt: 5` finds no text. */
function comparisonTest(operator: string, operand: unknown, { collation }: QueryContext): Test {
	// Tells `$gte` and `$lte` from `$gt` and `$lt` by the last letter.
	const includesEqual = operator.endsWith('e');
	const sign = operator.startsWith('$g') ? 1 : -1;
	// Null has nothing above or below it here: `$gte` and `$lte` find null or missing values,
	// `$gt` and `$lt` find nothing.
	if (isNullish(operand)) return value => includesEqual && isNullish(value);
	const rank = rankOf(operand);
	// These two bounds lie outside all other types, so the rule of equal ranks is lifted for them.
	const isAnyKind = operand instanceof MinKey || operand instanceof MaxKey;
	const isNoNumber = (value: unknown) => isNumeric(value) && Number.isNaN(toNumber(value));
	return value => {
		if (value === undefined || !(isAnyKind || rankOf(value) === rank)) return false;
		// NaN is neither less nor greater than a number: `$lt: 5` passes over it, and `$gte: NaN`
		// finds NaN alone.
		if (isNoNumber(value) || isNoNumber(operand)) return includesEqual && isNoNumber(value) && isNoNumber(operand);
		const difference = compare(value, operand, collation);
		return difference === 0 ? includesEqual : Math.sign(difference) === sign;
	};
}

function membershipTest(operator: string, argument: unknown, { collation }: QueryContext): Test {
	if (!Array.isArray(argument)) throw new CommandError('BadValue', `${operator} needs an array`);
	const patterns = argument.filter(item => item instanceof BSONRegExp).map(regexTest);
	// A lookup by key replaces a comparison with each item, which holds only as long as `keyOf`
	// gives equal values equal keys under the collation. A missing value is looked up as null, so
	// `$in: [null]` finds it.
	const keys = new Set(argument.map(item => keyOf(item ?? null, collation)));
	return value => keys.has(keyOf(value ?? null, collation)) || patterns.some(test => test(value));
}

function typeTest(argument: unknown): Test {
	// A list asks for any of its types, and `number` widens to four of them.
	const wanted = new Set((Array.isArray(argument) ? argument : [argument]).flatMap(typeNames));
	return value => wanted.has(typeName(value));
}

export function typeNames(alias: unknown): string[] {
	if (alias === 'number') return ['int', 'long', 'double', 'decimal'];
	const names = Object.keys(BSONType) as (keyof typeof BSONType)[];
	// An alias may be the name or the numeric code of a type. The name found is later compared
	// with that of `typeName`, so the spellings have to agree.
	const found = names.find(name => name === alias || (isNumeric(alias) && BSONType[name] === toNumber(alias)));
	if (!found) throw new CommandError('BadValue', `Unknown type name alias: ${alias}`);
	return [found];
}

function toRegex(pattern: unknown, options: unknown): BSONRegExp {
	if (pattern instanceof BSONRegExp)
		return options === undefined ? pattern : new BSONRegExp(pattern.pattern, String(options));
	if (typeof pattern !== 'string') throw new CommandError('BadValue', '$regex has to be a string');
	return new BSONRegExp(pattern, String(options ?? ''));
}

function regexTest(regex: BSONRegExp): Test {
	const compiled = compileRegex(regex);
	// A stored regex is not searched but matches if its pattern and options are the same.
	return value =>
		typeof value === 'string' ? compiled.test(value) : value instanceof BSONRegExp && isEqual(value, regex);
}

/** `{$elemMatch: {$gt: 1}}` tests the elements themselves, `{$elemMatch: {a: 1}}` their fields. */
function elementTest(argument: unknown, context: QueryContext): Test {
	if (!isDocument(argument)) throw new CommandError('BadValue', '$elemMatch needs an Object');
	// Logical operators also begin with a dollar sign, but `compileOperator` does not know them;
	// they need the route of a whole filter below.
	const isLogical = ['$and', '$or', '$nor', '$expr'].includes(Object.keys(argument)[0] ?? '');
	if (isOperators(argument) && !isLogical) {
		const predicate = compileField('element', argument, context);
		// The element is wrapped in a document under the name that the predicate was compiled for,
		// so that field operators work on a bare value.
		return element => predicate({ element });
	}
	const predicate = compileFilter(argument, context);
	// A number or text has no fields, so it is turned down before the filter runs; otherwise `{b:
	// null}` could match it as lacking `b`.
	return element => (isDocument(element) || Array.isArray(element)) && predicate(element as Document);
}

function bitsTest(operator: string, argument: unknown): Test {
	const positions = (list: unknown[]) =>
		list.reduce<bigint>((mask, bit) => mask | (1n << BigInt(toNumber(bit as Numeric))), 0n);
	const toBits = (value: unknown) => {
		// The first byte holds the lowest bits, hence the reversal: the bytes 1 and 2 read as
		// 0x0201, which is 513. The extra 0 in the prefix keeps the number valid when there are no
		// bytes.
		if (value instanceof Binary) return BigInt(`0x0${Buffer.from(value.bytes).reverse().toString('hex')}`);
		const whole = isNumeric(value) && Number.isInteger(toNumber(value)) ? toWhole(value) : undefined;
		// Negative numbers become their 64-bit two's complement, so -1 has all 64 bits set.
		// Fractions and values of other types give undefined and match none of the operators.
		return whole === undefined ? undefined : BigInt.asUintN(64, whole);
	};
	const mask = Array.isArray(argument) ? positions(argument) : toBits(argument);
	if (mask === undefined) throw new CommandError('BadValue', `${operator} takes an Array, a number, or a BinData`);
	return value => {
		const bits = toBits(value);
		if (bits === undefined) return false;
		// With the mask 5 and the value 4, `set` is 4: some wanted bits are set and some are
		// clear, so `$bitsAnySet` and `$bitsAnyClear` match and the two `All` operators do not.
		const set = bits & mask;
		if (operator === '$bitsAllSet') return set === mask;
		if (operator === '$bitsAllClear') return set === 0n;
		return operator === '$bitsAnySet' ? set !== 0n : set !== mask;
	};
}
