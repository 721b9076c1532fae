/*
 * Runs documents through a fresh `SchemaAnalyzer` for each call and hands back the full analysis,
 * the paths of the fields, a simplified schema or an accessor that converts on demand. All of them
 * share one loop, which checks the source, feeds the documents in order and returns the analyzer
 * once the source is used up. A cursor or stream that can be read only once therefore serves a
 * single call; whoever needs several JSON Schema forms of it goes through `analyzeDocuments`.
 */
import type { Document } from '@gannet/bson';
import { throwIfAborted } from '@gannet/gannet-utils';
import type { AnalyzedSchema } from './analyzed-schema';
import { convertInternalToExpanded, convertInternalToStandard, convertInternalToVeltodb } from './converters';
import { InternalSchemaBasedAccessor } from './schema-accessor';
import { SchemaAnalyzer, type SchemaOptions, type SimplifiedSchema } from './schema-analyzer';
import * as schemaStats from './schema-stats';

export type { AnalyzedField, AnalyzedSchema, AnalyzedType } from './analyzed-schema';
export type { JSONSchema } from './json-schema';
export type { SchemaOptions, SimplifiedSchema } from './schema-analyzer';
export { toTypescriptTypeDefinition } from './typescript-definition';
export { InternalSchemaBasedAccessor, SchemaAnalyzer, schemaStats };

/** A list, a cursor or a stream of documents. */
export type SchemaSource = Iterable<Document> | AsyncIterable<Document>;

export async function parseSchema(source: SchemaSource, options?: SchemaOptions): Promise<AnalyzedSchema> {
	return (await getCompletedSchemaAnalyzer(source, options)).getResult();
}

export default parseSchema;

/** Like `parseSchema`; what it gives turns the result into JSON Schema on demand. */
export async function analyzeDocuments(
	source: SchemaSource,
	options?: SchemaOptions,
): Promise<InternalSchemaBasedAccessor> {
	return createSchemaAccessor(await parseSchema(source, options));
}

/** Gives a schema that is there already, such as one that came from another process, its other forms. */
export const createSchemaAccessor = (schema: AnalyzedSchema) =>
	new InternalSchemaBasedAccessor(schema, {
		internalToStandard: convertInternalToStandard,
		internalToVeltoDB: convertInternalToVeltodb,
		internalToExpanded: convertInternalToExpanded,
	});

/**
 * A path can come twice, because documents in a field and documents in its lists are kept apart:
 * `{ f: { x: 1 } }` and `{ f: [{ x: 1 }] }` together give `f`, `f.x`, `f.x`.
 */
export async function getSchemaPaths(source: SchemaSource): Promise<string[][]> {
	return (await getCompletedSchemaAnalyzer(source)).getSchemaPaths();
}

export async function getSimplifiedSchema(source: SchemaSource): Promise<SimplifiedSchema> {
	return (await getCompletedSchemaAnalyzer(source)).getSimplifiedSchema();
}

async function getCompletedSchemaAnalyzer(source: SchemaSource, options?: SchemaOptions): Promise<SchemaAnalyzer> {
	const analyzer = new SchemaAnalyzer(options);
	for await (const document of verifyStreamSource(source)) {
		// Throwing here, rather than just leaving the loop, keeps a partial analysis from passing
		// for a complete one; `for await` then also closes the source.
		throwIfAborted(options?.signal);
		await analyzer.analyzeDoc(document);
	}
	return analyzer;
}

function verifyStreamSource(source: SchemaSource): SchemaSource {
	// A plain object such as `{ a: 1 }` has neither symbol and is refused before any document is
	// read.
	if (Symbol.iterator in source || Symbol.asyncIterator in source) return source;
	throw new Error('Unknown input type for `docs`. Must be an array, stream or VeltoDB Cursor.');
}
