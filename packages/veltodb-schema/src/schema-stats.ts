import type { AnalyzedField, AnalyzedType } from './analyzed-schema';

/** An `AnalyzedSchema`, or the type "Document" of one of its fields. */
type WithFields = { fields?: AnalyzedField[] };

const find = (types: AnalyzedType[] | undefined, name: string) => types?.find(type => type.name === name);

/** The documents that a field holds: those in the field itself, then those in its lists. */
export function documentsOf({ types }: AnalyzedField): AnalyzedType[] {
	return [find(types, 'Document'), find(find(types, 'Array')?.types, 'Document')].filter(type => type !== undefined);
}

const below = (fields: AnalyzedField[]) => fields.flatMap(documentsOf);

/** How many fields there are at all levels. */
export function width(schema?: WithFields): number {
	const fields = schema?.fields ?? [];
	return below(fields).reduce((sum, type) => sum + width(type), fields.length);
}

/** How many levels there are. */
export function depth(schema?: WithFields): number {
	const fields = schema?.fields ?? [];
	return fields.length && 1 + Math.max(0, ...below(fields).map(depth));
}

/** How many fields each document has, the largest first. */
export function branch(schema?: WithFields): number[] {
	const fields = schema?.fields ?? [];
	return fields.length ? [fields.length, ...below(fields).flatMap(branch)].sort((a, b) => b - a) : [];
}
