/*
 * Builds the class names that draw a combobox's box, chip area, chips and input. The measures that
 * depend on size come mainly from one table, and chipHeight derives from it the height that the
 * input and a row of chips share, so the box stays equally tall with or without chips. Styles that
 * vary by size or theme alone are built once on load and looked up in records, while boxPadding
 * and chipArea take a further argument and build theirs on each call.
 */
import { transparentize } from 'polished';
import { chipTextClassName } from '../chip/looks';
import type { FormFieldState } from '../form-field/form-field-context';
import { palette } from '../foundation/palette';
import type { Theme } from '../foundation/provider';
import { css } from '../foundation/style-instance';
import {
	type ControlSize,
	colorTokens,
	focusRingShadows,
	fontFamilies,
	motionDurations,
	textScales,
} from '../tokens/tokens';
import type { ComboboxOverflow } from './combobox-context';

const { black, gray } = palette;

/**
 * All numbers are pixels. Line height, chipPadding twice, paddingBlock twice and the two 1px
 * borders add up to the height of a box with one row: 22, 28, 36 and 48 from xsmall to large.
 * Changing one of them alone changes that height.
 */
interface Dimensions {
	fontSize: number;
	lineHeight: number;
	chipPadding: number;
	paddingBlock: number;
	paddingLeft: number;
	paddingLeftWithChips: number;
	paddingRight: number;
}

const dimensions: Record<ControlSize, Dimensions> = {
	xsmall: {
		fontSize: 13,
		lineHeight: 16,
		chipPadding: 1,
		paddingBlock: 1,
		paddingLeft: 8,
		paddingLeftWithChips: 1,
		paddingRight: 4,
	},
	small: {
		fontSize: 13,
		lineHeight: 20,
		chipPadding: 0,
		paddingBlock: 3,
		paddingLeft: 8,
		paddingLeftWithChips: 4,
		paddingRight: 4,
	},
	default: {
		fontSize: 13,
		lineHeight: 20,
		chipPadding: 2,
		paddingBlock: 5,
		paddingLeft: 12,
		paddingLeftWithChips: 6,
		paddingRight: 8,
	},
	large: {
		fontSize: 16,
		lineHeight: 28,
		chipPadding: 4,
		paddingBlock: 5,
		paddingLeft: 12,
		paddingLeftWithChips: 12,
		paddingRight: 8,
	},
};

/**
 * The line height needs its unit: a bare 20 would be read as a multiple of the font size, 260px at
 * 13px.
 */
export const textSize = (size: ControlSize) => {
	const { fontSize, lineHeight } = dimensions[size];
	return { fontSize, lineHeight: `${lineHeight}px` };
};
/**
 * Gives 18, 20, 24 and 36 from xsmall to large.
 */
const chipHeight = (size: ControlSize) => dimensions[size].lineHeight + 2 * dimensions[size].chipPadding;

const eachSize = (style: (size: ControlSize) => string): Record<ControlSize, string> => ({
	xsmall: style('xsmall'),
	small: style('small'),
	default: style('default'),
	large: style('large'),
});

export const rootStyle = css({ width: '100%', fontFamily: fontFamilies.default });
/**
 * For the default size this is 13 + 2 * 6 + 16 + 2 = 43 pixels.
 */
export const rootSizes = eachSize(size => {
	const { fontSize, paddingLeftWithChips } = dimensions[size];
	return css({ minWidth: fontSize + 2 * paddingLeftWithChips + 16 + 2 });
});

export const largeTextStyle = css(textScales.large);

/**
 * The strip lies wholly below the box, whose hidden overflow clips it, so only the part of its
 * shadow that reaches upwards is seen.
 */
const overflowHeight = 20;
export const boxStyle = css({
	position: 'relative',
	display: 'flex',
	alignItems: 'center',
	gap: 8,
	boxSizing: 'border-box',
	width: '100%',
	overflow: 'hidden',
	border: '1px solid',
	borderRadius: 6,
	cursor: 'text',
	transition: ['background-color', 'box-shadow', 'border-color']
		.map(name => `${name} ${motionDurations.default}ms ease-in-out`)
		.join(),
	// Its shadow shows along the bottom edge while there are more chips below.
	'&::after': {
		content: '""',
		position: 'absolute',
		top: '100%',
		left: 0,
		right: 0,
		margin: '0 auto',
		height: overflowHeight,
		borderRadius: '20%',
		pointerEvents: 'none',
		transition: `box-shadow ${motionDurations.default}ms linear`,
	},
});
/**
 * With chips the left padding shrinks: the default size gets 6px instead of 12px.
 */
export const boxPadding = (size: ControlSize, hasChips: boolean) => {
	const { paddingBlock, paddingLeft, paddingLeftWithChips, paddingRight } = dimensions[size];
	return css({
		padding: `${paddingBlock}px ${paddingRight}px ${paddingBlock}px ${hasChips ? paddingLeftWithChips : paddingLeft}px`,
	});
};
/**
 * transparentize takes its amount off the alpha, so 0.5 turns the opaque black of the dark theme
 * half transparent.
 */
const overflowShadows = {
	light: css({ '&::after': { boxShadow: `0px 0px 7px 5px ${transparentize(0.85, black)}` } }),
	dark: css({ '&::after': { width: '95%', boxShadow: `0px -7px 12px 5px ${transparentize(0.5, '#000000')}` } }),
};
const borders = { none: 'primary', error: 'error', valid: 'success' } as const;

const boxLook = (theme: Theme) => {
	const { background, border, text } = colorTokens[theme];
	const stateStyle = (state: FormFieldState) => css({ borderColor: border[borders[state]].default });
	return {
		enabled: css({
			color: text.primary.default,
			backgroundColor: theme === 'light' ? background.primary.default : gray.dark4,
		}),
		states: { none: stateStyle('none'), error: stateStyle('error'), valid: stateStyle('valid') },
		focused: css({ '&:has(input:focus)': { borderColor: 'transparent', boxShadow: focusRingShadows[theme].input } }),
		disabled: css({
			cursor: 'not-allowed',
			color: text.disabled.default,
			backgroundColor: background.disabled.default,
			borderColor: border.disabled.default,
		}),
		overflows: overflowShadows[theme],
		caret: css({ flexShrink: 0, color: colorTokens[theme].icon.primary.default }),
		disabledCaret: css({ flexShrink: 0, color: colorTokens[theme].icon.disabled.default }),
		input: css({ '&::placeholder': { color: text.placeholder.default } }),
	};
};
export const looks = { light: boxLook('light'), dark: boxLook('dark') };

export const endStyles = eachSize(size =>
	css({ flexShrink: 0, display: 'flex', alignItems: 'center', gap: size === 'xsmall' ? 4 : 8 }),
);
/** The button takes no more room than a glyph. */
export const clearButtonStyle = css({ margin: -6 });

/**
 * Without minWidth 0 a flex item refuses to get narrower than its content, and a long row of chips
 * would push the caret out of the box.
 */
const chipAreaStyle = css({ position: 'relative', flexGrow: 1, display: 'flex', minWidth: 0, boxSizing: 'border-box' });
export const chipArea = (size: ControlSize, overflow: ComboboxOverflow) => {
	// With expand-y the area grows to three rows and the two 4px gaps between them, 3 * 24 + 8 =
	// 80px at the default size, then scrolls. Any other overflow keeps a single row that scrolls
	// sideways without a scrollbar.
	const height = chipHeight(size);
	const style =
		overflow === 'expand-y'
			? css({ flexWrap: 'wrap', gap: 4, minHeight: height, maxHeight: 3 * height + 8, overflowY: 'auto' })
			: css({
					height,
					lineHeight: 1,
					whiteSpace: 'nowrap',
					overflowX: 'scroll',
					scrollBehavior: 'smooth',
					scrollbarWidth: 'none',
				});
	return [chipAreaStyle, style];
};
/** Chips lie in the area as if nothing were around them. */
export const chipListStyle = css({ display: 'contents' });
/**
 * The padding goes on the text inside the chip, which brings line height and padding to
 * chipHeight.
 */
export const chipStyles = eachSize(size => {
	const { chipPadding } = dimensions[size];
	return css({
		flexShrink: 0,
		...textSize(size),
		[`.${chipTextClassName}`]: { paddingBlock: chipPadding, ...(size === 'large' && { paddingInlineEnd: 10 }) },
	});
});
/**
 * Neighbours are 2 + 2 = 4px apart, as with the gap of the wrapping area, and the outer edges stay
 * flush.
 */
export const scrolledChipStyle = css({
	marginInline: 2,
	'&:first-of-type': { marginLeft: 0 },
	'&:last-of-type': { marginRight: 0 },
});

/**
 * Colour, background and cursor are inherited, so the enabled and disabled looks of the box reach
 * the input too.
 */
export const inputStyle = css({
	boxSizing: 'content-box',
	width: '100%',
	maxWidth: '100%',
	margin: 0,
	padding: 0,
	border: 'none',
	color: 'inherit',
	backgroundColor: 'inherit',
	cursor: 'inherit',
	fontFamily: fontFamilies.default,
	textOverflow: 'ellipsis',
	verticalAlign: 'top',
	'&:focus': { outline: 'none' },
});
export const inputSizes = eachSize(size =>
	css({ ...textSize(size), height: chipHeight(size), minWidth: dimensions[size].fontSize }),
);
/**
 * With border-box the 4px count within the full width instead of adding to it.
 */
export const inputAfterChipsStyle = css({ boxSizing: 'border-box', paddingLeft: 4 });
export const animatedInputStyle = css({ transition: `width ${motionDurations.faster}ms ease-in-out` });
/**
 * Reckons one font size for each UTF-16 unit: five letters at the default size give 65. An empty
 * text gives 0, which leaves the minWidth of inputSizes as the floor.
 */
export const widthOfText = (text: string, size: ControlSize) => text.length * dimensions[size].fontSize;
