import { type Document, Double, Int32 } from '@gannet/bson';
import { isPlainRecord } from '@gannet/gannet-utils';
import { parseFilter, toJSString } from '@gannet/veltodb-query-parser';

/** The document that a text in the shell's syntax stands for, or why it stands for none. */
export function readValidator(text: string): { validator: Document } | { error: Error } {
	try {
		const validator = text && parseFilter(text);
		if (isPlainRecord(validator)) return { validator };
		return { error: new Error('The validator must be an object.') };
	} catch (error) {
		return { error: error as Error };
	}
}

/** The text reads back as the same document. */
export const printValidator = (validator: Document) => toJSString(withPlainNumbers(validator)) ?? '';

/** Numbers that need no constructor to keep their type are easier to read without one. */
function withPlainNumbers(value: unknown): unknown {
	if (value instanceof Int32) return value.value;
	if (value instanceof Double)
		return Number.isInteger(value.value) || !Number.isFinite(value.value) ? value : value.value;
	if (Array.isArray(value)) return value.map(withPlainNumbers);
	if (!isPlainRecord(value)) return value;
	return Object.fromEntries(Object.entries(value).map(([name, field]) => [name, withPlainNumbers(field)]));
}

/** Whether there are no rules in the text. One with a comment has something to lose. */
export function isEmptyValidator(text: string): boolean {
	if (!text) return true;
	try {
		return Object.keys(JSON.parse(text)).length === 0;
	} catch {
		return false;
	}
}
