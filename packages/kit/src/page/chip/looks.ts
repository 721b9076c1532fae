/*
 * Holds the colours and styles of the chip, its text part and its dismiss button. Fixed rules are
 * made once at load, while the look functions build those that depend on theme, variant and
 * disabled flag. They read one table for enabled chips and another for disabled ones, in which the
 * variant plays no part. Class names link the parts: the sizes reach into the text part, and that
 * reaches into the inline definition.
 */
import { palette } from '../foundation/palette';
import type { Theme } from '../foundation/provider';
import { css } from '../foundation/style-instance';
import { uniqueClassName } from '../foundation/unique-class-name';
import { colorTokens, fontFamilies, motionDurations } from '../tokens/tokens';
import { inlineDefinitionClassName } from './inline-definition';

const { black, blue, gray, green, purple, red, yellow } = palette;

export type ChipVariant = 'gray' | 'blue' | 'green' | 'purple' | 'red' | 'yellow';

/** The part that holds glyph and label, for rules of components that use chips. */
export const chipTextClassName = uniqueClassName('chip-text');

/**
 * `text` and `background` go to the whole chip, `icon` to the glyph beside the label, and the
 * `button` entries to the dismiss button. `focusBackground` serves both the text part and the
 * button.
 */
interface Colors {
	text: string;
	background: string;
	focusBackground: string;
	icon: string;
	button: string;
	buttonHover: string;
	buttonHoverBackground: string;
}

/**
 * The first tuple colours the chip, the second its button. The entries are all strings, so the
 * type check catches a missing one but not two that are swapped.
 */
const colors = (
	[text, background, focusBackground, icon]: [string, string, string, string],
	[button, buttonHover, buttonHoverBackground]: [string, string, string],
): Colors => ({ text, background, focusBackground, icon, button, buttonHover, buttonHoverBackground });

/**
 * The `Record` types demand an entry for each variant in both themes, so a new variant does not
 * compile until it has colours here.
 */
const variants: Record<Theme, Record<ChipVariant, Colors>> = {
	light: {
		blue: colors([blue.dark3, blue.light3, '#89D2FF', blue.dark2], [blue.dark3, blue.dark3, blue.light2]),
		red: colors([red.dark3, red.light3, '#FF9789', red.dark2], [red.dark3, red.dark3, red.light2]),
		gray: colors([black, gray.light2, '#A0A9A8', gray.dark1], [gray.dark2, black, gray.light1]),
		green: colors([green.dark3, green.light3, green.light1, green.dark2], [green.dark3, green.dark3, green.light2]),
		purple: colors([purple.dark3, purple.light3, '#E19AFF', purple.dark2], [purple.dark3, purple.dark3, purple.light2]),
		yellow: colors([yellow.dark3, yellow.light3, '#FFD664', yellow.dark2], [yellow.dark3, yellow.dark3, yellow.light2]),
	},
	dark: {
		blue: colors([blue.light2, blue.dark3, blue.dark1, blue.light2], [blue.light2, blue.light3, blue.dark2]),
		red: colors([red.light2, red.dark3, '#BB1A1A', red.light2], [red.light2, red.light3, red.dark2]),
		gray: colors([gray.light2, gray.dark2, gray.base, gray.light1], [gray.light1, gray.light3, gray.dark1]),
		green: colors([green.light2, green.dark3, green.dark1, green.light2], [green.light2, green.light3, green.dark2]),
		purple: colors(
			[purple.light2, purple.dark3, '#892CCA', purple.light2],
			[purple.light2, purple.light3, purple.dark2],
		),
		yellow: colors(
			[yellow.light2, yellow.dark3, '#C27823', yellow.light2],
			[yellow.light2, yellow.light3, yellow.dark2],
		),
	},
};

const disabledColors = {
	light: {
		text: colorTokens.light.text.disabled.default,
		background: gray.light3,
		focusBackground: gray.light1,
		icon: gray.base,
		button: gray.light1,
	},
	dark: {
		text: gray.dark2,
		background: gray.dark4,
		focusBackground: gray.dark1,
		icon: gray.dark1,
		button: gray.dark2,
	},
};

const backgroundTransition = `background-color ${motionDurations.faster}ms ease-in-out`;

/**
 * `pre` keeps the label from wrapping, and the hidden overflow clips the backgrounds of the inner
 * parts to the rounded corners.
 */
export const chipStyle = css({
	display: 'inline-flex',
	alignItems: 'center',
	boxSizing: 'border-box',
	overflow: 'hidden',
	whiteSpace: 'pre',
	borderRadius: 4,
	fontFamily: fontFamilies.default,
	transition: backgroundTransition,
});
/**
 * The keys are the font sizes `Chip` looks up. One line of text is 18px high at size 13, and 20 +
 * 2 + 2 = 24px at size 16, padding included.
 */
export const chipSizes = {
	13: css({ fontSize: 13, lineHeight: '18px', [`.${chipTextClassName}`]: { paddingBlock: 0 } }),
	16: css({ fontSize: 16, lineHeight: '20px', [`.${chipTextClassName}`]: { paddingBlock: 2 } }),
};
export const chipLook = (theme: Theme, variant: ChipVariant, disabled: boolean) => {
	const { text, background } = disabled ? disabledColors[theme] : variants[theme][variant];
	return css({
		color: text,
		backgroundColor: background,
		...(disabled && { cursor: 'not-allowed' }),
		...(disabled && theme === 'dark' && { boxShadow: `inset 0 0 1px 1px ${gray.dark2}` }),
	});
};

export const textStyle = css({
	display: 'flex',
	alignItems: 'center',
	gap: 2,
	paddingInline: 4,
	transition: backgroundTransition,
	'& > svg': { flexShrink: 0, alignSelf: 'center' },
	// No ring is needed: the part's own background shows where the focus is.
	[`.${inlineDefinitionClassName}:focus, .${inlineDefinitionClassName}:focus-visible`]: { outline: 'none' },
});
/**
 * The button brings 2px of padding itself, so text and X stay 2 + 2 = 4px apart.
 */
export const textBeforeButtonStyle = css({ paddingInlineEnd: 2 });
/**
 * `:focus-within` reacts to an element inside, such as the focusable text of a shortened label;
 * the dismiss button is a sibling and does not set it off.
 */
export const textLook = (theme: Theme, variant: ChipVariant, disabled: boolean) => {
	const { icon, focusBackground } = disabled ? disabledColors[theme] : variants[theme][variant];
	return css({ '& > svg': { color: icon }, '&:focus-within': { backgroundColor: focusBackground } });
};

export const dismissButtonStyle = css({
	position: 'relative',
	display: 'flex',
	alignItems: 'center',
	justifyContent: 'center',
	alignSelf: 'stretch',
	padding: '0 2px',
	border: 'none',
	outline: 'none',
	backgroundColor: 'transparent',
	cursor: 'pointer',
	transition: backgroundTransition,
});
/**
 * A disabled button gets no hover or focus rules, which is why `disabledColors` has no colours for
 * them.
 */
export const dismissButtonLook = (theme: Theme, variant: ChipVariant, disabled: boolean) => {
	if (disabled) return css({ color: disabledColors[theme].button, cursor: 'not-allowed', pointerEvents: 'none' });
	const { button, buttonHover, buttonHoverBackground, focusBackground } = variants[theme][variant];
	// Both selectors weigh the same, so the later rule wins: a button that is focused and hovered
	// shows the hover background.
	return css({
		color: button,
		'&:focus-visible': { color: buttonHover, backgroundColor: focusBackground },
		'&:hover': { color: buttonHover, backgroundColor: buttonHoverBackground },
	});
};
