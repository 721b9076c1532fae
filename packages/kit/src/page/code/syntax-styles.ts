/*
 * Holds the styles that colour the parts of code and shape the rows and cells of its table. Those
 * that depend on the theme are built once, at load, for light and dark, so that a component only
 * picks one by theme. The token rules match the class names that highlight.ts puts on its tokens.
 */
import { palette } from '../foundation/palette';
import type { Theme } from '../foundation/provider';
import { css } from '../foundation/style-instance';
import { fontWeightValues } from '../tokens/tokens';
import { codePalette } from './code-palette';

const { black, gray, yellow } = palette;

/**
 * For 'comment' and 'class.title' this gives
 * ".pal-highlight-comment,.pal-highlight-class.pal-highlight-title". Only the first dot of a name
 * is replaced, so a name can join two classes at most.
 */
const classes = (...names: string[]) =>
	names.map(name => `.pal-highlight-${name.replace('.', '.pal-highlight-')}`).join();

/** The rule for two classes outranks the one for one: "function" and "title" together have their own colour. */
const tokenColorRules = (theme: Theme) => {
	// Among rules for a single class the later one wins, so their order matters: a number inside
	// params gets colors[9], not colors[5].
	const colors = codePalette[theme];
	return css({
		[classes('title', 'class.title', 'doctag', 'formula')]: { color: colors[3] },
		[classes('comment')]: { color: colors[2], fontStyle: 'italic' },
		[classes(
			'variable',
			'deletion',
			'symbol',
			'bullet',
			'meta',
			'link',
			'attr',
			'attribute',
			'language',
			'template-variable',
			'built_in',
			'type',
			'params',
		)]: { color: colors[5] },
		[classes('meta-string')]: { color: colors[6] },
		[classes('string', 'addition')]: { color: colors[7] },
		[classes('string')]: { fontWeight: 600 },
		[classes('quote', 'section', 'name')]: { color: colors[8] },
		[classes('regexp', 'number', 'literal', 'function.title')]: { color: colors[9] },
		[classes(
			'keyword',
			'keyword.function',
			'keyword.class',
			'selector-tag',
			'selector-attr',
			'selector-pseudo',
			'selector-id',
			'selector-class',
		)]: { color: colors[10] },
		[classes('emphasis')]: { fontStyle: 'italic' },
		[classes('strong')]: { fontWeight: fontWeightValues.bold },
	});
};
export const tokenColors = { light: tokenColorRules('light'), dark: tokenColorRules('dark') };

const highlightedRow = (ground: string, border: string) => {
	// The cells carry the lines, since a table row shows no border of its own while cell borders
	// are separate. A highlighted row draws the line above itself and the row after it draws the
	// one below. Two highlighted rows in succession have none between them, and a highlighted last
	// row closes itself at the bottom.
	const line = `1px solid ${border}`;
	return css({
		background: ground,
		// The gradient runs on from one cell into the next.
		backgroundAttachment: 'fixed',
		'& > td, & + tr > td': { borderTop: line },
		'& + & > td': { borderTop: 'none' },
		'&:last-child > td': { borderBottom: line },
	});
};
export const highlightedRowStyles = {
	light: highlightedRow(yellow.light3, yellow.light2),
	dark: highlightedRow(`linear-gradient(90deg, ${gray.dark3}, ${black})`, gray.dark3),
};

export const cellStyle = css({
	verticalAlign: 'top',
	borderSpacing: 0,
	padding: '0 16px',
	// A Hebrew or Arabic text doesn't turn round what stands beside it.
	'& > span': { unicodeBidi: 'plaintext' },
});
/**
 * The numbers can't be selected, so a selection of the code is copied without them.
 */
export const numberCellStyle = css({ userSelect: 'none', textAlign: 'right', paddingLeft: 15, paddingRight: 0 });
export const numberColors = {
	light: { normal: css({ color: gray.dark1 }), highlighted: css({ color: yellow.dark2 }) },
	dark: { normal: css({ color: gray.light1 }), highlighted: css({ color: gray.light3 }) },
};
