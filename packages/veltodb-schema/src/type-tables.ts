/*
 * Translates the analyzer's type names in two ways: into fragments of standard JSON Schema, and
 * into the type names of the server's validators. A fragment is either a plain `type` or a `$ref`
 * into `#/$defs/`, so a schema built from such fragments is complete only when the matching
 * entries of `RELAXED_EJSON_DEFINITIONS` stand under its `$defs`. Several names may share one
 * target, as `Double` and `Number` do, so the tables can't be reversed without a choice.
 */
import type { JSONSchema } from './json-schema';

/**
 * `definition('Long')` gives `{ $ref: '#/$defs/Long' }`. The name must be a key of
 * `RELAXED_EJSON_DEFINITIONS`, or the reference leads nowhere.
 */
const definition = (name: string) => ({ $ref: `#/$defs/${name}` });

/** What stands for each `bsonType` of the analyzer in the standard form. */
export const InternalTypeToStandardTypeMap: Record<string, { type: string } | { $ref: string }> = {
	Double: definition('Double'),
	Number: definition('Double'),
	String: { type: 'string' },
	Document: { type: 'object' },
	Array: { type: 'array' },
	Binary: definition('Binary'),
	Undefined: definition('Undefined'),
	ObjectId: definition('ObjectId'),
	Boolean: { type: 'boolean' },
	Date: definition('Date'),
	Null: { type: 'null' },
	RegExp: definition('RegExp'),
	BSONRegExp: definition('RegExp'),
	DBRef: definition('DBRef'),
	DBPointer: definition('DBPointer'),
	BSONSymbol: definition('BSONSymbol'),
	Code: definition('Code'),
	CodeWScope: definition('CodeWScope'),
	Int32: { type: 'integer' },
	Timestamp: definition('Timestamp'),
	Long: definition('Long'),
	Decimal128: definition('Decimal128'),
	MinKey: definition('MinKey'),
	MaxKey: definition('MaxKey'),
};

/** What the server calls each of them in a validator. */
export const InternalTypeToBsonTypeMap: Record<string, string> = {
	Double: 'double',
	Number: 'double',
	String: 'string',
	Document: 'object',
	Array: 'array',
	Binary: 'binData',
	Undefined: 'undefined',
	ObjectId: 'objectId',
	Boolean: 'bool',
	Date: 'date',
	Null: 'null',
	RegExp: 'regex',
	BSONRegExp: 'regex',
	DBRef: 'object', // stored as a document
	BSONSymbol: 'symbol',
	Symbol: 'symbol',
	Code: 'javascript',
	CodeWScope: 'javascriptWithScope',
	Int32: 'int',
	Timestamp: 'timestamp',
	Long: 'long',
	Decimal128: 'decimal',
	MinKey: 'minKey',
	MaxKey: 'maxKey',
};

/**
 * Refuses fields that aren't listed and, without a second argument, requires all that are:
 * `closed({ $symbol: string })` accepts `{ $symbol: 'x' }`, but neither `{}` nor an object with
 * one more field. A shorter `required` leaves the rest optional, as it does for the `options` of a
 * regular expression.
 */
const closed = (properties: Record<string, JSONSchema>, required = Object.keys(properties)): JSONSchema => ({
	type: 'object',
	properties,
	required,
	additionalProperties: false,
});
/**
 * One object that many definitions share, so a change made to it in place would show in all of
 * them.
 */
const string = { type: 'string' };
/**
 * For both parts of a timestamp: 0 passes, -1 and 1.5 don't. There is no upper limit.
 */
const unsigned = { type: 'integer', minimum: 0 };
/**
 * The pattern is anchored at both ends, so 23 or 25 digits fail. `DBPointer` nests the same shape
 * as its `$id`.
 */
const objectId = closed({ $oid: { type: 'string', pattern: '^[0-9a-fA-F]{24}$' } });
/** What JSON can't write exactly. */
const largeInteger = closed({ $numberLong: { type: 'string', pattern: '^-?[0-9]{1,19}$' } });

/** The shapes that relaxed Extended JSON gives to values that JSON doesn't have. */
export const RELAXED_EJSON_DEFINITIONS: Record<string, JSONSchema> = {
	ObjectId: objectId,
	BSONSymbol: closed({ $symbol: string }),
	Double: {
		oneOf: [
			{ type: 'number' },
			{ type: 'object', properties: { $numberDouble: { enum: ['Infinity', '-Infinity', 'NaN', '-0', '-0.0'] } } },
		],
	},
	Long: { anyOf: [{ type: 'integer' }, largeInteger] },
	Decimal128: closed({ $numberDecimal: string }),
	Binary: closed({ $binary: closed({ base64: string, subType: { type: 'string', pattern: '^[0-9a-fA-F]{1,2}$' } }) }),
	Code: closed({ $code: string }),
	CodeWScope: closed({ $code: string, $scope: { type: 'object' } }),
	Timestamp: closed({ $timestamp: closed({ t: unsigned, i: unsigned }) }),
	RegExp: closed({
		$regularExpression: closed({ pattern: string, options: { type: 'string', pattern: '^[gilmsuxy]*$' } }, ['pattern']),
	}),
	DBPointer: closed({ $dbPointer: closed({ $ref: string, $id: objectId }) }),
	// Years with four digits have a form of their own.
	Date: closed({ $date: { anyOf: [{ type: 'string', format: 'date-time' }, largeInteger] } }),
	DBRef: {
		type: 'object',
		properties: { $ref: string, $id: {}, $db: string },
		required: ['$ref', '$id'],
		additionalProperties: true,
	},
	MinKey: closed({ $minKey: { type: 'integer', const: 1 } }),
	MaxKey: closed({ $maxKey: { type: 'integer', const: 1 } }),
	Undefined: closed({ $undefined: { type: 'boolean', const: true } }),
};
