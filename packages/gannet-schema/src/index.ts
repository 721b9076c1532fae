export { calculateSchemaMetadata, type SchemaMetadata } from './schema-metadata';
export { joinSchema } from './schema-parts';
export { type SampledSchema, type SchemaFormat, type SchemaSampler, schemaSamplerName } from './schema-sampler';
