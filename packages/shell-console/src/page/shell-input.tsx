/*
 * Holds the text being written and leads through earlier commands. The editor reports edits, Enter
 * and arrow keys at the edges of the text through callbacks; edits are kept here and handed back
 * to it as its value. The draft is kept beside the position in the history, so that stepping
 * forward again ends at it.
 */
import { css, Icon, SpinLoader } from '@gannet/gannet-components/page';
import type { EditorHandle } from '@gannet/gannet-editor/page';
import type { Runtime } from '@gannet/shell-runtime';
import { type RefObject, useState } from 'react';
import { Editor } from './editor';
import { LineWithIcon } from './output/line-with-icon';

const lineStyle = css({ padding: '0 8px' });
const promptStyle = css({ display: 'flex', alignItems: 'center', whiteSpace: 'pre' });

interface ShellInputProps {
	initialText: string;
	onTextChange(text: string): void;
	prompt: string;
	autocompleter: Pick<Runtime, 'getCompletions'>;
	history: readonly string[];
	onClearCommand(): void;
	onInput(text: string): void;
	operationInProgress: boolean;
	editorRef: RefObject<EditorHandle | null>;
	onSigInt(): void;
}

/** The line below the output. The arrow keys lead through what was typed before. */
export function ShellInput({
	initialText,
	onTextChange,
	prompt,
	history,
	onInput,
	operationInProgress,
	...editorProps
}: ShellInputProps) {
	const [text, setText] = useState(initialText);
	/** What the user was typing before they went back, and how far back they are. */
	const [recall, setRecall] = useState({ typed: initialText, index: 0, history });
	// A position counted in the old list would point at another command in the new one. React
	// renders again at once when state is set here.
	if (recall.history !== history) setRecall({ typed: text, index: 0, history });

	function change(next: string) {
		setText(next);
		// Edits of a recalled command leave the draft alone.
		setRecall(current => (current.index ? current : { ...current, typed: next }));
		onTextChange(next);
	}

	/** Gives the text to go on with. */
	function go(step: 1 | -1): string | undefined {
		const index = recall.index + step;
		// With two commands the index runs from 0 to 2: 1 gives history[0], the newest, and 0 the
		// draft. Past either end nothing changes.
		if (index < 0 || index > history.length) return undefined;
		setRecall({ ...recall, index });
		return index ? history[index - 1] : recall.typed;
	}

	function submit() {
		setText('');
		setRecall({ typed: '', index: 0, history });
		onTextChange('');
		onInput(text);
	}

	return (
		<LineWithIcon
			className={lineStyle}
			icon={operationInProgress ? <SpinLoader role="status" aria-label="Running" /> : <Prompt text={prompt} />}
		>
			<Editor
				{...editorProps}
				value={text}
				onChange={change}
				onEnter={submit}
				onArrowUpOnFirstLine={() => go(1)}
				onArrowDownOnLastLine={() => go(-1)}
				operationInProgress={operationInProgress}
			/>
		</LineWithIcon>
	);
}

function Prompt({ text }: { text: string }) {
	// 'shop> ' becomes 'shop', with an icon in place of the bracket.
	const prompt = text.trim();
	return (
		<span className={promptStyle}>
			{prompt.replace(/>$/, '')}
			{(!prompt || prompt.endsWith('>')) && <Icon glyph="ChevronRight" role="presentation" size="xsmall" />}
		</span>
	);
}
