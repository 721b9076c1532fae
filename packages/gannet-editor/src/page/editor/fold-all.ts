import { foldEffect, foldNodeProp, syntaxTree } from '@codemirror/language';
import type { EditorState } from '@codemirror/state';

/** What folds every object and list that lies within another one's property, in JSON also within a list. */
export function foldAllEffects(state: EditorState) {
	const effects: ReturnType<typeof foldEffect.of>[] = [];
	let nesting = 0;
	const nests = (name: string) => name === 'Property' || name === 'Array';
	syntaxTree(state).iterate({
		enter({ type, name, node }) {
			const fold = nesting > 0 && type.prop(foldNodeProp);
			if (fold) {
				const { firstChild, lastChild } = node;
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
