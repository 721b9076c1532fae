import type { DateOrder } from './date-text';
import { type DetectedType, type FieldType, isCompatibleType, isNumber } from './field-types';
import { typesWithLostDigits } from './lost-digits';

interface FirstValue {
	/** Rows are counted from 0, without the header. */
	firstRowIndex: number;
	firstValue: string;
}

/** Where a type was met in the values of a field. */
export interface TypeOccurrence extends FirstValue {
	count: number;
	firstColumnIndex: number;
	/** The first value with more digits than can be stored. */
	shortened?: string;
}

export interface FieldAnalysis {
	/** What the field's values look like, in the order in which that was met. */
	types: Map<DetectedType, TypeOccurrence>;
	/** The columns that hold values of the field. */
	columnIndexes: number[];
	/** The type that suits all of them. */
	detected: FieldType;
	/** Whether the day or the month comes first, as its dates such as 02/01/2027 tell. */
	dateOrders: Set<DateOrder>;
	/** The first text with a digit, or number with leading zeros. Numbers beside it are codes, too, such as 0E0 beside 00A. */
	code?: FirstValue;
	/** The first number that would be a date in 1970. */
	earlyNumber?: string;
	/** The first number with a point, if that may separate thousands in all of them, as in 250.000. */
	thousands?: string | false;
}

export interface CSVAnalysis {
	totalRows: number;
	/** The rest of the file hasn't been looked at. */
	aborted: boolean;
	/** Under the paths of the fields, without positions. */
	fields: Map<string, FieldAnalysis>;
}

const texts: readonly DetectedType[] = ['string', 'uuid', 'regex', 'leadingZeros'];

/** Whether a text holds digits of its own, such as A12, unlike the "#DIV/0!" that stands for a missing number. */
export const isCode = (text: string, type: DetectedType): boolean =>
	texts.includes(type) && /\d/.test(text) && text !== '#DIV/0!';

/** The value that makes texts of the numbers beside it. */
export const findCodeAmongNumbers = ({ types, code }: Pick<FieldAnalysis, 'types' | 'code'>): FirstValue | undefined =>
	[...types.keys()].some(isNumber) ? code : undefined;

/** Whether the numbers of a field are texts although others of its values are of further types. */
export const keepsCodes = ({ detected, code }: FieldAnalysis): boolean => detected === 'mixed' && code !== undefined;

export function resolveDetectedType(field: Pick<FieldAnalysis, 'types' | 'code'>): FieldType {
	const met = [...field.types].filter(([type]) => type !== 'blank');
	const [first, ...others] = met.map(([type]) => type);
	if (!first) return field.types.size ? 'string' : 'number';
	if (!others.length) return first === 'regex' || first === 'leadingZeros' ? 'string' : (first as FieldType);

	const areCodes = findCodeAmongNumbers(field) !== undefined;
	/** Whether values of a type are texts here: beside others, a letter as in "m" and "f" is no boolean. */
	const isText = ([type, { firstValue }]: (typeof met)[number]) =>
		texts.includes(type) || (areCodes && isNumber(type)) || (type === 'boolean' && firstValue.length === 1);
	if (met.every(isText)) return 'string';
	return met.every(([type]) => isNumber(type)) ? 'number' : 'mixed';
}

/** Dates that are unclear by themselves follow the others of their field. Without any that tells, the month comes first. */
export function resolveDateOrder({ dateOrders }: Pick<FieldAnalysis, 'dateOrders'>): DateOrder | undefined {
	const isDayFirst = dateOrders.has('dayFirst');
	if (isDayFirst !== dateOrders.has('monthFirst')) return isDayFirst ? 'dayFirst' : 'monthFirst';
	return dateOrders.has('unclear') ? 'unclear' : undefined;
}

/** A value of a field that loses digits as one of the chosen type. */
export const findShortenedValue = (types: FieldAnalysis['types'], chosen: FieldType): string | undefined =>
	typesWithLostDigits[chosen]?.map(type => types.get(type)?.shortened).find(value => value !== undefined);

/** A number of a field that loses its thousands as one of the chosen type, if its point separates them. */
export function findThousands(field: FieldAnalysis, chosen: FieldType): string | undefined {
	const becomesNumber = chosen === 'mixed' ? !keepsCodes(field) : numericTypes.includes(chosen);
	return (becomesNumber && field.thousands) || undefined;
}

const numericTypes: readonly FieldType[] = ['int', 'long', 'double', 'decimal', 'number'];

/** The first type among the values of a field that the chosen one doesn't suit. */
export const findIncompatibleType = (
	types: FieldAnalysis['types'],
	chosen: FieldType,
): [DetectedType, TypeOccurrence] | undefined => [...types].find(([detected]) => !isCompatibleType(chosen, detected));
