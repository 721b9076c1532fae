import { startCompletion } from '@codemirror/autocomplete';
import { cursorDocEnd } from '@codemirror/commands';
import { unfoldAll } from '@codemirror/language';
import type { EditorView } from '@codemirror/view';
import type { RefObject } from 'react';
import { applySnippet, copyAll, format, openBraces } from './commands';
import { foldAll } from './fold-all';
import { textOf } from './whole-text';

/** What an editor offers to its owner. Everything answers false while there is no editor. */
export interface EditorHandle {
	/** Tells whether there was anything to fold. */
	foldAll(): boolean;
	unfoldAll(): boolean;
	/** Settles when the text is on the clipboard; with false when it couldn't get there. */
	copyAll(): Promise<boolean>;
	/** Lays the text out anew; tells whether that changed it. */
	prettify(): boolean;
	/** Puts a snippet in place of the whole text; refused while the editor is read-only. */
	applySnippet(template: string): boolean;
	/** Puts the braces of a document in place of the whole text, with the cursor between them. */
	openBraces(): boolean;
	focus(): boolean;
	/** Moves the cursor to the end of the text. */
	cursorDocEnd(): boolean;
	startCompletion(): boolean;
	readonly editorContents: string | null;
	readonly editor: EditorView | null;
}

export function createEditorHandle(getEditor: () => EditorView | null, onCopy?: () => void): EditorHandle {
	const run = (command: (editor: EditorView) => boolean) => () => {
		const editor = getEditor();
		return editor !== null && command(editor);
	};
	return {
		foldAll: run(foldAll),
		unfoldAll: run(unfoldAll),
		async copyAll() {
			const editor = getEditor();
			if (!editor) return false;
			onCopy?.();
			return copyAll(editor);
		},
		prettify: run(format),
		applySnippet: template => run(editor => applySnippet(editor, template))(),
		openBraces: run(openBraces),
		focus: run(editor => {
			editor.focus();
			return true;
		}),
		cursorDocEnd: run(cursorDocEnd),
		startCompletion: run(startCompletion),
		get editorContents() {
			const editor = getEditor();
			return editor && textOf(editor.state.doc);
		},
		get editor() {
			return getEditor();
		},
	};
}

/** Goes on in an editor, with a template where there is one: whoever has made a choice may type on at once. */
export const goOnInEditor = (editor: RefObject<EditorHandle | null>, template?: string): void =>
	queueMicrotask(() => {
		// What the choice changes is drawn by now, and no key has come since.
		editor.current?.focus();
		if (template) editor.current?.applySnippet(template);
	});
