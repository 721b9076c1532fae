/*
 * Draws the lines of one chart as SVG paths and lets them slide in from the right. New data are
 * drawn at their final places at once; an animation then starts the group one point further right
 * and moves it back within a second. The clip path cuts off what sticks out of the plot meanwhile.
 */
import { css } from '@gannet/gannet-components/page';
import { curveMonotoneX, line } from 'd3-shape';
import { useId, useLayoutEffect, useRef } from 'react';
import type { ChartData } from '../core/chart-store';
import { getPosition } from '../core/hover-store';
import { plotHeight, plotWidth, strokeWidth } from './chart-geometry';

/**
 * A hidden line stays in the document with opacity 0, so that it can fade.
 */
const lineStyle = css({ transition: 'opacity 100ms' });

interface MultiLineGraphProps {
	className: string;
	data: ChartData;
	sets: ChartData['dataSets'];
	/** The upper end of the scale. */
	max: number;
	/** By the places of the sets. */
	colors: readonly string[];
	/** Names of lines that the user doesn't want to see. */
	hidden: readonly string[];
}

/** One line for each set, which moves on by a point in each second. */
export function MultiLineGraph({ className, data, sets, max, colors, hidden }: MultiLineGraphProps) {
	// The id must be unique in the whole document, as several charts are on the page.
	const clipId = useId();
	const lines = useRef<SVGGElement>(null);
	// A layout effect runs before the browser paints, so the lines don't flash at their final
	// places first.
	useLayoutEffect(() => {
		if (data.paused || matchMedia('(prefers-reduced-motion: reduce)').matches) return;
		// With a plot of 425 pixels and 60 points this is about 7.1 pixels.
		const transform = [`translateX(${plotWidth / data.xLength}px)`, 'none'];
		const slide = lines.current?.animate({ transform }, { duration: 1000, easing: 'linear' });
		// Ends the old slide when new data come early, so that two never overlap.
		return () => slide?.cancel();
	}, [data]);

	// Leaves room for the stroke: with a plot height of 75, the value 0 lies at 73 and max at 1,
	// where the upper edge of the line touches 0.
	const bottom = plotHeight - strokeWidth;
	const draw = line<number>()
		.defined((_, index) => !data.skip[index])
		.x((_, index) => getPosition(data, index) * plotWidth)
		.y(value => bottom + (value / max) * (strokeWidth / 2 - bottom))
		.curve(curveMonotoneX);
	return (
		<g className={className} clipPath={`url(#${clipId})`}>
			<clipPath id={clipId}>
				<rect width={plotWidth} height={plotHeight + strokeWidth} />
			</clipPath>
			<g ref={lines}>
				{sets.map(({ line, count }, place) => (
					<path
						key={line}
						className={`line ${lineStyle}`}
						d={draw(count) ?? undefined}
						fill="none"
						stroke={colors[place]}
						strokeWidth={strokeWidth}
						opacity={hidden.includes(line) ? 0 : 1}
					/>
				))}
			</g>
		</g>
	);
}
