import { scaleBand } from 'd3-scale';
import { useMemo } from 'react';
import { type Bar, type Coverage, countAll } from './bars';
import { explainBars, groundColors, lineColors, useFill, useThemed } from './chart';
import { Choices, type FieldCondition } from './choices';
import { createPercentFormat } from './percentages';

interface BarChartProps {
	bars: readonly Bar[];
	/** What their shares are parts of, if they don't make up the whole. */
	total?: number;
	width: number;
	height: number;
	/** Texts below the bars, by their places. */
	captions?: readonly (string | undefined)[];
	/** Centres all captions; otherwise the outer ones keep inside the chart. */
	isCentred?: boolean;
}

/** How many of the sample have each value. The bars of a range are in the order of their numbers. */
export function ChoosableBarChart({
	isRange,
	field,
	condition,
	changeQuery,
	...chart
}: BarChartProps & FieldCondition & { isRange?: boolean }) {
	const { bars, width, height } = chart;
	const place = useBands(bars.length, width);
	const spans = useMemo(() => bars.map((_, index) => place(index)), [bars, place]);
	return (
		<>
			<Legend {...chart} />
			<Choices
				bars={bars}
				spans={spans}
				isRange={isRange}
				field={field}
				condition={condition}
				changeQuery={changeQuery}
				width={width}
				height={height}
			>
				{getProps => <Bars {...chart} getProps={getProps} />}
			</Choices>
			<Captions {...chart} />
		</>
	);
}

/** The same to look at only, before a grey ground. */
export function PlainBarChart(chart: BarChartProps) {
	return (
		<>
			<Bars {...chart} hasGround />
			<Captions {...chart} />
		</>
	);
}

function useBands(count: number, width: number) {
	return useMemo(() => {
		const scale = scaleBand<number>()
			.domain(Array.from({ length: count }, (_, index) => index))
			.range([0, width])
			.paddingInner(0.3);
		return (index: number) => {
			const start = scale(index) ?? 0;
			return { start, end: start + scale.bandwidth() };
		};
	}, [count, width]);
}

interface BarsProps extends BarChartProps {
	hasGround?: boolean;
	getProps?: (index: number) => { coverage?: Coverage; option: object };
}

function Bars({ bars, total, width, height, hasGround, getProps }: BarsProps) {
	const place = useBands(bars.length, width);
	const hints = useMemo(() => explainBars(bars, total), [bars, total]);
	const getFill = useFill();
	const ground = useThemed(groundColors);
	const highest = Math.max(...bars.map(({ count }) => count), 1);
	return bars.map((bar, index) => {
		const { start, end } = place(index);
		const { coverage, option } = getProps?.(index) ?? {};
		const barHeight = (bar.count / highest) * height;
		const column = { x: start, width: end - start };
		return (
			<g key={index} {...option} {...hints[index]}>
				{/* This rectangle lets low bars be pointed at over their whole height. */}
				<rect {...column} height={height} {...(hasGround ? { className: ground } : { fill: 'transparent' })} />
				<rect {...column} y={height - barHeight} height={barHeight} fill={getFill(coverage)} />
			</g>
		);
	});
}

function Captions({ bars, width, height, captions, isCentred }: BarChartProps) {
	const place = useBands(bars.length, width);
	const last = bars.length - 1;
	return (
		<g aria-hidden>
			{captions?.map((caption, index) => {
				if (caption === undefined) return null;
				const { start, end } = place(index);
				const anchor = isCentred || (index > 0 && index < last) ? 'middle' : index === 0 ? 'start' : 'end';
				const x = { start, middle: (start + end) / 2, end }[anchor];
				return (
					<text key={index} x={x} y={height + 5} dominantBaseline="hanging" textAnchor={anchor}>
						{caption}
					</text>
				);
			})}
		</g>
	);
}

/** The largest share, half of it and none, left of the chart. */
function Legend({ bars, total = countAll(bars), width, height }: BarChartProps) {
	const line = useThemed(lineColors);
	if (!total) return;
	const largest = (Math.max(...bars.map(({ count }) => count)) / total) * 100;
	const format = createPercentFormat(largest);
	return (
		<g aria-hidden>
			{[1, 0.5, 0].map(level => {
				const y = height * (1 - level);
				return (
					<g key={level}>
						<text x={-5} y={y} dominantBaseline="middle" textAnchor="end">
							{format(largest * level, true)}
						</text>
						<line className={line} x1={0} x2={width} y1={y} y2={y} />
					</g>
				);
			})}
		</g>
	);
}
