/*
 * Mounts editors in a real browser page, drives them with keys, clicks and paste events, and
 * checks what comes of it in the text, the page and the callbacks. Most tests go through one
 * helper that renders an editor, hands out its handle and can draw it again with other properties.
 * Reads through the handle are immediate, while marks, completion lists and sizes appear later, so
 * tests poll for these before they go on. Tables of cases cover folding, the direction of writing
 * and pasting, where one body serves several languages. The order of steps matters in the
 * completion tests: a list has to be visible, and to have stood for a moment, before a key can
 * take something from it.
 */
import { type CompletionResult, completionStatus } from '@codemirror/autocomplete';
import { foldedRanges } from '@codemirror/language';
import type { EditorView } from '@codemirror/view';
import { findInPage, stopFindInPage } from '@gannet/desktop-runtime/page';
import { GannetComponentsProvider, Modal } from '@gannet/gannet-components/page';
import { createRef, StrictMode, useState } from 'react';
import { describe, expect, test, vi } from 'vitest';
import { type Locator, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { createQueryAutocompleter } from '../completion/query-completer';
import { createStageAutocompleter } from '../completion/stage-completer';
import { createHighlighter } from '../theme/highlight';
import { getCodemirrorEditorValue, setCodemirrorEditorValue } from './automation';
import { BaseEditor, type BaseEditorProps } from './base-editor';
import type { EditorHandle } from './editor-handle';
import { CodemirrorInlineEditor } from './inline-editor';
import { CodemirrorMultilineEditor, type CodemirrorMultilineEditorProps } from './multiline-editor';

/**
 * Renders an editor and returns the means to watch and change it. The handle is read once, after
 * the first drawing; it still serves after an unmount because it asks for its editor at each call,
 * and then answers null or false.
 */
async function renderEditor(props: CodemirrorMultilineEditorProps, Editor = CodemirrorMultilineEditor) {
	const ref = createRef<EditorHandle>();
	// Later properties are laid over the first ones, not over those of the last change. After
	// `change({ text: 'b' })`, a `change({ readOnly: true })` draws the first text again, so a
	// test that wants to keep an earlier change has to repeat it.
	const draw = (more?: CodemirrorMultilineEditorProps) => (
		<Editor ref={ref} aria-label="Code" data-testid="code" {...props} {...more} />
	);
	const screen = await render(draw());
	return {
		screen,
		handle: ref.current as EditorHandle,
		text: () => ref.current?.editorContents,
		field: screen.getByRole('textbox', { name: 'Code' }),
		// Draws into the same place with the same ref, so React updates the mounted editor instead
		// of making a second one.
		change: (more: CodemirrorMultilineEditorProps) => screen.rerender(draw(more)),
		height: () => screen.container.querySelector<HTMLElement>('[data-codemirror]')?.offsetHeight,
	};
}

describe('an owner of the text', () => {
	// With 0 the owner answers within the call itself. With 30 its answers arrive while further
	// keys are typed, so an old text such as "na" can come back when the editor already holds
	// more; it must not replace what is there. The last answer is awaited first, since a stale one
	// could do harm until then.
	test.each([0, 30])('that gives it back %i ms late loses nothing of what is typed', async delay => {
		const ref = createRef<EditorHandle>();
		const answered = vi.fn();
		function Owner() {
			const [text, setText] = useState('');
			const answer = (next: string) => {
				setText(next);
				answered(next);
			};
			// Each change gets a timer of its own with the same delay, so answers arrive late but
			// in the order of typing, and none is dropped in favour of a newer one.
			const onChangeText = (next: string) => void (delay ? setTimeout(answer, delay, next) : answer(next));
			return <CodemirrorInlineEditor ref={ref} aria-label="Filter" text={text} onChangeText={onChangeText} />;
		}
		const screen = await render(<Owner />);
		await screen.getByRole('textbox', { name: 'Filter' }).click();
		await userEvent.keyboard('name: 5, other: 6');
		await vi.waitFor(() => expect(answered).toHaveBeenLastCalledWith('name: 5, other: 6'));
		expect(ref.current?.editorContents).toBe('name: 5, other: 6');
	});

	test('can change it, also back to what it was', async () => {
		const onChangeText = vi.fn();
		const { text, change, field } = await renderEditor({ text: 'a', onChangeText });
		await change({ text: 'b' });
		// The callback hears of changes that the owner makes too, not just of typing.
		expect([text(), onChangeText.mock.lastCall?.[0]]).toEqual(['b', 'b']);
		await change({ text: 'a' });
		expect(text()).toBe('a');
		// Typing makes "ac", the owner confirms it and then returns to "a", a text it has given
		// before. The editor has to follow although that value isn't new to it.
		await field.click();
		await userEvent.keyboard('{End}c');
		await change({ text: 'ac' });
		await change({ text: 'a' });
		expect(text()).toBe('a');
	});

	// When both are given, `initialText` wins over `text`, and later values of `text` are ignored
	// as well.
	test('that gave only the start leaves it alone', async () => {
		const { text, change } = await renderEditor({ initialText: 'start', text: 'a' });
		await change({ text: 'b' });
		expect(text()).toBe('start');
	});
});

describe('Tab', () => {
	test('inserts a tab, indents a selection, and takes the selected completion', async () => {
		const completer = createQueryAutocompleter({ fields: ['longFieldName'] });
		const { text, field, screen } = await renderEditor({ initialText: 'a\nb', completer });
		await field.click();
		// Control and Home put the cursor before the first character, so the tab lands there. With
		// everything selected, the next Tab puts two spaces before each line instead, and the
		// first line keeps its tab after them.
		await userEvent.keyboard('{Control>}{Home}{/Control}{Tab}');
		expect(text()).toBe('\ta\nb');
		await userEvent.keyboard('{Control>}a{/Control}{Tab}');
		expect(text()).toBe('  \ta\n  b');
		await userEvent.keyboard('{Shift>}{Tab}{/Shift}{Control>}a{/Control}{Backspace}longF');
		const option = screen.getByRole('option', { name: 'longFieldName' });
		await expect.element(option).toBeVisible();
		// A list that has only just appeared doesn't take keys yet.
		await vi.waitFor(async () => {
			await userEvent.keyboard('{Tab}');
			expect(text()).toContain('longFieldName');
		});
		expect(text()?.trim()).toBe('longFieldName');
	});

	test('leaves a read-only editor', async () => {
		const completer = createQueryAutocompleter({ fields: ['longFieldName'] });
		const { text, field, handle } = await renderEditor({ initialText: '{a:1}', readOnly: true, completer });
		await field.click();
		// Its options could be clicked.
		expect(handle.startCompletion()).toBe(false);
		// Tries a letter, the shortcut for formatting and Tab in one go. The first two must change
		// nothing, and Tab must move the focus on, as there is no text to indent.
		await userEvent.keyboard('x{Control>}{Shift>}b{/Shift}{/Control}{Tab}');
		expect([text(), handle.applySnippet('new'), handle.prettify()]).toEqual(['{a:1}', false, false]);
		await expect.element(field).not.toHaveFocus();
	});
});

// The third column holds what lies between the brackets of each folded range, in order of
// position, outer before inner. In `{"a": {"b": [1]}, "c": 1}` the outermost object stays open,
// the one under "a" folds as `"b": [1]` and its list as `1`. Empty brackets don't fold, nor do
// wrappers of single values such as `{"$oid": "1"}`. A JSON list counts as a level, a JavaScript
// one doesn't: there `{ $match: … }` stays open and just its inner object folds.
test.each<[BaseEditorProps['language'], text: string, folded: string[]]>([
	['json', '{}', []],
	['json', '{ "a": {}, "b": [ ] }', []],
	['json', '{"a": {"b": [1]}, "c": 1}', ['"b": [1]', '1']],
	['json', '{"a": {"$oid": "1"}, "b": [{"$date": {"$numberLong": "1"}}]}', ['{"$date": {"$numberLong": "1"}}']],
	['json', '[{"a": 1}, {"b": [{}]}]', ['"a": 1', '"b": [{}]', '{}']],
	['javascript-expression', '[{ $match: { a: 1 } }, { $limit: 5 }]', [' a: 1 ']],
])('everything inside of %s %s folds', async (language, initialText, folded) => {
	// Without this, JSON would start folded and the first check, that nothing is, would fail.
	const { handle } = await renderEditor({ language, initialText, initialJSONFoldAll: false });
	const shown = () => {
		const texts: string[] = [];
		const { state } = handle.editor as EditorView;
		foldedRanges(state).between(0, state.doc.length, (from, to) => void texts.push(state.sliceDoc(from, to)));
		return texts;
	};
	expect(shown()).toEqual([]);
	// The answer and the folds can be read at once: an idle editor is dispatched to before
	// `foldAll` returns. For the rows with nothing to fold it is false.
	expect(handle.foldAll()).toBe(folded.length > 0);
	expect(shown()).toEqual(folded);
	handle.unfoldAll();
	expect(shown()).toEqual([]);
});

// The parts are listed in the order they have in the source. Hebrew and Arabic letters run
// leftwards within a part, but the parts themselves must still follow each other from left to
// right; otherwise a name could appear on the wrong side of its value.
test.each<[BaseEditorProps['language'], text: string, parts: string[]]>([
	['json', '{ "שם": "משה", "גיל": 41, "תג": ["א", "ב"] }', ['"שם"', '"משה"', '"גיל"', '41', '"א"', '"ב"']],
	['javascript-expression', "{ שם: 'משה', גיל: 41, تاريخ: 7 }", ['שם', "'משה'", 'גיל', '41', 'تاريخ', '7']],
	['javascript', "שם = [גיל, 'משה', 41]", ['שם', 'גיל', "'משה'", '41']],
])('names and texts that run from right to left leave the order of %s: %s', async (language, text, parts) => {
	const { handle, screen } = await renderEditor({ language, text, initialJSONFoldAll: false });
	// Measures just behind the first character of each part. `indexOf` finds the first occurrence,
	// so a part that is added to the table mustn't occur earlier in its text.
	const drawn = parts.map(part => handle.editor?.coordsAtPos(text.indexOf(part) + 1)?.left ?? 0);
	// `toSorted` returns a copy, so the measured places are compared with their sorted order and
	// not with themselves.
	expect(drawn).toEqual(drawn.toSorted((a, b) => a - b));

	// The highlighter draws the same text without an editor, so its spans have to keep the order
	// by their own styling.
	const shown = createHighlighter(text)('light');
	await screen.rerender(
		<pre>
			{shown.map((part, index) => (
				<span key={index} className={part.className}>
					{part.text}
				</span>
			))}
		</pre>,
	);
	const places = [...screen.container.querySelectorAll('span')].map(span => span.getBoundingClientRect().left);
	expect(places).toEqual(places.toSorted((a, b) => a - b));
});

test('JSON starts folded', async () => {
	const { field } = await renderEditor({ language: 'json', text: '{"a": {"b": 1}}' });
	await expect.element(field).toHaveTextContent('{"a": {…}}');
});

test('"Find" leads to what is folded and out of view', async () => {
	// Written with indentation, the list takes about 1500 lines and starts folded, with ten lines
	// of height to show. The value 400 is therefore both behind a fold and far below, and occurs
	// once among 0 to 499.
	const text = JSON.stringify({ list: Array.from({ length: 500 }, (_, value) => ({ value })) }, null, 2);
	const { screen } = await renderEditor({ language: 'json', text, maxLines: 10 });
	expect(findInPage('value": 400')).toBe(true);
	await expect.element(screen.getByText('value": 400')).toBeInViewport();
	const mark = () => screen.container.querySelector('.found-text-current')?.textContent;
	expect(mark()).toBe('value": 400');
	stopFindInPage();
	// With no current match the query finds no element, and the optional chaining turns that into
	// undefined.
	expect(mark()).toBeUndefined();
});

describe('the bar of actions', () => {
	// Finds the element around the last icon under a label; its opacity tells whether the
	// confirmation is showing.
	const mark = (label: string) =>
		Array.from(document.querySelectorAll(`[aria-label="${label}"] svg`)).at(-1)?.parentElement;

	test('formats, and tells when there is nothing to do', async () => {
		const { text, screen } = await renderEditor({ initialText: '{a:1,"b":ObjectId()}' });
		await screen.getByTitle('Format').click();
		expect(text()).toBe('{ a: 1, b: ObjectId() }');
		await vi.waitFor(() => expect(mark('Format')).toHaveStyle({ opacity: '1' }));
		// The confirmation stays for a while before it fades, so this waits up to three seconds
		// instead of the usual one.
		await vi.waitFor(() => expect(mark('Format')).toHaveStyle({ opacity: '0' }), { timeout: 3000 });
	});

	test('reports a copy once the text is on the clipboard', async () => {
		const onCopy = vi.fn();
		const { screen, handle } = await renderEditor({ initialText: '{a:1}', onCopy });
		let written = () => {};
		// The promise stands for a clipboard write that is still under way, and `written` ends it.
		// The function is assigned while the promise is constructed, so it is ready before the
		// click.
		const write = new Promise<void>(resolve => {
			written = resolve;
		});
		const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockReturnValue(write);
		await screen.getByTitle('Copy').click();
		// While the write is pending, `onCopy` has been called but the mark must stay hidden. It
		// appears after `written()`, so the user isn't told of a copy that may yet fail.
		expect([writeText.mock.calls, onCopy.mock.calls.length]).toEqual([[['{a:1}']], 1]);
		expect(mark('Copy')).toHaveStyle({ opacity: '0' });
		written();
		await vi.waitFor(() => expect(mark('Copy')).toHaveStyle({ opacity: '1' }));
		writeText.mockRejectedValue(new Error('Not allowed'));
		expect(await handle.copyAll()).toBe(false);
		// The spy sits on the clipboard that the whole page shares, so later tests would get the
		// rejection if it stayed.
		writeText.mockRestore();
	});

	test('has further actions, and one that expands', async () => {
		const onExpand = vi.fn();
		const action = vi.fn();
		const customActions = [{ icon: 'Download' as const, label: 'Save', action }];
		const { screen, handle, change } = await renderEditor({ customActions, onExpand, copyable: false });
		await screen.getByTitle('Save').click();
		expect(action).toHaveBeenCalledWith(handle.editor);
		await screen.getByTitle('Expand all').click();
		expect(onExpand).toHaveBeenCalledOnce();
		await change({ expanded: true });
		await expect.element(screen.getByTitle('Collapse all')).toBeInTheDocument();
	});
});

test('an editor is as high as its text within its limits', async () => {
	const lines = (count: number) => Array(count).fill('1').join('\n');
	// One line takes 16 pixels plus 8 around the text, which makes 24. Thirty lines would need 488
	// and are held at 160; a very long line with `showScroll` adds 10. Without an upper limit the
	// full 488 come through. Five lines at least make 80, with nothing added, since an empty text
	// needs just 24.
	const { height, change } = await renderEditor({ text: lines(1), minLines: undefined }, CodemirrorInlineEditor);
	await vi.waitFor(() => expect(height()).toBe(24));
	await change({ text: lines(30) });
	await vi.waitFor(() => expect(height()).toBe(160));
	await change({ text: `${lines(30)}\n${'long '.repeat(500)}`, showScroll: true });
	await vi.waitFor(() => expect(height()).toBe(170));
	await change({ text: lines(30), maxLines: Number.POSITIVE_INFINITY });
	await vi.waitFor(() => expect(height()).toBe(30 * 16 + 8));
	await change({ text: '', minLines: 5 });
	await vi.waitFor(() => expect(height()).toBe(5 * 16));
});

test('an editor takes its room before it can be seen', async () => {
	// The filler of 5000 pixels keeps the editor far below the visible 200. It must still reach 30
	// × 24 + 8 = 728 without being scrolled to, or the page would jump once it came into view.
	const screen = await render(
		<div style={{ height: 200, overflow: 'auto' }}>
			<div style={{ height: 5000 }} />
			<div>
				<BaseEditor text={Array(30).fill('1').join('\n')} lineHeight={24} />
			</div>
		</div>,
	);
	const editor = screen.container.querySelector<HTMLElement>('[data-codemirror]');
	await vi.waitFor(() => expect(editor?.offsetHeight).toBe(30 * 24 + 8));
});

test('the cursor stops blinking at some time, so that the window can rest', async () => {
	const { field, screen } = await renderEditor({ initialText: 'a' });
	await field.click();
	const getEnds = () =>
		screen.container.getAnimations({ subtree: true }).map(({ effect }) => effect?.getComputedTiming().endTime);
	// The end time covers all repetitions of an animation, so a cursor that blinked forever would
	// give infinity here. The list also shows that nothing else in the editor is animated.
	await expect.poll(getEnds).toEqual([12_000]);
});

test('properties change the same editor', async () => {
	const { change, handle, field, screen } = await renderEditor({ text: '', placeholder: 'First' });
	const { editor } = handle;
	await expect.element(field).toHaveTextContent('First');
	const run = vi.fn(() => true);
	await change({ placeholder: 'Then', language: 'json', commands: [{ key: 'Enter', run }], showLineNumbers: false });
	await expect.element(field).toHaveTextContent('Then');
	await field.click();
	// Enter goes to the command, which returns true, so no line is broken. The doubled brace is
	// how the keyboard helper writes a single one; the editor adds the closing brace itself, and
	// formatting then gives `{ "a": 1 }`.
	await userEvent.keyboard('{Enter}{{"a":1');
	await userEvent.keyboard('{Control>}{Shift>}b{/Shift}{/Control}');
	expect([run.mock.calls.length, handle.editorContents]).toEqual([1, '{ "a": 1 }']);
	expect(screen.container.querySelector('.cm-lineNumbers')).toBeNull();
	await change({ disabled: true });
	await expect.element(field).toHaveAttribute('contenteditable', 'false');
	// Placeholder, language, commands and state have changed, yet the view is the same object; a
	// new one would lose cursor and undo history.
	expect(handle.editor).toBe(editor);
	await screen.unmount();
	expect([handle.editor, handle.editorContents, handle.focus()]).toEqual([null, null, false]);
});

test('remarks are told beside their lines, also when the text has become shorter', async () => {
	// The range lies beyond the six characters of the text, as happens when remarks arrive for a
	// text that has since been cut. The marker must still appear rather than the editor fail.
	const remark = { from: 50, to: 60, severity: 'error' as const, message: 'Unexpected token' };
	const { screen, change } = await renderEditor({ text: '{ a: }', annotations: [remark] });
	const marker = () => screen.container.querySelector('.cm-lint-marker-error');
	await vi.waitFor(() => expect(marker()).not.toBeNull());
	await userEvent.hover(marker() as Element);
	await expect.element(screen.getByText('Unexpected token')).toBeVisible();
	await change({ annotations: [] });
	await vi.waitFor(() => expect(marker()).toBeNull());

	// The right text is pasted over the wrong one.
	const annotations = [{ ...remark, from: 2, to: 3 }];
	await change({ annotations });
	await vi.waitFor(() => expect(marker()).not.toBeNull());
	// The same array is passed along with the new text, as the owner learns of the right remarks
	// only later. Once they are emptied, the marker must go although the text under it was
	// replaced.
	await change({ text: '{ b: 1 }', annotations });
	await change({ text: '{ b: 1 }', annotations: [] });
	await vi.waitFor(() => expect(marker()).toBeNull());
});

test('a text shows where its comments end, whatever characters for the direction of writing are in it', async () => {
	const { screen, handle } = await renderEditor({
		text: '{ /* only\u202e } \u2066the old ones\u2069 \u2066*/ a: 1 }\n{ /* \u2068\u202b*/ b: 1 /*\u202c\u2069 */ }\n{ a: "שלום" }',
	});
	const editor = handle.editor as EditorView;
	// Gives the left edge of each character in a line. The index counts characters while the
	// editor counts UTF-16 units; the two agree because none of these characters needs two units.
	const placesOf = (line: number) => {
		const { from, text } = editor.state.doc.line(line);
		return Array.from(text, (_, index) => editor.coordsAtPos(from + index, 1)?.left as number);
	};
	// If the direction marks took effect, code could look like part of a comment or the reverse.
	// Characters whose places never step back to the left show that they don't.
	for (const line of [1, 2]) expect(placesOf(line)).toEqual(placesOf(line).toSorted((one, other) => one - other));
	// Four marks in each of the first two lines make eight, and each is drawn visibly.
	expect(screen.container.querySelectorAll('.cm-specialChar')).toHaveLength(8);
	// Real Hebrew must still run from right to left. Index 6 is the first letter behind the quote,
	// so the second letter has to lie to its left.
	const [first, second] = placesOf(3).slice(6);
	expect(second).toBeLessThan(first);
});

test('a snippet takes the place of the text and selects its first field', async () => {
	const { handle, text, field } = await renderEditor({ text: 'old' });
	// After JavaScript's own escapes the template reads `\{${}}`: a literal brace, an empty field
	// and a closing brace. The typed letter lands in the field, which gives `{a}`.
	handle.applySnippet(`\\{\${}}`);
	handle.focus();
	await userEvent.keyboard('a');
	expect(text()).toBe('{a}');
	await expect.element(field).toHaveFocus();
});

test('whoever automates the program reads and writes the text', async () => {
	const { screen } = await renderEditor({ text: 'a' });
	expect(getCodemirrorEditorValue('code')).toBe('a');
	await setCodemirrorEditorValue('code', 'b');
	// An element inside an editor serves as well as a test id. Where no editor is found, reading
	// throws at once while writing rejects its promise, hence the two forms of check below.
	expect(getCodemirrorEditorValue(screen.container.querySelector('.cm-content') as Element)).toBe('b');
	expect(() => getCodemirrorEditorValue('other')).toThrow('Cannot find editor container');
	await expect(setCodemirrorEditorValue(document.body, 'c')).rejects.toThrow('Cannot find editor container');
});

test('completion lies over the dialog around the editor and takes Escape first', async () => {
	const setOpen = vi.fn();
	const completer = createQueryAutocompleter({ fields: ['longFieldName'] });
	const screen = await render(
		<GannetComponentsProvider>
			<Modal open isEdited={false} setOpen={setOpen}>
				<h2>Index</h2>
				<CodemirrorInlineEditor aria-label="Code" initialText="" completer={completer} />
			</Modal>
		</GannetComponentsProvider>,
	);
	const field = screen.getByRole('textbox', { name: 'Code' });
	const option = screen.getByRole('option', { name: 'longFieldName' });
	await field.click();
	await userEvent.keyboard('longF');
	await option.click();
	await expect.element(field).toHaveTextContent('longFieldName');
	await userEvent.keyboard(' longF');
	await expect.element(option).toBeVisible();
	// The first Escape belongs to the list and must not reach the dialog, or the user would lose
	// the whole form by dismissing a suggestion. The second one finds no list and closes the
	// dialog.
	await userEvent.keyboard('{Escape}');
	await expect.element(option).not.toBeInTheDocument();
	expect(setOpen).not.toHaveBeenCalled();
	await userEvent.keyboard('{Escape}');
	expect(setOpen).toHaveBeenCalledExactlyOnceWith(false);
});

type Change = Awaited<ReturnType<typeof renderEditor>>['change'];

test.each<[string, (change: Change) => unknown]>([
	['when the user is elsewhere', () => (document.activeElement as HTMLElement).blur()],
	['while the text is saved', change => change({ readOnly: true })],
])('completions close %s, and those that come late do not open', async (_, goOn) => {
	// Holds the resolver of the latest request, so the test decides when completions arrive. A new
	// request replaces it; the second answer below therefore belongs to the request made after
	// "m".
	let answer = (_result: CompletionResult) => {};
	const completer = vi.fn(
		() =>
			new Promise<CompletionResult>(resolve => {
				answer = resolve;
			}),
	);
	const { screen, field, handle, change } = await renderEditor({ initialText: '', completer });
	const option = screen.getByRole('option', { name: 'amount' });
	await field.click();
	await userEvent.keyboard('a');
	await vi.waitFor(() => expect(completer).toHaveBeenCalledTimes(1));
	answer({ from: 0, options: [{ label: 'amount' }] });
	await expect.element(option).toBeVisible();
	await userEvent.keyboard('m');
	await vi.waitFor(() => expect(completer).toHaveBeenCalledTimes(2));
	await goOn(change);
	await expect.element(option).not.toBeInTheDocument();
	answer({ from: 0, options: [{ label: 'amount' }] });
	// Null means that no completion is open or pending. Waiting for it makes sure the late answer
	// has been dealt with before the list is looked for.
	await expect.poll(() => completionStatus((handle.editor as EditorView).state)).toBe(null);
	await expect.element(option).not.toBeInTheDocument();
});

test('Enter runs a query also while the list offers the name that was just typed', async () => {
	const run = vi.fn(() => true);
	const completer = createQueryAutocompleter({ fields: ['size'] });
	const { screen, field, text } = await renderEditor({ completer, commands: [{ key: 'Enter', run }] });
	const option = screen.getByRole('option', { name: 'size field' });
	await field.click();
	await userEvent.keyboard('siz');
	await option.hover();
	// The list ignores keys for a moment after it appears, so Enter is repeated until "siz" has
	// become "size". Early tries may reach the command, which is why its calls are cleared
	// afterwards.
	await vi.waitFor(async () => {
		await userEvent.keyboard('{Enter}');
		expect(text()).toBe('size');
	});
	run.mockClear();
	await userEvent.keyboard(', size');
	await expect.element(option).toBeVisible();
	await userEvent.keyboard('{Enter}');
	// The name is already complete, so Enter has nothing to add: it leaves the text alone, runs
	// the command and closes the list.
	expect([text(), run.mock.calls.length]).toEqual(['size, size', 1]);
	await expect.element(option).not.toBeInTheDocument();
});

test('inside of a value neither Enter nor Tab takes a word of the text that no arrow has chosen', async () => {
	const run = vi.fn(() => true);
	const completer = createQueryAutocompleter();
	const { screen, field, text } = await renderEditor({
		language: 'javascript-expression',
		completer,
		commands: [{ key: 'Enter', run }],
	});
	await field.click();
	await userEvent.keyboard('country: "CO');
	const option = screen.getByRole('option', { name: 'country' });
	await expect.element(option).toBeVisible();
	await new Promise(resolve => setTimeout(resolve, 100)); // then the list takes keys
	await userEvent.keyboard('{Enter}');
	// The closing quote comes from the editor. The offered word is taken from the text itself, and
	// taking it unasked would turn "CO" into "country"; after an arrow key, Tab may do just that.
	expect([text(), run.mock.calls.length]).toEqual(['country: "CO"', 1]);
	await userEvent.keyboard('u');
	await expect.element(option).toBeVisible();
	await userEvent.keyboard('{Tab}');
	expect(text()).toBe('country: "COu"');
	await userEvent.keyboard('n');
	await expect.element(option).toBeVisible();
	await new Promise(resolve => setTimeout(resolve, 100));
	await userEvent.keyboard('{ArrowDown}{Tab}');
	expect(text()).toBe('country: "country"');
});

test('in a template Tab leads on from whole names, completes the beginning of a field, and types nothing itself', async () => {
	const completer = createStageAutocompleter({ stageOperator: '$lookup', fields: ['customer', 'customerName'] });
	const { screen, text, handle } = await renderEditor({ completer });
	handle.applySnippet(`['\${1:from}', '\${2:local}', '\${3:foreign}', '\${4:value}', '\${5:as}']`);
	handle.focus();
	await userEvent.keyboard('customers{Tab}');
	// Each row types into the next field of the template. The first two are whole names, so Tab
	// moves on, even where the longer "customers" is offered. In the third Tab completes "$cust"
	// to "$customer" and stays in the field, so another Tab is needed before "x".
	for (const [typed, offered] of [
		['customer', 'customers'],
		['customer', 'customer'],
		['$cust', '$customer field'],
	]) {
		await userEvent.keyboard(typed);
		await expect.element(screen.getByRole('option', { name: offered, exact: true })).toBeVisible();
		await new Promise(resolve => setTimeout(resolve, 100)); // then the list takes keys
		await userEvent.keyboard('{Tab}');
	}
	await userEvent.keyboard('{Tab}x{Tab}');
	expect(text()).toBe("['customers', 'customer', 'customer', '$customer', 'x']");
});

test('the buttons over a text hide nothing of what is being typed', async () => {
	const { screen, field } = await renderEditor({ text: '' });
	const copy = screen.getByRole('button', { name: 'Copy' });
	// The buttons fade as a group, so the opacity is read from their common parent. Focus alone
	// leaves them visible, typing hides them and the pointer brings them back.
	const opacity = () => getComputedStyle(copy.element().parentElement as Element).opacity;
	await field.click();
	expect(opacity()).toBe('1');
	await userEvent.keyboard('a');
	await vi.waitFor(() => expect(opacity()).toBe('0'));
	await copy.hover();
	await vi.waitFor(() => expect(opacity()).toBe('1'));
});

const id = '5f0c1e2d3a4b5c6d7e8f9a0b';

/**
 * Sends a paste event with its own data, so the system clipboard isn't touched. Such an event
 * inserts nothing by itself: what appears comes from the editor's handler, and it is there when
 * this returns.
 */
function paste(field: Locator, text: string) {
	const clipboardData = new DataTransfer();
	clipboardData.setData('text/plain', text);
	field.element().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
}

// Extended JSON becomes shell calls in the JavaScript languages, and shell calls become extended
// JSON in `json`. What can't be converted, lies within a string or comment, or is plain prose
// stays as it is. Several documents become a list, and braces within strings don't count as
// borders: `"x},{y"` remains one value. Valid JSON keeps its spelling, so twenty digits and `1.0`
// survive, which a parse and rewrite would not ensure.
test.each<[BaseEditorProps['language'], pasted: string, text: string]>([
	['javascript-expression', `_id: {"$oid": "${id}"}`, `_id: ObjectId('${id}')`],
	[
		'javascript-expression',
		'{"a": {"$date": {"$numberLong": "0"}}, "b": {"$gt": {"$numberDouble": "5.0"}}}',
		`{"a": ISODate('1970-01-01T00:00:00.000Z'), "b": {"$gt": Double('5')}}`,
	],
	['javascript-expression', '{"a": {"$regex": "^b", "$options": "i"}}', '{"a": {"$regex": "^b", "$options": "i"}}'],
	['javascript-expression', '{"a": {"$oid": "none"}} // {"$oid', '{"a": {"$oid": "none"}} // {"$oid'],
	['javascript-expression', `{a: '{"$oid": "${id}"}'}`, `{a: '{"$oid": "${id}"}'}`],
	['json', `{"a":${'1'.repeat(20)}, "b": 1.0}`, `{"a":${'1'.repeat(20)}, "b": 1.0}`],
	['json', '{"a": 1}\n{"a": 2.0}\n', '[{"a": 1},\n{"a": 2.0}\n]'],
	['json', '{"a": 1}, {"a": 2.0}', '[{"a": 1},\n{"a": 2.0}]'],
	['json', "ISODate('2020-01-02')", '{\n  "$date": "2020-01-02T00:00:00.000Z"\n}'],
	['json', '{ "a": "x},{y" }\n{ "b": 1 }', '[{ "a": "x},{y" },\n{ "b": 1 }]'],
	['json', '{ a: Double(5), b: 6 }\n{ c: 1.5 }', '[{"a":{"$numberDouble":"5.0"},"b":6},{"c":1.5}]'],
	['json', '"a": 1,', '"a": 1,'],
	['json', 'some words', 'some words'],
	[
		'javascript',
		`insert({"_id": {"$oid": "${id}"}, "at": {"$date": "2026-01-02T03:04:05.006Z"}, "n": {"$numberLong": "5"}}, \`{"$oid": "${id}"}\`)`,
		`insert({"_id": ObjectId('${id}'), "at": ISODate('2026-01-02T03:04:05.006Z'), "n": NumberLong('5')}, \`{"$oid": "${id}"}\`)`,
	],
	[
		'javascript',
		"{ a: 2026-01-02T03:04:05.006Z, b: 'at: 2026-01-02T03:04:05.006Z' }",
		"{ a: ISODate('2026-01-02T03:04:05.006Z'), b: 'at: 2026-01-02T03:04:05.006Z' }",
	],
	['javascript', '{ a: `at: 2026-01-02T03:04:05.006Z` }', '{ a: `at: 2026-01-02T03:04:05.006Z` }'],
	['javascript', 'at: 2026-01-02T03:04:05.006Z is when', 'at: 2026-01-02T03:04:05.006Z is when'],
	['javascript-expression', 'at: 2026-01-02T03:04:05.006+00:00', "at: ISODate('2026-01-02T03:04:05.006+00:00')"],
	[
		'json',
		'{ a: 2026-01-02T03:04:05.006Z, b: Long("5") }\n{ c: Binary.createFromBase64("AAEC", 0) }',
		'[{"a":{"$date":"2026-01-02T03:04:05.006Z"},"b":{"$numberLong":"5"}},{"c":{"$binary":{"base64":"AAEC","subType":"00"}}}]',
	],
])('pasted into %s: %s', async (language, pasted, expected) => {
	const { text, field } = await renderEditor({ language });
	await field.click();
	paste(field, pasted);
	// Rows whose documents were rewritten from shell syntax are compared without their line breaks
	// and indentation; the others must match to the character.
	expect(
		language === 'json' && expected.startsWith('[{"a":{') ? JSON.stringify(JSON.parse(text() ?? '')) : text(),
	).toBe(expected);
	// Between quotes it is a text.
	await userEvent.keyboard('{Control>}a{/Control}{Delete}"');
	paste(field, pasted);
	expect(text()).toBe(`"${pasted}"`);
});

test('documents that are pasted into a list are items of it', async () => {
	const { text, field, handle } = await renderEditor({ language: 'json', initialText: '{"a": []}' });
	await field.click();
	// Position 7 lies between the brackets of the empty list. The documents gain no brackets of
	// their own there, as that would put a list inside the list.
	handle.editor?.dispatch({ selection: { anchor: 7 } });
	paste(field, '{"b": 1},\n{"b": 2}');
	expect(text()).toBe('{"a": [{"b": 1},\n{"b": 2}]}');
});

test('an editor keeps its text when React mounts it anew', async () => {
	const screen = await render(
		<StrictMode>
			<BaseEditor text="{}" aria-label="Code" />
		</StrictMode>,
	);
	// In development, strict mode mounts, unmounts and mounts again. A view that wasn't removed in
	// between would leave a second editor in the page.
	expect(screen.container.querySelectorAll('.cm-editor')).toHaveLength(1);
});
