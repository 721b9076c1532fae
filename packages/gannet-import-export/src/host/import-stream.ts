import { type Document, serialize } from '@gannet/bson';
import { isPlainRecord } from '@gannet/gannet-utils';
import type { ImportResult } from '../importer';
import { FileFormatError } from './file-text';
import { type ImportWriter, ImportWriterError } from './import-writer';

/** Makes documents of what a file holds. */
export interface ValueTransformer<Value> {
	transform(value: Value): Document;
	/** The message with the value that it is about. The first one is number 1. */
	annotate(message: string, count: number): string;
}

interface StreamOptions<Value> {
	transformer: ValueTransformer<Value>;
	writer: ImportWriter;
	stopOnErrors: boolean;
	signal: AbortSignal;
	onProgress(docsWritten: number): void;
	/** Hears of each document that wasn't imported. */
	onError(error: Error): void;
}

/** Writes what the batches hold. Gives what ended it too early beside what has been done until then. */
export async function runImportStream<Value>(
	batches: AsyncIterable<Value[]>,
	{ transformer, writer, stopOnErrors, signal, onProgress, onError }: StreamOptions<Value>,
): Promise<{ result: ImportResult; error?: Error }> {
	const statistics = new ImportDocStats();
	let docsProcessed = 0;
	const getResult = (aborted: boolean) => {
		const { biggestDocSize, hasUnboundArray } = statistics;
		const { docsWritten, docsUnconfirmed } = writer;
		return { docsProcessed, docsWritten, docsUnconfirmed, biggestDocSize, hasUnboundArray, aborted };
	};

	function encode(value: Value): Uint8Array | undefined {
		docsProcessed++;
		try {
			const document = transformer.transform(value);
			const bytes = serialize(document);
			if (bytes.length > maxDocumentSize)
				throw new Error(`The document has ${bytes.length} bytes, and a collection takes ${maxDocumentSize} at most`);
			statistics.add(document, bytes.length);
			return bytes;
		} catch (reason) {
			const error = reason as Error;
			error.message = transformer.annotate(error.message, docsProcessed);
			if (stopOnErrors || error instanceof FileFormatError) throw error;
			onError(error);
		}
	}

	/** The batch that the server has got last. The next one is made meanwhile. */
	let writing = Promise.resolve();
	async function finishBatch() {
		await writing;
		signal.throwIfAborted();
		writing = writer
			.finish()
			.catch(error => {
				if (!(error instanceof ImportWriterError)) throw error;
				error.writeErrors.forEach(onError);
			})
			.then(() => onProgress(writer.docsWritten));
		writing.catch(() => {}); // whoever waits for the batch hears of its failure
	}

	try {
		for await (const batch of batches) {
			for (const value of batch) {
				signal.throwIfAborted();
				const document = encode(value);
				if (document && writer.add(document)) await finishBatch();
			}
			onProgress(writer.docsWritten);
		}
		await finishBatch();
		await writing;
		return { result: getResult(false) };
	} catch (reason) {
		// Whoever mends the file imports it again: documents before the fault only join others that are stored already.
		if (reason instanceof FileFormatError) {
			await writing.catch(() => {});
			if (writer.docsWritten) await finishBatch().catch(() => {});
		}
		const error = await writing.then(
			() => reason as Error,
			(earlier: Error) => earlier,
		);
		return signal.aborted ? { result: getResult(true) } : { result: getResult(false), error };
	}
}

/** The largest document that servers take, in bytes. */
const maxDocumentSize = 16_777_216;
/** A list of 250 values has more bytes. */
const listSize = 1000;

/** Finds out whether documents will make queries slow. */
class ImportDocStats {
	biggestDocSize = 0;
	hasUnboundArray = false;

	add(document: Document, byteCount: number) {
		if (byteCount > listSize) this.hasUnboundArray ||= holdsLongList(document);
		this.biggestDocSize = Math.max(this.biggestDocSize, byteCount);
	}
}

/** Looks at the fields of the document and of those inside it, but not into lists. */
function holdsLongList(document: unknown): boolean {
	const isDocument = document instanceof Map || isPlainRecord(document);
	const values = document instanceof Map ? [...document.values()] : isDocument ? Object.values(document) : [];
	return values.some(value => (Array.isArray(value) ? value.length >= 250 : holdsLongList(value)));
}
