import type { DateOrder } from './date-text';
import { type DetectedType, type FieldType, isCompatibleType } from './field-types';

/** Where a type was met in the values of a field. Rows are counted from 0, without the header. */
export interface TypeOccurrence {
	count: number;
	firstRowIndex: number;
	firstColumnIndex: number;
	firstValue: string;
}

export interface FieldAnalysis {
	/** In the order in which they were met. */
	types: Map<DetectedType, TypeOccurrence>;
	/** The columns that hold values of the field. */
	columnIndexes: number[];
	/** The type that suits all of them. */
	detected: FieldType;
	/** What its dates such as 02/01/2027 tell. */
	dateOrders: Set<DateOrder>;
}

export interface CSVAnalysis {
	totalRows: number;
	/** The rest of the file hasn't been looked at. */
	aborted: boolean;
	/** Under the paths of the fields, without positions. */
	fields: Map<string, FieldAnalysis>;
}

const numeric: readonly DetectedType[] = ['int', 'long', 'double', 'blank'];

/** Among other texts, a hash may look like a UUID, and a letter as in "m" and "f" like a boolean. */
const isText = ([type, { firstValue }]: [DetectedType, TypeOccurrence]): boolean =>
	['string', 'uuid', 'blank'].includes(type) || (type === 'boolean' && firstValue.length === 1);

export function resolveDetectedType({ types }: Pick<FieldAnalysis, 'types'>): FieldType {
	// As a whole: some postcodes look like usual numbers.
	if (types.has('leadingZeros')) return 'string';
	if (types.has('string') && [...types].every(isText)) return 'string';
	const met = [...types.keys()];
	const [only = 'string', ...others] = met.filter(type => type !== 'blank' && type !== 'leadingZeros');
	if (met.length && !others.length) return only === 'regex' ? 'string' : only;
	return met.every(type => numeric.includes(type)) ? 'number' : 'mixed';
}

/** Dates that are unclear by themselves follow the others of their field. Without any that tells, the month comes first. */
export function resolveDateOrder({ dateOrders }: Pick<FieldAnalysis, 'dateOrders'>): DateOrder | undefined {
	const isDayFirst = dateOrders.has('dayFirst');
	if (isDayFirst !== dateOrders.has('monthFirst')) return isDayFirst ? 'dayFirst' : 'monthFirst';
	return dateOrders.has('unclear') ? 'unclear' : undefined;
}

/** The first type among the values of a field that the chosen one doesn't suit. */
export const findIncompatibleType = (
	types: FieldAnalysis['types'],
	chosen: FieldType,
): [DetectedType, TypeOccurrence] | undefined => [...types].find(([detected]) => !isCompatibleType(chosen, detected));
