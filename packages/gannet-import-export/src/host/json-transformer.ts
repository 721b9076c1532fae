import { checkNames, DBRef, type Document, EJSON } from '@gannet/bson';
import { isPlainRecord } from '@gannet/gannet-utils';
import { parseOrdered, renewBinaries } from '../ordered-ejson';
import { FileFormatError } from './file-text';
import type { ValueTransformer } from './import-stream';

const hasNumberAsName = /"\d+"\s*:/;

export const JSONValueTransformer: ValueTransformer<string> = {
	transform(text) {
		const value = parse(renewBinaries(text));
		checkNames(text);
		if (value instanceof DBRef) return value.toJSON();
		if (value instanceof Map || isPlainRecord(value)) return value as Document;
		throw new Error('Value is not an object');
	},
	annotate: (message, count) => `${message} [Index ${count - 1}]`,
};

function parse(text: string): unknown {
	try {
		return hasNumberAsName.test(text) ? parseOrdered(text) : EJSON.parse(text, { relaxed: false });
	} catch (error) {
		// Where the text itself is wrong, there is no telling what comes next.
		throw error instanceof SyntaxError ? new FileFormatError(error.message) : error;
	}
}
