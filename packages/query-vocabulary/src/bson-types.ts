/*
 * Holds the completion rows for the constructors of BSON values and for the aliases of their
 * types. Both are built with `word` but differ in `meta`, so a filter can ask for one without the
 * other. Constructors bring a snippet with stops to fill in; aliases have only their name.
 */
import { type Version, word } from './completion-row';

/**
 * A row without a version of its own counts as known since 0.0.0. Snippets escape the dollar sign,
 * for the template string would otherwise evaluate `${1:code}` itself.
 */
const type = (name: string, description: string, snippet: string, version: Version = '0.0.0') =>
	word(name, 'bson', version, { label: name, description, snippet });

/** What makes the values that JSON doesn't have. */
export const BSON_TYPES = [
	type('Code', 'BSON Code type', `Code('\${1:code}')`),
	type('ObjectId', 'BSON ObjectId type', `ObjectId('\${1:id}')`),
	type('Binary', 'BSON Binary type', `BinData(\${1:subType}, '\${2:data}')`),
	type('DBRef', 'BSON DBRef type', `DBRef('\${1:ns}', '\${2:oid}')`),
	type('Timestamp', 'BSON Timestamp type', `Timestamp(\${1:low}, \${2:high})`),
	type('NumberInt', 'BSON 32 bit Integer type', `NumberInt(\${1:value})`),
	type('NumberLong', 'BSON 64 but Integer type', `NumberLong(\${1:value})`),
	type('NumberDecimal', 'BSON Decimal128 type', `NumberDecimal('\${1:value}')`, '3.4.0'),
	type('MaxKey', 'BSON MaxKey type', 'MaxKey()'),
	type('MinKey', 'BSON MinKey type', 'MinKey()'),
	type('ISODate', 'BSON Date type', `ISODate('\${1:date}')`),
	type('RegExp', 'BSON Regex type', `RegExp('\${1:source}', '\${2:opts}')`),
];

/** What `$type` and `bsonType` call the types. */
export const BSON_TYPE_ALIASES = [
	'double',
	'string',
	'object',
	'array',
	'binData',
	'objectId',
	'bool',
	'date',
	'null',
	'regex',
	'javascript',
	'javascriptWithScope',
	'int',
	'timestamp',
	'long',
	'decimal',
	'minKey',
	'maxKey',
].map(name => word(name, 'bson-type-aliases', '3.6.0', { label: name }));
