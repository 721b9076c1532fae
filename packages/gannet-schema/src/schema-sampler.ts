import type { AggregateOptions, SampleQuery } from '@gannet/data-service-types';
import { serviceName } from '@gannet/ferrule-ipc';
import type { SchemaOptions } from '@gannet/veltodb-schema';
import type { SchemaMetadata } from './schema-metadata';
import type { SchemaPart } from './schema-parts';

interface SchemaSampleOptions
	extends Pick<SchemaOptions, 'signal' | 'storedValuesLengthLimit' | 'countTexts' | 'distinctFieldsAbortThreshold'>,
		Pick<AggregateOptions, 'maxTimeMS' | 'collation' | 'hint'> {}

/** JSON Schema for tools, for the server's validators, with statistics and values, and the analysis itself. */
export type SchemaFormat = 'standardJSON' | 'veltoDBJSON' | 'expandedJSON' | 'legacyJSON';

export interface SampledSchema {
	/** Names the schema until it is released. */
	id: number;
	metadata: SchemaMetadata;
}

/** Finds out what the documents of a namespace look like, and keeps it, in the window's host. */
export interface SchemaSampler {
	/** Takes the `id` of the data service through which to read. */
	sampleSchema(
		dataServiceId: number,
		ns: string,
		query?: SampleQuery,
		options?: SchemaSampleOptions,
	): Promise<SampledSchema>;
	/** `joinSchema` puts the parts together. */
	readSchema(id: number): Promise<AsyncIterable<SchemaPart>>;
	/** Gives the JSON text in pieces. */
	formatSchema(id: number, format: SchemaFormat, options?: { signal?: AbortSignal }): Promise<AsyncIterable<string>>;
	releaseSchema(id: number): Promise<void>;
}
export const schemaSamplerName = serviceName<SchemaSampler>('SchemaSampler');
