import { css, palette, spacing, uniqueClassName } from '@gannet/kit/page';
import type { CSSProperties } from 'react';
import { actionColumnWidth, caretWidth, gutterMargin, lineHeight } from './row-layout';

const { blue, gray, red, yellow } = palette;

export const lineNumberClassName = uniqueClassName('line-number');
export const gutterClassName = uniqueClassName('gutter');
/** On what shows only while the row is in use. */
export const rowToolClassName = uniqueClassName('row-tool');

/** The last one: while its menu is open. */
const isInUse = ':is(:hover, :focus-within, :has([aria-haspopup][aria-expanded=true]))';

const row = {
	counterIncrement: 'line-number',
	'&:focus': { outline: 'none' },
	'&:focus-visible': { outline: `2px solid ${blue.light1}`, outlineOffset: -2 },
	display: 'flex',
	marginTop: 1,
	padding: '0 2px',
	[`&:not(${isInUse}) .${rowToolClassName}, &${isInUse} .${lineNumberClassName}`]: { display: 'none' },
};

/**
 * Of a long document that is edited the browser lays out only what is on the screen, and what is in use: its menus and
 * frames may lie over others.
 */
export const editedBlockStyle = css({ display: 'flow-root', [`&:not(${isInUse})`]: { contentVisibility: 'auto' } });

interface RowColors {
	ground?: string;
	hovered: string;
	gutter?: string;
	number?: string;
}

const rowStyle = ({ ground, hovered, gutter, number }: RowColors) =>
	css(row, {
		backgroundColor: ground,
		'&:hover': { backgroundColor: hovered },
		[`.${gutterClassName}`]: { backgroundColor: gutter, color: number },
	});

const key = { flex: 'none', maxWidth: '60%', fontWeight: 'bold' } as const;
const darkKeyStyle = css(key, { color: gray.light2 });

/** Classes are put together once: there are hundreds of rows on a page. */
export const looks = {
	light: {
		plain: rowStyle({ hovered: gray.light2 }),
		removed: rowStyle({ ground: red.light3, hovered: red.light2, gutter: red.base, number: red.light3 }),
		invalid: rowStyle({ ground: yellow.light3, hovered: yellow.light2, gutter: yellow.base, number: yellow.dark2 }),
		key: css(key),
		internalKey: css(key, { color: gray.base }),
	},
	dark: {
		plain: rowStyle({ hovered: gray.dark4 }),
		removed: rowStyle({ ground: red.dark3, hovered: red.dark2, gutter: red.light3, number: red.base }),
		invalid: rowStyle({ ground: yellow.dark3, hovered: yellow.dark2, gutter: yellow.dark2, number: yellow.base }),
		key: darkKeyStyle,
		internalKey: darkKeyStyle,
	},
};

export const actionColumnStyle = css({
	flex: 'none',
	display: 'flex',
	justifyContent: 'flex-end',
	width: actionColumnWidth,
});
export const gutterStyle = css({
	flex: 'none',
	minWidth: lineHeight,
	marginLeft: gutterMargin,
	color: gray.base,
});
export const lineNumberStyle = css({
	textAlign: 'end',
	userSelect: 'none',
	'&::before': { content: 'counter(line-number)' },
});
export const indentationStyle = css({ flex: 'none' });
export const caretCellStyle = css({ flex: 'none', width: caretWidth });
export const caretStyle = css({
	display: 'flex',
	alignItems: 'center',
	height: lineHeight,
	margin: 0,
	padding: 0,
	border: 'none',
	background: 'none',
	color: 'inherit',
	cursor: 'pointer',
});
export const keyTextStyle = css({
	maxWidth: '100%',
	overflow: 'hidden',
	textOverflow: 'ellipsis',
	whiteSpace: 'pre',
});
export const separatorStyle = css({ flex: 'none', userSelect: 'none' });
export const valueStyle = css({ flex: 1, minWidth: 0 });
export const hintStyle = css({ color: gray.base, fontStyle: 'italic' });
export const typeStyle = css({ flex: 'none', marginLeft: spacing[100] });

/** Wide enough for the longest line number, so that all rows begin in one line. */
export function gutterWidth(lineNumberSize: number): CSSProperties | undefined {
	const digits = String(lineNumberSize).length;
	return digits > 2 ? { minWidth: `${digits}.5ch` } : undefined;
}
