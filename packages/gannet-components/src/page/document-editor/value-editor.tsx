import { css } from '@gannet/kit/page';
import { type CSSProperties, useState } from 'react';
import { BSONValueContainer } from '../bson-value/bson-value';
import { useEditingFocus } from './editing-focus';
import { lineHeight } from './row-layout';
import { TextEditor } from './text-editor';
import { countColumns } from './text-width';

interface ValueEditorProps {
	/** The `uuid` of the value's element. */
	id: string;
	/** The name of the field. */
	name: string;
	/** The name of the value's BSON type. */
	type: string;
	value: string;
	valid: boolean;
	validationMessage?: string;
	onChange: (text: string) => void;
	onFocus: () => void;
	onBlur: () => void;
}

const maxLineLength = 70;
const maxLines = 10;

const getLength = (line: string) => countColumns(line.replaceAll('\t', ' '.repeat(8)));

/** The text area is as wide and high as its text, up to a size beyond which it scrolls. */
function textAreaSize(text: string) {
	const lines = text.split('\n');
	const longest = lines.reduce((length, line) => Math.max(length, getLength(line)), 0);
	// A scrollbar below a long line needs some room.
	const rows = Math.max(lines.length, longest > maxLineLength ? 2 : 1);
	const height = lineHeight * Math.min(rows, maxLines);
	return { width: `${Math.min(longest + 1, maxLineLength)}ch`, height, minHeight: height };
}

/** Where the text ends, as far as it is in sight. */
function endOfText(text: string) {
	const lines = text.split('\n');
	return {
		'--last-line': `${lineHeight * (Math.min(lines.length, maxLines) - 1)}px`,
		'--last-width': `${Math.min(getLength(lines.at(-1) ?? ''), maxLineLength - 1)}ch`,
	} as CSSProperties;
}

const lineEnds = /\r\n?|\n/g;

/** Gives the lines of `after` the ends that they have in `before`, and new ones that of its first line. */
function keepLineEnds(before: string, after: string): string {
	if (!before.includes('\r')) return after;
	const ends = before.match(lineEnds) ?? [];
	const shown = before.replace(lineEnds, '\n');
	const shorter = Math.min(shown.length, after.length);
	let same = 0;
	while (same < shorter && shown[same] === after[same]) same++;
	let sameAtEnd = 0;
	while (sameAtEnd < shorter - same && shown.at(-1 - sameAtEnd) === after.at(-1 - sameAtEnd)) sameAtEnd++;
	const addedLines = after.split('\n').length - 1 - ends.length;
	let line = 0;
	return after.replaceAll('\n', (_, position: number) => {
		const index = line++;
		return ends[position < same ? index : position >= after.length - sameAtEnd ? index - addedLines : 0];
	});
}

/**
 * A text area gives every line the same end. The function that this gives turns what is typed there into the text to keep.
 * The first text comes back as it was: whoever undoes all changes has none.
 */
export function useLineEnds(text: string): (typed: string) => string {
	const [first] = useState(text);
	return typed => {
		if (typed === first.replace(lineEnds, '\n')) return first;
		// Where everything was typed over, only the first text knows the ends of the lines that an undone change brings back.
		return keepLineEnds(text.includes('\r') ? text : first, typed);
	};
}

const quote = { content: "'\"'", userSelect: 'none', pointerEvents: 'none' } as const;
// The ring around the focused text isn't cut off. The closing quote stands where the next letter will.
const quotedStyle = css({
	position: 'relative',
	display: 'flex',
	overflow: 'visible',
	'&::before': quote,
	'&::after': { ...quote, position: 'absolute', top: 'var(--last-line)', left: 'calc(1ch + var(--last-width))' },
});
const textAreaStyle = css({
	minWidth: '5ch',
	maxWidth: 'calc(100% - 2ch)',
	whiteSpace: 'pre',
	overflowWrap: 'normal',
	resize: 'none',
});

/** The input for a value; that for a text has as many lines as the text. */
export function ValueEditor({ id, name, type, ...value }: ValueEditorProps) {
	const editor = useEditingFocus(id, 'value');
	const keepLineEnds = useLineEnds(value.value);
	const shared = {
		...value,
		editor,
		'aria-label': `Value of ${name}`,
		'data-testid': 'ferrule-document-value-editor',
	};
	if (type !== 'String')
		return <TextEditor {...shared} style={{ width: `${Math.max(countColumns(value.value), 1)}ch` }} />;
	return (
		<BSONValueContainer type="String" className={quotedStyle} style={endOfText(value.value)}>
			<TextEditor
				{...shared}
				onChange={text => value.onChange(keepLineEnds(text))}
				multiline
				className={textAreaStyle}
				style={textAreaSize(value.value)}
			/>
		</BSONValueContainer>
	);
}
