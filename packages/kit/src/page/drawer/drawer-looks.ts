/*
 * Holds the styles of the drawer and of the layouts around it. A drawer on its own slides its
 * panel in by a transform; inside the toolbar layout the panel stands still and the wrapper
 * animates the width of a grid column instead. The components combine a base style with one for
 * the state, and the theme's colors come from `looks`. Widths and duration are shared constants,
 * because the grid, the wrapper and the timer that clears the drawer's content have to agree.
 */
import { palette } from '../foundation/palette';
import type { Theme } from '../foundation/provider';
import { css, keyframes } from '../foundation/style-instance';
import { uniqueClassName } from '../foundation/unique-class-name';
import { overflowShadow, overflowShadowRule } from '../tokens/overflow-shadow';
import { breakpoints, colorTokens, motionDurations } from '../tokens/tokens';
import { toolbarClassName, toolbarWidth } from '../toolbar/toolbar';

export const DrawerDisplayMode = { Embedded: 'embedded', Overlay: 'overlay' } as const;
export type DrawerDisplayMode = (typeof DrawerDisplayMode)[keyof typeof DrawerDisplayMode];

/** By which the layouts around a drawer place it. */
export const drawerClassName = uniqueClassName('pal-drawer');

/** Pixels. */
const drawerWidth = 432;
/**
 * Used as padding, as the start of the shadow and in the closing animation, which have to match.
 */
const shadowRoom = 36;

const onSmallScreen = '@media only screen and (max-width: 390px)';
const upToTablet = `@media only screen and (max-width: ${breakpoints.Tablet}px)`;
/**
 * The provider in the toolbar waits for the same `motionDurations.slower` before it drops the
 * content, so a duration of its own here would empty the drawer too early or too late.
 */
const duration = `${motionDurations.slower}ms`;
const animation = {
	animationDuration: duration,
	animationTimingFunction: 'ease-in-out',
	animationFillMode: 'forwards',
	// The animation is short, but not left out: the focus waits for its end.
	'@media (prefers-reduced-motion: reduce)': { animationDuration: '1ms' },
};

const offToTheRight = 'translate3d(100%, 0, 0)';
/**
 * The panel begins in place but hidden and reaches the right edge within the first 1%, so the
 * slide that is seen takes the other 99%.
 */
const slideIn = keyframes({
	'0%': { transform: 'none', opacity: 0, visibility: 'hidden' },
	'1%': { transform: offToTheRight, opacity: 1, visibility: 'visible' },
	'100%': { transform: 'none' },
});
/**
 * Hiding waits for the last 1%, when the panel is already outside. As the animation fills
 * forwards, the panel stays hidden afterwards.
 */
const slideOut = keyframes({
	'0%': { transform: 'none' },
	'99%': { transform: offToTheRight, opacity: 1 },
	'100%': { opacity: 0, visibility: 'hidden' },
});

/**
 * `all` has to come first, or it would wipe out the declarations after it. It also removes the
 * browser's `display: none` for a closed dialog, and with `display: block` the panel is still
 * there to slide out after `close()`.
 */
export const panelStyle = css({
	all: 'unset',
	display: 'block',
	boxSizing: 'border-box',
	width: '100%',
	maxWidth: drawerWidth,
	height: '100%',
	overflow: 'hidden',
	border: '1px solid',
	[onSmallScreen]: { maxWidth: '100%', height: '50vh' },
});
/**
 * Rests outside the right edge, where the panel is before its first opening and after the closing
 * animation. On small screens it waits below the bottom edge instead and moves by a transition.
 */
export const overlayPanelStyle = css({
	position: 'absolute',
	zIndex: 1000,
	top: 0,
	bottom: 0,
	right: 0,
	overflow: 'visible',
	transform: offToTheRight,
	...animation,
	[onSmallScreen]: {
		position: 'fixed',
		top: 'unset',
		left: 0,
		animation: 'none',
		transform: 'translate3d(0, 100%, 0)',
		transition: `transform ${duration} ease-in-out, opacity ${duration} ease-in-out ${duration}`,
	},
});
/**
 * On small screens the base style delays the fade by one duration, so a closing panel slides down
 * before it fades. Opening sets the delay to 0, or the panel would come up unseen.
 */
export const overlayPanelStates = {
	open: css({
		opacity: 1,
		animationName: slideIn,
		[onSmallScreen]: { transform: 'none', transitionDelay: '0ms' },
	}),
	closed: css({ pointerEvents: 'none', animationName: slideOut, [onSmallScreen]: { opacity: 0 } }),
};

export const frameStyle = css({ height: '100%' });
/**
 * The transition of the state being entered applies: content fades out in 100 ms and, with the
 * style below, in over 500 ms.
 */
export const columnStyle = css({
	display: 'flex',
	flexDirection: 'column',
	height: '100%',
	opacity: 0,
	transition: 'opacity 100ms linear',
});
export const shownColumnStyle = css({ opacity: 1, transition: 'opacity 500ms linear' });
export const headerStyle = css({
	flexShrink: 0,
	display: 'flex',
	alignItems: 'center',
	justifyContent: 'space-between',
	boxSizing: 'border-box',
	height: 48,
	padding: 16,
	borderBottom: '1px solid',
	transition: `box-shadow ${motionDurations.default}ms ease-in-out`,
});
export const bodyStyle = css({ flex: 1, minHeight: 0, overflow: 'hidden' });
/**
 * The outline is drawn 3 pixels inwards, because the body around this area cuts off what stands
 * out.
 */
export const scrollAreaStyle = css({
	boxSizing: 'border-box',
	height: '100%',
	padding: 16,
	overflowY: 'auto',
	overscrollBehavior: 'contain',
	'&:focus-visible': { outline: `3px solid ${palette.blue.light1}`, outlineOffset: -3 },
});

/**
 * `scrolled` lies inside the body's top edge. `overlay` is for the wrapper in the toolbar layout,
 * `overlayFrame` for a panel on its own, whose shadow moves from the left side to the top where
 * the panel comes from below.
 */
const themeStyles = (theme: Theme) => {
	const { background, border, text } = colorTokens[theme];
	const colors = { backgroundColor: background.primary.default, borderColor: border.secondary.default };
	return {
		panel: css({ ...colors, color: text.primary.default }),
		frame: css({ backgroundColor: background.primary.default }),
		header: css({ borderColor: border.secondary.default }),
		scrolled: overflowShadow({ isInside: true, side: 'top', theme }),
		overlay: overflowShadow({ isInside: false, side: 'left', theme }),
		overlayFrame: css({
			...overflowShadowRule({ isInside: false, side: 'left', theme }),
			[onSmallScreen]: overflowShadowRule({ isInside: false, side: 'top', theme }),
		}),
	};
};
export const looks = { light: themeStyles('light'), dark: themeStyles('dark') };

const areas = { gridTemplateAreas: '"content drawer"', gridTemplateRows: '100%' };
/**
 * Track sizes can be animated when both states have the same number of tracks, which is why a
 * closed drawer has a column of 0px rather than none.
 */
export const embeddedLayoutStyle = css({
	position: 'relative',
	display: 'grid',
	width: '100%',
	height: '100%',
	overflow: 'hidden',
	...areas,
	transition: `grid-template-columns ${duration} ease-in-out, grid-template-rows ${duration} ease-in-out`,
});
const stacked = (gridTemplateRows: string) => ({
	[onSmallScreen]: { gridTemplateColumns: 'unset', gridTemplateAreas: '"content" "drawer"', gridTemplateRows },
});
/**
 * With a toolbar of 48 pixels the second column goes from 48 to 48 + 432 = 480. Up to tablet width
 * it stays at 48, and the open wrapper, aligned to the end of its column, reaches over the
 * content.
 */
export const embeddedColumns = {
	plain: {
		closed: css({ gridTemplateColumns: 'auto 0px', ...stacked('100% 0') }),
		open: css({ gridTemplateColumns: `auto ${drawerWidth}px`, ...stacked('50% 50%') }),
	},
	toolbar: {
		closed: css({ gridTemplateColumns: `auto ${toolbarWidth}px` }),
		open: css({
			gridTemplateColumns: `auto ${toolbarWidth + drawerWidth}px`,
			[upToTablet]: { gridTemplateColumns: `auto ${toolbarWidth}px` },
		}),
	},
};

export const overlayLayoutStyle = css({
	position: 'relative',
	display: 'grid',
	width: '100%',
	height: 'inherit',
	...areas,
});
/**
 * Open or closed makes no difference here, as the page keeps its width under the drawer.
 */
export const overlayColumns = {
	plain: css({ gridTemplateColumns: 'auto 0px', overflow: 'hidden' }),
	toolbar: css({ gridTemplateColumns: `auto ${toolbarWidth}px`, height: '100%' }),
};

export const contentStyle = css({ gridArea: 'content', height: 'inherit', minWidth: 0, overflow: 'auto' });

/** A change from 0 px isn't animated when the dialog opens in the same moment. */
const columns = (drawer: string) => ({ gridTemplateColumns: `${toolbarWidth}px ${drawer}` });
const grow = (width: string) => keyframes({ from: columns('1px'), to: columns(width) });
const shrink = (width: string) => keyframes({ from: columns(width), to: columns('0px') });
/** Who shows the layout in a part of the window only sets `--drawer-room` to the width of that. */
const tabletWidth = `calc(var(--drawer-room, 100vw) - ${2 * toolbarWidth}px)`;
/**
 * Closing sets the padding to 0 at once. This holds it at 36 pixels until the drawer has shrunk,
 * so that the shadow isn't cut off on the way.
 */
const keepRoom = keyframes({ '0%, 99%': { paddingLeft: shadowRoom }, '100%': { paddingLeft: 0 } });

/**
 * The nested rules take back the panel's own position, transform, animation and shadow. Left in
 * place, the panel would slide inside a column that is itself growing. The wrapper clips the panel
 * while the second column changes.
 */
export const wrapperStyle = css({
	gridArea: 'drawer',
	justifySelf: 'end',
	zIndex: 0,
	display: 'grid',
	gridTemplateAreas: '"toolbar inner-drawer"',
	gridTemplateRows: '100%',
	...columns('0px'),
	height: '100%',
	overflow: 'hidden',
	...animation,
	[`.${toolbarClassName}`]: { gridArea: 'toolbar' },
	[`.${drawerClassName}`]: {
		gridArea: 'inner-drawer',
		position: 'unset',
		transform: 'unset',
		transition: 'none',
		animation: 'none',
		opacity: 1,
		overflow: 'hidden',
		height: '100%',
		borderLeft: 'none',
		borderRight: 'none',
		'& > div::before': { boxShadow: 'unset' },
	},
});
/**
 * For a window of 700 pixels the tablet width is 700 - 2 * 48 = 604. `closedOverlay` names two
 * animations, which both run for the one duration given in `wrapperStyle`.
 */
export const wrapperStates = {
	open: css({ animationName: grow(`${drawerWidth}px`), [upToTablet]: { animationName: grow(tabletWidth) } }),
	closed: css({ animationName: shrink(`${drawerWidth}px`), [upToTablet]: { animationName: shrink(tabletWidth) } }),
	closedOverlay: css({
		animationName: `${shrink(`${drawerWidth}px`)}, ${keepRoom}`,
		[upToTablet]: { animationName: `${shrink(tabletWidth)}, ${keepRoom}` },
	}),
};
/**
 * The inner grid reserves the toolbar's column even when there is no toolbar, and that empty strip
 * would lie over the edge of the page.
 */
export const emptyWrapperStyle = css({ width: 0 });
/** The shadow needs room, as the wrapper cuts off what stands out. */
export const overlayWrapperStyle = css({
	boxSizing: 'content-box',
	paddingLeft: shadowRoom,
	'&::before': { left: shadowRoom, transition: `opacity ${duration} ease-in-out` },
});
/**
 * The final state, which shows once `keepRoom` has run; before the first opening it applies
 * directly.
 */
export const closedOverlayWrapperStyle = css({ paddingLeft: 0, '&::before': { opacity: 0 } });
