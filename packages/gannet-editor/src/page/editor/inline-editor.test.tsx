/*
 * Types into the inline editor under an owner that hands each reported text back through `text`,
 * first at once and then 30 ms late, and checks that the editor still holds the whole input.
 */
import { createRef, useState } from 'react';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { EditorHandle } from './editor-handle';
import { CodemirrorInlineEditor } from './inline-editor';

test('an owner that gives the text back at once or late loses nothing of what is typed', async () => {
	for (const delay of [0, 30]) {
		const handle = createRef<EditorHandle>();
		function Owner() {
			const [text, setText] = useState('');
			return (
				<CodemirrorInlineEditor
					ref={handle}
					aria-label="Filter"
					text={text}
					onChangeText={next => void (delay ? setTimeout(setText, delay, next) : setText(next))}
				/>
			);
		}
		const screen = await render(<Owner />);
		await screen.getByRole('textbox', { name: 'Filter' }).click();
		await userEvent.keyboard('name: 5, other: 6');
		// Longer than the 30 ms delay, so the last late answer is back before the text is
		// compared.
		await new Promise(resolve => setTimeout(resolve, 100));
		expect(handle.current?.editorContents).toBe('name: 5, other: 6');
		await screen.unmount();
	}
});
