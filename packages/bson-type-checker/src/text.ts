import { isPlainRecord } from '@gannet/gannet-utils';

/**
 * What `String` gives. Unlike it this also reads records whose fields have the names of its methods, such as
 * {toString: 1}: documents can hold them.
 */
export function plainText(value: unknown): string {
	if (Array.isArray(value)) return value.map(item => (isAbsent(item) ? '' : plainText(item))).join();
	return isPlainRecord(value) ? '[object Object]' : String(value);
}

/**
 * The text that a value becomes when its type is changed to text: nothing for null, -0 keeps its sign, and a date is
 * written as it is everywhere, not in the words and the time zone of whoever edits it.
 */
export function textForm(value: unknown): string {
	return isAbsent(value) ? '' : itemText(value);
}

function itemText(value: unknown): string {
	if (Array.isArray(value)) return value.map(itemText).join();
	if (value instanceof Date && !Number.isNaN(value.getTime())) return value.toISOString();
	return Object.is(value, -0) ? '-0' : plainText(value);
}

const isAbsent = (value: unknown) => value === null || value === undefined;
