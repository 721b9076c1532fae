import type { AnalyzedField, AnalyzedType } from '@gannet/veltodb-schema';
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
	let merged: Map<string, NamespaceField> | undefined;
	const addField = ({ name, path, type, types }: SeenField) => {
		const key = path.join('.');
		const before = (merged ?? known).get(key)?.type ?? [];
		const joined = joinTypes(before, type);
		if (countTypes(joined) > countTypes(before)) {
			merged ??= new Map(known);
			merged.set(key, { name, path, type: joined });
		}
		types.forEach(addFieldsOf);
	};
	const addFieldsOf = ({ fields, types }: SeenType) => {
		fields?.forEach(addField);
		types?.forEach(addFieldsOf);
	};
	seen.forEach(addField);
	return merged ?? known;
}

const countTypes = (type: string | string[]) => (typeof type === 'string' ? 1 : type.length);

function joinTypes(...types: (string | string[])[]): string | string[] {
	const names = union(...types.map(type => [type].flat()));
	return names.length === 1 ? names[0] : names;
}
