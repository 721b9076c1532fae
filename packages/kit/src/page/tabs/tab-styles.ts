/*
 * Styles for the strip of tabs and its titles, split into base, size and colour parts that are
 * meant to be combined on one element. The underline is the title's ::after element: the base
 * style gives it shape and motion, and the colour styles make it visible for the selected, hovered
 * or focused state. Colours are grouped by theme first and by state second.
 */
import { palette } from '../foundation/palette';
import { css } from '../foundation/style-instance';
import {
	borderRadii,
	colorTokens,
	fontFamilies,
	fontWeightValues,
	motionDurations,
	textScales,
} from '../tokens/tokens';

const { blue, gray, green, white } = palette;

/**
 * Shared by the text colour and the underline, so both change at the same pace.
 */
const transition = `${motionDurations.default}ms ease-in-out`;

// The line is a ground, so that the underline of the selected tab covers it.
const strip = (color: string) =>
	css({
		display: 'flex',
		alignItems: 'stretch',
		justifyContent: 'space-between',
		background: `linear-gradient(to top, ${color} 1px, transparent 1px)`,
	});

export const stripStyles = {
	light: strip(colorTokens.light.border.secondary.default),
	dark: strip(colorTokens.dark.border.secondary.default),
};

/**
 * Tabs that do not fit can be scrolled sideways, though no scrollbar is shown.
 */
export const tabListStyle = css({
	display: 'flex',
	width: '100%',
	padding: 0,
	listStyle: 'none',
	overflowX: 'auto',
	scrollbarWidth: 'none',
});

export const inlineChildrenStyle = css({ display: 'flex', alignItems: 'center', gap: 8 });

/**
 * The relative position anchors the underline to the title. The line is transparent at rest and
 * widens from 0.8 through 0.95 on hover to the full width while pressed.
 */
export const titleStyle = css({
	position: 'relative',
	display: 'inline-flex',
	flexDirection: 'column',
	alignItems: 'flex-start',
	justifyContent: 'center',
	boxSizing: 'border-box',
	maxWidth: 300,
	margin: 0,
	border: 'none',
	padding: '12px 16px',
	background: 'transparent',
	fontFamily: fontFamilies.default,
	fontWeight: fontWeightValues.medium,
	textDecoration: 'none',
	transition: `color ${transition}`,
	'&:focus:not(:disabled)': { outline: 'none', fontWeight: fontWeightValues.bold },
	'&::after': {
		content: '""',
		position: 'absolute',
		bottom: 0,
		left: 0,
		right: 0,
		height: 4,
		borderRadius: `${borderRadii[100]}px ${borderRadii[100]}px 0 0`,
		backgroundColor: 'transparent',
		transform: 'scaleX(0.8)',
		transition: `all ${transition}`,
	},
	'&:hover::after': { transform: 'scaleX(0.95)' },
	'&:active::after': { transform: 'scaleX(1)' },
});

/** An invisible bold copy of the text, so that a title keeps its width when it turns bold. */
export const boldRoomStyle = css({
	height: 0,
	visibility: 'hidden',
	fontWeight: fontWeightValues.bold,
	'&::before': { content: 'attr(data-text)' },
});

/**
 * Keyed by the base font size, 13 or 16.
 */
export const titleHeights = { 13: css({ height: 44 }), 16: css({ height: 52 }) };

/**
 * Replaces the height and padding of a normal title and halves the underline from 4px to 2px.
 */
export const smallTitleStyle = css({
	...textScales.body1,
	height: 32,
	padding: '6px 8px',
	'&::after': { height: 2 },
});

/**
 * Cuts long names with an ellipsis, which needs the hidden overflow and the single line; the
 * title's maxWidth of 300 sets the limit.
 */
export const titleContentStyle = css({
	display: 'block',
	width: '100%',
	overflow: 'hidden',
	whiteSpace: 'nowrap',
	textOverflow: 'ellipsis',
	svg: { verticalAlign: 'text-bottom', marginRight: 4 },
});

/**
 * The look is repeated under hover because the base style's hover rule would otherwise shrink the
 * underline of a selected tab to 0.95.
 */
const selected = (color: string) => {
	const look = {
		color,
		fontWeight: fontWeightValues.bold,
		'&::after': { backgroundColor: green.dark1, transform: 'scaleX(1)' },
	};
	return css({ ...look, '&:hover': look });
};
const unselected = (color: string, underline: string) =>
	css({ '&:hover': { cursor: 'pointer', color, '&::after': { backgroundColor: underline } } });
const disabled = (color: string) => css({ cursor: 'not-allowed', color });
/**
 * Bound to focus-visible, so a mouse click does not normally bring up the blue line.
 */
const focused = (color: string) => css({ '&:focus-visible': { color, '&::after': { backgroundColor: blue.light1 } } });

export const titleColors = {
	light: {
		rest: css({ color: gray.dark1 }),
		selected: selected(green.dark2),
		unselected: unselected(gray.dark3, gray.light2),
		disabled: disabled(gray.light1),
		focused: focused(blue.base),
	},
	dark: {
		rest: css({ color: gray.light1 }),
		selected: selected(gray.light2),
		unselected: unselected(white, gray.dark2),
		disabled: disabled(gray.dark2),
		focused: focused(blue.light1),
	},
};
