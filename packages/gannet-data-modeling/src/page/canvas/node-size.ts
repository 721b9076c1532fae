import { getNodesBounds } from '@xyflow/react';
import type { DiagramNode } from './records';

/** Pixels. They are fixed, so that nobody has to measure what isn't drawn yet. */
export const nodeWidth = 256;
export const titleHeight = 36;
export const rowHeight = 20;
export const bottomPadding = 8;

/** A collection may have ids for field names. One more row tells how many fields follow. */
export const maxFieldRows = 120;

export const getNodeSize = ({ fields }: Pick<DiagramNode, 'fields'>) => ({
	width: nodeWidth,
	height: titleHeight + Math.min(fields.length, maxFieldRows + 1) * rowHeight + bottomPadding,
});

/** The rectangle that holds all of the nodes. */
export const getDiagramBounds = (nodes: readonly DiagramNode[]) =>
	getNodesBounds(nodes.map(node => ({ ...node, ...getNodeSize(node), data: {} })));

/** The middle of a row, from the top of its node. */
export const getRowCenter = (row: number): number =>
	row < 0 ? titleHeight / 2 : titleHeight + (Math.min(row, maxFieldRows) + 0.5) * rowHeight;
