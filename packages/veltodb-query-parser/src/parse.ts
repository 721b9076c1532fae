import type { Document } from '@gannet/bson';
import { parse, parseSort as parseSortOrder } from '@gannet/shell-literal-parser';

export const QUERY_PROPERTIES = ['filter', 'project', 'sort', 'skip', 'limit'] as const;

export const DEFAULT_FILTER: Readonly<Document> = Object.freeze({});
export const DEFAULT_PROJECT = null;
export const DEFAULT_SORT = null;
export const DEFAULT_COLLATION = null;
export const DEFAULT_SKIP = 0;
export const DEFAULT_LIMIT = 0;
export const DEFAULT_MAX_TIME_MS = 60_000;

/** What a field of the query bar holds. */
export type Input = string | number | null | undefined;

export const isEmpty = (input: Input) => ['', '{}'].includes(String(input ?? '').trim());

/** Gives "" for a text that isn't allowed; what it gives else is up to who typed it. */
export const read = (text: Input): Document[string] => parse(String(text), { mode: 'loose' });

/** The same for a sort order, whose fields stay in the order of the text: as a list of pairs where a record changes it. */
export function readSort(text: Input): Document[string] {
	const sort = parseSortOrder(String(text), { mode: 'loose' });
	return sort instanceof Map ? [...sort] : sort;
}

export const parseFilter = (text: Input): Document => (isEmpty(text) ? {} : read(text));
export const parseProject = (text: Input): Document | null => (isEmpty(text) ? DEFAULT_PROJECT : read(text));
export const parseSort = (text: Input): Document | null => (isEmpty(text) ? DEFAULT_SORT : readSort(text));
export const parseCollation = (text: Input): Document | null => (isEmpty(text) ? DEFAULT_COLLATION : read(text));

/** Reads a filter, or a filter and a projection. */
export function parseQuery(filter: string): Document;
export function parseQuery(filter: string, project: string | null): { filter: Document; project: Document | null };
export function parseQuery(filter: string, project?: string | null) {
	if (project === undefined) return read(filter);
	return { filter: read(filter), project: project === null ? DEFAULT_PROJECT : read(project) };
}
