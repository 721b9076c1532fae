/*
 * Builds the class names and sizes that the select's button, list and texts wear. What depends on
 * the theme is made once for light and once for dark while the module loads, and is picked as
 * `looks[theme]`; what depends on the size is looked up by size. Drawing then just joins ready
 * class names with `cx`, where a later class wins if two set the same property.
 */
import type { CSSObject } from '@emotion/css/create-instance';
import { transparentize } from 'polished';
import { buttonContentClassName } from '../button/button';
import type { FormFieldState } from '../form-field/form-field-context';
import { palette } from '../foundation/palette';
import type { Theme } from '../foundation/provider';
import { css } from '../foundation/style-instance';
import {
	breakpoints,
	type ControlSize,
	colorTokens,
	focusRingShadows,
	fontFamilies,
	fontWeightValues,
	hoverRingShadows,
	textScales,
} from '../tokens/tokens';

const { black, blue, gray, white } = palette;

/**
 * Two media queries joined by a comma, which means "or": a narrow screen without hover whose
 * pointer is either coarse or missing.
 */
const touchScreen = ['coarse', 'none']
	.map(pointer => `only screen and (max-width: ${breakpoints.Tablet}px) and (hover: none) and (pointer: ${pointer})`)
	.join(', ');
/**
 * Returns a nested rule to spread into a style. A media query adds no weight in the cascade, so it
 * has to follow the plain declarations it overrides, like the font size in `listStyle`.
 */
const onTouchScreen = (style: CSSObject): CSSObject => ({ [`@media ${touchScreen}`]: style });

export const rootStyle = css({ display: 'flex', flexDirection: 'column' });
export const textsStyle = css({ display: 'flex', flexDirection: 'column', marginBottom: 4 });
export const labelStyle = css({ pointerEvents: 'none', ...onTouchScreen({ fontSize: 16, lineHeight: '19px' }) });
export const descriptionStyle = css(onTouchScreen({ fontSize: 16, lineHeight: '22px' }));

const paddings: Record<ControlSize, string> = {
	xsmall: '0 4px 0 8px',
	small: '0 4px 0 8px',
	default: '0 8px 0 12px',
	large: '0 8px 0 12px',
};

/**
 * `minmax(0, 1fr)` lets the text column shrink below the width of its text. Without it a long
 * choice would push the 16px caret column out instead of ending in an ellipsis.
 */
const buttonStyle = (size: ControlSize) =>
	css({
		width: '100%',
		fontWeight: fontWeightValues.regular,
		...(size === 'xsmall' && { ...textScales.body1, textTransform: 'none', letterSpacing: 'normal' }),
		[`.${buttonContentClassName}`]: {
			gridTemplateColumns: 'minmax(0, 1fr) 16px',
			justifyContent: 'stretch',
			padding: paddings[size],
		},
		...onTouchScreen({ height: 36, fontSize: 16 }),
	});
export const buttonStyles: Record<ControlSize, string> = {
	xsmall: buttonStyle('xsmall'),
	small: buttonStyle('small'),
	default: buttonStyle('default'),
	large: buttonStyle('large'),
};

export const buttonTextStyle = css({
	overflow: 'hidden',
	textAlign: 'left',
	textOverflow: 'ellipsis',
	whiteSpace: 'pre',
});

const pressed = '&:hover, &:active';

/**
 * A falsy part spreads nothing, so what has no value here is left to the button's own style: light
 * with `none` sets just the background and the focus look. The focus rule stands after the hover
 * rule with equal weight, so a focused button under the mouse shows the focus ring.
 */
function stateStyle(theme: Theme, state: FormFieldState) {
	const { border } = colorTokens[theme];
	const isDark = theme === 'dark';
	const background = isDark ? gray.dark4 : white;
	const { rest, hover, ring } = {
		none: { rest: isDark ? gray.base : undefined, hover: undefined, ring: undefined },
		error: { rest: border.error.default, hover: border.error.hover, ring: hoverRingShadows[theme].red },
		valid: { rest: border.success.default, hover: border.success.hover, ring: hoverRingShadows[theme].green },
	}[state];
	return css({
		backgroundColor: background,
		...(isDark && { color: gray.light2 }),
		...(rest && { borderColor: rest }),
		[pressed]: {
			...(isDark && { backgroundColor: background, color: gray.light2 }),
			...(hover && { borderColor: hover, boxShadow: ring }),
		},
		'&:focus-visible': {
			borderColor: 'transparent',
			boxShadow: focusRingShadows[theme].input,
			...(isDark && { backgroundColor: background, color: gray.light2 }),
		},
	});
}

/**
 * The colours are repeated for hover and press, or the button's own looks for these could show on
 * a disabled button.
 */
const disabledStyle = (theme: Theme) => {
	const { background, border, text } = colorTokens[theme];
	const colors = {
		backgroundColor: background.disabled.default,
		borderColor: border.disabled.default,
		color: text.disabled.default,
		boxShadow: 'none',
	};
	return css({ ...colors, cursor: 'not-allowed', [pressed]: colors, '&:active': { pointerEvents: 'none' } });
};

/**
 * The dark placeholder brightens with the button around it: `&` is the placeholder itself, and the
 * button before it is its ancestor.
 */
const placeholderStyles = {
	light: css({ color: gray.dark1 }),
	dark: css({
		color: gray.base,
		'button:hover &, button:active &, button:focus-visible &': { color: gray.light1 },
	}),
};

const themeStyles = (theme: Theme) => ({
	states: { none: stateStyle(theme, 'none'), error: stateStyle(theme, 'error'), valid: stateStyle(theme, 'valid') },
	disabled: disabledStyle(theme),
	placeholder: placeholderStyles[theme],
	glyph: css({ color: theme === 'dark' ? gray.light1 : gray.dark1 }),
	disabledGlyph: css({ color: colorTokens[theme].icon.disabled.default }),
	list: css({
		color: colorTokens[theme].text.primary.default,
		backgroundColor: theme === 'dark' ? black : white,
		borderColor: theme === 'dark' ? gray.dark2 : gray.light2,
		boxShadow: `0 4px 7px 0 ${theme === 'dark' ? transparentize(0.85, '#000000') : transparentize(0.75, black)}`,
	}),
	groupLabel: css({ color: theme === 'dark' ? gray.base : gray.dark1 }),
	checkMark: css({ color: theme === 'dark' ? blue.light1 : blue.base }),
	disabledCheckMark: css({ color: gray.base }),
});
export const looks = { light: themeStyles('light'), dark: themeStyles('dark') };

/**
 * The relative position makes the list the reference for `offsetTop` of its rows, on which the
 * select relies when it scrolls to the choice.
 */
export const listStyle = css({
	boxSizing: 'border-box',
	position: 'relative',
	margin: 0,
	padding: '8px 0',
	border: '1px solid',
	borderRadius: 12,
	overflowY: 'auto',
	listStyle: 'none',
	fontFamily: fontFamilies.default,
	...textScales.body1,
	'&:focus': { outline: 'none' },
	...onTouchScreen({ fontSize: 16 }),
});
/** Rows out of sight cost nothing until they are scrolled to. The list's width mustn't depend on them. */
export const lazyRowsStyle = css({
	'[role="option"]': { contentVisibility: 'auto', containIntrinsicHeight: 'auto 16px' },
});
/**
 * In pixels. In CSS a minimum beats a maximum: a large list stays 48 high even if the room is just
 * 30.
 */
export const listMinHeights: Record<ControlSize, number> = { xsmall: 22, small: 28, default: 36, large: 48 };

export const groupStyle = css({ padding: '8px 0' });
export const groupLabelStyle = css({
	padding: '0 12px 2px',
	fontSize: 12,
	lineHeight: '16px',
	fontWeight: fontWeightValues.bold,
	letterSpacing: 0.4,
	textTransform: 'uppercase',
	overflowWrap: 'anywhere',
});
export const groupListStyle = css({ margin: 0, padding: 0, listStyle: 'none' });
export const selectedTextStyle = css({ fontWeight: fontWeightValues.bold });
