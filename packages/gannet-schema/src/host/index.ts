export { createSchemaSampler } from './schema-sampler';
