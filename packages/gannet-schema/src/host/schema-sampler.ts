/*
 * Samples documents on the host, analyses them and keeps the schemas there under numeric ids.
 * `sampleSchema` answers with an id and metadata only; `readSchema` and `formatSchema` use that id
 * to fetch the content, in parts or pieces of text. A schema stays in memory until `releaseSchema`
 * is called with its id, after which reading or formatting it fails.
 */
import { isInternalFieldKey } from '@gannet/document-model';
import type { DataServices } from '@gannet/veltodb-data-service/host';
import {
	type AnalyzedField,
	type AnalyzedType,
	createSchemaAccessor,
	type InternalSchemaBasedAccessor,
	parseSchema,
} from '@gannet/veltodb-schema';
import { calculateSchemaMetadata } from '../schema-metadata';
import { splitSchema } from '../schema-parts';
import type { SchemaFormat, SchemaSampler } from '../schema-sampler';

/** Characters that cross at once. */
const pieceLength = 1_000_000;

type Converter = (accessor: InternalSchemaBasedAccessor, options?: { signal?: AbortSignal }) => Promise<object>;

const converters: Record<SchemaFormat, Converter> = {
	standardJSON: (accessor, options) => accessor.getStandardJsonSchema(options),
	veltoDBJSON: async (accessor, options) => ({ $jsonSchema: await accessor.getVeltoDBJsonSchema(options) }),
	expandedJSON: (accessor, options) => accessor.getExpandedJSONSchema(options),
	legacyJSON: async accessor => {
		const { count, fields } = await accessor.getInternalSchema();
		return { count, fields: exportFields(fields) };
	},
};

/** What only the charts of the Schema tab need is left out. */
const exportFields = (fields: AnalyzedField[]): AnalyzedField[] =>
	fields.map(field => ({ ...field, types: field.types.map(exportType) }));

/**
 * Goes down through element types and nested fields by turns with `exportFields`. The members set
 * to undefined vanish when `JSON.stringify` writes the text.
 */
const exportType = (type: AnalyzedType): AnalyzedType => ({
	...type,
	cutTexts: undefined,
	frequentTexts: undefined,
	...(type.types && { types: type.types.map(exportType) }),
	...(type.fields && { fields: exportFields(type.fields) }),
});

/**
 * A text of 2,500,000 characters gives three pieces, the last of 500,000. Joined in order they are
 * the text again.
 */
async function* splitText(text: string) {
	for (let start = 0; start < text.length; start += pieceLength) yield text.slice(start, start + pieceLength);
}

export function createSchemaSampler(dataServices: DataServices): SchemaSampler {
	const accessors = new Map<number, InternalSchemaBasedAccessor>();
	let lastId = 0;
	const find = (id: number) => {
		const accessor = accessors.get(id);
		if (!accessor) throw new Error('The schema has been released');
		return accessor;
	};
	return {
		async sampleSchema(dataServiceId, ns, query, { maxTimeMS, collation, hint, ...options } = {}) {
			// The time limit, collation and hint go to the server's query, the remaining options
			// to the analysis, and the signal to both. Without promotion the numbers keep their
			// BSON types, which the analysis has to tell apart.
			const cursor = dataServices
				.get(dataServiceId)
				.sampleCursor(
					ns,
					query,
					{ maxTimeMS, collation, hint, signal: options.signal, promoteValues: false },
					{ fallbackReadPreference: 'secondaryPreferred' },
				);
			const { count, fields } = await parseSchema(cursor, options);
			// Fields that encryption adds are left out: rules or queries for them would be wrong.
			const schema = { count, fields: fields.filter(({ name }) => !isInternalFieldKey(name)) };
			// An id is taken only after the analysis has succeeded, so a failed or aborted
			// sampling leaves nothing to release. Ids start at 1 and aren't used again.
			const id = ++lastId;
			accessors.set(id, createSchemaAccessor(schema));
			return { id, metadata: calculateSchemaMetadata(schema) };
		},
		readSchema: async id => splitSchema(find(id).internalSchema),
		async formatSchema(id, format, options) {
			const content = await converters[format](find(id), options);
			return splitText(JSON.stringify(content, null, 2));
		},
		async releaseSchema(id) {
			// Releasing an id twice does no harm, as deleting a missing key does nothing.
			accessors.delete(id);
		},
	};
}
