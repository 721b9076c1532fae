/*
 * Documents are pulled one at a time, turned into text and passed to the output, with brackets and
 * separators around them. The target is begun only when a first document has arrived or the input
 * has ended without one, so an earlier error never touches it. An abort becomes a result with the
 * count so far; other errors are rethrown.
 */
import { type EJSONFormat, print } from '@gannet/bson';
import type { ExportResult } from '../exporter';
import { convertDocument, type ExportStream } from './export-stream';

/** Writes the documents as one JSON array, which is closed even when the export ends too early. */
export async function exportJSON(
	{ documents, enableUtf8Validation, target, output, signal, onProgress }: ExportStream,
	format: EJSONFormat,
): Promise<ExportResult> {
	const toText = (document: Uint8Array) => print(document, format, { enableUtf8Validation });
	let docsWritten = 0;
	let isBegun = false;
	const begin = async () => {
		isBegun = true;
		await target.begin();
		await output.write('[');
	};
	try {
		for await (const document of documents) {
			signal.throwIfAborted();
			if (!isBegun) await begin();
			// Converted before the comma is written, so that a document that fails leaves no comma
			// dangling before the closing bracket.
			const text = convertDocument(document, toText);
			if (docsWritten) await output.write(',\n');
			docsWritten++;
			const writing = output.write(text);
			if (writing) {
				await writing;
				onProgress(docsWritten, 'WRITE');
			}
		}
		if (!isBegun) await begin();
	} catch (error) {
		if (isBegun) await finish().catch(() => {});
		if (!signal.aborted) throw error;
		return { docsWritten, aborted: true };
	}
	await finish();
	return { docsWritten, aborted: false };

	async function finish() {
		await output.write(']');
		await output.flush();
	}
}
