export type { CustomEditorAction } from './editor/action-button';
export { getCodemirrorEditorValue, setCodemirrorEditorValue } from './editor/automation';
export type { EditorAnnotation } from './editor/base-editor';
export type { EditorHandle } from './editor/editor-handle';
export { CodemirrorInlineEditor } from './editor/inline-editor';
export type { EditorLanguage } from './editor/languages';
export { CodemirrorMultilineEditor } from './editor/multiline-editor';
export { prettify } from './editor/prettify';
