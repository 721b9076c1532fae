import { DBRef, type Document, EJSON, findHalfCharacter, findRepeatedName } from '@gannet/bson';
import { isPlainRecord } from '@gannet/gannet-utils';
import { holdsLostDigits } from '../lost-digits';
import { parseOrdered, renewBinaries } from '../ordered-ejson';
import { FileFormatError } from './file-text';
import type { ValueTransformer } from './import-stream';

const hasNumberAsName = /"\d+"\s*:/;

export class JSONValueTransformer implements ValueTransformer<string> {
	/** Documents with several fields of one name, of which only the last is read. */
	documentsWithRepeatedNames = 0;
	/** Documents with numbers or dates that have more digits than can be stored. */
	documentsWithLostDigits = 0;
	/** Documents with half a character somewhere: some programs cut texts within one. */
	documentsWithHalfCharacters = 0;

	transform(text: string): Document {
		const value = parse(renewBinaries(text));
		const isDocument = value instanceof DBRef || value instanceof Map || isPlainRecord(value);
		if (!isDocument) throw new Error('Value is not an object');
		if (findRepeatedName(text)) this.documentsWithRepeatedNames++;
		if (holdsLostDigits(text)) this.documentsWithLostDigits++;
		if (findHalfCharacter(text)) this.documentsWithHalfCharacters++;
		return value instanceof DBRef ? value.toJSON() : (value as Document);
	}

	annotate(message: string, count: number): string {
		return `${message} [Index ${count - 1}]`;
	}
}

function parse(text: string): unknown {
	try {
		return hasNumberAsName.test(text) ? parseOrdered(text) : EJSON.parse(text, { relaxed: false });
	} catch (error) {
		// Where the text itself is wrong, there is no telling what comes next.
		throw error instanceof SyntaxError ? new FileFormatError(error.message) : error;
	}
}
