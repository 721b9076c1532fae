/*
 * Draws a bar with a band of another grey gliding over it. Its width is a random number of
 * characters unless one is given, and its colours reach the shared style through custom properties
 * set on the element, by theme or by the caller.
 */
import { css, cx, keyframes, palette } from '@gannet/kit/page';
import { type ComponentPropsWithRef, type CSSProperties, useMemo } from 'react';
import { useDarkMode } from '../theme/dark-mode';

const { gray } = palette;

interface PlaceholderProps extends ComponentPropsWithRef<'div'> {
	/** The bar is as wide as a text of a length between these two. */
	minChar?: number;
	maxChar?: number;
	width?: CSSProperties['width'];
	height?: CSSProperties['height'];
	gradientStart?: string;
	gradientEnd?: string;
}

/**
 * The image is four bars wide and its band fills the first quarter, one bar. A position of 400%
 * moves it (1 − 4) × 4 = −12 bars, three whole repeats, so the animation starts again without a
 * jump.
 */
const shimmerStyle = css({
	alignSelf: 'center',
	maxWidth: '80%',
	borderRadius: 3,
	backgroundColor: 'var(--gradient-start)',
	backgroundImage:
		'linear-gradient(to right, var(--gradient-start) 0%, var(--gradient-end) 12.5%, var(--gradient-start) 25% 100%)',
	backgroundSize: '400% 100%',
	animation: `${keyframes({ from: { backgroundPosition: '400% 0' }, to: { backgroundPosition: '0 0' } })} 4s linear infinite`,
});

/** A shimmering bar in the place of a text that is still being loaded. */
export function Placeholder({
	minChar = 5,
	maxChar = 15,
	width,
	height = 16,
	gradientStart,
	gradientEnd,
	className,
	style,
	...rest
}: PlaceholderProps) {
	const darkMode = useDarkMode();
	// Remembered, since a new random number at each render would make the bar change its width.
	// With 5 and 15, a draw of 0.5 gives 10ch.
	const shownWidth = useMemo(
		() => width ?? `${Math.round(minChar + Math.random() * (maxChar - minChar))}ch`,
		[minChar, maxChar, width],
	);
	const colors = {
		'--gradient-start': gradientStart ?? (darkMode ? gray.dark2 : gray.light2),
		'--gradient-end': gradientEnd ?? (darkMode ? gray.dark4 : gray.light3),
	};
	// The caller's style comes last and can replace the width, the height and both colours.
	return (
		<div
			role="presentation"
			data-testid="placeholder"
			{...rest}
			className={cx(shimmerStyle, className)}
			style={{ width: shownWidth, height, ...colors, ...style }}
		/>
	);
}
