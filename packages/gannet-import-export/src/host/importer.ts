/*
 * Checks a chosen file, lists and analyses the fields of a CSV, and imports JSON or CSV into a
 * collection. An import opens its error log, then joins a reader and a transformer for the format
 * with a writer, and lets `runImportStream` drive them. Errors and counts live in the closure of
 * one `importFile` call, so imports share none of them. When the stream has ended, the outcome is
 * put together from the counters of its parts, and then the last progress is told and the log
 * closed.
 */
import { stat } from 'node:fs/promises';
import { raceWithAbort } from '@gannet/gannet-utils';
import type { DataServices, HostDataService } from '@gannet/veltodb-data-service/host';
import { Namespace } from '@gannet/veltodb-ns';
import isEqual from 'lodash/isEqual';
import throttle from 'lodash/throttle';
import { CSVRowTransformer } from '../csv-row-transformer';
import type { ImportError, Importer, ImportOptions, ImportRequest } from '../importer';
import { analyzeCSVFields, listCSVFields } from './csv-fields';
import { readCSVRows } from './csv-rows';
import { createErrorLog, type ErrorLog } from './error-log';
import { FileFormatError, FileText } from './file-text';
import { guessFileType } from './guess-file-type';
import { runImportStream, type ValueTransformer } from './import-stream';
import { ImportWriter } from './import-writer';
import { JSONValueTransformer } from './json-transformer';
import { readJSONValues } from './json-values';

export const createImporter = (dataServices: Pick<DataServices, 'get'>): Importer => ({
	async inspectFile(path) {
		const stats = await stat(path).catch(error => {
			throw error.code === 'ENOENT' ? new Error(`File ${path} not found`) : error;
		});
		// A pipe could only be read once, and may never answer.
		if (!stats.isFile()) throw new Error(`${path} is not a file`);
		return { size: stats.size, modifiedAt: stats.mtimeMs, format: await guessFileType(path) };
	},
	listCSVFields,
	analyzeCSVFields,
	importFile: (request, options) => importFile(dataServices, request, options),
});

/** Answers later whether the collection has been dropped since now, and made anew. No is also said where nobody may look. */
function watchForDrop({ client }: HostDataService, ns: string, signal: AbortSignal): () => Promise<boolean> {
	async function readId(): Promise<string | undefined> {
		const { database, collection } = new Namespace(ns);
		const [found] = await client.db(database).listCollections({ name: collection }).toArray();
		return found?.info?.uuid?.toString();
	}
	// A failure or a stop gives undefined, which the comparison below takes as a no.
	const findId = () => raceWithAbort(readId(), signal).catch(() => undefined);
	// Asked before the writer exists, so that it is the id from before the import. It isn't
	// awaited here, so the import doesn't wait for it.
	const idAtStart = findId();
	return async () => {
		const [before, now] = await Promise.all([idAtStart, findId()]);
		return before !== undefined && now !== undefined && before !== now;
	};
}

/** How many errors the user reads at most. The log has all. */
const firstErrorCount = 5;

async function importFile(
	dataServices: Pick<DataServices, 'get'>,
	request: ImportRequest,
	{ signal, onStart, onProgress }: ImportOptions,
) {
	const { dataServiceId, ns, fileName, modifiedAt, format, stopOnErrors, headers } = request;
	const firstErrors: ImportError[] = [];
	let errorCount = 0;
	let log: ErrorLog | undefined;
	const onError = (error: Error) => {
		errorCount++;
		// A log that couldn't be created has already taken one of the five places, without raising
		// `errorCount`.
		if (firstErrors.length < firstErrorCount) firstErrors.push({ name: error.name, message: error.message });
		log?.add(error);
	};
	try {
		log = await createErrorLog(fileName);
	} catch (error) {
		firstErrors.push({ name: 'Error', message: `unable to create import error log file: ${(error as Error).message}` });
	}
	onStart(log?.path ?? '');

	const text = new FileText(fileName, signal);
	const jsonTransformer = new JSONValueTransformer();
	// Both transformers exist whatever the format, because the outcome reads the counters of both.
	const csvTransformer = new CSVRowTransformer(request);
	const report = throttle(onProgress, 1000);
	const run = async <Value>(batches: AsyncIterable<Value[]>, transformer: ValueTransformer<Value>) => {
		const dataService = dataServices.get(dataServiceId);
		const wasDropped = watchForDrop(dataService, ns, signal);
		const writer = new ImportWriter(dataService, ns, stopOnErrors, signal);
		const { result, error } = await runImportStream(batches, {
			transformer,
			writer,
			stopOnErrors,
			signal,
			onProgress: docsWritten => report({ bytesProcessed: text.bytesRead, docsWritten, errorCount }),
			onError,
		});
		// Counters are read only now, as they are final once the stream has ended.
		return {
			...result,
			error,
			errorCount,
			firstErrors,
			rowsWithSurplus: csvTransformer.rowsWithSurplus,
			documentsWithRepeatedNames: jsonTransformer.documentsWithRepeatedNames,
			documentsWithLostDigits: jsonTransformer.documentsWithLostDigits,
			documentsWithHalfCharacters: jsonTransformer.documentsWithHalfCharacters,
			mayBeCutOff: csvTransformer.isOnlyLastShort && !text.endsLine,
			hasChanged: await raceWithAbort(stat(fileName), signal).then(
				({ mtimeMs }) => mtimeMs !== modifiedAt,
				() => false,
			),
			wasDropped: !error && (await wasDropped()),
		};
	};
	try {
		// The `await` matters: without it `finally` would run at once and close the log while the
		// import is still going on.
		if (format.fileType === 'json') return await run(readJSONValues(text, !format.isMultiline), jsonTransformer);
		const checkHeaders = (found: string[]) => {
			if (!isEqual(found, headers)) throw new FileFormatError('The file has changed since it was chosen');
		};
		return await run(readCSVRows(text, format, checkHeaders), csvTransformer);
	} finally {
		// The throttle may still hold back the latest progress, so it is delivered before the
		// import returns.
		report.flush();
		await log?.close().catch(({ message }: Error) => {
			// The outcome has been built by now but holds this same array, so the message still
			// reaches the caller.
			firstErrors.push({ name: 'Error', message: `the import error log is not complete: ${message}` });
		});
	}
}
