import { setField } from '@gannet/gannet-utils';
import isEqual from 'lodash/isEqual';
import uniqWith from 'lodash/uniqWith';
import { allowAbort } from './allow-abort';
import type { AnalyzedField, AnalyzedSchema, AnalyzedType } from './analyzed-schema';
import type { JSONSchema } from './json-schema';
import { InternalTypeToBsonTypeMap, InternalTypeToStandardTypeMap, RELAXED_EJSON_DEFINITIONS } from './type-tables';

export type SchemaConverter = (schema: AnalyzedSchema, options?: { signal?: AbortSignal }) => Promise<JSONSchema>;

/** The form that JSON Schema tools understand, for documents in relaxed Extended JSON. */
export const convertInternalToStandard: SchemaConverter = async ({ fields }, { signal } = {}) => {
	const usedDefinitions = new Set<string>();
	const form: Form = {
		describeType: type => standardType(type, usedDefinitions),
		listKeyword: 'type',
		arrange: members => members,
	};
	return {
		$schema: 'https://json-schema.org/draft/2020-12/schema',
		type: 'object',
		...(await convertFields(fields, form, signal)),
		$defs: pickDefinitions(usedDefinitions),
	};
};

/** The form that the server's validators understand. */
export const convertInternalToVeltodb: SchemaConverter = async ({ fields }, { signal } = {}) => {
	const form: Form = {
		describeType: type => ({ bsonType: lookUp(InternalTypeToBsonTypeMap, type) }),
		listKeyword: 'bsonType',
		arrange: ({ required, properties }) => ({ properties, ...(required.length && { required }) }),
	};
	const { required, properties } = await convertFields(fields, form, signal);
	return { bsonType: 'object', ...(required.length && { required }), properties };
};

/** The standard form with the server's type names, the statistics and the sampled values. */
export const convertInternalToExpanded: SchemaConverter = async ({ fields }, { signal } = {}) => {
	const usedDefinitions = new Set<string>();
	const form: Form = {
		describeType: type => ({
			...standardType(type, usedDefinitions),
			'x-bsonType': lookUp(InternalTypeToBsonTypeMap, type),
			'x-metadata': describeStatistics(type),
			...(type.values && { 'x-sampleValues': type.values }),
		}),
		describeField: (schema, field) => ({ ...schema, 'x-metadata': describeStatistics(field) }),
		arrange: members => members,
	};
	return {
		type: 'object',
		'x-bsonType': 'object',
		...(await convertFields(fields, form, signal)),
		$defs: pickDefinitions(usedDefinitions),
	};
};

interface Members {
	required: string[];
	properties: Record<string, JSONSchema>;
}

/** What sets the forms apart. */
interface Form {
	/** A type without what it holds. */
	describeType(type: AnalyzedType): JSONSchema;
	describeField?(schema: JSONSchema, field: AnalyzedField): JSONSchema;
	/** The keyword that can list several types of which there is only the name to say. */
	listKeyword?: 'type' | 'bsonType';
	arrange(members: Members): JSONSchema;
}

async function convertFields(fields: AnalyzedField[], form: Form, signal?: AbortSignal): Promise<Members> {
	const properties = {};
	for (const field of fields) {
		const schema = await convertTypes(field.types, form, signal);
		setField(properties, field.name, form.describeField?.(schema, field) ?? schema);
	}
	return { required: fields.filter(field => field.probability === 1).map(field => field.name), properties };
}

async function convertTypes(types: AnalyzedType[], form: Form, signal?: AbortSignal): Promise<JSONSchema> {
	await allowAbort(signal);
	// That a field can be absent is told by the list of those required.
	const present = types.filter(type => type.bsonType.toLowerCase() !== 'undefined');
	// Two types can have the same name in one of the forms. Neither validators nor the server take it twice.
	const schemas = uniqWith(await Promise.all(present.map(type => convertType(type, form, signal))), isEqual);
	if (schemas.length < 2) return schemas[0] ?? {};
	const { listKeyword } = form;
	return listKeyword && schemas.every(schema => Object.keys(schema).join() === listKeyword)
		? { [listKeyword]: schemas.map(schema => schema[listKeyword]) }
		: { anyOf: schemas };
}

async function convertType(type: AnalyzedType, form: Form, signal?: AbortSignal): Promise<JSONSchema> {
	await allowAbort(signal);
	const schema = form.describeType(type);
	if (type.types) {
		const items = await convertTypes(type.types, form, signal);
		if (Object.keys(items).length > 0) schema.items = items;
	}
	// A reference gets its fields here, too: it has none, but is a document to the server.
	if (schema.type === 'object' || schema.bsonType === 'object')
		Object.assign(schema, form.arrange(await convertFields(type.fields ?? [], form, signal)));
	return schema;
}

function lookUp<Entry>(table: Record<string, Entry>, { bsonType }: AnalyzedType): Entry {
	if (!Object.hasOwn(table, bsonType)) throw new Error(`Encountered unknown type: ${bsonType}`);
	return table[bsonType];
}

function standardType(type: AnalyzedType, usedDefinitions: Set<string>): JSONSchema {
	const entry = lookUp(InternalTypeToStandardTypeMap, type);
	if ('$ref' in entry) usedDefinitions.add(entry.$ref.split('/')[2]);
	return { ...entry };
}

const pickDefinitions = (used: Set<string>): Record<string, JSONSchema> =>
	Object.fromEntries(Object.entries(RELAXED_EJSON_DEFINITIONS).filter(([name]) => used.has(name)));

const describeStatistics = ({ hasDuplicates, probability, count }: AnalyzedField | AnalyzedType) => ({
	...(hasDuplicates !== undefined && { hasDuplicates }),
	probability,
	count,
});
