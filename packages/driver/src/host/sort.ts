/*
 * Turns the accepted ways of writing a sort into one map from field to direction, and a hint into
 * an index name or key. Whatever its shape, a sort ends in the same step, which fills in missing
 * directions and refuses unknown ones.
 */
import type { Document } from '@gannet/bson';
import { VeltoInvalidArgumentError } from '../errors';
import type { Hint, Sort, SortDirection } from './types';

const directions = new Map<unknown, number>([
	[1, 1],
	['1', 1],
	['asc', 1],
	['ascending', 1],
	[-1, -1],
	['-1', -1],
	['desc', -1],
	['descending', -1],
]);

function direction(value: unknown): number | Document {
	if (typeof value === 'object' && value !== null && '$meta' in value) return value;
	// Strings match in any case, so 'DESC' gives -1; other values are looked up as numbers.
	const known = directions.get(typeof value === 'string' ? value.toLowerCase() : Number(value));
	if (known === undefined) throw new VeltoInvalidArgumentError(`${JSON.stringify(value)} is no direction to sort in`);
	return known;
}

/** The one form in which a command carries an order of fields: a map keeps it whatever the fields are called. */
export function formatSort(sort: Sort, fallback: SortDirection = 1): Map<string, number | Document> {
	const format = (entries: Iterable<readonly [string, unknown]>) =>
		new Map(Array.from(entries, ([field, value]) => [field, direction(value ?? fallback)] as const));
	if (typeof sort === 'string') return format([[sort, fallback]]);
	if (sort instanceof Map) return format(sort);
	if (!Array.isArray(sort)) return format(Object.entries(sort));
	if (sort.some(Array.isArray)) return format(sort as [string, SortDirection][]);
	const [field, value] = sort as [string, SortDirection];
	// Two plain entries can mean two things: ['age', 'desc'] is one field with its direction,
	// while ['age', 'name'] is two fields that both get the fallback.
	if (sort.length === 2 && (directions.has(value) || typeof value === 'object')) return format([[field, value]]);
	return format((sort as string[]).map(name => [name, fallback] as const));
}

/** An index by its name or key. */
export const normalizeHint = (hint: Hint): string | Document =>
	Array.isArray(hint) ? Object.fromEntries(hint.map(field => [field, 1])) : hint;
