export { createAggregationAutocompleter } from './completion/aggregation-completer';
export type { CompleterOptions } from './completion/completion-result';
export { createDocumentAutocompleter } from './completion/document-completer';
export { createQueryAutocompleter } from './completion/query-completer';
export {
	createQueryHistoryAutocompleter,
	createQueryWithHistoryAutocompleter,
	type SavedQuery,
} from './completion/query-history-completer';
export { createSearchIndexAutocompleter } from './completion/search-index-completer';
export { createStageAutocompleter } from './completion/stage-completer';
export { createValidationAutocompleter } from './completion/validation-completer';
export type { CustomEditorAction } from './editor/action-button';
export { getCodemirrorEditorValue, setCodemirrorEditorValue } from './editor/automation';
export { type EditorHandle, goOnInEditor } from './editor/editor-handle';
export { CodemirrorInlineEditor } from './editor/inline-editor';
export type { EditorLanguage } from './editor/languages';
export { CodemirrorMultilineEditor } from './editor/multiline-editor';
export { toShellSyntax } from './editor/pasted-text';
export { prettify } from './editor/prettify';
export type { EditorAnnotation } from './editor/use-annotations';
export { createHighlighter } from './theme/highlight';
