/*
 * Measures the multi-line editor with a large JSON text: drawing it, against a plain text area,
 * and typing a character, against the length of a frame. Both cases use `drawEditor`, whose owner
 * stores the changed text and gives it back, so that round trip is part of the cost. Each drawn
 * editor has to be taken away with `remove`.
 */
import { forceParsing } from '@codemirror/language';
import { type Benchmark, compare } from '@gannet/gannet-bench';
import { GannetComponentsProvider } from '@gannet/gannet-components/page';
import { createRef, type Ref, useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import type { EditorHandle } from './editor/editor-handle';
import { CodemirrorMultilineEditor } from './editor/multiline-editor';

const items = Array.from({ length: 7_500 }, (_, id) => ({
	id,
	name: `Item ${id}`,
	tags: ['a', 'b'],
	size: { w: 1, h: 2 },
}));
/** A little more than 1 MB, on 100,000 lines. */
const json = JSON.stringify(items, null, 2);

/** Gives the text back at each key, as every owner does. */
function Owner({ handle }: { handle: Ref<EditorHandle> }) {
	const [text, setText] = useState(json);
	return <CodemirrorMultilineEditor ref={handle} language="json" maxLines={40} text={text} onChangeText={setText} />;
}

function drawEditor() {
	const place = document.body.appendChild(document.createElement('div'));
	const root = createRoot(place);
	const handle = createRef<EditorHandle>();
	// Draws at once, so that the handle is filled when the next statement reads it.
	flushSync(() =>
		root.render(
			<GannetComponentsProvider>
				<Owner handle={handle} />
			</GannetComponentsProvider>,
		),
	);
	const editor = handle.current?.editor;
	if (!editor) throw new Error('the editor is not drawn');
	return {
		editor,
		remove() {
			root.unmount();
			place.remove();
		},
	};
}

function drawTextArea() {
	const area = document.body.appendChild(document.createElement('textarea'));
	area.rows = 40;
	area.value = json;
	// Reading the height forces the layout, which would otherwise fall outside the measured time.
	void area.scrollHeight;
	return area;
}

const frame = 1000 / 60;

export default [
	{
		name: '1 MB of JSON drawn in the editor',
		against: 'in a plain text area',
		aim: 1,
		run: () =>
			compare(
				() => drawEditor().remove(),
				() => drawTextArea().remove(),
				5,
			),
	},
	{
		name: 'a keystroke in 1 MB of JSON',
		against: 'one frame',
		aim: 1,
		// Only `ours` is taken from `compare`; it is set beside the fixed 1000 / 60, about 16.7
		// ms, and not beside the measured wait for a frame.
		async run() {
			const { editor, remove } = drawEditor();
			editor.dispatch({ selection: { anchor: json.indexOf('Item 3000') }, scrollIntoView: true });
			// Parses to the end first, for up to 10 seconds, so that the initial parsing doesn't
			// count towards the keystrokes.
			forceParsing(editor, json.length, 10_000);
			const { ours } = await compare(
				() => {
					flushSync(() => editor.dispatch(editor.state.replaceSelection('x'), { userEvent: 'input.type' }));
					// Asking for a place makes the editor measure and the page lay itself out, as before a frame.
					editor.coordsAtPos(editor.state.selection.main.head);
				},
				() => new Promise(requestAnimationFrame),
				30,
			);
			remove();
			return { ours, beside: frame };
		},
	},
] satisfies Benchmark[];
