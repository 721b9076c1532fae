import { css, cx, palette } from '@gannet/kit/page';
import { useMemo } from 'react';
import { useDarkMode } from '../theme/dark-mode';

const { blue, gray } = palette;

const ring = (color: string) => `0 0 0 3px ${color}`;
/** Above every other ring, whichever rule comes last. */
const blueRing = { boxShadow: `${ring(blue.light1)} !important` };

/** Draws a ring over the element while the keyboard has its focus there. */
export const focusRing = css({
	position: 'relative',
	outline: 'none',
	'&::after': {
		content: '""',
		position: 'absolute',
		inset: 3,
		zIndex: 1,
		borderRadius: 4,
		boxShadow: ring('transparent'),
		transition: 'box-shadow 0.16s ease-in',
		pointerEvents: 'none',
	},
	'&:focus-visible::after': blueRing,
});

const outerStyle = css({ '&::after': { inset: 0 } });
const focusWithinStyle = css({ '&:focus-within::after': blueRing });
const hoverStyles = {
	light: css({ '&:hover::after': { boxShadow: ring(gray.light2) } }),
	dark: css({ '&:hover::after': { boxShadow: ring(gray.dark2) } }),
};

export interface FocusRingOptions {
	/** Puts the ring round the element instead of inside it. */
	outer?: boolean;
	/** Shows the ring for the focus of any element inside, too. */
	focusWithin?: boolean;
	/** Shows a grey ring under the pointer. */
	hover?: boolean;
	/** Corner radius of the ring in pixels. */
	radius?: number;
}

export function useFocusRing({ outer = false, focusWithin = false, hover = false, radius }: FocusRingOptions = {}) {
	const theme = useDarkMode() ? 'dark' : 'light';
	return useMemo(
		() => ({
			className: cx(
				focusRing,
				outer && outerStyle,
				radius !== undefined && css({ '&::after': { borderRadius: radius } }),
				focusWithin && focusWithinStyle,
				hover && hoverStyles[theme],
			),
		}),
		[outer, focusWithin, hover, radius, theme],
	);
}
