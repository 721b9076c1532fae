/*
 * Reads or replaces the text of an editor from outside of it. Both ways lead from a target to its
 * element and on to the `EditorView`, and throw when there is none.
 */
import { EditorView } from '@codemirror/view';
import type { EditorContainer } from './base-editor';
import { dispatchWhenIdle } from './dispatch-when-idle';
import { textOf } from './whole-text';

/** An editor's element, one inside it, or the `data-testid` of it. */
type Target = Element | string;

const find = (target: Target): Element | null =>
	typeof target === 'string' ? document.querySelector(`[data-testid="${CSS.escape(target)}"]`) : target;

function editorOf(element: Element | null): EditorView {
	// `_cm` exists only on the container of a mounted editor; from other elements the library
	// looks the editor up.
	const editor =
		element instanceof HTMLElement && ((element as EditorContainer)._cm ?? EditorView.findFromDOM(element));
	if (!editor) throw new Error('Cannot find editor container');
	return editor;
}

/** The text of an editor, for whoever automates the program. */
export const getCodemirrorEditorValue = (target: Target): string => textOf(editorOf(find(target)).state.doc);

export async function setCodemirrorEditorValue(target: Target, text: string): Promise<void> {
	const element = find(target);
	// Unlike reading, writing takes only the container itself, which bears this attribute.
	if (!element?.hasAttribute('data-codemirror')) throw new Error('Cannot find editor container');
	const editor = editorOf(element);
	// The length is read when the function runs, since the text may have changed by then.
	await dispatchWhenIdle(editor, () => ({ changes: { from: 0, to: editor.state.doc.length, insert: text } }));
}
