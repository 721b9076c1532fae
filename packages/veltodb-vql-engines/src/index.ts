export { analyzeNamespace } from './collection-schema';
export { parseQuery } from './parse-query';
export { suggestIndex } from './suggest-index';
