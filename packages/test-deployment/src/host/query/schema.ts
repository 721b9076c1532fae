/*
 * Compiles a `$jsonSchema` into a function that lists the rules a value breaks. `compileSchema`
 * looks up each keyword in a table; the entry prepares its argument once and returns a rule, which
 * gives undefined when it holds and a document of details when it doesn't. Keywords that contain
 * schemas compile those in the same way, so the details nest as the schema does. Wherever only a
 * yes or no is needed, an empty list means valid.
 */
import { Binary, BSONRegExp, BSONType, type Document } from '@gannet/bson';
import { CommandError } from '../errors';
import { keyOf } from './key';
import { compareNumbers, modulo, toNumber } from './numbers';
import { compileRegex } from './regex';
import { fieldOf, isDocument, isNumeric, type Numeric, typeName } from './values';

/** Names each rule that the value breaks, in the form of the server's `errInfo`; an empty list for a valid one. */
export type Schema = (value: unknown) => Document[];
type Rule = (value: unknown) => Document | undefined;
/**
 * The whole schema comes along because some keywords depend on a neighbour, such as `minimum` on
 * `exclusiveMinimum`.
 */
type Keyword = (argument: never, schema: Document) => Rule;

const jsonTypes: Record<string, string[]> = {
	object: ['object'],
	array: ['array'],
	string: ['string'],
	number: ['int', 'long', 'double', 'decimal'],
	boolean: ['bool'],
	null: ['null'],
};

/** A rule that says nothing about values of other types. */
const forType =
	<T>(isRight: (value: unknown) => value is T, breaks: (value: T) => Document | boolean): Rule =>
	value => {
		if (!isRight(value)) return undefined;
		const found = breaks(value);
		// A bare true becomes an empty document, which is truthy and so still reports the rule as
		// broken, just without details. False becomes undefined.
		return found === true ? {} : found || undefined;
	};

const isText = (value: unknown): value is string => typeof value === 'string';
const isList = (value: unknown): value is unknown[] => Array.isArray(value);
/**
 * Spreading counts code points, so a character that takes two UTF-16 units counts once.
 */
const lengthOf = (text: string) => [...text].length;

function typeRule(aliases: string | string[], names: (alias: string) => string[] | undefined): Rule {
	const named = [aliases].flat();
	if (!named.length) throw new CommandError('FailedToParse', 'a $jsonSchema must name at least one type');
	if (new Set(named).size < named.length)
		throw new CommandError('FailedToParse', `a $jsonSchema names a type twice: ${named.join(', ')}`);
	// One alias can stand for several types: `number` and `string` together allow int, long,
	// double, decimal and string. Unknown names throw here, while compiling, and not when a value
	// is checked.
	const allowed = named.flatMap(alias => {
		const found = names(alias);
		if (!found) throw new CommandError('BadValue', `Unknown type name alias: ${alias}`);
		return found;
	});
	return value =>
		allowed.includes(typeName(value))
			? undefined
			: { reason: 'type did not match', consideredValue: value, consideredType: typeName(value) };
}

const countRule = (argument: Numeric, isBroken: (count: number, limit: number) => boolean) => {
	const limit = toNumber(argument);
	// False for a count within the limit is what `forType` expects from a check that finds
	// nothing.
	return (count: number) => (isBroken(count, limit) ? { reason: 'specified length was not satisfied' } : false);
};
/**
 * Both comparisons are strict, so a count equal to the limit is valid for the least and the
 * greatest alike.
 */
const less = (count: number, limit: number) => count < limit;
const more = (count: number, limit: number) => count > limit;

const schemas = (list: Document[]) => list.map(compileSchema);
const isValid = (schema: Schema, value: unknown) => schema(value).length === 0;

const keywords: Record<string, Keyword> = {
	// Takes BSON type names and, in addition, `number` for all the numeric ones.
	bsonType: (aliases: string) =>
		typeRule(aliases, alias =>
			alias === 'number' ? jsonTypes.number : Object.hasOwn(BSONType, alias) ? [alias] : undefined,
		),
	// Takes only the JSON names of the table above, so `int` is an error here although `bsonType`
	// accepts it.
	type: (aliases: string) =>
		typeRule(aliases, alias => (Object.hasOwn(jsonTypes, alias) ? jsonTypes[alias] : undefined)),
	enum: (values: unknown[]) => {
		// Values are compared by their key, since documents and BSON numbers are objects that a
		// set would tell apart by identity.
		const keys = new Set(values.map(value => keyOf(value)));
		return value =>
			keys.has(keyOf(value)) ? undefined : { reason: 'value was not found in enum', consideredValue: value };
	},

	// The exclusive flag moves the bound from 0 to 1. With a limit of 5, the value 5 compares as
	// 0: 0 < 0 is false and it passes, but with the flag 0 < 1 is true and it breaks the rule.
	minimum: (limit: Numeric, { exclusiveMinimum }) =>
		forType(isNumeric, value => compareNumbers(value, limit) < Number(exclusiveMinimum === true) && comparison(value)),
	// The mirror image of `minimum`: with the flag, a comparison of 0 is greater than -1, and so
	// an equal value breaks the rule.
	maximum: (limit: Numeric, { exclusiveMaximum }) =>
		forType(isNumeric, value => compareNumbers(value, limit) > -Number(exclusiveMaximum === true) && comparison(value)),
	multipleOf: (divisor: Numeric) =>
		forType(
			isNumeric,
			value =>
				toNumber(modulo(value, divisor)) !== 0 && {
					reason: 'considered value is not a multiple of the specified value',
					consideredValue: value,
				},
		),

	minLength: (limit: Numeric) => {
		const check = countRule(limit, less);
		return forType(isText, value => check(lengthOf(value)));
	},
	maxLength: (limit: Numeric) => {
		const check = countRule(limit, more);
		return forType(isText, value => check(lengthOf(value)));
	},
	pattern: (pattern: string) => {
		// Compiled once for all values. No `g` flag is added, so `test` keeps no position from one
		// value to the next. The pattern isn't anchored: `b` accepts `abc`.
		const regex = compileRegex(new BSONRegExp(pattern));
		return forType(
			isText,
			value => !regex.test(value) && { reason: 'regular expression did not match', consideredValue: value },
		);
	},

	required: (names: string[]) =>
		forType(isDocument, value => {
			// Only undefined counts as missing; a field that holds null is there.
			const missingProperties = names.filter(name => fieldOf(value, name) === undefined);
			return missingProperties.length > 0 && { missingProperties };
		}),
	minProperties: (limit: Numeric) => {
		const check = countRule(limit, less);
		return forType(isDocument, value => check(Object.keys(value).length));
	},
	maxProperties: (limit: Numeric) => {
		const check = countRule(limit, more);
		return forType(isDocument, value => check(Object.keys(value).length));
	},
	properties: (properties: Document) => {
		const fields = Object.entries(properties).map(([name, schema]) => ({ name, schema, check: compileSchema(schema) }));
		return forType(isDocument, value => {
			const propertiesNotSatisfied = fields.flatMap(({ name, schema, check }) => {
				const field = fieldOf(value, name);
				// An absent field satisfies its schema, whatever that says; demanding its presence
				// is left to `required`.
				const details = field === undefined ? [] : check(field);
				const { title, description } = schema;
				return details.length ? [{ propertyName: name, title, description, details }] : [];
			});
			return propertiesNotSatisfied.length > 0 && { propertiesNotSatisfied };
		});
	},
	patternProperties: (patterns: Document) => {
		const fields = Object.entries(patterns).map(([pattern, schema]) => ({
			regex: compileRegex(new BSONRegExp(pattern)),
			check: compileSchema(schema),
		}));
		return forType(isDocument, value =>
			Object.entries(value).some(([name, field]) =>
				fields.some(({ regex, check }) => regex.test(name) && !isValid(check, field)),
			),
		);
	},
	// Additional are the fields that neither `properties` names nor a pattern fits, which is why
	// both neighbours are read here. With `properties` for `a` and false as the argument, `{a: 1,
	// b: 2}` reports `b`.
	additionalProperties: (allowed: Document | boolean, { properties = {}, patternProperties = {} }) => {
		const patterns = Object.keys(patternProperties).map(pattern => compileRegex(new BSONRegExp(pattern)));
		// False turns into a check that finds one empty detail for any value, so each additional
		// field fails; true finds nothing.
		const check: Schema = typeof allowed === 'boolean' ? () => (allowed ? [] : [{}]) : compileSchema(allowed);
		return forType(isDocument, value => {
			const additionalProperties = Object.keys(value).filter(
				name =>
					!Object.hasOwn(properties, name) &&
					!patterns.some(pattern => pattern.test(name)) &&
					!isValid(check, value[name]),
			);
			return additionalProperties.length > 0 && { additionalProperties };
		});
	},
	dependencies: (dependencies: Document) =>
		forType(isDocument, value =>
			Object.entries(dependencies).some(([name, needed]) => {
				// A dependency matters only when the field that has it is present.
				if (fieldOf(value, name) === undefined) return false;
				// A list names other fields that must be there too; a schema applies to the whole
				// document, not to the field.
				return Array.isArray(needed)
					? needed.some(other => fieldOf(value, other) === undefined)
					: !isValid(compileSchema(needed), value);
			}),
		),

	minItems: (limit: Numeric) => {
		const check = countRule(limit, less);
		return forType(isList, value => check(value.length));
	},
	maxItems: (limit: Numeric) => {
		const check = countRule(limit, more);
		return forType(isList, value => check(value.length));
	},
	uniqueItems: (wanted: boolean) =>
		forType(
			isList,
			value =>
				wanted &&
				new Set(value.map(item => keyOf(item))).size < value.length && {
					reason: 'found a duplicate item',
					consideredValue: value,
				},
		),
	items: (items: Document | Document[], { additionalItems }) => {
		// A list of schemas goes by position, and `rest` covers the items beyond it. A single
		// schema leaves `places` empty, so `rest` checks every item.
		const places = Array.isArray(items) ? schemas(items) : [];
		const rest: Schema = Array.isArray(items)
			? isDocument(additionalItems)
				? compileSchema(additionalItems)
				: () => (additionalItems === false ? [{ reason: 'found additional items' }] : [])
			: compileSchema(items);
		return forType(isList, value => {
			// Stops at the first item that fails, so only that one is reported, with its own
			// details.
			const itemIndex = value.findIndex((item, index) => !isValid(places[index] ?? rest, item));
			return (
				itemIndex >= 0 && {
					reason: 'At least one item did not match the sub-schema',
					itemIndex,
					details: (places[itemIndex] ?? rest)(value[itemIndex]),
				}
			);
		});
	},

	allOf: (list: Document[]) => {
		const all = schemas(list);
		return value => (all.every(schema => isValid(schema, value)) ? undefined : combination(all, value));
	},
	anyOf: (list: Document[]) => {
		const all = schemas(list);
		return value => (all.some(schema => isValid(schema, value)) ? undefined : combination(all, value));
	},
	oneOf: (list: Document[]) => {
		const all = schemas(list);
		// Two matches break the rule as much as none. The details still list only the schemas that
		// failed.
		return value => (all.filter(schema => isValid(schema, value)).length === 1 ? undefined : combination(all, value));
	},
	not: (schema: Document) => {
		const check = compileSchema(schema);
		return value => (isValid(check, value) ? { reason: 'child expression matched' } : undefined);
	},
	encrypt: () => value =>
		value instanceof Binary && value.subtype === Binary.SUBTYPE_ENCRYPTED
			? undefined
			: { reason: 'value was not encrypted' },
};

/**
 * The keywords above use this constant only when a value is checked, and by then it has been set.
 */
const comparison = (value: Numeric) => ({ reason: 'comparison failed', consideredValue: value });
const combination = (all: Schema[], value: unknown) => ({
	schemasNotSatisfied: all
		.map((schema, index) => ({ index, details: schema(value) }))
		.filter(({ details }) => details.length),
});

/** Read together with the keyword that they belong to, or only there for people. */
const companions = ['title', 'description', 'exclusiveMinimum', 'exclusiveMaximum', 'additionalItems'];

export function compileSchema(schema: unknown): Schema {
	if (!isDocument(schema)) throw new CommandError('TypeMismatch', '$jsonSchema must be an object');
	const rules = Object.entries(schema)
		.filter(([name]) => !companions.includes(name))
		.map(([name, argument]) => {
			if (!Object.hasOwn(keywords, name))
				throw new CommandError('FailedToParse', `Unknown $jsonSchema keyword: ${name}`);
			// Calling the keyword here builds the rule once, and errors in its argument or in
			// nested schemas surface before any value is checked.
			return {
				name,
				specifiedAs: { [name]: argument },
				breaks: (keywords[name] as Keyword)(argument as never, schema),
			};
		});
	// These report nested details that already show which part failed, so the argument isn't
	// repeated for them.
	const isNested = ['properties', 'items', 'allOf', 'anyOf', 'oneOf'];
	return value =>
		rules.flatMap(({ name, specifiedAs, breaks }) => {
			const found = breaks(value);
			// For `{minimum: 5}` and the value 3 this gives the operator name `minimum`,
			// `specifiedAs` with `{minimum: 5}`, the reason `comparison failed` and the considered
			// value 3.
			return found ? [{ operatorName: name, ...(isNested.includes(name) ? {} : { specifiedAs }), ...found }] : [];
		});
}
