import { cardinalityOf, typeAt } from './bson-type';
import type { CollectionSchema } from './collection-schema';
import { type FieldUse, type ParsedQuery, roles } from './parse-query';

export interface IndexSuggestion {
	/** The fields in their order, for which a record wouldn't do: it moves names that look like numbers. */
	readonly index: readonly (readonly [field: string, direction: 1])[];
	/** The filters of all queries that were given. */
	readonly coveredQueries: readonly unknown[];
}

/** An index for the first query, which also serves the others where one index can. Without any query it fails. */
export async function suggestIndex(queries: readonly ParsedQuery[]): Promise<IndexSuggestion> {
	const [query, ...others] = queries;
	if (!query) throw new TypeError('There is no query to suggest an index for');
	const fields = consolidate(orderFields(query), others.map(orderFields));
	return {
		index: fields.map(field => [field, 1]),
		coveredQueries: queries.map(({ source }) => source),
	};
}

/** Fields that are compared for equality come first, then those that sort, then ranges. */
function orderFields({ uses, schema }: ParsedQuery): string[] {
	const strongest = new Map<string, FieldUse>();
	for (const use of uses) {
		const known = strongest.get(use.fieldName);
		if (!known || rankOf(use) < rankOf(known)) strongest.set(use.fieldName, use);
	}
	return [...strongest.values()]
		.map(use => ({ ...use, ...measure(use, schema) }))
		.sort(compareUses)
		.map(({ fieldName }) => fieldName);
}

const rankOf = ({ role }: FieldUse) => roles.indexOf(role);

interface Measures {
	/** In percent, when the samples tell. */
	selectivity: number | undefined;
	/** Of the type. */
	cardinality: number;
}

function measure({ fieldName, role, type }: FieldUse, schema: CollectionSchema): Measures {
	if (role === 'sort') return { selectivity: 1, cardinality: cardinalityOf(typeAt(schema.type, fieldName.split('.'))) };
	return { selectivity: schema.nullShares.get(fieldName), cardinality: cardinalityOf(type) };
}

function compareUses(a: FieldUse & Measures, b: FieldUse & Measures): number {
	if (a.role !== b.role) return rankOf(a) - rankOf(b);
	if (a.selectivity !== undefined && b.selectivity !== undefined && a.selectivity !== b.selectivity) {
		return b.selectivity - a.selectivity;
	}
	return a.cardinality === b.cardinality ? 0 : a.cardinality < b.cardinality ? -1 : 1;
}

const isPrefix = (fields: string[], longer: string[]) => fields.every((field, place) => field === longer[place]);

/** The longest index among those of which each begins with the next shorter one. */
function consolidate(own: string[], others: string[][]): string[] {
	const groups: string[][][] = [];
	for (const fields of [...others, own]) {
		const group = groups.find(group => group.every(member => isPrefix(member, fields) || isPrefix(fields, member)));
		if (group) group.push(fields);
		else groups.push([fields]);
	}
	const related = groups.find(group => group.includes(own)) ?? [];
	return related.reduce((longest, fields) => (fields.length > longest.length ? fields : longest), []);
}
