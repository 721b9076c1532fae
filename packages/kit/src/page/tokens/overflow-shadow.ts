import { transparentize } from 'polished';
import { palette } from '../foundation/palette';
import type { Theme } from '../foundation/provider';
import { css } from '../foundation/style-instance';
import type { OverflowShadowSide } from './tokens';

const look = {
	light: { color: transparentize(0.7, palette.gray.dark1), offset: 8 },
	dark: { color: transparentize(0.7, palette.black), offset: 16 },
};
const thickness = 36;

interface OverflowShadow {
	isInside: boolean;
	side: OverflowShadowSide;
	theme: Theme;
}

/** A shadow along one edge: thrown into the element when it is inside, away from it otherwise. */
export const overflowShadow = (shadow: OverflowShadow): string => css(overflowShadowRule(shadow));

/** The same as a part of other styles, such as those for small screens. */
export function overflowShadowRule({ isInside, side, theme }: OverflowShadow) {
	const { color, offset } = look[theme];
	const isHorizontal = side === 'top' || side === 'bottom';
	const isLeading = side === 'top' || side === 'left';
	const shift = isLeading === isInside ? offset : -offset;
	return {
		position: 'relative',
		[isLeading ? '&::before' : '&::after']: {
			content: '""',
			position: 'absolute',
			borderRadius: '40%',
			zIndex: isInside ? 'initial' : -1,
			boxShadow: isHorizontal ? `0 ${shift}px 16px ${color}` : `${shift}px 0 16px ${color}`,
			...(isHorizontal
				? { left: 0, right: 0, margin: '0 auto', width: '96%', height: thickness }
				: { top: 0, bottom: 0, margin: 'auto 0', width: thickness, height: '96%' }),
			[side]: isInside ? -thickness : 0,
		},
	} as const;
}
