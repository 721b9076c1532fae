import { diagnosticCount, setDiagnostics } from '@codemirror/lint';
import type { EditorView } from '@codemirror/view';
import { type RefObject, useEffect } from 'react';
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
	useEffect(() => {
		const view = editor.current;
		if (!view || (!annotations.length && !diagnosticCount(view.state))) return;
		const change = new AbortController();
		void dispatchWhenIdle(
			view,
			() => {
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
