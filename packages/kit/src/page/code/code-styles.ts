/*
 * Holds the styles of the code block, from its frame to its expand button. Those that depend on
 * the theme alone are made for both themes at load, and a component picks one by key. The grid and
 * the edge shadows also depend on the state of the block, so functions build them on call. Named
 * grid areas tie the parts together: `gridStyle` lays them out and the other styles refer to them.
 */
import { palette } from '../foundation/palette';
import type { Theme } from '../foundation/provider';
import { css } from '../foundation/style-instance';
import { colorTokens, fontFamilies, motionDurations } from '../tokens/tokens';
import { codePalette } from './code-palette';

const { blue, gray, white } = palette;

const themed = (make: (theme: Theme) => string) => ({ light: make('light'), dark: make('dark') });

export const frameStyles = themed(theme =>
	css({ border: `1px solid ${codePalette[theme][1]}`, borderRadius: 12, overflow: 'hidden' }),
);

/**
 * `relative` makes the grid the reference for the shadow bands, and `zIndex: 0` keeps the layers 1
 * and 2 inside from competing with the rest of the page.
 */
const gridBaseStyle = css({ position: 'relative', zIndex: 0, display: 'grid', borderRadius: 'inherit' });

/** The panel stands beside the code, above it or nowhere; the expand button takes the whole width below. */
export function gridStyle(panel: 'side' | 'top' | 'none', hasExpandButton: boolean): string {
	const areas = { side: ['code panel'], top: ['panel', 'code'], none: ['code'] }[panel];
	// A grid row must name as many cells as there are columns, so with a side panel the button's
	// area is named twice.
	const expandRow = panel === 'side' ? 'expandButton expandButton' : 'expandButton';
	// A side panel with the button gives the areas `"code panel" "expandButton expandButton"`,
	// columns `auto 38px` and rows `auto 28px`. A top panel without it gives `"panel" "code"`, one
	// column and rows `auto auto`.
	return css([
		gridBaseStyle,
		{
			gridTemplateAreas: [...areas, ...(hasExpandButton ? [expandRow] : [])].map(row => `"${row}"`).join(' '),
			gridTemplateColumns: panel === 'side' ? 'auto 38px' : 'auto',
			gridTemplateRows: [...areas.map(() => 'auto'), ...(hasExpandButton ? ['28px'] : [])].join(' '),
		},
	]);
}

/** Which ends of the lines lie outside. */
export type ScrollState = 'none' | 'left' | 'right' | 'both';

const shadowWidth = 40;
const shadowColors = {
	light: { left: '1px 0 10px 0 rgb(0 0 0 / 25%)', right: '-1px 0 10px rgb(0 0 0 / 25%)' },
	dark: { left: '15px 0 15px 0 rgb(0 0 0 / 30%)', right: '-15px 0 15px 0 rgb(0 0 0 / 30%)' },
};

/** Two bands just outside the code throw their shadows into it, below the panel. */
export function edgeShadows(theme: Theme, state: ScrollState): string {
	// Being absolutely positioned with a grid area, the band is measured against the code's cell,
	// not the whole grid. Panel and expand button have layer 2 and so cover it.
	const band = {
		content: '""',
		position: 'absolute',
		zIndex: 1,
		gridArea: 'code',
		top: 0,
		bottom: 0,
		width: shadowWidth,
		borderRadius: '40%',
		pointerEvents: 'none',
		transition: `box-shadow ${motionDurations.faster}ms ease-in-out`,
	} as const;
	const { left, right } = shadowColors[theme];
	// Each band is moved out by its own width, so just its shadow reaches the code. State `left`
	// means that text is hidden on the left.
	return css({
		'&::before': { ...band, left: -shadowWidth, boxShadow: state === 'left' || state === 'both' ? left : 'none' },
		'&::after': { ...band, right: -shadowWidth, boxShadow: state === 'right' || state === 'both' ? right : 'none' },
	});
}

/**
 * The right corners are square because a side panel adjoins them; `fullWidthCodeStyle` rounds the
 * lower one again. On small screens of high resolution lines wrap instead of scrolling.
 */
export const codeStyles = themed(theme =>
	css({
		gridArea: 'code',
		boxSizing: 'border-box',
		margin: 0,
		padding: '8px 0',
		overflowX: 'auto',
		whiteSpace: 'pre',
		borderRadius: 'inherit',
		borderTopRightRadius: 0,
		borderBottomRightRadius: 0,
		color: codePalette[theme][3],
		backgroundColor: codePalette[theme][0],
		'&:focus-visible': { outline: 'none' },
		'@media (max-device-width: 812px) and (min-resolution: 2dppx)': { whiteSpace: 'pre-wrap' },
	}),
);
export const fullWidthCodeStyle = css({
	borderTopLeftRadius: 0,
	borderBottomLeftRadius: 'inherit',
	borderBottomRightRadius: 'inherit',
});
export const singleLineStyle = css({ display: 'flex', alignItems: 'center', paddingBlock: 6 });
/**
 * `max-height` can be animated only between lengths, so `Code` sets a measured height for both
 * states.
 */
export const foldingStyle = css({
	overflowY: 'hidden',
	transition: `max-height ${motionDurations.slower}ms ease-in-out`,
});

/**
 * The radius of 11px is the frame's 12px less its 1px border, so the lower corners follow the
 * frame's inner edge.
 */
export const expandButtonStyles = themed(theme =>
	css({
		gridArea: 'expandButton',
		zIndex: 2,
		display: 'flex',
		alignItems: 'center',
		justifyContent: 'center',
		gap: 4,
		margin: 0,
		padding: 0,
		border: 'none',
		borderTop: `1px solid ${codePalette[theme][1]}`,
		borderRadius: '0 0 11px 11px',
		fontFamily: fontFamilies.default,
		fontSize: 13,
		color: codePalette[theme][2],
		backgroundColor: codePalette[theme][0],
		cursor: 'pointer',
		transition: `all ${motionDurations.default}ms ease-in-out`,
		'&:hover': { backgroundColor: codePalette[theme][1] },
		'&:focus-visible': {
			outline: 'none',
			color: theme === 'light' ? blue.dark1 : codePalette.dark[2],
			backgroundColor: colorTokens[theme].background.info.focus,
		},
	}),
);

export const chromeStyles = themed(theme =>
	css({
		display: 'flex',
		alignItems: 'center',
		height: 28,
		padding: '0 12px',
		borderRadius: '4px 4px 0 0',
		fontFamily: fontFamilies.default,
		color: theme === 'light' ? gray.dark2 : gray.light1,
		backgroundColor: codePalette[theme][1],
	}),
);
export const chromeTitleStyle = css({ padding: '0 8px', fontSize: 13 });

export const panelStyles = themed(theme =>
	css({
		gridArea: 'panel',
		zIndex: 2,
		display: 'flex',
		alignItems: 'center',
		gap: 4,
		flexShrink: 0,
		backgroundColor: theme === 'light' ? white : gray.dark2,
	}),
);
export const sidePanelStyles = themed(theme =>
	css({
		flexDirection: 'column',
		padding: 6,
		borderLeft: `1px solid ${theme === 'light' ? gray.light2 : gray.dark2}`,
	}),
);
export const topPanelStyles = themed(theme =>
	css({
		justifyContent: 'space-between',
		boxSizing: 'border-box',
		height: 40,
		paddingRight: 8,
		borderBottom: `1px solid ${theme === 'light' ? gray.light2 : gray.dark1}`,
	}),
);
