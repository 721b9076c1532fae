/*
 * Holds the styles of the search field: a box laid out as a grid of glyph, input and button, with
 * one variant per size and a pair of looks per theme. The input itself has neither border nor
 * ground and inherits colour and font size, so a change to the box reaches the text too. The box
 * also draws the hover and focus rings for the input inside it.
 */
import { palette } from '../foundation/palette';
import type { Theme } from '../foundation/provider';
import { css } from '../foundation/style-instance';
import {
	type ControlSize,
	focusRingShadows,
	fontFamilies,
	fontWeightValues,
	hoverRingShadows,
	motionDurations,
	textScales,
} from '../tokens/tokens';

const { black, gray, white } = palette;

export const formStyle = css({ '&:focus': { outline: 'none' } });

/**
 * The box can take the focus itself before it passes it on, hence no outline.
 */
export const boxStyle = css({
	boxSizing: 'border-box',
	display: 'grid',
	gridTemplateRows: '100%',
	placeItems: 'center',
	border: '1px solid',
	borderRadius: 6,
	transition: ['border-color', 'box-shadow'].map(name => `${name} ${motionDurations.default}ms ease-in-out`).join(),
	'&:focus': { outline: 'none' },
});
/**
 * The outer columns are fixed and the input gets the rest. The last column stays reserved without
 * a button, so the text doesn't move when one appears.
 */
const boxSize = (height: number, glyphColumn: number, buttonColumn: number, text: object) =>
	css({ height, gridTemplateColumns: `${glyphColumn}px 1fr ${buttonColumn}px`, ...text });
export const boxSizes: Record<ControlSize, string> = {
	xsmall: boxSize(22, 28, 36, textScales.body1),
	small: boxSize(28, 32, 36, textScales.body1),
	default: boxSize(36, 36, 36, textScales.body1),
	large: boxSize(48, 36, 44, textScales.large),
};

/**
 * `text` and `background` are used twice: for the box, and to paint over the browser's autofill
 * colours.
 */
interface Colors {
	text: string;
	background: string;
	border: string;
	glyph: string;
	placeholder: string;
}

/**
 * Only a direct child counts as the glyph, so the icon within the clear button keeps its own
 * colour.
 */
const colorsStyle = ({ text, background, border, glyph, placeholder }: Colors) => ({
	color: text,
	backgroundColor: background,
	borderColor: border,
	'& > svg': { color: glyph },
	'input::placeholder': { color: placeholder, fontWeight: fontWeightValues.regular },
	// The browser's own colours for what it has filled in; a shadow covers its ground.
	'input:autofill': { WebkitTextFillColor: text, boxShadow: `0 0 0 100px ${background} inset` },
});
/**
 * Hover is ruled out while the focus is inside, which leaves the focus ring alone. The border then
 * takes the colour of the ground and disappears beside the ring.
 */
const look = (theme: Theme, enabled: Colors, disabled: Colors) => ({
	enabled: css({
		...colorsStyle(enabled),
		'&:hover:not(:focus-within), &:active:not(:focus-within)': { boxShadow: hoverRingShadows[theme].gray },
		'&:has(input:focus)': { boxShadow: focusRingShadows[theme].input, borderColor: enabled.background },
	}),
	disabled: css({ ...colorsStyle(disabled), cursor: 'not-allowed' }),
});
export const boxLooks = {
	light: look(
		'light',
		{ text: black, background: white, border: gray.base, glyph: gray.dark1, placeholder: gray.base },
		{ text: gray.base, background: gray.light2, border: gray.light1, glyph: gray.base, placeholder: gray.base },
	),
	dark: look(
		'dark',
		{
			text: gray.light2,
			background: gray.dark4,
			border: gray.base,
			glyph: gray.light1,
			placeholder: gray.dark1,
		},
		{
			text: gray.dark2,
			background: gray.dark3,
			border: gray.dark2,
			glyph: gray.dark1,
			placeholder: gray.dark1,
		},
	),
};

/**
 * The glyph is centred together with its margin, so a margin moves it by half: 8 px shift it 4 px
 * to the right.
 */
export const glyphMargins: Record<ControlSize, string> = {
	xsmall: css({ marginLeft: 2 }),
	small: css({ marginLeft: 0 }),
	default: css({ marginLeft: 8 }),
	large: css({ marginLeft: 8 }),
};

/**
 * The browser's own cancel button is hidden because the field brings its own.
 */
export const inputStyle = css({
	width: '100%',
	height: '1.5em',
	margin: 0,
	padding: 0,
	border: 'none',
	outline: 'none',
	color: 'inherit',
	backgroundColor: 'inherit',
	fontFamily: fontFamilies.default,
	fontWeight: fontWeightValues.regular,
	fontSize: 'inherit',
	lineHeight: 'inherit',
	appearance: 'none',
	'&[aria-disabled="true"]': { cursor: 'not-allowed' },
	'&::-webkit-search-decoration, &::-webkit-search-cancel-button': { appearance: 'none' },
});

/**
 * For `xsmall`, whose box is 22 px high as well.
 */
export const smallButtonStyle = css({ width: 22, height: 22 });
