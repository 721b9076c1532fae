/*
 * Defines the form in which operators are declared, with wrappers that build it and converters
 * that check argument types. An operator states how many or which arguments it takes and gets
 * their values in `apply`. The converters return a plain JavaScript value or throw a
 * `CommandError`, most of them naming the operator passed in.
 */
import { type Document, ObjectId, Timestamp } from '@gannet/bson';
import { CommandError } from '../../errors';
import type { Collation } from '../collation';
import { toNumber } from '../numbers';
import { isNullish, isNumeric, type Numeric, typeName } from '../values';

/** An operator that only needs the values of its arguments, in places or under names. */
export type Operator =
	| { kind: 'positional'; least: number; most: number; apply(values: unknown[], collation?: Collation): unknown }
	| { kind: 'named'; required: string[]; optional: string[]; apply(values: Document): unknown };

export const positional = (least: number, most: number, apply: (...values: unknown[]) => unknown): Operator => ({
	kind: 'positional',
	least,
	most,
	// Spreads the values into parameters and drops the collation, so an operator that needs it
	// must build its own object.
	apply: values => apply(...values),
});

/** Gives null when an argument is null or missing, as most operators do. */
export const strict = (least: number, most: number, apply: (...values: unknown[]) => unknown): Operator => ({
	kind: 'positional',
	least,
	most,
	// One null or missing argument is enough to skip `apply`, so the wrapped function need not
	// handle either.
	apply: values => (values.some(isNullish) ? null : apply(...values)),
});

export const named = (required: string[], optional: string[], apply: (values: Document) => unknown): Operator => ({
	kind: 'named',
	required,
	optional,
	apply,
});

export function asNumeric(value: unknown, operator: string): Numeric {
	if (isNumeric(value)) return value;
	throw new CommandError('TypeMismatch', `${operator} only supports numeric types, not ${typeName(value)}`);
}

export function asWhole(value: unknown, operator: string): number {
	// NaN stands in for values that are not numeric, so they fail the same test as fractions and
	// infinities.
	const number = isNumeric(value) ? toNumber(value) : Number.NaN;
	if (Number.isInteger(number)) return number;
	throw new CommandError('BadValue', `${operator} requires an integral argument, found: ${typeName(value)}`);
}

export function asText(value: unknown, operator: string): string {
	if (typeof value === 'string') return value;
	throw new CommandError('TypeMismatch', `${operator} requires a string argument, found: ${typeName(value)}`);
}

export function asList(value: unknown, operator: string): unknown[] {
	if (Array.isArray(value)) return value;
	throw new CommandError(
		'TypeMismatch',
		`The argument to ${operator} must be an array, but was of type: ${typeName(value)}`,
	);
}

/** Object ids and timestamps hold a time, too. */
export function asDate(value: unknown): Date {
	if (value instanceof Date) return value;
	if (value instanceof ObjectId) return value.getTimestamp();
	// A timestamp counts seconds in `t`, while `Date` takes milliseconds.
	if (value instanceof Timestamp) return new Date(value.t * 1000);
	throw new CommandError(16006, `can't convert from BSON type ${typeName(value)} to Date`);
}
