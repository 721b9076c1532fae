import type { SampleQuery } from '@gannet/data-service-types';
import { serviceName } from '@gannet/ferrule-ipc';
import type { AnalyzedSchema, SchemaOptions } from '@gannet/veltodb-schema';

interface SchemaSampleOptions
	extends Pick<SchemaOptions, 'signal' | 'storedValuesLengthLimit' | 'distinctFieldsAbortThreshold'> {
	maxTimeMS?: number;
	/** Hears now and then how many documents have been analysed. */
	onProgress?(documents: number): void;
}

/** Finds out what the documents of a namespace look like, in the window's host. */
export interface SchemaSampler {
	/** Takes the `id` of the data service through which to read. `createSchemaAccessor` turns the result into JSON Schema. */
	sampleSchema(
		dataServiceId: number,
		ns: string,
		query?: SampleQuery,
		options?: SchemaSampleOptions,
	): Promise<AnalyzedSchema>;
}
export const schemaSamplerName = serviceName<SchemaSampler>('SchemaSampler');
