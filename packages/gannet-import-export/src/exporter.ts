import type { Document, EJSONFormat } from '@gannet/bson';
import type { AggregateOptions, FindOptions } from '@gannet/data-service-types';
import { serviceName } from '@gannet/ferrule-ipc';

/** What a find takes of the query bar. */
export interface ExportQuery
	extends Pick<FindOptions, 'projection' | 'sort' | 'limit' | 'skip' | 'collation' | 'hint' | 'maxTimeMS'> {
	filter?: Document;
}

export interface ExportAggregation {
	stages: Document[];
	options?: AggregateOptions;
}

export type ExportFormat = { fileType: 'csv' } | { fileType: 'json'; jsonFormatVariant: EJSONFormat };

export interface ExportRequest {
	/** The `id` of the data service through which to read. */
	dataServiceId: number;
	ns: string;
	/** Without an aggregation, the query is exported. */
	query: ExportQuery;
	aggregation?: ExportAggregation;
	filePath: string;
	format: ExportFormat;
}

export interface ExportOptions {
	signal: AbortSignal;
	/** Called as soon as the file is known to be writable. */
	onStart(): void;
	/** Called at most once a second. A CSV file begins with a "DOWNLOAD", which finds out its columns. */
	onProgress(count: number, phase: ExportPhase): void;
}

export type ExportPhase = 'DOWNLOAD' | 'WRITE';

export interface ExportResult {
	docsWritten: number;
	aborted: boolean;
}

/** Writes documents into files, in the window's host. */
export interface Exporter {
	/** The paths of the fields that some of the query's documents have. */
	gatherFields(
		dataServiceId: number,
		ns: string,
		query: ExportQuery,
		options: { signal: AbortSignal },
	): Promise<string[][]>;
	exportDocuments(request: ExportRequest, options: ExportOptions): Promise<ExportResult>;
}
export const exporterName = serviceName<Exporter>('Exporter');
