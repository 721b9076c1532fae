import type { AnalyzedField, AnalyzedType } from '@gannet/veltodb-schema';
import isEqual from 'lodash/isEqual';
import union from 'lodash/union';

interface NamespaceField {
	/** The last element of the path. */
	name: string;
	/** The names from the top of a document down to the field. Positions in lists are no part of it. */
	path: string[];
	/** The name of its only type, or the names of all that were seen. */
	type: string | string[];
}

/** What is known of the fields of a collection, by their dotted paths. */
export type NamespaceFields = ReadonlyMap<string, NamespaceField>;

export type SeenField = Pick<AnalyzedField, 'name' | 'path' | 'type'> & { types: SeenType[] };
type SeenType = Pick<AnalyzedType, 'name'> & { fields?: SeenField[]; types?: SeenType[] };

/** Adds what was seen in other documents. Gives the same map when that is nothing new. */
export function mergeFields(known: NamespaceFields, seen: readonly SeenField[]): NamespaceFields {
	const merged = new Map(known);
	const addField = ({ name, path, type, types }: SeenField) => {
		const key = path.join('.');
		merged.set(key, { name, path, type: joinTypes(merged.get(key)?.type ?? [], type) });
		types.forEach(addFieldsOf);
	};
	const addFieldsOf = ({ fields, types }: SeenType) => {
		fields?.forEach(addField);
		types?.forEach(addFieldsOf);
	};
	seen.forEach(addField);
	return isEqual(known, merged) ? known : merged;
}

function joinTypes(...types: (string | string[])[]): string | string[] {
	const names = union(...types.map(type => [type].flat()));
	return names.length === 1 ? names[0] : names;
}
