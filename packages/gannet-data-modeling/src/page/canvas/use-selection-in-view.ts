import { useReactFlow, useViewportStore } from '@xyflow/react';
import { useEffect, useEffectEvent } from 'react';
import { getDiagramBounds } from './node-size';
import type { DiagramEdge, DiagramNode } from './records';

/** Pixels between what is selected and the edge of the view. */
const margin = 16;

/** How far something has to move to be inside; not at all where there is no room for it. */
function getShift(start: number, length: number, room: number): number {
	if (length + 2 * margin > room) return 0;
	return Math.max(margin - start, 0) || Math.min(room - margin - start - length, 0);
}

/**
 * Moves the view where the selected collection, or an end of the selected relationship, isn't wholly in it. The drawer with
 * their details takes room from the canvas when it opens. Gives a function that does the same for any relationship.
 */
export function useSelectionInView(
	nodes: readonly DiagramNode[],
	edges: readonly DiagramEdge[],
): (edge: DiagramEdge) => void {
	const { getViewport, setViewport, fitBounds } = useReactFlow();
	const width = useViewportStore(state => state.width);
	const height = useViewportStore(state => state.height);
	const show = (shown: readonly DiagramNode[]) => {
		if (shown.length === 0 || width === 0) return;
		const bounds = getDiagramBounds(shown);
		const { x, y, zoom } = getViewport();
		const size = { width: bounds.width * zoom, height: bounds.height * zoom };
		if (shown.length > 1 && (size.width + 2 * margin > width || size.height + 2 * margin > height)) {
			void fitBounds(bounds, { padding: 0.1 });
			return;
		}
		const shiftX = getShift(bounds.x * zoom + x, size.width, width);
		const shiftY = getShift(bounds.y * zoom + y, size.height, height);
		if (shiftX || shiftY) void setViewport({ x: x + shiftX, y: y + shiftY, zoom });
	};
	const getEnds = ({ source, target }: DiagramEdge) => nodes.filter(({ id }) => id === source || id === target);
	const selected = [...nodes.filter(node => node.selected), ...edges.filter(edge => edge.selected).flatMap(getEnds)];
	const showSelection = useEffectEvent(() => show(selected));
	const selection = selected.map(({ id }) => id).join('\n');
	useEffect(() => showSelection(), [selection, width, height]);
	return edge => show(getEnds(edge));
}
