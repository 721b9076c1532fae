/*
 * Maps each editor language to one extension that joins a grammar, a filter for pasted text and a
 * facet value with the language's name. An editor configured with `languageSupport` can therefore
 * be asked for its language through its state alone, by `languageOf`.
 */
import { javascript, javascriptLanguage } from '@codemirror/lang-javascript';
import { json } from '@codemirror/lang-json';
import { LanguageSupport } from '@codemirror/language';
import { type EditorState, type Extension, Facet } from '@codemirror/state';
import { NodeProp } from '@lezer/common';
import { pasteIntoJSON, pasteIntoShellSyntax } from './pasted-text';

export type EditorLanguage = 'json' | 'javascript' | 'javascript-expression';

/**
 * The first value given wins, and a state without one counts as 'javascript'.
 */
const languageName = Facet.define<EditorLanguage, EditorLanguage>({
	combine: ([name = 'javascript']) => name,
});

/** Which language the editor holds. */
export const languageOf = (state: EditorState): EditorLanguage => state.facet(languageName);

/** Strings stand by themselves already: a Hebrew name would turn round what follows it in the line. */
const props = [NodeProp.isolate.add({ 'PropertyDefinition PropertyName VariableName': 'auto' })];

const scriptLanguage = javascriptLanguage.configure({ props });
/**
 * Starts at a single expression, so `{ a: 1 }` parses as an object and not as a block with a
 * label.
 */
export const expressionLanguage = javascriptLanguage.configure({ top: 'SingleExpression', props });

const supports: Record<EditorLanguage, Extension> = {
	json: [json(), pasteIntoJSON, languageName.of('json')],
	javascript: [
		new LanguageSupport(scriptLanguage, javascript().support),
		pasteIntoShellSyntax,
		languageName.of('javascript'),
	],
	'javascript-expression': [
		new LanguageSupport(expressionLanguage, javascript().support),
		pasteIntoShellSyntax,
		languageName.of('javascript-expression'),
	],
};

export const languageSupport = (language: EditorLanguage): Extension => supports[language];
