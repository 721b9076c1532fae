export { ACCUMULATORS } from './accumulators';
export { BSON_TYPE_ALIASES, BSON_TYPES } from './bson-types';
export type { CompletionRow, Kind } from './completion-row';
export { CONVERSION_OPERATORS } from './conversion-operators';
export * from './environments';
export { EXPRESSION_OPERATORS } from './expression-operators';
export { type CompletionOptions, getFilteredCompletions, type KindPattern } from './filtered-completions';
export { JSON_SCHEMA } from './json-schema';
export { QUERY_OPERATORS } from './query-operators';
export {
	FULL_SCAN_STAGES,
	OUT_STAGES,
	REQUIRED_AS_FIRST_STAGE,
	STAGE_OPERATOR_NAMES,
	STAGE_OPERATORS,
} from './stage-operators';
export { SYSTEM_VARIABLES } from './system-variables';
export { SKYLOFT_SEARCH_TEMPLATES, SKYLOFT_VECTOR_SEARCH_TEMPLATE, VALIDATION_TEMPLATE } from './templates';
export { wrapField } from './wrap-field';
