export { analyzeNamespace, type CollectionSchema } from './collection-schema';
export { type ParsedQuery, parseQuery } from './parse-query';
export { type IndexSuggestion, suggestIndex } from './suggest-index';
