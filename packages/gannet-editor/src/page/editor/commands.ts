import {
	acceptCompletion,
	closeCompletion,
	completionKeymap,
	currentCompletions,
	insertBracket,
	nextSnippetField,
	selectedCompletion,
	selectedCompletionIndex,
	snippet,
} from '@codemirror/autocomplete';
import { defaultKeymap, historyKeymap, indentLess, insertTab } from '@codemirror/commands';
import { foldKeymap, syntaxTree } from '@codemirror/language';
import { type EditorState, type Extension, Prec } from '@codemirror/state';
import { EditorView, keymap } from '@codemirror/view';
import { writeClipboard } from '@gannet/desktop-runtime/page';
import { isWholeQuery } from '../completion/explicit-choice';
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

/** Puts the braces of a document in place of the text. The user may type the closing one, too. */
export function openBraces(editor: EditorView): boolean {
	const { state } = editor;
	if (state.readOnly) return false;
	const emptied = state.update({ changes: { from: 0, to: state.doc.length }, selection: { anchor: 0 } });
	const opened = insertBracket(emptied.state, '{');
	if (!opened) return false;
	const { changes, selection, effects } = opened;
	// The change doesn't count as typed, which would open the list of completions.
	editor.dispatch([emptied, emptied.state.update({ changes, selection, effects })]);
	return true;
}

/** A typed brace takes the place of one that the editor has added. */
export const takeTypedBrace = EditorView.domEventHandlers({
	beforeinput(event, editor) {
		const { state } = editor;
		const { from, to, empty } = state.selection.main;
		const around = state.sliceDoc(Math.max(0, from - 1), from) + state.sliceDoc(to, to + 1);
		if (!['{}', '[]'].includes(around) || state.readOnly) return false;
		const isFirst = event.data === '{' && empty && textOf(state.doc) === '{}';
		// The first brace of "{}", typed over a text, has put the text between two braces; so has the first bracket of "[]".
		const isLast = event.data === around[1] && !empty;
		if (isLast) editor.dispatch({ changes: { from, to }, selection: { anchor: from + 1 } });
		if (isFirst || isLast) event.preventDefault();
		return isFirst || isLast;
	},
});

/** Whether the chosen option was typed in full. To take it would change nothing. */
function isChoiceTyped(state: EditorState): boolean {
	const choice = selectedCompletion(state);
	const text = choice?.apply ?? choice?.label;
	const { head } = state.selection.main;
	return typeof text === 'string' && state.sliceDoc(Math.max(0, head - text.length), head) === text;
}

/** Whether the list has nothing for Tab and Enter: no option is chosen, or the chosen one already stands there. */
const isNeedless = (state: EditorState) => selectedCompletionIndex(state) === null || isChoiceTyped(state);

/** Takes the chosen option, else leads to the next stop of a snippet. */
function acceptOpenCompletion(editor: EditorView): boolean {
	if (!currentCompletions(editor.state).length) return false;
	if (isNeedless(editor.state)) {
		closeCompletion(editor);
		nextSnippetField(editor);
	} else acceptCompletion(editor);
	// Tab never goes into the text here, though a list that has only just opened takes no keys yet.
	return true;
}

/** In a field of a form Tab leads on, unless an option was chosen or its beginning typed. */
function acceptTypedCompletion(editor: EditorView): boolean {
	const { state } = editor;
	const { head } = state.selection.main;
	const index = selectedCompletionIndex(state) ?? -1;
	const isTyped = index === 0 && /[\w$.]/.test(state.sliceDoc(Math.max(0, head - 1), head));
	if (index > 0 || isTyped || isWholeQuery(selectedCompletion(state))) return acceptOpenCompletion(editor);
	closeCompletion(editor);
	return false;
}

/** Enter belongs to the editor's owner then. */
function closeNeedlessCompletion(editor: EditorView): boolean {
	if (isNeedless(editor.state)) closeCompletion(editor);
	return false;
}

/** In quotes Tab types nothing: it comes from somebody who has filled in the last stop of a snippet, or awaits a list. */
function insertTabOutsideQuotes(editor: EditorView): boolean {
	const { state } = editor;
	const { empty, head } = state.selection.main;
	if (state.readOnly) return false;
	return (empty && syntaxTree(state).resolveInner(head).name === 'String') || insertTab(editor);
}

/** With `isField` Tab leads on from the editor, as it does from other fields of a form. */
export const editorKeymap = (isField: boolean): Extension => [
	Prec.highest(
		keymap.of([
			// Tab takes a completion before it leads to the next stop of a snippet.
			{ key: 'Tab', run: isField ? acceptTypedCompletion : acceptOpenCompletion },
			{ key: 'Enter', run: closeNeedlessCompletion },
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
		{
			// Only switched on: the library's own command would take Tab back at the second press, without a word.
			key: 'Ctrl-m',
			mac: 'Shift-Alt-m',
			run(editor) {
				editor.setTabFocusMode(true);
				return true;
			},
		},
		...defaultKeymap,
		...historyKeymap,
		...foldKeymap,
		...completionKeymap,
		...(isField ? [] : [{ key: 'Tab', run: insertTabOutsideQuotes, shift: indentLess }]),
	]),
	EditorView.domEventHandlers({ blur: (_event, editor) => editor.setTabFocusMode(false) }),
];
