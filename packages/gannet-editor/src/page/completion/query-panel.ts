import { css, fontFamilies, spacing } from '@gannet/gannet-components/page';
import { toJSString } from '@gannet/veltodb-query-parser';
import { highlightCode } from '@lezer/highlight';
import { expressionLanguage } from '../editor/languages';
import type { EditorTheme } from '../theme/colors';
import { highlightStyles } from '../theme/highlight-style';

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

/** Shows a saved query, each of its options in a block of its own. */
export function createQueryPanel(queryProperties: Record<string, unknown>, theme: EditorTheme): HTMLElement {
	const blocks = Object.entries(queryProperties).map(([name, value]) =>
		createElement(
			'div',
			'',
			createElement('label', nameStyle, name),
			createElement('pre', textStyle, ...highlight(toJSString(value) ?? '', theme)),
		),
	);
	return createElement('div', '', ...blocks);
}

/** The editor has brought the styles of both themes into the page. */
function highlight(text: string, theme: EditorTheme): (string | Node)[] {
	const parts: (string | Node)[] = [];
	highlightCode(
		text,
		expressionLanguage.parser.parse(text),
		highlightStyles[theme],
		(part, classes) => parts.push(classes ? createElement('span', classes, part) : part),
		() => parts.push('\n'),
	);
	return parts;
}
