import { foldedRanges, unfoldEffect } from '@codemirror/language';
import { StateEffect, StateField } from '@codemirror/state';
import { Decoration, type DecorationSet, EditorView } from '@codemirror/view';
import { addLongText } from '@gannet/desktop-runtime/page';
import { dispatchWhenIdle } from './dispatch-when-idle';
import { textOf } from './whole-text';

const setPlaces = StateEffect.define<DecorationSet>();

/** The marks of what "Find" has found in an editor's text. */
export const foundPlaces = StateField.define<DecorationSet>({
	create: () => Decoration.none,
	update: (places, { changes, effects }) =>
		effects.findLast(effect => effect.is(setPlaces))?.value ?? places.map(changes),
	provide: field => EditorView.decorations.from(field),
});

/** Has "Find" search the whole text, of which the editor draws only what is in view and not folded. */
export const letFind = (editor: EditorView) =>
	addLongText(editor.dom, {
		read: () => textOf(editor.state.doc),
		mark(places, current) {
			const marks = places.map(({ from, to, className }) => Decoration.mark({ class: className }).range(from, to));
			void dispatchWhenIdle(editor, () => {
				const effects: StateEffect<unknown>[] = [setPlaces.of(Decoration.set(marks))];
				if (current) {
					foldedRanges(editor.state).between(current.from, current.to, (from, to) => {
						effects.push(unfoldEffect.of({ from, to }));
					});
					effects.push(EditorView.scrollIntoView(current.from, { y: 'center' }));
				}
				return { effects };
			});
		},
	});
