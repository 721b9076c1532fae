/*
 * Turns the state of each wizard form into the text of a stage body, or into a message on what is
 * missing. The describe functions are pure: they check the choices first, then build a document
 * and print it. Most bodies go through json as strict JSON, while describeMatch prints shell
 * syntax, since its values have BSON types. Field names come in without a leading $, which is
 * added where a field's value is meant.
 */
import type { Document } from '@gannet/bson';
import { readTyped } from '@gannet/document-model';
import { toJSString } from '@gannet/veltodb-query-parser';

/** What a form makes of the user's choices: the body of a stage, or what is missing. With both, it tells it at once. */
export type FormResult = { body: string; error?: string } | { body?: undefined; error: string };

const json = (body: Document): FormResult => ({ body: printJson(body) });

/**
 * Exists because JSON.stringify prints a Map as {}. A Map keeps its insertion order, so country
 * and 2021 come out as {"country":1,"2021":1}. Arrays go to JSON.stringify whole, so a Map may
 * stand as the value of a field but not inside an array.
 */
function printJson(value: Document[string]): string {
	if (Array.isArray(value) || typeof value !== 'object' || value === null) return JSON.stringify(value);
	const fields = value instanceof Map ? [...value] : Object.entries(value);
	return `{${fields.map(([name, field]) => `${JSON.stringify(name)}:${printJson(field)}`).join()}}`;
}

/**
 * Makes a path usable as a plain key: 'a.b' becomes 'a_b'.
 */
const withoutDots = (field: string) => field.replace(/^\$/, '').replaceAll('.', '_');

/** The value by which documents with the same values in these fields are found. */
function groupKey(fields: readonly string[]): Document | string | null {
	// A null key puts all documents into one group.
	if (fields.length === 0) return null;
	if (fields.length === 1) return `$${fields[0]}`;
	// The fields a.b and c give { a_b: '$a.b', c: '$c' }.
	return Object.fromEntries(fields.map(field => [withoutDots(field), `$${field}`]));
}

export type SortDirection = 'Asc' | 'Desc';

export interface SortRow {
	readonly field: string;
	readonly direction: SortDirection;
}

/** A record would put fields that are named like numbers first. */
const sortSpecification = (rows: readonly SortRow[]): Map<string, number> =>
	new Map(rows.flatMap(({ field, direction }) => (field ? [[field, direction === 'Asc' ? 1 : -1]] : [])));

/**
 * Rows without a field are left out, and one filled row is enough. If a field occurs twice, the
 * Map keeps its first place but takes the last direction.
 */
export const describeSort = (rows: readonly SortRow[]): FormResult =>
	rows.some(({ field }) => field) ? json(sortSpecification(rows)) : { error: 'No field selected' };

export interface Projection {
	readonly type: 'include' | 'exclude';
	readonly fields: readonly string[];
}

export const describeProjection = ({ type, fields }: Projection): FormResult =>
	fields.length > 0
		? json(Object.fromEntries(fields.map(field => [field, type === 'include' ? 1 : 0])))
		: { error: 'No field selected' };

/**
 * Refuses an empty list, unlike describeStatistics and describeSubset, where grouping by nothing
 * is allowed.
 */
export const describeGroup = (fields: readonly string[]): FormResult =>
	fields.length > 0 ? json({ _id: groupKey(fields) }) : { error: 'Group fields cannot be empty' };

export interface AccumulatorRow {
	readonly accumulator: string;
	readonly field: string;
}

export interface Statistics {
	readonly groupFields: readonly string[];
	readonly rows: readonly AccumulatorRow[];
}

export function describeStatistics({ groupFields, rows }: Statistics): FormResult {
	// Incomplete rows yield nothing and are skipped silently, so the error below comes only when
	// no row is complete.
	const results = rows.flatMap(({ accumulator, field }): [string, Document][] => {
		// Has to come before the check for a field, as counting needs none.
		if (accumulator === '$count') return [['count', { $count: {} }]];
		if (!accumulator || !field) return [];
		const name = withoutDots(field);
		// '$avg' on price gives avg_price. A name that starts with an underscore gets no second
		// one, so '$max' on _id gives max_id.
		const key = `${accumulator.replaceAll('$', '')}${name.startsWith('_') ? '' : '_'}${name}`;
		return [[key, { [accumulator]: `$${field}` }]];
	});
	if (results.length === 0) return { error: 'Select one group accumulator' };
	// Rows with the same key collapse into one, the last winning: two counts give a single count.
	return json({ _id: groupKey(groupFields), ...Object.fromEntries(results) });
}

/** Accumulators that pick documents of a group, and how those are written that pick several. */
export const subsetAccumulators = {
	$first: { label: 'First', several: '$firstN', output: 'input', isSorted: false },
	$last: { label: 'Last', several: '$lastN', output: 'input', isSorted: false },
	$top: { label: 'Top', several: '$topN', output: 'output', isSorted: true },
	$bottom: { label: 'Bottom', several: '$bottomN', output: 'output', isSorted: true },
} as const;

export type SubsetAccumulator = keyof typeof subsetAccumulators;

export interface Subset {
	/**
	 * Empty until the user picks one.
	 */
	readonly accumulator: SubsetAccumulator | '';
	/** 0 while the field is empty. */
	readonly numberOfRecords: number;
	readonly projectFields: readonly string[];
	readonly groupFields: readonly string[];
	/**
	 * Matters only to $top and $bottom, the ones marked isSorted.
	 */
	readonly sortFields: readonly string[];
	readonly sortDirection: SortDirection;
}

/**
 * The checks run in a fixed order and the first failure is the one message given. The accumulator
 * is checked first, since the table lookup needs it.
 */
export function describeSubset({
	accumulator,
	numberOfRecords,
	projectFields,
	groupFields,
	...sort
}: Subset): FormResult {
	if (!accumulator) return { error: 'Accumulator is required.' };
	if (numberOfRecords < 1) return { error: 'Number of records is not valid.' };
	if (projectFields.length === 0) return { error: 'Accumulator fields are required.' };
	const { several, output, isSorted } = subsetAccumulators[accumulator];
	if (isSorted && sort.sortFields.length === 0) return { error: 'Sort fields are required.' };
	// The same shape as a group key: one field gives '$name', several give an object. It can't be
	// null here, as an empty list was refused above.
	const fields = groupKey(projectFields);
	const sortBy = sortSpecification(sort.sortFields.map(field => ({ field, direction: sort.sortDirection })));
	const order = isSorted ? { sortBy } : {};
	// For a single record $top still needs an object with output and sortBy, while $first takes
	// the bare expression.
	const one = isSorted ? { [output]: fields, ...order } : fields;
	// Three records with $top give { $topN: { n: 3, output: '$name', sortBy: { score: -1 } } },
	// one with $last gives { $last: '$name' }.
	const data =
		numberOfRecords > 1 ? { [several]: { n: numberOfRecords, [output]: fields, ...order } } : { [accumulator]: one };
	return json({ _id: groupKey(groupFields), data });
}

export interface Lookup {
	readonly as: string;
	readonly from: string;
	readonly foreignField: string;
	readonly localField: string;
}

export const describeLookup = ({ as, from, foreignField, localField }: Lookup): FormResult =>
	as && from && foreignField && localField
		? json({ as, from, foreignField, localField })
		: { error: 'Enter all the fields' };

export interface TextSearch {
	readonly type: 'text' | 'fuzzy';
	readonly path: 'fields' | 'wildcard';
	/** Null while the field is empty. */
	readonly maxEdits: number | null;
	readonly fields: readonly string[];
	readonly text: string;
	readonly indexName: string;
}

/**
 * maxEdits counts only for a fuzzy search and fields only for the path 'fields', so leftovers of a
 * disabled control do no harm. For a plain search the spread of false adds no fuzzy key.
 */
export function describeTextSearch({ type, path, maxEdits, fields, text, indexName }: TextSearch): FormResult {
	if (type === 'fuzzy' && maxEdits === null) return { error: 'No max edits provided.' };
	if (type === 'fuzzy' && ![1, 2].includes(maxEdits ?? 0)) return { error: 'Max edits must be either 1 or 2.' };
	if (path === 'fields' && fields.length === 0) return { error: 'No fields provided.' };
	if (!text) return { error: 'No search text provided' };
	return json({
		index: indexName || 'default',
		text: {
			query: text,
			path: path === 'wildcard' ? { wildcard: '*' } : fields,
			...(type === 'fuzzy' && { fuzzy: { maxEdits } }),
		},
	});
}

export interface MatchCondition {
	readonly id: number;
	readonly field: string;
	readonly operator: '$eq' | '$ne' | '$gt' | '$gte' | '$lt' | '$lte';
	/**
	 * The text as typed; readTyped turns it into a value of bsonType.
	 */
	readonly value: string;
	readonly bsonType: string;
}

export interface MatchGroup {
	readonly id: number;
	readonly logicalOperator: '$and' | '$or';
	readonly conditions: readonly MatchCondition[];
	readonly nestedGroups: readonly MatchGroup[];
}

const isUsable = ({ field, bsonType }: MatchCondition) => Boolean(field && bsonType);

/**
 * A group counts if a usable condition stands at any depth in it, so empty groups don't reach the
 * body.
 */
const isGroupUsable = ({ conditions, nestedGroups }: MatchGroup): boolean =>
	conditions.some(isUsable) || nestedGroups.some(isGroupUsable);

const lacksValue = ({ conditions, nestedGroups }: MatchGroup): boolean =>
	conditions.some(condition => isUsable(condition) && !condition.value) || nestedGroups.some(lacksValue);

/** Fails when a value doesn't fit the type that the user has chosen for it. */
const listConditions = ({ conditions, nestedGroups }: MatchGroup): Document[] => [
	...conditions.filter(isUsable).map(({ field, operator, value, bsonType }) => {
		// Throws for text that doesn't fit the type, which describeMatch catches for the whole
		// tree.
		const wanted = readTyped(value, bsonType);
		return { [field]: operator === '$eq' ? wanted : { [operator]: wanted } };
	}),
	...nestedGroups.filter(isGroupUsable).map(group => ({ [group.logicalOperator]: listConditions(group) })),
];

/**
 * Reading fails as a whole: one bad value means no conditions at all. The text 'soon' for a Date
 * gives the body '{}' with the message, an empty text the message alone.
 */
export function describeMatch(group: MatchGroup): FormResult {
	try {
		const conditions = listConditions(group);
		// Nested groups count by their operator, so two $or groups clash just as two conditions on
		// one field do.
		const keys = conditions.flatMap(condition => Object.keys(condition));
		// Conditions on different fields need no list, and an empty one is refused.
		const isPlain = conditions.length === 0 || (group.logicalOperator === '$and' && new Set(keys).size === keys.length);
		// Merging is allowed only without clashing keys: with the field a twice, Object.assign
		// would drop the first condition, so the list under $and is used.
		const body = isPlain ? Object.assign({}, ...conditions) : { [group.logicalOperator]: conditions };
		return { body: toJSString(body) ?? '' };
	} catch (error) {
		const { message } = error as Error;
		// A missing value is no mistake to tell yet: it is about to be typed.
		return lacksValue(group) ? { error: message } : { body: '{}', error: message };
	}
}
