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
}

export interface CSVAnalysis {
	totalRows: number;
	/** The rest of the file hasn't been looked at. */
	aborted: boolean;
	/** Under the paths of the fields, without positions. */
	fields: Map<string, FieldAnalysis>;
}

const numeric: readonly DetectedType[] = ['int', 'long', 'double', 'blank'];

export function resolveDetectedType({ types }: Pick<FieldAnalysis, 'types'>): FieldType {
	// As a whole: some postcodes look like usual numbers.
	if (types.has('leadingZeros')) return 'string';
	const met = [...types.keys()];
	const [only = 'string', ...others] = met.filter(type => type !== 'blank' && type !== 'leadingZeros');
	if (met.length && !others.length) return only === 'regex' ? 'string' : only;
	return met.every(type => numeric.includes(type)) ? 'number' : 'mixed';
}

/** The first type among the values of a field that the chosen one doesn't suit. */
export const findIncompatibleType = (
	types: FieldAnalysis['types'],
	chosen: FieldType,
): [DetectedType, TypeOccurrence] | undefined => [...types].find(([detected]) => !isCompatibleType(chosen, detected));
