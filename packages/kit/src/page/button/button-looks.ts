/*
 * Turns a theme, a variant and a disabled flag into the colours of a button. The colours are read
 * from one constant table of looks, and from a second, smaller table when the button is disabled.
 * The style for the button itself is built on first request and then served from a cache, while
 * glyph and ripple colours are plain lookups. That cache is the only state, so calls may come in
 * any order.
 */
import memoize from 'lodash/memoize';
import { mix, transparentize } from 'polished';
import { palette } from '../foundation/palette';
import type { Theme } from '../foundation/provider';
import { css } from '../foundation/style-instance';
import { focusRingShadows } from '../tokens/tokens';

const { black, gray, green, red, transparent, white, yellow } = palette;

/**
 * The values double as keys of the looks table, so a new one won't compile until both themes have
 * a Look for it.
 */
export const ButtonVariant = {
	Default: 'default',
	Primary: 'primary',
	PrimaryOutline: 'primaryOutline',
	Danger: 'danger',
	DangerOutline: 'dangerOutline',
	BaseGreen: 'baseGreen',
} as const;
export type ButtonVariant = (typeof ButtonVariant)[keyof typeof ButtonVariant];

interface Colors {
	backgroundColor?: string;
	borderColor?: string;
	color?: string;
}

interface Look {
	/**
	 * Complete, because hover and focus name only what changes: a hovered light default button has
	 * no borderColor of its own and keeps gray.base from here.
	 */
	rest: Required<Colors>;
	/** Hovered or pressed. */
	hover: Colors;
	hoverRing: string;
	focus: Colors;
	glyph: string;
	/** The glyph of a button without a label. */
	loneGlyph: string;
	ripple: string;
}

const deepGreen = '#00593f';
const deepRed = '#c82222';
/**
 * Takes 0.96 off the alpha, so an opaque colour is left at 0.04; translucent below leaves 0.24.
 */
const faint = (color: string) => transparentize(0.96, color);
const translucent = (color: string) => transparentize(0.76, color);

const looks: Record<Theme, Record<ButtonVariant, Look>> = {
	light: {
		default: {
			rest: { backgroundColor: gray.light3, borderColor: gray.base, color: black },
			hover: { backgroundColor: white, color: black },
			hoverRing: gray.light2,
			focus: { backgroundColor: white },
			glyph: gray.base,
			loneGlyph: black,
			ripple: gray.light2,
		},
		primary: {
			rest: { backgroundColor: green.dark2, borderColor: green.dark2, color: white },
			hover: { backgroundColor: deepGreen, borderColor: deepGreen, color: white },
			hoverRing: green.light2,
			focus: { backgroundColor: deepGreen, color: white },
			glyph: green.light2,
			loneGlyph: white,
			ripple: green.dark1,
		},
		primaryOutline: {
			rest: { backgroundColor: transparent, borderColor: green.dark2, color: green.dark2 },
			hover: { backgroundColor: faint(green.base) },
			hoverRing: green.light2,
			focus: { backgroundColor: faint(green.base) },
			glyph: green.dark2,
			loneGlyph: green.dark2,
			ripple: translucent(green.base),
		},
		danger: {
			rest: { backgroundColor: red.base, borderColor: red.base, color: white },
			hover: { backgroundColor: deepRed, borderColor: deepRed, color: white },
			hoverRing: red.light3,
			focus: { backgroundColor: deepRed, color: white },
			glyph: red.light3,
			loneGlyph: white,
			ripple: red.light1,
		},
		dangerOutline: {
			rest: { backgroundColor: transparent, borderColor: red.light1, color: red.base },
			hover: { backgroundColor: faint(red.base), borderColor: red.base, color: red.dark2 },
			hoverRing: red.light3,
			focus: { color: red.dark2 },
			glyph: red.light1,
			loneGlyph: red.base,
			ripple: translucent(red.base),
		},
		baseGreen: {
			rest: { backgroundColor: green.base, borderColor: green.dark2, color: green.dark3 },
			hover: { backgroundColor: mix(0.96, green.base, green.dark3) },
			hoverRing: green.light2,
			focus: {},
			glyph: green.dark2,
			loneGlyph: green.dark3,
			ripple: green.light1,
		},
	},
	dark: {
		default: {
			rest: { backgroundColor: gray.dark2, borderColor: gray.base, color: white },
			hover: { backgroundColor: gray.dark1, borderColor: gray.base },
			hoverRing: gray.dark2,
			focus: { backgroundColor: gray.dark1 },
			glyph: gray.light2,
			loneGlyph: white,
			ripple: gray.base,
		},
		primary: {
			rest: { backgroundColor: green.dark2, borderColor: green.base, color: white },
			hover: { backgroundColor: deepGreen },
			hoverRing: green.dark3,
			focus: { backgroundColor: deepGreen },
			glyph: green.light2,
			loneGlyph: white,
			ripple: green.dark1,
		},
		primaryOutline: {
			rest: { backgroundColor: transparent, borderColor: green.base, color: green.base },
			hover: { backgroundColor: faint(green.base) },
			hoverRing: green.dark3,
			focus: { backgroundColor: faint(green.base), borderColor: green.base },
			glyph: green.base,
			loneGlyph: green.base,
			ripple: translucent(green.base),
		},
		danger: {
			rest: { backgroundColor: red.base, borderColor: red.light1, color: white },
			hover: { backgroundColor: deepRed },
			hoverRing: yellow.dark3,
			focus: { backgroundColor: deepRed },
			glyph: red.light2,
			loneGlyph: white,
			ripple: red.dark2,
		},
		dangerOutline: {
			rest: { backgroundColor: transparent, borderColor: red.light1, color: red.light1 },
			hover: { backgroundColor: faint(red.base) },
			hoverRing: yellow.dark3,
			focus: { backgroundColor: faint(red.base), borderColor: red.light1 },
			glyph: red.light1,
			loneGlyph: red.light1,
			ripple: translucent(red.light1),
		},
		baseGreen: {
			rest: { backgroundColor: green.base, borderColor: green.dark2, color: green.dark3 },
			hover: { backgroundColor: mix(0.96, green.base, green.light3), borderColor: green.dark2 },
			hoverRing: green.dark3,
			focus: { backgroundColor: green.base },
			glyph: green.dark2,
			loneGlyph: green.dark3,
			ripple: green.dark1,
		},
	},
};

/**
 * Chosen by theme alone: a disabled danger button and a disabled primary one get the same colours.
 */
const disabledLooks = {
	light: { backgroundColor: gray.light2, borderColor: gray.light1, color: gray.base },
	dark: { backgroundColor: gray.dark3, borderColor: gray.dark2, color: gray.dark1 },
};

// The data attributes show a state's look on a button that isn't in it.
const hovered = '&:hover, &[data-hover="true"], &:active, &[data-active="true"]';
/**
 * Has the same specificity as the hovered selector, so where both match the later block wins; css
 * is therefore given hovered first and focused second.
 */
const focused = '&:focus-visible, &[data-focus="true"]';

/**
 * Takes no account of the disabled state: Button leaves the colour out itself then.
 */
export const rippleColor = (theme: Theme, variant: ButtonVariant): string => looks[theme][variant].ripple;

/**
 * By default lodash keys the cache by the first argument alone, which would give all variants the
 * colours of the first one asked for in that theme. The resolver joins all three instead, as in
 * "light,danger,false".
 */
export const buttonColors = memoize(
	(theme: Theme, variant: ButtonVariant, disabled: boolean): string => {
		const focusRing = { boxShadow: focusRingShadows[theme].default };
		if (disabled) {
			// Hovering repeats the resting colours and takes no ring, while focus still shows its
			// own.
			const colors = disabledLooks[theme];
			return css({
				...colors,
				cursor: 'not-allowed',
				[hovered]: { ...colors, boxShadow: 'none' },
				[focused]: { color: colors.color, ...focusRing },
			});
		}
		const { rest, hover, hoverRing, focus } = looks[theme][variant];
		// A light dangerOutline button that is both hovered and focused keeps the faint ground and
		// red.base border of hover, which its focus look doesn't mention, but the focus ring
		// replaces the hover ring.
		return css({
			...rest,
			[hovered]: { ...hover, boxShadow: `0 0 0 3px ${hoverRing}` },
			[focused]: { ...focus, ...focusRing },
		});
	},
	(...key) => key.join(),
);

/**
 * The disabled state is tested first, so a lone glyph is greyed like one beside a label. Otherwise
 * a light primary button gives white to a lone glyph and green.light2 to one with a label.
 */
export function glyphColor(theme: Theme, variant: ButtonVariant, disabled: boolean, isAlone: boolean): string {
	if (disabled) return disabledLooks[theme].color;
	return looks[theme][variant][isAlone ? 'loneGlyph' : 'glyph'];
}
