/*
 * Joins output, input and password prompt into one console and runs what is submitted. A command
 * is added to the output and the history, then evaluated; what it prints arrives through a
 * listener meanwhile, and its result or error is added last. The parent holds output, history,
 * busy state and question and returns them as props, while lists kept for each runtime hold the
 * newest state between renderings. The listener is set before each evaluation, and the prompt is
 * read again after each command.
 */
import { runScopeHandlers } from '@codemirror/view';
import { getKeyNames } from '@gannet/desktop-runtime/page';
import { css, cx, fontFamilies, isField, palette, rafraf, useDarkMode } from '@gannet/gannet-components/page';
import type { EditorHandle } from '@gannet/gannet-editor/page';
import type { EvaluationListener } from '@gannet/shell-api';
import { changeHistory } from '@gannet/shell-history';
import type { Runtime } from '@gannet/shell-runtime';
import {
	type KeyboardEvent,
	type Ref,
	useEffect,
	useEffectEvent,
	useImperativeHandle,
	useLayoutEffect,
	useRef,
	useState,
} from 'react';
import { createEntry, type ShellOutputEntry } from './output/output-entry';
import { OutputLog } from './output/output-log';
import { ShellOutput } from './output/shell-output';
import { PasswordPrompt } from './password-prompt';
import { ShellInput } from './shell-input';

export type ShellHandle = Pick<
	EditorHandle,
	'foldAll' | 'unfoldAll' | 'copyAll' | 'prettify' | 'focus' | 'cursorDocEnd' | 'applySnippet' | 'editor'
>;

export interface ShellProps {
	ref?: Ref<ShellHandle>;
	/** What evaluates the input. */
	runtime: Runtime;
	className?: string;
	/** Keeps secrets out of the history, and not only the commands that are always hidden. */
	redactInfo?: boolean;
	maxOutputLength?: number;
	maxHistoryLength?: number;
	onInputChanged?(text: string): void;
	onOutputChanged?(output: readonly ShellOutputEntry[]): void;
	onHistoryChanged?(history: readonly string[]): void;
	onOperationStarted?(): void;
	onOperationEnd?(): void;
	/** Run one after the other when the console appears. */
	initialEvaluate?: string | readonly string[];
	initialText?: string;
	output?: readonly ShellOutputEntry[];
	/** Newest first. */
	history: readonly string[];
	/**
	 * The parent sets this on onOperationStarted and clears it on onOperationEnd. Ctrl+C
	 * interrupts only while it is true.
	 */
	isOperationInProgress?: boolean;
	/**
	 * A question goes to the parent through onQuestionChanged and has to come back here; otherwise
	 * no field appears and the script waits on.
	 */
	question?: Question | null;
	onQuestionChanged?(question: Question | null): void;
}

const { gray, white, black, blue, red } = palette;

/** The background of the console, also where there is none yet. */
export const consoleColors = {
	light: css({
		'--console-color': black,
		'--console-error-color': red.base,
		backgroundColor: gray.light3,
		color: gray.dark3,
	}),
	dark: css({
		'--console-color': white,
		'--console-error-color': red.light1,
		backgroundColor: gray.dark4,
		color: gray.light3,
	}),
};

/**
 * The line height has to equal lineHeight in simple-output.tsx: the room for code not yet drawn is
 * computed from it, 4800 pixels for 200 lines.
 */
const consoleStyle = css({
	boxSizing: 'border-box',
	height: '100%',
	padding: '8px 0',
	scrollPadding: 8,
	overflow: 'hidden auto',
	fontFamily: fontFamilies.code,
	fontSize: 13,
	lineHeight: '24px',
	'&:focus-visible': { outline: `2px solid ${blue.light1}`, outlineOffset: -2 },
	'& a': { color: 'inherit', fontWeight: 'bold', textDecoration: 'underline' },
});

const noticeStyle = css({ padding: '0 8px', fontStyle: 'italic' });

/** What a script asks for, until it has an answer. */
export interface Question {
	text: string;
	answer(text: string): void;
	cancel(): void;
}

/** A list that belongs to the parent. Results arrive between two of its renderings, so each change begins with the one before. */
class LatestList<T> {
	/**
	 * The lists that were made here, by identity. They are held weakly, so old ones can be freed.
	 */
	readonly #own = new WeakSet<readonly T[]>();

	constructor(public current: readonly T[]) {}

	change(next: readonly T[]) {
		this.#own.add(next);
		this.current = next;
	}

	/**
	 * A list made here is ignored, as it may be out of date: if B was added after A, the parent
	 * can still render the list that ends with A, and taking it would lose B. A list from
	 * elsewhere replaces the current one.
	 */
	follow(next: readonly T[]) {
		if (!this.#own.has(next)) this.current = next;
	}
}

/**
 * What a shell evaluates goes on while its tab is hidden. When the user comes back there is another console, and the one
 * before adds what is still to come of it: both have to know all entries.
 */
const shared = new WeakMap<Runtime, { output: LatestList<ShellOutputEntry>; history: LatestList<string> }>();

function useLatestLists(runtime: Runtime, output: readonly ShellOutputEntry[], history: readonly string[]) {
	// The first console of a runtime makes the lists, and later ones share them, so that each adds
	// to the same entries.
	const lists = shared.get(runtime) ?? { output: new LatestList(output), history: new LatestList(history) };
	shared.set(runtime, lists);
	useLayoutEffect(() => lists.output.follow(output), [lists, output]);
	useLayoutEffect(() => lists.history.follow(history), [lists, history]);
	return lists;
}

/**
 * One constant, because a new empty array in each rendering would count as a list from the parent
 * and wipe out the current entries.
 */
const noOutput: readonly ShellOutputEntry[] = [];

/** Gives the shell's prompt when the user has defined one. */
const customPrompt = `(() => {
	if (typeof prompt === 'function') return prompt();
	return typeof prompt === 'string' ? prompt : undefined;
})()`;

/** A console for a shell. What it shows belongs to its parent, which hears of every change. */
export function Shell({
	ref,
	runtime,
	className,
	redactInfo = false,
	maxOutputLength = 1000,
	maxHistoryLength = 1000,
	onInputChanged,
	onOutputChanged,
	onHistoryChanged,
	onOperationStarted,
	onOperationEnd,
	initialEvaluate,
	initialText = '',
	output = noOutput,
	history,
	isOperationInProgress = false,
	question,
	onQuestionChanged,
}: ShellProps) {
	const theme = useDarkMode() ? 'dark' : 'light';
	const editor = useRef<EditorHandle>(null);
	const passwordField = useRef<HTMLInputElement>(null);
	const inputArea = useRef<HTMLDivElement>(null);
	const [prompt, setPrompt] = useState('>');
	const { output: latestOutput, history: latestHistory } = useLatestLists(runtime, output, history);

	const report = useRef<ReturnType<typeof setTimeout>>(undefined);

	// Any report includes all that was printed so far, so a waiting one is dropped.
	const reportOutput = () => {
		clearTimeout(report.current);
		report.current = undefined;
		onOutputChanged?.(latestOutput.current);
	};
	const setOutput = (next: readonly ShellOutputEntry[]) => {
		latestOutput.change(next);
		reportOutput();
	};
	// Starts from the latest list, not from the output prop, which may be older. Beyond the limit
	// the oldest entries go: 1000 and 2 new ones lose the first 2.
	const add = (entries: Omit<ShellOutputEntry, 'key'>[]) =>
		[...latestOutput.current, ...entries.map(createEntry)].slice(-maxOutputLength);
	const append = (entry: Omit<ShellOutputEntry, 'key'>) => setOutput(add([entry]));
	const clear = () => setOutput([]);

	const listener: EvaluationListener = {
		// A loop may print faster than anything can be drawn.
		onPrint(values) {
			latestOutput.change(add(values.map(({ type, printable }) => ({ format: 'output', type, value: printable }))));
			// The first print of a burst starts the timer, and those that follow within 30 ms only
			// extend the list. The parent then hears of them together.
			report.current ??= setTimeout(reportOutput, 30);
		},
		onPrompt(text, kind) {
			if (kind !== 'password') throw new Error('yes/no prompts not implemented yet');
			// The script waits on this promise until the question is answered or cancelled. A
			// rejection reaches it as an error.
			return new Promise<string>((resolve, reject) => {
				const cancel = () => reject(new Error('Canceled by user'));
				onQuestionChanged?.({ text, answer: resolve, cancel });
			});
		},
		onClearCommand: clear,
	};

	async function refreshPrompt() {
		try {
			runtime.setEvaluationListener(listener);
			const { type, printable } = await runtime.evaluate(customPrompt);
			// Only an untyped string counts as a custom prompt. With any other value the shell's
			// own prompt is used, and if something throws, '>'.
			const isCustom = type === null && typeof printable === 'string';
			setPrompt((isCustom ? printable : await runtime.getShellPrompt()) || '>');
		} catch {
			setPrompt('>');
		}
	}

	// A failure becomes an entry instead of a rejection, so submit can append either outcome in
	// the same way.
	async function evaluate(code: string): Promise<Omit<ShellOutputEntry, 'key'>> {
		onOperationStarted?.();
		try {
			runtime.setEvaluationListener(listener);
			const { type, printable } = await runtime.evaluate(code, { isTyped: true });
			return { format: 'output', type, value: printable };
		} catch (error) {
			return { format: 'error', value: error };
		} finally {
			// A question the command left open goes away with it. The operation ends only after
			// the prompt is refreshed, so the console stays busy until the new prompt is known.
			onQuestionChanged?.(null);
			await refreshPrompt();
			onOperationEnd?.();
		}
	}

	async function submit(text: string) {
		if (!text.trim()) {
			append({ format: 'input', value: ' ' });
			return;
		}
		append({ format: 'input', value: text });
		// The text is remembered first: the window may close before the command ends.
		remember(text);
		// append reads the latest list after the wait, so the result stands behind everything
		// printed meanwhile.
		append(await evaluate(text));
	}

	function remember(text: string) {
		const next = [text, ...latestHistory.current].slice(0, maxHistoryLength);
		// This changes the new array in place, and its result isn't used. It has to run before the
		// list is stored and reported, or hidden commands such as db.auth(1) would get out.
		changeHistory(next, redactInfo ? 'redact-sensitive-data' : 'keep-sensitive-data');
		latestHistory.change(next);
		onHistoryChanged?.(next);
	}

	// Fixed at the first rendering; later values of the prop are ignored. Empty commands are
	// dropped.
	const [initialCommands] = useState(() => [initialEvaluate ?? []].flat().filter(Boolean));
	const begin = useEffectEvent(async () => {
		// Each submitted command refreshes the prompt itself, so this is needed only when there is
		// none.
		if (!initialCommands.length) await refreshPrompt();
		for (const command of initialCommands) await submit(command);
	});
	// It depends on the runtime alone: begin reads the current props without making the commands
	// run again when they change.
	useEffect(() => void begin(), [runtime]);

	// Runs after every rendering, as each may have made the output longer. 'nearest' moves nothing
	// when the input is already in view.
	useEffect(() => rafraf(() => inputArea.current?.scrollIntoView({ block: 'nearest' })));

	// Either the password field or the editor is on the page, never both, so both are tried.
	const focusInput = () => {
		passwordField.current?.focus();
		return editor.current?.focus() ?? passwordField.current !== null;
	};

	// The handle is made once. Its methods look up the editor when they are called, and give false
	// or null while a question has taken its place.
	useImperativeHandle(
		ref,
		() => ({
			foldAll: () => editor.current?.foldAll() ?? false,
			unfoldAll: () => editor.current?.unfoldAll() ?? false,
			copyAll: async () => (await editor.current?.copyAll()) ?? false,
			prettify: () => editor.current?.prettify() ?? false,
			focus: focusInput,
			cursorDocEnd: () => editor.current?.cursorDocEnd() ?? false,
			applySnippet: template => editor.current?.applySnippet(template) ?? false,
			get editor() {
				return editor.current?.editor ?? null;
			},
		}),
		[],
	);

	const interrupt = () => {
		if (isOperationInProgress) runtime.interrupt?.().catch(() => {});
	};
	/** Leads what is typed or pasted to the input: after output was selected or an error looked at, the focus is there. */
	function handleKey(event: KeyboardEvent) {
		const { target, nativeEvent } = event;
		const { key, ctrlKey, metaKey, altKey, shiftKey } = nativeEvent;
		const [name] = getKeyNames(nativeEvent);
		if (isField(target as Element)) return;
		// Names such as 'Enter' or 'ArrowUp' are longer than one character and don't match.
		// Neither does the space, which is left to scroll the output.
		const isTyped = /^\S$/u.test(key) && !ctrlKey && !metaKey && !altKey;
		const isPasted = ((ctrlKey || metaKey) && name === 'v') || (shiftKey && key === 'Insert');
		const isWordDeleted = ctrlKey && !shiftKey && name === 'w';
		// The focus moves during keydown, before the character or the pasted text is inserted, so
		// it lands in the input. Ctrl+C interrupts only without a selection; with one it copies.
		if (isTyped || isPasted || isWordDeleted) focusInput();
		else if (ctrlKey && name === 'c' && getSelection()?.isCollapsed) interrupt();
		if (isWordDeleted) {
			event.preventDefault(); // it would close the tab
			// The event was sent to the output and doesn't reach the editor by moving the focus,
			// so the editor's key bindings are run by hand.
			if (editor.current?.editor) runScopeHandlers(editor.current.editor, nativeEvent, 'editor');
		}
	}

	const closeQuestion = () => {
		onQuestionChanged?.(null);
		// The editor exists again only after the parent has rendered without the question, hence
		// the delay.
		setTimeout(() => editor.current?.focus(), 1);
	};
	const cancelQuestion = () => {
		closeQuestion();
		question?.cancel();
	};

	return (
		<>
			<OutputLog output={output} />
			<section
				className={cx(consoleStyle, consoleColors[theme], className)}
				aria-label="Shell"
				// biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard has to scroll it
				tabIndex={0}
				data-testid="shell"
				onKeyDown={handleKey}
			>
				{output.length >= maxOutputLength && (
					<div className={noticeStyle}>Only the last {maxOutputLength} outputs are kept.</div>
				)}
				<ShellOutput output={output} />
				<div ref={inputArea}>
					{question ? (
						<PasswordPrompt
							ref={passwordField}
							prompt={question.text}
							onFinish={text => {
								closeQuestion();
								question.answer(text);
							}}
							onCancel={cancelQuestion}
							onSigInt={() => {
								// Both are needed: the script is waiting for the answer, and the
								// rejection lets it go on to its end.
								interrupt();
								cancelQuestion();
							}}
						/>
					) : (
						<ShellInput
							initialText={initialText}
							onTextChange={text => onInputChanged?.(text)}
							prompt={prompt}
							autocompleter={runtime}
							history={history}
							onClearCommand={clear}
							onInput={text => void submit(text)}
							operationInProgress={isOperationInProgress}
							editorRef={editor}
							onSigInt={interrupt}
						/>
					)}
				</div>
			</section>
		</>
	);
}
