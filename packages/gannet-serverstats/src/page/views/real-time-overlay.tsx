import { useStoreState } from '@gannet/gannet-app-registry/page';
import { css, palette } from '@gannet/gannet-components/page';
import type { KeyboardEvent, PointerEvent } from 'react';
import type { ChartData } from '../core/chart-store';
import { getPosition } from '../core/hover-store';
import { bubbleWidth, plotWidth, strokeWidth, surfaceHeight, surfaceWidth } from './chart-geometry';
import { formatTime } from './format-time';
import { usePerformance } from './performance-context';

const { blue, white } = palette;

const targetStyle = css({ outline: 'none', '&:focus-visible': { stroke: blue.light1, strokeWidth: 2 } });

/** Corners of a triangle that points down. */
const triangleHeight = Math.sqrt(Math.sqrt(3) * 3 * bubbleWidth);
const triangleHalf = triangleHeight / Math.sqrt(3);
const triangle = `M${-triangleHalf},${-triangleHeight / 3}H${triangleHalf}L0,${(2 * triangleHeight) / 3}Z`;

/** Marks the moment whose values are shown, and lets the user choose another one by pointing or with the arrow keys. */
export function RealTimeOverlay({ data, index }: { data: ChartData; index: number }) {
	const { hoverStore } = usePerformance();
	const isAtRest = useStoreState(hoverStore).position === null;
	const last = data.localTime.length - 1;
	const x = isAtRest ? surfaceWidth - bubbleWidth / 2 : getPosition(data, index) * plotWidth + bubbleWidth / 2;

	const follow = ({ clientX, currentTarget }: PointerEvent<SVGElement>) => {
		const { left, width } = currentTarget.getBoundingClientRect();
		hoverStore.moveTo((clientX - left) / width);
	};
	const rest = () => hoverStore.moveTo(null);
	const moveByKey = (event: KeyboardEvent) => {
		const steps: Record<string, number> = { ArrowLeft: -1, ArrowDown: -1, ArrowRight: 1, ArrowUp: 1 };
		const ends: Record<string, number> = { Home: 0, End: last };
		let next = ends[event.key] ?? index + (steps[event.key] ?? 0);
		if (!(event.key in steps || event.key in ends)) return;
		event.preventDefault();
		while (data.skip[next]) next += steps[event.key] ?? 1;
		hoverStore.moveTo(next >= last ? null : getPosition(data, Math.max(next, 0)));
	};
	return (
		<>
			<g className="serverstats-overlay-group" transform={`translate(${x})`}>
				<line className="serverstats-overlay-line" y1={surfaceHeight} y2={0} stroke={white} strokeWidth={strokeWidth} />
				<path
					className="serverstats-overlay-triangle"
					d={triangle}
					fill={white}
					stroke={white}
					strokeWidth={strokeWidth}
				/>
			</g>
			<rect
				className={`serverstats-overlay-mouse-target ${targetStyle}`}
				x={bubbleWidth / 2}
				y={bubbleWidth / 2}
				width={plotWidth}
				height={surfaceHeight - bubbleWidth / 2}
				fill="none"
				pointerEvents="all"
				role="slider"
				tabIndex={0}
				aria-label={`Moment of ${data.labels.title}`}
				aria-valuemin={0}
				aria-valuemax={last}
				aria-valuenow={index}
				aria-valuetext={formatTime(data.localTime[index])}
				onPointerEnter={follow}
				onPointerMove={follow}
				onPointerLeave={rest}
				onKeyDown={moveByKey}
				onBlur={rest}
			/>
		</>
	);
}
