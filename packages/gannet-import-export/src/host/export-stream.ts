import { deserialize, EJSON } from '@gannet/bson';
import type { Replacement } from '@gannet/gannet-user-data/host';
import type { ExportOptions } from '../exporter';
import type { FileWriter } from './export-file';

/** What both formats are made from. */
export interface ExportStream extends Pick<ExportOptions, 'signal' | 'onProgress'> {
	/** As BSON */
	documents: AsyncIterable<Uint8Array>;
	/** False where the user would rather have "\ufffd" than no export. */
	enableUtf8Validation?: boolean;
	/** The file that the user has chosen. It keeps what it holds until there is something to write. */
	target: Replacement;
	/** Writes into it. */
	output: FileWriter;
}

/** What the work on a document gives. An error says which document it was. */
export function convertDocument<Result>(document: Uint8Array, convert: (document: Uint8Array) => Result): Result {
	try {
		return convert(document);
	} catch (error) {
		const { _id } = deserialize(document, { promoteValues: false, enableUtf8Validation: false });
		const name = _id === undefined ? 'A document' : `The document with the _id ${EJSON.stringify(_id)}`;
		throw new Error(`${name} can't be exported: ${(error as Error).message}`);
	}
}
