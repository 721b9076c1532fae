import type { AppliedQuery, FindQuery } from '@gannet/collection-tab-contracts';
import { prettify } from '@gannet/gannet-editor/page';
import type { PreferencesAccess } from '@gannet/gannet-preferences-model';
import { isPlainRecord } from '@gannet/gannet-utils';
import parseQuery, {
	DEFAULT_COLLATION,
	DEFAULT_FILTER,
	DEFAULT_LIMIT,
	DEFAULT_MAX_TIME_MS,
	DEFAULT_PROJECT,
	DEFAULT_SKIP,
	DEFAULT_SORT,
	toJSString,
	validate,
} from '@gannet/veltodb-query-parser';
import isEmpty from 'lodash/isEmpty';
import isEqual from 'lodash/isEqual';
import pickBy from 'lodash/pickBy';

export type QueryOption = keyof AppliedQuery;

export const defaultQuery: Readonly<AppliedQuery> = Object.freeze({
	filter: DEFAULT_FILTER,
	project: DEFAULT_PROJECT,
	collation: DEFAULT_COLLATION,
	sort: DEFAULT_SORT,
	hint: null,
	skip: DEFAULT_SKIP,
	limit: DEFAULT_LIMIT,
	maxTimeMS: DEFAULT_MAX_TIME_MS,
});

export const queryOptions = Object.keys(defaultQuery) as readonly QueryOption[];

/** An option as the user has typed it. */
export interface QueryBarField<Option extends QueryOption = QueryOption> {
	string: string;
	/** What the text means, or meant when it was last valid. */
	value: AppliedQuery[Option];
	valid: boolean;
}

export type QueryBarFields = { readonly [Option in QueryOption]: QueryBarField<Option> };

/** Gives the value of a text, or false when it has none. */
function parseOption(option: QueryOption, text: string, maxTimeMSLimit?: number): unknown {
	switch (option) {
		case 'filter': {
			// A filter has to be a document: anything else, such as 0 or null, would match every document.
			const filter = validate('filter', text);
			return isPlainRecord(filter) && filter;
		}
		case 'project': {
			const project = validate('project', text);
			return !Array.isArray(project) && project;
		}
		case 'hint': {
			// A hint is written like a sort order, but servers only know an index by a document.
			const key = validate('sort', text);
			return Array.isArray(key) ? new Map(key) : key;
		}
		case 'maxTimeMS':
			return !(maxTimeMSLimit && Number(text) > maxTimeMSLimit) && validate('maxTimeMS', text);
		default:
			return validate(option, text);
	}
}

/** What keeps a text from being the value of its option. */
export function explainMistake(option: QueryOption, text: string, example: string): string {
	if (option === 'skip' || option === 'limit') return 'This has to be a whole number.';
	if (option === 'maxTimeMS') return `This has to be a whole number, and not above ${example}.`;
	try {
		parseQuery(text);
	} catch (error) {
		return `${(error as Error).message.replace(/\.$/, '')}. An example: ${example}`;
	}
	return `This has to be written like ${example}`;
}

/** The field after the user has changed its text. */
export function editField(
	field: QueryBarField,
	option: QueryOption,
	string: string,
	maxTimeMSLimit?: number,
): QueryBarField {
	const value = parseOption(option, string, maxTimeMSLimit) as QueryBarField['value'] | false;
	return { string, value: value === false ? field.value : value, valid: value !== false };
}

/** The options by their values and, where that is known, by the texts that were typed. */
export type GivenQuery = { [Option in QueryOption]?: unknown } & { texts?: { [option: string]: string } };

/**
 * The fields that show a query, as it was typed where that can be read. A value that isn't valid stays there as text for the
 * user to correct: without it the query would meet other documents.
 */
export function createFields(query: GivenQuery = {}): QueryBarFields {
	const createField = (option: QueryOption) => {
		const empty = { string: '', value: defaultQuery[option], valid: true };
		const text = query.texts?.[option];
		const typed = text ? editField(empty, option, text) : undefined;
		return typed?.valid ? typed : editField(empty, option, printValue(query[option]));
	};
	return Object.fromEntries(queryOptions.map(option => [option, createField(option)])) as unknown as QueryBarFields;
}

function printValue(value: unknown): string {
	const text = toJSString(value ?? undefined, 0) ?? '';
	try {
		return text && prettify(text);
	} catch {
		return text;
	}
}

/** The fields with what their texts mean now: `new Date()` is another moment each time. */
export const readAnew = (fields: QueryBarFields, maxTimeMSLimit?: number) =>
	Object.fromEntries(
		queryOptions.map(option => [option, editField(fields[option], option, fields[option].string, maxTimeMSLimit)]),
	) as unknown as QueryBarFields;

/** What each query was read from. By its text it is the same query at any time. */
const textsOf = new WeakMap<object, Readonly<Record<string, string>>>();

/** What the options of an applied query were read from. */
export const getTypedTexts = (query: AppliedQuery): Readonly<Record<string, string>> => textsOf.get(query) ?? {};

export function queryFromFields(fields: QueryBarFields): AppliedQuery {
	const query = Object.fromEntries(queryOptions.map(option => [option, fields[option].value]));
	textsOf.set(query, Object.fromEntries(queryOptions.map(option => [option, fields[option].string])));
	return query as unknown as AppliedQuery;
}

/**
 * The query as the server gets it: without what is empty, and in the order of the settings where it names none. The query
 * itself stays as it was typed, for the history and for comparisons.
 */
export function toFindOptions(
	{ filter, project: projection, sort: typedSort, ...options }: AppliedQuery,
	preferences: Pick<PreferencesAccess, 'getPreferences'>,
): FindQuery {
	const sort = isEmpty(typedSort) ? getDefaultSort(options, preferences) : typedSort;
	const isGiven = (value: unknown) => (typeof value === 'object' ? !isEmpty(value) : value);
	return { filter, ...pickBy({ projection, sort, ...options }, isGiven) };
}

function getDefaultSort({ hint }: Pick<AppliedQuery, 'hint'>, preferences: Pick<PreferencesAccess, 'getPreferences'>) {
	const sort = validate('sort', preferences.getPreferences().defaultSortOrder) || {};
	// Servers refuse the natural order beside an index.
	return isEmpty(hint) || !Object.hasOwn(sort as object, '$natural') ? sort : {};
}

export const isQueryDefault = (fields: QueryBarFields) => isEqual(queryFromFields(fields), defaultQuery);

export const areFieldsValid = (fields: QueryBarFields) => queryOptions.every(option => fields[option].valid);

/** Whether the field holds anything but the default, be it valid or not. */
export const isSet = ({ valid, value }: QueryBarField, option: QueryOption) =>
	!valid || !isEqual(value, defaultQuery[option]);

export const hasOptionsBesideFilter = (fields: QueryBarFields) =>
	queryOptions.some(option => option !== 'filter' && isSet(fields[option], option));

/** The order of fields counts, as it does for sort orders and embedded documents. */
export const isQueryEqual = (first: object, second: object) =>
	first === second ||
	(textsOf.has(first) && isEqual(textsOf.get(first), textsOf.get(second))) ||
	toJSString(first, 0) === toJSString(second, 0);
