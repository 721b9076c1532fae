import { ensureSyntaxTree, foldEffect, foldNodeProp, syntaxTree } from '@codemirror/language';
import type { EditorState, StateEffect } from '@codemirror/state';
import type { EditorView } from '@codemirror/view';
import type { Tree } from '@lezer/common';
import { dispatchWhenIdle } from './dispatch-when-idle';
import { wrapper } from './pasted-text';

/** Milliseconds that reading the rest of a text may take: before it is shown, and when the user asks to fold it. */
const parseTime = { start: 150, command: 1000 };

/** Tells whether there was anything to fold. */
export function foldAll(editor: EditorView): boolean {
	let count = 0;
	void dispatchWhenIdle(editor, () => {
		const { state } = editor;
		const tree = ensureSyntaxTree(state, state.doc.length, parseTime.command) ?? syntaxTree(state);
		const effects = foldInside(tree, state);
		count = effects.length;
		return { effects };
	});
	return count > 0;
}

/** What is left of the time: editors that are drawn together share it. */
let startTimeLeft = parseTime.start;

/** The same for a text that isn't shown yet. One that takes too long to read starts unfolded. */
export function startFolded(state: EditorState): EditorState {
	if (startTimeLeft <= 0) return state;
	if (startTimeLeft === parseTime.start) setTimeout(() => (startTimeLeft = parseTime.start));
	const start = performance.now();
	const tree = ensureSyntaxTree(state, state.doc.length, startTimeLeft);
	startTimeLeft -= performance.now() - start;
	return tree ? state.update({ effects: foldInside(tree, state) }).state : state;
}

/** Folds every object and list that lies within another one's property, in JSON also within a list, but no single values. */
function foldInside(tree: Tree, state: EditorState): StateEffect<unknown>[] {
	const effects: StateEffect<unknown>[] = [];
	let nesting = 0;
	const nests = (name: string) => name === 'Property' || name === 'Array';
	tree.iterate({
		enter({ type, name, node }) {
			const fold = nesting > 0 && type.prop(foldNodeProp);
			if (fold) {
				const { firstChild, lastChild } = node;
				const firstKey = firstChild?.nextSibling?.firstChild;
				if (firstKey && wrapper.test(state.sliceDoc(node.from, firstKey.to))) return false;
				const isEmpty = firstChild?.nextSibling?.from === lastChild?.from;
				const range = (firstChild?.name === '{' || firstChild?.name === '[') && !isEmpty && fold(node, state);
				if (range) effects.push(foldEffect.of(range));
			}
			if (nests(name)) nesting++;
		},
		leave({ name }) {
			if (nests(name)) nesting--;
		},
	});
	return effects;
}
