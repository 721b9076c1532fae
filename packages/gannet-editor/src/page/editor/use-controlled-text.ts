import type { Text } from '@codemirror/state';
import type { EditorView } from '@codemirror/view';
import { type RefObject, useLayoutEffect, useRef } from 'react';
import { dispatchWhenIdle } from './dispatch-when-idle';
import { textOf } from './whole-text';

/** More than anybody types before a late owner answers. */
const maxReported = 100;

/**
 * Keeps the editor's text in step with its owner's. An owner that answers late gives back texts that the user has
 * gone on from; those are known from having been reported, and are left alone, so that nothing typed is lost.
 * Gives what has to be told of each text that the owner gets.
 */
export function useControlledText(editor: RefObject<EditorView | null>, text: string | undefined) {
	const reported = useRef<readonly Text[]>([]);

	// In the layout phase: the user can't have typed between the drawing and this comparison.
	useLayoutEffect(() => {
		const view = editor.current;
		if (!view || text === undefined) return;
		if (text === textOf(view.state.doc)) {
			reported.current = [];
			return;
		}
		const wanted = view.state.toText(text);
		const answered = reported.current.findLastIndex(doc => doc.eq(wanted));
		reported.current = answered < 0 ? [] : reported.current.slice(answered + 1);
		if (answered >= 0) return;
		const change = new AbortController();
		void dispatchWhenIdle(
			view,
			() => ({ changes: { from: 0, to: view.state.doc.length, insert: wanted } }),
			change.signal,
		);
		return () => change.abort();
	}, [editor, text]);

	return (doc: Text) => {
		reported.current = [...reported.current.slice(1 - maxReported), doc];
	};
}
