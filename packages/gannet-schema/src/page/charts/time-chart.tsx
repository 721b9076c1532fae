/*
 * Draws the dates of a field as thin lines along a time axis, below two bar charts that count the
 * same dates by weekday and by hour. The analysed type becomes one list of marks, from which
 * hints, counts and positions are derived and memoized. Hints, spans and options are looked up by
 * the index of a mark, so they have to keep the order of the marks.
 */
import { Icon } from '@gannet/gannet-components/page';
import type { AnalyzedType } from '@gannet/veltodb-schema';
import { scaleTime } from 'd3-scale';
import { memo, type ReactNode, type SVGProps, useMemo } from 'react';
import { PlainBarChart } from './bar-chart';
import { countHours, countWeekdays, toMarks } from './bars';
import { explainBars, useFill } from './chart';
import { Choices, type FieldCondition } from './choices';

interface TimeChartProps extends FieldCondition {
	type: AnalyzedType;
	width: number;
	height: number;
}

/** From so many lines on they show by their depth where most of them are. */
const crowd = 200;

/** Hours whose names are written below their bars. */
const namedHours = [0, 6, 12, 18, 23];

/** Moments on a line of time, and how they are spread over the week and the day. */
export function TimeChart({ type, width, height, ...condition }: TimeChartProps) {
	const marks = useMemo(() => toMarks(type), [type]);
	const hints = useMemo(() => explainBars(marks), [marks]);
	const weekdays = useMemo(() => countWeekdays(marks), [marks]);
	const hours = useMemo(() => countHours(marks), [marks]);
	const first = marks[0];
	const last = marks.at(-1);
	// Hooks must run in every render, so the case without marks is handled in here and the early
	// return comes after the last hook. The marks have to be in order of time, as the first and
	// the last are the ends of the scale. If both are the same moment, d3 puts it in the middle:
	// at 150 for a width of 300.
	const spans = useMemo(() => {
		if (!first || !last) return [];
		const scale = scaleTime().domain([first.time, last.time]).range([0, width]);
		return marks.map(({ time }) => ({ start: scale(time), end: scale(time) }));
	}, [marks, first, last, width]);
	const getFill = useFill();
	const top = Math.floor(height / 2 + 15);
	const bottom = Math.floor(height - 10);
	const profileHeight = height / 2 - 20;
	// One part is for the weekdays, two and a half are for the hours. A width of 700 gives a part
	// of 200: the weekdays take 180, the hours begin at 220 and take 480, up to the right edge.
	const part = width / 3.5;
	if (!first || !last) return;
	return (
		<>
			<Profile glyph="Calendar" x={0} iconY={profileHeight / 2}>
				<PlainBarChart
					bars={weekdays}
					width={part - 20}
					height={profileHeight}
					captions={weekdays.map(({ label }) => label[0])}
					isCentred
				/>
			</Profile>
			<Profile glyph="Clock" x={part + 20} iconY={profileHeight / 2}>
				<PlainBarChart
					bars={hours}
					width={Math.max(part * 2.5 - 20, 0)}
					height={profileHeight}
					captions={hours.map(({ label }, hour) => (namedHours.includes(hour) ? label : undefined))}
				/>
			</Profile>
			<Choices {...condition} bars={marks} spans={spans} isRange width={width} top={top} height={bottom - top}>
				{getProps =>
					marks.map((_, index) => {
						const { coverage, option } = getProps(index);
						const { start: x } = spans[index];
						return (
							<Line
								key={index}
								{...(option as object)}
								{...hints[index]}
								x1={x}
								x2={x}
								y1={top}
								y2={bottom}
								stroke={getFill(coverage)}
								opacity={marks.length > crowd ? 0.3 : 1}
							/>
						);
					})
				}
			</Choices>
			<g aria-hidden>
				<text y={bottom + 5} dominantBaseline="hanging">
					{first.label === last.label ? `inserted: ${first.label}` : `first: ${first.label}`}
				</text>
				{first.label !== last.label && (
					<text x={width} y={bottom + 5} dominantBaseline="hanging" textAnchor="end">
						last: {last.label}
					</text>
				)}
			</g>
		</>
	);
}

/** Drawn anew only when it changes itself: another filter changes a few of a thousand lines. */
const Line = memo((props: SVGProps<SVGLineElement>) => <line {...props} />);

interface ProfileProps {
	glyph: 'Calendar' | 'Clock';
	x: number;
	iconY: number;
	children: ReactNode;
}

/**
 * The icon begins 20 to the left of x, so for an x of 0 it lies outside the chart's own origin.
 * Taking off 7, half its size, centres it on iconY.
 */
const Profile = ({ glyph, x, iconY, children }: ProfileProps) => (
	<g transform={`translate(${x})`}>
		<g transform={`translate(-20 ${iconY - 7})`}>
			<Icon glyph={glyph} size={14} role="presentation" />
		</g>
		{children}
	</g>
);
