/*
 * Gathers the design values that components share: distances, colours, rings, type and timing. The
 * style sheets imported here register the Source Code Pro faces that `fontFamilies.code` asks for
 * by name. Colours come from the palette and pass through `states` or `always`, so that a lookup
 * by theme, category and variant ends in the same three interaction states. The `as const` on the
 * tables keeps their literal values in the types, from which unions such as `ControlSize` are
 * derived; widening a table to plain strings or numbers would lose them.
 */
import '@fontsource/source-code-pro/400.css';
import '@fontsource/source-code-pro/600.css';
import '@fontsource/source-code-pro/700.css';
import { palette } from '../foundation/palette';

/**
 * Taken apart here because the tables below are built while the module loads; a later change to
 * `palette` wouldn't reach them.
 */
const { black, blue, gray, green, red, white, yellow } = palette;

/** Pixels. Keys 1 to 7 are an older scale that is still read: `spacing[1]` is 4 px, one pixel is `spacing[25]`. */
export const spacing = {
	0: 0,
	25: 1,
	50: 2,
	100: 4,
	150: 6,
	200: 8,
	300: 12,
	400: 16,
	500: 20,
	600: 24,
	800: 32,
	900: 36,
	1000: 40,
	1200: 48,
	1400: 56,
	1600: 64,
	1800: 72,
	1: 4,
	2: 8,
	3: 16,
	4: 24,
	5: 32,
	6: 64,
	7: 88,
} as const;

/**
 * Pixels. A key is 25 times its value, as in the newer keys of `spacing`: 150 gives 150 / 25 = 6
 * px.
 */
export const borderRadii = { 0: 0, 50: 2, 100: 4, 150: 6, 200: 8, 300: 12, 400: 16, 500: 20, 600: 24 } as const;

/** Widths of the viewport in pixels. */
export const breakpoints = { Mobile: 320, Tablet: 768, Desktop: 1024, XLDesktop: 1440 } as const;

/**
 * The values are the second-level keys of `colorTokens`, so a changed value has to change there in
 * both themes.
 */
export const colorCategories = { Background: 'background', Border: 'border', Icon: 'icon', Text: 'text' } as const;

/**
 * The values are the third-level keys of `colorTokens`. A category holds only some of them:
 * `placeholder` and `link` exist for text alone, and borders have neither `info` nor `warning`.
 */
export const colorVariants = {
	Disabled: 'disabled',
	Placeholder: 'placeholder',
	Primary: 'primary',
	Secondary: 'secondary',
	InversePrimary: 'inversePrimary',
	InverseSecondary: 'inverseSecondary',
	Info: 'info',
	Warning: 'warning',
	Error: 'error',
	Success: 'success',
	Link: 'link',
} as const;

/**
 * The values are the innermost keys of `colorTokens`, and `ColorStates` is derived from them.
 */
export const interactionStates = { Default: 'default', Hover: 'hover', Focus: 'focus' } as const;

/**
 * Requires a colour for every interaction state: a state added above is a type error in `states`
 * until that function returns it too.
 */
type ColorStates = Readonly<Record<(typeof interactionStates)[keyof typeof interactionStates], string>>;

/**
 * The order of the arguments matters, as all three are plain strings and the compiler can't notice
 * a swap. `states(white, gray.light2, blue.light3)` gives `gray.light2` under `hover`.
 */
const states = (rest: string, hover: string, focus: string): ColorStates => ({ default: rest, hover, focus });
/**
 * For colours that don't react: the result still has all three keys, so a component can read
 * `hover` or `focus` without asking whether the variant has them.
 */
const always = (color: string) => states(color, color, color);

/** `colorTokens[theme][category][variant][state]`; a combination that doesn't exist is a type error. */
export const colorTokens = {
	light: {
		background: {
			primary: states(white, gray.light2, blue.light3),
			secondary: states(gray.light3, gray.light2, blue.light3),
			inversePrimary: states(black, gray.dark3, blue.dark2),
			info: always(blue.light3),
			warning: always(yellow.light3),
			success: always(green.light3),
			error: always(red.light3),
			disabled: always(gray.light2),
		},
		border: {
			primary: states(gray.base, gray.base, blue.light1),
			secondary: states(gray.light2, gray.light2, blue.light1),
			success: states(green.dark1, green.dark1, blue.light1),
			error: states(red.base, red.base, blue.light1),
			disabled: always(gray.light1),
		},
		icon: {
			primary: states(gray.dark1, black, blue.dark1),
			secondary: states(gray.base, black, blue.dark1),
			inversePrimary: states(white, white, blue.light2),
			info: always(blue.base),
			warning: always(yellow.dark2),
			success: always(green.dark1),
			error: always(red.base),
			disabled: always(gray.base),
		},
		text: {
			primary: states(black, black, blue.dark1),
			secondary: states(gray.dark1, black, blue.dark1),
			inversePrimary: states(white, white, blue.light2),
			inverseSecondary: states(gray.light1, white, blue.light2),
			error: always(red.base),
			disabled: always(gray.base),
			placeholder: always(gray.base),
			link: always(blue.base),
		},
	},
	dark: {
		background: {
			primary: states(black, gray.dark2, blue.dark3),
			secondary: states(gray.dark4, gray.dark2, blue.dark3),
			inversePrimary: states(gray.light2, gray.light3, blue.light2),
			info: always(blue.dark3),
			warning: always(yellow.dark3),
			success: always(green.dark3),
			error: always(red.dark3),
			disabled: always(gray.dark3),
		},
		border: {
			primary: states(gray.base, gray.base, blue.light1),
			secondary: states(gray.dark2, gray.dark2, blue.light1),
			success: states(green.dark1, green.dark1, blue.light1),
			error: states(red.light1, red.light1, blue.light1),
			disabled: always(gray.dark2),
		},
		icon: {
			primary: states(gray.light1, gray.light3, blue.light3),
			secondary: states(gray.base, gray.light3, blue.light3),
			inversePrimary: states(white, black, blue.dark2),
			info: always(blue.light1),
			warning: always(yellow.base),
			success: always(green.base),
			error: always(red.light1),
			disabled: always(gray.dark1),
		},
		text: {
			primary: states(gray.light2, gray.light2, blue.light3),
			secondary: states(gray.light1, gray.light2, blue.light3),
			inversePrimary: states(black, black, blue.dark2),
			inverseSecondary: states(gray.dark2, black, blue.dark2),
			error: always(red.light1),
			disabled: always(gray.dark1),
			placeholder: always(gray.dark1),
			link: always(blue.light1),
		},
	},
} as const;

/** Box shadows: "default" leaves a gap in the page's colour before the ring, "input" goes round form fields. */
export const focusRingShadows = {
	light: {
		default: `0 0 0 2px ${white}, 0 0 0 4px ${blue.light1}`,
		input: `0 0 0 3px ${blue.light1}`,
	},
	dark: {
		default: `0 0 0 2px ${black}, 0 0 0 4px ${blue.light1}`,
		input: `0 0 0 3px ${blue.light1}`,
	},
} as const;

/**
 * With no offset and no blur, the spread of 3 px alone draws the ring. Being a shadow, it takes no
 * room in the layout, so nothing moves when it appears.
 */
export const hoverRingShadows = {
	light: {
		gray: `0 0 0 3px ${gray.light2}`,
		green: `0 0 0 3px ${green.light2}`,
		red: `0 0 0 3px ${red.light2}`,
	},
	dark: {
		gray: `0 0 0 3px ${gray.dark2}`,
		green: `0 0 0 3px ${green.dark3}`,
		red: `0 0 0 3px ${yellow.dark3}`,
	},
} as const;

/**
 * Complete values for the CSS property: names with spaces carry their own quotes, and the browser
 * goes on to the next name when a font isn't there.
 */
export const fontFamilies = {
	default: "'Euclid Circular A', 'Helvetica Neue', Helvetica, Arial, sans-serif",
	serif: "'VeltoDB Value Serif', 'Times New Roman', serif",
	code: "'Source Code Pro', Menlo, monospace",
} as const;

export const fontWeightValues = { regular: 400, medium: 500, bold: 700 } as const;

/**
 * Pixels. `textScales` takes the sizes of `body1` and `body2` from here, so a change needs a look
 * at their fixed line heights.
 */
export const bodyFontSizes = { Body1: 13, Body2: 16 } as const;

/** Style rules. The line height carries its unit, as a bare number would count in font sizes. */
export const textScales = {
	body1: { fontSize: bodyFontSizes.Body1, lineHeight: '20px' },
	body2: { fontSize: bodyFontSizes.Body2, lineHeight: '28px' },
	code1: { fontSize: 13, lineHeight: '20px' },
	code2: { fontSize: 15, lineHeight: '24px' },
	disclaimer: { fontSize: 12, lineHeight: '20px' },
	large: { fontSize: 18, lineHeight: '24px' },
} as const;

/** Milliseconds. */
export const motionDurations = { faster: 100, default: 150, slower: 300, slowest: 500 } as const;

/**
 * Gives names to the plain strings of `ControlSize`.
 */
export const controlSizes = { XSmall: 'xsmall', Small: 'small', Default: 'default', Large: 'large' } as const;
/**
 * A union of the values, not of the keys: a property of this type takes `'xsmall'` as well as
 * `controlSizes.XSmall`, but not `'XSmall'`.
 */
export type ControlSize = (typeof controlSizes)[keyof typeof controlSizes];

/**
 * The values are also names of CSS properties, so a side can be used directly to read or set the
 * offset at that edge.
 */
export const overflowShadowSides = { Top: 'top', Left: 'left', Right: 'right', Bottom: 'bottom' } as const;
/**
 * Follows the table above: a side added there widens this type without a change here.
 */
export type OverflowShadowSide = (typeof overflowShadowSides)[keyof typeof overflowShadowSides];
