import clamp from 'lodash/clamp';
import type { CSSProperties } from 'react';
import { css, cx } from '../foundation/style-instance';
import type { Justify, Side } from '../popover/placement';
import type { ReferencePosition } from '../popover/popover';

/** Corner radius of the bubble, and how close the notch may come to its corners. */
export const bubbleInset = 16;
const width = 26;
const height = 8;

const boxStyle = css({
	position: 'absolute',
	width,
	height: width,
	margin: 'auto',
	overflow: 'hidden',
	pointerEvents: 'none',
});
const drawingStyle = css({ position: 'absolute', width, height: width, margin: 0 });

// The box begins one pixel inside the bubble's edge; the drawing, centred in a square, is pushed against that edge.
const outside = 'calc(100% - 1px)';
const push = -(width - height) / 2;
const sides = {
	top: { box: css({ top: outside, left: 0, right: 0 }), drawing: css({ top: push, left: 0 }) },
	bottom: {
		box: css({ bottom: outside, left: 0, right: 0 }),
		drawing: css({ bottom: push, left: 0, transform: 'rotate(180deg)' }),
	},
	left: {
		box: css({ left: outside, top: 0, bottom: 0 }),
		drawing: css({ left: push, top: 0, transform: 'rotate(-90deg)' }),
	},
	right: {
		box: css({ right: outside, top: 0, bottom: 0 }),
		drawing: css({ right: push, top: 0, transform: 'rotate(90deg)' }),
	},
};

/** How bubble and notch have to stand for the notch to point at the middle of the trigger, or near it if that is wide. */
export function placeNotch(
	side: Side,
	justify: Justify,
	trigger: ReferencePosition,
): { bubble: CSSProperties; notch: CSSProperties } {
	const isBeside = side === 'left' || side === 'right';
	const ideal = (isBeside ? trigger.height : trigger.width) / 2 - width / 2;
	const distance = clamp(ideal, bubbleInset, (isBeside ? 2 : 3) * bubbleInset);
	const minWidth = 2 * distance + width;
	if (justify === 'middle') return { bubble: { minWidth }, notch: {} };

	// A notch can't come as near to the corner as a small trigger asks for: the bubble moves instead.
	const missing = Math.max(bubbleInset - ideal, 0);
	const move = justify === 'start' ? -missing : missing;
	const [start, end] = isBeside ? (['top', 'bottom'] as const) : (['left', 'right'] as const);
	return {
		bubble: { minWidth, transform: `translate${isBeside ? 'Y' : 'X'}(${move}px)` },
		notch: justify === 'start' ? { [start]: distance, [end]: 'auto' } : { [start]: 'auto', [end]: distance },
	};
}

export function Notch({ side, style, fill }: { side: Side; style: CSSProperties; fill: string }) {
	return (
		<div className={cx(boxStyle, sides[side].box)} style={style}>
			<svg className={cx(drawingStyle, sides[side].drawing)} viewBox={`0 0 ${width} ${height}`} aria-hidden>
				<path d="M0 0h26v1c-5 0-7.5 1.6-9.4 4.4L15 7.2a2.4 2.4 0 0 1-4 0L9.4 5.4C7.5 2.6 5 1 0 1z" fill={fill} />
			</svg>
		</div>
	);
}
