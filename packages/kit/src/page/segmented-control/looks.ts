/*
 * Builds the class names of the segmented control once, at module load, keyed by theme or size so
 * that the components only look them up. Track, options and indicator share one number per size,
 * the track's padding, and must agree on it for the indicator to lie behind the right text. The
 * option looks hang on `data-pal-checked` and the button looks on `aria-selected`, both of which
 * the option component sets.
 */
import { transparentize } from 'polished';
import { palette } from '../foundation/palette';
import type { Theme } from '../foundation/provider';
import { css } from '../foundation/style-instance';
import {
	borderRadii,
	type ControlSize,
	colorTokens,
	focusRingShadows,
	fontWeightValues,
	motionDurations,
} from '../tokens/tokens';

const { black, gray, white } = palette;
/**
 * Shared by the indicator's slide and the change of text and line colours, so that they take the
 * same time.
 */
const transition = `${motionDurations.default}ms ease-in-out`;

/** From the back: the hovered option's ground, the frame's shadow, the selection's indicator, the texts. */
const layers = { frame: 1, indicator: 2, text: 3 };

/**
 * Plain numbers of pixels, because they are also reckoned with: in `sizedOption` below and in the
 * control's `calc()` for the indicator.
 */
export const trackPaddings: Record<ControlSize, number> = { xsmall: 0, small: 2, default: 3, large: 3 };

/**
 * `minmax(0, 1fr)` lets columns become narrower than their text, which keeps them equally wide;
 * the indicator's width is a plain share of the track and relies on that. `zIndex: 0` opens a
 * stacking context, so the layers count only inside the control. The frame lies over the options'
 * grounds and lets the pointer through.
 */
export const trackStyle = css({
	position: 'relative',
	zIndex: 0,
	boxSizing: 'border-box',
	display: 'grid',
	gridAutoFlow: 'column',
	gridAutoColumns: 'minmax(0, 1fr)',
	gap: 1,
	'&::after': {
		content: '""',
		position: 'absolute',
		inset: 0,
		zIndex: layers.frame,
		borderRadius: 'inherit',
		pointerEvents: 'none',
	},
});
/**
 * Only the block padding is set here; the inline padding comes from the margins of the options.
 */
const sizedTrack = (size: ControlSize, radius: number) =>
	css({ paddingBlock: trackPaddings[size], borderRadius: radius });
export const trackStyles: Record<ControlSize, string> = {
	xsmall: sizedTrack('xsmall', borderRadii[150]),
	small: sizedTrack('small', borderRadii[150]),
	default: sizedTrack('default', borderRadii[200]),
	large: sizedTrack('large', borderRadii[200]),
};
export const trackColors: Record<Theme, string> = {
	light: css({
		backgroundColor: gray.light3,
		'&::after': { boxShadow: `inset 0 1px 2px ${transparentize(0.7, black)}, 0 1px 1px ${gray.light2}` },
	}),
	dark: css({ backgroundColor: gray.dark4, '&::after': { boxShadow: `inset 0 0 0 1px ${gray.dark1}` } }),
};
export const labelColors: Record<Theme, string> = {
	light: css({ color: colorTokens.light.text.secondary.default }),
	dark: css({ color: colorTokens.dark.text.secondary.default }),
};

/** Grounds aren't drawn in high contrast, and there no outline is transparent. */
const mark = (backgroundColor: string) => ({ backgroundColor, outline: '2px solid transparent', outlineOffset: -2 });

/**
 * Stays at `left: 0` and is moved only by the transform that the control sets inline, which is
 * what the transition animates.
 */
const indicatorStyle = (backgroundColor: string) =>
	css({
		...mark(backgroundColor),
		position: 'absolute',
		left: 0,
		zIndex: layers.indicator,
		borderRadius: borderRadii[150],
		transition: `transform ${transition}`,
	});
export const indicatorStyles: Record<Theme, string> = {
	light: indicatorStyle(black),
	dark: indicatorStyle(gray.light2),
};
/** For a chosen option that the indicator doesn't stand behind. */
export const checkedLooks: Record<Theme, string> = { light: css(mark(black)), dark: css(mark(gray.light2)) };

/** An option, and the line between it and the one before. */
export const optionStyle = css({
	position: 'relative',
	borderRadius: borderRadii[150],
	transition: `background-color ${motionDurations.faster}ms ease-in-out`,
	'&::before': {
		content: '""',
		position: 'absolute',
		top: '50%',
		width: 1,
		transform: 'translateY(-50%)',
		transition: `background-color ${transition}`,
	},
});
/**
 * The line before an option disappears if the option is the first, is checked, or follows one that
 * is checked or has the focus.
 */
const hiddenLines = [
	'&:first-of-type',
	'&[data-pal-checked="true"]',
	'[data-pal-checked="true"] + &',
	':focus-within + &',
];
/**
 * The selectors are joined with commas into one list, each with its own `::before`. The hover
 * ground is left out for checked options and for those whose button is disabled.
 */
const optionLook = (line: string, hover: string) =>
	css({
		'&::before': { backgroundColor: line },
		[hiddenLines.map(selector => `${selector}::before`).join()]: { backgroundColor: 'transparent' },
		'&:hover:not([data-pal-checked="true"], :has(:disabled))': { backgroundColor: hover },
	});
export const optionLooks: Record<Theme, string> = {
	light: optionLook(gray.light1, white),
	dark: optionLook(gray.dark2, gray.dark3),
};
/** Each option has the track's padding around it, so that the indicator, which keeps to it too, lies behind its text. */
const sizedOption = (size: ControlSize, lineHeight: number) =>
	css({
		marginInline: trackPaddings[size],
		'&::before': { left: -1 - trackPaddings[size], height: lineHeight },
	});
/**
 * For `default` the margin is 3 and the line's `left` is -4: 3 back across the margin and 1 more
 * into the track's gap, which is 1 wide.
 */
export const optionSizes: Record<ControlSize, string> = {
	xsmall: sizedOption('xsmall', 12),
	small: sizedOption('small', 18),
	default: sizedOption('default', 18),
	large: sizedOption('large', 20),
};

export const boxStyle = css({ display: 'block', width: '100%', height: '100%', textDecoration: 'none' });

/**
 * Options set no z-index of their own, so this one counts in the track's stacking context and
 * lifts the text (3) over the indicator (2).
 */
export const buttonStyle = css({
	position: 'relative',
	zIndex: layers.text,
	boxSizing: 'border-box',
	width: '100%',
	height: '100%',
	margin: 0,
	padding: '3px 12px',
	border: 'none',
	borderRadius: borderRadii[150],
	backgroundColor: 'transparent',
	fontFamily: 'inherit',
	fontWeight: fontWeightValues.medium,
	cursor: 'pointer',
	transition: `color ${transition}`,
	'&:focus': { outline: 'none' },
	'&:disabled': { cursor: 'not-allowed' },
});
/**
 * Line height, button padding and track padding add up to the height for one line of text: 16 + 6
 * + 0 = 22, 20 + 6 + 4 = 30, 24 + 6 + 6 = 36 and 28 + 8 + 6 = 42.
 */
export const buttonSizes: Record<ControlSize, string> = {
	xsmall: css({
		fontSize: 12,
		lineHeight: '16px',
		fontWeight: fontWeightValues.bold,
		textTransform: 'uppercase',
	}),
	small: css({ fontSize: 13, lineHeight: '20px' }),
	default: css({ fontSize: 13, lineHeight: '24px' }),
	large: css({ fontSize: 16, lineHeight: '28px', paddingBlock: 4 }),
};
/**
 * Raises the font size alone; the line height of the `default` size stays, and with it the
 * control's height.
 */
export const largeTextStyle = css({ fontSize: 16 });

export const glyphStyle = css({ display: 'flex' });
/**
 * The states have equal specificity, so their order decides: selected beats hover, and disabled
 * beats both.
 */
const buttonLook = (theme: Theme, colors: Record<'rest' | 'hover' | 'selected' | 'disabled', string>) =>
	css({
		color: colors.rest,
		'&:hover': { color: colors.hover },
		'&[aria-selected="true"]': { color: colors.selected },
		'&:disabled': { color: colors.disabled },
		'&:focus-visible': { boxShadow: focusRingShadows[theme].default },
	});
export const buttonLooks: Record<Theme, string> = {
	light: buttonLook('light', { rest: gray.dark1, hover: gray.dark3, selected: white, disabled: gray.light1 }),
	dark: buttonLook('dark', { rest: gray.light1, hover: gray.light2, selected: black, disabled: gray.dark2 }),
};
/** Beside a text an idle glyph steps back. */
export const idleGlyphStyle = css({
	'button:not(:hover):not(:disabled):not([aria-selected="true"]) > * > &': { color: gray.base },
});

export const contentStyle = css({ display: 'flex', alignItems: 'center', justifyContent: 'center', gap: '0.5em' });
/**
 * Hiding the overflow also lets this flex item shrink below its text's width, without which the
 * ellipsis would not appear.
 */
export const textStyle = css({ overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' });
