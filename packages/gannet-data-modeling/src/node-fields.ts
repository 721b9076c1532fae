import { type CollectionSchema, memoizeByIdentity } from '@gannet/data-model-log';

/** Several types have a label, and a definition that names them. */
export type FieldType = string | { label: string; definition: string };

/** A row of a collection's node. */
export interface NodeField {
	name: string;
	type: FieldType;
	/** 0 at the top, one more in each nested document. */
	depth: number;
	glyphs: readonly 'key'[];
	/** Marks the row. */
	variant?: 'preview';
}

const isSchema = (value: unknown): value is CollectionSchema =>
	typeof value === 'object' && value !== null && !Array.isArray(value);

/** Leaves out what is no schema: some come from files that somebody may have changed. */
const readProperties = ({ properties }: CollectionSchema): [string, CollectionSchema][] =>
	isSchema(properties) ? Object.entries(properties).filter(([, schema]) => isSchema(schema)) : [];
const readSchemas = (value: unknown): CollectionSchema[] => [value].flat().filter(isSchema);
const readTypes = ({ bsonType }: CollectionSchema): string[] =>
	[bsonType].flat().filter(type => typeof type === 'string');

/** The way to each field, through nested documents but not into lists. */
export const getFieldPaths = memoizeByIdentity((schema: CollectionSchema): readonly (readonly string[])[] =>
	readProperties(schema).flatMap(([name, property]) => [
		[name],
		...getFieldPaths(property).map(path => [name, ...path]),
	]),
);

const nameType = (type: string) => (type === 'array' ? '[]' : type);

function describeTypes(types: string[]): FieldType {
	const [first = 'unknown', ...others] = types.map(nameType);
	if (others.length === 0) return first;
	return { label: '(mixed)', definition: `Multiple types found in sample: ${[first, ...others].join(', ')}` };
}

/** A row for each field, nested ones below theirs. The path leads to the row to be marked. */
export function nodeFieldsFromSchema(
	schema: CollectionSchema,
	path: readonly string[] = [],
	depth = 0,
): readonly NodeField[] {
	return readProperties(schema).flatMap(([name, property]) => {
		const alternatives = readSchemas(property.anyOf);
		const items = readSchemas(property.items).flatMap(item => (item.anyOf ? readSchemas(item.anyOf) : [item]));
		const types = [property, ...alternatives].flatMap(readTypes);
		const children = [property, ...items, ...alternatives.flatMap(each => [each, ...readSchemas(each.items)])];
		const isOnPath = path[0] === name;
		const field: NodeField = {
			name,
			type: describeTypes(types),
			depth,
			glyphs: types.length === 1 && types[0] === 'objectId' ? ['key'] : [],
			...(isOnPath && path.length === 1 && { variant: 'preview' }),
		};
		const rest = isOnPath ? path.slice(1) : [];
		return [field, ...children.flatMap(child => nodeFieldsFromSchema(child, rest, depth + 1))];
	});
}
