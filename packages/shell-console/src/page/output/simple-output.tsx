import { css, useDarkMode } from '@gannet/gannet-components/page';
import { createHighlighter } from '@gannet/gannet-editor/page';
import { useMemo } from 'react';
import { inspect } from './inspect';
import { NearView } from './near-view';

export const lineHeight = 24;

/** For all editors of the console. */
export const editorStyle = css({
	'& .cm-content': { padding: 0 },
	'& .cm-line': { padding: '0 1px' },
});

const preStyle = css({
	margin: 0,
	font: 'inherit',
	color: 'inherit',
	whiteSpace: 'pre-wrap',
	overflowWrap: 'anywhere',
});

export const Preformatted = ({ children }: { children?: React.ReactNode }) => (
	<pre className={preStyle}>{children}</pre>
);

const codeStyle = css({ margin: 0, padding: '0 1px', font: 'inherit' });

/** So many are drawn at once: a result may have a hundred thousand. */
const linesInBlock = 200;

function splitIntoBlocks(code: string) {
	const lines = code.split('\n');
	const blocks: { from: number; to: number; height: number }[] = [];
	for (let from = 0, line = 0; line < lines.length; line += linesInBlock) {
		const block = lines.slice(line, line + linesInBlock);
		const to = from + block.join('\n').length;
		blocks.push({ from, to, height: block.length * lineHeight });
		from = to + 1;
	}
	return blocks;
}

interface CodeBlockProps {
	highlight: ReturnType<typeof createHighlighter>;
	from: number;
	to: number;
}

function CodeBlock({ highlight, from, to }: CodeBlockProps) {
	const theme = useDarkMode() ? 'dark' : 'light';
	return (
		<pre className={codeStyle}>
			{highlight(theme, from, to).map(({ text, className }, index) =>
				className ? (
					<span key={index} className={className}>
						{text}
					</span>
				) : (
					text
				),
			)}
		</pre>
	);
}

/**
 * Code in colours. It is text, and no editor, so that it can be selected together with what stands around it. Its lines don't
 * wrap, so its height is known before it is drawn.
 */
export function SyntaxHighlight({ code }: { code: string }) {
	const highlight = useMemo(() => createHighlighter(code), [code]);
	const blocks = useMemo(() => splitIntoBlocks(code), [code]);
	return blocks.map(({ height, ...place }) => (
		<NearView key={place.from} isExact height={height} read={() => code.slice(place.from, place.to)}>
			<CodeBlock highlight={highlight} {...place} />
		</NearView>
	));
}

interface SimpleTypeOutputProps {
	value: unknown;
	/** The value is a text that shows what is meant. */
	raw?: boolean;
}

export function SimpleTypeOutput({ value, raw = false }: SimpleTypeOutputProps) {
	const code = useMemo(() => (raw ? String(value) : inspect(value)), [raw, value]);
	return <SyntaxHighlight code={code} />;
}

export const ObjectOutput = ({ value }: { value: unknown }) => <SimpleTypeOutput value={value} />;
