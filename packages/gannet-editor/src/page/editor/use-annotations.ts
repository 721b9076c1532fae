import { setDiagnostics } from '@codemirror/lint';
import type { EditorView } from '@codemirror/view';
import { type RefObject, useEffect, useRef } from 'react';
import { dispatchWhenIdle } from './dispatch-when-idle';

/** A remark on a part of the text, by positions in it. */
export interface EditorAnnotation {
	from: number;
	to: number;
	severity: 'error' | 'warning' | 'info';
	message: string;
}

const noAnnotations: readonly EditorAnnotation[] = [];

/** Marks what the remarks are about, and their lines in the gutter. */
export function useAnnotations(editor: RefObject<EditorView | null>, annotations = noAnnotations) {
	/** Whether the gutter may have marks. It keeps them when the text that they are about is replaced, and doesn't tell. */
	const hasMarks = useRef(false);
	useEffect(() => {
		const view = editor.current;
		if (!view || (!annotations.length && !hasMarks.current)) return;
		const change = new AbortController();
		void dispatchWhenIdle(
			view,
			() => {
				hasMarks.current = annotations.length > 0;
				// The remarks may belong to a text that was longer.
				const { length } = view.state.doc;
				const within = annotations.map(annotation => ({
					...annotation,
					from: Math.min(annotation.from, length),
					to: Math.min(annotation.to, length),
				}));
				return setDiagnostics(view.state, within);
			},
			change.signal,
		);
		return () => change.abort();
	}, [editor, annotations]);
}
