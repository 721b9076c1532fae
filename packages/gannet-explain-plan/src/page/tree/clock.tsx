/*
 * Draws a clock face in SVG that shows which part of the plan's time one stage took. The stage's
 * two cumulative times become fractions of a full turn, and each arc is cut out of a whole circle
 * with a dash pattern. Their difference, the stage's own time, stands in the middle.
 */
import { css, palette, Tooltip, useDarkMode } from '@gannet/gannet-components/page';
import type { PlanNode } from './plan-nodes';
import { formatStageTime } from './stage-time';

const { black, blue, gray, white } = palette;

const size = 50;
const arcWidth = 5;
/**
 * A stroke lies half on each side of its circle, so a radius of 22.5 makes the rim end at the edge
 * of the square.
 */
const radius = (size - arcWidth) / 2;
const circumference = 2 * Math.PI * radius;

const clockStyle = css({ position: 'relative', flex: 'none', width: size, height: size });
const timeStyle = css({
	position: 'absolute',
	inset: 0,
	display: 'flex',
	flexDirection: 'column',
	alignItems: 'center',
	justifyContent: 'center',
	fontSize: 12,
	lineHeight: '12px',
});
const colors = {
	light: { disc: white, rim: gray.light2, before: gray.base, own: blue.base },
	dark: { disc: black, rim: gray.dark2, before: gray.light1, own: blue.light1 },
};

/** The eight marks from 70 % of the way to the rim. */
const ticks = Array.from({ length: 8 }, (_, index) => {
	const at = (part: number) => {
		const angle = (index * Math.PI) / 4;
		return [size / 2 + Math.sin(angle) * radius * part, size / 2 - Math.cos(angle) * radius * part].map(Math.round);
	};
	return `M${at(0.7)}L${at(1)}`;
}).join('');

/** Shows when a stage was at work, as a part of the time that the whole plan took. */
export function Clock({ node, totalTime }: { node: PlanNode; totalTime: number }) {
	const { prevStageExecTimeMS: before, curStageExecTimeMS: until } = node;
	const { disc, rim, ...arcs } = colors[useDarkMode() ? 'dark' : 'light'];
	const ownTime = until - before;
	const { value, unit } = formatStageTime(ownTime);
	// A total of 0 gives empty arcs instead of a division by zero.
	const partOf = (time: number) => (totalTime ? time / totalTime : 0);
	// The gap after the dash hides the rest of the circle, and the negative offset moves the dash
	// forward from the top. With a total of 100, times of 25 and 75 give half a circumference that
	// starts after a quarter turn. If the end comes before the start, the length stays 0.
	const arc = (color: string, from: number, to: number) => (
		<circle
			cx={size / 2}
			cy={size / 2}
			r={radius}
			fill="none"
			stroke={color}
			strokeWidth={arcWidth}
			strokeDasharray={`${Math.max(0, to - from) * circumference} ${circumference}`}
			strokeDashoffset={-from * circumference}
			transform={`rotate(-90 ${size / 2} ${size / 2})`}
		/>
	);
	return (
		<Tooltip
			trigger={
				<span className={clockStyle}>
					<svg width={size} height={size} aria-hidden>
						<circle cx={size / 2} cy={size / 2} r={radius} fill={disc} stroke={rim} strokeWidth={arcWidth} />
						<path d={ticks} stroke={rim} />
						{arc(arcs.before, 0, partOf(before))}
						{arc(arcs.own, partOf(before), partOf(until))}
					</svg>
					<span className={timeStyle}>
						<strong>{value}</strong> <span>{unit}</span>
					</span>
				</span>
			}
		>
			The clock represents the total time the query took to complete. The blue clock segment is the time taken by the
			highlighted stage ({ownTime} ms). The gray clock segment is the time taken by preceding stages.
		</Tooltip>
	);
}
