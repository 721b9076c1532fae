/*
 * Holds the measures, colours and styles that the stages of a pipeline and its counter are drawn
 * with. Styles come in pairs: a constant for what is the same everywhere, and a function for what
 * depends on theme or size. An element needs both classes, since the pseudo-elements that form its
 * shape get their content from the one and their colour from the other. Clip paths cut the arrows
 * and notches, so neighbours have to overlap by matching amounts to look like one chain.
 */
import { palette } from '../foundation/palette';
import type { Theme } from '../foundation/provider';
import { css } from '../foundation/style-instance';
import { fontFamilies, fontWeightValues, motionDurations } from '../tokens/tokens';

const { blue } = palette;

export const PipelineSize = { XSmall: 'xsmall', Small: 'small', Normal: 'normal', Large: 'large' } as const;
export type PipelineSize = (typeof PipelineSize)[keyof typeof PipelineSize];

/**
 * Pixels throughout.
 */
interface Dimensions {
	height: number;
	fontSize: number;
	padding: number;
	/**
	 * Replaces the left padding of the first stage, which has no notch.
	 */
	firstPadding: number;
	/** How far a stage reaches into the one before it. */
	overlap: number;
	/**
	 * Widths of the notch on the left and of the arrow on the right, for stages and counter alike.
	 */
	leftEnd: number;
	rightEnd: number;
	/**
	 * The negative margin does for the counter what overlap does for a stage. The padding exceeds
	 * both ends in each size, which keeps the number clear of the cut parts.
	 */
	counter: { minWidth: number; marginLeft: number; padding: number };
}

const dimensions: Record<PipelineSize, Dimensions> = {
	xsmall: {
		height: 22,
		fontSize: 13,
		padding: 6,
		firstPadding: 10,
		overlap: 3,
		leftEnd: 7,
		rightEnd: 9,
		counter: { minWidth: 44, marginLeft: -6, padding: 18 },
	},
	small: {
		height: 28,
		fontSize: 13,
		padding: 6,
		firstPadding: 10,
		overlap: 6,
		leftEnd: 9,
		rightEnd: 11,
		counter: { minWidth: 48, marginLeft: -8, padding: 21 },
	},
	normal: {
		height: 36,
		fontSize: 13,
		padding: 8,
		firstPadding: 12,
		overlap: 7,
		leftEnd: 13,
		rightEnd: 13,
		counter: { minWidth: 54, marginLeft: -9, padding: 23 },
	},
	large: {
		height: 48,
		fontSize: 18,
		padding: 12,
		firstPadding: 15,
		overlap: 8,
		leftEnd: 13,
		rightEnd: 15,
		counter: { minWidth: 66, marginLeft: -11, padding: 28 },
	},
};

/**
 * The themes mirror each other: the stage colour of one is the text colour of the other. A hovered
 * counter takes the colour of the stages, and its ring the colour that the counter has at rest.
 */
const colors = {
	light: { stage: blue.light2, text: blue.dark1, counter: blue.light3, hoveredCounter: blue.light2, ring: blue.light3 },
	dark: { stage: blue.dark1, text: blue.light2, counter: blue.dark2, hoveredCounter: blue.dark1, ring: blue.dark2 },
};

/** Each end is an arrow, which the next one's notch takes up. */
const arrow = 'polygon(0 0, 100% 50%, 0 100%)';
/**
 * Runs round the box and then in to the middle of the right edge, which cuts out exactly the
 * triangle that the arrow fills.
 */
const notch = 'polygon(0 0, 100% 0, 100% 100%, 0 100%, 100% 50%)';

export const stripStyle = css({ display: 'flex', fontFamily: fontFamilies.default, fontWeight: 600 });
export const stripSizes = (size: PipelineSize) =>
	css({ height: dimensions[size].height, fontSize: dimensions[size].fontSize });

// What doesn't fit wraps onto a line that nobody sees.
export const listStyle = css({
	flexGrow: 1,
	display: 'flex',
	flexWrap: 'wrap',
	minWidth: 74,
	height: '100%',
	margin: 0,
	padding: 0,
	overflow: 'hidden',
	listStyle: 'none',
});

/**
 * Both ends are moved 1px over the label so that no seam shows between them. The first stage gets
 * no content for its notch and so starts straight.
 */
export const stageStyle = css({
	flexGrow: 1,
	display: 'flex',
	height: '100%',
	whiteSpace: 'nowrap',
	'&::before, &::after': { flexShrink: 0, height: '100%' },
	'&::after': { content: '""', transform: 'translateX(-1px)', clipPath: arrow },
	'&:not(:first-of-type)::before': { content: '""', transform: 'translateX(1px)', clipPath: notch },
});
/**
 * In the normal size the arrow is 13 wide and the next stage moves 7 to the left, which leaves 6
 * between arrow and notch, or 8 with the two shifts of 1px.
 */
export const stageLook = (theme: Theme, size: PipelineSize) => {
	const { leftEnd, rightEnd, overlap } = dimensions[size];
	return css({
		'&::before, &::after': { backgroundColor: colors[theme].stage },
		'&::before': { width: leftEnd },
		'&::after': { width: rightEnd },
		'&:not(:first-of-type)': { marginLeft: -overlap },
	});
};
/**
 * The selector needs the label to be a direct child of the list item; only the outer left corners
 * of the strip are round.
 */
export const labelStyle = css({
	flexGrow: 1,
	display: 'flex',
	alignItems: 'center',
	justifyContent: 'center',
	'li:first-of-type > &': { borderRadius: '5px 0 0 5px' },
});
/**
 * For the first label the more specific selector wins on the left: in the normal size it has 12
 * there and 8 on the right.
 */
export const labelLook = (theme: Theme, size: PipelineSize) => {
	const { padding, firstPadding } = dimensions[size];
	return css({
		paddingInline: padding,
		color: colors[theme].text,
		backgroundColor: colors[theme].stage,
		'li:first-of-type > &': { paddingLeft: firstPadding },
	});
};

/** The ring shows round the counter's body while it is hovered or focused. */
export const counterStyle = css({
	flexGrow: 1,
	position: 'relative',
	display: 'flex',
	alignItems: 'center',
	justifyContent: 'center',
	isolation: 'isolate',
	whiteSpace: 'nowrap',
	cursor: 'default',
	outline: 'none',
	fontWeight: fontWeightValues.bold,
	'&::before, &::after': {
		content: '""',
		position: 'absolute',
		zIndex: -1,
		transition: `background-color ${motionDurations.slower}ms ease-in-out`,
	},
	'&::before': { inset: '-3px -4px', backgroundColor: 'transparent' },
	'&::after': { inset: 0 },
});
/**
 * Body and ring get the same clip path, each measured on its own box, so the larger ring stands
 * out evenly behind the body. The focus colour comes after the hover colour and wins when both
 * apply.
 */
export const counterLook = (theme: Theme, size: PipelineSize) => {
	const { leftEnd, rightEnd, counter } = dimensions[size];
	const { text, ring, counter: body, hoveredCounter } = colors[theme];
	// Where the arrow begins: in the normal size, 13px before the right edge.
	const right = `calc(100% - ${rightEnd}px)`;
	return css({
		minWidth: counter.minWidth,
		marginLeft: counter.marginLeft,
		paddingInline: counter.padding,
		boxSizing: 'border-box',
		color: text,
		'&::before, &::after': {
			clipPath: `polygon(0 0, ${right} 0, 100% 50%, ${right} 100%, 0 100%, ${leftEnd}px 50%)`,
		},
		'&::after': { backgroundColor: body },
		'&:hover::before': { backgroundColor: ring },
		'&:hover::after': { backgroundColor: hoveredCounter },
		'&:focus-visible::before': { backgroundColor: blue.light1 },
	});
};
