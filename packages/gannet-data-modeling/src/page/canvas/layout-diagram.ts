import type { DiagramLayout } from '../..';
import { getNodeSize } from './node-size';
import type { DiagramEdge, DiagramNode } from './records';

/** Finds new places for the nodes, in the host. */
export const layoutDiagram = (layout: DiagramLayout, nodes: readonly DiagramNode[], edges: readonly DiagramEdge[]) =>
	layout.layoutDiagram(
		nodes.map(node => ({ id: node.id, ...getNodeSize(node) })),
		edges.map(({ id, source, target }) => ({ id, source, target })),
	);
