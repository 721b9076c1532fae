/*
 * Picks the drawing that suits a type of value and places it, with margins, on a Chart. Numbers
 * become a bar chart, booleans a stacked bar, dates and ObjectIds a time chart, and texts one or
 * the other depending on how many bars there are. The field, condition and changeQuery pass
 * through untouched to the drawing, which handles the choosing.
 */
import type { AnalyzedType } from '@gannet/veltodb-schema';
import { memo, useMemo } from 'react';
import { ChoosableBarChart } from './bar-chart';
import { countBooleans, countNumbers, toTextBars } from './bars';
import { Chart } from './chart';
import type { FieldCondition } from './choices';
import { StackedBar } from './stacked-bar';
import { TimeChart } from './time-chart';

interface DrawingProps extends FieldCondition {
	type: AnalyzedType;
	width: number;
	height: number;
}

function NumberChart({ type, height, ...chart }: DrawingProps) {
	const { bars, ends } = useMemo(() => countNumbers(type), [type]);
	// Ranges have captions only under the outer bars, for the least and greatest value; bars of
	// single values show their counts.
	const captions = ends
		? bars.map((_, index) =>
				index === 0 ? `min: ${ends[0]}` : index === bars.length - 1 ? `max: ${ends[1]}` : undefined,
			)
		: bars.map(({ count }) => String(count));
	return <ChoosableBarChart {...chart} isRange bars={bars} height={height - 10} captions={captions} />;
}

/** So few texts stand in one bar. */
const maxStacked = 5;

function TextChart({ type, ...chart }: DrawingProps) {
	const bars = useMemo(() => toTextBars(type), [type]);
	if (bars.length <= maxStacked) return <StackedBar {...chart} bars={bars} />;
	// There may be rarer texts that have no bar.
	return <ChoosableBarChart {...chart} bars={bars} total={type.count} />;
}

function BooleanChart({ type, ...chart }: DrawingProps) {
	const bars = useMemo(() => countBooleans(type), [type]);
	return <StackedBar {...chart} bars={bars} />;
}

const drawings = {
	number: NumberChart,
	string: TextChart,
	boolean: BooleanChart,
	date: TimeChart,
	objectid: TimeChart,
};

type ChartKind = keyof typeof drawings;
/**
 * Object.hasOwn keeps out inherited names such as toString, which the in operator would accept.
 */
export const isChartKind = (name: string): name is ChartKind => Object.hasOwn(drawings, name);

const height = 100;
/**
 * At a width of 700 the drawing gets 700 - 40 - 1 = 659 by 100 - 20 = 80 pixels; a card narrower
 * than the margin gives a width of 0, not a negative one.
 */
const margin = { left: 40, y: 10 };

/** How the values of a type are spread. Its parts put values into the filter. */
export const Distribution = memo(function Distribution({
	kind,
	width,
	...chart
}: Omit<DrawingProps, 'height'> & { kind: ChartKind }) {
	const Drawing = drawings[kind];
	return (
		<Chart width={width} height={height}>
			<g transform={`translate(${margin.left} ${margin.y})`}>
				<Drawing {...chart} width={Math.max(width - margin.left - 1, 0)} height={height - 2 * margin.y} />
			</g>
		</Chart>
	);
});
