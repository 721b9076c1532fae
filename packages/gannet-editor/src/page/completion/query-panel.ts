import { css, fontFamilies, spacing } from '@gannet/gannet-components/page';
import { toJSString } from '@gannet/veltodb-query-parser';
import type { EditorTheme } from '../theme/colors';
import { createHighlighter } from '../theme/highlight';

const nameStyle = css({ fontFamily: fontFamilies.default, fontWeight: 'bold', textTransform: 'capitalize' });
const textStyle = css({
	fontFamily: fontFamilies.code,
	margin: `2px 2px 2px ${spacing[100]}px`,
	padding: 0,
	whiteSpace: 'pre-wrap',
});

function createElement<Name extends keyof HTMLElementTagNameMap>(
	name: Name,
	className: string,
	...children: (string | Node)[]
): HTMLElementTagNameMap[Name] {
	const element = document.createElement(name);
	element.className = className;
	element.append(...children);
	return element;
}

/** A query by its options' names, such as "filter" and "sort". */
export interface ShownQuery {
	queryProperties: Record<string, unknown>;
	/** Some of them as they were typed. */
	texts?: Readonly<Record<string, string>>;
}

/** Shows a saved query, each of its options in a block of its own. */
export function createQueryPanel({ queryProperties, texts }: ShownQuery, theme: EditorTheme): HTMLElement {
	const blocks = Object.entries(queryProperties).map(([name, value]) =>
		createElement(
			'div',
			'',
			createElement('label', nameStyle, name),
			createElement('pre', textStyle, ...highlight(texts?.[name] ?? toJSString(value) ?? '', theme)),
		),
	);
	return createElement('div', '', ...blocks);
}

const highlight = (text: string, theme: EditorTheme): (string | Node)[] =>
	createHighlighter(text)(theme).map(({ text, className }) =>
		className ? createElement('span', className, text) : text,
	);
