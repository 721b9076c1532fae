import {
	acceptCompletion,
	closeBracketsKeymap,
	closeCompletion,
	completionKeymap,
	currentCompletions,
	snippet,
} from '@codemirror/autocomplete';
import { defaultKeymap, historyKeymap, indentLess, insertTab } from '@codemirror/commands';
import { foldKeymap } from '@codemirror/language';
import { type Extension, Prec } from '@codemirror/state';
import { type EditorView, keymap } from '@codemirror/view';
import { writeClipboard } from '@gannet/desktop-runtime/page';
import { languageOf } from './languages';
import { prettify } from './prettify';
import { textOf } from './whole-text';

/** Lays the text out anew. Tells whether that changed it; text that can't be read stays as it is. */
export function format(editor: EditorView): boolean {
	const { state } = editor;
	if (state.readOnly) return false;
	const text = textOf(state.doc);
	let formatted: string;
	try {
		formatted = prettify(text, languageOf(state));
	} catch {
		return false;
	}
	if (formatted === text) return false;
	editor.dispatch({ changes: { from: 0, to: state.doc.length, insert: formatted }, scrollIntoView: true });
	return true;
}

/** Tells whether the text has reached the clipboard. */
export async function copyAll(editor: EditorView): Promise<boolean> {
	try {
		await writeClipboard(textOf(editor.state.doc));
		return true;
	} catch {
		return false;
	}
}

/** Puts a snippet in place of the whole text, with its first field selected. */
export function applySnippet(editor: EditorView, template: string): boolean {
	if (editor.state.readOnly) return false;
	snippet(template)(editor, null, 0, editor.state.doc.length);
	return true;
}

/** A list that has only just opened takes no keys yet. Tab must not go into the text then. */
const acceptOpenCompletion = (editor: EditorView) =>
	acceptCompletion(editor) || currentCompletions(editor.state).length > 0;

const insertTabIfWritable = (editor: EditorView) => !editor.state.readOnly && insertTab(editor);

export const editorKeymap: Extension = [
	Prec.highest(
		keymap.of([
			// Before the stops of a snippet, which Tab also leads to.
			{ key: 'Tab', run: acceptOpenCompletion },
			// The dialog around the editor stays open.
			{ key: 'Escape', run: closeCompletion, stopPropagation: true },
		]),
	),
	keymap.of([
		{ key: 'Ctrl-Shift-b', run: format, preventDefault: true },
		{
			key: 'Ctrl-Shift-c',
			run(editor) {
				void copyAll(editor);
				return true;
			},
		},
		...closeBracketsKeymap,
		...defaultKeymap,
		...historyKeymap,
		...foldKeymap,
		...completionKeymap,
		{ key: 'Tab', run: insertTabIfWritable, shift: indentLess },
	]),
];
