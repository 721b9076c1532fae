/*
 * Holds the text of TypeScript files that exist only in memory, each under the path by which other
 * declarations reach it. The texts for queries and pipelines are put together once, when the
 * module loads, from the operator lists of the vocabulary, so an operator added there is declared
 * here without further work. The texts serve the type checker alone and are never run. Their paths
 * must agree with the imports that the completer writes into its generated files.
 */
import { EXPRESSION_OPERATORS, QUERY_OPERATORS, STAGE_OPERATORS } from '@gannet/query-vocabulary';

/**
 * Generated schemas refer to these types as `bson.ObjectId`, `bson.Long` and so on, so each name
 * that `toTypescriptTypeDefinition` can write has to be exported here. `Date` is an alias of the
 * global type, which gives date fields their usual methods.
 */
const bson = `
export interface Document {
	[name: string]: any;
}
export type Date = globalThis.Date;
export interface ObjectId {
	equals(other: ObjectId | string): boolean;
	getTimestamp(): Date;
	toHexString(): string;
}
export interface Binary {
	readonly sub_type: number;
	readonly buffer: Uint8Array;
	base64(): string;
	hex(): string;
	length(): number;
	subtype(): number;
}
export interface UUID extends Binary {
	toHexString(includeDashes?: boolean): string;
}
export interface Decimal128 {
	readonly bytes: Uint8Array;
}
export interface Double {
	readonly value: number;
}
export interface Int32 {
	readonly value: number;
}
export interface Long {
	readonly high: number;
	readonly low: number;
	add(addend: Long | number): Long;
	compare(other: Long | number): number;
	divide(divisor: Long | number): Long;
	multiply(multiplier: Long | number): Long;
	subtract(subtrahend: Long | number): Long;
	toBigInt(): bigint;
	toNumber(): number;
}
export interface Timestamp extends Long {
	readonly t: number;
	readonly i: number;
}
export interface BSONRegExp {
	readonly pattern: string;
	readonly options: string;
}
export interface BSONSymbol {
	readonly value: string;
}
export interface Code {
	readonly code: string;
	readonly scope: Document | null;
}
export interface DBRef {
	readonly collection: string;
	readonly oid: ObjectId;
	readonly db?: string;
	readonly fields: Document;
}
export type DBPointer = DBRef;
export interface MinKey {}
export interface MaxKey {}
`;

/**
 * Stands in for the `'veltodb'` module: imports of it in the shell's declarations are redirected
 * to this text.
 */
const veltodb = `
export interface ReadPreference {
	readonly mode: string;
	readonly tags?: Record<string, string>[];
}
export interface WriteConcern {
	readonly w?: number | string;
	readonly j?: boolean;
	readonly wtimeoutMS?: number;
}
`;

/**
 * `members(['$and'], 'any')` gives a line with `$and?: any;`. The members are optional so that
 * code may use a few of them, and the names are written without quotes, so they must be
 * identifiers.
 */
const members = (names: Iterable<string>, type: string) => [...names].map(name => `\t${name}?: ${type};`).join('\n');

/** These combine queries; all others say something of one field. */
const combining = ['$and', '$nor', '$or'];
/**
 * Like the combining operators these stand beside the fields of a query, but they don't take a
 * list of queries, so they are typed as `any`.
 */
const ofDocuments = ['$comment', '$expr', '$jsonSchema', '$text', '$where'];
/**
 * Whatever neither list names is taken for an operator on a field: `$exists` is offered within `{
 * status: { } }`, `$and` isn't. An operator new to the vocabulary lands here unless it is added to
 * one of the lists.
 */
const ofFields = QUERY_OPERATORS.map(({ name }) => name).filter(name => ![...combining, ...ofDocuments].includes(name));

/**
 * `Document` is a type parameter here, and the fields offered are its keys. Four stages are
 * filtered out of the general list because they are declared by hand below it, with types that
 * know those fields; left in, they would be declared twice with different types. The set around
 * the expression operators likewise keeps a repeated name from being declared again.
 */
const vql = `
export interface Condition {
${members(ofFields, 'any')}
}
export interface QueryOperators<Document> {
${members(combining, 'Query<Document>[]')}
${members(ofDocuments, 'any')}
}
export type Query<Document> = QueryOperators<Document> & {
	[Name in keyof Document]?: Document[Name] | Condition;
};
export interface Expression {
${members(new Set(EXPRESSION_OPERATORS.map(({ name }) => name)), 'any')}
}
export type Projection<Document> = { [Name in keyof Document]?: any } & { [name: string]: Expression | any };
export interface Stage<Document> {
${members(
	STAGE_OPERATORS.map(({ name }) => name).filter(name => !['$match', '$project', '$set', '$sort'].includes(name)),
	'any',
)}
	$match?: Query<Document>;
	$project?: Projection<Document>;
	$set?: Projection<Document>;
	$sort?: { [Name in keyof Document]?: 1 | -1 };
}
export type Pipeline<Document> = Stage<Document>[];
`;

/** What scripts find beside the shell's own objects. */
const runtime = `
interface Console {
	log(...values: any[]): void;
	info(...values: any[]): void;
	debug(...values: any[]): void;
	dir(value: any): void;
	warn(...values: any[]): void;
	error(...values: any[]): void;
	clear(): void;
}
declare const console: Console;
declare function setTimeout(callback: (...values: any[]) => void, delay?: number, ...values: any[]): any;
declare function setInterval(callback: (...values: any[]) => void, delay?: number, ...values: any[]): any;
declare function setImmediate(callback: (...values: any[]) => void, ...values: any[]): any;
declare function clearTimeout(timer: any): void;
declare function clearInterval(timer: any): void;
declare function clearImmediate(timer: any): void;
`;

/** Files that stay the same, whatever the shell is connected to. */
export const embeddedDeclarations: Record<string, string> = {
	'/bson.ts': bson,
	'/veltodb.ts': veltodb,
	'/vql.ts': vql,
	'@types/node/index.d.ts': runtime,
	'@veltodb-js/veltodb-ts-autocomplete/package.json': JSON.stringify({ name: '@veltodb-js/veltodb-ts-autocomplete' }),
};
