import {
	type CompletionSource,
	closeCompletion,
	completionStatus,
	currentCompletions,
	insertCompletionText,
	selectedCompletion,
	setSelectedCompletion,
	startCompletion,
} from '@codemirror/autocomplete';
import {
	cursorCharLeft,
	cursorCharRight,
	cursorLineEnd,
	cursorLineStart,
	deleteCharBackward,
	deleteCharForward,
	deleteGroupBackward,
	insertNewlineAndIndent,
	transposeChars,
} from '@codemirror/commands';
import { ensureSyntaxTree } from '@codemirror/language';
import type { EditorState, Text } from '@codemirror/state';
import type { EditorView, KeyBinding } from '@codemirror/view';
import { CodemirrorInlineEditor, type EditorHandle } from '@gannet/gannet-editor/page';
import type { Runtime } from '@gannet/shell-runtime';
import { type KeyboardEvent, type RefObject, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { editorStyle, lineHeight } from './output/simple-output';

function changeLineToUppercase(view: EditorView): boolean {
	const { from, to, text } = view.state.doc.lineAt(view.state.selection.main.head);
	if (!view.state.readOnly) view.dispatch({ changes: { from, to, insert: text.toUpperCase() } });
	return true;
}

/** Swaps the characters around the cursor, or the last two at the end of a line. */
function swapCharacters(view: EditorView): boolean {
	const { head } = view.state.selection.main;
	const { from, to } = view.state.doc.lineAt(head);
	if (head === to && from < to) cursorCharLeft(view);
	transposeChars(view);
	return true;
}

/** What people know from shells in a terminal, on every system. */
const terminalKeys: KeyBinding[] = [
	{ key: 'Ctrl-a', run: cursorLineStart },
	{ key: 'Ctrl-b', run: cursorCharLeft },
	{ key: 'Ctrl-d', run: deleteCharForward },
	{ key: 'Ctrl-e', run: cursorLineEnd },
	{ key: 'Ctrl-f', run: cursorCharRight },
	{ key: 'Ctrl-h', run: deleteCharBackward },
	{ key: 'Ctrl-t', run: swapCharacters },
	{ key: 'Ctrl-u', run: changeLineToUppercase },
	{ key: 'Ctrl-w', run: deleteGroupBackward },
].map(binding => ({ ...binding, preventDefault: true }));

/** Commands end with their line, whatever they name: `use shop-`. */
const endsWithCommand = /(^|\n)[ \t]*(use|show)[ \t]+[^\s=(;][^\n;]*$/;

const closedText = /^(["']).*\1$/s;
const closedPattern = /^\/(\\.|\[(\\.|[^\]\\])*\]|[^\\[/])+\/\w*$/;

/**
 * Whether the text goes on in a new line, since something such as a bracket is missing at its end, where the parser then has
 * an empty error. A text in quotes or a regular expression that isn't closed can't go on there: it is run, and says so.
 */
function isUnfinished(state: EditorState): boolean {
	const end = state.doc.length;
	const text = state.doc.toString().trimEnd();
	if (endsWithCommand.test(text)) return false;
	let isMissing = false;
	let isWrong = false;
	ensureSyntaxTree(state, end, 1000)?.iterate({
		enter({ type, from, to, node }) {
			isMissing ||= type.isError && from === end;
			isMissing ||= type.name === 'FunctionDeclaration' && to >= text.length && !node.getChild('Block');
			isWrong ||= type.name === 'String' && !closedText.test(state.sliceDoc(from, to));
			isWrong ||= type.name === 'RegExp' && !closedPattern.test(state.sliceDoc(from, to));
		},
	});
	return isMissing && !isWrong;
}

/** A completion is what the line up to the cursor becomes, with the rest of the name that the cursor is in. */
function complete(view: EditorView, completion: string): void {
	const { doc, selection } = view.state;
	const { head } = selection.main;
	const { from, to } = doc.lineAt(head);
	const [rest = ''] = /^[\p{ID_Continue}$]+/u.exec(doc.sliceString(head, to)) ?? [];
	const isCompleted = completion.slice(head - from).endsWith(rest);
	view.dispatch(insertCompletionText(view.state, completion, from, isCompleted ? head + rest.length : head));
}

interface EditorProps {
	value: string;
	onChange(text: string): void;
	onEnter(): void;
	/** Gives the text that takes the place of this one, if any. */
	onArrowUpOnFirstLine(): string | undefined;
	onArrowDownOnLastLine(): string | undefined;
	onClearCommand(): void;
	onSigInt(): void;
	operationInProgress: boolean;
	autocompleter: Pick<Runtime, 'getCompletions'>;
	editorRef: RefObject<EditorHandle | null>;
}

/**
 * The editor in which the shell's input is typed, also while a command runs: a user who types the next one at once would lose
 * its beginning.
 */
export function Editor(props: EditorProps) {
	const { value, onChange, autocompleter, editorRef } = props;
	const [id] = useState(() => `veltosh-ace-${Date.now()}`);
	const latest = useRef(props);
	useLayoutEffect(() => {
		latest.current = props;
	});

	/** The text after which Tab was pressed before there was a list. */
	const awaited = useRef<Text>(undefined);

	const commands = useMemo((): KeyBinding[] => {
		const recall = (edge: 'first' | 'last', getText: () => string | undefined) => (view: EditorView) => {
			const { doc, selection } = view.state;
			const { number } = doc.lineAt(selection.main.head);
			if (!selection.main.empty || number !== (edge === 'first' ? 1 : doc.lines)) return false;
			const text = latest.current.operationInProgress ? undefined : getText();
			if (text === undefined) return true;
			// The text and the cursor change together: quick hands go on typing at the end.
			const insert = view.state.toText(text);
			const changes = { from: 0, to: doc.length, insert };
			view.dispatch({ changes, selection: { anchor: insert.length }, scrollIntoView: true });
			return true;
		};
		return [
			...terminalKeys,
			{
				// Runs the text, wherever the cursor is. One that is unfinished goes on in a new line.
				key: 'Enter',
				run(view) {
					if (isUnfinished(view.state)) return insertNewlineAndIndent(view);
					if (!latest.current.operationInProgress) latest.current.onEnter();
					return true;
				},
			},
			{
				// Tab takes a completion also before the list is there: whoever types fast doesn't wait for it. From an
				// empty prompt it leads on, as from other fields.
				key: 'Tab',
				run(view) {
					const { readOnly, doc, selection } = view.state;
					if (readOnly || !doc.sliceString(0, selection.main.head).trim()) return false;
					awaited.current = doc;
					return startCompletion(view);
				},
			},
			{ key: 'ArrowUp', run: recall('first', () => latest.current.onArrowUpOnFirstLine()) },
			{ key: 'ArrowDown', run: recall('last', () => latest.current.onArrowDownOnLastLine()) },
			{
				key: 'Mod-l',
				run() {
					if (!latest.current.operationInProgress) latest.current.onClearCommand();
					return true;
				},
			},
			{
				key: 'Ctrl-c',
				run(view) {
					// Outside of a Mac, the same key copies what is selected.
					if (!view.state.selection.main.empty) return false;
					latest.current.onSigInt();
					return true;
				},
			},
		];
	}, []);

	const completer = useMemo<CompletionSource>(
		() => async context => {
			if (latest.current.operationInProgress) return null;
			const { from } = context.state.doc.lineAt(context.pos);
			const text = context.state.sliceDoc(from, context.pos);
			const completions = await autocompleter.getCompletions(text).catch(() => []);
			const options = completions.map(({ completion: label }) => ({
				label,
				type: 'command',
				apply: (view: EditorView) => complete(view, label),
			}));
			const [only, ...others] = options;
			const { view, state } = context;
			if (only && !others.length && awaited.current === state.doc && view?.state.doc === state.doc) {
				complete(view, only.label);
				return null;
			}
			// A name that needs quotes doesn't begin like what was typed, and is offered all the same.
			return options.length ? { from, options, filter: false } : null;
		},
		[autocompleter],
	);

	/**
	 * Lets Tab take the first completion when none is chosen; a list begins so, since Enter runs what was typed. A single
	 * completion is taken here: the editor passes over Tab while a list is new.
	 */
	function completeAtOnce(event: KeyboardEvent) {
		const view = editorRef.current?.editor;
		if (event.key !== 'Tab' || event.shiftKey || !view || completionStatus(view.state) !== 'active') return;
		const [first, ...others] = currentCompletions(view.state);
		if (!first) return;
		if (others.length) {
			if (!selectedCompletion(view.state)) view.dispatch({ effects: setSelectedCompletion(0) });
			return;
		}
		event.preventDefault();
		event.stopPropagation();
		closeCompletion(view);
		complete(view, first.label);
	}

	return (
		<CodemirrorInlineEditor
			ref={editorRef}
			id={id}
			aria-label="Shell input"
			language="javascript"
			closesBrackets={false}
			text={value}
			onChangeText={onChange}
			maxLines={Number.POSITIVE_INFINITY}
			lineHeight={lineHeight}
			className={editorStyle}
			commands={commands}
			completer={completer}
			onKeyDownCapture={event => {
				if (!event.nativeEvent.isComposing) completeAtOnce(event);
			}}
		/>
	);
}
