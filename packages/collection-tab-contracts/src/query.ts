import type { Document } from '@gannet/bson';
import type { FindOptions } from '@gannet/data-service-types';

/** The query of a collection, as the user has applied it. Whoever gets one must not change it. */
export interface AppliedQuery {
	filter: Document;
	project: Document | null;
	collation: Document | null;
	sort: Document | [field: string, direction: unknown][] | null;
	/** The key of an index. */
	hint: Document | null;
	skip: number;
	/** 0 for all documents. */
	limit: number;
	maxTimeMS: number;
}

/** The query as the server gets it, which `toFindOptions` of the query bar makes of what was typed. Nothing in it is empty. */
export interface FindQuery
	extends Pick<FindOptions, 'projection' | 'collation' | 'sort' | 'hint' | 'skip' | 'limit' | 'maxTimeMS'> {
	filter: Document;
	/** What was typed is refused by the compiler. */
	project?: never;
}

/** The sub-tab that a query is applied in: Documents or Schema. */
export type QuerySource = 'crud' | 'schema';

export interface FilterField {
	/** The dotted path. */
	field: string;
	/** The path of the list whose elements have the field, or are its values. */
	list?: string;
}

interface FieldEdit extends FilterField {
	value: unknown;
}

/** How a click on a value or a chart can change the filter that the user is writing, with what each change needs. */
export interface FilterEdits {
	clearValue: FilterField;
	/** With `unsetIfSet` the same value a second time takes the condition away. */
	setValue: FieldEdit & { unsetIfSet?: boolean };
	/** The value may be a list, of which any element matches. */
	setDistinctValues: FieldEdit;
	setRangeValues: FilterField & {
		min?: unknown;
		max?: unknown;
		/** True unless given. */
		minInclusive?: boolean;
		/** False unless given. */
		maxInclusive?: boolean;
		unsetIfSet?: boolean;
	};
	addDistinctValue: FieldEdit;
	removeDistinctValue: FieldEdit;
	toggleDistinctValue: FieldEdit;
	/** Puts these conditions on places on the map where the filter had others. */
	mergeGeoQuery: Document;
	/** Without centre or radius the condition is taken away. */
	setGeoWithinValue: FilterField & { center?: [x: number, y: number]; radius?: number };
}

export type ChangeQuery = <Kind extends keyof FilterEdits>(kind: Kind, payload: FilterEdits[Kind]) => void;

/** The query bar of a collection's tab, for its sub-tabs. */
export interface QueryBarService {
	/** What the query bar shows, applied or not. */
	getCurrentQuery(): AppliedQuery;
	/** What was applied last, in this sub-tab or else in any; the default query when nothing was. */
	getLastAppliedQuery(source?: QuerySource | null): AppliedQuery;
	changeQuery: ChangeQuery;
}
