import { Compartment, type Extension } from '@codemirror/state';
import type { EditorView } from '@codemirror/view';
import { useEffectOnChange } from '@gannet/gannet-components/page';
import { type RefObject, useState } from 'react';
import { dispatchWhenIdle } from './dispatch-when-idle';

/** Keeps a part of the editor's configuration in step with properties. Gives what stands for it in a new editor. */
export function useSlot(
	editor: RefObject<EditorView | null>,
	makeExtension: () => Extension,
	dependencies: readonly unknown[],
): () => Extension {
	const [slot] = useState(() => new Compartment());
	useEffectOnChange(() => {
		if (!editor.current) return;
		const change = new AbortController();
		void dispatchWhenIdle(editor.current, () => ({ effects: slot.reconfigure(makeExtension()) }), change.signal);
		return () => change.abort();
	}, dependencies);
	return () => slot.of(makeExtension());
}
