/*
 * Writes a JSON schema, in the standard form or with the server's `bsonType`, as the text of a
 * TypeScript object type. Nested objects go back and forth between `toTypescriptTypeDefinition`
 * and `typeOf`, one level deeper each time, while other fields become unions of names from the
 * table. Names such as `bson.Long` resolve only where the text stands beside an import called
 * `bson`.
 */
import type { JSONSchema } from './json-schema';

const typeNames = new Map([
	['string', ['string']],
	['number', ['number']],
	['integer', ['number']],
	['boolean', ['boolean']],
	['bool', ['boolean']],
	['null', ['null']],
	['double', ['bson.Double', 'number']],
	['binData', ['bson.Binary']],
	['objectId', ['bson.ObjectId']],
	['date', ['bson.Date']],
	['regex', ['bson.BSONRegExp']],
	['symbol', ['bson.BSONSymbol']],
	['javascript', ['bson.Code']],
	['javascriptWithScope', ['bson.Code']],
	['int', ['bson.Int32', 'number']],
	['timestamp', ['bson.Timestamp']],
	['long', ['bson.Long', 'number']],
	['decimal', ['bson.Decimal128']],
	['minKey', ['bson.MinKey']],
	['maxKey', ['bson.MaxKey']],
	['dbPointer', ['bson.DBPointer']],
	['undefined', ['undefined']],
]);

/** Declares the fields of documents, all optional, for a language service that completes their names. */
export function toTypescriptTypeDefinition(schema: JSONSchema, level = 1): string {
	if (!schema.properties) throw new Error('schema.properties must be defined');
	const indent = '  '.repeat(level);
	const members = Object.entries(schema.properties).map(
		([key, field]) => `${indent}${nameOf(key)}?: ${typeOf(field, level)}`,
	);
	return `{\n${members.join(';\n')};\n${'  '.repeat(level - 1)}}`;
}

/**
 * Only identifiers can stand bare: `status` stays as it is, `stock-keeping` gets double quotes.
 */
const nameOf = (key: string) => (/^[\p{ID_Start}$_][\p{ID_Continue}$]*$/u.test(key) ? key : JSON.stringify(key));

function typeOf(schema: JSONSchema, level: number): string {
	const kind = schema.bsonType ?? schema.type;
	if (kind === 'object') return toTypescriptTypeDefinition(schema, level + 1);
	if (kind !== 'array') return namesOf(schema).join(' | ');
	// Lists that were always empty have no items in the server's form.
	const names = namesOf(schema.items ?? {});
	// Without the brackets, `int` items would read `bson.Int32 | number[]`, where only the number
	// is a list.
	return names.length === 1 ? `${names[0]}[]` : `(${names.join(' | ')})[]`;
}

/**
 * Kinds outside the table become `any`, and that includes items that are objects or lists
 * themselves. The set drops repeated names: `['int', 'long']` gives `bson.Int32`, `number` and
 * `bson.Long`.
 */
function namesOf({ bsonType, type }: JSONSchema): string[] {
	const kinds = [bsonType ?? type ?? []].flat();
	const names = new Set(kinds.flatMap(kind => typeNames.get(kind) ?? ['any']));
	return names.size ? [...names] : ['any'];
}
