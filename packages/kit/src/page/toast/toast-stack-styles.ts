import { mix } from 'polished';
import type { TransitionStatus } from 'react-transition-group';
import { palette } from '../foundation/palette';
import type { Theme } from '../foundation/provider';
import { css } from '../foundation/style-instance';
import { fontFamilies, motionDurations, textScales } from '../tokens/tokens';
import { toastGround } from './toast';

const { black, gray, white } = palette;

const slowly = `${motionDurations.slower}ms ease-in-out`;

export const portalStyle = css({ position: 'relative' });

export const regionStyle = css({
	position: 'fixed',
	left: 12,
	bottom: 12,
	zIndex: 0,
	boxSizing: 'border-box',
	width: 408,
	maxHeight: 'calc(100vh - 16px)',
	minHeight: 0,
	display: 'flex',
	flexDirection: 'column-reverse',
	opacity: 0,
	visibility: 'hidden',
	// The cards lie behind one another in depth.
	perspective: 1600,
	perspectiveOrigin: 'bottom',
	transformStyle: 'preserve-3d',
	transition: `transform ${slowly}, bottom ${slowly}, opacity ${slowly}`,
	scrollbarWidth: 'none',
	scrollBehavior: 'auto',
});
export const filledRegionStyle = css({ opacity: 1, visibility: 'visible' });
export const expandedRegionStyle = css({
	bottom: 0,
	height: '100vh',
	maxHeight: 'calc(100vh - var(--menu-bar-height, 0px))',
	overflowY: 'auto',
});
export const collapsingRegionStyle = css({ bottom: 12 });

export const scrollContainerStyle = css({
	position: 'relative',
	// Else cards lie behind this element, which takes the clicks on them: those that still come in, and the oldest of many.
	isolation: 'isolate',
	flexShrink: 0,
	width: '100%',
	height: '100%',
	margin: 0,
	transition: `margin ${motionDurations.default}ms ease-in-out`,
});
export const expandedScrollContainerStyle = css({ marginBlock: 16 });

/** The stack gives each card its place in these variables, so that a toast's own class can still win over the rules. */
export const cardVariables = {
	index: '--toast-index',
	/** How far the card is lifted above the region's bottom while the pile is fanned out. */
	lift: '--toast-lift',
	maxHeight: '--toast-max-height',
} as const;
const { index, lift, maxHeight } = cardVariables;

const appearing = css({ transform: 'translate3d(0, 8px, -100px) scale(0.9)', opacity: 0 });
export const cardStates: Partial<Record<TransitionStatus, string>> = {
	exited: appearing,
	entering: appearing,
	entered: css({
		opacity: 1,
		zIndex: `calc(3 - var(${index}))`,
		transform: `translate3d(0, calc(8px * var(${index})), calc(-100px * var(${index}))) scale(1)`,
		transitionDuration: `${motionDurations.slower}ms`,
	}),
	exiting: css({ opacity: 0 }),
};

/** The cards of the pile, each paler than the one before it. Only the first one shows its text. */
const pile = (ground: string) =>
	[0, 1, 2].map(position =>
		css({
			backgroundColor: mix(1 - 0.2 * position, ground, white),
			maxHeight: position === 0 ? undefined : `var(${maxHeight})`,
			color: `${position === 0 ? 'initial' : ground} !important`,
		}),
	);
export const pileStyles: Record<Theme, string[]> = { light: pile(toastGround.light), dark: pile(toastGround.dark) };

export const fannedOutStyle = css({
	maxHeight: `var(${maxHeight})`,
	transform: `translate3d(0, calc(-1 * var(${lift})), 0)`,
});

export const countButtonHeight = 24;
export const countButtonStyle = css({
	position: 'absolute',
	left: 4,
	bottom: 4,
	zIndex: 0,
	width: 400,
	height: countButtonHeight,
	border: 'none',
	borderRadius: 8,
	outline: 'none',
	fontFamily: fontFamilies.default,
	...textScales.body1,
	cursor: 'pointer',
	transition: `background-color ${slowly}, opacity ${slowly}, transform ${slowly}`,
	transform: 'translate3d(0, 24px, -400px)',
	opacity: 0,
});
export const shownCountButtonStyle = css({ transform: 'translate3d(0, 0, 0)', opacity: 1 });
export const countButtonColors = {
	light: css({ color: white, backgroundColor: gray.dark2, '&:hover': { backgroundColor: gray.dark3 } }),
	dark: css({ color: black, backgroundColor: gray.light1, '&:hover': { backgroundColor: gray.light2 } }),
};
