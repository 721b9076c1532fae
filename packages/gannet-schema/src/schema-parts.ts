import type { AnalyzedField, AnalyzedSchema, AnalyzedType } from '@gannet/veltodb-schema';

/**
 * A schema can hold a million values. They cross in parts, or the window would stand still for as long as it takes to
 * read them: first everything else, then the values of one type after the other.
 */
export type SchemaPart = AnalyzedSchema | TypeContent[];
type TypeContent = Pick<AnalyzedType, 'values' | 'frequentTexts'>;

/** Takes a few milliseconds to read. */
const valuesInPart = 10_000;

/** All types, each before those inside of it. */
function* typesIn(fields: readonly AnalyzedField[]): Generator<AnalyzedType> {
	for (const { types } of fields) yield* withInnerTypes(types);
}

function* withInnerTypes(types: readonly AnalyzedType[]): Generator<AnalyzedType> {
	for (const type of types) {
		yield type;
		yield* withInnerTypes(type.types ?? []);
		yield* typesIn(type.fields ?? []);
	}
}

const outlineFields = (fields: readonly AnalyzedField[]): AnalyzedField[] =>
	fields.map(field => ({ ...field, types: field.types.map(outlineType) }));

const outlineType = ({ types, fields, ...type }: AnalyzedType): AnalyzedType => ({
	...type,
	values: undefined,
	frequentTexts: undefined,
	...(types && { types: types.map(outlineType) }),
	...(fields && { fields: outlineFields(fields) }),
});

export async function* splitSchema({ count, fields }: AnalyzedSchema): AsyncGenerator<SchemaPart> {
	yield { count, fields: outlineFields(fields) };
	let part: TypeContent[] = [];
	let size = 0;
	for (const { values, frequentTexts } of typesIn(fields)) {
		part.push({ values, frequentTexts });
		size += (values?.length ?? 0) + (frequentTexts?.length ?? 0);
		if (size < valuesInPart) continue;
		yield part;
		part = [];
		size = 0;
	}
	yield part;
}

/** Stops reading when the signal aborts. */
export async function joinSchema(parts: AsyncIterable<SchemaPart>, signal?: AbortSignal): Promise<AnalyzedSchema> {
	const schema: AnalyzedSchema = { count: 0, fields: [] };
	let types = typesIn([]);
	for await (const part of parts) {
		signal?.throwIfAborted();
		if (!Array.isArray(part)) {
			Object.assign(schema, part);
			types = typesIn(schema.fields);
			continue;
		}
		for (const content of part) Object.assign(types.next().value, content);
	}
	return schema;
}
