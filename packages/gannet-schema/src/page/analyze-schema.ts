import type { AggregateOptions, DataService, SampleQuery } from '@gannet/data-service-types';
import type { Logger } from '@gannet/gannet-logging';
import { capMaxTimeMSAtPreferenceLimit, type PreferencesAccess } from '@gannet/gannet-preferences-model';
import type { AnalyzedSchema, SchemaOptions } from '@gannet/veltodb-schema';
import { joinSchema, type SchemaFormat, type SchemaMetadata, type SchemaSampler } from '..';

/** An analysis gives up when a collection has more fields, those at all levels counted. */
export const DISTINCT_FIELDS_ABORT_THRESHOLD = 1000;

/** Characters that are kept of each text. */
const storedValuesLengthLimit = 100;

/** Documents that tell enough about a collection. */
export const maxSampleSize = 1000;

export interface AnalysisServices {
	schemaSampler: SchemaSampler;
	dataService: Pick<DataService, 'id'>;
	logger: Logger;
	preferences: Pick<PreferencesAccess, 'getPreferences'>;
}

interface AnalysisOptions
	extends Pick<AggregateOptions, 'maxTimeMS' | 'collation' | 'hint'>,
		Pick<SchemaOptions, 'countTexts'> {
	signal: AbortSignal;
}

/** What the window's host has found out, and keeps until it is released. */
export interface SchemaAnalysis {
	readonly metadata: SchemaMetadata;
	readSchema(signal?: AbortSignal): Promise<AnalyzedSchema>;
	/** Gives the text of a JSON file. */
	format(format: SchemaFormat, signal?: AbortSignal): Promise<string>;
	release(): void;
}

/** Samples documents of a namespace. Fails with the signal's reason when it is aborted. */
export async function analyzeSchema(
	{ schemaSampler, dataService, logger, preferences }: AnalysisServices,
	ns: string,
	query: SampleQuery,
	{ signal, ...options }: AnalysisOptions,
): Promise<SchemaAnalysis> {
	const { log, veltoLogId, debug } = logger;
	log.info(veltoLogId(1_001_000_089), 'Schema', 'Starting schema analysis', { ns });
	try {
		const limits = preferences.getPreferences().enableExportSchema && {
			storedValuesLengthLimit,
			distinctFieldsAbortThreshold: DISTINCT_FIELDS_ABORT_THRESHOLD,
		};
		const { id, metadata } = await schemaSampler.sampleSchema(dataService.id, ns, query, {
			...options,
			signal,
			maxTimeMS: capMaxTimeMSAtPreferenceLimit(preferences, options.maxTimeMS),
			...limits,
		});
		// A host that has ended has released it already.
		const release = () => void schemaSampler.releaseSchema(id).catch(() => {});
		if (signal.aborted) release();
		signal.throwIfAborted();
		log.info(veltoLogId(1_001_000_090), 'Schema', 'Schema analysis completed', { ns });
		return {
			metadata,
			release,
			readSchema: async signal => joinSchema(await schemaSampler.readSchema(id), signal),
			async format(format, signal) {
				let text = '';
				for await (const piece of await schemaSampler.formatSchema(id, format, { signal })) text += piece;
				return text;
			},
		};
	} catch (thrown) {
		const { aborted, reason } = signal;
		log.error(veltoLogId(1_001_000_091), 'Schema', 'Schema analysis failed', {
			ns,
			error: (thrown as Error).message,
			aborted,
			...(aborted && { abortReason: (reason as Error).message }),
		});
		debug('schema analysis failed', thrown);
		throw aborted ? reason : thrown;
	}
}

/** Why there is no schema. */
export interface AnalysisError {
	errorType: 'general' | 'timeout' | 'highComplexity';
	errorMessage: string;
}

/** What a server answers that has worked on a request for as long as it may. */
const maxTimeExpired = 50;

export function toAnalysisError(error: unknown): AnalysisError {
	const { message = '', code } = error as { message?: string; code?: unknown };
	const isComplex = message.includes('Schema analysis aborted: Fields count');
	return {
		errorType: code === maxTimeExpired ? 'timeout' : isComplex ? 'highComplexity' : 'general',
		errorMessage: message || 'Unknown error',
	};
}
