/*
 * Turns an edge and the places of its two nodes into SVG path strings: one for the line and one
 * for the marker at each end. The sides are chosen first, because both the end points and the
 * directions of the markers follow from them.
 */
import { getSmoothStepPath, Position } from '@xyflow/react';
import { getRowCenter, nodeWidth } from './node-size';
import type { DiagramEdge, Marker } from './records';

interface Place {
	x: number;
	y: number;
}

/** How far an edge goes straight before it turns. */
const stub = 28;

/**
 * The direction is 1 for a right side and -1 for a left one, so a marker reaches away from its
 * node.
 */
const markers: Record<Marker, (x: number, y: number, direction: number) => string> = {
	one: (x, y, direction) => `M${x + 8 * direction} ${y - 6}v12`,
	many: (x, y, direction) => `M${x} ${y - 6}L${x + 12 * direction} ${y}L${x} ${y + 6}`,
};

/** Draws an edge between the facing sides of two nodes; where one stands above the other, round their right sides. */
export function drawEdge(source: Place, target: Place, edge: DiagramEdge) {
	// With a width of 256, a source at 0 and a target at 300 face each other; a target at 200
	// overlaps, so both ends go right.
	const [sourcePosition, targetPosition] =
		source.x + nodeWidth < target.x
			? [Position.Right, Position.Left]
			: target.x + nodeWidth < source.x
				? [Position.Left, Position.Right]
				: [Position.Right, Position.Right];
	const getEnd = ({ x, y }: Place, row: number, position: Position) => ({
		x: position === Position.Right ? x + nodeWidth : x,
		y: y + getRowCenter(row),
		direction: position === Position.Right ? 1 : -1,
	});
	const start = getEnd(source, edge.sourceRow, sourcePosition);
	const end = getEnd(target, edge.targetRow, targetPosition);
	const [line] = getSmoothStepPath({
		sourceX: start.x,
		sourceY: start.y,
		sourcePosition,
		targetX: end.x,
		targetY: end.y,
		targetPosition,
		offset: stub,
	});
	return {
		line,
		start: markers[edge.markerStart](start.x, start.y, start.direction),
		end: markers[edge.markerEnd](end.x, end.y, end.direction),
	};
}
