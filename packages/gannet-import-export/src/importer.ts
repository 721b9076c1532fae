import { serviceName } from '@gannet/ferrule-ipc';
import type { CSVAnalysis } from './csv-analysis';
import type { FieldType } from './field-types';

export interface CSVFormat {
	delimiter: string;
}

/** What a file holds: documents one after the other (or in a list), or rows. */
export type FileFormat = { fileType: 'json'; isMultiline: boolean } | ({ fileType: 'csv' } & CSVFormat);

export interface CSVPreview {
	headers: string[];
	/** The first rows. Each may have fewer cells than there are headers. */
	rows: string[][];
}

export interface AnalysisOptions {
	/** Ends the analysis, which then tells what it knows so far. */
	signal: AbortSignal;
	/** Hears now and then how many bytes have been read. */
	onProgress(bytes: number): void;
}

export interface ImportRequest {
	/** The `id` of the data service through which to write. */
	dataServiceId: number;
	ns: string;
	fileName: string;
	/** When the file was changed last, as `inspectFile` has told it. */
	modifiedAt: number;
	format: FileFormat;
	stopOnErrors: boolean;
	ignoreEmptyStrings: boolean;
	/** The header of a CSV file as it was when the user chose the types. */
	headers: readonly string[];
	/** The fields of a CSV file that are wanted, under their paths without positions. */
	fieldTypes: ReadonlyMap<string, FieldType>;
	/** Fields where 02/01/2027 is in January. */
	dayFirstFields: ReadonlySet<string>;
	/** Fields of mixed types whose numbers are codes, which stay texts. */
	codeFields: ReadonlySet<string>;
}

export interface ImportProgress {
	bytesProcessed: number;
	docsWritten: number;
	errorCount: number;
}

export interface ImportOptions {
	/** Ends the import after the batch that is being written, but doesn't wait for long. */
	signal: AbortSignal;
	/** Hears which file tells of the documents that fail; an empty text when there is none. */
	onStart(errorLogFilePath: string): void;
	/** Called at most once a second. */
	onProgress(progress: ImportProgress): void;
}

export interface ImportResult {
	docsProcessed: number;
	docsWritten: number;
	/** Documents that were sent, but the server hasn't said that it has them. */
	docsUnconfirmed: number;
	/** Bytes of BSON. */
	biggestDocSize: number;
	hasUnboundArray: boolean;
	aborted: boolean;
}

/** What is said of a document that wasn't imported. */
export interface ImportError {
	name: string;
	message: string;
}

export interface ImportOutcome extends ImportResult {
	errorCount: number;
	firstErrors: ImportError[];
	/** Rows of a CSV file that have something behind the last column, which wasn't imported. */
	rowsWithSurplus: number;
	/** Documents of a JSON file with several fields of one name, of which only the last was imported. */
	documentsWithRepeatedNames: number;
	/** Documents of a JSON file that had numbers or dates with more digits than can be stored. */
	documentsWithLostDigits: number;
	/** Documents of a JSON file with half a character somewhere, in whose place "\ufffd" was imported. */
	documentsWithHalfCharacters: number;
	/** Only the last row of a CSV file has fewer cells than the header, and nothing ends it. */
	mayBeCutOff: boolean;
	/** The file isn't what the user has chosen, or is still being written. */
	hasChanged: boolean;
	/** Somebody has dropped the collection meanwhile, and the import has made it anew. */
	wasDropped: boolean;
	/** What ended the import before the file did. */
	error?: Error;
}

/** Puts what files hold into collections, in the window's host. */
export interface Importer {
	/** Without a format the file is none that can be imported. */
	inspectFile(path: string): Promise<{ size: number; modifiedAt: number; format?: FileFormat }>;
	listCSVFields(path: string, format: CSVFormat): Promise<CSVPreview>;
	analyzeCSVFields(path: string, format: CSVFormat, options: AnalysisOptions): Promise<CSVAnalysis>;
	importFile(request: ImportRequest, options: ImportOptions): Promise<ImportOutcome>;
}
export const importerName = serviceName<Importer>('Importer');
