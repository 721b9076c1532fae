/*
 * Builds the logos from shared pieces: a leaf, a cloud and words set as text. A factory turns a
 * width and some artwork into a component that handles size, colour and labelling, and a last
 * component picks one of the results by name. All coordinates are in units of a drawing 32 high.
 */
import type { ComponentPropsWithRef, ReactNode } from 'react';
import { palette } from '../foundation/palette';
import { css, cx } from '../foundation/style-instance';
import { fontFamilies, fontWeightValues } from '../tokens/tokens';
import { logoLabel } from './logo-label';

const colors = {
	white: palette.white,
	black: palette.black,
	'green-dark-2': palette.green.dark2,
	'green-base': palette.green.base,
};

export interface LogoProps extends Omit<ComponentPropsWithRef<'svg'>, 'color' | 'height'> {
	/** Pixels; the width follows. */
	height?: number;
	color?: keyof typeof colors;
}

/** A drawing in a single colour, 32 units high. */
function defineLogo(name: string, width: number, artwork: ReactNode, defaultHeight = 40) {
	// The width follows from the view box: the 106 units of the full logo at a height of 40 become
	// 106 × 40 / 32 = 132.5 pixels.
	const LogoDrawing = ({
		height = defaultHeight,
		color = 'green-dark-2',
		role = 'img',
		'aria-label': label = 'VeltoDB Logo',
		className,
		...rest
	}: LogoProps) => (
		// biome-ignore lint/a11y/noSvgWithoutTitle: its role brings the label
		<svg
			{...logoLabel(role, label)}
			xmlns="http://www.w3.org/2000/svg"
			viewBox={`0 0 ${width} 32`}
			fill="none"
			height={height}
			{...rest}
			// The drawing may reach out: where it starts between two pixels, its own edge would cut it.
			className={cx(css({ width: 'auto', height, overflow: 'visible' }), className)}
		>
			<g fill={colors[color]}>{artwork}</g>
		</svg>
	);
	// All logos come out of the same inner function, so without this they would share one name in
	// React's tools.
	LogoDrawing.displayName = name;
	return LogoDrawing;
}

const leaf = (
	<path d="M7.5 0C9 5.5 15 9.5 15 17.5c0 5.5-3 8.5-6.5 10L8 32H7l-.5-4.5C3 26 0 23 0 17.5 0 9.5 6 5.5 7.5 0Z" />
);
/**
 * The fixed text length keeps a word at its width whatever font is at hand: one that starts at 23
 * and takes 82 ends at 105, just inside a drawing of 106.
 */
const word = (text: string, x: number, length: number, weight: number = fontWeightValues.bold) => (
	<text x={x} y={23} textLength={length} fontFamily={fontFamilies.default} fontSize={21} fontWeight={weight}>
		{text}
	</text>
);
const cloud = <path d="M8 26a7 7 0 0 1-1.2-13.900A10 10 0 0 1 26 11.5a7.3 7.3 0 0 1 0 14.5H8Z" />;

export const VeltoDBLogoMark = defineLogo('VeltoDBLogoMark', 15, leaf);
export const VeltoDBLogo = defineLogo(
	'VeltoDBLogo',
	106,
	<>
		{leaf}
		{word('VeltoDB', 23, 82)}
	</>,
);
export const SkyloftNavGraphic = defineLogo(
	'SkyloftNavGraphic',
	112,
	<>
		{cloud}
		{word('Skyloft', 41, 70)}
	</>,
);
export const SkyloftLogoLockup = defineLogo(
	'SkyloftLogoLockup',
	186,
	<>
		{leaf}
		{word('VeltoDB', 23, 82)}
		{word('Skyloft', 115, 70, fontWeightValues.regular)}
	</>,
	33,
);

/**
 * The keys are the values that the name prop accepts, so renaming one changes the component's
 * interface.
 */
const logos = { VeltoDBLogo, VeltoDBLogoMark, SkyloftNavGraphic, SkyloftLogoLockup };

/** One of the logos by its name. */
export function Logo({ name = 'VeltoDBLogo', ...rest }: LogoProps & { name?: keyof typeof logos }) {
	const Drawing = logos[name];
	return <Drawing {...rest} />;
}
Logo.displayName = 'Logo';
