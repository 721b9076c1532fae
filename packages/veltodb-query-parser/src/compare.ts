import { Decimal128, Double, Int32, Long, ObjectId } from '@gannet/bson';
import { plainText } from '@gannet/bson-type-checker';
import { isPlainRecord } from '@gannet/gannet-utils';
import eq from 'lodash/eq';
import isEqualWith from 'lodash/isEqualWith';

/** Whether a BSON value equals another value by its content. Gives nothing where the structure decides. */
export function bsonValuesEqual(first: unknown, second: unknown): boolean | undefined {
	if (first instanceof ObjectId) return first.equals(second);
	if (first instanceof Decimal128 || first instanceof Long) return hasSameDigits(first, second);
	// A filter read from text has plain numbers where documents have typed ones.
	if (first instanceof Int32 || first instanceof Double) return eq(getNumber(second), first.value);
	if (second instanceof Int32 || second instanceof Double) return eq(getNumber(first), second.value);
	if (second instanceof Decimal128 || second instanceof Long) return hasSameDigits(second, first);
}

const hasSameDigits = (number: Decimal128 | Long, other: unknown) =>
	other !== null && other !== undefined && String(number) === plainText(other);

const getNumber = (value: unknown) => (value instanceof Int32 || value instanceof Double ? value.value : value);

const isEqual = (first: unknown, second: unknown) => isEqualWith(first, second, bsonValuesEqual);

/** Whether the value that a filter asks for in a field is this one, or has it in its list. */
export function matchesDistinctValue(queryValue: unknown, value: unknown): boolean {
	if (queryValue === undefined) return false;
	if (isPlainRecord(queryValue) && Object.hasOwn(queryValue, '$in'))
		return Array.isArray(queryValue.$in) && queryValue.$in.some(item => isEqual(value, item));
	return isEqual(queryValue, value);
}

/** A bar of a distribution graph: a range of numbers, or a single value. */
export interface Bucket {
	value: unknown;
	/** The width of the range. */
	dx?: number;
	/** The BSON value that a single value stands for. */
	bson?: unknown;
}

interface Condition {
	holdsFor: (point: unknown) => boolean;
	/** Whether it holds for the numbers next to this one, on its lower side. */
	holdsBelow: (end: number) => boolean;
}

// biome-ignore lint/suspicious/noExplicitAny: compared by the rules of the language, whatever the operand is
const conditionMakers: Record<string, (operand: any) => Condition> = {
	$gte: operand => ({ holdsFor: point => (point as number) >= operand, holdsBelow: end => end > operand }),
	$gt: operand => ({ holdsFor: point => (point as number) > operand, holdsBelow: end => end > operand }),
	$lte: operand => ({ holdsFor: point => (point as number) <= operand, holdsBelow: end => end <= operand }),
	$lt: operand => ({ holdsFor: point => (point as number) < operand, holdsBelow: end => end <= operand }),
	$exists: operand => ({ holdsFor: point => Boolean(operand || point), holdsBelow: end => Boolean(operand || end) }),
	$eq: operand => ({ holdsFor: point => point === operand, holdsBelow: () => false }),
};

/** Whether what a filter asks for in a field covers all of a bucket, a part or nothing. */
export function valueInQueryRange(queryValue: unknown, { value, dx, bson }: Bucket): 'yes' | 'partial' | 'no' {
	const operators = isPlainRecord(queryValue)
		? Object.entries(queryValue).filter(([name]) => Object.hasOwn(conditionMakers, name))
		: undefined;
	const conditions = operators?.map(([name, operand]) => conditionMakers[name](operand)) ?? [
		{ holdsFor: (point: unknown) => isEqual(point, queryValue), holdsBelow: () => false },
	];
	const bounds = operators?.map(([, operand]) => operand) ?? [queryValue];

	const matches = (point: unknown) => conditions.every(({ holdsFor }) => holdsFor(point));
	const start = Number(value);
	const end = start + (dx ?? 0);
	if (!dx || start === end) return matches(bson ?? value) ? 'yes' : 'no';
	// The end belongs to the next bucket.
	const [hasStart, hasEnd] = [matches(start), conditions.every(({ holdsBelow }) => holdsBelow(end))];
	if (hasStart && hasEnd) return 'yes';
	const areBoundsInside = bounds.every(bound => (bound as number) > start && (bound as number) < end);
	return hasStart || hasEnd || areBoundsInside ? 'partial' : 'no';
}
