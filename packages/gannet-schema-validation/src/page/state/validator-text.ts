import type { Document } from '@gannet/bson';
import { isPlainRecord } from '@gannet/gannet-utils';
import { parseFilter, toJSString, withPlainNumbers } from '@gannet/veltodb-query-parser';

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

/** Whether there are no rules in the text. One with a comment has something to lose. */
export function isEmptyValidator(text: string): boolean {
	if (!text) return true;
	try {
		return Object.keys(JSON.parse(text)).length === 0;
	} catch {
		return false;
	}
}
