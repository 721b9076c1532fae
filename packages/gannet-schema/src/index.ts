export { type SchemaSampler, schemaSamplerName } from './schema-sampler';
