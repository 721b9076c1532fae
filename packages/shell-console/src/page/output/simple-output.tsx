import { css } from '@gannet/gannet-components/page';
import { CodemirrorInlineEditor } from '@gannet/gannet-editor/page';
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

/** Code in colours. Its lines don't wrap, so its height is known before it is drawn. */
export const SyntaxHighlight = ({ code }: { code: string }) => (
	<NearView isExact height={code.split('\n').length * lineHeight}>
		<CodemirrorInlineEditor
			aria-label="Output"
			readOnly
			initialText={code}
			maxLines={Number.POSITIVE_INFINITY}
			lineHeight={lineHeight}
			className={editorStyle}
		/>
	</NearView>
);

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
