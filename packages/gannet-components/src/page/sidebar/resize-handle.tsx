import { css, cx, palette } from '@gannet/kit/page';
import clamp from 'lodash/clamp';
import { type PointerEvent, useRef } from 'react';

/** The edge that the handle lies on. */
export const ResizeDirection = { TOP: 'TOP', RIGHT: 'RIGHT', LEFT: 'LEFT' } as const;
export type ResizeDirection = (typeof ResizeDirection)[keyof typeof ResizeDirection];

interface ResizeHandleProps {
	direction: ResizeDirection;
	/** The size of the element that the handle belongs to, in pixels. */
	value: number;
	minValue: number;
	maxValue: number;
	onChange: (value: number) => void;
	title: string;
}

const handleStyle = css({
	appearance: 'none',
	position: 'absolute',
	zIndex: 100,
	margin: 0,
	border: 0,
	padding: 0,
	outline: 'none',
	backgroundColor: palette.blue.light1,
	opacity: 0,
	transition: 'opacity 250ms',
	touchAction: 'none',
	'&::-webkit-slider-thumb': { appearance: 'none', width: 0, height: 0 },
	'&:hover': { opacity: 1, transitionDelay: '250ms' },
	'&:focus-visible, &:active': { opacity: 1, transition: 'none' },
});
const edgeStyles = {
	TOP: css({ top: -2, left: 0, width: '100%', height: 4, cursor: 'ns-resize' }),
	RIGHT: css({ top: 0, right: -2, width: 4, height: '100%', cursor: 'ew-resize' }),
	LEFT: css({ top: 0, left: -2, width: 4, height: '100%', cursor: 'ew-resize' }),
};

/** The bar on an element's edge that changes its size: by dragging, or by the arrow keys as a slider. */
export function ResizeHandle({ direction, value, minValue, maxValue, onChange, title }: ResizeHandleProps) {
	const drag = useRef<{ position: number; size: number }>(null);
	/** Rises in the direction in which the element grows. */
	const positionOf = ({ clientX, clientY }: PointerEvent) =>
		({ RIGHT: clientX, LEFT: -clientX, TOP: -clientY })[direction];

	return (
		<input
			type="range"
			title={title}
			aria-label={title}
			min={minValue}
			max={maxValue}
			value={value}
			onChange={event => onChange(event.currentTarget.valueAsNumber)}
			// The slider doesn't get the press: it would take the place on its few pixels for a value.
			onMouseDown={event => event.preventDefault()}
			onPointerDown={event => {
				if (event.button !== 0) return;
				event.currentTarget.setPointerCapture(event.pointerId);
				drag.current = { position: positionOf(event), size: clamp(value, minValue, maxValue) };
			}}
			onPointerMove={event => {
				if (!drag.current) return;
				const size = Math.round(drag.current.size + positionOf(event) - drag.current.position);
				onChange(clamp(size, minValue, maxValue));
			}}
			onLostPointerCapture={() => {
				drag.current = null;
			}}
			className={cx(handleStyle, edgeStyles[direction])}
		/>
	);
}
