/*
 * Turns what was entered for a query field into the value to use, with false for input that can't
 * be used. `validate` picks a validator by the field's name; that one first answers empty input
 * with the default, then reads the text through `readOrRefuse` or, for numbers, checks its digits.
 * Valid results may be falsy too, such as 0 or null, so callers must compare with false strictly.
 * Reasons for a refusal go to the debug log only.
 */
import type { Document } from '@gannet/bson';
import { isPlainRecord } from '@gannet/gannet-utils';
import createDebug from 'debug';
import omit from 'lodash/omit';
import { COLLATION_OPTIONS } from './collation-options';
import {
	DEFAULT_COLLATION,
	DEFAULT_LIMIT,
	DEFAULT_MAX_TIME_MS,
	DEFAULT_PROJECT,
	DEFAULT_SKIP,
	DEFAULT_SORT,
	type Input,
	isEmpty,
	read,
	readSort,
} from './parse';

const debug = createDebug('veltodb-query-parser');

// Each of these gives the value of a field, its default where it is empty, or false where it is invalid.

export function isFilterValid(input: Input): Document | false {
	// A new object each time, so a caller may add to it without changing later defaults.
	return isEmpty(input) ? {} : readOrRefuse('Filter', input);
}

export function isProjectValid(input: Input): Document | null | false {
	if (isEmpty(input)) return DEFAULT_PROJECT;
	const project = readOrRefuse('Project', input);
	if (project === false || isPlainRecord(project) || Array.isArray(project)) return project;
	debug('Project "%s" is invalid. Only documents are allowed', input);
	return false;
}

export function isSortValid(input: Input): Document | null | false {
	if (isEmpty(input)) return DEFAULT_SORT;
	const sort = readOrRefuse('Sort', input, readSort);
	if (sort === false) return false;
	// The input wasn't blank, but what it evaluates to may be: `null` and `' '` in quotes both
	// mean no sort.
	if (sort === null || sort === undefined || (typeof sort === 'string' && isEmpty(sort))) return DEFAULT_SORT;
	// An empty list passes, since `every` holds for no items, and comes back as `[]` instead of
	// the default.
	const isValid = Array.isArray(sort)
		? sort.every(isSortPair)
		: isPlainRecord(sort) && Object.values(sort).every(isSortDirection);
	if (isValid) return sort;
	debug('Sort "%s" is invalid bc of its values', input);
	return false;
}

export function isCollationValid(input: Input): Document | null | false {
	if (isEmpty(input)) return DEFAULT_COLLATION;
	const read = readOrRefuse('Collation', input);
	if (read === false) return false;
	// The version is left out: servers tell that of their rules, but take none.
	const collation = isPlainRecord(read) ? omit(read, 'version') : read;
	// Own keys only: `constructor` is inherited by the table, and the lookup below would then find
	// a function without `includes`.
	if (!isPlainRecord(collation) || !Object.keys(collation).every(key => Object.hasOwn(COLLATION_OPTIONS, key))) {
		debug('Collation "%s" is invalid bc of its keys', input);
		return false;
	}
	// `includes` compares without conversion, so a strength of 2 passes and `'2'` doesn't.
	if (Object.entries(collation).every(([key, value]) => COLLATION_OPTIONS[key].includes(value))) return collation;
	debug('Collation "%s" is invalid bc of its values', input);
	return false;
}

export const isSkipValid = (input: Input) => (isEmpty(input) ? DEFAULT_SKIP : isNumberValid(input));
export const isLimitValid = (input: Input) => (isEmpty(input) ? DEFAULT_LIMIT : isNumberValid(input));
export const isMaxTimeMSValid = (input: Input) => (isEmpty(input) ? DEFAULT_MAX_TIME_MS : isNumberValid(input));

export function isNumberValid(input: Input): number | false {
	if (isEmpty(input)) return 0;
	// Digits only: `05` gives 5, but `5.0`, `1e3`, `-1` and ` 5` give false.
	return /^\d+$/.test(String(input)) && Number(input);
}

const validators: Record<string, (input: Input) => Document | number | null | false> = {
	isFilterValid,
	isProjectValid,
	isSortValid,
	isCollationValid,
	isSkipValid,
	isLimitValid,
	isMaxTimeMSValid,
	isNumberValid,
};

/** The value of the field of that name, false where it is invalid. */
export function validate(field: string, input: Input): Document | number | null | false {
	// `maxTimeMS` becomes `isMaxTimeMSValid`; the rest of the name keeps its case.
	const name = `is${field.charAt(0).toUpperCase()}${field.slice(1)}Valid`;
	if (Object.hasOwn(validators, name)) return validators[name](input);
	debug('Do not know how to validate `%s`. Returning false.', field);
	return false;
}

function readOrRefuse(field: string, input: Input, readValue = read): Document[string] | false {
	try {
		const value = readValue(input);
		// An empty string is how the reader reports a name it can't resolve, so it is refused like
		// a thrown error.
		if (value !== '') return value;
	} catch {
		// Told below
	}
	debug(`${field} "%s" is invalid`, input);
	return false;
}

function isSortDirection(value: unknown): boolean {
	// For `$meta` any truthy value will do; its text isn't checked.
	return [1, -1, 'asc', 'desc'].includes(value as string) || (isPlainRecord(value) && Boolean(value.$meta));
}

function isSortPair(pair: unknown): boolean {
	return Array.isArray(pair) && pair.length === 2 && typeof pair[0] === 'string' && isSortDirection(pair[1]);
}
