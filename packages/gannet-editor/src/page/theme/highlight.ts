import { css, cx } from '@gannet/gannet-components/page';
import { highlightCode } from '@lezer/highlight';
import { expressionLanguage } from '../editor/languages';
import type { EditorTheme } from './colors';
import { highlightStyles } from './highlight-style';

interface CodePart {
	text: string;
	/** Of its colour; empty for blanks and the like. */
	className: string;
}

const rightToLeft = /[\p{Script=Hebrew}\p{Script=Arabic}\p{Script=Syriac}\p{Script=Thaana}]/u;
/** Keeps a text that runs from right to left from turning round what stands beside it. */
const isolatedStyle = css({ unicodeBidi: 'plaintext' });

/**
 * Gives an expression in coloured parts, as much of it as is asked for. For code that is only shown: the colours themselves
 * come into the page with the first editor.
 */
export function createHighlighter(code: string) {
	let tree: ReturnType<typeof expressionLanguage.parser.parse> | undefined;
	return (theme: EditorTheme, from = 0, to = code.length): CodePart[] => {
		tree ??= expressionLanguage.parser.parse(code);
		const parts: CodePart[] = [];
		highlightCode(
			code,
			tree,
			highlightStyles[theme],
			(text, className) =>
				parts.push({ text, className: rightToLeft.test(text) ? cx(className, isolatedStyle) : className }),
			() => parts.push({ text: '\n', className: '' }),
			from,
			to,
		);
		return parts;
	};
}
