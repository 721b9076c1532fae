import { createContext, type RefObject, useContext, useLayoutEffect, useRef } from 'react';

export type EditorKind = 'key' | 'value' | 'type';

/** The one editor of a document that takes the focus when it is next drawn. */
export interface EditingFocus {
	/** The element's `uuid`. */
	id: string;
	type: EditorKind;
}

export const EditingFocusContext = createContext<RefObject<EditingFocus | null>>({ current: null });

/** A ref for an editor, which gets the focus if it is the one that waits for it. */
export function useEditingFocus<Editor extends HTMLElement>(id: string, type: EditorKind): RefObject<Editor | null> {
	const editor = useRef<Editor>(null);
	const focus = useContext(EditingFocusContext);
	useLayoutEffect(() => {
		if (focus.current?.id !== id || focus.current.type !== type) return;
		focus.current = null;
		editor.current?.focus();
	}, [focus, id, type]);
	return editor;
}
