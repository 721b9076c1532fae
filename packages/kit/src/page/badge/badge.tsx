/*
 * Draws a short uppercase label as a pill, in a span that takes the usual span props. The shape is
 * one shared class and the colours are another, made for each pair of theme and variant when the
 * module loads. Rendering only finds out the theme and picks from these.
 */
import type { ComponentProps } from 'react';
import { palette } from '../foundation/palette';
import { useDarkModeTheme } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { fontFamilies, fontWeightValues } from '../tokens/tokens';

const { blue, gray, green, red, white, yellow } = palette;

export const BadgeVariant = {
	DarkGray: 'darkgray',
	LightGray: 'lightgray',
	Red: 'red',
	Yellow: 'yellow',
	Blue: 'blue',
	Green: 'green',
} as const;
export type BadgeVariant = (typeof BadgeVariant)[keyof typeof BadgeVariant];

export interface BadgeProps extends ComponentProps<'span'> {
	variant?: BadgeVariant;
	darkMode?: boolean;
}

/**
 * With `border-box` the height includes the border: 18 less 1 above and 1 below leaves the 16 of a
 * line. The colour of the border comes from the variant's class.
 */
const look = css({
	display: 'inline-flex',
	alignItems: 'center',
	fontFamily: fontFamilies.default,
	fontWeight: fontWeightValues.bold,
	fontSize: 12,
	lineHeight: '16px',
	height: 18,
	borderRadius: 24,
	paddingInline: 6,
	textTransform: 'uppercase',
	letterSpacing: '0.4px',
	border: '1px solid',
	boxSizing: 'border-box',
	whiteSpace: 'nowrap',
});

const colors = (backgroundColor: string, borderColor: string, color: string) =>
	css({ backgroundColor, borderColor, color });

/**
 * The inner keys are the values of `BadgeVariant`, such as "darkgray", not its names. A new
 * variant needs an entry under both themes.
 */
const variants = {
	light: {
		lightgray: colors(gray.light3, gray.light2, gray.dark1),
		darkgray: colors(gray.dark2, gray.dark3, white),
		red: colors(red.light3, red.light2, red.dark2),
		yellow: colors(yellow.light3, yellow.light2, yellow.dark2),
		blue: colors(blue.light3, blue.light2, blue.dark1),
		green: colors(green.light3, green.light2, green.dark2),
	},
	dark: {
		lightgray: colors(gray.dark1, gray.base, gray.light3),
		darkgray: colors(gray.dark3, gray.dark2, gray.light2),
		red: colors(red.dark3, red.dark2, red.light2),
		yellow: colors(yellow.dark3, yellow.dark2, yellow.light2),
		blue: colors(blue.dark2, blue.dark1, blue.light2),
		green: colors(green.dark3, green.dark2, green.light1),
	},
};

/**
 * `className` is kept out of `rest` and joined to the badge's own classes, so a caller adds to
 * them instead of replacing them.
 */
export function Badge({ variant = BadgeVariant.LightGray, darkMode, className, ...rest }: BadgeProps) {
	const { theme } = useDarkModeTheme(darkMode);
	return <span {...rest} className={cx(look, variants[theme][variant], className)} />;
}
Badge.displayName = 'Badge';
