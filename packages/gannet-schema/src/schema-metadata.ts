import type { AnalyzedField, AnalyzedSchema, AnalyzedType } from '@gannet/veltodb-schema';

/** What usage events tell about a schema. */
export interface SchemaMetadata {
	/** How often each type occurs, at all levels. */
	field_types: Record<string, number>;
	geo_data: boolean;
	/** Fields at the top that not every document has. */
	optional_field_count: number;
	schema_depth: number;
	/** Fields at the top with more than one type. */
	variable_type_count: number;
}

const geoTypes: readonly unknown[] = [
	'Point',
	'LineString',
	'Polygon',
	'MultiPoint',
	'MultiLineString',
	'MultiPolygon',
	'GeometryCollection',
];

export function calculateSchemaMetadata({ fields }: AnalyzedSchema): SchemaMetadata {
	const types: Record<string, number> = {};
	let depth = 0;
	let hasGeoData = false;

	function visitFields(fields: readonly AnalyzedField[] = [], level: number) {
		for (const { types } of fields) visitTypes(types, level);
	}

	function visitTypes(list: readonly AnalyzedType[] = [], level: number) {
		if (list.length) depth = Math.max(depth, level);
		for (const { bsonType, path, values, types: elements, fields } of list) {
			if (bsonType !== 'Undefined') types[bsonType] = (types[bsonType] ?? 0) + 1;
			if (path.at(-1) === 'type' && values?.some(value => geoTypes.includes(value))) hasGeoData = true;
			visitFields(fields, level + 1);
			visitTypes(elements, level + 1);
		}
	}

	visitFields(fields, 1);
	return {
		field_types: types,
		geo_data: hasGeoData,
		optional_field_count: fields.filter(({ probability }) => probability < 1).length,
		schema_depth: depth,
		variable_type_count: fields.filter(hasVariableType).length,
	};
}

const hasVariableType = ({ types }: AnalyzedField) => types.filter(({ name }) => name !== 'Undefined').length > 1;
